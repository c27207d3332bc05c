// Making and changing categories. The catalog does the work and checks the permissions.
#include "access/catalog/catalog_object_error.h"
#include "access/catalog/categories_obj.h"
#include "access/catalog/initial_values.h"
#include "base/values/value_objects.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/database/shared_categories.h"
#include "platform/com/answer.h"
#include "services/databases/catalog_utilities.h"

// ---- The values of new categories

CInterfacePtr<IRecord> CCategoriesObj::initialValues() {
  std::unique_lock guard(lock_);
  if (!initialValues_) {
    const uint64_t changes = layoutChanges_;
    guard.unlock();
    const auto values = initialCategoryValues(layout_);
    guard.lock();
    if (!values || changes != layoutChanges_) return values;
    initialValues_ = values;
  }
  const auto copy = newRecord();
  return copy && SUCCEEDED(copy->mergeRecord(initialValues_)) ? copy : nullptr;
}

HRESULT CCategoriesObj::dropInitialValues() {
  const std::scoped_lock guard(lock_);
  ++layoutChanges_;
  initialValues_ = nullptr;
  return S_OK;
}

HRESULT CCategoriesObj::fieldAdded(int32_t) { return dropInitialValues(); }
HRESULT CCategoriesObj::fieldUpdated(int32_t) { return dropInitialValues(); }
HRESULT CCategoriesObj::fieldDeleted(int32_t) { return dropInitialValues(); }

HRESULT CCategoriesObj::completeCategory(int32_t id, const CXString* url) {
  const auto values = initialValues();
  int32_t count = 0;
  if (!values || (url && FAILED(values->putString(fields_.url, *url))) || FAILED(values->getValueCount(&count)) ||
      (count > 0 && FAILED(table_->updateRecord(id, values)))) {
    return E_FAIL;
  }
  return collection_->addRecord(id, nullptr, nullptr);
}

HRESULT CCategoriesObj::adopt(int32_t parentID, int32_t id, CategoryType type, const CXString& name,
                              const CXString* url) {
  // A server's own notification comes later, and a restricted view may get none.
  categoryAdded(parentID, id, static_cast<CategoryType>(static_cast<uint32_t>(type) | kwExpanded), name);
  return completeCategory(id, url);
}

// ---- Creating

HRESULT CCategoriesObj::createCategory(int32_t parentID, const CXString& name, int32_t* id) {
  if (!allGiven(id) || FAILED(service_->createCategory(parentID, name, id))) return E_FAIL;
  return adopt(parentID, *id, CategoryType::kOrdinary, name);
}

HRESULT CCategoriesObj::createUnlessPresent(int32_t parentID, const CXString& name, int32_t* id) {
  bool created = false;
  return findOrCreateKid(parentID, name, id, &created);
}

HRESULT CCategoriesObj::findOrCreateKid(int32_t parentID, const CXString& name, int32_t* id, bool* created) {
  if (!allGiven(id, created)) return E_FAIL;
  const auto shared = service_.as<ISharedCategories>();
  *created = !shared;
  if (!shared) return createCategory(parentID, name, id);
  if (FAILED(shared->findOrCreateCategory(parentID, name, id, created))) return E_FAIL;
  if (*created) return adopt(parentID, *id, CategoryType::kOrdinary, name);
  // Its notice may be on the way.
  categoryAdded(parentID, *id, CategoryType::kOrdinary, name);
  return collection_->addRecord(*id, nullptr, nullptr);
}

bool CCategoriesObj::isTakenByFolder(const CXString& name) {
  CInterfacePtr<ICatalogProperties> properties;
  bool unique = false;
  bool exists = false;
  int32_t id = 0;
  return catalog_ && SUCCEEDED(catalog_->getPropertiesObject(properties.out())) &&
         SUCCEEDED(properties->getKeepCategoryNamesUnique(&unique)) && unique &&
         SUCCEEDED(categoryNameExists(name, &exists)) && exists && FAILED(findCategoryByName(name, &id));
}

HRESULT CCategoriesObj::createBesideFolders(int32_t parentID, const CXString& name, int32_t* id, bool mayCreate) {
  if (!isTakenByFolder(name)) return mayCreate ? createUnlessPresent(parentID, name, id) : E_FAIL;
  CXString free = name;
  bool taken = true;
  for (int32_t number = 1; taken; ++number) {
    free = name + u' ' + CXString(number);
    if (const auto kid = namedKid(parentID, free)) return answer(id, *kid);
    if (FAILED(categoryNameExists(free, &taken))) return E_FAIL;
  }
  return mayCreate ? createUnlessPresent(parentID, free, id) : E_FAIL;
}

HRESULT CCategoriesObj::createRelatedCategory(int32_t parentID, int32_t originalID, const CXString& name, int32_t* id) {
  if (!allGiven(id) || FAILED(service_->createRelatedCategory(parentID, originalID, name, id))) return E_FAIL;
  relatedCategoryAdded(parentID, originalID, *id, name);
  return completeCategory(*id, nullptr);
}

HRESULT CCategoriesObj::createMacDirectoryCategory(int32_t parentID, int32_t volumeID, int32_t directoryID,
                                                   const CXString& name, int32_t* id) {
  if (!allGiven(id) || FAILED(service_->createNumberedCategory(parentID, volumeID, directoryID, name, id)))
    return E_FAIL;
  return adopt(parentID, *id, CategoryType::kNumbered, name);
}

HRESULT CCategoriesObj::createMacDirectoryCategoryWithURL(int32_t parentID, const CXString& url, int32_t volumeID,
                                                          int32_t directoryID, const CXString& name, int32_t* id) {
  if (!allGiven(id) || FAILED(service_->createNumberedCategory(parentID, volumeID, directoryID, name, id)))
    return E_FAIL;
  return adopt(parentID, *id, CategoryType::kNumbered, name, &url);
}

HRESULT CCategoriesObj::createWindowsDirectoryCategory(int32_t parentID, const CXString& folder, const CXString& name,
                                                       int32_t* id) {
  if (!allGiven(id) || FAILED(service_->createFolderCategory(parentID, folder, name, id))) return E_FAIL;
  return adopt(parentID, *id, CategoryType::kFolder, name);
}

HRESULT CCategoriesObj::findOrCreateFolderCategory(int32_t parentID, const CXString& folder, const CXString& name,
                                                   int32_t* id) {
  const auto creating = lockNewCategories(binding_.database);
  if (ErrorSilencer quiet; SUCCEEDED(findWindowsDirectoryCategory(folder, id))) return S_OK;
  const auto shared = service_.as<ISharedCategories>();
  if (!shared) return createWindowsDirectoryCategory(parentID, folder, name, id);
  bool created = false;
  if (FAILED(shared->findOrCreateFolderCategory(parentID, folder, name, id, &created))) return E_FAIL;
  if (created) return adopt(parentID, *id, CategoryType::kFolder, name);
  // Its notice may be on the way.
  categoryAdded(parentID, *id, CategoryType::kFolder, name);
  return collection_->addRecord(*id, nullptr, nullptr);
}

HRESULT CCategoriesObj::createURLDirectoryCategory(int32_t parentID, const CXString& url, const CXString& name,
                                                   int32_t* id) {
  if (!allGiven(id) || FAILED(service_->createURICategory(parentID, url, name, id))) return E_FAIL;
  return adopt(parentID, *id, CategoryType::kURI, name);
}

HRESULT CCategoriesObj::createCategoryPath(const CXString& path, int32_t* id, bool reuse) {
  return findOrCreateCategoryPath(path, kTopLevelCategory, id, reuse);
}

HRESULT CCategoriesObj::findOrCreateCategoryPath(const CXString& path, int32_t startID, int32_t* id, bool reuse) {
  return followPath(path, startID, id, reuse, /*mayCreate=*/true);
}

HRESULT CCategoriesObj::findCreatedCategoryPath(const CXString& path, int32_t startID, int32_t* id, bool reuse) {
  return followPath(path, startID, id, reuse, /*mayCreate=*/false);
}

HRESULT CCategoriesObj::followPath(const CXString& path, int32_t startID, int32_t* id, bool reuse, bool mayCreate) {
  if (!allGiven(id)) return E_FAIL;
  std::unique_lock<std::recursive_mutex> creating;
  int32_t current = startID;
  for (CXString rest = path; !rest.isEmpty();) {
    CXString name = category_path::takeFirst(rest);
    if (name.isEmpty()) continue;
    auto kid = nextOnPath(current, &name, &rest);
    if (!kid && !creating && mayCreate) {
      creating = lockNewCategories(binding_.database);
      kid = nextOnPath(current, &name, &rest);
    }
    if (kid) {
      current = *kid;
    } else if (!reuse || FAILED(findCategoryByName(name, &current))) {
      if (FAILED(createBesideFolders(current, name, &current, mayCreate))) return findCategoryByName(path, id);
    }
  }
  return answer(id, current);
}

// ---- Changing

HRESULT CCategoriesObj::deleteCategory(int32_t id) {
  return SUCCEEDED(afterFolderChange(service_->deleteCategory(id))) ? categoryDeleted(id) : E_FAIL;
}

HRESULT CCategoriesObj::moveCategory(int32_t id, int32_t parentID) {
  std::unique_lock guard(lock_);
  const uint64_t changes = treeChanges_;
  guard.unlock();
  if (FAILED(service_->moveCategory(id, parentID))) return E_FAIL;
  if (!binding_.isRemote()) return S_OK;  // The notification has been here already.

  const ErrorSilencer silencer;
  guard.lock();
  int32_t current = 0;
  if (stale_) return S_OK;
  if (changes == treeChanges_) {
    dkwSetParent(tree_.list(), id, parentID);
  } else if (!dkwGetParent(tree_.list(), id, &current) || current != parentID) {
    // Somebody else may have moved it since, and that notification may have been quicker than the answer.
    stale_ = true;
  }
  return S_OK;
}

bool CCategoriesObj::isMasterNameTaken(int32_t id, const CXString& name) {
  int32_t other = 0;
  return withTree([&] { return dkwMasterCategoryExists(tree_.list(), id, name, &other); });
}

HRESULT CCategoriesObj::renameCategory(int32_t id, const CXString& name) {
  uint32_t flags = 0;
  const bool isMaster = SUCCEEDED(getCategoryType(id, &flags)) && (flags & kwMaster);
  if (isMaster && isMasterNameTaken(id, name)) return fail(CatalogObjectError::kMasterNameTaken, name);
  return service_->renameCategory(id, name);
}

HRESULT CCategoriesObj::makeMasterCategory(int32_t id, bool report) {
  int32_t parentID = 0;
  CXString name;
  if (FAILED(getCategory(false, id, nullptr, &parentID, nullptr, &name, nullptr)))
    return fail(Error::kCategoryNotFound, id);
  if (isMasterNameTaken(id, name)) return report ? fail(CatalogObjectError::kMasterNameTaken, name) : S_OK;
  if (parentID != kTopLevelCategory) return report ? fail(CatalogObjectError::kMasterNotOnTop, name) : S_OK;
  const auto masters = service_.as<IDBCategories2>();
  return masters ? masters->makeMasterCategory(id) : fail(CatalogObjectError::kMissingInterface);
}

HRESULT CCategoriesObj::makeNormalCategory(int32_t id) { return afterFolderChange(service_->makeOrdinaryCategory(id)); }

HRESULT CCategoriesObj::makeRelatedCategory(int32_t id, int32_t originalID) {
  return afterFolderChange(service_->makeRelatedCategory(id, originalID));
}

HRESULT CCategoriesObj::setMacDirectory(int32_t id, int32_t volumeID, int32_t directoryID) {
  return afterFolderChange(service_->makeNumberedCategory(id, volumeID, directoryID));
}

HRESULT CCategoriesObj::setWindowsFolder(int32_t id, const CXString& folder) {
  return afterFolderChange(service_->makeFolderCategory(id, folder));
}

HRESULT CCategoriesObj::setURLFolder(int32_t id, const CXString& url) {
  return afterFolderChange(service_->makeURICategory(id, url));
}
