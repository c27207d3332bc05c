/*
 * Keeps the list of member catalogs and answers what one member can answer, found by its catalog
 * ID or its index. Lookups copy a member out under memberLock_, and the copy's pointers keep its
 * objects alive even if another thread removes it meanwhile. Removal takes the member off the
 * list, tells memberRemoved, then closes its objects. A search for categories walks a copy of the
 * list and gives each member the queries meant for it.
 */
#include "access/collections/super_collection_base.h"

#include <algorithm>
#include <limits>

#include "access/remote/remote_error.h"
#include "base/values/id_list_access.h"
#include "base/values/value_objects.h"
#include "interfaces/database/database.h"
#include "services/databases/catalog_utilities.h"

namespace {

/// `Finder` is either of the two interfaces that choose categories; they differ in their last argument.
template <class Finder, class... MasterSet>
HRESULT findWith(Finder* finder, IQuery* query, tQueryCombine mode, MasterSet... masterSet) {
  // Empty when the categories do not offer the interface that was asked for.
  if (!finder) return fail(AccessError::kNullResult);
  switch (mode) {
    case tQueryCombine::kReplace:
      return finder->findCategoriesByQuery(query, masterSet...);
    case tQueryCombine::kNarrow:
      return finder->narrowCategoriesByQuery(query, masterSet...);
    case tQueryCombine::kExtend:
      return finder->extendCategoriesByQuery(query, masterSet...);
  }
  return fail(AccessError::kBadArgument);
}

HRESULT findIn(ICategories* categories, IQuery* query, tQueryCombine mode, const CXString* masterSet) {
  // The master set counts only where the categories offer IMasterCategories. Elsewhere it is
  // dropped without an error, and the plain interface searches without that limit.
  const auto limited = masterSet ? queryInterface<IMasterCategories>(categories) : nullptr;
  if (limited) return findWith(limited.get(), query, mode, masterSet);
  return findWith(queryInterface<IEnterpriseCategories>(categories).get(), query, mode);
}

HRESULT showAllIn(ICategories* categories, const CXString* masterSet) {
  const auto limited = masterSet ? queryInterface<IMasterCategories>(categories) : nullptr;
  if (limited) return limited->showAllCategories(masterSet);
  const auto plain = queryInterface<IEnterpriseCategories>(categories);
  return plain ? plain->showAllCategories() : fail(AccessError::kNullResult);
}

}  // namespace

// ---- One member

CInterfacePtr<ITableLayout> tCollectionRec::layout() const {
  CInterfacePtr<ITableLayout> layout;
  return SUCCEEDED(catalog->getRecordLayout(layout.out())) ? layout : nullptr;
}

CInterfacePtr<IDatabase> tCollectionRec::database() const {
  CInterfacePtr<IDatabase> database;
  return SUCCEEDED(catalog->getDatabase(database.out())) ? database : nullptr;
}

bool tCollectionRec::checkAccessible() const {
  const auto open = database();
  bool accessible = false;
  // If the database cannot be had or asked, the result is false and no error is added here.
  // kNotAccessible is reported only after a clear answer of no.
  if (!open || FAILED(open->queryWritable(&accessible))) return false;
  return accessible || reportError(RemoteError::kNotAccessible);
}

std::optional<std::vector<int32_t>> tCollectionRec::recordIDs() const {
  // One question for all of them: after one for their number, others could have added records.
  CInterfacePtr<IUnsortedIDList> ids;
  // The range from 0 to 2147483647 takes in all records without knowing their number.
  if (FAILED(collection->getRecordIDs(0, std::numeric_limits<int32_t>::max(), ids.out()))) return std::nullopt;
  return id_lists::read(ids);
}

// ---- The member list

CSuperCollectionBase::Members CSuperCollectionBase::members() const {
  const std::scoped_lock guard(memberLock_);
  return members_;
}

std::optional<tCollectionRec> CSuperCollectionBase::memberAt(int32_t index) const {
  const std::scoped_lock guard(memberLock_);
  // The check and the copy share one lock, so the index cannot go stale between them. With three
  // members, 0 to 2 give a copy, and -1 or 3 give nothing.
  return index >= 0 && index < std::ssize(members_) ? std::optional(members_[index]) : std::nullopt;
}

std::optional<tCollectionRec> CSuperCollectionBase::findMember(int32_t catalogID) const {
  const std::scoped_lock guard(memberLock_);
  const auto found = std::ranges::find(members_, catalogID, &tCollectionRec::catalogID);
  return found == members_.end() ? std::nullopt : std::optional(*found);
}

CInterfacePtr<ITableLayout> CSuperCollectionBase::layoutOf(int32_t catalogID) const {
  const auto member = findMember(catalogID);
  return member ? member->layout() : nullptr;
}

// Does not check for a catalog ID that is already listed. Searches by ID stop at the first match,
// so a second member with that ID would stay hidden behind it.
void CSuperCollectionBase::appendMember(tCollectionRec member) {
  const std::scoped_lock guard(memberLock_);
  members_.push_back(std::move(member));
}

// Finding and erasing share one lock. If two threads remove the same member, one gets it and the
// other gets nothing, so it is closed only once.
std::optional<tCollectionRec> CSuperCollectionBase::takeMember(int32_t catalogID) {
  const std::scoped_lock guard(memberLock_);
  const auto found = std::ranges::find(members_, catalogID, &tCollectionRec::catalogID);
  if (found == members_.end()) return std::nullopt;
  std::optional<tCollectionRec> member = std::move(*found);
  members_.erase(found);
  return member;
}

bool CSuperCollectionBase::removeMember(int32_t catalogID) {
  const auto member = takeMember(catalogID);
  if (!member) return false;
  // The lock is free again by now, so an override may use the member list; the mutex is not
  // recursive and would otherwise deadlock.
  memberRemoved(*member);
  closeMember(*member);
  return true;
}

void CSuperCollectionBase::closeMember(const tCollectionRec& member) {
  member.collection->close();
  if (member.categories) member.categories->close();
  bool remote = false;
  // Closed only if the catalog says that it is local. If the question fails, it is left open, as a
  // remote one is.
  if (SUCCEEDED(member.catalog->getIsRemote(&remote)) && !remote) member.catalog->close();
}

HRESULT CSuperCollectionBase::removeCatalogAt(int32_t index) {
  // The index is turned into an ID before anything is removed. If an earlier member goes in
  // between, the one seen at this index is still the one that leaves.
  const auto member = memberAt(index);
  return toResult(member && removeMember(member->catalogID));
}

// Takes the first member until none is left, instead of walking a copy, so members added meanwhile
// go too.
HRESULT CSuperCollectionBase::removeAllCatalogs() {
  while (const auto member = memberAt(0)) removeMember(member->catalogID);
  return S_OK;
}

HRESULT CSuperCollectionBase::countCatalogs(int32_t* count) {
  const std::scoped_lock guard(memberLock_);
  if (count) *count = static_cast<int32_t>(members_.size());
  return S_OK;
}

HRESULT CSuperCollectionBase::handOutMember(tCollectionRec member, ICatalog** catalog, IAssetTagCollection** collection,
                                            ICategories** categories) {
  // Categories are made only when a caller wants them and the copy has none. This happens outside
  // the lock, so two threads may both get here.
  if (categories && !member.categories) {
    CInterfacePtr<ICategories> made;
    if (FAILED(member.catalog->newCategories(made.out()))) return E_FAIL;
    {
      // Another thread may have been quicker, or have removed the member.
      const std::scoped_lock guard(memberLock_);
      // Sought by its collection, not its ID: the same catalog may have been removed and added
      // again with another collection, and these categories do not belong to that one.
      const auto found = std::ranges::find(members_, member.collection.get(),
                                           [](const tCollectionRec& listed) { return listed.collection.get(); });
      // The first to store wins. If A and B both made categories and A stored first, B finds A's
      // here and hands those out.
      if (found != members_.end() && !found->categories) found->categories = made;
      if (found != members_.end()) member.categories = found->categories;
    }
    // What was made is not in use, because another thread's was taken or the member is gone, so it
    // is closed here. In the second case there is nothing to hand out.
    if (member.categories != made) made->close();
    if (!member.categories) return E_FAIL;
  }
  // Filled in only after the last step that can fail, so on failure these three outputs stay
  // untouched.
  if (catalog) member.catalog.handOut(catalog);
  if (collection) member.collection.handOut(collection);
  if (categories) member.categories.handOut(categories);
  return S_OK;
}

HRESULT CSuperCollectionBase::getIndCatalog(int32_t index, ICatalog** catalog, int32_t* catalogID,
                                            IAssetTagCollection** collection, ICategories** categories) {
  const auto member = memberAt(index);
  if (!member) return E_FAIL;
  // Set before the member is handed out, so the caller has the ID even if making categories then
  // fails.
  if (catalogID) *catalogID = member->catalogID;
  return handOutMember(*member, catalog, collection, categories);
}

HRESULT CSuperCollectionBase::getCatalogByID(int32_t catalogID, ICatalog** catalog, IAssetTagCollection** collection,
                                             ICategories** categories) {
  const auto member = findMember(catalogID);
  return member ? handOutMember(*member, catalog, collection, categories) : E_FAIL;
}

HRESULT CSuperCollectionBase::setCatalogCategories(int32_t catalogID, ICategories* categories) {
  CInterfacePtr<ICategories> previous;  // Outlives the guard.
  const std::scoped_lock guard(memberLock_);
  const auto found = std::ranges::find(members_, catalogID, &tCollectionRec::catalogID);
  if (found == members_.end()) return E_FAIL;
  // The previous categories are released but not closed. Passing null empties the entry, and the
  // next request for categories makes new ones.
  previous = std::exchange(found->categories, categories);
  return S_OK;
}

HRESULT CSuperCollectionBase::setCatalogCategories2(int32_t catalogID, ICategories* categories) {
  return setCatalogCategories(catalogID, categories);
}

// ---- Questions for one member

HRESULT CSuperCollectionBase::getAssetTag(int32_t catalogID, int32_t recordID, IIDList* fieldIDs, IAssetTag** tag) {
  const auto member = findMember(catalogID);
  return member ? member->collection->getAssetTagByID(recordID, fieldIDs, tag) : E_FAIL;
}

HRESULT CSuperCollectionBase::getStringEnum(int32_t catalogID, const GUID& fieldUID, CXString* name,
                                            IStringListTable** list) {
  const auto layout = layoutOf(catalogID);
  return layout ? layout->getStringListTable(fieldUID, name, list) : E_FAIL;
}

// ---- Finding categories

std::vector<IQuery*> CSuperCollectionBase::queriesFor(int32_t catalogID, const CListOf<tQueryRec>& queries) {
  // An entry for kAllCatalogs is meant for each member: for catalog 3, entries for 3, all and 5
  // yield the first two. The pointers are not owned, so the list must outlive the result.
  std::vector<IQuery*> meant;
  for (const tQueryRec& entry : queries) {
    if (entry.catalogID == catalogID || entry.catalogID == kAllCatalogs) meant.push_back(entry.query);
  }
  return meant;
}

HRESULT CSuperCollectionBase::findCategories(const CListOf<tQueryRec>& queries, tQueryCombine mode) {
  return findCategoriesInMasterSet(queries, mode, nullptr);
}

HRESULT CSuperCollectionBase::findCategoriesInMasterSet(const CListOf<tQueryRec>& queries, tQueryCombine mode,
                                                        const CXString* masterSet) {
  // Made before the walk, so that a failure here leaves all members as they were.
  const auto nothing = newRecordQuery(QueryType::kNoRecords);
  if (!nothing) return E_FAIL;
  for (const tCollectionRec& member : members()) {
    const auto meant = queriesFor(member.catalogID, queries);
    // A member without a query is made to show nothing, whatever the mode. With kExtend it would
    // otherwise keep its earlier categories beside the new ones of the others.
    if (meant.empty() && FAILED(findIn(member.categories, nothing, tQueryCombine::kReplace, nullptr))) return E_FAIL;
    for (IQuery* query : meant) {
      // The first failure ends the walk, and members already done keep their new choice.
      if (FAILED(findIn(member.categories, query, mode, masterSet))) return E_FAIL;
    }
  }
  return S_OK;
}

HRESULT CSuperCollectionBase::findAllCategories() { return findAllCategoriesInMasterSet(nullptr); }

HRESULT CSuperCollectionBase::findAllCategoriesInMasterSet(const CXString* masterSet) {
  // Stops at the first member that fails. Without members the condition holds, so an empty
  // collection succeeds.
  return toResult(std::ranges::all_of(
      members(), [&](const tCollectionRec& member) { return SUCCEEDED(showAllIn(member.categories, masterSet)); }));
}
