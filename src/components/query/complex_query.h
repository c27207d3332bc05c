// Queries combined in order. It stands wherever a plain query is expected by passing those calls to its first item.
// It takes no lock.
#pragma once

#include <vector>

#include "base/error/error.h"
#include "base/pack/pack_view.h"
#include "interfaces/values/object_pack.h"
#include "interfaces/values/query.h"
#include "platform/com/com_object.h"

class CComplexQuery final : public ComObject<IComplexQuery, IQuery, IObjectPack, IQuery2, IQuery3, IUserQuery> {
 public:
  HRESULT getItemCount(int32_t* count) override;
  HRESULT getItem(int32_t index, IQuery** item) override;
  HRESULT appendItem(IQuery* item) override;

  /// A list with one element an item. A plain query's pack loads as the only item.
  HRESULT saveToPack(IPack** pack) override;
  HRESULT loadFromPack(IPack* pack) override;

  HRESULT setView(std::shared_ptr<const QueryView> view) override;

  HRESULT setTableName(const CXString& name) override { return onFirst(&IQuery::setTableName, name); }
  HRESULT getTableName(CXString* name) override { return onFirst(&IQuery::getTableName, name); }
  HRESULT getQueryType(QueryType* type) override { return onFirst(&IQuery::getQueryType, type); }
  HRESULT setQueryType(QueryType type) override { return onFirst(&IQuery::setQueryType, type); }
  HRESULT getConditionCount(int32_t* count) override { return onFirst(&IQuery::getConditionCount, count); }
  HRESULT setCombination(Combination combination) override { return onFirst(&IQuery2::setCombination, combination); }
  HRESULT getCombination(Combination* combination) override { return onFirst(&IQuery2::getCombination, combination); }
  HRESULT clear() override { return onFirst(&IQuery::clear); }

  HRESULT addFieldConditionWithFlags(Combination combination, int32_t fieldID, const CXString* table, QueryOperator op,
                                     FourCC valueType, const void* value, int32_t size, int32_t flags) override {
    return onFirst(&IQuery::addFieldConditionWithFlags, combination, fieldID, table, op, valueType, value, size, flags);
  }
  HRESULT addPairedCondition(Combination combination, int32_t meanFieldID, int32_t deviationFieldID,
                             const CXString* table, QueryOperator op, int32_t mean, int32_t deviation,
                             int32_t meanRange, int32_t deviationRange, int32_t flags) override {
    return onFirst(&IQuery::addPairedCondition, combination, meanFieldID, deviationFieldID, table, op, mean, deviation,
                   meanRange, deviationRange, flags);
  }
  HRESULT addPairedReferenceCondition(Combination combination, int32_t meanFieldID, int32_t deviationFieldID,
                                      const CXString* table, QueryOperator op, int32_t referenceID,
                                      const CXString* referenceName, int32_t nameFieldID, int32_t meanRange,
                                      int32_t deviationRange, int32_t flags) override {
    return onFirst(&IQuery::addPairedReferenceCondition, combination, meanFieldID, deviationFieldID, table, op,
                   referenceID, referenceName, nameFieldID, meanRange, deviationRange, flags);
  }
  HRESULT addLinkCondition(Combination combination, const CXString* table, const CXString& linkedTable,
                           const CXString& relationTable, QueryOperator op, int32_t entryID, const CXString* entryText,
                           int32_t flags) override {
    return onFirst(&IQuery::addLinkCondition, combination, table, linkedTable, relationTable, op, entryID, entryText,
                   flags);
  }
  HRESULT addLinkSubQueryCondition(Combination combination, const CXString* table, const CXString& linkedTable,
                                   const CXString& relationTable, QueryOperator op, IUnknown* subQuery,
                                   int32_t flags) override {
    return onFirst(&IQuery3::addLinkSubQueryCondition, combination, table, linkedTable, relationTable, op, subQuery,
                   flags);
  }

  HRESULT getConditionKind(int32_t index, ConditionKind* kind) override {
    return onFirst(&IQuery::getConditionKind, index, kind);
  }
  HRESULT getFieldCondition(int32_t index, FieldCondition* condition) override {
    return onFirst(&IQuery::getFieldCondition, index, condition);
  }
  HRESULT getPairedCondition(int32_t index, PairedCondition* condition) override {
    return onFirst(&IQuery::getPairedCondition, index, condition);
  }
  HRESULT getPairedReferenceCondition(int32_t index, PairedReferenceCondition* condition) override {
    return onFirst(&IQuery::getPairedReferenceCondition, index, condition);
  }
  HRESULT getLinkCondition(int32_t index, LinkCondition* condition) override {
    return onFirst(&IQuery::getLinkCondition, index, condition);
  }
  HRESULT getLinkConditionWithSubQuery(int32_t index, LinkCondition* condition) override {
    return onFirst(&IQuery3::getLinkConditionWithSubQuery, index, condition);
  }

 private:
  template <class Interface, class... Parameters, class... Arguments>
  HRESULT onFirst(HRESULT (Interface::*operation)(Parameters...), const Arguments&... arguments) const {
    if (items_.empty()) return fail(Error::kIndexOutOfRange);
    const auto first = items_.front().as<Interface>();
    return first ? (first.get()->*operation)(arguments...) : E_FAIL;
  }

  /// From one element of a pack that has been checked as a whole.
  bool appendLoaded(PackView element);
  bool loadList(PackView list);

  std::vector<CInterfacePtr<IQuery>> items_;
};
