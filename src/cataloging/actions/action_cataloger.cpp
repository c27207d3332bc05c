/*
 * Catalogs a set of assets into an open catalog that a parameter pack names. EditParameters lets
 * the user choose the catalog and settings and stores them in the pack; RunAction reads the pack,
 * finds the catalog again and catalogs the assets one by one. A callback collects the record
 * numbers of each asset, from which the action links variants to their sources and extends its
 * list of new records. That list is not cleared between runs.
 */
#include "cataloging/actions/action_cataloger.h"

#include "base/error/error_state.h"
#include "base/values/pack_access.h"
#include "cataloging/assets/asset.h"
#include "cataloging/assets/asset_error.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/processing_method.h"
#include "interfaces/fields/built_in_fields.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/catalog/choose_catalog_dialog.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/session/pictara_session.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/saving/related_records.h"
#include "services/classes_error.h"
#include "ui/dialogs/modal_dialog.h"

namespace {

// These keys are the stored form of an action, so changing one would make the parameters of
// existing actions unfindable.
constexpr FourCC kCatalogKey = "CatN"_fcc;
constexpr FourCC kReferenceKey = "CRef"_fcc;  ///< Tells catalogs of one name apart. Older actions lack it.
constexpr FourCC kHandlingSetKey = "AHSt"_fcc;
constexpr FourCC kTemplateKey = "PmTp"_fcc;

// A key that is missing leaves its field empty and is no failure, which is how packs without a
// reference stay usable.
struct Parameters {
  CXString catalog;
  std::vector<uint8_t> reference;
  CXString handlingSet;
  CXString permissionTemplate;

  bool read(IPack* pack) {
    return packs::readIfPresent(pack, kCatalogKey, &catalog) && packs::readIfPresent(pack, kReferenceKey, &reference) &&
           packs::readIfPresent(pack, kHandlingSetKey, &handlingSet) &&
           packs::readIfPresent(pack, kTemplateKey, &permissionTemplate);
  }
};

/// Reports why there is none. An older action may mean any of several catalogs that have the name now.
std::optional<int32_t> findCatalog(IAssetTagSuperCollection* catalogs, const Parameters& chosen) {
  // Optional because 0 is a valid index.
  std::optional<int32_t> found;
  int32_t count = 0;
  if (FAILED(catalogs->countCatalogs(&count))) return std::nullopt;
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<ICatalog> catalog;
    CXString name;
    if (FAILED(catalogs->getIndCatalog(index, catalog.out(), nullptr, nullptr, nullptr)) ||
        FAILED(catalog->getCatalogName(&name))) {
      return std::nullopt;
    }
    // A reference decides alone, so a renamed catalog is still found, and one that is closed is
    // not replaced by a namesake.
    if (!chosen.reference.empty()) {
      // A reference names one catalog, so the search can stop here. A name has to be compared with
      // the whole list to notice a second match.
      if (isCatalogAt(catalog, chosen.reference)) return index;
    } else if (name == chosen.catalog && std::exchange(found, index)) {
      fail(AssetError::kCatalogsOfOneName, name);
      return std::nullopt;
    }
  }
  if (!found) fail(Error::kCatalogNotOpen);
  return found;
}

// Turns an empty setting into no preselection, so that the dialog is not asked to select an entry
// without a name.
std::optional<CXString> unlessEmpty(const CXString& name) {
  return name.isEmpty() ? std::nullopt : std::optional(name);
}

// What one asset led to. The first record may be an existing one that was updated and serves for
// linking; the list holds new records.
struct Cataloged {
  std::optional<int32_t> first{};
  std::vector<int32_t> added{};
};

// Called back during cataloging with the Cataloged of the current asset as data. Other methods
// than adding and updating leave no trace here.
void noteRecord(assetProcessingMethod method, const CXString&, int32_t recordID, const CXString&, void* data) {
  auto& [first, added] = *static_cast<Cataloged*>(data);
  if (!first && (method == kAssetAdded || method == kAssetUpdated)) first = recordID;
  if (method == kAssetAdded) added.push_back(recordID);
}

/// Only records of one catalog can be linked. The source may have got other variants since the action began.
bool linkToSource(CPictaraSession& session, const CXString& setName, ICatalog* catalog, int32_t recordID,
                  const CAsset& asset, IAssetTag* source) {
  // A missing link does not make the cataloging fail, so the errors of these steps must not
  // surface either.
  const ErrorSilencer quiet;
  CAppEnv* env = nullptr;
  CXString name;
  int32_t sourceID = 0;
  // The conditions run in order, and the source is tested first because its entry may be empty.
  return source && isSameObject(catalogOf(source), catalog) && SUCCEEDED(source->getRecordID(&sourceID)) &&
         asset.getOriginalName(&name) &&
         session.getAppEnv(setName, catalog, nullptr, &env, false, kCatalogingSetKind) &&
         addSubRecord(env, catalog, sourceID, recordID, name, kVariantRelation);
}

}  // namespace

CInterfacePtr<IPackSDK> newRecordPackSDK() { return newRecordPack().as<IPackSDK>(); }

CInterfacePtr<CActionCataloger> CActionCataloger::createActionCataloger(CPictaraSession* session,
                                                                        IAssetTagSuperCollection* catalogs,
                                                                        Records sources) {
  return session && catalogs ? makeObject<CActionCataloger>(session, catalogs, std::move(sources)) : nullptr;
}

CActionCataloger::CActionCataloger(CPictaraSession* session, IAssetTagSuperCollection* catalogs, Records sources)
    : session_(session), catalogs_(catalogs), sources_(std::move(sources)) {}

CActionCataloger::~CActionCataloger() = default;

// EditParameters refuses to run under the same condition that leaves the flags at zero.
HRESULT CActionCataloger::GetDialogFlags(uint32_t* flags) {
  *flags = updGetProductHasUI();
  return S_OK;
}

HRESULT CActionCataloger::EditParameters(IPackSDK* source, IPackSDK* result) {
  Parameters chosen;
  const auto edited = queryInterface<IPack>(result);
  if (!updGetProductHasUI() || !edited || !chosen.read(queryInterface<IPack>(source))) return E_FAIL;
  const auto collection = makeObject<CMultiCatalogCollection>();
  if (!collection->initialize(nullptr, session_, nullptr, catalogs_, false)) return E_FAIL;
  // A catalog that is closed or ambiguous is no error at this point: the dialog just opens without
  // a preselection. The silencer ends with the lambda, so later errors are reported as usual.
  const auto preselected = [&] {
    const ErrorSilencer quiet;
    return findCatalog(catalogs_, chosen);
  };
  const t_CatalogDialogParamMCC offer{.collection = collection,
                                      .usage = tModificationUsage::kCatalogAssets,
                                      .showPermissionTemplates = true,
                                      .catalogIndex = preselected(),
                                      .handlingSet = unlessEmpty(chosen.handlingSet),
                                      .permissionTemplate = unlessEmpty(chosen.permissionTemplate)};
  // Stays negative if the user cancels or cannot be asked, and the function then leaves before it
  // writes to the result.
  int32_t index = -1;
  // The lambda works on local variables by reference and its results are used right below, so the
  // call must not return before the dialog has closed.
  callInMainThread([&] {
    CChooseCatalogDialogFromMCC dialog(offer);
    if (!CUI_Dialog::CanAskUser() || dialog.DoModalDialog() != kDialogOK) return true;
    index = dialog.GetSelected_SC_Idx();
    chosen.handlingSet = dialog.GetSelectedHandlingSet();
    chosen.permissionTemplate = dialog.GetSelectedPermissionTemplate();
    return true;
  });
  CInterfacePtr<ICatalog> catalog;
  if (index < 0 || FAILED(catalogs_->getIndCatalog(index, catalog.out(), nullptr, nullptr, nullptr)) ||
      FAILED(catalog->getCatalogName(&chosen.catalog))) {
    return E_FAIL;
  }
  // Stored beside the name, so that a later run finds this very catalog even if another one has
  // the same name by then.
  const auto reference = catalogReferenceOf(catalog);
  return toResult(reference &&
                  packs::put(edited, kCatalogKey, chosen.catalog, kReferenceKey, *reference, kHandlingSetKey,
                             chosen.handlingSet, kTemplateKey, chosen.permissionTemplate));
}

// Builds the collection in two stages, catalog first, and returns an empty reference when either
// fails.
CRefPtr<CCatalogCollection> CActionCataloger::openTarget(int32_t index) const {
  CInterfacePtr<ICatalog> object;
  CInterfacePtr<IAssetTagCollection> records;
  CInterfacePtr<ICategories> categories;
  CRefPtr<CCatalog> catalog;
  CRefPtr<CCatalogCollection> target;
  if (SUCCEEDED(catalogs_->getIndCatalog(index, object.out(), nullptr, records.out(), categories.out())) &&
      CCatalog::createCatalog(nullptr, session_, object, false, catalog.out())) {
    CCatalogCollection::createCatalogCollection(nullptr, session_, catalog, records, categories, false, false,
                                                target.out());
  }
  return target;
}

HRESULT CActionCataloger::RunAction(IAssetAccessCollection2* assets, IPackSDK* parameters, bool,
                                    IAssetAccessCollection2*) {
  const auto pack = queryInterface<IPack>(parameters);
  // A pack without a catalog does not belong to this action, which is told apart from a failed
  // run.
  if (!packs::has(pack, kCatalogKey)) return fail(ClassesError::kDoesNotApply);
  Parameters chosen;
  int32_t count = 0;
  if (!chosen.read(pack) || FAILED(assets->GetCount(&count))) return E_FAIL;
  // Leaves before the search, so an empty set succeeds even if the catalog is closed.
  if (count == 0) return S_OK;
  const auto place = findCatalog(catalogs_, chosen);
  if (!place) return E_FAIL;
  const auto target = openTarget(*place);
  int32_t catalogID = 0;
  bool locked = false;
  if (!target || FAILED(catalogs_->getIndCatalog(*place, nullptr, &catalogID, nullptr, nullptr)) ||
      FAILED(target->peekICatalog()->getIsLocked(&locked))) {
    return E_FAIL;
  }
  // Checked before the first asset, so a locked catalog is refused as a whole.
  if (locked) return fail(ClassesError::kCatalogLocked);

  // Sources are matched by position, so a list of another length is not used at all. This also
  // guards the indexing below.
  const bool areSourcesKnown = std::ssize(sources_) == count;
  // Passed to every asset, so that they can share one cataloger instead of each starting afresh.
  std::shared_ptr<CCataloger> series;
  bool areCataloged = true;
  SavedError firstFailure;
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<IAssetAccess> access;
    const auto asset = makeObject<CAsset>();
    Cataloged records;
    const bool succeeded =
        SUCCEEDED(assets->GetItem(index, access.out())) && asset->initialize(nullptr, session_, access, true) &&
        target->catalogAsset(asset, chosen.handlingSet, chosen.permissionTemplate, 0, noteRecord, &records, &series);
    // Comes before the test for failure, because records made before an asset failed exist all the
    // same.
    for (const int32_t id : records.added) newRecords_.push_back({catalogID, id});
    if (!succeeded) {
      // Taken at once, before the check of the catalog can disturb it. A failure that is passed
      // over thus does not stay pending.
      const SavedError failure = SavedError::take();
      const bool isLost = !isReachable(target->peekICatalog());
      // Some files that belong to others, such as colour plates, have no records of their own.
      if (isLost || !areSourcesKnown || count == 1 || sources_[index]) {
        areCataloged = false;
        if (!firstFailure) firstFailure = failure;
      }
      // Further assets would meet the same lost catalog. After other failures the loop goes on, so
      // one bad file does not hold up the rest.
      if (isLost) break;
      continue;
    }
    // The result of linking is ignored: the asset is cataloged either way.
    if (records.first && areSourcesKnown) {
      linkToSource(*session_.get(), chosen.handlingSet, target->peekICatalog(), *records.first, *asset.get(),
                   sources_[index]);
    }
  }
  series.reset();
  // Comes after the series has ended, so that nothing done there can replace the error. The caller
  // sees the first failure, not the last.
  firstFailure.restore();
  return toResult(areCataloged);
}
