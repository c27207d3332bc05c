// The found records and the categories of one open catalog. Safe to call from any thread. When its catalog closes it
// resets itself, and operations fail with error 45231. Objects that are handed out carry a reference.
#pragma once

#include <atomic>
#include <memory>

#include "base/memory/handle.h"
#include "base/text/cxstring.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/catalog/super_collection_types.h"
#include "platform/com/shared_ref.h"
#include "services/heap/identity.h"
#include "services/heap/object_heap.h"
#include "services/heap/weak_ref.h"

class CAsset;
class CCatalog;
class CCataloger;
class CCategories;
class CCategory;
class CNotifyClosing;
class CPictaraSession;
class CRecord;
class CRecords;
struct CAppEnv;
struct IAssetAccessCollection;
struct ICatalogingProgress;
enum assetProcessingMethod : int32_t;
enum class LayoutKind : int32_t;
enum class tCategoriesKind : int32_t;

using tFindBarMode = tQueryCombine;

/// Hears how the cataloging of each asset has ended. `message` is the one-line text of a failure.
using CatalogingCallback = void (*)(assetProcessingMethod method, const CXString& assetPath, int32_t recordID,
                                    const CXString& message, void* userData);

class CCatalogCollection final : public CObjectHeap {
 public:
  /// An `owner` closes the records and the categories when it is reset. `parent` may be null.
  static bool createCatalogCollection(IRef* parent, CPictaraSession* session, CCatalog* catalog,
                                      IAssetTagCollection* records, ICategories* categories, bool owner, bool closable,
                                      CCatalogCollection** collection);
  /// All records of a local catalog, for the local session. The database closes with the last collection over it, and
  /// at once when it cannot be repaired.
  static bool createFromLocalDatabase(IDatabase* database, CCatalogCollection** collection);
  /// Whether the object lives and has not been reset. The pointer is only compared.
  static bool isValidCatalogCollection(const CCatalogCollection* collection);

  CCatalogCollection();
  ~CCatalogCollection() override;

  /// Once, before the object is shared.
  bool initialize(IRef* parent, CPictaraSession* session, CCatalog* catalog, IAssetTagCollection* records,
                  ICategories* categories, bool owner, bool closable);
  void reset() override;
  /// Resets the collection, if it is closable. A member of a collection of several catalogs is not.
  void close();
  /// Resets the collection and, unless another one shows it, the catalog: the file is free then, whatever objects of
  /// the catalog are still held.
  void closeWithCatalog();
  void setClosable(bool closable) { closable_ = closable; }
  /// For a collection of several catalogs that has it as a member.
  void join() { ++holders_; }
  /// Whether that was the last one. The collection can be closed by itself then.
  bool leave();
  /// Reports why the collection is not open.
  bool checkConsistency() const;

  /// Null unless the collection is open. A pointer that was had before stays valid as long as this object lives.
  IAssetTagCollection* peekIAssetTagCollection() const { return open_ ? records_.get() : nullptr; }
  ICategories* peekICategories() const { return open_ ? categories_.get() : nullptr; }
  ICatalog* peekICatalog() const { return open_ ? catalogObject_.get() : nullptr; }
  bool getPictaraSession(CPictaraSession** session) const;
  bool getCatalog(CCatalog** catalog) const;
  /// These five also answer for a closed collection.
  bool getParent(IRef** parent) const;
  bool getCatalogID(int32_t* id) const;
  bool getID(int32_t* id) const;
  uint32_t hashCode() const;
  bool equals(const CCatalogCollection* other) const;

  // ---- Records. Adding and removing changes what the collection shows, never the catalog.

  bool getRecords(CRecords** records);
  /// Of any record of the catalog, found or not.
  bool getAssetTagByID(int32_t recordID, IAssetTag** tag);
  bool containsRecordByID(int32_t recordID, bool* found);
  bool addRecord(CRecord* record);
  bool addRecordByID(int32_t recordID);
  /// `ids` is a value list of 32-bit numbers. `addedCount` may be null.
  bool addRecordsByID(Handle ids, int32_t* addedCount);
  bool removeRecord(int32_t index);
  bool removeRecord(const CXString& name);
  bool removeRecordByID(int32_t recordID);
  bool removeAllRecords();
  /// These three leave the collection in free order.
  bool moveRecord(int32_t index, int32_t newIndex);
  bool moveRecord(const CXString& name, int32_t newIndex);
  bool moveRecordByID(int32_t recordID, int32_t newIndex);

  // ---- Finding. A `count`, which may be null, receives the number found. An empty text finds nothing.

  bool find(const CXString& text, tQueryCombine mode, int32_t* count);
  bool findAll();
  bool findAsset(CAsset* asset);
  /// The records of the categories in a value list. Null `findFlags` stand for the user's.
  bool findMatchingRecords(Handle categoryIDs, tQueryCombine mode, const int32_t* findFlags, int32_t* count);

  // ---- Categories. Removing hides a category from this collection.

  bool getCategories(CCategories** categories);
  bool getCategoryTree(CCategories** categories);
  bool getCatalogRootCategory(CCategory** root);
  bool findAllCategories();
  bool findCategories(const CXString& text, tFindBarMode mode, int32_t* count);
  /// The caller disposes of the value list.
  bool findCategoryIDs(const CXString& text, uint32_t flags, Handle* ids);
  bool removeCategory(int32_t index);
  bool removeCategory(const CXString& name);
  bool removeCategoryByID(int32_t categoryID);

  // ---- Sorting

  bool getSortDirection(SortDirection* direction);
  bool setSortDirection(SortDirection direction);
  /// The name and the field are left alone unless the records are sorted by a field.
  bool getSorting(CXString* fieldName);
  bool getSortingByID(GUID* field, bool* notByField = nullptr);
  bool setSorting(const CXString& fieldName);
  bool setSorting(int32_t fieldIndex);
  bool setSortingByID(int32_t fieldID);
  bool setSortingByID(const GUID& field);

  // ---- Further collections of the same catalog

  bool newCatalogCollection(const CXString& text, CCatalogCollection** collection);
  bool newCatalogCollectionAllRecords(CCatalogCollection** collection);
  bool cloneCatalogCollection(CCatalogCollection** collection);

  // ---- Cataloging, importing and saving. An empty set name stands for the default set; `callback` may be null.

  /// Whoever catalogs many assets in turn by the same set passes the same `series`, which begins empty. So what a run
  /// has learnt of a folder needs not be read again for each of its files.
  bool catalogAsset(CAsset* asset, const CXString& setName, const CXString& templateName, uint32_t flags,
                    CatalogingCallback callback, void* userData, std::shared_ptr<CCataloger>* series = nullptr);
  bool catalogAssets(IAssetAccessCollection* assets, const CXString& setName, const CXString& templateName,
                     uint32_t flags, CatalogingCallback callback, void* userData,
                     std::shared_ptr<CCataloger>* series = nullptr);
  /// Null removes the listener that was set last.
  bool setCatalogingProgress(ICatalogingProgress* progress);
  bool importRecords(const CXString& setName, const CXString& templateName, const CXString& path);
  bool importCategories(const CXString& setName, const CXString& path);
  /// In the oldest form of a collection file.
  bool save(const CXString& path);

 private:
  /// Empty, with the reason reported, unless the collection is open.
  CRefPtr<CPictaraSession> openSession() const;
  CAppEnv* defaultEnvironment(bool optionsOnly) const;
  bool getFindFlags(int32_t* flags) const;
  CInterfacePtr<IQuery> parseQuery(const CXString& text, LayoutKind table, int32_t flags) const;
  bool hlpFind(IAssetTagCollection* records, const CXString& text, tQueryCombine mode, int32_t* count) const;
  CInterfacePtr<IAssetTagCollection> allRecords();
  bool checkServerAnswers() const;
  bool wrapCategories(tCategoriesKind kind, CCategories** categories);
  bool import(LayoutKind table, const CXString& setName, const CXString& templateName, const CXString& path);
  /// Takes over `records`, also when it fails.
  bool newSibling(IAssetTagCollection* records, CCatalogCollection** collection);

  CInterfacePtr<ICatalog> catalogObject_;
  CInterfacePtr<IDatabase> database_;
  CInterfacePtr<IAssetTagCollection> records_;
  CInterfacePtr<ICategories> categories_;
  SharedSerial id_;
  int32_t catalogID_ = -1;
  bool owner_ = false;
  std::atomic<bool> open_ = false;
  std::atomic<bool> closable_ = true;
  std::atomic<int32_t> holders_ = 0;
  SharedRef<CPictaraSession> session_;
  SharedRef<CCatalog> catalog_;
  SharedRef<IRef> parent_;
  SharedRef<IAssetTagCollection> allRecords_;
  SharedRef<ICatalogingProgress> progress_;
  SharedRef<CNotifyClosing> closingListener_;
  WeakSelf<CCatalogCollection> self_{this};
};
