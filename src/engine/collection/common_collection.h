// The half of a collection that faces its catalog and its listeners: locking, announcing, closing, and categories.
//
// Safe to call from any thread. Every operation holds the catalog's shared lock and, inside that, the collection's own;
// listeners are called after both are let go. A collection does not keep its catalog alive, and closes with it.
#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <vector>

#include "engine/collection/collection_error.h"
#include "engine/tables/abstract_update_source.h"
#include "interfaces/database/collection.h"
#include "interfaces/database/db_notifications.h"
#include "interfaces/notify/collection_events.h"
#include "interfaces/values/id_list.h"
#include "interfaces/values/query.h"
#include "platform/com/com_object.h"

class CCommonDatabase;
struct CategoryForm;

class CCollectionUpdateSource : public CAbstractUpdateSource {
 public:
  CCollectionUpdateSource()
      : CAbstractUpdateSource{INotifyCollectionSorting::kIID, INotifyCollectionRecords::kIID, INotifyClosing::kIID,
                              INotifyDBCategories::kIID} {}
};

class CCommonCollection
    : public ComObject<ICollection, ICollectionPrivate, IEnterpriseCollection, IUpdateSource, IDBCategories,
                       IDBCategories2, IDBCategories4, INotifyDBCategories, INotifyClosing> {
 public:
  CCommonCollection(CCommonDatabase* catalog, bool isCategoryCollection, IQuery* liveFilter)
      : isCategoryCollection_(isCategoryCollection), liveFilter_(liveFilter), catalog_(catalog) {}

  HRESULT close() override;
  HRESULT hasClosed() override;
  HRESULT addListener(const IID& iid, IUnknown* listener) override;
  HRESULT removeListener(IUnknown* listener) override;
  HRESULT setAdditionalCategoryIDs(IIDList* ids) override;

  // ---- IEnterpriseCollection
  HRESULT getCollectionCategories(int32_t kind, IPack** pack) override;
  HRESULT checkCategoryUsable(int32_t categoryID) override;
  HRESULT checkRecordA(int32_t recordID) override;
  HRESULT checkRecordB(int32_t recordID) override { return checkRecordA(recordID); }

  // ---- The catalog's category operations, for a user who sees only this collection
  HRESULT exportCategories(IPack** tree) override;
  HRESULT createCategory(int32_t parentID, const CXString& name, int32_t* id) override;
  HRESULT createRelatedCategory(int32_t parentID, int32_t originalID, const CXString& name, int32_t* id) override;
  HRESULT createNumberedCategory(int32_t parentID, int32_t volumeID, int32_t directoryID, const CXString& name,
                                 int32_t* id) override;
  HRESULT createFolderCategory(int32_t parentID, const CXString& path, const CXString& name, int32_t* id) override;
  HRESULT createURICategory(int32_t parentID, const CXString& uri, const CXString& name, int32_t* id) override;
  HRESULT deleteCategory(int32_t id) override;
  HRESULT moveCategory(int32_t id, int32_t parentID) override;
  HRESULT makeOrdinaryCategory(int32_t id) override;
  HRESULT makeRelatedCategory(int32_t id, int32_t originalID) override;
  HRESULT makeNumberedCategory(int32_t id, int32_t volumeID, int32_t directoryID) override;
  HRESULT makeFolderCategory(int32_t id, const CXString& path) override;
  HRESULT makeURICategory(int32_t id, const CXString& uri) override;
  HRESULT renameCategory(int32_t id, const CXString& name) override;
  HRESULT makeMasterCategory(int32_t id) override;
  HRESULT getRootCategory(int32_t* id) override;

  // ---- What the catalog tells a category collection
  HRESULT categoryAdded(int32_t parentID, int32_t id, CategoryType type, const CXString& name) override;
  HRESULT relatedCategoryAdded(int32_t parentID, int32_t originalID, int32_t id, const CXString& name) override;
  /// The deletion of the category's record has done all there is to do.
  HRESULT categoryDeleted(int32_t /*id*/) override { return S_OK; }
  HRESULT categoryChangedParent(int32_t id, int32_t parentID) override;
  HRESULT categoryChangedType(int32_t id, CategoryType type) override;
  HRESULT categoryChangedToRelated(int32_t id, int32_t originalID) override;
  HRESULT categoryRenamed(int32_t id, const CXString& name) override;
  HRESULT categoryTreeReset() override;

 protected:
  /// Runs work that throws on failure under the locks, and then tells the listeners what it has announced.
  HRESULT access(const std::function<void()>& work);
  /// The same for a notification, which a closed collection ignores. While somebody compacts or repairs the catalog it
  /// is refused, and made up for by the next `access`.
  HRESULT react(const std::function<void()>& work);
  /// For a search inside `access` that needs nothing of the collection. Others may use and change the collection
  /// meanwhile, and write to the catalog: before the first of these is let in, `prepare` runs. Throws when the
  /// collection has closed.
  void withoutLock(const std::function<void()>& search, const std::function<void()>& prepare) const;

  // For use inside `access`.
  CCommonDatabase& catalog() const { return *catalog_; }
  template <class Event, class... Arguments>
  void announce(Event event, Arguments... arguments) {
    post([=, this] { return updateSource_.broadcast(event, arguments...); });
  }
  void announceSortField(int32_t field, bool sorted);
  void announceCategoryAdded(int32_t id);
  /// Until the collection is closed.
  template <class Interface>
  void listenTo(IUpdateSource* source, Interface* self) {
    storage::check(source->addListener(Interface::kIID, self));
    registrations_.emplace_back(source, self);
  }

  virtual bool holds(int32_t id) const = 0;
  virtual bool holdsAllRecords() const = 0;
  /// Both announce what they did. `takeIn` leaves out what the live filter hides.
  virtual void takeIn(std::span<const int32_t> ids) = 0;
  virtual bool leaveOut(int32_t id) = 0;
  /// Categories that show somewhere else now, or nowhere. They are not missing, so the collection goes on taking in new
  /// ones.
  void leaveOutAll(std::span<const int32_t> parentsFirst);
  /// Makes up for changes of the table of which the collection has not heard.
  virtual void catchUp() = 0;
  /// Ends every `access`, failed or not.
  virtual void finishChange() = 0;
  virtual void releaseContents() = 0;

  const bool isCategoryCollection_;
  /// With one the collection is "query-based".
  CInterfacePtr<IQuery> liveFilter_;
  bool liveFilterSuspended_ = false;
  /// It lacks some of the categories under its root, and so takes in no new ones.
  bool isIncomplete_ = false;
  int32_t rootCategory_ = kNoRootCategory;
  CInterfacePtr<IIDList> additionalCategoryIDs_;
  std::atomic<bool> hasMissedNews_ = false;

 private:
  using Announcement = std::function<bool()>;
  using Registration = std::pair<CInterfacePtr<IUpdateSource>, IUnknown*>;

  void post(Announcement announcement) { outbox_.push_back(std::move(announcement)); }
  /// Null when the collection is closed or the catalog is going; `holdCatalog` then reports error 8036.
  CInterfacePtr<CCommonDatabase> findCatalog();
  CInterfacePtr<CCommonDatabase> holdCatalog();
  HRESULT run(const std::function<void()>& work, bool (*whenClosed)());
  void catchUpIfNeeded();
  std::vector<Registration> detach();
  bool shows(int32_t category) const;
  HRESULT create(int32_t parentID, const CXString& name, const CategoryForm& form, int32_t* id);
  HRESULT changeForm(int32_t id, const CategoryForm& form);

  mutable std::recursive_mutex lock_;
  mutable int32_t lockDepth_ = 0;
  /// Guards `catalog_` for those who do not have the catalog's lock yet. Closing takes it inside `lock_`.
  std::mutex catalogLock_;
  CCommonDatabase* catalog_;
  std::vector<Registration> registrations_;
  CCollectionUpdateSource updateSource_;
  std::vector<Announcement> outbox_;
  int32_t lastAnnouncedCategory_ = -1;
};
