// Which records of a table a find selects. Queries also offer IObjectPack; one thread uses a query at a time.
//
// Conditions are evaluated from left to right, without precedence. The operator codes and flags are stored unchecked.
// A `table` argument may be null, for the query's own table.
#pragma once

#include <cstdint>
#include <memory>

#include "platform/com/unknown.h"

class CXString;
// What the readers fill in: see query_conditions.h.
struct FieldCondition;
struct LinkCondition;
struct PairedCondition;
struct PairedReferenceCondition;
struct QueryView;

inline constexpr CLSID CLSID_ComplexQuery = "F179BF44-4775-44F4-96E7-9552FC461508"_guid;

enum class QueryType : int32_t {
  kByConditions = 0,  ///< every record when there is no condition
  kAllRecords = 1,
  kNoRecords = 2,
  kUnfilteredCategories = 3,  ///< by conditions, and a category collection suspends its live filter
};

enum class ConditionKind : int32_t { kField = 1, kLink = 2, kPaired = 3, kPairedReference = 4 };

/// How a condition or query joins the result so far.
enum class Combination : int32_t { kAnd = 0, kOr = 1 };

enum class QueryOperator : int32_t {
  kBeginsWith = 0,
  kContains = 1,
  kDoesNotContain = 2,
  kLess = 3,
  kLessOrEqual = 4,
  kEqual = 5,
  kNotEqual = 6,
  kGreaterOrEqual = 7,
  kGreater = 8,
  kSimilar = 9,
  kNotSimilar = 10,
  kHasNoValue = 11,
  kHasValue = 12,
};

struct IQuery : IUnknown {
  static constexpr IID kIID = "CE54F3A0-3B43-11D2-8CB2-0000C000CDD3"_guid;

  /// The table whose records are selected. Conditions can be added only once it is set.
  virtual HRESULT setTableName(const CXString& name) = 0;
  virtual HRESULT getTableName(CXString* name) = 0;

  /// Compares a field with a value of the pack type `valueType`.
  virtual HRESULT addFieldConditionWithFlags(Combination combination, int32_t fieldID, const CXString* table,
                                             QueryOperator op, FourCC valueType, const void* value, int32_t size,
                                             int32_t flags) = 0;
  HRESULT addFieldCondition(Combination combination, int32_t fieldID, const CXString* table, QueryOperator op,
                            FourCC valueType, const void* value, int32_t size) {
    return addFieldConditionWithFlags(combination, fieldID, table, op, valueType, value, size, 0);
  }
  /// Two fields, a mean and a deviation, each within a range around a value.
  virtual HRESULT addPairedCondition(Combination combination, int32_t meanFieldID, int32_t deviationFieldID,
                                     const CXString* table, QueryOperator op, int32_t mean, int32_t deviation,
                                     int32_t meanRange, int32_t deviationRange, int32_t flags) = 0;
  /// The same around the values of a reference record. `referenceName` may be null.
  virtual HRESULT addPairedReferenceCondition(Combination combination, int32_t meanFieldID, int32_t deviationFieldID,
                                              const CXString* table, QueryOperator op, int32_t referenceID,
                                              const CXString* referenceName, int32_t nameFieldID, int32_t meanRange,
                                              int32_t deviationRange, int32_t flags) = 0;
  /// Records that `relationTable` links to an entry of `linkedTable`, such as a category. `entryText` may be null.
  virtual HRESULT addLinkCondition(Combination combination, const CXString* table, const CXString& linkedTable,
                                   const CXString& relationTable, QueryOperator op, int32_t entryID,
                                   const CXString* entryText, int32_t flags) = 0;

  virtual HRESULT getConditionCount(int32_t* count) = 0;
  virtual HRESULT getConditionKind(int32_t index, ConditionKind* kind) = 0;
  /// Each fails on a condition of another kind.
  virtual HRESULT getFieldCondition(int32_t index, FieldCondition* condition) = 0;
  virtual HRESULT getPairedCondition(int32_t index, PairedCondition* condition) = 0;
  virtual HRESULT getPairedReferenceCondition(int32_t index, PairedReferenceCondition* condition) = 0;
  /// Also fails on a link with a sub-query.
  virtual HRESULT getLinkCondition(int32_t index, LinkCondition* condition) = 0;

  /// Removes the conditions and the table name; the query type stays.
  virtual HRESULT clear() = 0;
  virtual HRESULT getQueryType(QueryType* type) = 0;
  virtual HRESULT setQueryType(QueryType type) = 0;
};

/// How a whole query joins the items before it in a complex query: the combination of its first condition.
struct IQuery2 : IUnknown {
  static constexpr IID kIID = "C41D7670-4100-4CC0-BA58-3B2BE33C2623"_guid;

  virtual HRESULT setCombination(Combination combination) = 0;
  /// kOr for a query that never had a condition.
  virtual HRESULT getCombination(Combination* combination) = 0;
};

struct IQuery3 : IUnknown {
  static constexpr IID kIID = "3BB41296-CEFE-4643-9033-2D540339AEE2"_guid;

  /// A link to the entries that `subQuery` selects. It is copied through its IObjectPack.
  virtual HRESULT addLinkSubQueryCondition(Combination combination, const CXString* table, const CXString& linkedTable,
                                           const CXString& relationTable, QueryOperator op, IUnknown* subQuery,
                                           int32_t flags) = 0;
  /// Reads a link of either form.
  virtual HRESULT getLinkConditionWithSubQuery(int32_t index, LinkCondition* condition) = 0;
};

/// A query that is evaluated for a user.
struct IUserQuery : IUnknown {
  static constexpr IID kIID = "6CD79D4A-EE17-43EF-9D6E-32A538D391AB"_guid;

  /// Its conditions go by nothing else; null for all that there is. The pack form leaves this out.
  virtual HRESULT setView(std::shared_ptr<const QueryView> view) = 0;
};

/// Queries, plain or complex, combined in order. The object answers IQuery to IQuery3 through its first item.
struct IComplexQuery : IUnknown {
  static constexpr IID kIID = "B80BFA84-FC82-4F7E-B681-4ACC4CC98F64"_guid;

  virtual HRESULT getItemCount(int32_t* count) = 0;
  virtual HRESULT getItem(int32_t index, IQuery** item) = 0;
  /// Shares the item.
  virtual HRESULT appendItem(IQuery* item) = 0;
};
