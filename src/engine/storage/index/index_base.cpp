/*
 * Finds and copies entries in a sorted set of keys, each a value followed by a record ID. A search
 * for a value alone leads to its first entry, and one with the highest record ID to its last.
 * Copying goes through key lists in portions: copyAllFrom() rebuilds the whole index, while
 * copyListedTo() picks the wanted records and can stop when its time is spent, to go on later from
 * the position it returns.
 */
#include "engine/storage/index/index_base.h"

#include "base/values/value_objects.h"
#include "engine/storage/index/id_lists.h"
#include "engine/storage/progress_meter.h"

using namespace storage;

namespace {

constexpr int32_t kWalkChunk = 1024;
constexpr int32_t kCopyChunk = 8192;
// As an unsigned number, which is how withRecord() appends it, -1 is the largest there is.
constexpr int32_t kHighestRecord = -1;

/// The records that a walk looks for, each of which it takes once.
class WantedRecords {
 public:
  // Needs ascending IDs without repetition: a repeated one is taken once, and left() would never
  // reach 0.
  explicit WantedRecords(std::vector<int32_t> ids) : ids_(std::move(ids)), left_(ids_.size()) {
    if (ids_.empty()) return;
    const int64_t range = int64_t{ids_.back()} - ids_.front() + 1;
    // Ten IDs may span up to 10240 numbers to get one bit per number. Beyond that, there is one
    // bit per ID and a binary search.
    isDense_ = range <= kMaxBitsPerID * std::ssize(ids_);
    wanted_.resize(isDense_ ? range : ids_.size(), !isDense_);
    if (!isDense_) return;
    for (const int32_t id : ids_) wanted_[placeOf(id)] = true;
  }

  size_t left() const { return left_; }

  bool take(int32_t id) {
    // placeOf() gives a valid place only between the first and the last ID.
    if (ids_.empty() || id < ids_.front() || id > ids_.back()) return false;
    const size_t place = placeOf(id);
    // In a sparse list the search may end at the next higher ID, hence the comparison.
    if (!wanted_[place] || (!isDense_ && ids_[place] != id)) return false;
    wanted_[place] = false;
    --left_;
    return true;
  }

  /// Ascending.
  std::vector<int32_t> taken() const {
    std::vector<int32_t> ids;
    ids.reserve(ids_.size() - left_);
    std::ranges::copy_if(ids_, std::back_inserter(ids), [this](int32_t id) { return !wanted_[placeOf(id)]; });
    return ids;
  }

 private:
  static constexpr int64_t kMaxBitsPerID = 1024;

  size_t placeOf(int32_t id) const {
    return isDense_ ? int64_t{id} - ids_.front() : std::ranges::lower_bound(ids_, id) - ids_.begin();
  }

  const std::vector<int32_t> ids_;
  /// By the distance from the first ID, or by the place in the list where the IDs lie far apart.
  std::vector<bool> wanted_;
  bool isDense_ = true;
  size_t left_;
};

}  // namespace

bool CIndexBase::startsAt(uint32_t position, Bytes value) const {
  bool starts = false;
  keys_->scan(position, 1, [&](Bytes key) { starts = startsWith(key, value); });
  return starts;
}

HRESULT CIndexBase::findFirstOf(const Key& value, int32_t* position, bool* exact) {
  return reading([&] {
    const uint32_t first = keys_->find(value).position;
    setOptional(position, first);
    if (exact) *exact = startsAt(first, value);
  });
}

HRESULT CIndexBase::findLastOf(const Key& value, int32_t* position, bool* exact) {
  return reading([&] {
    const auto [place, found] = keys_->find(withRecord(value, kHighestRecord));
    // If the key isn't there, its place is where it would go, so the last entry is the one before:
    // place 5 gives 4, and place 0 gives -1, for none.
    const int32_t last = static_cast<int32_t>(place) - (found ? 0 : 1);
    setOptional(position, last);
    if (exact) *exact = last >= 0 && startsAt(last, value);
  });
}

KeyList CIndexBase::readKeyList(int32_t position, int32_t count) {
  KeyList keys;
  check(readRange(position, &count, [&](int32_t, Bytes key) { keys.add(key); }));
  return keys;
}

HRESULT CIndexBase::addKeys(KeyList& keys) {
  keys.sort();
  return changing([&] { keys_->insertSorted(keys); });
}

HRESULT CIndexBase::copyListedTo(IIDList* ids, double budgetSeconds, ISortedIndex* target, int32_t* position,
                                 bool* finished) {
  *finished = false;
  return guarded([&] {
    require(ids && target, Fault::kBadArgument);
    target->entries().adoptOrderOf(*this);
    const TimeBudget budget(budgetSeconds);
    WantedRecords wanted(readList(ids));
    // At least one portion is walked even if the budget is zero, so repeated calls get ahead.
    do {
      KeyList listed;
      int32_t walked = kWalkChunk;
      check(readRange(*position, &walked, [&](int32_t, Bytes key) {
        if (wanted.take(recordOf(key))) listed.add(key);
      }));
      check(target->entries().addKeys(listed));
      *position += walked;
      *finished = walked < kWalkChunk || wanted.left() == 0;
    } while (!*finished && !budget.isSpent());
    // The IDs that were copied leave the list, so that a further call looks only for the rest.
    check(wanted.left() == 0 ? ids->clear() : ids->subtract(newIDList(wanted.taken())));
  });
}

HRESULT CIndexBase::copyAllFrom(ISortedIndex* source) {
  return guarded([&] {
    // An index that copied itself would be emptied before it was read.
    require(source && &source->entries() != this, Fault::kBadArgument);
    adoptOrderOf(source->entries());
    check(emptyFile());
    for (int32_t position = 0;; position += kCopyChunk) {
      KeyList chunk = source->entries().readKeyList(position, kCopyChunk);
      check(addKeys(chunk));
      // A short portion is the last one. If the count is a multiple of 8192, an empty portion ends
      // the loop.
      if (chunk.size() < kCopyChunk) return;
    }
  });
}
