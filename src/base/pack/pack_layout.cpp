/*
 * Finds items in records by key and in containers by index, and reports a bad argument when it
 * cannot. Lookups by index leave their position in the handle's cursor, so that reading a list in
 * order does not walk from the start each time.
 */
#include "base/pack/pack_layout.h"

#include "base/pack/upk.h"

namespace pack_layout {
namespace {

/// What a handle's cursor holds.
struct Position {
  uint32_t index;
  uint32_t offset;
};

PackIterator startOfWalkTo(ConstHandle container, uint32_t index) {
  // Index and offset share one atomic word, so a reader on another thread never sees halves of two
  // positions.
  const auto last = std::bit_cast<Position>(container->cursor.load(std::memory_order_relaxed));
  // The walk only goes forward: from a cursor at 5, item 7 is two steps away, but item 3 needs a
  // fresh start.
  if (last.index == 0 || last.index > index) return PackView(container).begin();
  return PackIterator(PackView(container), last.index, last.offset);
}

}  // namespace

Failure failWithCode(FourCC code, std::source_location where) {
  return fail(ErrorCode(Error::kBadArgument, FOLIONIX_MODULE, where), upkCodeText(code));
}

std::optional<PackIterator> searchKey(ConstHandle record, FourCC key) {
  const PackView pack(record);
  if (isContainerOf(pack_type::kRecord, pack)) {
    PackIterator item = pack.begin();
    while (item != pack.end() && item->key != key) ++item;
    // A count that is merely too high hides no item.
    if (!item.damaged() || item.offset() == pack.bytes().size()) return item;
  }
  failWithCode(key);
  return std::nullopt;
}

std::optional<PackIterator> findKey(ConstHandle record, FourCC key) {
  const std::optional<PackIterator> item = searchKey(record, key);
  // When `searchKey` gives nothing it has already reported; only reaching the end is still to be
  // reported here.
  if (!item || *item != std::default_sentinel) return item;
  failWithCode(key);
  return std::nullopt;
}

std::optional<PackIterator> findIndex(ConstHandle container, FourCC containerType, int32_t index) {
  const PackView pack(container);
  if (isContainerOf(containerType, pack) && index >= 0 && index < pack.count()) {
    const auto wanted = static_cast<uint32_t>(index);
    PackIterator item = startOfWalkTo(container, wanted);
    while (item != pack.end() && item.index() < wanted) ++item;
    // The stored count may promise more items than the walk can reach, which ends in the error
    // below.
    if (item != pack.end()) {
      const Position position{wanted, static_cast<uint32_t>(item.offset())};
      container->cursor.store(std::bit_cast<uint64_t>(position), std::memory_order_relaxed);
      return item;
    }
  }
  fail(Error::kBadArgument);
  return std::nullopt;
}

}  // namespace pack_layout

std::u16string upkCodeText(FourCC code) {
  constexpr char16_t kDigits[] = u"0123456789abcdef";
  std::u16string text = u"'";
  for (int shift = 24; shift >= 0; shift -= 8) {
    const char16_t character = code >> shift & 0xFF;
    // Control characters are written as hex: a byte of 1 becomes `\x01`.
    if (character < u' ') {
      text += {u'\\', u'x', kDigits[character >> 4], kDigits[character & 0xF]};
    } else {
      text += character;
    }
  }
  return text + u'\'';
}
