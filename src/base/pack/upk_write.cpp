// Making packs, and changing their items.
#include <vector>

#include "base/pack/pack.h"
#include "base/pack/pack_layout.h"
#include "base/text/iso_string.h"

using namespace pack_layout;
using namespace pack_type;

namespace {

// The value is only a view of bytes owned elsewhere. The key is stored in records alone, so list
// callers pass 0.
struct NewItem {
  FourCC key;
  FourCC type;
  ByteSpan value;
};

// The count is stored apart from the items, so whoever adds or cuts items must call this too, and
// only after the bytes have changed; a failed splice then leaves the count true.
void addToCount(Handle container, int32_t change) {
  storeValue<uint32_t>(container->data + kCountOffset, storedCount(PackView(container)) + change);
}

/// The value may already lie where it is to go.
void writeItem(Handle container, size_t offset, const NewItem& item) {
  const FourCC kind = PackView(container).type();
  const size_t length = item.value.size();
  uint8_t* start = container->data + offset;
  uint8_t* data = start + itemHeaderSize(kind);
  // The value moves before any header word is written, because it may overlap this very place and
  // the header would then overwrite its bytes. The length test keeps an empty value's pointer,
  // which may be null, away from memmove.
  if (length > 0) std::memmove(data, item.value.data(), length);
  // Clears the padding behind the value, which would otherwise keep whatever bytes lay there.
  std::fill(data + length, start + itemSize(kind, length), 0);
  storeValue(start, static_cast<uint32_t>(length));
  if (kind == kRecord) storeValue(start + kWord, item.key);
  // In both kinds of container the type is the last word before the value, so it is addressed
  // backwards from there.
  storeValue(data - kWord, item.type);
}

// Opens a gap at the offset, fills it, then raises the count. A value that lies in the container
// itself is copied out first, since the splice can shift or reallocate the bytes it points to.
bool insertItem(Handle container, size_t offset, NewItem item) {
  std::vector<uint8_t> setAside;
  if (handleHolds(container, item.value.data())) {
    setAside.assign(item.value.begin(), item.value.end());
    item.value = setAside;
  }
  if (!spliceHandle(container, offset, 0, itemSize(PackView(container).type(), item.value.size()))) return false;
  writeItem(container, offset, item);
  addToCount(container, 1);
  return true;
}

// Cuts out the bytes from the item's offset to its end offset. Without an item, or when the splice
// fails, the count stays as it was.
bool removeItem(Handle container, const std::optional<PackIterator>& item) {
  if (!item || !spliceHandle(container, item->offset(), item->endOffset() - item->offset(), 0)) return false;
  addToCount(container, -1);
  return true;
}

/// Behind a last item that lacks its padding, a new one could never be found.
bool canAppendTo(ConstHandle container, FourCC type) {
  return isContainerOf(type, PackView(container)) && container->size % kWord == 0;
}

// An index equal to the count means behind the last item. An empty list takes any index, so 7
// appends there as well.
bool insertIntoList(Handle list, int32_t index, FourCC type, ByteSpan value) {
  const int32_t count = PackView(list).count();
  if (count == 0 || index == count) return upkListAppend(list, type, value);
  const std::optional<PackIterator> next = findIndex(list, kList, index);
  return next && insertItem(list, next->offset(), {0, type, value});
}

/// The pack at a caller's pointer; none, with an error, when there cannot be one.
PackView checkedPack(const void* bytes, int32_t length) {
  // A pointer and length that were rejected become an empty span, so that the one test below
  // covers them too.
  const PackView pack(checkedBytes(bytes, length).value_or(ByteSpan()));
  if (!pack) fail(Error::kBadArgument);
  return pack;
}

}  // namespace

bool upkNewList(Handle* pack) { return Pack::list().handOut(pack); }
bool upkNewRec(Handle* pack) { return Pack::record().handOut(pack); }

bool upkNewFromPtr(FourCC type, const void* value, int32_t length, Handle* pack) {
  const auto bytes = checkedBytes(value, length);
  return bytes && Pack::of(type, *bytes).handOut(pack);
}

bool upkNewFromHdl(FourCC type, ConstHandle value, Handle* pack) {
  return Pack::of(type, handleBytes(value)).handOut(pack);
}

void upkDispose(Handle pack) { ommDisposeHdl(pack); }

bool upkListAppend(Handle list, FourCC type, ByteSpan value) {
  if (!canAppendTo(list, kList)) return fail(Error::kBadArgument);
  // The earlier items stay where they are, so a reader's position stays true.
  const uint64_t cursor = list->cursor.load(std::memory_order_relaxed);
  // Inserting at the very end shifts no earlier byte. The 0 is a placeholder for the key, which a
  // list item does not store.
  if (!insertItem(list, list->size, {0, type, value})) return false;
  list->cursor.store(cursor, std::memory_order_relaxed);
  return true;
}

bool upkListAppendPtr(Handle list, FourCC type, const void* value, int32_t length) {
  const auto bytes = checkedBytes(value, length);
  return bytes && upkListAppend(list, type, *bytes);
}

bool upkListAppendHdl(Handle list, FourCC type, ConstHandle value) {
  return upkListAppend(list, type, handleBytes(value));
}

bool upkListAppendPack(Handle list, ConstHandle nested) {
  return upkListAppendPackPtr(list, handleBytes(nested).data(), ommGetHdlSize(nested));
}

bool upkListAppendPackPtr(Handle list, const void* nested, int32_t length) {
  const PackView pack = checkedPack(nested, length);
  // The nested pack is stored as an ordinary item: its own type becomes the item's type, and its
  // data the value.
  return pack && upkListAppend(list, pack.type(), pack.data());
}

// The strings are first collected in a separate list, so a failure at any of them leaves the
// target unchanged, and the target grows only once.
bool upkListAppendIsoStringList(Handle list, const uisString255* const* texts, int32_t count) {
  // A negative count must be refused here, before it turns into a huge unsigned span length.
  if (!canAppendTo(list, kList) || count < 0) return fail(Error::kBadArgument);
  Pack items = Pack::list();
  if (!items) return false;
  for (const uisString255* text : std::span(texts, count)) {
    if (!items.appendString(uisView(text))) return false;
  }
  // Both packs are lists, so the items have the same layout and can be copied as one block once
  // the header of an empty container is cut off in front.
  const ByteSpan block = items.bytes().subspan(kEmptyContainerSize);
  if (!ummAppendPtrToHdl(block.data(), static_cast<int32_t>(block.size()), list)) return false;
  addToCount(list, count);
  return true;
}

bool upkListInsertPtr(Handle list, int32_t index, FourCC type, const void* value, int32_t length) {
  const auto bytes = checkedBytes(value, length);
  return bytes && insertIntoList(list, index, type, *bytes);
}

bool upkListInsertPack(Handle list, int32_t index, ConstHandle nested) {
  return upkListInsertPackPtr(list, index, handleBytes(nested).data(), ommGetHdlSize(nested));
}

bool upkListInsertPackPtr(Handle list, int32_t index, const void* nested, int32_t length) {
  const PackView pack = checkedPack(nested, length);
  return pack && insertIntoList(list, index, pack.type(), pack.data());
}

bool upkListDeleteItem(Handle list, int32_t index) { return removeItem(list, findIndex(list, kList, index)); }

// Replaces the item under the key, or adds one at the end. A value of equal length is overwritten
// in place; otherwise the new item is appended and the old one cut out, so the item's position in
// the record can change.
bool upkRecPut(Handle record, FourCC key, FourCC type, ByteSpan value) {
  if (!canAppendTo(record, kRecord)) return failWithCode(key);
  const std::optional<PackIterator> old = searchKey(record, key);
  // No result means that the search itself failed; a key that is merely absent gives the end
  // sentinel instead.
  if (!old) return false;
  const bool exists = *old != std::default_sentinel;
  // The exact lengths are compared, not the padded ones: 5 bytes replaced by 6 take the longer
  // way. The type may change in place, and the count stays the same.
  if (exists && (*old)->value.data().size() == value.size()) {
    writeItem(record, old->offset(), {key, type, value});
    return true;
  }
  // The new item comes first, so that running out of memory keeps the old one.
  const HandleLock movable(record, false);
  // The old item's offsets still hold after the insertion, because that happened behind it. The
  // count goes up by one and down again.
  return insertItem(record, record->size, {key, type, value}) && (!exists || removeItem(record, old));
}

bool upkRecPutPtr(Handle record, FourCC key, FourCC type, const void* value, int32_t length) {
  const auto bytes = checkedBytes(value, length);
  return bytes && upkRecPut(record, key, type, *bytes);
}

bool upkRecPutHdl(Handle record, FourCC key, FourCC type, ConstHandle value) {
  return upkRecPut(record, key, type, handleBytes(value));
}

bool upkRecPutPack(Handle record, FourCC key, ConstHandle nested) {
  return upkRecPutPackPtr(record, key, handleBytes(nested).data(), ommGetHdlSize(nested));
}

bool upkRecPutPackPtr(Handle record, FourCC key, const void* nested, int32_t length) {
  const PackView pack = checkedPack(nested, length);
  return pack && upkRecPut(record, key, pack.type(), pack.data());
}

bool upkRecPutBool(Handle record, FourCC key, bool value) { return upkRecPut(record, key, kBool, bytesOfValue(value)); }

// A new number under a key that already holds 4 bytes is written in place, without moving other
// items.
bool upkRecPutLong(Handle record, FourCC key, int32_t value) {
  return upkRecPut(record, key, kLong, bytesOfValue(value));
}

bool upkRecPutDouble(Handle record, FourCC key, double value) {
  return upkRecPut(record, key, kDouble, bytesOfValue(value));
}

bool upkRecPutInt64(Handle record, FourCC key, int64_t value) {
  return upkRecPut(record, key, kInt64, bytesOfValue(value));
}

bool upkRecPutGUID(Handle record, FourCC key, const GUID& value) {
  return upkRecPut(record, key, kGuid, bytesOfValue(value));
}

// The first byte is the length, so 3, 'a', 'b', 'c' stores three bytes, and at most 255 can
// follow. The pointer is read at once and must not be null.
bool upkRecPutPString(Handle record, FourCC key, const uint8_t* pascalString) {
  return upkRecPut(record, key, kText, {pascalString + 1, pascalString[0]});
}

bool upkRecPutIsoString(Handle record, FourCC key, const uisString255* text) {
  return upkRecPut(record, key, kUnicode, bytesOf(uisView(text)));
}

// Null counts as an empty text. The terminating zero is not stored.
bool upkRecPutUString(Handle record, FourCC key, const char16_t* text) {
  return upkRecPut(record, key, kUnicode, bytesOf(std::u16string_view(text ? text : u"")));
}

bool upkRecDeleteItem(Handle record, FourCC key) { return removeItem(record, findKey(record, key)); }
