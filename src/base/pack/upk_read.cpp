// Reading and walking packs.
#include "base/pack/pack.h"
#include "base/pack/pack_layout.h"
#include "base/text/code_page.h"
#include "base/text/iso_string.h"
#include "base/text/system_string.h"
#include "base/text/utf8.h"

using namespace pack_layout;
using namespace pack_type;

namespace {

// The most that the length byte of a Pascal string can express.
constexpr size_t kMaxPascalLength = 255;

// These three give no pack, and have reported the error, when there is none.
PackView wholePack(ConstHandle pack) {
  if (!PackView(pack)) fail(Error::kBadArgument);
  return PackView(pack);
}

PackView listItem(ConstHandle list, int32_t index) {
  const std::optional<PackIterator> item = findIndex(list, kList, index);
  return item ? (*item)->value : PackView();
}

PackView recordItem(ConstHandle record, FourCC key) {
  const std::optional<PackIterator> item = findKey(record, key);
  return item ? (*item)->value : PackView();
}

bool describe(PackView pack, FourCC* type, int32_t* length) {
  if (!pack) return false;
  if (type) *type = pack.type();
  // Leaves out the type word but includes a container's count word, so an empty list has length 4.
  if (length) *length = static_cast<int32_t>(pack.data().size());
  return true;
}

// The signed comparison makes a negative capacity fit nothing, not even an empty value.
bool fits(PackView pack, int32_t capacity) { return std::ssize(pack.data()) <= capacity; }

bool copyValue(PackView pack, FourCC* type, void* destination, int32_t* length) {
  if (!pack) return false;
  if (destination) {
    // `length` must not be null when there is a destination, because it holds the capacity. When
    // that is too small, nothing is written, not even the needed length; a call without a
    // destination gives that.
    if (!fits(pack, *length)) return fail(Error::kBadArgument);
    std::ranges::copy(pack.data(), static_cast<uint8_t*>(destination));
  }
  return describe(pack, type, length);
}

bool copyValueToHandle(PackView pack, FourCC* type, Handle* value) {
  // The type is written first, so it may be set even when making the handle fails.
  return describe(pack, type, nullptr) && OwnedHandle::copyOf(pack.data()).handOut(value);
}

template <class T>
bool getFixedSize(ConstHandle record, FourCC key, T* value) {
  // Serves as the capacity, so a longer item fails. A 2-byte item read into an `int32_t` sets its
  // first 2 bytes and leaves the other 2 as the caller had them, so the caller should set the
  // value beforehand. The length that comes back is dropped.
  int32_t length = sizeof(T);
  return upkRecGetPtr(record, key, nullptr, value, &length);
}

template <class Visit>
bool enumerate(FourCC kind, const void* bytes, int32_t length, Visit visit) {
  // Bytes that fail the check become an empty view, which the next line turns down as no
  // container.
  const PackView container(checkedBytes(bytes, length).value_or(ByteSpan()));
  if (!isContainerOf(kind, container)) return fail(Error::kBadArgument);
  PackIterator item = container.begin();
  for (; item != container.end(); ++item) {
    const PackView value = item->value;
    bool goOn = true;
    // The callback sees a plain value without its type word, but a nested container with it, so
    // that it can pass those bytes to an enumeration again.
    if (!visit(item, isContainer(value.type()) ? value.bytes() : value.data(), &goOn)) return false;
    // Stopping here skips the damage test below, so damage further on goes unnoticed.
    if (!goOn) return true;
  }
  // The loop also ends at a damaged item. By then the callback has had the sound items before it,
  // so its effects may need undoing when this returns false.
  return !item.damaged() || reportError(Error::kBadArgument);
}

}  // namespace

bool upkGetType(ConstHandle pack, FourCC* type) { return describe(wholePack(pack), type, nullptr); }
bool upkGetSize(ConstHandle pack, int32_t* length) { return describe(wholePack(pack), nullptr, length); }

bool upkGetPtr(ConstHandle pack, FourCC* type, void* destination, int32_t* length) {
  return copyValue(wholePack(pack), type, destination, length);
}

bool upkGetHdl(ConstHandle pack, FourCC* type, Handle* value) {
  return copyValueToHandle(wholePack(pack), type, value);
}

bool upkCountItems(ConstHandle pack, int32_t* count) {
  const PackView container(pack);
  if (!isContainerOf(kList, container) && !isContainerOf(kRecord, container)) return fail(Error::kBadArgument);
  *count = container.count();
  return true;
}

bool upkListGetIndPtr(ConstHandle list, int32_t index, FourCC* type, void* destination, int32_t* length) {
  return copyValue(listItem(list, index), type, destination, length);
}

bool upkListGetIndHdl(ConstHandle list, int32_t index, FourCC* type, Handle* value) {
  return copyValueToHandle(listItem(list, index), type, value);
}

bool upkListGetIndPack(ConstHandle list, int32_t index, Handle* nested) {
  // An item's value begins with its own type word, so its bytes can be copied as a whole pack.
  return Pack::copyOf(listItem(list, index)).handOut(nested);
}

bool upkRecHasKey(ConstHandle record, FourCC key, bool* present) {
  // Unlike `findKey`, this treats a missing key as an answer: the iterator then stands at the end,
  // `*present` becomes false and the result is true. Only a failed search returns false.
  const std::optional<PackIterator> item = searchKey(record, key);
  if (item) *present = *item != std::default_sentinel;
  return item.has_value();
}

bool upkRecGetItemInfo(ConstHandle record, FourCC key, FourCC* type, int32_t* length) {
  return describe(recordItem(record, key), type, length);
}

bool upkRecGetIndKey(ConstHandle record, int32_t index, FourCC* key) {
  const std::optional<PackIterator> item = findIndex(record, kRecord, index);
  if (item) *key = (*item)->key;
  return item.has_value();
}

bool upkRecGetPtr(ConstHandle record, FourCC key, FourCC* type, void* destination, int32_t* length) {
  const PackView item = recordItem(record, key);
  // Tested ahead of `copyValue`, which would report a plain bad argument, so that the error
  // carries the key. A missing item passes through and fails there.
  if (item && destination && !fits(item, *length)) return failWithCode(key);
  return copyValue(item, type, destination, length);
}

bool upkRecGetHdl(ConstHandle record, FourCC key, FourCC* type, Handle* value) {
  return copyValueToHandle(recordItem(record, key), type, value);
}

bool upkRecGetPack(ConstHandle record, FourCC key, Handle* nested) {
  return Pack::copyOf(recordItem(record, key)).handOut(nested);
}

bool upkRecGetBool(ConstHandle record, FourCC key, bool* value) {
  // Read as a byte because a `bool` may hold only 0 or 1, while the item may hold any value; 2
  // gives true. An item longer than one byte, such as a "Long", fails and leaves `*value` alone.
  uint8_t byte = 0;
  if (!getFixedSize(record, key, &byte)) return false;
  *value = byte != 0;
  return true;
}

bool upkRecGetLong(ConstHandle record, FourCC key, int32_t* value) { return getFixedSize(record, key, value); }
bool upkRecGetDouble(ConstHandle record, FourCC key, double* value) { return getFixedSize(record, key, value); }
bool upkRecGetInt64(ConstHandle record, FourCC key, int64_t* value) { return getFixedSize(record, key, value); }
bool upkRecGetGUID(ConstHandle record, FourCC key, GUID* value) { return getFixedSize(record, key, value); }

bool upkRecGetPString(ConstHandle record, FourCC key, int32_t capacityBytes, uint8_t* pascalString) {
  // The length byte needs room, and a capacity of 0 would wrap around in the subtraction below.
  if (capacityBytes < 1) return failWithCode(key);
  const PackView item = recordItem(record, key);
  // A missing item has type 0 and leaves here too, with its error already reported.
  if (item.type() != kText && item.type() != kUnicode) return false;
  // Must outlive `characters`, which points into it. A "text" item is already 8-bit and is copied
  // from the record directly.
  const std::string converted = item.type() == kUnicode ? text::toForeign(*item.asString()) : std::string();
  const ByteSpan characters = item.type() == kUnicode ? bytesOf(converted) : item.data();
  // 300 characters with a capacity of 64 give min(300, 63, 255) = 63. The last limit also keeps
  // the length within its byte.
  const size_t length = std::min({characters.size(), static_cast<size_t>(capacityBytes) - 1, kMaxPascalLength});
  pascalString[0] = static_cast<uint8_t>(length);
  std::copy_n(characters.begin(), length, pascalString + 1);
  return true;
}

bool upkRecGetIsoString(ConstHandle record, FourCC key, int32_t capacityBytes, uisString255* text) {
  if (capacityBytes < static_cast<int32_t>(uisByteSize(0))) return failWithCode(key);
  PackView item = recordItem(record, key);
  if (item.type() == kText && item.data().size() > kMaxPascalLength) {
    // Cuts the source before it is converted: 4 bytes of type word and 255 characters make a view
    // of 259 bytes. A "UChr" item is not cut here; `uisAssign` gets the capacity for that.
    item = PackView(item.bytes().first(kWord + kMaxPascalLength));
  }
  const std::optional<std::u16string> characters = item.asString();
  if (characters) uisAssign(*characters, text, capacityBytes);
  return characters.has_value();
}

bool upkRecGetIsoHdl(ConstHandle record, FourCC key, Handle* text) {
  const PackView item = recordItem(record, key);
  std::optional<std::u16string> characters = item.asString();
  // `asString` gives nothing for a "Long", so the digits are made here. The size test guards the
  // load, and a longer value counts by its first 4 bytes.
  if (item.type() == kLong && item.data().size() >= sizeof(int32_t)) {
    characters = text::fromUtf8(std::to_string(loadValue<int32_t>(item.data().data())));
  }
  if (!characters) return false;
  const auto count = static_cast<int32_t>(characters->size());
  // The handle holds a 32-bit count and then the UTF-16 units, with no terminator added: -7
  // becomes the count 2 and two units, 8 bytes in all.
  OwnedHandle handle = OwnedHandle::copyOf(bytesOfValue(count));
  return handle && ummAppendPtrToHdl(characters->data(), count * sizeof(char16_t), handle) && handle.handOut(text);
}

bool upkRecGetUString(ConstHandle record, FourCC key, char16_t** text) {
  const PackView item = recordItem(record, key);
  // The type test must come first, as it guarantees that `asString` has a value to dereference. A
  // "text" item gives false.
  return item.type() == kUnicode && SUCCEEDED(uStringNew(*item.asString(), text));
}

bool upkListEnumerate(const void* list, int32_t length, PackListCallback callback, void* context) {
  return enumerate(kList, list, length, [&](const PackIterator& item, ByteSpan data, bool* goOn) {
    // The size fits the callback's `int32_t`, because the data lies inside a list whose own length
    // was one.
    return callback(item.index(), item->value.type(), data.size(), data.data(), context, goOn);
  });
}

bool upkRecEnumerate(const void* record, int32_t length, PackRecordCallback callback, void* context) {
  return enumerate(kRecord, record, length, [&](const PackIterator& item, ByteSpan data, bool* goOn) {
    // Same walk as for lists, but the callback gets the key in place of the index.
    return callback(item->key, item->value.type(), data.size(), data.data(), context, goOn);
  });
}
