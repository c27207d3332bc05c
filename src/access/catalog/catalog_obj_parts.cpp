// The objects that a catalog hands out, and what it leaves to its database.
#include "access/catalog/asset_tag.h"
#include "access/catalog/asset_tag_collection.h"
#include "access/catalog/catalog_obj.h"
#include "access/catalog/catalog_object_error.h"
#include "access/catalog/catalog_properties.h"
#include "access/catalog/categories_obj.h"
#include "access/catalog/record_copy.h"
#include "access/layout/table_layout.h"
#include "interfaces/database/database_properties.h"
#include "interfaces/values/query.h"

// ---- Records

HRESULT CCatalogObj::newAssetTagCollection(IQuery* query, IAssetTagCollection** collection) {
  return newAssetTagCollectionEx(query, false, collection);
}

HRESULT CCatalogObj::newAssetTagCollectionEx(IQuery* query, bool unfiltered, IAssetTagCollection** collection) {
  const auto catalog = open();
  if (!catalog || !allGiven(query, collection)) return E_FAIL;
  *collection = nullptr;
  CInterfacePtr<IQuery> filter;
  if (!getUserFilter(LayoutKind::kRecords, catalog->user, filter.out())) return E_FAIL;
  const auto records = catalog->openCollection(query, unfiltered, filter);
  return records ? CAssetTagCollection::create(records, this, *catalog, collection) : E_FAIL;
}

HRESULT CCatalogObj::newNamedAssetTagCollection(const CXString& /*name*/, IAssetTagCollection** collection) {
  return open() && allGiven(collection) ? makeObject<CAssetTagCollection>().handOut(collection) : E_FAIL;
}

HRESULT CCatalogObj::newAssetTag(IAssetTag** tag) {
  const auto catalog = open();
  return catalog ? CAssetTag::create(this, catalog->records, nullptr, tag) : E_FAIL;
}

HRESULT CCatalogObj::copyAssetTag(IUnknown* source, IAssetTag** copy) {
  return copyAssetTagWithCategories(source, nullptr, nullptr, copy);
}

HRESULT CCatalogObj::copyAssetTagWithCategories(IUnknown* source, ICategories* sourceCategories,
                                                ICategories* targetCategories, IAssetTag** copy) {
  CInterfacePtr<IAssetTag> made;
  if (FAILED(newAssetTag(made.out())) || !allGiven(source, copy)) return E_FAIL;
  const bool withCategories = sourceCategories && targetCategories;
  const bool copied =
      record_copy::copyValues(source, made) && record_copy::copyAssetNotes(source, made) &&
      (!withCategories || record_copy::copyCategories(source, sourceCategories, made, targetCategories)) &&
      record_copy::copyPermissions(source, made);
  return copied && SUCCEEDED(made->saveRecord()) ? made.handOut(copy) : E_FAIL;
}

HRESULT CCatalogObj::newRecordBrowser(IQuery* query, IIDList* fields, IRecordBrowser** browser) {
  const auto catalog = open();
  return catalog && allGiven(query, fields, browser) ? catalog->database->createRecordBrowser(query, fields, browser)
                                                     : E_FAIL;
}

HRESULT CCatalogObj::getStringListTable(const CXString& name, IStringListTable** table) {
  const auto catalog = open();
  return catalog && allGiven(table) ? catalog->database->getStringListTable(name, table) : E_FAIL;
}

// ---- Layouts

HRESULT CCatalogObj::getLayout(LayoutKind kind, SharedRef<ITableLayout>& member, ITableLayout** layout) {
  const auto catalog = open();
  if (!catalog || !allGiven(layout)) return E_FAIL;
  if (const auto cached = member.get()) return cached.handOut(layout);

  const auto made = makeObject<CTableLayout>(kind, catalog->database);
  const auto kept = member.keepFirst(made.get());
  if (kept.get() != made.get()) made->closeLayout();
  return kept.handOut(layout);
}

HRESULT CCatalogObj::getRecordLayout(ITableLayout** layout) {
  return getLayout(LayoutKind::kRecords, recordLayout_, layout);
}

HRESULT CCatalogObj::getCategoryLayout(ITableLayout** layout) {
  return getLayout(LayoutKind::kCategories, categoryLayout_, layout);
}

HRESULT CCatalogObj::reloadLayouts() {
  // The old ones stay open for the asset tags and categories objects that hold them.
  recordLayout_.take();
  categoryLayout_.take();
  CInterfacePtr<ITableLayout> layout;
  return SUCCEEDED(getRecordLayout(layout.out())) ? getCategoryLayout(layout.out()) : E_FAIL;
}

// ---- Categories

HRESULT CCatalogObj::newCategories(ICategories** categories) {
  const auto catalog = open();
  if (!catalog || !allGiven(categories)) return E_FAIL;
  *categories = nullptr;
  CInterfacePtr<ITableLayout> layout;
  CInterfacePtr<IQuery> filter;
  if (FAILED(getCategoryLayout(layout.out())) || !getUserFilter(LayoutKind::kCategories, catalog->user, filter.out())) {
    return E_FAIL;
  }
  const auto made = makeObject<CCategoriesObj>();
  return made->initCategories(this, *catalog, layout, filter) ? made.handOut(categories) : E_FAIL;
}

HRESULT CCatalogObj::getCategories(ICategories** categories) {
  if (!open() || !allGiven(categories)) return E_FAIL;
  if (const auto shared = categories_.get()) return shared.handOut(categories);

  CInterfacePtr<ICategories> made;
  if (FAILED(newCategories(made.out()))) return E_FAIL;
  const auto kept = categories_.keepFirst(made);
  if (kept.get() != made.get()) made->close();
  if (open()) return kept.handOut(categories);
  closeSharedCategories();
  return E_FAIL;
}

// ---- Properties

CInterfacePtr<ICatalogProperties> CCatalogObj::properties() {
  const auto catalog = open();
  if (!catalog) return nullptr;
  if (auto cached = properties_.get()) return cached;
  const auto made = makeObject<CCatalogProperties>(catalog->user, catalog->records);
  return SUCCEEDED(made->bind(catalog->database)) ? properties_.keepFirst(made.get()) : nullptr;
}

HRESULT CCatalogObj::getPropertiesObject(ICatalogProperties** properties) {
  const auto settings = this->properties();
  return settings && allGiven(properties) ? settings.handOut(properties) : E_FAIL;
}

HRESULT CCatalogObj::setRestrictedPermissions(bool restricted) {
  const auto settings = properties();
  return settings && SUCCEEDED(settings->setRestrictedPermissions(restricted)) ? settings->save() : E_FAIL;
}

HRESULT CCatalogObj::getRestrictedPermissions(bool* restricted) {
  const auto settings = properties();
  return settings ? settings->getRestrictedPermissions(restricted) : E_FAIL;
}

HRESULT CCatalogObj::getUserPermissions(IPack** permissions) {
  const auto settings = properties();
  return settings ? settings->getUserPermissions(permissions) : E_FAIL;
}

HRESULT CCatalogObj::setUserPermissions(IPack* permissions) {
  const auto settings = properties();
  return settings ? settings->setUserPermissions(permissions) : E_FAIL;
}

HRESULT CCatalogObj::getProperties(IPack** properties) {
  const auto catalog = open();
  const auto whole = catalog && allGiven(properties) ? catalog->database.as<IDatabaseProperties>() : nullptr;
  return whole ? whole->getProperties(properties) : E_FAIL;
}

HRESULT CCatalogObj::setProperties(IPack* properties) {
  const auto catalog = open();
  const auto whole = catalog && allGiven(properties) ? catalog->database.as<IDatabaseProperties>() : nullptr;
  if (!whole || FAILED(whole->setProperties(properties))) return E_FAIL;
  // Not every change is announced, and the next save would undo what it does not know.
  if (const auto cached = properties_.get()) cached->load();
  return S_OK;
}

HRESULT CCatalogObj::getCatalogName(CXString* name) {
  const auto catalog = open();
  return catalog && allGiven(name) ? catalog->database->getCatalogName(name) : E_FAIL;
}

// ---- Maintenance

HRESULT CCatalogObj::canRecoverDeletedRecords(bool* possible) {
  const auto catalog = open();
  return catalog && allGiven(possible) ? catalog->records->canRecoverRecords(possible) : E_FAIL;
}

HRESULT CCatalogObj::getRecordsDeleted(int32_t* count) {
  const auto catalog = open();
  return catalog && allGiven(count) ? catalog->records->getRecoverableCount(count) : E_FAIL;
}

HRESULT CCatalogObj::recoverDeletedRecords(IProgress* progress) {
  const auto catalog = open();
  return catalog ? catalog->records->recoverDeletedRecords(progress) : E_FAIL;
}

HRESULT CCatalogObj::canCompact(bool* possible) {
  const auto catalog = open();
  return catalog && allGiven(possible) ? catalog->database->canCompact(possible) : E_FAIL;
}

HRESULT CCatalogObj::compactCatalog(IProgress* progress) {
  const auto catalog = open();
  return catalog ? catalog->database->compact(progress) : E_FAIL;
}

HRESULT CCatalogObj::canRepair(bool* possible) {
  const auto catalog = open();
  return catalog && allGiven(possible) ? catalog->database->canRepair(possible) : E_FAIL;
}

HRESULT CCatalogObj::repairCatalog(IProgress* progress) {
  const auto catalog = open();
  return catalog && SUCCEEDED(catalog->database->repairCatalog(progress)) ? reloadLayouts() : E_FAIL;
}

HRESULT CCatalogObj::repairCatalogLocally(IProgress* progress) {
  const auto catalog = open();
  return catalog && SUCCEEDED(catalog->database->repairCatalogLocally(progress)) ? reloadLayouts() : E_FAIL;
}

HRESULT CCatalogObj::canBackup(bool* possible) {
  const auto catalog = open();
  return catalog && allGiven(possible) ? catalog->database->canBackup(possible) : E_FAIL;
}
