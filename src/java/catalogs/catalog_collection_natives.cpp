/*
 * Gives Java the whole interface of a catalog collection: records, categories, searching, sorting,
 * import and cataloging. Most natives go directly to a member function, with casts or lambdas
 * where names are overloaded or arguments need converting. Cataloging is more involved, because it
 * reports back to Java. A run started here carries a listener that `tellAssetEnd` calls for its
 * assets, whereas a registered `JCatalogingProgress` stays with the collection until it is
 * replaced or removed. Both end in the same Java event methods.
 */
#include "model/catalog/catalog_collection.h"

#include "base/error/error_state.h"
#include "base/java/java_listener.h"
#include "cataloging/assets/asset.h"
#include "cataloging/run/processing_method.h"
#include "interfaces/notify/cataloging_progress.h"
#include "java/catalogs/find_flags.h"
#include "java/peers.h"
#include "model/catalog/catalog.h"
#include "model/categories/categories.h"
#include "model/categories/category.h"
#include "model/record/record.h"
#include "model/record/records.h"
#include "model/server/server.h"
#include "model/session/pictara_session.h"
#include "services/values/asset_collections.h"

namespace {

using Class = java::CatalogCollection;
using Collection = CCatalogCollection;

// ---- Cataloging

/// Tells Java while the native waits. What the listeners throw does not concern the run.
void tellAssetEnd(assetProcessingMethod method, const CXString& name, int32_t recordID, const CXString& message,
                  void* listener) {
  // `listener` is the pointer that `catalogAsset` and `catalogAssets` pass along with this
  // function, so the cast holds only as long as both hand over a `JavaListener`.
  const jobject object = static_cast<JavaListener*>(listener)->object();
  const ErrorSilencer silence;
  switch (method) {
    case kAssetAdded:
      callListener<Class>(object, Class::fireCatalogingEventAssetAdded, name, recordID);
      break;
    case kAssetUpdated:
      callListener<Class>(object, Class::fireCatalogingEventAssetUpdated, name, recordID);
      break;
    case kAssetIgnored:
      callListener<Class>(object, Class::fireCatalogingEventAssetIgnored, name);
      break;
    case kAssetFailed:
      callListener<Class>(object, Class::fireCatalogingEventAssetFailed, name, message);
      break;
    // Counting has no event in Java. The case is listed so that the switch names it as
    // deliberately silent.
    case kAssetCounted:
      break;
  }
}

// The cataloging natives take `jni::This` because they need the Java object for its listener as
// well as its peer, so the peer has to be read by hand. The result is empty if that fails, and
// callers must test it before `get()`.
PeerRef<Collection> collectionOf(const jni::This& object) {
  PeerRef<Collection> collection;
  jni::Value<Collection*>::read(object.env(), object.object(), &collection);
  return collection;
}

bool catalogAsset(jni::This& object, CAsset* asset, const CXString& setName, const CXString& templateName,
                  uint32_t flags) {
  const auto collection = collectionOf(object);
  // No listener is made without a collection, so the single test of `listener` below covers both.
  // The local keeps the listener alive while the run uses its raw pointer.
  const auto listener = collection ? JavaListener::create(object.object()) : nullptr;
  return listener && collection.get()->catalogAsset(asset, setName, templateName, flags, tellAssetEnd, listener.get());
}

// Fails for a null array and at the first element that has no peer or no access. Assets added
// before that stay in `list`, so a caller must not use the list after a failure.
bool addAssets(JNIEnv* env, jobjectArray assets, CAssetCollection& list) {
  if (!assets) return fail(Error::kBadArgument);
  const jsize count = env->GetArrayLength(assets);
  for (jsize i = 0; i < count; ++i) {
    PeerRef<CAsset> asset;
    const jobject element = env->GetObjectArrayElement(assets, i);
    if (!jni::Value<CAsset*>::read(env, element, &asset)) return false;
    // Local references otherwise last until the native returns, and a long array would pile up one
    // for each element. The peer was read before this, so the element is no longer needed.
    env->DeleteLocalRef(element);
    const auto access = asset.get()->access();
    if (!access) return false;
    list.addAsset(access);
  }
  return true;
}

// The list is complete before the run starts: if one element cannot be read, `&&` stops there and
// nothing is cataloged.
bool catalogAssets(jni::This& object, jobject assets, const CXString& setName, const CXString& templateName,
                   uint32_t flags) {
  const auto collection = collectionOf(object);
  const auto listener = collection ? JavaListener::create(object.object()) : nullptr;
  const auto list = makeObject<CAssetCollection>();
  return listener && addAssets(object.env(), static_cast<jobjectArray>(assets), *list) &&
         collection.get()->catalogAssets(list.get(), setName, templateName, flags, tellAssetEnd, listener.get());
}

/// Tells Java of every run that catalogs into the collection.
class JCatalogingProgress final : public JavaReporter<java::CatalogCollection, ICatalogingProgress> {
 public:
  using JavaReporter::JavaReporter;

  // Each report answers S_OK whatever becomes of the posted event, so Java's listeners cannot make
  // the run fail. The ID goes along only for added and updated assets, since ignored and failed
  // ones have no record to name.
  HRESULT assetAdded(const CXString& name, int32_t recordID) override {
    post(Class::fireCatalogingEventAssetAdded, name, recordID);
    return S_OK;
  }
  HRESULT assetUpdated(const CXString& name, int32_t recordID) override {
    post(Class::fireCatalogingEventAssetUpdated, name, recordID);
    return S_OK;
  }
  HRESULT assetIgnored(const CXString& name) override {
    post(Class::fireCatalogingEventAssetIgnored, name);
    return S_OK;
  }
  HRESULT assetFailed(const CXString& name, const CXString& message) override {
    post(Class::fireCatalogingEventAssetFailed, name, message);
    return S_OK;
  }
};

// Makes a new reporter on each call. The reference made here ends with the statement, so the
// reporter lives on through the one that the collection holds. `unregisterForCatalogingProgress`
// passes null to the same setter.
bool listenToCataloging(jni::This& object) {
  const auto collection = collectionOf(object);
  const auto listener = collection ? JavaListener::create(object.object()) : nullptr;
  return listener && collection.get()->setCatalogingProgress(makeObject<JCatalogingProgress>(listener).get());
}

// ---- Finding

bool findMatchingRecords(Collection& collection, const std::vector<int32_t>* categoryIDs, tQueryCombine mode,
                         const int32_t* flags, int32_t* count) {
  // Null IDs mean that there is nothing to search for: the call succeeds and `count` stays as the
  // caller set it. An empty array is not null and does go to the search.
  if (!categoryIDs) return true;
  // The collection takes the IDs as a handle of raw bytes, so the vector is copied into one.
  // `list` owns that copy and frees it on return, after the search has finished.
  const auto list = OwnedHandle::copyOf(bytesOf(*categoryIDs));
  return list && collection.findMatchingRecords(list, mode, flags, count);
}

/// Any other number than those of a mode is the first.
tFindBarMode findBarModeOf(int32_t number) {
  // The check comes before the cast, so a number from Java can't become an enum value without a
  // meaning: 3 stays 3, while 4 and -1 become 0.
  return static_cast<tFindBarMode>(number >= 1 && number <= 3 ? number : 0);
}

bool getSortField(Collection& collection, std::optional<GUID>* result) {
  GUID field;
  // The flag is inverted: true means that the sorting is not by a field. Then `result` stays
  // empty, although the call succeeded, and `field` must not be used.
  bool notByField = true;
  if (!collection.getSortingByID(&field, &notByField)) return false;
  if (!notByField) *result = field;
  return true;
}

/// One of several operations with the same name.
template <class... Arguments>
using Operation = bool (Collection::*)(Arguments...);

// `Operation<...>` names the argument types of an overloaded member, since its bare address would
// be ambiguous. `removeRecord`, for example, is bound once with `int32_t` and once with `const
// CXString&`. An overload added in C++ needs its own entry and its own Java name here.
constexpr JavaMethod kNatives[] = {
    {Class::finalizeNative, finalizeNative},
    {Class::getPictaraSession, native<&Collection::getPictaraSession>()},
    {Class::getParent, native<getJavaParent<Collection, CServer, CPictaraSession>>()},
    {Class::getCatalog1, native<&Collection::getCatalog>()},
    {Class::getID, native<&Collection::getID>()},
    {Class::isEqual, native<&Collection::equals>()},
    {Class::hashCode, native<&Collection::hashCode>()},
    {Class::close, native<&Collection::close>()},

    {Class::getRecords, native<&Collection::getRecords>()},
    {Class::containsRecordByID, native<&Collection::containsRecordByID>()},
    {Class::addRecord, native<&Collection::addRecord>()},
    {Class::addRecordByID, native<&Collection::addRecordByID>()},
    {Class::addRecordsByID, native<&Collection::addRecordsByID>()},
    {Class::removeRecord, native<Operation<int32_t>(&Collection::removeRecord)>()},
    {Class::removeRecord1, native<Operation<const CXString&>(&Collection::removeRecord)>()},
    {Class::removeRecordByID, native<&Collection::removeRecordByID>()},
    {Class::removeAllRecords, native<&Collection::removeAllRecords>()},
    {Class::moveRecord, native<Operation<int32_t, int32_t>(&Collection::moveRecord)>()},
    {Class::moveRecord1, native<Operation<const CXString&, int32_t>(&Collection::moveRecord)>()},
    {Class::moveRecordByID, native<&Collection::moveRecordByID>()},

    {Class::find, native<&Collection::find>()},
    {Class::findAll, native<&Collection::findAll>()},
    {Class::findAsset, native<&Collection::findAsset>()},
    {Class::findMatchingRecords,
     native([](Collection& collection, const std::vector<int32_t>* categoryIDs, tQueryCombine mode, int32_t* count) {
       // Null flags mark the search without options, which differs from passing flags of value 0.
       return findMatchingRecords(collection, categoryIDs, mode, nullptr, count);
     })},
    {Class::findMatchingRecords1, native([](Collection& collection, const std::vector<int32_t>* categoryIDs,
                                            tQueryCombine mode, int32_t option, int32_t* count) {
       // Java's option is translated to flags first, and kept in a local because the search takes
       // them by address.
       const int32_t flags = findFlagsOf(option);
       return findMatchingRecords(collection, categoryIDs, mode, &flags, count);
     })},

    {Class::getCategories, native<&Collection::getCategories>()},
    {Class::getCategoryTree, native<&Collection::getCategoryTree>()},
    {Class::getCatalogRootCategory, native<&Collection::getCatalogRootCategory>()},
    {Class::findAllCategories, native<&Collection::findAllCategories>()},
    {Class::findCategories, native([](Collection& collection, const CXString& text, int32_t mode, int32_t* count) {
       return collection.findCategories(text, findBarModeOf(mode), count);
     })},
    {Class::findCategoryIDs1, native([](Collection& collection, const CXString& text, int32_t option, Handle* ids) {
       return collection.findCategoryIDs(text, findFlagsOf(option), ids);
     })},
    {Class::removeCategory, native<Operation<int32_t>(&Collection::removeCategory)>()},
    {Class::removeCategory1, native<Operation<const CXString&>(&Collection::removeCategory)>()},
    {Class::removeCategoryByID, native<&Collection::removeCategoryByID>()},

    {Class::getSortDirection, native<&Collection::getSortDirection>()},
    {Class::setSortDirection, native<&Collection::setSortDirection>()},
    {Class::getSorting, native<&Collection::getSorting>()},
    {Class::getSortingByID, native<getSortField>()},
    {Class::setSorting, native<Operation<const CXString&>(&Collection::setSorting)>()},
    {Class::setSorting1, native<Operation<int32_t>(&Collection::setSorting)>()},
    {Class::setSortingByID, native<Operation<int32_t>(&Collection::setSortingByID)>()},
    {Class::setSortingByID1, native<Operation<const GUID&>(&Collection::setSortingByID)>()},

    {Class::newCatalogCollection, native<&Collection::newCatalogCollection>()},
    {Class::newCatalogCollectionAllRecords, native<&Collection::newCatalogCollectionAllRecords>()},
    {Class::cloneCatalogCollection, native<&Collection::cloneCatalogCollection>()},

    {Class::catalogAsset1, native<catalogAsset>()},
    {Class::catalogAssets1, native<catalogAssets>()},
    {Class::registerForCatalogingProgress, native<listenToCataloging>()},
    {Class::unregisterForCatalogingProgress,
     native([](Collection& collection) { return collection.setCatalogingProgress(nullptr); })},
    {Class::importCategories,
     native([](Collection& collection, const CXString& path) { return collection.importCategories({}, path); })},
    {Class::importRecords, native([](Collection& collection, const CXString& path, const CXString& permissions) {
       // The order changes here: Java passes the path before the permissions, but `importRecords`
       // wants the permissions first. Both are strings, so swapping them by mistake would still
       // compile.
       return collection.importRecords({}, permissions, path);
     })},
    {Class::save1, native<&Collection::save>()},
};

}  // namespace

CJNIClassRegistration java::CatalogCollection::registration = javaClass<java::CatalogCollection, kNatives>();
