// A collection as a view of the catalog's category tree.
#include "base/values/id_list_access.h"
#include "engine/catalog/common_database.h"
#include "engine/collection/common_collection.h"

using storage::check;

namespace {

/// Announced and withdrawn between two announcements of one category, which a listener would take for a repeat.
constexpr int32_t kPlaceholderCategory = -42;
constexpr uint32_t kTypeBits = 0x7C;

}  // namespace

HRESULT CCommonCollection::setAdditionalCategoryIDs(IIDList* ids) {
  const std::scoped_lock guard(lock_);
  additionalCategoryIDs_ = ids;
  return S_OK;
}

HRESULT CCommonCollection::getRootCategory(int32_t* id) {
  const std::scoped_lock guard(lock_);
  *id = rootCategory_;
  return S_OK;
}

bool CCommonCollection::shows(int32_t category) const {
  return id_lists::contains(additionalCategoryIDs_, category) || holds(category);
}

HRESULT CCommonCollection::getCollectionCategories(int32_t /*kind*/, IPack** pack) {
  const auto catalog = holdCatalog();
  const HRESULT result = catalog ? catalog->exportCollectionCategories(this, pack) : E_FAIL;
  const std::scoped_lock guard(lock_);
  liveFilterSuspended_ = false;
  return result;
}

HRESULT CCommonCollection::checkCategoryUsable(int32_t categoryID) {
  return access([&] {
    const bool visible = categoryID == kTopLevelCategory ? !liveFilter_ : holds(categoryID);
    check(visible || reportError(CollectionError::kNotInCollection, categoryID));
    const auto keyword = catalog().categories().tree().getKeyword(categoryID);
    check(!keyword || !keyword->isRelated() || reportError(CollectionError::kRelatedCategory, keyword->name));
  });
}

// ---- Operations. They take the catalog's exclusive lock, so none runs inside `access`.

HRESULT CCommonCollection::exportCategories(IPack** tree) {
  const auto catalog = holdCatalog();
  return toResult(catalog && catalog->categories().exportCategories(tree, this));
}

HRESULT CCommonCollection::create(int32_t parentID, const CXString& name, const CategoryForm& form, int32_t* id) {
  const auto catalog = holdCatalog();
  return toResult(catalog && catalog->categories().create(parentID, name, form, id, this));
}

HRESULT CCommonCollection::changeForm(int32_t id, const CategoryForm& form) {
  const auto catalog = holdCatalog();
  return toResult(catalog && catalog->categories().changeForm(id, form, this));
}

HRESULT CCommonCollection::deleteCategory(int32_t id) {
  const auto catalog = holdCatalog();
  return toResult(catalog && catalog->categories().remove(id, this));
}

HRESULT CCommonCollection::moveCategory(int32_t id, int32_t parentID) {
  const auto catalog = holdCatalog();
  return toResult(catalog && catalog->categories().move(id, parentID, this));
}

HRESULT CCommonCollection::renameCategory(int32_t id, const CXString& name) {
  const auto catalog = holdCatalog();
  return toResult(catalog && catalog->categories().rename(id, name, this));
}

HRESULT CCommonCollection::createCategory(int32_t parentID, const CXString& name, int32_t* id) {
  return create(parentID, name, CategoryForm::ordinary(), id);
}

HRESULT CCommonCollection::createRelatedCategory(int32_t parentID, int32_t originalID, const CXString& name,
                                                 int32_t* id) {
  return create(parentID, name, CategoryForm::related(originalID), id);
}

HRESULT CCommonCollection::createNumberedCategory(int32_t parentID, int32_t volumeID, int32_t directoryID,
                                                  const CXString& name, int32_t* id) {
  return create(parentID, name, CategoryForm::numbered(volumeID, directoryID), id);
}

HRESULT CCommonCollection::createFolderCategory(int32_t parentID, const CXString& path, const CXString& name,
                                                int32_t* id) {
  return create(parentID, name, CategoryForm::folder(path), id);
}

HRESULT CCommonCollection::createURICategory(int32_t parentID, const CXString& uri, const CXString& name, int32_t* id) {
  return create(parentID, name, CategoryForm::uri(uri), id);
}

HRESULT CCommonCollection::makeOrdinaryCategory(int32_t id) { return changeForm(id, CategoryForm::ordinary()); }

HRESULT CCommonCollection::makeRelatedCategory(int32_t id, int32_t originalID) {
  return changeForm(id, CategoryForm::related(originalID));
}

HRESULT CCommonCollection::makeNumberedCategory(int32_t id, int32_t volumeID, int32_t directoryID) {
  return changeForm(id, CategoryForm::numbered(volumeID, directoryID));
}

HRESULT CCommonCollection::makeFolderCategory(int32_t id, const CXString& path) {
  return changeForm(id, CategoryForm::folder(path));
}

HRESULT CCommonCollection::makeURICategory(int32_t id, const CXString& uri) {
  return changeForm(id, CategoryForm::uri(uri));
}

HRESULT CCommonCollection::makeMasterCategory(int32_t id) { return changeForm(id, CategoryForm::master()); }

// ---- Following the catalog

void CCommonCollection::announceCategoryAdded(int32_t id) {
  const auto keyword = catalog().categories().tree().getKeyword(id);
  collection::require(keyword.has_value(), CollectionError::kNoSuchRecord);
  if (keyword->isRelated()) {
    return announce(&INotifyDBCategories::relatedCategoryAdded, keyword->parentID, keyword->originalID, id,
                    keyword->name);
  }
  const auto type = static_cast<CategoryType>(keyword->flags & kTypeBits);
  if (std::exchange(lastAnnouncedCategory_, id) == id) {
    announce(&INotifyDBCategories::categoryAdded, keyword->parentID, kPlaceholderCategory, type, keyword->name);
    announce(&INotifyDBCategories::categoryDeleted, kPlaceholderCategory);
  }
  announce(&INotifyDBCategories::categoryAdded, keyword->parentID, id, type, keyword->name);
}

HRESULT CCommonCollection::categoryAdded(int32_t parentID, int32_t id, CategoryType, const CXString&) {
  return react([&] {
    if (!isIncomplete_ && (parentID == kTopLevelCategory || holds(parentID))) takeIn({&id, 1});
  });
}

HRESULT CCommonCollection::relatedCategoryAdded(int32_t parentID, int32_t, int32_t id, const CXString& name) {
  return categoryAdded(parentID, id, CategoryType::kRelated, name);
}

HRESULT CCommonCollection::categoryChangedParent(int32_t id, int32_t parentID) {
  return react([&] {
    const bool showsParent = parentID == kTopLevelCategory ? holdsAllRecords() && !liveFilter_ : holds(parentID);
    if (shows(id) == showsParent) {
      if (showsParent) announce(&INotifyDBCategories::categoryChangedParent, id, parentID);
      return;
    }
    const std::vector<int32_t> parentsFirst = catalog().categories().tree().getThisAndAllKids(id);
    if (showsParent) return takeIn(parentsFirst);
    leaveOutAll(parentsFirst);
    if (!liveFilter_ || rootCategory_ != kNoRootCategory) return;
    // What a role shows is seen wherever it lies, with what is above it by now.
    takeIn(parentsFirst);
    if (shows(id)) announce(&INotifyDBCategories::categoryTreeReset);
  });
}

void CCommonCollection::leaveOutAll(std::span<const int32_t> parentsFirst) {
  const bool wasIncomplete = isIncomplete_;
  std::for_each(parentsFirst.rbegin(), parentsFirst.rend(), [&](int32_t category) { leaveOut(category); });
  isIncomplete_ = wasIncomplete;
}

HRESULT CCommonCollection::categoryChangedType(int32_t id, CategoryType type) {
  return react([&] {
    if (liveFilter_ || shows(id)) announce(&INotifyDBCategories::categoryChangedType, id, type);
  });
}

HRESULT CCommonCollection::categoryChangedToRelated(int32_t id, int32_t originalID) {
  return react([&] {
    if (shows(id)) announce(&INotifyDBCategories::categoryChangedToRelated, id, originalID);
  });
}

HRESULT CCommonCollection::categoryRenamed(int32_t id, const CXString& name) {
  return react([&] {
    const auto keyword = catalog().categories().tree().getKeyword(id);
    const bool isMaster = keyword && (keyword->flags & static_cast<uint32_t>(CategoryType::kMaster));
    if (shows(id) || (liveFilter_ && isMaster)) announce(&INotifyDBCategories::categoryRenamed, id, name);
  });
}

HRESULT CCommonCollection::categoryTreeReset() {
  return react([&] { announce(&INotifyDBCategories::categoryTreeReset); });
}
