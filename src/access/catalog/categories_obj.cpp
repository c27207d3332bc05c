// Binding, and keeping the tree in step with the catalog.
#include "access/catalog/categories_obj.h"

#include "access/catalog/catalog_object_error.h"
#include "access/notify/listening.h"
#include "base/com/registry.h"
#include "base/values/value_objects.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/values/progress.h"
#include "interfaces/values/query.h"

bool CCategoriesObj::initCategories(ICatalog* catalog, const BoundDatabase& binding, ITableLayout* layout,
                                    IQuery* filter) {
  catalog_ = catalog;
  binding_ = binding;
  layout_ = layout;
  table_ = binding.openTable(table_name::kCategories);
  if (!table_ || !lookUpFields() || !openCollection(filter)) return false;
  if (binding.isRemote()) {
    found_ = FoundFolders::open(table_);
  } else {
    folders_ = FolderIndex::open(binding.database, fields_.folder, fields_.url);
  }

  // Listening starts first, so that no change falls between it and the reading.
  if ((service_ || reportError(CatalogObjectError::kNotACategoryCollection)) &&
      listening::start<INotifyTableLayout>(table_, this) && listening::start<INotifyDBCategories>(collection_, this) &&
      reloadTree(TreeKind::kFiltered, Announce::kNo)) {
    return true;
  }
  close();
  return false;
}

bool CCategoriesObj::lookUpFields() {
  const auto lookUp = [&](const GUID& field, int32_t& id) { return SUCCEEDED(layout_->getFieldID(field, &id)); };
  using namespace category_field_uid;
  if (!lookUp(kCategoryType, fields_.type) || !lookUp(kWindowsFolderPath, fields_.folder) ||
      !lookUp(kURLFolderPath, fields_.url) || !lookUp(kMacintoshVolumeID, fields_.volume) ||
      !lookUp(kMacintoshDirectoryID, fields_.directory)) {
    return false;
  }
  const int32_t ids[] = {fields_.type, fields_.folder, fields_.url, fields_.volume, fields_.directory};
  folderFields_ = newIDList(ids);
  return folderFields_ != nullptr;
}

bool CCategoriesObj::openCollection(IQuery* filter) {
  const auto all = newQuery(table_name::kCategories);
  if (!all || FAILED(all->setQueryType(QueryType::kAllRecords))) return false;
  uncached_ = binding_.openCollection(all, false, filter);
  if (!uncached_) return false;
  service_ = uncached_.as<IDBCategories>();
  collection_ = binding_.withCaches(uncached_, table_name::kCategories);
  return collection_ != nullptr;
}

HRESULT CCategoriesObj::close() {
  const CInterfacePtr<CCategoriesObj> self(this);
  if (!allGiven(collection_)) return E_FAIL;
  if (folders_) folders_->close();
  if (found_) found_->close();
  listening::stop<INotifyTableLayout>(table_, this);
  listening::stop<INotifyDBCategories>(collection_, this);
  return collection_->close();
}

HRESULT CCategoriesObj::getCatalog(ICatalog** catalog) {
  return allGiven(catalog) ? catalog_.handOut(catalog) : E_FAIL;
}

// ---- Loading

bool CCategoriesObj::isStale() const {
  const std::scoped_lock guard(lock_);
  return stale_;
}

bool CCategoriesObj::reloadTree(TreeKind kind, Announce announce) {
  // While others keep changing the categories, a tree that is nearly right serves until the next question.
  constexpr int32_t kAttempts = 3;
  const auto source = uncached_.as<IEnterpriseCollection>();
  if (!source) return fail(CatalogObjectError::kNotACategoryCollection);

  std::unique_lock guard(lock_);
  stale_ = true;
  for (int32_t attempt = 0; stale_ && attempt < kAttempts; ++attempt) {
    const uint64_t changes = treeChanges_;
    guard.unlock();
    CInterfacePtr<IPack> pack;
    CCategoryTree loaded;
    if (FAILED(source->getCollectionCategories(static_cast<int32_t>(kind), pack.out())) || !loaded.loadFromPack(pack)) {
      return false;
    }
    guard.lock();
    tree_ = std::move(loaded);
    stale_ = changes != treeChanges_;
  }
  guard.unlock();

  if (announce == Announce::kYes) listeners_.notifyUntilFailure(&INotifyDBCategories::categoryTreeReset);
  return true;
}

// ---- Notifications

HRESULT CCategoriesObj::addListener(const IID& iid, IUnknown* listener) {
  if (iid == INotifyDBCategories::kIID) return addListenerTo(iid, listener, listeners_);
  const auto table = table_.as<IUpdateSource>();
  return table && iid == INotifyTableRecords::kIID ? table->addListener(iid, listener) : E_NOINTERFACE;
}

HRESULT CCategoriesObj::removeListener(IUnknown* listener) {
  if (removeListenerFrom(listener, listeners_)) return S_OK;
  const auto records = queryInterface<INotifyTableRecords>(listener);
  if (records && records.get() == listener) listening::stop<INotifyTableRecords>(table_, records.get());
  return S_OK;
}

template <class Change, class Event, class... Arguments>
HRESULT CCategoriesObj::follow(Change change, Event event, const Arguments&... arguments) {
  {
    const std::scoped_lock guard(lock_);
    ++treeChanges_;
    if (viewChanges_ > 0) return S_OK;
    const ErrorSilencer silencer;
    // A change that does not fit shows that the copy has gone astray.
    if (!stale_ && !change()) stale_ = true;
  }
  listeners_.notifyUntilFailure(event, arguments...);
  return S_OK;
}

HRESULT CCategoriesObj::categoryAdded(int32_t parentID, int32_t id, CategoryType type, const CXString& name) {
  const auto change = [&] { return tree_.newKeyword(parentID, id, name, static_cast<uint32_t>(type)); };
  return follow(change, &INotifyDBCategories::categoryAdded, parentID, id, type, name);
}

HRESULT CCategoriesObj::relatedCategoryAdded(int32_t parentID, int32_t originalID, int32_t id, const CXString& name) {
  const auto change = [&] { return tree_.newAliasKeyword(parentID, originalID, id, name); };
  return follow(change, &INotifyDBCategories::relatedCategoryAdded, parentID, originalID, id, name);
}

HRESULT CCategoriesObj::categoryDeleted(int32_t id) {
  return follow([&] { return tree_.deleteKeyword(id); }, &INotifyDBCategories::categoryDeleted, id);
}

HRESULT CCategoriesObj::categoryChangedParent(int32_t id, int32_t parentID) {
  const auto change = [&] { return dkwSetParent(tree_.list(), id, parentID); };
  return follow(change, &INotifyDBCategories::categoryChangedParent, id, parentID);
}

HRESULT CCategoriesObj::categoryChangedType(int32_t id, CategoryType type) {
  const auto change = [&] {
    type = static_cast<CategoryType>(tree_.setType(id, static_cast<uint32_t>(type)));
    return true;
  };
  return follow(change, &INotifyDBCategories::categoryChangedType, id, type);
}

HRESULT CCategoriesObj::categoryChangedToRelated(int32_t id, int32_t originalID) {
  const auto change = [&] { return !tree_.idExists(id) || dkwSetAlias(tree_.list(), id, originalID); };
  return follow(change, &INotifyDBCategories::categoryChangedToRelated, id, originalID);
}

HRESULT CCategoriesObj::categoryRenamed(int32_t id, const CXString& name) {
  return follow([&] { return dkwSetName(tree_.list(), id, name); }, &INotifyDBCategories::categoryRenamed, id, name);
}

HRESULT CCategoriesObj::categoryTreeReset() {
  {
    const std::scoped_lock guard(lock_);
    if (std::exchange(resetPending_, false) || viewChanges_ > 0) return S_OK;
    if (folders_) folders_->forgetAll();
    if (found_) found_->forgetAll();
    ++treeChanges_;
    stale_ = true;
    tree_.reset();
  }
  if (binding_.isAccessible() && !reloadTree(TreeKind::kFiltered, Announce::kNo)) return E_FAIL;
  listeners_.notifyUntilFailure(&INotifyDBCategories::categoryTreeReset);
  return S_OK;
}

// ---- Views

template <class Change>
HRESULT CCategoriesObj::changeView(TreeKind kind, Change change) {
  const bool resetMayComeLate = binding_.isRemote() && kind == TreeKind::kFiltered;
  std::unique_lock guard(lock_);
  ++viewChanges_;
  resetPending_ = resetMayComeLate;
  guard.unlock();

  const bool changed = SUCCEEDED(change());

  guard.lock();
  --viewChanges_;
  ++treeChanges_;
  stale_ = true;
  if (!changed) resetPending_ = false;
  guard.unlock();
  return toResult(changed && reloadTree(kind, Announce::kYes));
}

HRESULT CCategoriesObj::showAllCategories(const CXString* masterCategory) {
  return changeView(TreeKind::kFiltered, [&]() -> HRESULT {
    if (!masterCategory || masterCategory->isEmpty()) return collection_->findAll();
    const auto below = collection_.as<ICollection2>();
    return below ? below->findAllInMasterCategory(masterCategory) : fail(CatalogObjectError::kMissingInterface);
  });
}

HRESULT CCategoriesObj::findInView(IQuery* query, const CXString* masterCategory, HRESULT (ICollection::*find)(IQuery*),
                                   HRESULT (ICollection2::*findBelow)(IQuery*, const CXString*)) {
  return changeView(TreeKind::kFiltered, [&]() -> HRESULT {
    if (!binding_.isAccessible()) return fail(CatalogObjectError::kNotAccessible);
    if (!masterCategory || masterCategory->isEmpty()) return (collection_.get()->*find)(query);
    const auto below = collection_.as<ICollection2>();
    return below ? (below.get()->*findBelow)(query, masterCategory) : fail(CatalogObjectError::kMissingInterface);
  });
}

HRESULT CCategoriesObj::findCategoriesByQuery(IQuery* query, const CXString* masterCategory) {
  return findInView(query, masterCategory, &ICollection::findByQuery, &ICollection2::findByQueryInMasterCategory);
}

HRESULT CCategoriesObj::narrowCategoriesByQuery(IQuery* query, const CXString* masterCategory) {
  return findInView(query, masterCategory, &ICollection::narrowByQuery, &ICollection2::narrowByQueryInMasterCategory);
}

HRESULT CCategoriesObj::extendCategoriesByQuery(IQuery* query, const CXString* masterCategory) {
  return findInView(query, masterCategory, &ICollection::extendByQuery, &ICollection2::extendByQueryInMasterCategory);
}

HRESULT CCategoriesObj::showAllCategories() { return showAllCategories(nullptr); }

HRESULT CCategoriesObj::findCategoriesByQuery(IQuery* query) { return findCategoriesByQuery(query, nullptr); }

HRESULT CCategoriesObj::narrowCategoriesByQuery(IQuery* query) { return narrowCategoriesByQuery(query, nullptr); }

HRESULT CCategoriesObj::extendCategoriesByQuery(IQuery* query) { return extendCategoriesByQuery(query, nullptr); }

HRESULT CCategoriesObj::addCategoriesToView(const int32_t* ids, int32_t count, int32_t* addedCount,
                                            bool withoutProgress) {
  const auto progress = withoutProgress ? nullptr : createInstance<IProgress>(CLSID_ProgressDialog);
  if (!withoutProgress && !progress) return fail(CatalogObjectError::kCannotCreate, "CProgressDialog");
  return changeView(TreeKind::kAsItIs,
                    [&] { return collection_->addRecordsWithProgress(ids, count, addedCount, progress); });
}

HRESULT CCategoriesObj::removeCategoryFromView(int32_t id) {
  return SUCCEEDED(collection_->removeRecords(&id, 1, nullptr)) ? categoryDeleted(id) : E_FAIL;
}

HRESULT CCategoriesObj::findCategoryIDs(IQuery* query, int32_t flags, MemoryHandle** ids) {
  if (!binding_.isAccessible()) return fail(CatalogObjectError::kNotAccessible);
  if (const auto served = collection_.as<ICollection4>()) return served->findCategoryIDs(query, flags, ids);
  const auto local = binding_.database.as<IDBCategories3>();
  return local ? local->findQueryCategories(query, flags, ids) : E_FAIL;
}
