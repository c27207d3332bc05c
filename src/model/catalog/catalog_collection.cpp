// A catalog collection's life, its siblings, and the objects that it hands out.
#include "model/catalog/catalog_collection.h"

#include <unordered_set>

#include "interfaces/database/database.h"
#include "interfaces/notify/cataloging_progress.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_opening.h"
#include "model/categories/categories.h"
#include "model/categories/category.h"
#include "model/record/records.h"
#include "model/session/pictara_session.h"
#include "services/classes_error.h"
#include "services/sinks/catalog_sinks.h"
#include "services/utilities/utils.h"

namespace {

// Creates collections over one open catalog, tears them down and makes further ones beside them.
// `initialize` stores the parts and registers a listener with the catalog object; the catalog's
// closing, `closeWithCatalog` and the destructor then all go through `reset`, whose teardown runs
// once. A process-wide set of raw pointers tells which collections have not been reset, and
// `closeWithCatalog` searches it to learn whether another one still shows the catalog.
// `openSession` and `getCatalog` copy their reference before they test `open_`, an order that
// pairs with the one in `reset`.
constexpr int32_t kRootCategory = 0;

struct LiveCollections {
  std::mutex lock;
  // These pointers hold no reference, so being listed keeps no collection alive. Read and change
  // the set only under `lock`.
  std::unordered_set<const CCatalogCollection*> all;
};

/// Never destroyed, since collections may be released while the process ends.
LiveCollections& live() {
  static auto& instance = *new LiveCollections;
  return instance;
}

}  // namespace

// When `initialize` fails after its argument check, `created` is released here and its destructor
// runs `reset`, so an owner still closes the records and the categories.
bool CCatalogCollection::createCatalogCollection(IRef* parent, CPictaraSession* session, CCatalog* catalog,
                                                 IAssetTagCollection* records, ICategories* categories, bool owner,
                                                 bool closable, CCatalogCollection** collection) {
  *collection = nullptr;
  auto created = makeObject<CCatalogCollection>();
  return created->initialize(parent, session, catalog, records, categories, owner, closable) &&
         giveRef(std::move(created), collection);
}

bool CCatalogCollection::createFromLocalDatabase(IDatabase* database, CCatalogCollection** collection) {
  using namespace catalog_opening;
  *collection = nullptr;
  CPictaraSession* const session = CPictaraSession::peekLocalPictaraSession();
  // Without a local session, or when the database cannot be made usable, the catalog is null and
  // `*collection` stays null.
  const auto catalog = session && makeUsableOrClose(database) ? openLocalCatalog(session, database) : nullptr;
  return catalog && giveRef(newOwningCollection(session, session, catalog, false), collection);
}

// A collection counts from its constructor on, even before `initialize`, and stops counting at its
// first `reset`, although references to it may still be held.
bool CCatalogCollection::isValidCatalogCollection(const CCatalogCollection* collection) {
  const std::scoped_lock guard(live().lock);
  return live().all.contains(collection);
}

CCatalogCollection::CCatalogCollection() : CObjectHeap("CatalogCollection") {
  const std::scoped_lock guard(live().lock);
  live().all.insert(this);
}

CCatalogCollection::~CCatalogCollection() { reset(); }

bool CCatalogCollection::initialize(IRef* parent, CPictaraSession* session, CCatalog* catalog,
                                    IAssetTagCollection* records, ICategories* categories, bool owner, bool closable) {
  // `records_` is set only further down, so finding it filled means that the object was
  // initialized before; a second call is refused.
  if (!session || !catalog || !records || !categories || records_) return fail(ClassesError::kDoesNotApply);
  session_.set(session);
  catalog_.set(catalog);
  parent_.set(parent);
  catalogObject_ = catalog->peekICatalog();
  records_ = records;
  categories_ = categories;
  id_.bind(records);
  catalog->getID(&catalogID_);
  owner_ = owner;
  closable_ = closable;
  // Must come before the steps below that can fail: `reset` skips its teardown while `open_` is
  // false, and an owner would then leave the records and the categories open.
  open_ = true;
  if (!catalogObject_) return fail(ClassesError::kNotOpen);
  if (FAILED(catalogObject_->getDatabase(database_.out()))) return false;

  // The listener gets a weak context instead of `this`. If the collection is already gone when the
  // catalog closes, `from` yields nothing and the notice is ignored.
  const auto listener = makeObject<CNotifyClosing>(Delivery::kDirect, self_.context(), [](void* context) {
    if (const auto self = WeakSelf<CCatalogCollection>::from(context)) self->reset();
  });
  if (FAILED(listener->registerTo(catalogObject_))) return false;
  closingListener_.set(listener);
  return true;
}

void CCatalogCollection::reset() {
  {
    // Done before the test of `open_`, so that a collection that was never initialized also leaves
    // the set when it is destroyed.
    const std::scoped_lock guard(live().lock);
    live().all.erase(this);
  }
  // The exchange lets exactly one caller go on, whether the destructor, the closing listener or
  // another thread comes first. It also precedes every `take` below, on which `openSession` and
  // `getCatalog` rely.
  if (!open_.exchange(false)) return;
  if (const auto listener = closingListener_.take()) listener->unregister();
  if (const auto all = allRecords_.take()) all->close();
  if (owner_) {
    records_->close();
    categories_->close();
  }
  // Only the shared references are dropped. `records_`, `categories_` and `catalogObject_` stay
  // set, because pointers obtained from the peek methods must remain valid as long as this object
  // lives.
  progress_.take();
  catalog_.take();
  session_.take();
  parent_.take();
}

void CCatalogCollection::close() {
  if (closable_) closeWithCatalog();
}

// Counterpart of `join`. After two joins the first call brings the count to 1 and returns false;
// the second brings it to 0, makes the collection closable and returns true.
bool CCatalogCollection::leave() {
  if (--holders_ > 0) return false;
  closable_ = true;
  return true;
}

void CCatalogCollection::closeWithCatalog() {
  // Copied first, since `reset` drops `catalog_`.
  const auto catalog = catalog_.get();
  reset();
  const auto isShown = [&] {
    const std::scoped_lock guard(live().lock);
    // This collection has left the set by now, so only others are compared. The lock ends with the
    // lambda, before the catalog is reset; the `reset` of a collection takes the same lock, which
    // is not recursive.
    return std::ranges::any_of(live().all, [&](const auto* other) { return other->catalog_.peek() == catalog.get(); });
  };
  // The null test comes first because a collection without a catalog would match a null pointer.
  if (catalog && !isShown()) catalog->reset();
}

bool CCatalogCollection::checkConsistency() const { return open_ || reportError(ClassesError::kCollectionNotOpen); }

CRefPtr<CPictaraSession> CCatalogCollection::openSession() const {
  // Read before the check: `reset` clears `open_` before it takes the session, so if the
  // collection is still open afterwards, this copy was made in time.
  auto session = session_.get();
  return checkConsistency() ? session : nullptr;
}

bool CCatalogCollection::getPictaraSession(CPictaraSession** session) const { return giveRef(openSession(), session); }

bool CCatalogCollection::getCatalog(CCatalog** catalog) const {
  auto held = catalog_.get();
  return checkConsistency() && giveRef(std::move(held), catalog);
}

bool CCatalogCollection::getParent(IRef** parent) const {
  // The result is ignored because having no parent is no failure. After `reset` the answer is
  // null.
  giveRef(parent_.get(), parent);
  return true;
}

bool CCatalogCollection::getCatalogID(int32_t* id) const {
  *id = catalogID_;
  return true;
}

bool CCatalogCollection::getID(int32_t* id) const {
  *id = id_.value();
  return true;
}

// Hash and equality both rest on `id_`, so collections that compare equal also hash alike.
uint32_t CCatalogCollection::hashCode() const { return identityHash(id_.value()); }

bool CCatalogCollection::equals(const CCatalogCollection* other) const {
  return other && other->id_.value() == id_.value();
}

bool CCatalogCollection::getRecords(CRecords** records) {
  *records = nullptr;
  const auto session = openSession();
  auto created = makeObject<CRecords>();
  return session && created->initialize(this, session, this) && giveRef(std::move(created), records);
}

bool CCatalogCollection::checkServerAnswers() const {
  bool remote = false;
  bool readOnly = false;
  // The value of `readOnly` is discarded; only the success of the call counts. A local catalog
  // skips it.
  return SUCCEEDED(catalogObject_->getIsRemote(&remote)) && (!remote || SUCCEEDED(database_->isReadOnly(&readOnly)));
}

bool CCatalogCollection::wrapCategories(tCategoriesKind kind, CCategories** categories) {
  const auto session = openSession();
  return session && checkServerAnswers() &&
         CCategories::createCategories(this, session, this, kind, kRootCategory, nullptr, categories);
}

bool CCatalogCollection::getCategories(CCategories** categories) {
  return wrapCategories(tCategoriesKind::kAll, categories);
}

bool CCatalogCollection::getCategoryTree(CCategories** categories) {
  return wrapCategories(tCategoriesKind::kSubCategories, categories);
}

bool CCatalogCollection::getCatalogRootCategory(CCategory** root) {
  const auto session = openSession();
  return session && checkServerAnswers() && CCategory::createCategory(this, session, this, kRootCategory, root);
}

// The sibling shares the parent, session and catalog but owns its records and new categories, and
// is closable even if this collection is not.
bool CCatalogCollection::newSibling(IAssetTagCollection* records, CCatalogCollection** collection) {
  const auto session = session_.get();
  CRefPtr<CCatalog> catalog;
  CInterfacePtr<ICategories> categories;
  if (getCatalog(catalog.out()) && SUCCEEDED(catalogObject_->newCategories(categories.out()))) {
    return createCatalogCollection(parent_.get(), session, catalog, records, categories, true, true, collection);
  }
  // No new collection has taken over the records at this point, so they are closed by hand.
  records->close();
  return false;
}

bool CCatalogCollection::newCatalogCollection(const CXString& text, CCatalogCollection** collection) {
  *collection = nullptr;
  const auto session = openSession();
  CInterfacePtr<IAssetTagCollection> records;
  if (!session || !CUtils::getIAssetTagCollection(session, catalogObject_, QueryType::kNoRecords, records.out())) {
    return false;
  }
  // An empty text skips the search and yields a collection without records. Otherwise the search
  // fills the new records, not those of this collection.
  if (text.isEmpty() || hlpFind(records, text, tQueryCombine::kReplace, nullptr))
    return newSibling(records, collection);
  records->close();
  return false;
}

bool CCatalogCollection::newCatalogCollectionAllRecords(CCatalogCollection** collection) {
  *collection = nullptr;
  const auto session = openSession();
  CInterfacePtr<IAssetTagCollection> records;
  return session && CUtils::getIAssetTagCollection(session, catalogObject_, QueryType::kAllRecords, records.out()) &&
         newSibling(records, collection);
}

bool CCatalogCollection::cloneCatalogCollection(CCatalogCollection** collection) {
  *collection = nullptr;
  CInterfacePtr<IAssetTagCollection> records;
  return checkConsistency() && SUCCEEDED(records_->clone(records.out())) && newSibling(records, collection);
}
