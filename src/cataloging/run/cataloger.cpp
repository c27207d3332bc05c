#include "cataloging/run/cataloger.h"

#include <chrono>
#include <thread>

#include "base/error/error_state.h"
#include "base/product/product_info.h"
#include "base/thread/main_thread.h"
#include "cataloging/progress/cataloging_progress.h"
#include "cataloging/progress/cataloging_progress_dialog.h"
#include "cataloging/run/asset_notes.h"
#include "cataloging/run/central_folder.h"
#include "cataloging/run/container_check.h"
#include "cataloging/run/excluded_assets.h"
#include "cataloging/run/field_presets.h"
#include "cataloging/run/file_matching.h"
#include "cataloging/run/read_ahead.h"
#include "cataloging/run/record_templates.h"
#include "cataloging/tag/cataloger_asset_tag.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/database/database.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/options/option_ids.h"
#include "model/session/pictara_session.h"
#include "operations/catalogs/catalog_helpers.h"
#include "services/databases/catalog_utilities.h"
#include "services/preferences/application_preferences.h"
#include "services/preferences/preferences.h"

using namespace cataloging;

namespace {

/// The engine's numbers for a catalog that takes no more files: its disk is full, it was deleted or overwritten, or it
/// is as large as its disk allows. Files that are copied report the base library's.
constexpr std::array<int32_t, 4> kCatalogTakesNoMore{2017, 8073, 8074, 8075};
/// And for one that somebody repairs or compacts.
constexpr std::array<int32_t, 2> kCatalogIsBusy{8054, 8059};

bool askDatabase(ICatalog* catalog, HRESULT (IDatabase::*question)(bool*), bool fallback) {
  CInterfacePtr<IDatabase> database;
  bool answer = fallback;
  if (SUCCEEDED(catalog->getDatabase(database.out())) && database) (database.get()->*question)(&answer);
  return answer;
}

/// False while somebody compacts or repairs the catalog. Nothing, with an error, when it has closed.
std::optional<bool> isAccessible(ICatalog* catalog) {
  CInterfacePtr<IDatabase> database;
  bool accessible = false;
  const bool isOpen =
      SUCCEEDED(catalog->getDatabase(database.out())) && SUCCEEDED(database->queryWritable(&accessible));
  return isOpen ? std::optional(accessible) : std::nullopt;
}

}  // namespace

CCataloger::CCataloger(CAppEnv* env, ICatalog* catalog, ICategories* categories)
    : env_(env),
      catalog_(catalog),
      categories_(categories),
      categoriesInUse_(categoriesInUse(catalog, categories)),
      fieldMaps_(std::make_shared<FieldMaps>(env, catalog)),
      centralFolder_(std::make_unique<CentralFolder>(env)),
      containers_(std::make_unique<ContainerCheck>(env)),
      excluded_(std::make_unique<ExcludedAssets>()),
      matching_(std::make_unique<FileMatching>(*this)),
      decodingThreads_(usableProcessors()) {
  if (catalog) catalog->getRecordLayout(layout_.out());
}

CCataloger::~CCataloger() {
  if (dialog_) CCatalogingProgressDialog::deleteThis(dialog_);
  if (privateCollection_) privateCollection_->close();
}

bool CCataloger::PrepareCatalogAssets(CPictaraSession* session, IAssetTagCollection* current,
                                      IAssetTagCollection** records) {
  CRefPtr<CPreferences> preferences;
  CRefPtr<CApplicationPreferences> application;
  if (session &&
      (!session->getPreferences(preferences.out()) || !preferences->getApplicationPreferences(application.out()))) {
    return false;
  }
  if (!application || application->getAlwaysCatalogInFrontmostCollection()) {
    return SUCCEEDED(CInterfacePtr(current).handOut(records));
  }
  const auto nothing = newRecordQuery(QueryType::kNoRecords);
  return nothing && SUCCEEDED(current->clone(records)) && SUCCEEDED((*records)->findByQuery(nothing));
}

bool CCataloger::GetFieldSupport(LayoutKind table, IFieldSupport** fields) { return duGetFieldSupport(table, fields); }

bool CCataloger::CatalogAssets(IAssetTagCollection* records, IAssetAccessCollection* assets,
                               const CXString& permissionTemplate, uint32_t flags, CatalogingProgressProc procedure,
                               void* data, int32_t categoryID, bool showProgress, CCatalogingProgress* progress) {
  total_ = 0;
  processed_ = 0;
  progress_ = progress ? progress : ownProgress_.get();
  permissionTemplate_ = permissionTemplate;
  flags_ = flags;

  const bool ready = uerBeginCollectingErrors() && init(procedure, data, showProgress, Purpose::kCataloging);
  if (!ready && pendingErrorCode() != 0) uerCollectLastError();
  const bool succeeded = ready && catalogAll(assets, {.records = records, .categoryID = categoryID});
  return (!endCollecting_ || uerEndCollectingErrors()) && succeeded;
}

bool CCataloger::init(CatalogingProgressProc procedure, void* data, bool showProgress, Purpose purpose) {
  procedure_ = procedure;
  procedureData_ = data;
  stop_ = false;
  canceled_ = false;
  addsRecords_ = purpose == Purpose::kCataloging;
  if (!catalog_) return fail(Error::kCatalogNotOpen);
  if (showProgress && !progress_) createProgress();

  int32_t referenceField = 0;
  // Comes before the layout is read, since it may add fields.
  if (!duSetPreferredServer(env_->assetStoreMgr, catalog_) ||
      (purpose == Purpose::kCataloging && !centralFolder_->find(catalog_)) ||
      FAILED(catalog_->getRecordLayout(layout_.out())) ||
      FAILED(layout_->getFieldID(record_field_uid::kAssetRef, &referenceField)) ||
      !duCreateRecordLayoutIDList(catalog_, recordFields_.out())) {
    return false;
  }
  fieldMaps_ = std::make_shared<FieldMaps>(env_, catalog_);
  notes_ = std::make_unique<AssetNotes>(env_, catalog_);
  if (purpose == Purpose::kRefreshingReference) return true;

  auto reference = catalogReferenceOf(catalog_);
  if (!reference) return false;
  catalogReference_ = std::move(*reference);
  if (purpose == Purpose::kCataloging && !excluded_->buildExcludedAssetList(env_)) return false;
  presets_ = std::make_unique<FieldPresets>(env_, catalog_, categoriesInUse_, layout_);
  templates_ = std::make_unique<RecordTemplates>(env_, layout_);
  return presets_->load() && templates_->initMetadataFieldList() &&
         templates_->initPermissions(catalog_, permissionTemplate_);
}

void CCataloger::createProgress() {
  if (!updGetProductHasUI()) return;
  dialog_ = CCatalogingProgressDialog::create(nullptr, env_, countsAssets());
  if (!dialog_) return;
  ownProgress_ = std::make_unique<CCatalogingProgress>(env_, catalog_, categoriesInUse_, countsAssets(), dialog_);
  progress_ = ownProgress_.get();
  dialog_->setCatalogingProgress(progress_);
}

bool CCataloger::countsAssets() const { return integerOption(env_, option_id::kWhileCataloging) != 0; }

void CCataloger::checkCanceled() {
  if (!stop_ && !canceled_ && progress_) canceled_ = progress_->getCanceled();
}

void CCataloger::cancelRun() {
  canceled_ = true;
  if (progress_) progress_->setCanceled();
}

bool CCataloger::hasEnded() {
  checkCanceled();
  return stop_ || canceled_;
}

bool CCataloger::isDamaged() const { return askDatabase(catalog_, &IDatabase::queryDamaged, false); }

bool CCataloger::isCatalogBusy() { return std::ranges::count(kCatalogIsBusy, pendingErrorCode()) > 0; }

bool CCataloger::waitUntilAccessible() {
  constexpr std::chrono::milliseconds kPause(200);
  // A window that shows no progress would stand still.
  const bool mayWait = progress_ || !updGetProductHasUI() || !isMainThread();
  while (true) {
    const auto accessible = isAccessible(catalog_);
    if (accessible != false || !mayWait || hasEnded()) return accessible.value_or(false);
    std::this_thread::sleep_for(kPause);
  }
}

void CCataloger::checkForStop(bool succeeded) {
  const bool hopeless = std::ranges::count(kCatalogTakesNoMore, pendingErrorCode()) > 0 ||
                        isPendingError(Error::kDiskFull) || isPendingError(Error::kUserCancel);
  if ((!succeeded && hopeless) || isDamaged() || !isAccessible(catalog_) || isPendingError(Error::kCatalogNotOpen)) {
    stop_ = true;
  }
  // Nobody needs to be told.
  if (canceled_ && isPendingError(Error::kUserCancel)) uerIgnoreError();
}

void CCataloger::report(IAssetTagCollection* records, assetProcessingMethod method, IAssetAccess* asset,
                        int32_t recordID) {
  if (procedure_) procedure_(records, method, asset, recordID, processed_, total_, procedureData_);
}

CInterfacePtr<CCatalogerAssetTag> CCataloger::newTag() const {
  return makeObject<CCatalogerAssetTag>(env_, catalog_, categories_, progress_, fieldMaps_);
}

IAssetTagCollection* CCataloger::privateCollection() {
  if (privateCollection_) return privateCollection_;
  if (const auto nothing = newRecordQuery(QueryType::kNoRecords)) {
    catalog_->newAssetTagCollection(nothing, privateCollection_.out());
  }
  return privateCollection_;
}

CInterfacePtr<IAssetTag> CCataloger::fetchRecord(IAssetTagCollection* records, int32_t id) {
  IAssetTagCollection* const source = records ? records : privateCollection();
  bool shown = false;
  if (!source || FAILED(source->containsRecordByID(id, &shown))) return nullptr;
  if (!shown && FAILED(source->addRecordByID(id, nullptr))) return nullptr;
  CInterfacePtr<IAssetTag> record;
  return SUCCEEDED(source->getAssetTagByID(id, recordFields_, record.out())) ? record : nullptr;
}
