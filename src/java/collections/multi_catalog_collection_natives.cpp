#include "cataloging/assets/asset.h"
#include "java/assets/action_results.h"
#include "java/catalogs/find_flags.h"
#include "java/collections/collection_listeners.h"
#include "java/peers.h"
#include "java/peers/collection_peer.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/record/record.h"
#include "model/record/records.h"
#include "model/server/server.h"
#include "model/session/pictara_session.h"

namespace {

using Class = java::MultiCatalogCollection;
using Collection = CMultiCatalogCollection;
using Peer = CCollectionPeer;

// ---- Sorting. No field is the free order.

bool getSortField(Collection& collection, std::optional<GUID>* result) {
  GUID field;
  if (!collection.getSorting(&field)) return false;
  if (field != IAssetTagSuperCollection::kNoSortField) *result = field;
  return true;
}

bool isSortedByField(Collection& collection, bool* result) {
  SortMode mode{};
  if (!collection.getSortingType(&mode)) return false;
  *result = mode == SortMode::kByField;
  return true;
}

template <bool (Peer::*sort)(const GUID&)>
bool setSorting(Peer& peer, const GUID* field) {
  return field ? (peer.*sort)(*field) : peer.setFreesorted();
}

// ---- Finding

/// From a `Map` that has an `int[]` for the ID of a catalog, or null.
bool readCategories(JNIEnv* env, jobject map, Collection& collection, Collection::CategoriesByCatalog* categories) {
  std::vector<int32_t> catalogIDs;
  if (!map) return fail(Error::kBadArgument);
  const jmethodID get = env->GetMethodID(env->GetObjectClass(map), "get", "(Ljava/lang/Object;)Ljava/lang/Object;");
  jclass lists = nullptr;
  if (!get || !getJavaClass(JavaClass::kIntegers, &lists) || !collection.getCatalogIDs(&catalogIDs)) return false;
  for (const int32_t catalogID : catalogIDs) {
    jobject key = nullptr;
    if (!to_jInteger(env, catalogID, &key)) return false;
    const jobject list = env->CallObjectMethod(map, get, key);
    if (env->ExceptionCheck()) return false;
    if (list && !env->IsInstanceOf(list, lists)) return fail(Error::kBadArgument);
    if (!to_int32List(env, static_cast<jintArray>(list), &(*categories)[catalogID])) return false;
    env->DeleteLocalRef(key);
    env->DeleteLocalRef(list);
  }
  return true;
}

bool findMatchingRecords(Peer& peer, jobject map, uint32_t mode, const int32_t* flags, int32_t* count) {
  JNIEnv* env = nullptr;
  CRefPtr<Collection> collection;
  Collection::CategoriesByCatalog categories;
  return jniAttachCurrentThread(&env) && peer.getCollection(collection.out()) &&
         readCategories(env, map, *collection, &categories) &&
         callNativeInMainThread([&] { return peer.findMatchingRecords(categories, mode, flags, count); });
}

/// Answers what it was before.
bool changeLiveFilter(Collection& collection, const CXString& filter, std::optional<CXString>* previous) {
  CXString text;
  if (!collection.getRecordLiveFilter(&text) || !collection.setRecordLiveFilter(filter)) return false;
  if (!text.isEmpty()) *previous = text;
  return true;
}

// ---- Records

template <int32_t tRecordRec::*part>
bool getID(Peer& peer, int32_t index, int32_t* id) {
  tRecordRec record;
  if (!peer.getRecordAt(index, &record)) return false;
  *id = record.*part;
  return true;
}

bool getRecord(Peer& peer, int32_t index, CRecord** record) {
  CRefPtr<Collection> collection;
  tRecordRec found;
  return peer.getCollection(collection.out()) && peer.getRecordAt(index, &found) &&
         collection->getRecord(found.catalogID, found.recordID, record);
}

/// `ids` has the catalog's and the record's ID of each.
bool removeRecords(Collection& collection, jobject ids) {
  JNIEnv* env = nullptr;
  std::vector<Int32Pair> pairs;
  if (!jniAttachCurrentThread(&env) || !to_int32RecordList(env, static_cast<jintArray>(ids), &pairs)) return false;
  std::vector<tRecordRec> records;
  for (const Int32Pair& pair : pairs) records.push_back({pair.first, pair.second});
  return collection.removeRecords(records);
}

bool moveRecord(Peer& peer, CRecord* record, int32_t to) {
  CRefPtr<Collection> collection;
  int32_t from = -1;
  return peer.getCollection(collection.out()) && collection->indexOf(record, &from) &&
         (from >= 0 || fail(Error::kRecordNotFound)) && peer.moveRecord(from, to);
}

bool getFieldValues(Peer& peer, jobject fields, IPack** values) {
  const auto array = static_cast<jobjectArray>(fields);
  JNIEnv* env = nullptr;
  if (!array || !jniAttachCurrentThread(&env)) return fail(Error::kBadArgument);
  std::vector<GUID> ids(env->GetArrayLength(array));
  for (jsize i = 0; i < static_cast<jsize>(ids.size()); ++i) {
    const jobject id = env->GetObjectArrayElement(array, i);
    if (!to_GUID(env, id, &ids[i])) return false;
    env->DeleteLocalRef(id);
  }
  return peer.getRecordFieldValues(ids, values);
}

/// An action goes on when an asset fails, and yet the call must tell.
bool doAction(Peer& peer, const CXString& action, jni::Optional<CAsset> target, CAssetEnumeration** assets) {
  CRefPtr<Collection> collection;
  return peer.getCollection(collection.out()) &&
         runAssetAction(*collection, assets, [&](IAssetAccessCollection2* results) {
           return peer.doAction(action, target.object, results) && !hasCollectedErrors();
         });
}

// ---- Listeners

template <class Listener, auto set>
bool listen(jni::This& object) {
  PeerRef<Peer> peer;
  if (!jni::Value<Peer*>::read(object.env(), object.object(), &peer)) return false;
  const auto listener = JavaListener::create(object.object());
  return listener && (peer.get()->*set)(makeObject<Listener>(listener).get());
}

template <auto set>
bool stopListening(Peer& peer) {
  return (peer.*set)(nullptr);
}

constexpr JavaMethod kNatives[] = {
    {Class::finalizeNative, finalizeNative},
    {Class::getPictaraSession, native<&Collection::getPictaraSession>()},
    {Class::getParent, native<getJavaParent<Collection, CServer, CPictaraSession>>()},
    {Class::getServer, native<&Collection::getServer>()},
    {Class::getID, native<&Collection::getID>()},
    {Class::isEqual, native<&Peer::equals>()},
    {Class::hashCode, native<&Peer::hashCode>()},
    {Class::close, mainNative<&Peer::close>()},
    {Class::saveN, mainNative<&Peer::save>()},
    {Class::cloneMultiCatalogCollection,
     mainNative([](Collection& collection, Collection** copy) { return collection.clone(copy); })},

    {Class::countCatalogs, native<&Collection::countCatalogs>()},
    {Class::getCatalogIDs, native<&Collection::getCatalogIDs>()},
    {Class::getCatalogNames, native<&Collection::getCatalogNames>()},
    {Class::getCatalog, native<&Collection::getCatalog>()},
    {Class::getCatalogCollection, native<&Collection::getCatalogCollection>()},
    {Class::getCatalogCollectionByCatalogID, native<&Collection::getCatalogCollectionByCatalogID>()},
    {Class::getRecords, native<&Peer::getRecordsOfCatalogAt>()},
    {Class::getRecordsByCatalogID, native<&Peer::getRecordsByCatalogID>()},
    {Class::addCatalogCollection, mainNative<&Peer::addCatalogCollection>()},
    {Class::removeCatalogCollection, mainNative<&Peer::removeCatalogCollection>()},
    {Class::removeCatalogCollectionByCatalogID, mainNative<&Peer::removeCatalogCollectionByCatalogID>()},

    {Class::countRecords, native<&Peer::countRecords>()},
    {Class::getRecordsTotalCount1, native<&Collection::countTotalRecords>()},
    {Class::getRecord, native<getRecord>()},
    {Class::getRecord1, native([](Collection& collection, int32_t catalogID, int32_t recordID, CRecord** record) {
       return collection.getRecord(catalogID, recordID, record);
     })},
    {Class::getRecordID, native<getID<&tRecordRec::recordID>>()},
    {Class::getRecordCatalogID, native<getID<&tRecordRec::catalogID>>()},
    {Class::containsRecordByID, native<&Collection::containsRecordByID>()},
    {Class::indexOf, native<&Peer::indexOf>()},
    {Class::getRecordFieldValues1, native<getFieldValues>()},
    {Class::addRecord, native<&Collection::addRecord>()},
    {Class::removeRecord, native<&Collection::removeRecord>()},
    {Class::removeRecords1, native<removeRecords>()},
    {Class::removeAllRecords, native<&Collection::removeAllRecords>()},
    {Class::moveRecord1, mainNative<&Peer::moveRecord>()},
    {Class::moveRecord2, mainNative<moveRecord>()},
    {Class::doActionNative, mainNative<doAction>()},

    {Class::setSorting, mainNative<setSorting<&Peer::setSorting>>()},
    {Class::getSorting, native<getSortField>()},
    {Class::isSortedByField1, native<isSortedByField>()},
    {Class::setPreferredSorting, mainNative<setSorting<&Peer::setPreferredSorting>>()},
    {Class::setSortDirection, mainNative<&Peer::setSortDirection>()},
    {Class::getSortDirection, native<&Collection::getSortDirection>()},
    {Class::setPreferredSortDirection, mainNative<&Peer::setPreferredSortDirection>()},

    {Class::find, mainNative<&Peer::find>()},
    {Class::findAll, mainNative<&Peer::findAll>()},
    {Class::findMatchingRecords, native([](Peer& peer, jobject categories, uint32_t mode, int32_t* count) {
       return findMatchingRecords(peer, categories, mode, nullptr, count);
     })},
    {Class::findMatchingRecords2,
     native([](Peer& peer, jobject categories, uint32_t mode, int32_t option, int32_t* count) {
       const int32_t flags = findFlagsOf(option);
       return findMatchingRecords(peer, categories, mode, &flags, count);
     })},
    {Class::findCategories, mainNative<&Peer::findCategories>()},
    {Class::findAllCategories, mainNative<&Peer::findAllCategories>()},
    {Class::setRecordLiveFilter1, native<changeLiveFilter>()},
    {Class::applyRecordFilter1,
     native([](Peer&, jobject, jobject, jobject) -> bool { return fail(Error::kNotInitialized); })},

    {Class::exportRecordsToPath, native<&Peer::exportRecords>()},
    {Class::exportCategoriesToPath,
     native([](Peer& peer, const CXString& path, bool eightBit) { return peer.exportCategories(path, !eightBit); })},
    {Class::importRecordsFromPath,
     native([](Peer& peer, int32_t catalogID, const CXString& path, const CXString& permissions) {
       return peer.importRecords(catalogID, permissions, path);
     })},
    {Class::importCategoriesFromPath, native<&Peer::importCategories>()},

    {Class::registerCollectionListener, native<listen<JCollectionListener, &Peer::setRecordListener>>()},
    {Class::unregisterCollectionListener, native<stopListening<&Peer::setRecordListener>>()},
    {Class::registerCatalogListener, native<listen<JCatalogListener, &Peer::setCatalogListener>>()},
    {Class::unregisterCatalogListener, native<stopListening<&Peer::setCatalogListener>>()},
};

}  // namespace

CJNIClassRegistration java::MultiCatalogCollection::registration = javaClass<java::MultiCatalogCollection, kNatives>();
