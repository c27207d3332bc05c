// The conditions of a query, as its readers hand them out: plain values that the caller owns.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/values/query.h"
#include "platform/com/interface_ptr.h"

/// What a user may see of the records and categories that conditions refer to.
struct QueryView {
  /// Null for all records.
  CInterfacePtr<IQuery> records;
  /// In ascending order; nothing for all.
  std::optional<std::vector<int32_t>> categories;
  /// The other categories count as deleted, so that a visible one above leads to none of them.
  bool othersAreGone = false;
};

struct QueryCondition {
  Combination combination = Combination::kAnd;
  /// The table that the condition applies to.
  CXString table;
  QueryOperator op = QueryOperator::kEqual;
  int32_t flags = 0;
  /// Null for all that there is.
  std::shared_ptr<const QueryView> view;
};

struct FieldCondition : QueryCondition {
  int32_t fieldID = 0;
  /// The pack type of `value`; 0 when the condition has none.
  FourCC valueType = 0;
  std::vector<uint8_t> value;
};

struct LinkCondition : QueryCondition {
  static constexpr int32_t kNoEntry = -1;

  CXString linkedTable;
  CXString relationTable;
  int32_t entryID = kNoEntry;
  CXString entryText;
  /// When present, it selects the linked entries.
  CInterfacePtr<IQuery> subQuery;
};

/// A range of values in each of two fields.
struct RangeCondition : QueryCondition {
  int32_t meanFieldID = 0;
  int32_t deviationFieldID = 0;
  int32_t meanRange = 0;
  int32_t deviationRange = 0;
};

struct PairedCondition : RangeCondition {
  int32_t mean = 0;
  int32_t deviation = 0;
};

struct PairedReferenceCondition : RangeCondition {
  int32_t referenceID = 0;
  CXString referenceName;
  /// The field in which `referenceName` is looked up.
  int32_t nameFieldID = 0;
};
