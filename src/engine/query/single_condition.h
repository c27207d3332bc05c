// One condition of a query, read and checked against the table's definition. Failures are thrown.
#pragma once

#include <variant>

#include "engine/query/query_evaluation.h"
#include "interfaces/engine/master_table.h"
#include "interfaces/values/query_conditions.h"

namespace query {

/// A condition on the value of one field.
struct ValueCondition {
  /// Without a value in the query, this is the default value of the kind that the field holds.
  using Value = std::variant<int32_t, bool, CXString, double, std::vector<uint8_t>, int64_t, GUID>;

  int32_t field = 0;
  BaseType type = BaseType::kInteger;
  Value value;
  /// A date that stands for the 24 hours from it on.
  bool wholeDay = false;
};

struct CSingleCondition {
  static CSingleCondition readCondition(const QueriedTable& table, IQuery* query, int32_t index);

  Combination combination = Combination::kAnd;
  /// Never a negative one: those become their opposite, negated.
  QueryOperator op = QueryOperator::kEqual;
  bool negated = false;
  std::variant<ValueCondition, LinkCondition, PairedCondition, PairedReferenceCondition> subject;
};

/// Error 8010 unless that is the table's name, in whatever case.
void requireSameTable(const QueriedTable& table, const CXString& name);

}  // namespace query
