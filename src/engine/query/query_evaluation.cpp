#include "engine/query/query_evaluation.h"

#include "base/values/value_objects.h"
#include "engine/query/ranked_id_list.h"
#include "engine/query/search_limit.h"
#include "engine/query/single_result.h"
#include "engine/query/table_access.h"
#include "engine/storage/index/id_lists.h"

using namespace storage;

namespace query {
namespace {

/// Complex queries share their items, so they can contain each other.
constexpr int32_t kMaxNesting = 256;

/// So many are looked up one by one.
constexpr size_t kFewRecords = 16;

IDSet combined(IDSet running, IDSet other, Combination combination) {
  return combination == Combination::kAnd ? intersectionOf(running, other)
                                          : unionOf(std::move(running), std::move(other));
}

/// The conditions of one query, each bound when its turn comes.
class Conditions {
 public:
  Conditions(const QueriedTable& table, std::vector<CSingleCondition> conditions)
      : table_(table), conditions_(std::move(conditions)) {}

  /// From left to right, without precedence.
  IDSet evaluate(IDSet running) {
    while (next_ < conditions_.size()) {
      const CSingleResult result = bindNext();
      const CSingleCondition& condition = conditions_[next_++];
      // What follows narrows all that was found so far, which is just this result only in these two cases.
      const bool leads = condition.combination == (running.empty() ? Combination::kOr : Combination::kAnd);
      if (leads && result.isPassedByEntries(condition, condition.combination)) {
        running = combined(std::move(running), narrowedByFollowers(result, condition), condition.combination);
      } else {
        result.mergeResult(table_, condition, condition.combination, running);
      }
    }
    return running;
  }

 private:
  /// "From ... to ..." takes one. With more than these, the ranges between them become too many.
  static constexpr size_t kMostFollowers = 32;

  CSingleResult bindNext() {
    SearchLimit::check();
    if (ahead_) return *std::exchange(ahead_, std::nullopt);
    return bindCondition(table_, conditions_[next_]);
  }

  /// Takes in the next conditions that are joined by AND and bound to the same index. Thus "from ... to ..." reads only
  /// what lies between, and not two halves of the index. All are bound before the first position is asked for, as
  /// others may write meanwhile.
  IDSet narrowedByFollowers(const CSingleResult& result, const CSingleCondition& condition) {
    ISortedIndex* const index = result.positions.index;
    std::vector<CSingleResult> followers;
    const size_t first = next_;
    for (; next_ < conditions_.size() && conditions_[next_].combination == Combination::kAnd &&
           followers.size() < kMostFollowers;
         ++next_) {
      CSingleResult follower = bindNext();
      if (follower.positions.index != index || !follower.isPassedByEntries(conditions_[next_], Combination::kAnd)) {
        ahead_ = std::move(follower);
        break;
      }
      followers.push_back(std::move(follower));
    }
    Ranges entries = result.passingEntries(condition);
    for (size_t i = 0; i < followers.size(); ++i) {
      entries = overlapOf(entries, followers[i].passingEntries(conditions_[first + i]));
    }
    return recordsIn(table_, index, entries, result.positions.placeOf);
  }

  const QueriedTable& table_;
  const std::vector<CSingleCondition> conditions_;
  size_t next_ = 0;
  std::optional<CSingleResult> ahead_;  ///< Of the next condition, if it is bound already.
};

IDSet evaluateConditions(const QueriedTable& table, IQuery* query, int32_t count, Combination first, IDSet running) {
  std::vector<CSingleCondition> conditions;
  for (int32_t index = 0; index < count; ++index) {
    SearchLimit::check();
    conditions.push_back(CSingleCondition::readCondition(table, query, index));
  }
  conditions.front().combination = first;
  return Conditions(table, std::move(conditions)).evaluate(std::move(running));
}

IDSet evaluatePlain(const QueriedTable& table, IQuery* query, Combination combination, IDSet running) {
  QueryType type{};
  check(query->getQueryType(&type));
  if (type == QueryType::kNoRecords) return combined(std::move(running), {}, combination);

  int32_t count = 0;
  if (type != QueryType::kAllRecords) {
    check(query->getConditionCount(&count));
    CXString name;
    if (count == 0) {
      check(query->getTableName(&name));
      requireSameTable(table, name);
    }
  }
  if (count == 0) return combination == Combination::kAnd ? running : allRecords(table);
  if (count == 1) return evaluateConditions(table, query, count, combination, std::move(running));
  return combined(std::move(running), evaluateConditions(table, query, count, Combination::kOr, {}), combination);
}

Combination combinationOf(IQuery* item) {
  Combination combination = Combination::kOr;
  check(requireInterface<IQuery2>(item)->getCombination(&combination));
  return combination == Combination::kAnd ? Combination::kAnd : Combination::kOr;
}

IDSet evaluate(const QueriedTable& table, IQuery* query, Combination combination, IDSet running, int32_t depth) {
  require(query != nullptr && depth < kMaxNesting, Fault::kBadArgument);
  const auto complex = queryInterface<IComplexQuery>(query);
  if (!complex) return evaluatePlain(table, query, combination, std::move(running));

  int32_t count = 0;
  check(complex->getItemCount(&count));
  IDSet found;
  for (int32_t index = 0; index < count; ++index) {
    SearchLimit::check();
    CInterfacePtr<IQuery> item;
    check(complex->getItem(index, item.out()));
    if (count == 1) return evaluate(table, item, combination, std::move(running), depth + 1);
    found = evaluate(table, item, index == 0 ? Combination::kOr : combinationOf(item), std::move(found), depth + 1);
  }
  return combined(std::move(running), std::move(found), combination);
}

IDSet evaluateInto(const QueriedTable& table, IQuery* query, IIDList* list, MergeMode mode) {
  if (mode == MergeMode::kKeepFound) return keepFound(table, query, readList(list));
  if (mode == MergeMode::kAnd) return evaluate(table, query, Combination::kAnd, readList(list), 0);
  return evaluate(table, query, Combination::kOr, {}, 0);
}

}  // namespace

IDSet keepFound(QueriedTable table, IQuery* query, const IDSet& listed) {
  if (listed.size() <= kFewRecords) table.among = &listed;
  return intersectionOf(listed, evaluate(table, query, Combination::kOr, {}, 0));
}

}  // namespace query

bool evaluateQuery(const QueriedTable& table, IQuery* query, IIDList* list, MergeMode mode) {
  return SUCCEEDED(guarded([&] {
    require(list != nullptr, Fault::kBadArgument);
    const query::SearchLimit limit;
    const auto result = makeObject<query::RankedIDList>(query::evaluateInto(table, query, list, mode));
    check(mode == MergeMode::kOr ? list->unite(result) : list->copyFrom(result));
  }));
}
