#include "engine/tables/abstract_table.h"

CAbstractTable::CAbstractTable(TableContext context, std::initializer_list<IID> notifications)
    : context_(std::move(context)), updateSource_(notifications) {}

HRESULT CAbstractTable::close() {
  if (closed_.exchange(true)) return S_OK;
  return toResult(updateSource_.broadcast(&INotifyClosing::hasClosed));
}

HRESULT CAbstractTable::deleteTable() {
  return writing([&] { return deleteFiles() && SUCCEEDED(masterTable().dropTable(name())) && SUCCEEDED(close()); });
}

HRESULT CAbstractTable::getName(CXString* name) {
  *name = context_.name;
  return S_OK;
}

HRESULT CAbstractTable::getTableKind(TableKind* kind) {
  return checkOpen() ? masterTable().readTableKind(name(), kind) : E_FAIL;
}

HRESULT CAbstractTable::getDataSize(int64_t* bytes) {
  *bytes = 0;
  return S_OK;
}

HRESULT CAbstractTable::addListener(const IID& iid, IUnknown* listener) {
  return toResult(updateSource_.addListener(iid, listener));
}

HRESULT CAbstractTable::removeListener(IUnknown* listener) { return toResult(updateSource_.removeListener(listener)); }
