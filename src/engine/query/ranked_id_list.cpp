/*
 * Keeps ascending IDs in a row of blocks and answers by ID or by position. A lookup picks the
 * block by binary search in bounds_ and the place inside it by a second one. Positions come from
 * starts_, running totals that a change cuts back and startOf() extends on demand. The set
 * operations rebuild the blocks through assign().
 */
#include "engine/query/ranked_id_list.h"

#include <algorithm>

#include "base/error/error.h"
#include "engine/query/id_set.h"
#include "engine/storage/index/id_lists.h"

using storage::guarded;
using storage::readList;
using storage::setOptional;

namespace query {
namespace {

/// A block that grows to twice this is split.
constexpr size_t kBlockSize = 512;

}  // namespace

void RankedIDList::assign(std::span<const int32_t> ids) {
  blocks_.clear();
  bounds_.clear();
  starts_ = {0};
  count_ = static_cast<int32_t>(ids.size());
  // The body runs once even without IDs, which leaves the one empty block that locate() relies on.
  // 1200 IDs give blocks of 512, 512 and 176, and two bounds.
  do {
    const auto part = ids.first(std::min(ids.size(), kBlockSize));
    if (!blocks_.empty()) bounds_.push_back(part.front());
    blocks_.emplace_back(part.begin(), part.end());
    ids = ids.subspan(part.size());
  } while (!ids.empty());
}

int32_t RankedIDList::startOf(size_t block) {
  while (starts_.size() <= block) {
    starts_.push_back(starts_.back() + static_cast<int32_t>(blocks_[starts_.size() - 1].size()));
  }
  return starts_[block];
}

// The start of the changed block itself stays true, since only later blocks move; those are
// dropped and counted again when needed.
void RankedIDList::changed(size_t block, int32_t difference) {
  count_ += difference;
  starts_.resize(std::min(starts_.size(), block + 1));
}

RankedIDList::Slot RankedIDList::locate(int32_t id, bool* found, int32_t* position) {
  // An ID equal to a bound belongs to the block that the bound opens: with a sole bound of 512,
  // 511 leads to block 0 and 512 to block 1.
  const size_t block = std::ranges::upper_bound(bounds_, id) - bounds_.begin();
  const Block& ids = blocks_[block];
  const size_t offset = std::ranges::lower_bound(ids, id) - ids.begin();
  const Slot slot{block, offset, offset < ids.size() && ids[offset] == id};
  setOptional(found, slot.found);
  if (position) *position = startOf(block) + static_cast<int32_t>(offset);
  return slot;
}

HRESULT RankedIDList::getCount(int32_t* count) {
  *count = count_;
  return S_OK;
}

HRESULT RankedIDList::getIDs(int32_t start, int32_t maximum, int32_t* ids, int32_t* copied) {
  if (start < 0 || maximum < 0) return fail(Error::kBadArgument);
  // A start beyond the end gives a negative difference, which becomes 0, so nothing is copied and
  // the loop below is not entered.
  size_t wanted = std::clamp(count_ - start, 0, maximum);
  setOptional(copied, wanted);
  startOf(blocks_.size() - 1);
  size_t block = std::ranges::upper_bound(starts_, start) - starts_.begin() - 1;
  for (size_t offset = start - starts_[block]; wanted > 0; offset = 0, ++block) {
    const size_t number = std::min(wanted, blocks_[block].size() - offset);
    ids = std::copy_n(blocks_[block].begin() + offset, number, ids);
    wanted -= number;
  }
  return S_OK;
}

HRESULT RankedIDList::findID(int32_t id, bool* found, int32_t* position) {
  locate(id, found, position);
  return S_OK;
}

HRESULT RankedIDList::addID(int32_t id, bool* found, int32_t* position) {
  const Slot slot = locate(id, found, position);
  if (slot.found) return S_OK;
  Block& ids = blocks_[slot.block];
  ids.insert(ids.begin() + slot.offset, id);
  changed(slot.block, 1);
  if (ids.size() < 2 * kBlockSize) return S_OK;

  // At 1024 IDs the block keeps 512 and the rest follows as a new one. The bound is read before
  // the move, and the block is inserted last because that invalidates `ids`.
  Block upperHalf(ids.begin() + kBlockSize, ids.end());
  ids.resize(kBlockSize);
  ids.shrink_to_fit();
  bounds_.insert(bounds_.begin() + slot.block, upperHalf.front());
  blocks_.insert(blocks_.begin() + slot.block + 1, std::move(upperHalf));
  return S_OK;
}

HRESULT RankedIDList::removeID(int32_t id, bool* found, int32_t* position) {
  const Slot slot = locate(id, found, position);
  if (!slot.found) return S_OK;
  Block& ids = blocks_[slot.block];
  ids.erase(ids.begin() + slot.offset);
  changed(slot.block, -1);
  if (!ids.empty() || blocks_.size() == 1) return S_OK;

  // A later block takes its own bound along; block 0 takes that of block 1, which is now the first
  // and needs none.
  bounds_.erase(bounds_.begin() + std::max<size_t>(slot.block, 1) - 1);
  blocks_.erase(blocks_.begin() + slot.block);
  // If the last block went, its start must go too, or starts_ would be longer than blocks_.
  starts_.resize(std::min(starts_.size(), blocks_.size()));
  return S_OK;
}

HRESULT RankedIDList::intersect(IIDList* other) {
  // The result is complete before assign() clears the blocks, as this list is itself an operand.
  return guarded([&] { assign(intersectionOf(readList(this), readList(other))); });
}

HRESULT RankedIDList::subtract(IIDList* other) {
  return guarded([&] { assign(differenceOf(readList(this), readList(other))); });
}

HRESULT RankedIDList::unite(IIDList* other) {
  return guarded([&] { assign(unionOf(readList(this), readList(other))); });
}

HRESULT RankedIDList::copyFrom(IIDList* other) {
  return guarded([&] { assign(readList(other)); });
}

HRESULT RankedIDList::clear() {
  assign({});
  return S_OK;
}

}  // namespace query
