// Byte-order conversion, repair and recognition of whole packs. Their bytes come from outside and are never trusted.
#include "base/pack/pack.h"
#include "base/pack/pack_layout.h"
#include "base/pack/pack_swap.h"

using namespace pack_layout;
using namespace pack_type;

namespace {

struct KnownType {
  FourCC code;
  size_t unit;  ///< The size of one value; 0 for a type that has no plain values.
};

// Being listed here is what lets `upkDetect` recognize a type and `swapPack` convert it. The unit
// of a GUID is not used for swapping, because its fields differ in size.
constexpr KnownType kKnownTypes[] = {
    {kList, 0},  {kRecord, 0}, {kAlias, 1}, {kFileSpec, 1}, {kText, 1},   {kUnicode, 2}, {kLong, 4},   {kInt64, 8},
    {kShort, 2}, {kByte, 1},   {kBool, 1},  {kFixed, 4},    {kHandle, 1}, {kGuid, 16},   {kDouble, 8}, {kPack, 0},
};

const KnownType* findKnownType(FourCC code) {
  const auto* found = std::ranges::find(kKnownTypes, code, &KnownType::code);
  return found == std::end(kKnownTypes) ? nullptr : found;
}

/// Cuts the first item off `items`, and gives it as a pack. Empty when it does not lie wholly inside.
template <class Span>
Span takeItem(Span& items, FourCC container, ByteOrder order) {
  const size_t header = itemHeaderSize(container);
  if (items.size() < header) return {};
  const size_t length = loadValue<uint32_t>(items.data(), order);
  // The padding must lie inside too, which is stricter than `PackIterator`. On failure `items`
  // stays as it was, and callers see the empty result fail their size test.
  if (itemSize(container, length) > items.size()) return {};
  const Span pack = items.subspan(header - kWord, kWord + length);
  items = items.subspan(itemSize(container, length));
  return pack;
}

bool swapGuids(MutableByteSpan guids) {
  if (guids.size() % sizeof(GUID) != 0) return false;
  for (; !guids.empty(); guids = guids.subspan(sizeof(GUID))) {
    // Of the 16 bytes, the first 4 turn as one unit and the next 4 as two pairs; the last 8 are
    // single bytes and stay.
    swapUnits(guids.first(sizeof(GUID::Data1)), sizeof(GUID::Data1));
    swapUnits(guids.subspan(offsetof(GUID, Data2), sizeof(GUID::Data2) + sizeof(GUID::Data3)), sizeof(GUID::Data2));
  }
  return true;
}

// Declared ahead because `swapPack` and `swapItems` call each other.
bool swapPack(MutableByteSpan pack, ByteOrder from, int depth);

bool swapItems(MutableByteSpan value, FourCC container, ByteOrder from, int depth) {
  if (value.size() < kWord || depth >= kMaxPackDepth) return fail(Error::kBadArgument);
  // Read in the source order before the next line turns the word; afterwards `from` would no
  // longer fit it.
  const auto count = loadValue<uint32_t>(value.data(), from);
  swapUnits(value.first(kWord), kWord);
  MutableByteSpan items = value.subspan(kWord);
  for (uint32_t i = 0; i < count; ++i) {
    // Kept because `takeItem` moves `items` past this item.
    uint8_t* header = items.data();
    const MutableByteSpan item = takeItem(items, container, from);
    if (!swapPack(item, from, depth + 1)) return false;
    // Turns the words before the type: the length, and in a record the key. `swapPack` has turned
    // the type already, and has failed on an empty item, so the range is valid here.
    swapUnits({header, item.data()}, kWord);
  }
  return true;
}

bool swapPack(MutableByteSpan pack, ByteOrder from, int depth) {
  if (pack.size() < kWord) return fail(Error::kBadArgument);
  const auto type = loadValue<FourCC>(pack.data(), from);
  swapUnits(pack.first(kWord), kWord);
  const MutableByteSpan value = pack.subspan(kWord);
  if (isContainer(type)) return swapItems(value, type, from, depth);
  if (type == kGuid) return swapGuids(value);
  const KnownType* known = findKnownType(type);
  // Without a known unit the value cannot be converted, so an opaque type fails the whole
  // conversion and the error carries its code.
  if (!known || known->unit == 0) return failWithCode(type);
  return known->unit == 1 || swapUnits(value, known->unit);
}

/// Counts the items of every container, and asks `onWrongCount(count word, true count)` whether to go on.
template <class Span, class OnWrongCount>
bool checkCounts(Span pack, int depth, const OnWrongCount& onWrongCount) {
  if (pack.size() < kWord) return false;
  const auto type = loadValue<FourCC>(pack.data());
  if (!isContainer(type)) return true;
  if (pack.size() < kEmptyContainerSize || depth >= kMaxPackDepth) return false;
  uint32_t count = 0;
  // Runs until the bytes are used up, whatever the stored count says, so leftover bytes that form
  // no item count as damage. Each round cuts off at least a header or returns, so the loop ends.
  for (Span items = pack.subspan(kEmptyContainerSize); !items.empty(); ++count) {
    if (!checkCounts(takeItem(items, type, ByteOrder::kNative), depth + 1, onWrongCount)) return false;
  }
  // With 5 stored and 3 found, the callback gets the count word and 3. Nested containers have been
  // settled before their parent.
  return count == storedCount(PackView(pack)) || onWrongCount(pack.data() + kCountOffset, count);
}

bool isSound(ByteSpan pack) {
  return checkCounts(pack, 0, [](const uint8_t*, uint32_t) { return false; });
}

}  // namespace

bool swapPackBytes(MutableByteSpan pack, bool fromForeign) {
  constexpr ByteOrder kForeign = ByteOrder::kNative == ByteOrder::kLittle ? ByteOrder::kBig : ByteOrder::kLittle;
  // `from` must be the order the bytes have now, since lengths and counts are read with it to find
  // the way.
  return swapPack(pack, fromForeign ? kForeign : ByteOrder::kNative, 0);
}

bool upkSwap(Handle pack, bool fromForeign) { return swapPackBytes(handleBytes(pack), fromForeign); }

bool upkRepair(Handle pack, bool* changed) {
  bool corrected = false;
  const bool sound = checkCounts(handleBytes(pack), 0, [&](uint8_t* countWord, uint32_t count) {
    // Overwrites one word in place, so the spans of the running walk stay valid. Counts corrected
    // before damage turns up stay corrected, and `changed` tells so even when the result is false.
    storeValue(countWord, count);
    corrected = true;
    return true;
  });
  if (changed) *changed = corrected;
  return sound || reportError(Error::kBadArgument);
}

bool upkDetect(const void* bytes, int32_t length, bool* foreignOrder) {
  const ErrorSilencer silence;
  const PackView pack(checkedBytes(bytes, length).value_or(ByteSpan()));
  // The native order wins when the type is known in it. No pack at all has type 0, which is in the
  // table in neither order.
  const bool foreign = !findKnownType(pack.type());
  if (foreign && !findKnownType(swap32(pack.type()))) return false;
  if (foreignOrder) *foreignOrder = foreign;
  if (!foreign) return isSound(pack.bytes());
  // The conversion works in place, and the caller's bytes must not change. It also makes this path
  // stricter: a nested opaque type fails here but passes in native order.
  const Pack copy = Pack::copyOf(pack);
  return copy && upkSwap(copy.get(), true) && isSound(copy.bytes());
}
