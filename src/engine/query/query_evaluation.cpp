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

/// Narrows `entries` by the conditions from `next` on that are joined by AND and bound to the same index, and moves
/// `next` past them. Thus "from ... to ..." reads only what lies between, and not two halves of the index.
Ranges narrowedByFollowers(const QueriedTable& table, std::span<const CSingleCondition> conditions, size_t& next,
                           const ISortedIndex* index, Ranges entries) {
  for (; next < conditions.size() && conditions[next].combination == Combination::kAnd; ++next) {
    SearchLimit::check();
    const CSingleResult result = bindCondition(table, conditions[next]);
    const auto more = result.passingEntries(conditions[next], Combination::kAnd);
    if (!more || result.positions.index != index) break;
    entries = overlapOf(entries, *more);
  }
  return entries;
}

/// From left to right, without precedence.
IDSet evaluateConditions(const QueriedTable& table, IQuery* query, int32_t count, Combination first, IDSet running) {
  std::vector<CSingleCondition> conditions;
  for (int32_t index = 0; index < count; ++index) {
    SearchLimit::check();
    conditions.push_back(CSingleCondition::readCondition(table, query, index));
  }
  conditions.front().combination = first;

  for (size_t next = 0; next < conditions.size();) {
    SearchLimit::check();
    const CSingleCondition& condition = conditions[next++];
    const Combination combination = condition.combination;
    const CSingleResult result = bindCondition(table, condition);
    // What follows narrows all that was found so far, which is just this result only in these two cases.
    const bool leads = combination == (running.empty() ? Combination::kOr : Combination::kAnd);
    if (const auto entries = leads ? result.passingEntries(condition, combination) : std::nullopt) {
      ISortedIndex* index = result.positions.index;
      running =
          combined(std::move(running),
                   recordsIn(table, index, narrowedByFollowers(table, conditions, next, index, *entries)), combination);
    } else {
      result.mergeResult(table, condition, combination, running);
    }
  }
  return running;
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

IDSet keepFound(QueriedTable table, IQuery* query, const IDSet& listed) {
  if (listed.size() <= kFewRecords) table.among = &listed;
  return intersectionOf(listed, evaluate(table, query, Combination::kOr, {}, 0));
}

IDSet evaluateInto(const QueriedTable& table, IQuery* query, IIDList* list, MergeMode mode) {
  if (mode == MergeMode::kKeepFound) return keepFound(table, query, readList(list));
  if (mode == MergeMode::kAnd) return evaluate(table, query, Combination::kAnd, readList(list), 0);
  return evaluate(table, query, Combination::kOr, {}, 0);
}

}  // namespace
}  // namespace query

bool evaluateQuery(const QueriedTable& table, IQuery* query, IIDList* list, MergeMode mode) {
  return SUCCEEDED(guarded([&] {
    require(list != nullptr, Fault::kBadArgument);
    const query::SearchLimit limit;
    const auto result = makeObject<query::RankedIDList>(query::evaluateInto(table, query, list, mode));
    check(mode == MergeMode::kOr ? list->unite(result) : list->copyFrom(result));
  }));
}
