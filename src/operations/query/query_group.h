// Conditions and groups that combine from left to right, on their way into one query.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/values/query.h"
#include "platform/com/interface_ptr.h"

/// To the engine, a record without a value passes "is not" and "does not contain" only behind an "and".
enum class EmptyValues { kDifferBehindAnd, kAlwaysDiffer };

class QueryGroup {
 public:
  /// Takes the next condition, which joins what is there by `combination`.
  struct Place {
    CInterfacePtr<IQuery> query;
    Combination combination = Combination::kOr;
  };

  QueryGroup(const CXString& table, EmptyValues emptyValues) : table_(table), emptyValues_(emptyValues) {}

  /// Null while nothing has been added.
  const CInterfacePtr<IQuery>& query() const { return query_; }

  /// For a condition with that operator. Its query is to be added afterwards. Null when it fails.
  Place placeFor(QueryOperator op, Combination combination) const;
  bool add(const CInterfacePtr<IQuery>& item, Combination combination);

 private:
  const CXString table_;
  const EmptyValues emptyValues_;
  CInterfacePtr<IQuery> query_;
};

/// A condition on a field that the table lacks: no record has a value in it.
bool addConditionOnNothing(const QueryGroup::Place& place, QueryOperator op);
