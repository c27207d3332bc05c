/*
 * Gathers conditions from left to right into one query. That stays a plain one while conditions
 * can share it, and becomes a complex one when another query has to join. placeFor chooses the
 * query to write to, and add must follow with that same query.
 */
#include "operations/query/query_group.h"

#include "base/values/value_objects.h"
#include "interfaces/database/pseudo_fields.h"
#include "operations/query/query_values.h"

namespace {

bool isNegative(QueryOperator op) {
  return op == QueryOperator::kNotEqual || op == QueryOperator::kDoesNotContain || op == QueryOperator::kNotSimilar;
}

/// Every record has an ID.
bool addForEveryRecord(IQuery* query, Combination combination, bool passes) {
  return ConditionValue::none().addTo(query, combination, pseudo_field::kRecordID,
                                      passes ? QueryOperator::kHasValue : QueryOperator::kHasNoValue);
}

}  // namespace

QueryGroup::Place QueryGroup::placeFor(QueryOperator op, Combination combination) const {
  const bool narrowsAll =
      emptyValues_ == EmptyValues::kAlwaysDiffer && isNegative(op) && (!query_ || combination == Combination::kOr);
  if (!narrowsAll) return {query_ && !query_.as<IComplexQuery>() ? query_ : newQuery(table_), combination};
  // Starts with a condition that every record passes, so that the negative one can stand behind an
  // "and", where records without a value pass it.
  const auto query = newQuery(table_);
  if (!query || !addForEveryRecord(query, combination, true)) return {};
  return {query, Combination::kAnd};
}

bool QueryGroup::add(const CInterfacePtr<IQuery>& item, Combination combination) {
  if (!query_) query_ = item;
  // A condition written to the shared query is already in place; a null item adds nothing.
  if (!item || item == query_) return true;
  auto complex = query_.as<IComplexQuery>();
  if (!complex) {
    complex = newComplexQuery();
    if (!complex || FAILED(complex->appendItem(query_))) return false;
    query_ = complex.as<IQuery>();
    query_->setTableName(table_);
  }
  return SUCCEEDED(item.as<IQuery2>()->setCombination(combination)) && SUCCEEDED(complex->appendItem(item));
}

bool addConditionOnNothing(const QueryGroup::Place& place, QueryOperator op) {
  // Follows the engine's rule for missing values, so that a missing field acts like an empty one.
  const bool passes = op == QueryOperator::kHasNoValue || (isNegative(op) && place.combination == Combination::kAnd);
  return addForEveryRecord(place.query, place.combination, passes);
}
