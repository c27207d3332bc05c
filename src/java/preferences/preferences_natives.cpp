#include "base/values/value_objects.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/options/options_mgr.h"
#include "java/peers.h"
#include "java/preferences/preferences_listener.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/session/pictara_session.h"
#include "services/pack/orvid_package.h"
#include "services/preferences/preferences.h"
#include "services/sets/asset_handling_sets.h"
#include "services/sets/collection_sets.h"
#include "services/sets/named_sets.h"
#include "services/sets/view_sets.h"

namespace {

using Session = CPictaraSession;
using Name = const CXString&;

// ---- Options, by their path

/// Null for a path without options.
bool load(Session* session, Name path, IPack** options) {
  const ErrorSilencer silence;
  session->getOptionsPack(path, options);
  return true;
}

bool save(Session* session, const jni::PackBytes& options, Name path) {
  return session->saveOptionsPack(path, options.pack);
}

bool keepForLocalUser(Session* session) {
  const auto server = queryInterface<IOptionsMgrClient>(session->peekIOptionsMgr());
  CInterfacePtr<IPack> options;
  if (!server) return fail(Error::kNotInitialized);
  return session->getOptionsPack(u"/", options.out()) && SUCCEEDED(server->importOptionsPack(options));
}

// ---- Named sets

/// The list itself does not tell when it has no such set.
bool deleteSet(CPrefsSetList& sets, Name name) {
  CInterfacePtr<IPack> present;
  return sets.deleteSet(name) || (sets.findSetPack(name, present.out()) && false);
}

template <class Sets, bool (CPreferences::*getSets)(Sets**) const>
struct SetsOf {
  static CRefPtr<Sets> get(Session* session) {
    CRefPtr<CPreferences> preferences;
    CRefPtr<Sets> sets;
    if (session->getPreferences(preferences.out())) (preferences.get()->*getSets)(sets.out());
    return sets;
  }

  static bool create(Session* session, Name name, bool shared, COrvidPackage* package) {
    const auto sets = get(session);
    CInterfacePtr<IPack> pack;
    return sets && package->getData(pack.out()) && sets->createSet(name, shared, pack);
  }
  static bool rename(Session* session, Name name, Name newName) {
    const auto sets = get(session);
    return sets && sets->renameSet(name, newName);
  }
  static bool remove(Session* session, Name name) {
    const auto sets = get(session);
    return sets && deleteSet(*sets.get(), name);
  }
};
using HandlingSets = SetsOf<CAssetHandlingSets, &CPreferences::getAssetHandlingSets>;
using RecordViewSets = SetsOf<CRecordViewSets, &CPreferences::getRecordViewSets>;
using CategoryViewSets = SetsOf<CCategoryViewSets, &CPreferences::getCategoryViewSets>;

CRefPtr<CNamedSets> namedSets(Session* session, FourCC kind) {
  CRefPtr<CPreferences> preferences;
  CRefPtr<CNamedSets> sets;
  if (session->getPreferences(preferences.out())) preferences->getNamedSets(kind, sets.out());
  return sets;
}

bool createNamedSet(Session* session, FourCC kind, Name name, bool shared, IPack* pack, IPack** created) {
  const auto sets = namedSets(session, kind);
  return sets && sets->createSet(name, shared, pack) && sets->findSetPack(name, created);
}

bool createCollectionSet(Session* session, Name name, bool shared, bool automatic, CMultiCatalogCollection* collection,
                         IPack** created) {
  CInterfacePtr<IAssetTagSuperCollection> records;
  CRefPtr<CCollectionSets> sets;
  CRefPtr<CCollectionSet> set;
  return collection->getAssetTagSuperCollection(records.out()) &&
         CCollectionSets::createCollectionSets(session, false, sets.out()) &&
         sets->newSetFromSuperCollection(records, {.name = name, .automatic = automatic, .shared = shared}) &&
         sets->getSet(name, set.out()) && set->getIPack(created);
}

using Class = java::PreferencesImpl;
constexpr JavaMethod kNatives[] = {
    {Class::loadPreferences, native<load>()},
    {Class::savePreferences, native<save>()},
    {Class::writePreferencesForLocalUser1, native<keepForLocalUser>()},
    {Class::createNotifyPrefs, native<newPreferencesListener>()},

    {Class::createAssetHandlingSet, native<HandlingSets::create>()},
    {Class::renameAssetHandlingSet, native<HandlingSets::rename>()},
    {Class::deleteAssetHandlingSet, native<HandlingSets::remove>()},
    {Class::createRecordViewSet, native<RecordViewSets::create>()},
    {Class::renameRecordViewSet, native<RecordViewSets::rename>()},
    {Class::deleteRecordViewSet, native<RecordViewSets::remove>()},
    {Class::createCategoryViewSet, native<CategoryViewSets::create>()},
    {Class::renameCategoryViewSet, native<CategoryViewSets::rename>()},
    {Class::deleteCategoryViewSet, native<CategoryViewSets::remove>()},

    {Class::createNamedSet, native<createNamedSet>()},
    {Class::renameNamedSet, native([](Session* session, FourCC kind, Name name, Name newName) {
       const auto sets = namedSets(session, kind);
       return sets && sets->renameSet(name, newName);
     })},
    {Class::deleteNamedSet, native([](Session* session, FourCC kind, Name name) {
       const auto sets = namedSets(session, kind);
       return sets && deleteSet(*sets.get(), name);
     })},
    {Class::createCollectionSet1, native<createCollectionSet>()},
};

}  // namespace

CJNIClassRegistration java::PreferencesImpl::registration = javaClass<java::PreferencesImpl, kNatives>();
