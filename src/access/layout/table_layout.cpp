// A layout's life: binding to its table, passing on what the table announces, and closing.
#include "access/catalog/cached_string_list_table.h"
#include "access/layout/table_layout_binding.h"

using Refresh = CTableLayoutCache::Refresh;

CTableLayout::CTableLayout(LayoutKind kind, IDatabase* database) : kind_(kind) {
  if (kind != LayoutKind::kRecords && kind != LayoutKind::kCategories) {
    reportError(DatabaseError::kUnknownLayoutKind);
    return;
  }
  if (!database) return;
  const auto fields =
      FieldTable::open(database, kind == LayoutKind::kRecords ? table_name::kAssetRecords : table_name::kCategories);
  if (!fields) return;

  binding_ = std::make_shared<Binding>(*fields);
  const auto source = fields->table.as<IUpdateSource>();
  if (source && SUCCEEDED(source->addListener(INotifyClosing::kIID, static_cast<INotifyClosing*>(this)))) {
    source->addListener(INotifyTableLayout::kIID, static_cast<INotifyTableLayout*>(this));
  }
}

void* CTableLayout::findInterface(const IID& iid) {
  if (iid == ITableLayout3::kIID) {
    const auto table = binding();
    if (!table || !table->properties.as<IFieldProperties4>()) return nullptr;
  }
  return ComObject::findInterface(iid);
}

std::shared_ptr<CTableLayout::Binding> CTableLayout::binding() const {
  const std::scoped_lock guard(lock_);
  return binding_;
}

std::shared_ptr<CTableLayout::Binding> CTableLayout::bound() const {
  std::unique_lock guard(lock_);
  if (binding_) return binding_;
  const DatabaseError error = closed_ ? DatabaseError::kLayoutClosed : DatabaseError::kUnbound;
  guard.unlock();
  reportError(error);
  return nullptr;
}

void CTableLayout::closeLayout() {
  const CInterfacePtr<ITableLayout> self(this);  // The table may hold the last references.
  const ErrorSilencer silence;
  std::unique_lock guard(lock_);
  closed_ = true;
  const auto table = std::exchange(binding_, nullptr);
  const auto stringLists = std::exchange(stringLists_, {});
  guard.unlock();

  if (const auto source = table ? table->table.as<IUpdateSource>() : nullptr) {
    source->removeListener(static_cast<INotifyClosing*>(this));
    source->removeListener(static_cast<INotifyTableLayout*>(this));
  }
  for (const auto& [name, list] : stringLists) list.as<ICachedStringListTable>()->close();
}

HRESULT CTableLayout::addListener(const IID& iid, IUnknown* listener) {
  return addListenerTo(iid, listener, closingListeners_, layoutListeners_);
}

HRESULT CTableLayout::removeListener(IUnknown* listener) {
  removeListenerFrom(listener, closingListeners_, layoutListeners_);
  return S_OK;
}

HRESULT CTableLayout::fieldAdded(int32_t fieldID) {
  const auto table = binding();
  if (!table) return S_OK;
  const Refresh result = table->cache.refreshField(fieldID);
  if (result == Refresh::kFailed) return E_FAIL;
  // A field without a GUID is announced when it gets one.
  if (result != Refresh::kWithoutGUID) layoutListeners_.notify(&INotifyTableLayout::fieldAdded, fieldID);
  return S_OK;
}

HRESULT CTableLayout::fieldUpdated(int32_t fieldID) { return toResult(refreshField(fieldID)); }

bool CTableLayout::refreshField(int32_t fieldID) {
  const auto table = binding();
  if (!table) return true;
  // The settings of a record's categories are the table's own, and are not cached.
  const Refresh result = fieldID == pseudo_field::kCategories ? Refresh::kUpdated : table->cache.refreshField(fieldID);
  if (result == Refresh::kFailed) return false;
  layoutListeners_.notify(
      result == Refresh::kAdded ? &INotifyTableLayout::fieldAdded : &INotifyTableLayout::fieldUpdated, fieldID);
  return true;
}

HRESULT CTableLayout::fieldDeleted(int32_t fieldID) {
  if (const auto table = binding()) table->cache.removeField(fieldID);
  layoutListeners_.notify(&INotifyTableLayout::fieldDeleted, fieldID);
  return S_OK;
}

HRESULT CTableLayout::hasClosed() {
  const CInterfacePtr<ITableLayout> self(this);
  closeLayout();
  closingListeners_.notify(&INotifyClosing::hasClosed);
  return S_OK;
}
