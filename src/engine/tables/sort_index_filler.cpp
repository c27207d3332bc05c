/*
 * Fills a sort index for a list of records, reusing the index that the table already has on the
 * field where it can. The job is done either at once or in steps with a time budget, whose state
 * travels in SortIndexFill between calls. Both ways empty the target first. They then take keys
 * from the source index by copying or walking it, and enter the records that it lacks under a key
 * that stands for no value. A short list is instead filled in steps from the records themselves.
 */
#include "engine/tables/sort_index_filler.h"

#include <limits>

#include "base/pack/pack.h"
#include "base/values/id_list_access.h"
#include "engine/storage/progress_meter.h"
#include "engine/storage/temp_file.h"
#include "engine/tables/table_error.h"

namespace {

using storage::TimeBudget;

/// Up to this many, reading the records is quicker than walking the table's index.
constexpr int32_t kFewRecords = 48;
// The time budget is looked at between batches, so a step can overrun by one of them.
constexpr int32_t kBatchSize = 512;

/// The key of a record without a value, and that of a stored value, for each kind of index.
template <class Index>
struct Keys;

template <>
struct Keys<IIntegerIndex> {
  static constexpr int32_t kMissing = -1;
  // A list of numbers sorts by its lowest: {7, 3, 9} gives 3. An empty list gets the same key as a
  // missing value, and a type other than these two gives no key.
  static std::optional<int32_t> of(PackView value) {
    if (value.type() == pack_type::kBool) return value.asBool();
    if (value.type() != pack_type::kLong) return std::nullopt;
    const std::vector<int32_t> values = value.asArray<int32_t>();
    return values.empty() ? kMissing : std::ranges::min(values);
  }
};

template <>
struct Keys<ILongIntegerIndex> {
  static constexpr int64_t kMissing = -1;
  static std::optional<int64_t> of(PackView value) {
    // Widened without a sign, so 0xFFFFFFFF becomes 4294967295 and not -1, which would be the key
    // for a missing value.
    if (const auto narrow = value.as<uint32_t>()) return *narrow;
    return value.as<int64_t>();
  }
};

template <>
struct Keys<IRealIndex> {
  // The highest finite number puts records without a value at the end, whereas the integer kinds
  // put them before zero.
  static constexpr double kMissing = std::numeric_limits<double>::max();
  static std::optional<double> of(PackView value) { return value.as<double>(); }
};

template <>
struct Keys<IStringIndex> {
  static constexpr std::u16string_view kMissing = IStringIndex::kHighestKey;
  static std::optional<std::u16string> of(PackView value) { return value.asString(); }
};

// Without the batch interface the IDs go one by one, and those removed before a failure stay
// removed.
bool removeAll(IIDList& list, std::span<const int32_t> ids) {
  if (const auto batch = queryInterface<IIDListExtension>(&list)) return SUCCEEDED(batch->removeIDs(ids));
  return std::ranges::all_of(ids, [&](int32_t id) { return SUCCEEDED(list.removeID(id, nullptr, nullptr)); });
}

template <class Index>
class SortIndexFiller {
 public:
  SortIndexFiller(const SortIndexJob& job, Index& target) : job_(job), target_(target) {}

  bool fillAtOnce() {
    if (!begin() || !requireSource()) return false;
    if (!job_.holdsAllRecords) return fillByWalking();
    // Both lists must be ascending for the set operations below. With {1, 2, 3, 4} in all and {1,
    // 3} indexed, the index is copied and 2 and 4 are added. An index with {1, 3, 3} is not
    // included, since duplicates count, and is walked instead.
    const auto all = id_lists::read(&job_.ids);
    const auto indexed = sortedIDsOfSource();
    if (!all || !indexed) return false;
    // A copy would list a record with several values several times.
    if (!std::ranges::includes(*all, *indexed)) return fillByWalking();
    std::vector<int32_t> missing;
    std::ranges::set_difference(*all, *indexed, std::back_inserter(missing));
    return SUCCEEDED(target_.copyFrom(job_.source)) && fillMissingKeys(missing);
  }

  // The position also holds the phase: 0 starts afresh, a positive one resumes the walk, and a
  // negative one enters what is left. Records are taken off the job's own list as they are
  // entered, so an empty list means finished.
  bool step(SortIndexFill& fill) {
    // A resumed walk goes back a little, but not below the start: with a step back of 30, position
    // 100 becomes 70 and 20 becomes 0.
    int32_t position = fill.position > 0 ? std::max(fill.position - fill.stepBack, 0) : fill.position;
    // Tests the position that was handed in, not the one stepped back, because begin would empty a
    // target that is already partly filled.
    if (fill.position == 0) {
      if (!begin()) return false;
      if (id_lists::count(&job_.ids) <= kFewRecords) position = SortIndexFill::kRecordByRecord;
    }
    const TimeBudget budget(fill.budgetSeconds);
    if (position >= 0 && !isDone() && !walkSource(job_.ids, fill.budgetSeconds, &position)) return false;
    // Runs in the same step if the walk has just reached its end. The budget has been counting
    // since before the walk, yet at least one batch is still entered.
    if (position < 0 && !enterRest(job_.ids, position == SortIndexFill::kRecordByRecord, budget)) return false;
    fill.finished = isDone();
    fill.position = fill.finished ? 0 : position;
    return true;
  }

 private:
  static constexpr bool kHoldsTexts = std::is_same_v<Index, IStringIndex>;

  bool isDone() const { return id_lists::count(&job_.ids) == 0; }
  bool requireSource() const { return job_.source || reportError(TableError::kFieldNotIndexed); }

  bool begin() {
    if (FAILED(target_.makeEmpty())) return false;
    // A text index takes over the language of its source before it receives any keys. Without a
    // source it keeps its own.
    if constexpr (kHoldsTexts) {
      const auto source = queryInterface<IStringIndex>(job_.source);
      uint8_t language = 0;
      return !source || (SUCCEEDED(source->getLanguage(&language)) && SUCCEEDED(target_.setLanguage(language)));
    }
    return true;
  }

  // The caller must have checked that there is a source. A record with several entries appears
  // several times.
  std::optional<std::vector<int32_t>> sortedIDsOfSource() const {
    int32_t count = 0;
    if (FAILED(job_.source->count(&count))) return std::nullopt;
    std::vector<int32_t> ids(count);
    if (FAILED(job_.source->readRecordIds(0, &count, ids.data()))) return std::nullopt;
    std::ranges::sort(ids);
    return ids;
  }

  // Works on a temporary copy of the list, so the job's own stays complete. The walk must reach
  // the end in one call, as whatever is still waiting afterwards is entered as having no value.
  bool fillByWalking() {
    CInterfacePtr<IIDList> waiting;
    int32_t position = 0;
    const double noLimit = SortIndexFill().budgetSeconds;
    return job_.tempFile.newIDList(waiting.out()) && SUCCEEDED(waiting->copyFrom(&job_.ids)) &&
           walkSource(*waiting, noLimit, &position) && enterRest(*waiting, false, TimeBudget(noLimit));
  }

  bool walkSource(IIDList& waiting, double budgetSeconds, int32_t* position) {
    bool atEnd = false;
    if (!requireSource() ||
        FAILED(job_.source->copyListedEntries(&waiting, budgetSeconds, &target_, position, &atEnd))) {
      return false;
    }
    if (atEnd) *position = SortIndexFill::kIndexWalked;
    return true;
  }

  /// Enters the waiting records under their own values, or as having none, and takes them off the list.
  bool enterRest(IIDList& waiting, bool readRecords, const TimeBudget& budget) {
    std::vector<int32_t> batch;
    while (id_lists::count(&waiting) > 0) {
      // Records are read one at a time so that the budget is checked after each. Otherwise 1200
      // waiting IDs go in batches of 512, 512 and 176.
      int32_t count = readRecords ? 1 : kBatchSize;
      batch.resize(count);
      if (FAILED(waiting.getIDs(0, count, batch.data(), &count))) return false;
      batch.resize(count);
      // IDs leave the list only after they were entered, which lets the next round start at index
      // 0 again.
      if (!(readRecords ? enterRecord(batch.front()) : fillMissingKeys(batch)) || !removeAll(waiting, batch))
        return false;
      if (budget.isSpent()) break;
    }
    return true;
  }

  // A record that cannot be read comes back as an empty pack and so sorts as one without a value,
  // instead of failing the whole index.
  Pack readQuietly(int32_t id) const {
    const ErrorSilencer sortsAsWithoutValue;
    Pack record;
    return SUCCEEDED(job_.records.readRecord(id, &record)) ? std::move(record) : Pack();
  }

  bool enterRecord(int32_t id) {
    const Pack record = readQuietly(id);
    const PackView value = record.view()[job_.field];
    if (!value) return SUCCEEDED(target_.addValue(Keys<Index>::kMissing, id));
    const auto key = Keys<Index>::of(value);
    // A value of a type that this kind of index cannot hold is an error, unlike a missing one.
    return key ? SUCCEEDED(target_.addValue(*key, id)) : reportError(Error::kBadArgument);
  }

  bool fillMissingKeys(std::span<const int32_t> ids) {
    if constexpr (kHoldsTexts) {
      return std::ranges::all_of(ids,
                                 [&](int32_t id) { return SUCCEEDED(target_.addValue(Keys<Index>::kMissing, id)); });
    } else {
      std::vector<typename Index::Entry> entries;
      for (const int32_t id : ids) entries.push_back({Keys<Index>::kMissing, id});
      return SUCCEEDED(target_.addEntries(entries));
    }
  }

  const SortIndexJob& job_;
  Index& target_;
};

template <class Index>
bool fillAs(const SortIndexJob& job, SortIndexFill& fill) {
  const auto target = queryInterface<Index>(&job.target);
  if (!target) return fail(TableError::kMissingInterface);
  SortIndexFiller<Index> filler(job, *target);
  // A budget of zero or more does one step, and success then does not mean finished. A negative
  // one does the whole job, where the two are the same.
  if (fill.budgetSeconds >= 0) return filler.step(fill);
  fill.position = 0;
  fill.finished = filler.fillAtOnce();
  return fill.finished;
}

}  // namespace

bool fillSortIndex(const SortIndexJob& job, SortIndexFill& fill) {
  switch (job.kind) {
    case IndexKind::kInteger:
      return fillAs<IIntegerIndex>(job, fill);
    case IndexKind::kString:
      return fillAs<IStringIndex>(job, fill);
    case IndexKind::kReal:
      return fillAs<IRealIndex>(job, fill);
    case IndexKind::kLongInteger:
      return fillAs<ILongIntegerIndex>(job, fill);
    default:
      return fail(TableError::kBadArgument);
  }
}
