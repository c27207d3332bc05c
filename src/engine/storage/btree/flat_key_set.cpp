#include "engine/storage/btree/flat_key_set.h"

#include "engine/storage/io/storage_error.h"

namespace storage {
namespace {

constexpr size_t kHeadSize = 8;
constexpr size_t kLargestEntry = sizeof(int64_t) + sizeof(int32_t);
constexpr uint8_t kSignBit = 0x80;

}  // namespace

FlatKeySet FlatKeySet::create(LogicalFile file, size_t valueSize) {
  file.setPages(1);
  FlatKeySet set(file, valueSize);
  set.setCount(0);
  return set;
}

FlatKeySet FlatKeySet::open(LogicalFile file, size_t valueSize) {
  FlatKeySet set(file, valueSize);
  std::array<uint8_t, kHeadSize> head;
  file.read(0, head);
  set.count_ = load<uint32_t>(head.data(), file.container().byteOrder());
  require(set.offsetOf(set.count_) <= file.size(), Fault::kDamaged);
  return set;
}

uint64_t FlatKeySet::offsetOf(uint32_t position) const { return kHeadSize + uint64_t{position} * entrySize(); }

void FlatKeySet::setCount(uint32_t count) {
  std::array<uint8_t, kHeadSize> head{};
  store(head.data(), count, file_.container().byteOrder());
  file_.write(0, head);
  count_ = count;
}

/// Converts between the container's byte order and the big-endian one of keys.
void FlatKeySet::swapNumbers(MutableBytes entry) const {
  if (file_.container().byteOrder() == std::endian::big) return;
  std::ranges::reverse(entry.first(valueSize_));
  std::ranges::reverse(entry.subspan(valueSize_));
}

Key FlatKeySet::readEntry(uint32_t position) const {
  std::array<uint8_t, kLargestEntry> buffer;
  const MutableBytes entry = MutableBytes(buffer).first(entrySize());
  file_.read(offsetOf(position), entry);
  swapNumbers(entry);
  entry[0] ^= kSignBit;
  return Key(entry);
}

void FlatKeySet::writeEntry(uint32_t position, Bytes key) {
  std::array<uint8_t, kLargestEntry> buffer;
  const MutableBytes entry = MutableBytes(buffer).first(entrySize());
  std::copy_n(key.begin(), entry.size(), entry.begin());
  entry[0] ^= kSignBit;
  swapNumbers(entry);
  file_.write(offsetOf(position), entry);
}

KeySet::Place FlatKeySet::find(Bytes key) const {
  uint32_t low = 0;
  for (uint32_t high = count_; low < high;) {
    const uint32_t middle = low + (high - low) / 2;
    const int order = compareKeys(readEntry(middle), key);
    if (order == 0) return {middle, true};
    if (order < 0) {
      low = middle + 1;
    } else {
      high = middle;
    }
  }
  return {low, false};
}

KeySet::Place FlatKeySet::insert(Bytes key) {
  require(key.size() == entrySize(), Fault::kBadArgument);
  const Place place = find(key);
  if (place.found) return place;
  file_.move(offsetOf(place.position), offsetOf(count_) - offsetOf(place.position), static_cast<int64_t>(entrySize()));
  writeEntry(place.position, key);
  setCount(count_ + 1);
  return place;
}

KeySet::Place FlatKeySet::remove(Bytes key) {
  const Place place = find(key);
  if (!place.found) return place;
  const uint64_t next = offsetOf(place.position + 1);
  file_.move(next, offsetOf(count_) - next, -static_cast<int64_t>(entrySize()));
  setCount(count_ - 1);
  return place;
}

void FlatKeySet::insertSorted(const KeyList& keys) {
  for (size_t i = 0; i < keys.size(); ++i) insert(keys[i]);
}

void FlatKeySet::scan(uint32_t position, uint32_t limit, const Visitor& visit) const {
  for (; position < count_ && limit > 0; ++position, --limit) visit(readEntry(position));
}

}  // namespace storage
