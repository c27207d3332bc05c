// The catalog's states and locks, and its life from opening to closing.
#include "engine/catalog/common_database.h"

#include "base/resources/module_resources.h"
#include "base/system/event_log.h"
#include "base/values/pack_access.h"
#include "engine/catalog/backup_files.h"
#include "engine/catalog/catalog_error.h"
#include "engine/tables/common_table.h"
#include "engine/tables/space_check.h"

namespace {

// 2 << 20 is 2,097,152. Creating a catalog asks for the same space as opening one.
constexpr int32_t kScratchSpaceForOpening = 2 << 20;
constexpr std::chrono::seconds kCategorySaveInterval{10};

// Atomic, so that catalogs made at the same time on different threads get different serial
// numbers.
std::atomic<int32_t> nextSerial = 0;

void logNotice(const CXString& notice) {
  oslReportEvent(EventKind::kInformation, EventNumber::kInformationText, notice);
}

}  // namespace

// The stores exist from the start, because the locks and forwardQuery use them even before a file
// is opened.
CCommonDatabase::CCommonDatabase() : serial_(nextSerial++) { makeStores(ContainerKind::kCatalog); }

CCommonDatabase::~CCommonDatabase() = default;

void CCommonDatabase::finalRelease() {
  const ErrorSilencer nobodyToTell;
  closeCatalog();
  // The handler holds a plain `this`. Whoever still keeps the container must not reach this object
  // through it.
  container_->setDamageHandler(nullptr);
}

HRESULT CCommonDatabase::forwardQuery(const IID& iid, void** object) {
  return masterTable_->QueryInterface(iid, object);
}

bool CCommonDatabase::lockShared() { return SUCCEEDED(container_->beginRead()); }
bool CCommonDatabase::tryLockShared() { return SUCCEEDED(container_->tryBeginRead()); }
bool CCommonDatabase::unlockShared() { return SUCCEEDED(container_->endRead()); }
bool CCommonDatabase::lockExclusive() { return SUCCEEDED(container_->beginWrite()); }
bool CCommonDatabase::unlockExclusive() { return SUCCEEDED(container_->endWrite()); }

// The thread that repairs or compacts sees the catalog as open, so its own calls pass the checks
// that turn others away.
CCommonDatabase::State CCommonDatabase::stateForCaller() const {
  return maintainer_ == std::this_thread::get_id() ? State::kOpen : state_.load();
}

// A new catalog passes too; only a closed one is refused.
bool CCommonDatabase::checkOpen() const {
  return state_ != State::kClosed || reportError(CatalogError::kClosed, name());
}

bool CCommonDatabase::checkNew() const {
  return checkOpen() && (state_ == State::kNew || reportError(CatalogError::kBadArgument));
}

// This looks at the state alone. Whether the file may be changed is the question of
// checkNotReadOnly.
bool CCommonDatabase::checkWritable() const {
  return checkOpen() && (stateForCaller() == State::kOpen || reportError(CatalogError::kNotWritable));
}

bool CCommonDatabase::checkUsable() const {
  switch (stateForCaller()) {
    case State::kOpen:
      return true;
    case State::kNew:
      return fail(CatalogError::kNotOpen);
    case State::kRepairing:
      return fail(CatalogError::kBeingRepaired, name());
    case State::kCompacting:
      return fail(CatalogError::kBeingCompacted, name());
    case State::kClosed:
      break;
  }
  return fail(CatalogError::kClosed, name());
}

bool CCommonDatabase::checkNotReadOnly() const { return !isReadOnly() || reportError(CatalogError::kNotWritable); }

bool CCommonDatabase::isReadOnly() const {
  // If the container can't answer, the catalog counts as read-only.
  bool fileIsReadOnly = true;
  container_->isReadOnly(&fileIsReadOnly);
  // While a reset of the mirror is pending, only the thread that writes from the mirror may make
  // changes.
  const bool followsMirror = mirroring_.isResetPending() && mirrorWriter_ != std::this_thread::get_id();
  return forcedReadOnly_ || fileIsReadOnly || followsMirror;
}

int64_t CCommonDatabase::getMaxCatalogSize() const { return maxCatalogSize(formatVersion_); }

bool CCommonDatabase::markDamaged(bool storage, bool categories) {
  // The two flags are exchanged in separate statements, since a single || would skip the second
  // one. Listeners hear of damage once per kind, or once for both if they are found together;
  // repeated reports change nothing and succeed.
  const bool storageIsNews = storage && !damaged_.exchange(true);
  const bool categoriesAreNews = categories && !categoriesDamaged_.exchange(true);
  return !(storageIsNews || categoriesAreNews) || announce(&INotifyDBProperties::isDamaged);
}

HRESULT CCommonDatabase::markDamagedFromContainer() { return toResult(markDamaged()); }

HRESULT CCommonDatabase::isReadOnly(bool* readOnly) {
  // A catalog that isn't open yet may be asked as well, though checkUsable would refuse it.
  if (state_ != State::kNew && !checkUsable()) return E_FAIL;
  *readOnly = isReadOnly();
  return S_OK;
}

HRESULT CCommonDatabase::setReadOnly() {
  forcedReadOnly_ = true;
  return S_OK;
}

HRESULT CCommonDatabase::queryDamaged(bool* damaged) {
  *damaged = damaged_ || categoriesDamaged_;
  return S_OK;
}

HRESULT CCommonDatabase::queryWritable(bool* accessible) {
  *accessible = state_ == State::kOpen;
  return S_OK;
}

// The tables are bound to the container they are made with, so a new container needs new tables.
// That is why all of them are replaced together.
void CCommonDatabase::makeStores(ContainerKind kind) {
  container_ = makeObject<CPhysicalFile>(kind);
  container_->setDamageHandler([this] { markDamagedFromContainer(); });
  masterTable_ = makeObject<CDBMasterTable>(container_);
  miscTable_ = std::make_unique<CCommonDBMiscTable>(container_);
  tables_ = std::make_unique<CTableList>(container_, masterTable_, static_cast<TableCatalog&>(*this), tempFile_);
}

bool CCommonDatabase::openContainer(IFileRef* file, ContainerKind kind) {
  // The constructor has already made stores for a catalog.
  if (kind != ContainerKind::kCatalog) makeStores(kind);
  bool damaged = false;
  if (FAILED(container_->open(file, &damaged)) || FAILED(container_->getFormatVersion(&formatVersion_, nullptr)) ||
      !tempFile_.checkFreeSpace(kScratchSpaceForOpening)) {
    return false;
  }
  // From here on a failure returns with the state kOpen, and open() cleans up by closing the
  // catalog.
  state_ = State::kOpen;
  const CXString path = container_->container().path();
  const CXString strayJournal = container_->container().strayJournal();
  if (!strayJournal.isEmpty()) {
    logNotice(CXString::formatted(moduleString(CatalogText::kJournalSetAside), path, strayJournal));
  }
  // Keeps what the container itself reported, so that the notice about a torn copy appears only
  // for damage found below.
  const bool wasDamaged = damaged;
  if (!masterTable_->records().open(&damaged) || !miscTable_->open(&damaged) || !tables_->loadAll(&damaged)) {
    return false;
  }
  const bool mayBeTorn = container_->container().mayBeTorn();
  // Comparing records with indexes is needed only if the file may be torn and nothing has shown
  // damage so far.
  if (mayBeTorn && !damaged) damaged = !recordsAgreeWithIndexes();
  if (mayBeTorn && damaged && !wasDamaged) {
    logNotice(CXString::formatted(moduleString(CatalogText::kCopyIsTorn), path));
    // At once: the next opening finds neither the journal nor the mark that tells.
    const bool marked = isReadOnly() || (SUCCEEDED(container_->beginRepair()) && SUCCEEDED(container_->commit()));
    // A read-only catalog can't be marked and opens all the same. Where marking is possible but
    // fails, the opening fails.
    if (!marked) return false;
  }
  mirroring_.observe(masterTable_->records(), MirrorEntryKind::kTableDefinition);
  mirroring_.observe(*miscTable_, MirrorEntryKind::kSettings);
  // The category tree and the save mode of a damaged catalog aren't loaded.
  return damaged ? markDamaged() : applyStoredSettings();
}

bool CCommonDatabase::recordsAgreeWithIndexes() const {
  return std::ranges::all_of(allTables(), [](const auto& table) {
    auto* const records = dynamic_cast<CCommonTable*>(table.get());
    // Tables of other types have nothing to compare here and count as agreeing.
    return !records || records->agreesWithIndexes();
  });
}

bool CCommonDatabase::applyStoredSettings() {
  bool categoriesDamaged = false;
  // Damaged categories don't stop the opening: they are marked and the catalog stays usable.
  // Without damage, markDamaged has nothing to announce and succeeds.
  return categories_.restoreCategoryTree(&categoriesDamaged) && markDamaged(false, categoriesDamaged) &&
         applySaveMode();
}

HRESULT CCommonDatabase::open(IFileRef* file) {
  if (!checkNew()) return E_FAIL;
  // What can't be read for a moment must not pass for damage, which asks for a repair.
  const storage::DiskPatience patience;
  // What a backup holds must not change when somebody looks into it. Only a damaged one may, in its repair.
  const bool wasReadOnly = forcedReadOnly_.exchange(forcedReadOnly_ || isBackup(file));
  const auto openAsStored = [&] {
    return openContainer(file, ContainerKind::kCatalog) && (damaged_ || mirroring_.registerAsStored());
  };
  // The second attempt runs only if the update failed and left fresh stores behind. It opens the
  // file without trying the update again.
  if (openAsStored() && (updateToThisVersion() || openAsStored())) {
    // Takes back the protection of a backup so that its repair can write. If the caller had asked
    // for read-only before, that choice stays.
    if (damaged_) forcedReadOnly_ = wasReadOnly;
    return S_OK;
  }
  // Closing calls saveCache unless the catalog is damaged, so the tree of a failed opening is
  // dropped first.
  categories_.unload();
  closeCatalog();
  return E_FAIL;
}

// A catalog works without, and the next opening tries again. What is left of a failed attempt must go, since changes
// that can't be saved, as with a quota, would keep all later ones from being saved.
bool CCommonDatabase::updateToThisVersion() {
  const ErrorSilencer worksWithout;
  // True means that the catalog can be used as it is. Damage is asked for again at the end because
  // completing the indexes may have uncovered it, and open() then deals with it instead of
  // starting over.
  if (damaged_ || isReadOnly() || completeTextIndexes() || damaged_) return true;
  // The rollback comes before the container is closed, so that nothing of the unfinished update is
  // left to save.
  container_->container().rollBack();
  mirroring_.unregister();
  tables_->closeAll();
  categories_.unload();
  container_->close(false);
  // The old container may still be held elsewhere. Its reports must not mark the newly opened one
  // as damaged.
  container_->setDamageHandler(nullptr);
  makeStores(ContainerKind::kCatalog);
  state_ = State::kNew;
  return false;
}

HRESULT CCommonDatabase::openKindOne(IFileRef* file) {
  // Neither the mirror registration nor the update of open() takes place here.
  return toResult(checkNew() && openContainer(file, ContainerKind::kBackup));
}

bool CCommonDatabase::createStructure() {
  if (!masterTable_->records().create() || !miscTable_->create() || !miscTable_->ensureMiscRecords()) return false;
  // The observers are attached after the first records are written. wipe() relies on this call to
  // attach them again.
  mirroring_.observe(masterTable_->records(), MirrorEntryKind::kTableDefinition);
  mirroring_.observe(*miscTable_, MirrorEntryKind::kSettings);
  return true;
}

bool CCommonDatabase::createFile(const CXString& path, const ContainerFormat& format) {
  if (!tempFile_.checkFreeSpace(kScratchSpaceForOpening) || FAILED(container_->createPath(path.toUtf8(), format))) {
    return false;
  }
  formatVersion_ = format.version;
  state_ = State::kOpen;
  return writing([&] { return createStructure(); });
}

bool CCommonDatabase::wipe() {
  categories_.unload();
  tables_->closeAll();
  // Without observers, the deletion and the new structure aren't reported as changes. Trees and
  // tables are let go before that because their files are about to vanish.
  masterTable_->records().setObserver(nullptr);
  miscTable_->setObserver(nullptr);
  return SUCCEEDED(container_->deleteAllLogicalFiles()) && createStructure();
}

HRESULT CCommonDatabase::closeCatalog() {
  // A progress dialog runs the event loop, from which a window may ask for this in the middle of a repair.
  if (maintainer_ == std::this_thread::get_id()) return fail(CatalogError::kNotWritable);
  // A listener that hears of the closing may release the last reference while this method is still
  // running.
  const CInterfacePtr<IDatabase> listenersMayLetGo(this);
  return toResult(lockExclusive() && finish([&] { return closeContents(); }, &CCommonDatabase::unlockExclusive));
}

bool CCommonDatabase::closeContents() {
  // A second call, even one from a listener during the closing, succeeds without doing anything.
  if (std::exchange(closing_, true)) return true;
  // A half-finished reload must be gone before the steps below save anything.
  if (reloadingFromMirror_) container_->container().rollBack();
  bool closed = damaged_ || categories_.saveCache();
  // The call stands to the left of `closed`, here and below, so each step runs even if an earlier
  // one failed. The failure still reaches the result.
  closed = SUCCEEDED(container_->prepareClosing()) && closed;
  mirroring_.unregister();
  tables_->closeAll();
  closed = announce(&INotifyClosing::hasClosed) && closed;
  // The state changes after the announcement, so listeners still find the catalog open while they
  // are told.
  state_ = State::kClosed;
  categories_.unload();
  rebuildTable_.release();
  // A new source drops all listeners at once. A thread that has already loaded the old one keeps
  // it alive until it is done.
  updateSource_ = std::make_shared<CDatabaseUpdateSource>();
  return SUCCEEDED(container_->close(damaged_)) && closed;
}

HRESULT CCommonDatabase::commitForShutdown() {
  const auto commit = [&] {
    // With nothing that may be saved, this counts as success. An unfinished reload from the mirror
    // is left uncommitted.
    return state_ != State::kOpen || isReadOnly() || reloadingFromMirror_ || SUCCEEDED(container_->commit());
  };
  return toResult(lockExclusive() && finish(commit, &CCommonDatabase::unlockExclusive));
}

HRESULT CCommonDatabase::hasTroubleSaving(bool* trouble) {
  *trouble = state_ == State::kOpen && container_->hasTroubleSaving();
  return S_OK;
}

HRESULT CCommonDatabase::isBrokenOff(bool* brokenOff) {
  *brokenOff = state_ == State::kOpen && container_->container().isBrokenOff();
  return S_OK;
}

HRESULT CCommonDatabase::isOverwritten(bool* overwritten) {
  *overwritten = state_ == State::kOpen && (container_->container().isOverwritten() || hasNewFile());
  return S_OK;
}

/// Whether others have put a file where this one was opened, or have overwritten it.
bool CCommonDatabase::hasNewFile() {
  const ErrorSilencer nobodyCanTellNow;
  bool isNew = false;
  storage::guarded([&] {
    storage::Container& container = container_->container();
    const auto named = platform::fileStatus(container.path());
    // If the file looks as it did when last remembered, the costlier questions below are skipped.
    if (!named || (ownFile_ && named->isSameState(*ownFile_))) return;
    const std::string present = container.presentPath();
    const auto own = platform::fileStatus(present);
    // It may have been opened while its copying had stopped for a while.
    const bool hasGrown = ownFile_ && named->size != ownFile_->size && damaged_ && !container.hasChanges();
    isNew = present.empty() || (own && !own->isSameFile(*named)) || hasGrown || container.isTakenAway();
    // After the catalog's own writing the size may differ though the file is the same, so the new
    // state is remembered and the next call ends early. A new file isn't remembered, and the
    // answer stays true.
    if (!isNew) ownFile_ = named;
  });
  return isNew;
}

HRESULT CCommonDatabase::processIdleAt(std::chrono::steady_clock::time_point now, bool* moreWork) {
  // Idle work never waits for the lock. If it isn't free, `moreWork` is left as it was.
  if (state_ != State::kOpen || !tryLockShared()) return S_OK;
  const auto work = [&] {
    // Another thread may have closed the catalog between the first check and the lock.
    if (state_ != State::kOpen) return true;
    bool succeeded = true;
    if (categories_.isCacheDirty() && now - lastCategorySave_.load() > kCategorySaveInterval) {
      // The time is set before saving, so a failed attempt is also repeated only after the
      // interval. With 10 seconds, a failure at second 30 is tried again after second 40.
      lastCategorySave_ = now;
      succeeded = categories_.saveCache() && (isReadOnly() || SUCCEEDED(container_->idle()));
    }
    bool unasked = false;
    // Listeners get their turn even if saving failed, and a null `moreWork` is replaced by a local
    // flag.
    return announce(&INotifyIdle::onIdle, moreWork ? moreWork : &unasked) && succeeded;
  };
  return toResult(finish(work, &CCommonDatabase::unlockShared));
}

HRESULT CCommonDatabase::addListener(const IID& iid, IUnknown* listener) {
  if (!checkOpen() || !updateSource_.load()->addListener(iid, listener)) return E_FAIL;
  // Damage is announced only when it is first found, so a listener that comes later is told here.
  if (iid == INotifyDBProperties::kIID && (damaged_ || categoriesDamaged_)) {
    queryInterface<INotifyDBProperties>(listener)->isDamaged();
  }
  return S_OK;
}

HRESULT CCommonDatabase::removeListener(IUnknown* listener) {
  return toResult(updateSource_.load()->removeListener(listener));
}
