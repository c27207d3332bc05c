#include "services/values/item_list.h"

#include <algorithm>
#include <bit>
#include <unordered_set>
#include <utility>

namespace {

/// A block is split when it has twice as many.
constexpr size_t kBlockSize = 256;
constexpr size_t kBlocksEnteredPerSearch = 16;

size_t lowestBit(size_t number) { return number & (~number + 1); }

}  // namespace

// ---- The blocks

ItemList::Block* ItemList::Directory::find(const tRecordRec& item) const {
  const auto page = pages_.find(pageOf(item));
  return page == pages_.end() ? nullptr : page->second[item.recordID & kSlotMask];
}

void ItemList::enter(const tRecordRec& item, Block& block) {
  if (std::exchange(blockOf_[item], &block)) hasRepeats_ = true;
}

void ItemList::renumberBlocks() {
  sizeSums_.assign(blocks_.size() + 1, 0);
  for (size_t node = 1; node < sizeSums_.size(); ++node) {
    Block& block = *blocks_[node - 1];
    block.number = node - 1;
    sizeSums_[node] += static_cast<int32_t>(block.items.size());
    if (const size_t parent = node + lowestBit(node); parent < sizeSums_.size()) sizeSums_[parent] += sizeSums_[node];
  }
}

void ItemList::addToSize(const Block& block, int32_t difference) {
  for (size_t node = block.number + 1; node < sizeSums_.size(); node += lowestBit(node)) sizeSums_[node] += difference;
  count_ += difference;
}

int32_t ItemList::startOf(const Block& block) const {
  int32_t start = 0;
  for (size_t node = block.number; node > 0; node -= lowestBit(node)) start += sizeSums_[node];
  return start;
}

ItemList::Place ItemList::placeAt(int32_t position) const {
  if (position == count_) return {blocks_.back().get(), static_cast<int32_t>(blocks_.back()->items.size())};
  size_t passed = 0;
  for (size_t step = std::bit_floor(blocks_.size()); step > 0; step /= 2) {
    if (passed + step < sizeSums_.size() && sizeSums_[passed + step] <= position) {
      passed += step;
      position -= sizeSums_[passed];
    }
  }
  return {blocks_[passed].get(), position};
}

void ItemList::split(Block& block) {
  auto upper = std::make_unique<Block>(Block{Items(block.items.begin() + kBlockSize, block.items.end())});
  block.items.resize(kBlockSize);
  if (isEntered(block)) {
    for (const tRecordRec& item : upper->items) blockOf_[item] = upper.get();
    ++enteredBlocks_;
  }
  blocks_.insert(blocks_.begin() + block.number + 1, std::move(upper));
  renumberBlocks();
}

void ItemList::insertAt(int32_t position, const tRecordRec& item) {
  if (blocks_.empty()) {
    blocks_.push_back(std::make_unique<Block>());
    renumberBlocks();
  }
  const auto [block, offset] = placeAt(position);
  block->items.insert(block->items.begin() + offset, item);
  if (isEntered(*block)) enter(item, *block);
  addToSize(*block, 1);
  if (block->items.size() >= 2 * kBlockSize) split(*block);
}

void ItemList::removeAt(int32_t position) {
  const auto [block, offset] = placeAt(position);
  if (isEntered(*block)) blockOf_[block->items[offset]] = nullptr;
  block->items.erase(block->items.begin() + offset);
  addToSize(*block, -1);
  if (block->items.empty()) {
    if (isEntered(*block)) --enteredBlocks_;
    blocks_.erase(blocks_.begin() + block->number);
    renumberBlocks();
  }
}

const ItemList::Block* ItemList::firstBlockWith(const tRecordRec& item) {
  const size_t end = std::min(enteredBlocks_ + kBlocksEnteredPerSearch, blocks_.size());
  for (; enteredBlocks_ < end; ++enteredBlocks_) {
    Block& block = *blocks_[enteredBlocks_];
    for (const tRecordRec& held : block.items) enter(held, block);
  }
  if (const Block* block = hasRepeats_ ? nullptr : blockOf_.find(item)) return block;
  for (const auto& block : std::span(blocks_).subspan(hasRepeats_ ? 0 : enteredBlocks_)) {
    if (std::ranges::find(block->items, item) != block->items.end()) return block.get();
  }
  return nullptr;
}

int32_t ItemList::positionOf(const tRecordRec& item) {
  const Block* first = firstBlockWith(item);
  if (!first) return kNotFound;
  return startOf(*first) + static_cast<int32_t>(std::ranges::find(first->items, item) - first->items.begin());
}

ItemList::Items ItemList::slice(int32_t first, int32_t count) const {
  Items items;
  if (first < 0 || first >= count_ || count <= 0) return items;
  const size_t wanted = std::min(count, count_ - first);
  items.reserve(wanted);
  const Place start = placeAt(first);
  for (size_t number = start.block->number, offset = start.offset; items.size() < wanted; ++number, offset = 0) {
    const auto rest = std::span(blocks_[number]->items).subspan(offset);
    items.insert(items.end(), rest.begin(), rest.begin() + std::min(rest.size(), wanted - items.size()));
  }
  return items;
}

// ---- Reading

int32_t ItemList::count() const {
  const std::scoped_lock guard(lock_);
  return count_;
}

uint64_t ItemList::version() const {
  const std::scoped_lock guard(lock_);
  return history_.state();
}

uint64_t ItemList::placing() const {
  const std::scoped_lock guard(lock_);
  return history_.state() + foundInPlace_;
}

RowChanges ItemList::changesSince(uint64_t version) const {
  const std::scoped_lock guard(lock_);
  return {history_.state(), count_, history_.since(version)};
}

std::optional<ItemList::Items> ItemList::itemsOf(uint64_t version, std::span<const RowRange> rows) const {
  const std::scoped_lock guard(lock_);
  Items items;
  if (history_.reachesBackTo(version)) {
    for (const RowRange range : followRows(rows, history_.since(version), count_)) {
      const Items found = slice(range.first, range.count);
      items.insert(items.end(), found.begin(), found.end());
    }
    return items;
  }
  if (!former_ || !former_->history.reachesBackTo(version)) return std::nullopt;
  std::unordered_set<tRecordRec> meant;
  const auto formerCount = static_cast<int32_t>(former_->items.size());
  for (const RowRange range : followRows(rows, former_->history.since(version), formerCount)) {
    const auto found = std::span(former_->items).subspan(range.first, range.count);
    meant.insert(found.begin(), found.end());
  }
  for (const int32_t row : rowsAmong(meant)) items.push_back(slice(row, 1).front());
  return items;
}

std::vector<int32_t> ItemList::rowsAmong(const std::unordered_set<tRecordRec>& wanted) const {
  std::vector<int32_t> rows;
  int32_t row = 0;
  for (const auto& block : blocks_) {
    for (const tRecordRec& item : block->items) {
      if (wanted.contains(item)) rows.push_back(row);
      ++row;
    }
  }
  return rows;
}

std::optional<tRecordRec> ItemList::at(int32_t position) const {
  const std::scoped_lock guard(lock_);
  if (position < 0 || position >= count_) return std::nullopt;
  const auto [block, offset] = placeAt(position);
  return block->items[offset];
}

std::vector<RowRange> ItemList::rowsOf(std::span<const tRecordRec> items, uint64_t* version) {
  const std::scoped_lock guard(lock_);
  *version = history_.state();
  std::vector<int32_t> rows;
  constexpr size_t kMostFoundSingly = 32;
  if (items.size() <= kMostFoundSingly) {
    for (const tRecordRec& item : items) {
      if (const int32_t row = positionOf(item); row != kNotFound) rows.push_back(row);
    }
    std::ranges::sort(rows);
  } else {
    rows = rowsAmong({items.begin(), items.end()});
  }
  return rangesOf(rows);
}

ItemList::Items ItemList::range(int32_t first, int32_t count, uint64_t* version) const {
  const std::scoped_lock guard(lock_);
  if (version) *version = history_.state();
  return slice(first, count);
}

ItemList::Items ItemList::all() const {
  const std::scoped_lock guard(lock_);
  return slice(0, count_);
}

int32_t ItemList::find(const tRecordRec& item) {
  const std::scoped_lock guard(lock_);
  return positionOf(item);
}

// ---- Changing

int32_t ItemList::insert(int32_t position, const tRecordRec& item) {
  const std::scoped_lock guard(lock_);
  if (const int32_t present = positionOf(item); present != kNotFound) return present;
  if (position < 0 || position > count_) position = count_;
  insertAt(position, item);
  history_.add({.to = position});
  note(item, ChangeKind::kCame);
  return position;
}

ItemList::Items ItemList::appendNew(std::span<const tRecordRec> items) {
  const std::scoped_lock guard(lock_);
  Items appended;
  for (const tRecordRec& item : items) {
    if (positionOf(item) != kNotFound) continue;
    insertAt(count_, item);
    history_.add({.to = count_ - 1});
    note(item, ChangeKind::kCame);
    appended.push_back(item);
  }
  return appended;
}

ItemList::Meeting ItemList::meetingAround(int32_t position) const {
  if (position <= 0 || position + 1 >= count_) return std::nullopt;
  const Items items = slice(position - 1, 3);
  return std::pair(items.front(), items.back());
}

int32_t ItemList::remove(const tRecordRec& item, Meeting* meeting) {
  const std::scoped_lock guard(lock_);
  // It may have been read already.
  note(item, ChangeKind::kWent);
  const int32_t position = positionOf(item);
  if (position == kNotFound) return position;
  if (meeting) *meeting = meetingAround(position);
  removeAt(position);
  history_.add({.from = position});
  return position;
}

bool ItemList::move(int32_t from, int32_t to) {
  const std::scoped_lock guard(lock_);
  if (from < 0 || from >= count_ || to < 0) return false;
  const tRecordRec item = slice(from, 1).front();
  removeAt(from);
  to = std::min(to, count_);
  insertAt(to, item);
  history_.add({from, to});
  return true;
}

bool ItemList::moveBeside(std::span<const tRecordRec> items, const tRecordRec& staying) {
  const std::scoped_lock guard(lock_);
  const int32_t place = positionOf(staying);
  if (place == kNotFound) return false;
  Items moved(items.begin(), items.end());
  std::erase_if(moved, [&](const tRecordRec& item) { return item == staying || positionOf(item) == kNotFound; });
  bool isBefore = !moved.empty() && positionOf(moved.front()) > place;
  tRecordRec previous = staying;
  for (const tRecordRec& item : moved) {
    const int32_t from = positionOf(item);
    const int32_t beside = positionOf(previous);
    const int32_t to = beside + (std::exchange(isBefore, false) ? 0 : 1) - (from < beside ? 1 : 0);
    previous = item;
    if (from == to) continue;
    removeAt(from);
    insertAt(to, item);
    history_.add({from, to});
  }
  return true;
}

std::optional<ItemList::Move> ItemList::place(const tRecordRec& item, int32_t position,
                                              std::optional<uint64_t> placing) {
  const std::scoped_lock guard(lock_);
  if (placing && *placing != history_.state() + foundInPlace_) return std::nullopt;
  Move move{.from = positionOf(item)};
  const int32_t others = count_ - (move.from == kNotFound ? 0 : 1);
  move.to = position < 0 || position > others ? others : position;
  note(item, ChangeKind::kPlaced);
  if (move.from == move.to) {
    ++foundInPlace_;
  } else {
    if (move.from != kNotFound) {
      move.meetings.push_back(meetingAround(move.from));
      removeAt(move.from);
    }
    insertAt(move.to, item);
    history_.add({move.from, move.to});
  }
  if (!placing) {
    const int32_t first = std::max(move.to - 1, 0);
    const Items beside = slice(first, move.to + 2 - first);
    for (size_t next = 1; next < beside.size(); ++next)
      move.meetings.emplace_back(std::pair(beside[next - 1], beside[next]));
  }
  return move;
}

bool ItemList::areNeighbours(const tRecordRec& first, const tRecordRec& second) {
  const std::scoped_lock guard(lock_);
  const int32_t position = positionOf(first);
  const Items next = position == kNotFound ? Items() : slice(position + 1, 1);
  return !next.empty() && next.front() == second;
}

void ItemList::edit(const std::function<void(Items&, uint64_t)>& change) {
  const std::scoped_lock guard(lock_);
  Items items = slice(0, count_);
  change(items, history_.state());
  ++edits_;
  replaceAll(items);
}

void ItemList::replaceAll(std::span<const tRecordRec> items) {
  blockOf_ = {};
  enteredBlocks_ = 0;
  hasRepeats_ = false;
  blocks_.clear();
  for (auto rest = items; !rest.empty();) {
    const auto part = rest.first(std::min(kBlockSize, rest.size()));
    blocks_.push_back(std::make_unique<Block>(Block{Items(part.begin(), part.end())}));
    rest = rest.subspan(part.size());
  }
  renumberBlocks();
  count_ = static_cast<int32_t>(items.size());
  history_.startAnew();
  former_.reset();
}

void ItemList::forgetFormerRows() {
  const std::scoped_lock guard(lock_);
  former_.reset();
}

bool ItemList::isEditedSince(const Reading& reading) const {
  const std::scoped_lock guard(lock_);
  return reading.editsBefore_ != edits_;
}

// ---- Loading what has been read meanwhile

ItemList::Reading::Reading(ItemList& list) : list_(list) {
  const std::scoped_lock guard(list_.lock_);
  ++list_.readings_;
  number_ = ++list_.lastReading_;
  editsBefore_ = list_.edits_;
  firstChange_ = list_.changes_.size();
}

ItemList::Reading::~Reading() {
  const std::scoped_lock guard(list_.lock_);
  if (--list_.readings_ == 0) list_.changes_ = {};
}

std::optional<std::vector<ItemList::Step>> ItemList::stepTo(std::span<const tRecordRec> wanted) {
  constexpr size_t kMostDifferences = 64;
  const Items current = slice(0, count_);
  Items gone;
  std::vector<std::pair<int32_t, tRecordRec>> come;
  size_t at = 0;
  size_t to = 0;
  while (at < current.size() || to < wanted.size()) {
    if (at < current.size() && to < wanted.size() && current[at] == wanted[to]) {
      ++at;
      ++to;
      continue;
    }
    // The nearest place from which both go on alike.
    size_t skipped = 1;
    size_t left = 0;
    const auto meets = [&](size_t fromCurrent) {
      const size_t here = at + fromCurrent;
      const size_t there = to + skipped - fromCurrent;
      if (here > current.size() || there > wanted.size()) return false;
      const bool ends = here == current.size() && there == wanted.size();
      return ends || (here < current.size() && there < wanted.size() && current[here] == wanted[there]);
    };
    for (; skipped <= kMostDifferences; ++skipped) {
      for (left = 0; left <= skipped && !meets(left);) ++left;
      if (left <= skipped) break;
    }
    if (gone.size() + come.size() + skipped > kMostDifferences) return std::nullopt;
    for (; left > 0; --left, --skipped) gone.push_back(current[at++]);
    for (; skipped > 0; --skipped, ++to) come.emplace_back(static_cast<int32_t>(to), wanted[to]);
  }

  std::vector<Step> steps;
  const auto step = [&](const tRecordRec& item, int32_t from, int32_t place) {
    if (from != kNotFound) removeAt(from);
    if (place != kNotFound) insertAt(place, item);
    history_.add({from, place});
    steps.push_back({{from, place}, item});
  };
  // Those that only move wait behind the others.
  for (const tRecordRec& item : gone) {
    const bool stays = std::ranges::find(come, item, &std::pair<int32_t, tRecordRec>::second) != come.end();
    step(item, positionOf(item), stays ? count_ - 1 : kNotFound);
  }
  for (const auto& [place, item] : come) step(item, positionOf(item), place);
  return steps;
}

ItemList::Items ItemList::load(const Reading& reading, int32_t catalogID, std::span<const int32_t> recordIDs,
                               std::optional<std::vector<Step>>* steps) {
  const std::scoped_lock guard(lock_);
  if (steps) steps->emplace();
  if (steps && reading.editsBefore_ != edits_) return {};
  uint64_t& loaded = loadedReadings_[catalogID];
  if (reading.number_ < loaded) return {};
  loaded = reading.number_;

  std::unordered_map<int32_t, ChangeKind> changed;
  for (const Change& change : std::span(changes_).subspan(reading.firstChange_)) {
    if (change.item.catalogID == catalogID) changed[change.item.recordID] = change.kind;
  }
  Items items = slice(0, count_);
  std::erase_if(items, [&](const tRecordRec& item) { return item.catalogID == catalogID; });
  for (const int32_t id : recordIDs) {
    const auto change = changed.find(id);
    if (change == changed.end() || change->second != ChangeKind::kWent) items.push_back({catalogID, id});
    if (change != changed.end() && change->second != ChangeKind::kPlaced) changed.erase(change);
  }
  if (steps) *steps = stepTo(items);
  if (!steps || !*steps) {
    Former former{slice(0, count_), history_};
    replaceAll(items);
    former_ = std::move(former);
  }

  Items unplaced;
  for (const auto& [id, kind] : changed) {
    if (kind != ChangeKind::kWent) unplaced.push_back({catalogID, id});
  }
  return unplaced;
}
