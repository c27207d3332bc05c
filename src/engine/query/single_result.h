// A condition that is bound to the table's indexes, and what it does to the records found so far. It borrows the
// table and the condition, and belongs to one thread. Failures are thrown.
#pragma once

#include <functional>

#include "engine/query/id_set.h"
#include "engine/query/single_condition.h"
#include "engine/query/table_access.h"

namespace query {

/// Making one only chooses indexes; records are looked for when it is merged, if they can make a difference.
struct CSingleResult {
  void mergeResult(const QueriedTable& table, const CSingleCondition& condition, Combination combination,
                   IDSet& running) const;
  /// Whether the records of certain entries of `positions.index`, and no others, pass the condition.
  bool isPassedByEntries(const CSingleCondition& condition, Combination combination) const;
  /// Those entries.
  Ranges passingEntries(const CSingleCondition& condition) const;

  /// The records that match, leaving the condition's negation aside.
  std::function<IDSet()> computeResult;
  /// The records among which a negated condition chooses: those with an entry in the bound index, or all without one.
  std::function<IDSet()> allIndexedRecords;
  /// Only where the result is ranges of an index in which no record has two entries.
  struct Positions {
    ISortedIndex* index = nullptr;
    std::function<Ranges()> find = {};
    PlaceOf placeOf = {};
  } positions = {};
};

/// The result of "has a value" or "has no value".
CSingleResult presenceResult(const QueriedTable& table, QueryOperator op, std::function<IDSet()> recordsWithValue);

CSingleResult bindCondition(const QueriedTable& table, const CSingleCondition& condition);

// One for each kind of condition.
CSingleResult bindValueCondition(const QueriedTable& table, QueryOperator op, const ValueCondition& condition);
CSingleResult bindTextCondition(const QueriedTable& table, QueryOperator op, int32_t field, const CXString& text);
CSingleResult bindViewKeyCondition(const QueriedTable& table, QueryOperator op, const CXString& viewer);
CSingleResult bindCategoryCondition(const QueriedTable& table, QueryOperator op, const LinkCondition& condition);
CSingleResult bindBoxCondition(const QueriedTable& table, QueryOperator op, const PairedCondition& condition);
CSingleResult bindBoxCondition(const QueriedTable& table, QueryOperator op, const PairedReferenceCondition& condition);

inline bool asksForPresence(QueryOperator op) {
  return op == QueryOperator::kHasValue || op == QueryOperator::kHasNoValue;
}

}  // namespace query
