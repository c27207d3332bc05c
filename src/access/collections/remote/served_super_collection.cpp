/*
 * Joins collections that a client has open, and whole catalogs, into one multi-catalog collection
 * on the server. An open collection is wrapped so that records and queries pass through its stub,
 * which narrows them to what the user may see. `stubs_` remembers which members came that way; a
 * member without a stub was added whole, and rights, visible records and allowance are handled
 * differently for the two. Changes of members run through `follow`, which notices when several
 * overlap and then announces one general change.
 */
#include "access/collections/remote/served_super_collection.h"

#include "access/access_error.h"
#include "access/catalog/asset_tag_collection.h"
#include "access/collections/collection_local.h"
#include "base/com/registry.h"
#include "interfaces/database/db_manager_server.h"
#include "interfaces/fields/table_names.h"
#include "model/files/collection_spec.h"
#include "services/databases/catalog_utilities.h"

namespace {

/// A collection that its client goes on using. It shows records as the client may see them.
class BorrowedCollection final : public CCollectionLocal {
 public:
  BorrowedCollection(ICollectionServer* stub, IUserInfo* user) : stub_(stub), user_(user) {}

  // Only the notifications end here. The collection underneath belongs to the client, who goes on
  // using it.
  HRESULT close() override {
    const ErrorSilencer mayBeClosedAlready;
    stopNotifications();
    return S_OK;
  }

 private:
  HRESULT doGetRecord(int32_t recordID, IIDList* fields, IRecord** record) override {
    // The record is fetched first and then reduced in place for this user, so a caller gets the
    // reduced one.
    if (FAILED(CCollectionLocal::doGetRecord(recordID, fields, record))) return E_FAIL;
    return stub_->reduceForUser(user_, *record);
  }
  // The query itself is narrowed before it runs. If the stub cannot do that, the search fails
  // rather than running without the limit; narrowing and extending keep to the same rule.
  HRESULT doFindByQuery(IQuery* query, const CXString* master) override {
    return SUCCEEDED(stub_->limitQuery(user_, query)) ? CCollectionLocal::doFindByQuery(query, master) : E_FAIL;
  }
  HRESULT doNarrowByQuery(IQuery* query, const CXString* master) override {
    return SUCCEEDED(stub_->limitQuery(user_, query)) ? CCollectionLocal::doNarrowByQuery(query, master) : E_FAIL;
  }
  HRESULT doExtendByQuery(IQuery* query, const CXString* master) override {
    return SUCCEEDED(stub_->limitQuery(user_, query)) ? CCollectionLocal::doExtendByQuery(query, master) : E_FAIL;
  }

  const CInterfacePtr<ICollectionServer> stub_;
  const CInterfacePtr<IUserInfo> user_;
};

// Opens the catalog anew in the name of this user. Null on failure, so callers must check it
// before they attach anything.
CInterfacePtr<ICatalog> openCatalog(int32_t catalogID, IUserInfo* user, IDBManagerServer3* manager) {
  const auto catalog = createInstance<ICatalog5>(CLSID_Catalog);
  const CXString noPassword;
  if (!catalog) reportError(AccessError::kCannotCreate);
  return catalog && SUCCEEDED(catalog->initializeFromManager(catalogID, user, &noPassword, nullptr, manager))
             ? catalog.as<ICatalog>()
             : nullptr;
}

void tellClosed(IUnknown* object) {
  if (const auto listener = queryInterface<INotifyClosing>(object)) listener->hasClosed();
}

/// The database stays open: only this object of it ends, and its layout.
void letGoOf(const tCollectionRec& member) {
  const ErrorSilencer mayBeClosedAlready;
  // The layout hears of it before the catalog that it belongs to.
  tellClosed(member.layout());
  tellClosed(member.catalog);
}

}  // namespace

HRESULT ServedSuperCollection::addOpenCollection(int32_t catalogID, ICollectionServer* collection, IUserInfo* user,
                                                 IDBManagerServer3* manager) {
  CInterfacePtr<IDatabase> database;
  CInterfacePtr<IDatabase> named;
  CInterfacePtr<ICollection> records;
  CInterfacePtr<ITable> table;
  if (FAILED(collection->getDatabase(database.out())) || FAILED(collection->getCollection(records.out())) ||
      FAILED(manager->getDatabase(catalogID, named.out())) ||
      FAILED(database->getTable(table_name::kAssetRecords, table.out()))) {
    return E_FAIL;
  }
  // The ID and the collection arrive separately. If the manager has another database under that
  // ID, the records would be filed under the wrong catalog, so the two must be the same object.
  if (!isSameObject(database, named)) return fail(AccessError::kNotAllowed);

  const auto catalog = openCatalog(catalogID, user, manager);
  if (!catalog) return E_FAIL;
  const auto borrowed = makeObject<BorrowedCollection>(collection, user);
  // The tags are built on the wrapper, not on the client's collection, so whatever they read has
  // been reduced for the user.
  const auto tags = makeObject<CAssetTagCollection>();
  const bool ready = SUCCEEDED(borrowed->setBaseObject(records)) &&
                     tags->initialize(borrowed, catalog, {database, user, nullptr, table});
  // The stub is noted only after the catalog has joined, so a failed `attach` leaves no entry
  // behind. The lock is not held during `attach`.
  if (ready && SUCCEEDED(attach(catalog, catalogID, tags))) {
    const std::scoped_lock guard(stubsLock_);
    stubs_[catalogID] = collection;
    return S_OK;
  }
  // Undone from the top down: the tags rest on the wrapper, and both use the catalog.
  tags->close();
  borrowed->close();
  letGoOf({catalogID, catalog, tags, nullptr});
  return E_FAIL;
}

HRESULT ServedSuperCollection::addWholeCatalog(int32_t catalogID, IUserInfo* user, IDBManagerServer3* manager) {
  const auto catalog = openCatalog(catalogID, user, manager);
  const auto everything = newRecordQuery(QueryType::kAllRecords);
  CInterfacePtr<IAssetTagCollection> tags;
  if (catalog && everything && SUCCEEDED(catalog->newAssetTagCollection(everything, tags.out())) &&
      SUCCEEDED(attach(catalog, catalogID, tags))) {
    return S_OK;
  }
  // Reached with a catalog that could not be searched or attached; `tags` may still be null here.
  if (catalog) letGoOf({catalogID, catalog, tags, nullptr});
  return E_FAIL;
}

HRESULT ServedSuperCollection::keepWithinAllowance(IUserInfo* user) {
  /// An item is twice as long as a record's place in the collection of a catalog that was added whole.
  constexpr int64_t kRecordsPerItem = 3;
  // The stubs are copied under the lock and called without it, since they lead into other
  // collections.
  std::vector<CInterfacePtr<ICollectionServer>> grown;
  {
    const std::scoped_lock guard(stubsLock_);
    for (const auto& [catalogID, stub] : stubs_) grown.push_back(stub);
  }
  int32_t count = 0;
  if (FAILED(getItemCount(&count))) return E_FAIL;
  const auto fits = [&](const auto& stub) { return !stub || SUCCEEDED(stub->keepWithinAllowance(user)); };
  // With 1000 items, 3000 records are charged to the user for this collection. Only if they fit
  // are the stubs asked, and the first that does not fit ends the round.
  if (heldRecords_.set(user, kRecordsPerItem * count) && std::ranges::all_of(grown, fits)) return S_OK;
  // Too much: a search for no records in all catalogs replaces the content, so that the collection
  // ends up empty instead of too large.
  if (const auto nothing = newRecordQuery(QueryType::kNoRecords)) {
    findRecords({tQueryRec{kAllCatalogs, nothing}}, tQueryCombine::kReplace);
  }
  heldRecords_.clear();
  // Asked again now that the collection has been emptied, and this time each of them, as the round
  // above may have stopped early. The result stays a failure even if all fit now.
  std::ranges::for_each(grown, fits);
  return E_FAIL;
}

void ServedSuperCollection::closeMember(const tCollectionRec& member) {
  CInterfacePtr<ICollectionServer> stub;
  {
    const std::scoped_lock guard(stubsLock_);
    // The swap moves the reference out, so that the stub is released after the lock and not under
    // it. For a catalog that was added whole, `[]` makes a null entry, which the next line
    // removes.
    std::swap(stub, stubs_[member.catalogID]);
    stubs_.erase(member.catalogID);
  }
  member.collection->close();
  if (member.categories) member.categories->close();
  letGoOf(member);
}

HRESULT ServedSuperCollection::getVisibleRecords(int32_t catalogID, IIDList** ids) const {
  const auto stub = stubOf(catalogID);
  return stub ? stub->getVisibleRecords(ids) : CSuperCollectionLocal::getVisibleRecords(catalogID, ids);
}

// Three outcomes: nothing if the manager fails to find the place, `kSkippedCatalog` if the catalog
// there is not a member, otherwise its ID. A manager without `IDBManagerServer4` leaves the search
// to the base class.
std::optional<int32_t> ServedSuperCollection::findCatalogAt(const CXString& location) const {
  const auto manager = manager_.as<IDBManagerServer4>();
  int32_t id = kSkippedCatalog;
  if (!manager) return CSuperCollectionLocal::findCatalogAt(location);
  if (FAILED(manager->findCatalogAt(location, &id))) return std::nullopt;
  const auto open = members();
  return std::ranges::find(open, id, &tCollectionRec::catalogID) == open.end() ? kSkippedCatalog : id;
}

// Returns a reference of its own, so callers can use the stub after the lock is gone, even if the
// member leaves meanwhile.
CInterfacePtr<ICollectionServer> ServedSuperCollection::stubOf(int32_t catalogID) const {
  const std::scoped_lock guard(stubsLock_);
  const auto found = stubs_.find(catalogID);
  return found == stubs_.end() ? nullptr : found->second;
}

void ServedSuperCollection::followRights(IUserInfo* user, const std::function<bool(int32_t)>& staysWhole) {
  const ErrorSilencer whatIsLostIsGone;
  for (const tCollectionRec& member : members()) {
    const auto stub = stubOf(member.catalogID);
    // A member with a stub stays if the stub can follow the new rights; one that was added whole
    // stays only if `staysWhole` says so. The others leave as if their catalog had closed, which
    // also tells the listeners.
    if (stub ? FAILED(stub->followRights(user)) : !staysWhole(member.catalogID)) hasClosed(member.catalogID);
  }
}

// False if a stub cannot say what is visible. The lists of earlier members have been changed by
// then, so the caller must not use the spec.
bool ServedSuperCollection::hideCategories(IUserInfo* user, CCollectionSpec* spec) const {
  size_t position = 0;
  for (const tCollectionRec& member : members()) {
    // Counted before any `continue`, so that members without a stub still take up a place: if the
    // first was added whole, the second is still matched with list 1.
    const size_t index = position++;
    const auto stub = stubOf(member.catalogID);
    if (!stub) continue;
    std::vector<int32_t> expanded;
    for (const tRecordRec& category : spec->expandedCategories) {
      if (category.catalogID == member.catalogID) expanded.push_back(category.recordID);
    }
    const auto visible = stub->visibleCategories(user, expanded);
    if (!visible) return false;
    // Only categories of this member are looked at, and those up to `kTopLevelCategory` stay
    // whether or not the stub names them.
    std::erase_if(spec->expandedCategories.items(), [&](const tRecordRec& category) {
      return category.catalogID == member.catalogID && category.recordID > kTopLevelCategory &&
             std::ranges::count(*visible, category.recordID) == 0;
    });
    // These lists are in the order of the catalogs.
    if (index >= spec->categoryCollection.size()) continue;
    CListOf<int32_t>& shown = spec->categoryCollection[index];
    const auto visibleShown = stub->visibleCategories(user, {shown.begin(), shown.end()});
    if (!visibleShown) return false;
    std::erase_if(shown.items(), [&](int32_t id) { return std::ranges::count(*visibleShown, id) == 0; });
  }
  return true;
}

HRESULT ServedSuperCollection::hasClosed(int32_t catalogID) {
  // If the catalog cannot be removed, the listeners are not told.
  return SUCCEEDED(removeCatalog(catalogID)) ? CSuperCollectionLocal::hasClosed(catalogID) : E_FAIL;
}

HRESULT ServedSuperCollection::accessibleHasChanged(int32_t catalogID, bool accessible) {
  propertyListeners_.notify(&INotifyDBPropertiesSC::accessibleHasChanged, catalogID, accessible);
  return S_OK;
}

// ---- Changes of the members. Each catalog makes one after the other, but different ones make theirs at the same time.

bool ServedSuperCollection::tellsPositions() const {
  const std::scoped_lock guard(eventLock_);
  return !eventsOverlap_;
}

template <class Event>
HRESULT ServedSuperCollection::follow(const Event& event) {
  {
    const std::scoped_lock guard(eventLock_);
    // The first change finds 0 and marks nothing; a second that starts before it ends finds 1 and
    // marks the overlap for both.
    if (eventsUnderWay_++ > 0) eventsOverlap_ = true;
  }
  // Runs without the lock, so changes of different catalogs do not wait for each other, and
  // `tellsPositions` can be asked meanwhile.
  const HRESULT result = event();

  // Told under the lock, so that no later change is told before. The listener is the stub, which does not wait.
  const std::scoped_lock guard(eventLock_);
  // If A and B overlap and A ends first, the count falls to 1 and the mark stays. When B ends it
  // falls to 0, the mark is cleared and a single announcement covers both.
  if (--eventsUnderWay_ == 0 && std::exchange(eventsOverlap_, false)) announceAllChanged();
  return result;
}

// Like the other events below, it only wraps the base class in `follow`, so that an overlap with
// another catalog is noticed.
HRESULT ServedSuperCollection::recordAdded(int32_t catalogID, int32_t recordID, int32_t position) {
  return follow([&] { return CSuperCollectionLocal::recordAdded(catalogID, recordID, position); });
}

HRESULT ServedSuperCollection::recordUpdated(int32_t catalogID, int32_t recordID, int32_t oldPosition,
                                             int32_t newPosition, bool moved) {
  return follow(
      [&] { return CSuperCollectionLocal::recordUpdated(catalogID, recordID, oldPosition, newPosition, moved); });
}

HRESULT ServedSuperCollection::recordDeleted(int32_t catalogID, int32_t recordID, int32_t position) {
  return follow([&] { return CSuperCollectionLocal::recordDeleted(catalogID, recordID, position); });
}

HRESULT ServedSuperCollection::collectionChanged(int32_t catalogID, int32_t count) {
  return follow([&] { return CSuperCollectionLocal::collectionChanged(catalogID, count); });
}

void ServedSuperCollection::reuniteAfterDeletions(const Meetings& left) {
  // Counts as a change of its own, since it can overlap with those of the members. `reunite`
  // returns nothing, hence the `S_OK`.
  follow([&]() -> HRESULT {
    reunite(left);
    return S_OK;
  });
}
