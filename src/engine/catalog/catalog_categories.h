// Keeps a catalog's category table, its tree in memory and the stored cache of that tree in step.
//
// Safe to call from any thread: changes take the catalog's write access, check the current user's rights, and tell the
// catalog's listeners. An `origin` is the collection through which the user acts, and must agree too.
#pragma once

#include <atomic>
#include <functional>

#include "engine/catalog/category_tree.h"
#include "interfaces/database/db_categories.h"

class CCommonDatabase;
struct ICollection;
struct IEnterpriseCollection;
struct IRecord;
struct ITable;

/// A category's type with the values that belong to it.
struct CategoryForm {
  static CategoryForm ordinary() { return {}; }
  static CategoryForm master() { return {.type = CategoryType::kMaster}; }
  static CategoryForm related(int32_t id) { return {.type = CategoryType::kRelated, .originalID = id}; }
  static CategoryForm numbered(int32_t volume, int32_t directory) {
    return {.type = CategoryType::kNumbered, .volumeID = volume, .directoryID = directory};
  }
  static CategoryForm folder(const CXString& path) { return {.type = CategoryType::kFolder, .location = path}; }
  static CategoryForm uri(const CXString& uri) { return {.type = CategoryType::kURI, .location = uri}; }

  CategoryType type = CategoryType::kOrdinary;
  int32_t originalID = 0;
  int32_t volumeID = 0;
  int32_t directoryID = 0;
  CXString location = {};
};

class CatalogCategories {
 public:
  explicit CatalogCategories(CCommonDatabase& catalog);
  ~CatalogCategories();

  /// Empty while `isLoaded` is false.
  CCategoryTree& tree() { return tree_; }
  bool isLoaded() const { return loaded_; }
  /// The catalog is open and accessible and has a tree; otherwise the reason is reported.
  bool checkReady();

  // ---- Changes
  bool create(int32_t parentID, const CXString& name, const CategoryForm& form, int32_t* id,
              IEnterpriseCollection* origin = nullptr);
  bool remove(int32_t id, IEnterpriseCollection* origin = nullptr);
  bool move(int32_t id, int32_t parentID, IEnterpriseCollection* origin = nullptr);
  bool changeForm(int32_t id, const CategoryForm& form, IEnterpriseCollection* origin = nullptr);
  bool rename(int32_t id, const CXString& name, IEnterpriseCollection* origin = nullptr);

  // ---- Reading, and collections of categories
  bool exportCategories(IPack** pack, IEnterpriseCollection* origin = nullptr);
  bool getCategoriesOfCollection(ICollection* collection, IPack** pack);
  bool assignCategoryReadAccess(ICollection* collection);
  bool extendBySubcategories(ICollection* collection);
  bool collectCategoryIDs(IQuery* query, int32_t flags, Handle* ids);

  // ---- The tree and its cache. For the catalog, which holds an access.
  /// From the cache, or else from the table. `damaged` tells that the table's links are unsound or unreadable.
  bool restoreCategoryTree(bool* damaged);
  /// What the tree or its cache still has. For a repair that has checked the table, and is yet to index it.
  bool restoreLostCategories();
  /// For a copy, which lacks the categories whose records are damaged in the original.
  bool copyUnreadableOnes(const CatalogCategories& original);
  /// From the table, whose unsound links are mended.
  bool reloadCategories(IProgress* progress);
  bool markCategoryCacheStale();
  /// Does nothing unless the tree is loaded and newer than the cache.
  bool saveCache();
  bool isCacheDirty() const { return cacheDirty_; }
  /// After the stored cache has been replaced.
  void setCacheDirty(bool dirty);
  void unload();

  // ---- For a mirror copy: the tree follows a record that has been written
  bool followRecord(int32_t id, IRecord* record);
  bool followDeletion(int32_t id);

 private:
  struct FieldIDs {
    int32_t name;
    int32_t type;
    int32_t original;
    int32_t parent;
    int32_t folderPath;
    int32_t folderURI;
    int32_t volume;
    int32_t directory;
  };
  enum class Links { kLeave, kMend };

  bool bindCategoryFields();
  bool loadFromCache();
  bool refreshCategoryCacheNames(IPack* cache);
  bool loadCategoryTree(IProgress* progress, Links links);
  bool restoreFrom(const CCategoryTree& known, const std::function<bool(int32_t id, IRecord* record)>& store);
  CCategoryTree::Keyword keywordOf(IRecord* record) const;
  bool insert(int32_t id, const CCategoryTree::Keyword& keyword);

  bool change(const std::function<bool()>& work);
  bool mayModify(int32_t id, IEnterpriseCollection* origin);
  bool checkNameIsFree(const CXString& name);
  bool checkParent(int32_t parentID);
  std::optional<CCategoryTree::Keyword> existing(int32_t id) const;
  bool checkOriginal(int32_t id, int32_t originalID) const;
  bool putForm(IRecord* record, const CategoryForm& form) const;
  bool clearFormFields(IRecord* record) const;
  bool setInitialCategoryPermissions(int32_t parentID, IRecord* record);
  bool writeLong(int32_t id, int32_t field, int32_t value);
  bool writeRaw(int32_t id, int32_t field, int32_t value);
  /// Takes a category whose record is gone out of the tree and off the records that had it.
  bool forget(int32_t id);
  bool enter(int32_t id, const CCategoryTree::Keyword& keyword);
  bool applyForm(int32_t id, CategoryType type, int32_t originalID);
  bool applyParent(int32_t id, int32_t parentID);
  bool applyName(int32_t id, const CXString& name);

  CCommonDatabase& catalog_;
  CCategoryTree tree_;
  CInterfacePtr<ITable> table_;
  FieldIDs fields_{};
  std::atomic<bool> loaded_ = false;
  std::atomic<bool> cacheDirty_ = false;
  bool cacheIsMarked_ = false;  ///< The stored cache says that it is stale.
  bool linksAreSound_ = true;   ///< Else the tree differs from the table, and must not be cached.
  std::mutex saveLock_;         ///< Readers save the cache too.
};
