#include "components/query/query.h"

#include "base/values/pack_access.h"
#include "components/component_error.h"
#include "components/pack/pack.h"
#include "components/query/query_keys.h"
#include "components/query/query_loading.h"

using namespace query_key;

HRESULT CQuery::setTableName(const CXString& name) {
  tableName_ = name;
  return S_OK;
}

HRESULT CQuery::getTableName(CXString* name) {
  *name = tableName_;
  return S_OK;
}

HRESULT CQuery::getQueryType(QueryType* type) {
  *type = type_;
  return S_OK;
}

HRESULT CQuery::setQueryType(QueryType type) {
  type_ = type;
  return S_OK;
}

HRESULT CQuery::getConditionCount(int32_t* count) {
  *count = conditions_ ? static_cast<int32_t>(conditions_->size()) : 0;
  return S_OK;
}

HRESULT CQuery::getConditionKind(int32_t index, ConditionKind* kind) {
  IPack* record = conditionAt(index);
  return toResult(record && packs::read(record, kKind, kind));
}

HRESULT CQuery::setCombination(Combination combination) {
  if (!conditions_) return S_OK;
  IPack* first = conditionAt(0);
  return toResult(first && packs::put(first, kCombination, combination));
}

HRESULT CQuery::getCombination(Combination* combination) {
  *combination = Combination::kOr;
  if (!conditions_) return S_OK;
  IPack* first = conditionAt(0);
  return toResult(first && packs::read(first, kCombination, combination));
}

HRESULT CQuery::clear() {
  conditions_.reset();
  tableName_.clear();
  lastWrittenTableName_.clear();
  return S_OK;
}

HRESULT CQuery::saveToPack(IPack** pack) {
  *pack = nullptr;
  auto saved = makeObject<CPack>();
  if (conditions_) {
    const CInterfacePtr<IPack> list = makeObject<CPack>();
    const auto append = [&](const Condition& condition) { return SUCCEEDED(list->listAppendPack(condition.record)); };
    if (FAILED(list->initList()) || !std::ranges::all_of(*conditions_, append)) return E_FAIL;
    if (!packs::put(saved, kConditions, list)) return E_FAIL;
  }
  if (!tableName_.isEmpty() && !packs::put(saved, kPrimaryTable, tableName_)) return E_FAIL;
  if (!packs::put(saved, kQueryType, type_)) return E_FAIL;
  return saved.handOut(pack);
}

HRESULT CQuery::loadFromPack(IPack* pack) {
  clear();
  // A damaged pack must not pass for a query without conditions, which selects every record.
  bool hasConditions = false;
  if (!checkQueryPack(pack) || FAILED(pack->recHasKey(kConditions, &hasConditions))) return E_FAIL;
  if (!packs::readIfPresent(pack, kPrimaryTable, &tableName_)) return E_FAIL;

  if (hasConditions) {
    const auto list = packs::getPack(pack, kConditions);
    auto records = list ? packs::listPacks(list) : std::nullopt;
    if (!records) return E_FAIL;
    conditions_.emplace();
    for (auto& record : *records) keep(std::move(record));
  }
  return toResult(packs::readIfPresent(pack, kQueryType, &type_));
}

HRESULT CQuery::setView(std::shared_ptr<const QueryView> view) {
  view_ = std::move(view);
  return S_OK;
}

CInterfacePtr<IPack> CQuery::beginCondition(ConditionKind kind, Combination combination) const {
  if (tableName_.isEmpty()) {
    fail(ComponentError::kBadIndex);
    return nullptr;
  }
  auto record = makeObject<CPack>();
  return packs::put(record, kKind, kind, kCombination, combination) ? record : nullptr;
}

bool CQuery::appendCondition(IPack* record, const CXString* table) {
  const CXString& name = table ? *table : tableName_;
  const bool tableChanges = !name.equals(lastWrittenTableName_, kCompareIgnoreCase);
  if (tableChanges && !packs::put(record, kTable, name)) return false;

  if (!conditions_) conditions_.emplace();
  keep(record);
  if (tableChanges) lastWrittenTableName_ = name;
  return true;
}

void CQuery::keep(CInterfacePtr<IPack> record) {
  IPack* inherited = conditions_->empty() ? nullptr : conditions_->back().tableSource;
  IPack* tableSource = packs::has(record, kTable) ? record.get() : inherited;
  conditions_->push_back({std::move(record), tableSource});
}

IPack* CQuery::conditionAt(int32_t index) const {
  if (!conditions_) {
    fail(ComponentError::kBadIndex);
    return nullptr;
  }
  if (index < 0 || index >= std::ssize(*conditions_)) {
    fail(Error::kBadArgument);
    return nullptr;
  }
  return (*conditions_)[index].record;
}

bool CQuery::readTable(int32_t index, CXString* table) const {
  if (IPack* source = (*conditions_)[index].tableSource) return packs::read(source, kTable, table);
  *table = tableName_;
  return true;
}
