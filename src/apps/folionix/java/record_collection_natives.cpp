// The records of collection windows for Java. What only reads records and catalogs stays on the caller's thread.
#include "apps/folionix/java/application_peer.h"
#include "apps/folionix/java/java_texts.h"
#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/java/native.h"
#include "java/peers.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/record/record.h"
#include "model/record/records.h"
#include "model/server/server.h"
#include "model/session/pictara_session.h"

// ---- The windows

int32_t CRecordCollections::countRecordCollections() const {
  // Valid indexes for getRecordCollection run from 0 to this number less one, and only for the
  // list as it is at this call. A window that opens or closes afterwards changes the range, so a
  // count kept by the caller may be stale.
  return static_cast<int32_t>(CApplication::Instance()->GetCollectionWindows().size());
}

bool CRecordCollections::getRecordCollection(int32_t index, CRecordCollection** collection) const {
  const auto windows = CApplication::Instance()->GetCollectionWindows();
  // The index is checked against the list just fetched, not against an earlier count. With two
  // windows, 0 and 1 pass, while -1 and 2 report kNoWindow. std::ssize is signed, so a negative
  // index is compared as it is and not turned into a huge unsigned number.
  if (index < 0 || index >= std::ssize(windows)) return fail(JavaHostError::kNoWindow);
  // The peer gets the window's number and, by default, kFirstRecordView. It holds no pointer to
  // the window, so a peer kept by Java does not depend on the window's lifetime.
  return SUCCEEDED(makeObject<CRecordCollection>(windows[index]->GetWindowID()).handOut(collection));
}

namespace {

// Equality ignores both objects, so any two peers of this class are equal. The hash is therefore
// made from the constant 0, because equal Java objects must have equal hash codes. The two entries
// that read the window list go through mainNative.
constexpr JavaMethod kWindowNatives[] = {
    {java::RecordCollections::finalizeNative, finalizeNative},
    {java::RecordCollections::getParent, native<JPictaraApplication::getJavaInstance>()},
    {java::RecordCollections::isEqual, native([](CRecordCollections&, CRecordCollections*) { return true; })},
    {java::RecordCollections::hashCode, native([](CRecordCollections&) { return identityHash(0); })},
    {java::RecordCollections::countRecordCollections, mainNative<&CRecordCollections::countRecordCollections>()},
    {java::RecordCollections::getRecordCollection, mainNative<&CRecordCollections::getRecordCollection>()},
};

// ---- The records of one

using Class = java::RecordCollection;
using Collection = CMultiCatalogCollection;
using Peer = CRecordCollection;

/// An operation of the collection that the view shows.
template <auto operation>
struct Shown;
// Matching on the member pointer recovers its parameter types, so that run has a plain signature
// with the peer in front. An operation that takes an int32_t and a CRecords** becomes run(Peer&,
// int32_t, CRecords**). An operation that does not return bool, or is const, does not match and
// fails to compile, as the primary template has no body.
template <class... Arguments, bool (Collection::*operation)(Arguments...)>
struct Shown<operation> {
  static bool run(Peer& peer, Arguments... arguments) {
    CRefPtr<Collection> collection;
    // The collection pointer is empty until getCollection succeeds, so the && must come before the
    // call. The cast gives each argument its declared type again; a named parameter is otherwise
    // an lvalue and would not bind to an rvalue reference.
    return peer.getCollection(collection.out()) && (collection.get()->*operation)(static_cast<Arguments>(arguments)...);
  }
};

// The catalog of the record at an index, and the records that are shown of it.

bool getCatalogCollection(Peer& peer, int32_t index, CCatalogCollection** catalog) {
  CRefPtr<Collection> collection;
  tRecordRec record;
  // The order matters: record.catalogID means something only after getRecordAt has accepted the
  // index and filled the record. If the record at index 3 has catalog 7, the answer is the
  // collection of catalog 7.
  return peer.getCollection(collection.out()) && peer.getRecordAt(index, &record) &&
         collection->getCatalogCollectionByCatalogID(record.catalogID, catalog);
}

// The index serves only to name a catalog. When the records at 0 and 4 both belong to catalog 7,
// both indexes lead to the same request for catalog 7.
bool getRecords(Peer& peer, int32_t index, CRecords** records) {
  tRecordRec record;
  return peer.getRecordAt(index, &record) && peer.getRecordsByCatalogID(record.catalogID, records);
}

// The index counts in the peer's own records, which for a selection need not match positions in
// the view. It is therefore first turned into a catalog ID and a record ID, and the collection is
// asked for that pair.
bool getRecord(Peer& peer, int32_t index, CRecord** record) {
  CRefPtr<Collection> collection;
  tRecordRec found;
  return peer.getCollection(collection.out()) && peer.getRecordAt(index, &found) &&
         collection->getRecord(found.catalogID, found.recordID, record);
}

// No index is involved, so the peer's own list does not limit the answer. A peer that stands for a
// selection can also return a record outside that selection.
bool getRecordByID(Peer& peer, int32_t catalogID, int32_t recordID, CRecord** record) {
  CRefPtr<Collection> collection;
  return peer.getCollection(collection.out()) && collection->getRecord(catalogID, recordID, record);
}

/// Also true for a record that the view does not list.
bool containsRecordByID(Peer& peer, int32_t catalogID, int32_t recordID, bool* contains) {
  CRefPtr<Collection> collection;
  CRefPtr<CRecord> record;
  if (!peer.getCollection(collection.out())) return false;
  // Made only after getCollection, so a view that is gone still reports its error, while a record
  // that is not found is an ordinary answer and reports nothing. The return value says whether the
  // question could be asked; the answer itself is in contains.
  const ErrorSilencer silence;
  *contains = collection->getRecord(catalogID, recordID, record.out());
  return true;
}

bool getRecordCatalogID(Peer& peer, int32_t index, int32_t* catalogID) {
  tRecordRec record;
  // On failure catalogID keeps its old value, so the caller must look at the result first.
  if (!peer.getRecordAt(index, &record)) return false;
  *catalogID = record.catalogID;
  return true;
}

// Written out because the collection returns its ID directly instead of through an out pointer,
// which Shown cannot wrap. The number belongs to the collection, not to this peer.
bool getID(Peer& peer, uint32_t* id) {
  CRefPtr<Collection> collection;
  if (!peer.getCollection(collection.out())) return false;
  *id = collection->getID();
  return true;
}

bool getSorting(Peer& peer, GUID* field) {
  CRefPtr<Collection> collection;
  return peer.getCollection(collection.out()) && collection->getSorting(field);
}

// Entries with native run on the caller's thread; those with mainNative cover the selection, the
// panes, finding, sorting and the window. Lambdas stand where the Java signature differs from the
// method's: a null field in setSorting, for example, means free sorting, as a GUID reference could
// not express it. A new entry that touches the window belongs under mainNative.
constexpr JavaMethod kNatives[] = {
    {Class::finalizeNative, finalizeNative},
    {Class::getID, native<getID>()},
    {Class::isEqual, native([](Peer& peer, Peer* other) { return peer.equals(other); })},
    {Class::hashCode, native<&Peer::hashCode>()},
    {Class::getParent, native([](Peer&, jobject* parent) {
       // The parent is looked up from the application and the peer is ignored, so this does not
       // depend on the view still being there.
       return findObjectInMainThread<CRecordCollections>(&CPictaraApplication::getRecordCollections, parent);
     })},
    {Class::getPictaraSession, native<Shown<&Collection::getPictaraSession>::run>()},
    {Class::getServer, native<Shown<&Collection::getServer>::run>()},
    {Class::getMultiCatalogCollection, native([](Peer& peer, CCollectionPeer** collection) {
       // Java gets this same peer under its base type, not a new one for the view. A peer made for
       // a selection thus keeps standing for that selection.
       return SUCCEEDED(CRefPtr<CCollectionPeer>(&peer).handOut(collection));
     })},

    {Class::countCatalogs, native<Shown<&Collection::countCatalogs>::run>()},
    {Class::getCatalogIDs, native<Shown<&Collection::getCatalogIDs>::run>()},
    {Class::getCatalogNames, native<Shown<&Collection::getCatalogNames>::run>()},
    {Class::getCatalog, native<Shown<&Collection::getCatalog>::run>()},
    {Class::getCatalogCollection, native<getCatalogCollection>()},
    {Class::getCatalogCollectionByCatalogID, native<Shown<&Collection::getCatalogCollectionByCatalogID>::run>()},
    {Class::getRecords, native<getRecords>()},
    {Class::getRecordsByCatalogID, native<&Peer::getRecordsByCatalogID>()},
    {Class::addCatalogCollection, mainNative<&Peer::addCatalogCollection>()},
    {Class::addCatalogCollection1, mainNative<&Peer::addCatalogByPath>()},
    {Class::removeCatalogCollection, mainNative<&Peer::removeCatalogCollection>()},
    {Class::removeCatalogCollectionByCatalogID, mainNative<&Peer::removeCatalogCollectionByCatalogID>()},

    {Class::countRecords, native<&Peer::countRecords>()},
    {Class::getRecord, native<getRecord>()},
    {Class::getRecord1, native<getRecordByID>()},
    {Class::containsRecordByID, native<containsRecordByID>()},
    {Class::getRecordCatalogID, native<getRecordCatalogID>()},
    {Class::addRecord, native<Shown<&Collection::addRecord>::run>()},
    {Class::removeRecord, native<Shown<&Collection::removeRecord>::run>()},

    {Class::setSorting,
     mainNative([](Peer& peer, const GUID* field) { return field ? peer.setSorting(*field) : peer.setFreesorted(); })},
    {Class::getSorting, native<getSorting>()},
    {Class::setSortDirection, mainNative<&Peer::setSortDirection>()},
    {Class::getSortDirection, native<Shown<&Collection::getSortDirection>::run>()},
    {Class::find, mainNative<&Peer::find>()},
    {Class::findAll, mainNative<&Peer::findAll>()},
    {Class::findCategories, mainNative<&Peer::findCategories>()},
    {Class::findAllCategories, mainNative<&Peer::findAllCategories>()},
    {Class::setRecordLiveFilter1, mainNative<&Peer::changeLiveFilter>()},

    {Class::getSelectedRecords, mainNative<&Peer::getSelectedRecords>()},
    {Class::countSelectedRecords1, mainNative<&Peer::countSelectedRecords>()},
    {Class::getSelectedRecordsCatalogIDsN, mainNative<&Peer::getSelectedRecordsCatalogIDs>()},
    {Class::isRecordSelected, mainNative<&Peer::isRecordSelected>()},
    {Class::selectRecord, mainNative<&Peer::selectRecord>()},
    {Class::deselectRecord, mainNative<&Peer::deselectRecord>()},
    {Class::selectAll, mainNative<&Peer::selectAll>()},
    {Class::deselectAll, mainNative<&Peer::deselectAll>()},

    {Class::countCategoryCollections, mainNative<&Peer::countCategoryCollections>()},
    {Class::getCategoryCollectionNames, mainNative<&Peer::getCategoryCollectionNames>()},
    {Class::getCategoryCollection1, mainNative<&Peer::getCategoryCollection>()},
    {Class::getCategoryCollection2, mainNative<&Peer::getCategoryCollectionByName>()},
    {Class::getCurrentCategoryCollection, mainNative<&Peer::getCurrentCategoryCollection>()},
    {Class::showCategories, mainNative<&Peer::showCategories>()},

    {Class::getContextMenu, mainNative<&Peer::getContextMenu>()},
    {Class::getCurrentRecordViewSet1, mainNative<&Peer::getCurrentRecordViewSet>()},
    {Class::getParentRecordCollection1, mainNative<&Peer::getParentRecordCollection>()},
    {Class::getSubRecordCollection1, mainNative<&Peer::getSubRecordCollection>()},
    {Class::cloneRecordCollection, mainNative<&Peer::clone>()},
    {Class::exportRecordsToPath, mainNative<&Peer::exportRecords>()},
    {Class::importRecordsFromPath,
     mainNative([](Peer& peer, int32_t catalogID, const CXString& path, const CXString& permissions) {
       // Java passes the path before the permissions, importRecords takes them the other way
       // round. Both are strings, so the compiler would not notice a swap.
       return peer.importRecords(catalogID, permissions, path);
     })},
    {Class::saveN, mainNative<&Peer::save>()},
    {Class::closeN, mainNative<&Peer::close>()},
    // Record views draw the thumbnails that they have.
    {Class::useCustomShowThumbnailHandler, native([](bool) {})},
};

}  // namespace

// Both registrations are static objects, built during static initialization. The method tables are
// constexpr and so are complete by then, whatever order the source files are initialized in.
CJNIClassRegistration java::RecordCollections::registration = javaClass<java::RecordCollections, kWindowNatives>();
CJNIClassRegistration java::RecordCollection::registration = javaClass<java::RecordCollection, kNatives>();
