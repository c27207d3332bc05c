#include "engine/layout/default_layout.h"

#include "base/values/value_objects.h"
#include "engine/layout/default_layout_table.h"

CDefaultLayout::Snapshot CDefaultLayout::reload() {
  const std::scoped_lock guard(lock_);
  auto loaded = load();
  layout_ = loaded ? std::make_shared<layout::Layout>(std::move(*loaded)) : nullptr;
  return layout_;
}

CDefaultLayout::Snapshot CDefaultLayout::current() {
  if (const std::scoped_lock guard(lock_); layout_) return layout_;
  return reload();
}

HRESULT CDefaultLayout::getTableCount(int32_t* count) {
  const Snapshot layout = reload();
  if (layout) *count = static_cast<int32_t>(layout->tables.size());
  return toResult(layout != nullptr);
}

HRESULT CDefaultLayout::getTableAt(int32_t index, ITablePrivate** table) {
  const Snapshot layout = current();
  if (!layout) return E_FAIL;
  if (index < 0 || index >= std::ssize(layout->tables)) return fail(CatalogError::kBadArgument);
  return makeObject<CDefaultLayoutTable>(layout->tables[index]).handOut(table);
}

HRESULT CDefaultLayout::countRelations(int32_t* count) {
  const Snapshot layout = current();
  if (layout) *count = static_cast<int32_t>(layout->relations.size());
  return toResult(layout != nullptr);
}

HRESULT CDefaultLayout::getRelationAt(int32_t index, CXString* name, CXString* leftTable, CXString* rightTable) {
  const Snapshot layout = current();
  if (!layout) return E_FAIL;
  if (index < 0 || index >= std::ssize(layout->relations)) return fail(CatalogError::kBadArgument);
  *name = layout->relations[index].name;
  *leftTable = layout->relations[index].leftTable;
  *rightTable = layout->relations[index].rightTable;
  return S_OK;
}

HRESULT CDefaultLayout::getCatalogProperties(IPack** properties) {
  *properties = nullptr;
  const Snapshot layout = current();
  if (!layout) return E_FAIL;
  return layout->properties.empty() ? S_OK : newPack(layout->properties).handOut(properties);
}

HRESULT CDefaultLayout::createRelation(const CXString&, const CXString&, const CXString&) {
  return fail(CatalogError::kNotSupported);
}

HRESULT CDefaultLayout::getCommandsClassID(CLSID*) { return fail(CatalogError::kNotSupported); }

HRESULT CDefaultLayout::getPropertiesDialogClassIDs(CLSID*, CLSID*) { return E_FAIL; }

HRESULT CDefaultLayout::resetToBuiltIn() {
  return toResult(layout::storeDefaultLayout(layout::builtInLayout()) && reload());
}

HRESULT CDefaultLayout::saveLayoutOf(IDatabasePrivate* source) {
  if (!source) return fail(CatalogError::kNullPointer);
  const auto layout = layout::layoutOf(source);
  return toResult(layout && layout::storeDefaultLayout(*layout) && reload());
}

HRESULT CDefaultLayout::isUserDefined(bool* userDefined) {
  const Snapshot layout = reload();
  if (layout) *userDefined = layout->userDefined;
  return toResult(layout != nullptr);
}
