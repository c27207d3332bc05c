#include "access/database/table_direct.h"

CTableDirect::CTableDirect(ITable* table, IDatabase* database, CInterfacePtr<CTableTransactions> transactions)
    : database_(database),
      table_(table),
      fieldProperties_(table_.as<IFieldProperties>()),
      transactions_(std::move(transactions)) {}

void CTableDirect::finalRelease() {
  if (transactions_) transactions_->close();
}

HRESULT CTableDirect::QueryInterface(const IID& iid, void** object) {
  return iid == IUnknown::kIID ? forwardQuery(iid, object) : ComObject::QueryInterface(iid, object);
}

template <class Change, class Check, class... Arguments>
HRESULT CTableDirect::ifApproved(Change change, Check check, const Arguments&... arguments) {
  const CTableTransactions::ChangeScope scope(transactions_);
  const HRESULT verdict = transactions_ ? (transactions_.get()->*check)(arguments...) : S_OK;
  return FAILED(verdict) ? verdict : change();
}

HRESULT CTableDirect::addRecord(IRecord* record, int32_t* id) {
  return ifApproved([&] { return table_->addRecord(record, id); }, &CTableTransactions::addRecord, record);
}

HRESULT CTableDirect::updateRecord(int32_t id, IRecord* record) {
  return ifApproved([&] { return table_->updateRecord(id, record); }, &CTableTransactions::updateRecord, id, record);
}

HRESULT CTableDirect::deleteRecord(int32_t id) {
  return ifApproved([&] { return table_->deleteRecord(id); }, &CTableTransactions::deleteRecord, id);
}

HRESULT CTableDirect::addField(int32_t field, const CXString& internalName, const tTypedString& type) {
  const auto change = [&] { return table_->addField(field, internalName, type); };
  return ifApproved(change, &CTableTransactions::addField, internalName, type.type);
}

HRESULT CTableDirect::removeField(int32_t field) {
  return ifApproved([&] { return table_->removeField(field); }, &CTableTransactions::deleteField, field);
}

HRESULT CTableDirect::setFieldIndexKind(int32_t field, int32_t kindBits) {
  const auto change = [&] { return table_->setFieldIndexKind(field, kindBits); };
  return ifApproved(change, &CTableTransactions::modifyField, field);
}

HRESULT CTableDirect::setExternalName(int32_t field, const CXString& name, uint8_t language) {
  const auto change = [&] { return fieldProperties_->setExternalName(field, name, language); };
  return ifApproved(change, &CTableTransactions::modifyField, field);
}

HRESULT CTableDirect::setFieldGUID(int32_t field, const GUID& id) {
  const auto change = [&] { return fieldProperties_->setFieldGUID(field, id); };
  return ifApproved(change, &CTableTransactions::modifyField, field);
}

HRESULT CTableDirect::setFieldProperties(int32_t field, IPack* properties) {
  const auto change = [&] { return fieldProperties_->setFieldProperties(field, properties); };
  return ifApproved(change, &CTableTransactions::modifyField, field);
}
