// The categories of one catalog: a copy of the tree that the catalog's notifications keep current, the operations that
// change categories, and their field values. Safe to call from any thread once it has been initialized.
//
// The catalog notifies while it holds its write access, so the lock is never held during a call to the catalog, a
// listener or a visitor. The catalog holds the object as a listener, so it lives until it is closed.
#pragma once

#include <mutex>

#include "access/catalog/bound_database.h"
#include "access/catalog/category_tree.h"
#include "access/catalog/folder_index.h"
#include "access/catalog/found_folders.h"
#include "access/notify/update_sources.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/catalog/folder_categories.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/values/id_list.h"
#include "interfaces/values/record.h"
#include "platform/com/com_object.h"

class CCategoriesObj final
    : public ComObject<ICategories, ICategories2, ICategories3, INotifyDBCategories, INotifyTableLayout, IUpdateSource,
                       IEnterpriseCategories, IMasterCategories, IEnterpriseCategories2, IFolderCategories> {
 public:
  /// `filter`, which may be null, selects the categories that the user may see. After a failure the object is useless.
  bool initCategories(ICatalog* catalog, const BoundDatabase& binding, ITableLayout* layout, IQuery* filter);

  // ICategories
  HRESULT traverseCategories(bool visibleOnly, int32_t firstRow, int32_t rowCount,
                             const KeywordVisitor& visit) override;
  HRESULT createCategory(int32_t parentID, const CXString& name, int32_t* id) override;
  HRESULT createRelatedCategory(int32_t parentID, int32_t originalID, const CXString& name, int32_t* id) override;
  HRESULT createMacDirectoryCategory(int32_t parentID, int32_t volumeID, int32_t directoryID, const CXString& name,
                                     int32_t* id) override;
  HRESULT createWindowsDirectoryCategory(int32_t parentID, const CXString& folder, const CXString& name,
                                         int32_t* id) override;
  HRESULT createURLDirectoryCategory(int32_t parentID, const CXString& url, const CXString& name, int32_t* id) override;
  HRESULT deleteCategory(int32_t id) override;
  HRESULT findCategoryByName(const CXString& name, int32_t* id) override;
  HRESULT countCategories(bool visibleOnly, int32_t* count) override;
  HRESULT getCategory(bool visibleOnly, int32_t id, int32_t* row, int32_t* parentID, uint32_t* flags, CXString* name,
                      int32_t* level) override;
  HRESULT getIndCategory(bool visibleOnly, int32_t row, int32_t* id, int32_t* parentID, uint32_t* flags, CXString* name,
                         int32_t* level) override;
  HRESULT findCategoriesByName(int32_t match, const CXString& text, int32_t* ids, int32_t* count) override;
  HRESULT categoryExists(int32_t id, bool* exists) override;
  HRESULT categoryNameExists(const CXString& name, bool* exists) override;
  HRESULT getCategoryName(int32_t id, CXString* name) override;
  HRESULT renameCategory(int32_t id, const CXString& name) override;
  HRESULT getParent(int32_t id, int32_t* parentID) override;
  HRESULT isAllowedParent(int32_t id, int32_t parentID, bool* allowed) override;
  HRESULT moveCategory(int32_t id, int32_t parentID) override;
  HRESULT countKids(int32_t id, int32_t* count) override;
  HRESULT getIndKid(int32_t id, int32_t index, int32_t* kidID) override;
  HRESULT getThisAndAllKids(int32_t id, MemoryHandle** ids) override;
  HRESULT getCategoryPath(int32_t id, CXString* path) override;
  HRESULT splitFirstPathComponent(CXString* path, CXString* component) override;
  HRESULT findCategoryByPath(const CXString& path, int32_t startID, int32_t* id) override;
  HRESULT createCategoryPath(const CXString& path, int32_t* id, bool reuse) override;
  HRESULT makeNormalCategory(int32_t id) override;
  HRESULT makeRelatedCategory(int32_t id, int32_t originalID) override;
  HRESULT getAliasOriginal(int32_t id, int32_t* originalID, bool* related) override;
  HRESULT setMacDirectory(int32_t id, int32_t volumeID, int32_t directoryID) override;
  HRESULT getMacDirectory(int32_t id, int32_t* volumeID, int32_t* directoryID) override;
  HRESULT setWindowsFolder(int32_t id, const CXString& folder) override;
  HRESULT getWindowsFolder(int32_t id, CXString* folder) override;
  HRESULT setURLFolder(int32_t id, const CXString& url) override;
  HRESULT getURLFolder(int32_t id, CXString* url) override;
  HRESULT findMacDirectoryCategory(int32_t volumeID, int32_t directoryID, int32_t* id) override;
  HRESULT findWindowsDirectoryCategory(const CXString& folder, int32_t* id) override;
  HRESULT findURLDirectoryCategory(const CXString& url, int32_t* id) override;
  HRESULT addRelated(int32_t id, MemoryHandle* ids) override;
  HRESULT countAliases(int32_t id, int32_t* count) override;
  HRESULT getIndAlias(int32_t id, int32_t index, int32_t* aliasID) override;
  HRESULT getNamedKid(int32_t parentID, const CXString& name, int32_t* id) override;
  HRESULT addAllAbove(int32_t id, MemoryHandle* ids) override;
  HRESULT addAllKids(int32_t id, AliasMode mode, MemoryHandle* ids) override;
  HRESULT mergeMissingOriginals(const int32_t* ids, int32_t count, MemoryHandle** merged) override;
  HRESULT getMissingOriginals(int32_t id, MemoryHandle** originals) override;
  HRESULT collapse(int32_t id) override;
  HRESULT collapseAll() override;
  HRESULT expand(int32_t id) override;
  HRESULT expandAll() override;
  HRESULT canEditField(int32_t id, const GUID& field, bool* editable) override;
  HRESULT hasFieldValue(int32_t id, const GUID& field, bool* present) override;
  HRESULT deleteFieldValue(int32_t id, const GUID& field) override;
  HRESULT close() override;
  HRESULT setBoolValue(int32_t id, const GUID& field, bool value) override;
  HRESULT setLongValue(int32_t id, const GUID& field, int32_t value) override;
  HRESULT setStringListValue(int32_t id, const GUID& field, int32_t entry) override;
  HRESULT setDoubleValue(int32_t id, const GUID& field, double value) override;
  HRESULT setDateValue(int32_t id, const GUID& field, uint32_t time) override;
  HRESULT setStringValue(int32_t id, const GUID& field, const CXString& value) override;
  HRESULT setBinaryValue(int32_t id, const GUID& field, const void* data, uint32_t size) override;
  HRESULT setPixmapValue(int32_t id, const GUID& field, IPixmap* picture) override;
  HRESULT getBoolValue(int32_t id, const GUID& field, bool* value) override;
  HRESULT getLongValue(int32_t id, const GUID& field, int32_t* value) override;
  HRESULT getStringListValue(int32_t id, const GUID& field, int32_t* entry) override;
  HRESULT getDoubleValue(int32_t id, const GUID& field, double* value) override;
  HRESULT getDateValue(int32_t id, const GUID& field, uint32_t* time) override;
  HRESULT getStringValue(int32_t id, const GUID& field, CXString* value) override;
  HRESULT getBinarySize(int32_t id, const GUID& field, uint32_t* size) override;
  HRESULT getBinaryValue(int32_t id, const GUID& field, void* buffer, uint32_t capacity, uint32_t* size) override;
  HRESULT getPixmapValue(int32_t id, const GUID& field, IPixmap** picture) override;

  // ICategories2
  HRESULT makeMasterCategory(int32_t id, bool report) override;
  HRESULT getCategoryType(int32_t id, uint32_t* flags) override;
  HRESULT findMasterCategory(const CXString& name, int32_t* id) override;
  HRESULT findOrCreateCategoryPath(const CXString& path, int32_t startID, int32_t* id, bool reuse) override;
  HRESULT findCreatedCategoryPath(const CXString& path, int32_t startID, int32_t* id, bool reuse) override;

  // ICategories3
  HRESULT getLongArrayValue(int32_t id, const GUID& field, int32_t* values, int32_t* count) override;
  HRESULT setLongArrayValue(int32_t id, const GUID& field, const int32_t* values, int32_t count) override;
  HRESULT getInt64Value(int32_t id, const GUID& field, int64_t* value) override;
  HRESULT setInt64Value(int32_t id, const GUID& field, int64_t value) override;
  HRESULT getCatalog(ICatalog** catalog) override;
  HRESULT getCategoryPermissions(int32_t id, CPermissions* permissions) override;
  HRESULT findOrFixMacDirectoryCategory(const CXString* url, int32_t volumeID, int32_t directoryID,
                                        int32_t* id) override;
  HRESULT createMacDirectoryCategoryWithURL(int32_t parentID, const CXString& url, int32_t volumeID,
                                            int32_t directoryID, const CXString& name, int32_t* id) override;

  // IEnterpriseCategories
  HRESULT showAllCategories() override;
  HRESULT findCategoriesByQuery(IQuery* query) override;
  HRESULT narrowCategoriesByQuery(IQuery* query) override;
  HRESULT extendCategoriesByQuery(IQuery* query) override;
  HRESULT addCategoriesToView(const int32_t* ids, int32_t count, int32_t* addedCount, bool withoutProgress) override;
  HRESULT removeCategoryFromView(int32_t id) override;
  HRESULT getWriteableCategories(int32_t first, int32_t count, IUnsortedIDList** ids) override;

  // IMasterCategories
  HRESULT showAllCategories(const CXString* masterCategory) override;
  HRESULT findCategoriesByQuery(IQuery* query, const CXString* masterCategory) override;
  HRESULT narrowCategoriesByQuery(IQuery* query, const CXString* masterCategory) override;
  HRESULT extendCategoriesByQuery(IQuery* query, const CXString* masterCategory) override;

  // IEnterpriseCategories2
  HRESULT findCategoryIDs(IQuery* query, int32_t flags, MemoryHandle** ids) override;

  // IFolderCategories
  HRESULT findOrCreateFolderCategory(int32_t parentID, const CXString& folder, const CXString& name,
                                     int32_t* id) override;
  HRESULT findOrCreateKid(int32_t parentID, const CXString& name, int32_t* id, bool* created) override;

  // INotifyDBCategories
  HRESULT categoryAdded(int32_t parentID, int32_t id, CategoryType type, const CXString& name) override;
  HRESULT relatedCategoryAdded(int32_t parentID, int32_t originalID, int32_t id, const CXString& name) override;
  HRESULT categoryDeleted(int32_t id) override;
  HRESULT categoryChangedParent(int32_t id, int32_t parentID) override;
  HRESULT categoryChangedType(int32_t id, CategoryType type) override;
  HRESULT categoryChangedToRelated(int32_t id, int32_t originalID) override;
  HRESULT categoryRenamed(int32_t id, const CXString& name) override;
  HRESULT categoryTreeReset() override;

  // INotifyTableLayout
  HRESULT fieldAdded(int32_t field) override;
  HRESULT fieldUpdated(int32_t field) override;
  HRESULT fieldDeleted(int32_t field) override;

  // IUpdateSource
  HRESULT addListener(const IID& iid, IUnknown* listener) override;
  HRESULT removeListener(IUnknown* listener) override;

 private:
  /// Whether the collection is to renew what its live filter shows while it hands out the tree.
  enum class TreeKind : int32_t { kAsItIs = 0, kFiltered = 1 };
  enum class Announce { kNo, kYes };
  struct FieldIDs {
    int32_t type = 0;
    int32_t folder = 0;
    int32_t url = 0;
    int32_t volume = 0;
    int32_t directory = 0;
  };

  // The tree
  bool openCollection(IQuery* filter);
  bool lookUpFields();
  bool reloadTree(TreeKind kind, Announce announce);
  bool isStale() const;
  /// Answers `use()`, which runs under the lock with a current tree.
  template <class Use>
  auto withTree(Use use) {
    if (isStale()) reloadTree(TreeKind::kFiltered, Announce::kYes);
    const std::scoped_lock guard(lock_);
    return use();
  }
  /// Makes a change to the tree, and then tells the listeners.
  template <class Change, class Event, class... Arguments>
  HRESULT follow(Change change, Event event, const Arguments&... arguments);
  /// Has `change()` alter what the collection holds, and then reloads the tree.
  template <class Change>
  HRESULT changeView(TreeKind kind, Change change);
  HRESULT findInView(IQuery* query, const CXString* masterCategory, HRESULT (ICollection::*find)(IQuery*),
                     HRESULT (ICollection2::*findBelow)(IQuery*, const CXString*));
  std::optional<int32_t> namedKid(int32_t parentID, const CXString& name);
  /// As `category_path::findNext`.
  std::optional<int32_t> nextOnPath(int32_t parentID, CXString* name, CXString* rest);
  bool isMasterNameTaken(int32_t id, const CXString& name);

  // New categories
  CInterfacePtr<IRecord> initialValues();
  HRESULT dropInitialValues();
  /// Gives a category that the catalog has just made its place in the tree and its first values.
  HRESULT adopt(int32_t parentID, int32_t id, CategoryType type, const CXString& name, const CXString* url = nullptr);
  HRESULT completeCategory(int32_t id, const CXString* url);
  HRESULT createUnlessPresent(int32_t parentID, const CXString& name, int32_t* id);
  /// Where names are unique and a folder's category has this one, "Name 1" stands for it.
  HRESULT createBesideFolders(int32_t parentID, const CXString& name, int32_t* id, bool mayCreate);
  HRESULT followPath(const CXString& path, int32_t startID, int32_t* id, bool reuse, bool mayCreate);
  bool isTakenByFolder(const CXString& name);

  // Records
  template <class Get>
  HRESULT readValue(int32_t id, const GUID& field, const void* out, Get get);
  template <class Put>
  HRESULT writeValue(int32_t id, const GUID& field, Put put);
  /// A served catalog's folder categories are synchronized by the program of the user who has switched that on.
  void putSynchronizingUser(IRecord* category);
  /// Null, with the reason reported, unless the category's type has exactly `bits` among `mask`.
  CInterfacePtr<IRecord> folderRecord(int32_t id, CategoryType bits, CategoryType mask);
  /// These leave `*found` null when no category matches, which is no failure.
  template <class Accept>
  bool findRecord(IQuery* query, Accept accept, CInterfacePtr<IRecord>* found);
  bool findByText(int32_t field, const CXString& text, CInterfacePtr<IRecord>* found);
  /// Answers the category that `find` finds for the folder's path or URL, or has found before.
  template <class Find>
  HRESULT findFolder(const CXString& folder, int32_t* id, const Find& find);
  /// Answers `result`, after a change that may have given a category another folder.
  HRESULT afterFolderChange(HRESULT result);
  bool findByNumbers(int32_t volumeID, int32_t directoryID, CInterfacePtr<IRecord>* found);
  void supplyURL(IRecord* category, const CXString& url);

  CInterfacePtr<ICatalog> catalog_;
  BoundDatabase binding_;
  CInterfacePtr<ITableLayout> layout_;
  CInterfacePtr<ITable> table_;
  CInterfacePtr<ICollection> uncached_;  ///< The database's own collection, which `collection_` may wrap.
  CInterfacePtr<ICollection> collection_;
  CInterfacePtr<IDBCategories> service_;
  FieldIDs fields_;
  CInterfacePtr<IIDList> folderFields_;
  CInterfacePtr<FolderIndex> folders_;  ///< Null for a remote catalog, whose notifications come too late for it.
  CInterfacePtr<FoundFolders> found_;   ///< Null for a local catalog.
  CUpdateSrcCategories listeners_;

  mutable std::mutex lock_;
  CCategoryTree tree_;
  bool stale_ = true;
  uint64_t treeChanges_ = 0;   ///< A tree that was read while this moved on may lack a change.
  int32_t viewChanges_ = 0;    ///< Those under way; each ends by announcing the whole tree.
  bool resetPending_ = false;  ///< A server has yet to announce the reset of a view change.
  CInterfacePtr<IRecord> initialValues_;
  uint64_t layoutChanges_ = 0;
  int32_t permissionsCategory_ = 0;
  std::optional<uint32_t> permissionsChanges_;  ///< Of the categories, when these permissions were read.
  CInterfacePtr<IPack> permissions_;
};
