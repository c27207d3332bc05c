/*
 * Joins the records that pass one condition to a running set. bindCondition() chooses the binder
 * by the type of the subject, and the CSingleResult holds functions that mergeResult() calls only
 * when it needs their records.
 */
#include "engine/query/single_result.h"

#include "engine/query/table_access.h"

namespace query {

namespace {

/// Joined by AND, a record without a value passes for "not equal", but never for "less" or "greater".
bool letsValuelessPass(const CSingleCondition& condition, Combination combination) {
  // Negative operators arrive as their opposites, so a negated kGreaterOrEqual here is "less" and
  // a negated kLessOrEqual is "greater".
  const bool compares = condition.op == QueryOperator::kLessOrEqual || condition.op == QueryOperator::kGreaterOrEqual;
  return combination == Combination::kAnd && condition.negated && !compares;
}

}  // namespace

bool CSingleResult::isPassedByEntries(const CSingleCondition& condition, Combination combination) const {
  // Records without a value cannot be found through the gaps between entries, so a condition that
  // lets them pass is not answered that way.
  return positions.index && !letsValuelessPass(condition, combination);
}

Ranges CSingleResult::passingEntries(const CSingleCondition& condition) const {
  return condition.negated ? gapsBetween(positions.index, positions.find()) : positions.find();
}

void CSingleResult::mergeResult(const QueriedTable& table, const CSingleCondition& condition, Combination combination,
                                IDSet& running) const {
  const auto matches = [&] {
    if (isPassedByEntries(condition, combination)) {
      return recordsIn(table, positions.index, passingEntries(condition), positions.placeOf);
    }
    return condition.negated ? differenceOf(allIndexedRecords(), computeResult()) : computeResult();
  };
  // An empty set stays empty under AND, so the condition is then not evaluated at all.
  if (combination == Combination::kOr) {
    running = unionOf(std::move(running), matches());
  } else if (combination == Combination::kAnd && !running.empty()) {
    // Subtracting from the running set keeps records without a value. If 2 matches and 3 has no
    // value, "not equal" turns {1, 2, 3} into {1, 3}; intersecting would lose 3.
    running = letsValuelessPass(condition, combination) ? differenceOf(running, computeResult())
                                                        : intersectionOf(running, matches());
  }
}

CSingleResult presenceResult(const QueriedTable& table, QueryOperator op, std::function<IDSet()> recordsWithValue) {
  if (op == QueryOperator::kHasValue) return {recordsWithValue, recordsWithValue};
  // The table is held by reference and must outlive the result.
  return {[&table, recordsWithValue] { return differenceOf(allRecords(table), recordsWithValue()); }, recordsWithValue};
}

CSingleResult bindCondition(const QueriedTable& table, const CSingleCondition& condition) {
  return std::visit(
      [&]<typename Subject>(const Subject& subject) {
        if constexpr (std::is_same_v<Subject, ValueCondition>) {
          return bindValueCondition(table, condition.op, subject);
        } else if constexpr (std::is_same_v<Subject, LinkCondition>) {
          return bindCategoryCondition(table, condition.op, subject);
        } else {
          return bindBoxCondition(table, condition.op, subject);
        }
      },
      condition.subject);
}

}  // namespace query
