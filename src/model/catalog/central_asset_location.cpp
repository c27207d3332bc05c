/*
 * Registers a catalog with the store that holds its central location and, when every asset belongs
 * there, copies the assets over. A CentralAssetLocation is read from a pack of properties;
 * updateCentralAssetLocationMode() loads its reference, resolves it to a folder and talks to the
 * registry of that folder. For the highest usage it goes on to
 * transferAllAssetsToCentralLocation(), which handles record after record and does not stop at one
 * that fails. The source fields are added to the catalog before the records are read, so that the
 * records have them.
 */
#include "model/catalog/central_asset_location.h"

#include "base/com/registry.h"
#include "base/error/error.h"
#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "base/util/scope_guard.h"
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/copied_sources.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/central_location.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/database/database_properties.h"
#include "interfaces/network/user_info.h"
#include "interfaces/users/permission_names.h"
#include "interfaces/values/progress.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/catalogs/environment.h"
#include "operations/selection/asset_copy.h"
#include "operations/selection/own_asset.h"
#include "services/permissions/permission_helper.h"

namespace {

constexpr uint32_t kTransferTitle = 521;
// What the stores may do to reach an asset.
constexpr uint32_t kMayAskUser = 1;
// These two are bits of one value: 3 allows both, 0 neither.
constexpr uint32_t kMayFetchFromServer = 2;

// Goes level by level, so the first entry is the first readable reference of the lowest level,
// which updateCentralAssetLocationMode() takes as the location. References that cannot be read are
// left out.
std::vector<CInterfacePtr<IAssetRef>> referencesOf(IAsset* asset) {
  std::vector<CInterfacePtr<IAssetRef>> references;
  int32_t levels = 0;
  asset->GetLevelCount(&levels);
  for (int32_t level = 0; level < levels; ++level) {
    int32_t count = 0;
    asset->GetRefCount(level, &count);
    for (int32_t index = 0; index < count; ++index) {
      CInterfacePtr<IAssetRef> reference;
      if (SUCCEEDED(asset->GetRef(level, index, reference.out()))) references.push_back(reference);
    }
  }
  return references;
}

// Both must belong to the same store before the container is asked, and any failed call counts as
// lying outside.
bool liesIn(IAssetRef* location, IAssetRef* part) {
  const auto container = queryInterface<IAssetRef3>(location);
  CLSID ownStore;
  CLSID partStore;
  bool inside = false;
  return container && SUCCEEDED(location->GetStoreClassID(&ownStore)) && SUCCEEDED(part->GetStoreClassID(&partStore)) &&
         ownStore == partStore && SUCCEEDED(container->containsAssetRef(part, &inside)) && inside;
}

bool transferRecordAssetToCentralLocation(CAppEnv* env, const CentralAssetLocation::Target& target,
                                          CCataloger& cataloger, IAssetTag* record, CarriedFiles& carried) {
  CInterfacePtr<IAsset> asset;
  if (FAILED(record->createAsset(env->assetStoreMgr, asset.out()))) return false;
  // One reference inside the location is enough. Returning here keeps a repeated run from copying
  // assets that are already in place.
  if (std::ranges::any_of(referencesOf(asset), std::bind_front(liesIn, target.location))) return true;

  const SelectedRecord own{.session = sessionOf(env),
                           .env = env,
                           .catalog = catalogOf(record),
                           .tag = record,
                           .values = queryInterface<IAssetInformation>(record)};
  const AssetPtr source = openOwnAsset(own, (target.flags & kMayFetchFromServer) ? run_flag::kTransfer : 0,
                                       (target.flags & kMayAskUser) != 0);
  AssetCopy copy(&carried);
  copy.keepNamesOf({env, own.catalog});
  // The state is read before the copying starts, so it describes the original as it was then and
  // not a change made meanwhile.
  CXString state;
  if (!source || !cataloger.GetAssetModID(source, &state) || !copy.create(env, target.folder, source) ||
      !copy.copyData()) {
    return false;
  }
  for (const AssetPtr& file : relatedFilesOf(env, source)) copy.addCompanion(file);
  if (!cataloger.UpdateAssetRef(record, copy.asset(), (target.flags & kMayAskUser) != 0, {source, state})) {
    return false;
  }
  // Comes last, so that keep() is never reached for a copy to which the record could not be
  // pointed.
  copy.keep();
  return true;
}

// A catalog without user information passes, with the server name left as it was.
bool getNames(ICatalog* catalog, CXString* catalogName, CXString* serverName) {
  CInterfacePtr<IUserInfo> user;
  return SUCCEEDED(catalog->getCatalogName(catalogName)) && SUCCEEDED(catalog->getUserInfo(user.out())) &&
         (!user || SUCCEEDED(user->getServerName(serverName)));
}

}  // namespace

void CentralAssetLocation::prepareCatalog(CPictaraSession* session, ICatalog* catalog) {
  const ErrorSilencer theNextRunTriesAgain;
  CAppEnv* env = nullptr;
  if (session && session->getDefaultAppEnvByICatalog(catalog, &env)) cataloging::createSourceFields(env, catalog);
}

// Entries that are absent leave the usage at 0 and the reference empty, which the class treats as
// having no location.
CentralAssetLocation::CentralAssetLocation(IPack* properties) {
  const ErrorSilencer silence;
  packs::readIfPresent(properties, settings_key::kAssetLocationMode, &usage_);
  packs::readIfPresent(properties, settings_key::kAssetLocation, &reference_);
}

bool CentralAssetLocation::transferAllAssetsToCentralLocation(CAppEnv* env, ICatalog* catalog, const Target& target) {
  cataloging::createSourceFields(env, catalog);  // The records that are read from now on have them.
  CInterfacePtr<IAssetTagCollection> records;
  if (!duCreateAssetTagCollection(catalog, records.out())) return false;
  // Closes the collection on every return below, also the early ones.
  const ScopeGuard closeRecords([&] { records->close(); });
  int32_t count = 0;
  if (FAILED(records->countRecords(&count))) return false;
  if (count == 0) return true;

  CInterfacePtr<IUnsortedIDList> list;
  CInterfacePtr<ICategories> categories;
  if (FAILED(records->getRecordIDs(0, count, list.out())) || FAILED(catalog->newCategories(categories.out()))) {
    return false;
  }
  const ScopeGuard closeCategories([&] { categories->close(); });
  const auto ids = id_lists::read(list);
  const auto progress = createInstance<IProgress>(CLSID_ProgressDialog);
  const CXString title = moduleString(kTransferTitle);
  if (!ids || !progress || FAILED(progress->init(&title, false, true))) return false;
  progress->setMaximum(count);

  CCataloger cataloger(env, catalog, categories);
  CarriedFiles carried;
  bool complete = true;
  for (const int32_t id : *ids) {
    CInterfacePtr<IAssetTag> record;
    const bool found = duGetNewAssetTag(catalog, records, record.out(), id);
    if (CXString name; found && duGetRecordName(record, &name)) progress->setText(name);
    // The right side of &= runs even when complete is already false, so a failed record does not
    // stop the rest. The && keeps a record that was not found from being transferred.
    complete &= found && transferRecordAssetToCentralLocation(env, target, cataloger, record, carried);
    progress->addValue(1);
  }
  return complete;
}

bool CentralAssetLocation::updateCentralAssetLocationMode(CPictaraSession* session, ICatalog* catalog,
                                                          Change change) const {
  if (reference_.empty()) return true;
  if (change == Change::kRegister) prepareCatalog(session, catalog);
  CAppEnv* env = nullptr;
  CXString catalogName;
  CXString serverName;
  CInterfacePtr<IAsset> asset;
  if (!session || !session->getDefaultAppEnvByICatalog(catalog, &env) ||
      !getNames(catalog, &catalogName, &serverName) || FAILED(env->assetStoreMgr->NewAsset(asset.out())) ||
      FAILED(asset->LoadFromStream(newMemoryStream(reference_)))) {
    return false;
  }

  // Without a user interface nobody could answer, so the stores are told not to ask.
  const uint32_t asking = updGetProductHasUI() ? kMayAskUser : 0;
  const auto references = referencesOf(asset);
  CInterfacePtr<IAssetAccess> folder;
  if (references.empty() || FAILED(references.front()->Resolve(asking, nullptr, folder.out()))) return false;
  const auto registry = folder.as<IAssetAccess3>();
  if (!registry) return false;
  if (change == Change::kUnregister) return SUCCEEDED(registry->unregisterCatalog(catalogName, serverName));
  // Registration comes before copying, so a folder that refuses the catalog receives no files.
  if (FAILED(registry->registerCatalog(catalogName, serverName, usage_ == kForAllAssets))) return false;

  if (usage_ == kForAllAssets) {
    const bool mayFetch = CPermissionHelper::hasPermission(session, catalog, permission::kTransferAssets);
    const uint32_t flags = asking | (mayFetch ? kMayFetchFromServer : 0);
    // The result is dropped: the catalog is registered by now, and assets that could not be copied
    // do not undo that.
    transferAllAssetsToCentralLocation(env, catalog, {references.front(), folder, flags});
  }
  return true;
}
