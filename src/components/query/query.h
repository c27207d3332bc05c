// The query component: conditions on one primary table, each kept as the record that it is saved as. It takes no lock.
#pragma once

#include <optional>
#include <vector>

#include "interfaces/values/object_pack.h"
#include "interfaces/values/pack.h"
#include "interfaces/values/query_conditions.h"
#include "platform/com/com_object.h"

class CQuery final : public ComObject<IQuery, IObjectPack, IQuery2, IQuery3, IUserQuery> {
 public:
  HRESULT setTableName(const CXString& name) override;
  HRESULT getTableName(CXString* name) override;
  HRESULT getQueryType(QueryType* type) override;
  HRESULT setQueryType(QueryType type) override;
  HRESULT getConditionCount(int32_t* count) override;
  HRESULT getConditionKind(int32_t index, ConditionKind* kind) override;
  HRESULT setCombination(Combination combination) override;
  HRESULT getCombination(Combination* combination) override;
  HRESULT clear() override;
  HRESULT saveToPack(IPack** pack) override;
  HRESULT loadFromPack(IPack* pack) override;
  HRESULT setView(std::shared_ptr<const QueryView> view) override;

  // The four kinds of condition: query_conditions.cpp
  HRESULT addFieldConditionWithFlags(Combination combination, int32_t fieldID, const CXString* table, QueryOperator op,
                                     FourCC valueType, const void* value, int32_t size, int32_t flags) override;
  HRESULT addPairedCondition(Combination combination, int32_t meanFieldID, int32_t deviationFieldID,
                             const CXString* table, QueryOperator op, int32_t mean, int32_t deviation,
                             int32_t meanRange, int32_t deviationRange, int32_t flags) override;
  HRESULT addPairedReferenceCondition(Combination combination, int32_t meanFieldID, int32_t deviationFieldID,
                                      const CXString* table, QueryOperator op, int32_t referenceID,
                                      const CXString* referenceName, int32_t nameFieldID, int32_t meanRange,
                                      int32_t deviationRange, int32_t flags) override;
  HRESULT addLinkCondition(Combination combination, const CXString* table, const CXString& linkedTable,
                           const CXString& relationTable, QueryOperator op, int32_t entryID, const CXString* entryText,
                           int32_t flags) override;
  HRESULT addLinkSubQueryCondition(Combination combination, const CXString* table, const CXString& linkedTable,
                                   const CXString& relationTable, QueryOperator op, IUnknown* subQuery,
                                   int32_t flags) override;
  HRESULT getFieldCondition(int32_t index, FieldCondition* condition) override;
  HRESULT getPairedCondition(int32_t index, PairedCondition* condition) override;
  HRESULT getPairedReferenceCondition(int32_t index, PairedReferenceCondition* condition) override;
  HRESULT getLinkCondition(int32_t index, LinkCondition* condition) override;
  HRESULT getLinkConditionWithSubQuery(int32_t index, LinkCondition* condition) override;

 private:
  /// Starts a condition's record; empty when that fails, as it does for a query without a table.
  CInterfacePtr<IPack> beginCondition(ConditionKind kind, Combination combination) const;
  /// Adds the table's name where it changes, and takes the record over.
  bool appendCondition(IPack* record, const CXString* table);

  /// Null, with an error, for a bad index.
  IPack* conditionAt(int32_t index) const;
  /// Reads what all kinds of condition have, and answers the record for the rest; null on failure.
  IPack* readCommon(int32_t index, ConditionKind kind, QueryCondition* condition) const;
  IPack* readRange(int32_t index, ConditionKind kind, RangeCondition* condition) const;
  IPack* readLink(int32_t index, LinkCondition* condition) const;
  bool readTable(int32_t index, CXString* table) const;

  struct Condition {
    CInterfacePtr<IPack> record;
    /// The latest record up to this one that names a table; null when the primary table applies.
    IPack* tableSource = nullptr;
  };
  void keep(CInterfacePtr<IPack> record);

  QueryType type_ = QueryType::kByConditions;
  CXString tableName_;
  CXString lastWrittenTableName_;
  std::shared_ptr<const QueryView> view_;
  /// The pack form tells an empty list from none.
  std::optional<std::vector<Condition>> conditions_;
};
