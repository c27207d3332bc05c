#include "engine/storage/btree/node.h"

#include "engine/storage/io/storage_error.h"

namespace storage {

size_t NodeEntries::prefixSize(size_t first, size_t end) const {
  return level == 0 && first < end ? commonPrefix(keys[first], keys[end - 1]) : 0;
}

bool NodeEntries::fit(size_t first, size_t end) const {
  const size_t prefix = prefixSize(first, end);
  const size_t slotSize = level == 0 ? Node::kLeafSlotSize : Node::kBranchSlotSize;
  size_t bytes = Node::kSlotsAt + prefix;
  for (size_t i = first; i < end; ++i) bytes += slotSize + 1 + keys[i].size() - prefix;
  return bytes <= kBlockSize;
}

uint32_t NodeEntries::weight(size_t first, size_t end) const {
  if (level == 0) return static_cast<uint32_t>(end - first);
  uint32_t sum = 0;
  for (size_t i = first; i < end; ++i) sum += children[i].keys;
  return sum;
}

size_t NodeEntries::addWhileFitting(const KeyList& source, size_t next) {
  size_t keyBytes = 0;
  for (; next < source.size(); ++next) {
    const Bytes key = source[next];
    const size_t count = keys.size() + 1;
    if (count > 1 && compareKeys(keys[count - 2], key) == 0) continue;
    const size_t prefix = commonPrefix(keys.empty() ? key : keys[0], key);
    keyBytes += key.size();
    if (Node::kSlotsAt + prefix + count * (Node::kLeafSlotSize + 1) + keyBytes - count * prefix > kBlockSize) break;
    keys.add(key);
  }
  return next;
}

bool Node::isWellFormed(const uint8_t* block) {
  const Node node(const_cast<uint8_t*>(block));
  if (node.isBlank()) return true;
  const size_t cells = node.field(kCellsAt);
  const size_t prefix = node.prefix().size();
  if (node.level() > kMaxLevel || prefix > kMaxKeySize || cells > kBlockSize - prefix) return false;
  if (kSlotsAt + node.size() * node.slotSize() > cells || (!node.isLeaf() && node.size() == 0)) return false;
  // Every load of a node runs this loop, so it has no branch: a bound that is broken makes a difference negative.
  const auto lowest = static_cast<int32_t>(cells);
  const auto longest = static_cast<int32_t>(kMaxKeySize - prefix);
  const size_t stride = node.slotSize();
  int32_t slack = 0;
  for (const uint8_t *slot = node.slot(0), *end = node.slot(node.size()); slot != end; slot += stride) {
    const int32_t cell = load<uint16_t>(slot);
    const int32_t length = block[cell & (kBlockSize - 1)];
    slack |= (cell - lowest) | (longest - length) | (int32_t{kBlockSize} - 1 - cell - length);
  }
  return slack >= 0;
}

void Node::setChild(uint32_t index, Child child) {
  store(slot(index) + kChildAt, child.node);
  store(slot(index) + kKeysAt, child.keys);
}

bool Node::isSparse() const { return field(kLiveBytesAt) < kBlockSize / 4; }

uint32_t Node::lowerBound(Bytes key, bool& exact) const {
  exact = false;
  const Bytes shared = prefix();
  if (const int order = compareKeys(key.first(std::min(key.size(), shared.size())), shared); order != 0) {
    return order < 0 ? 0 : size();
  }
  const Bytes rest = key.subspan(shared.size());
  uint32_t low = 0;
  for (uint32_t high = size(); low < high;) {
    const uint32_t middle = (low + high) / 2;
    const int order = compareKeys(suffix(middle), rest);
    if (order == 0) {
      exact = true;
      return middle;
    }
    if (order < 0) {
      low = middle + 1;
    } else {
      high = middle;
    }
  }
  return low;
}

uint32_t Node::keysBefore(uint32_t index) const {
  uint32_t sum = 0;
  const uint8_t* keys = block_ + kSlotsAt + kKeysAt;
  for (uint32_t i = 0; i < index; ++i) sum += load<uint32_t>(keys + i * kBranchSlotSize);
  return sum;
}

bool Node::mayTake(Bytes key) const {
  return kSlotsAt + field(kLiveBytesAt) + slotSize() + 1 + key.size() <= kBlockSize;
}

bool Node::tryInsert(uint32_t index, Bytes key, Child child) {
  if (!startsWith(key, prefix())) return false;
  const Bytes rest = key.subspan(prefix().size());
  const uint32_t count = size();
  const size_t needed = slotSize() + 1 + rest.size();
  if (kSlotsAt + count * slotSize() + needed > field(kCellsAt)) return false;

  const size_t cell = field(kCellsAt) - 1 - rest.size();
  block_[cell] = static_cast<uint8_t>(rest.size());
  std::copy(rest.begin(), rest.end(), block_ + cell + 1);
  std::memmove(slot(index + 1), slot(index), (count - index) * slotSize());
  store(slot(index), static_cast<uint16_t>(cell));
  if (!isLeaf()) setChild(index, child);
  setField(kCellsAt, cell);
  setField(kCountAt, count + 1);
  setField(kLiveBytesAt, field(kLiveBytesAt) + needed);
  return true;
}

void Node::erase(uint32_t index) {
  setField(kLiveBytesAt, field(kLiveBytesAt) - slotSize() - 1 - suffix(index).size());
  std::memmove(slot(index), slot(index + 1), (size() - index - 1) * slotSize());
  setField(kCountAt, size() - 1);
  if (index == 0 && !isLeaf() && size() > 0) block_[load<uint16_t>(slot(0))] = 0;
}

void Node::appendTo(NodeEntries& entries) const {
  entries.level = level();
  Key key(prefix());
  for (uint32_t i = 0; i < size(); ++i) {
    key.truncate(prefix().size());
    entries.keys.add(key.addBytes(suffix(i)));
    if (!isLeaf()) entries.children.push_back(child(i));
  }
}

void Node::assign(const NodeEntries& entries, size_t first, size_t end) {
  const size_t shared = entries.prefixSize(first, end);
  std::memset(block_, 0, kBlockSize);
  block_[kLevelAt] = entries.level;
  block_[kPrefixSizeAt] = static_cast<uint8_t>(shared);
  if (shared > 0) std::memcpy(block_ + kBlockSize - shared, entries.keys[first].data(), shared);
  setField(kCellsAt, kBlockSize - shared);
  for (size_t i = first; i < end; ++i) {
    const Bytes key = i == first && !isLeaf() ? Bytes() : entries.keys[i];
    require(tryInsert(size(), key, isLeaf() ? Child{} : entries.children[i]), Fault::kDamaged);
  }
}

void Node::makeBlank() {
  std::memset(block_, 0, kBlockSize);
  block_[kLevelAt] = kBlankLevel;
}

}  // namespace storage
