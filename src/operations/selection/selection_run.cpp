// The run: finds each record's surroundings and asset, calls the operation, and keeps progress and errors.
#include <algorithm>
#include <atomic>

#include "base/com/registry.h"
#include "base/error/error_state.h"
#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "base/text/system_string.h"
#include "base/thread/main_thread.h"
#include "base/util/scope_guard.h"
#include "framework/mouse/cursor.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/assets/asset_versions.h"
#include "interfaces/assets/opi_processor.h"
#include "interfaces/database/database.h"
#include "interfaces/errors/error_info.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/options/option_ids.h"
#include "interfaces/values/progress.h"
#include "model/session/pictara_session.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/selection/asset_files.h"
#include "operations/selection/own_asset.h"
#include "operations/selection/record_values.h"
#include "operations/selection/selection_helper.h"
#include "operations/selection/versions.h"

namespace {

/// For the folder chooser: also a container that is no folder of the file system will do.
constexpr uint32_t kAnyStore = 8;

// Counts the Running objects made on the main thread. Runs on other threads add 0, so
// IsSelectionHelperRunning() stays false while only they are at work.
std::atomic<int32_t> runsInProgress = 0;

/// The progress dialog of a run, if it has one. It lets the user go on, whose own changes are none of the run's.
class RunProgress {
 public:
  // False if the dialog can't be made or set up. walkWorkingList() then gives up before it has
  // touched a record.
  bool open(SelectionText title, size_t count) {
    const CXString text = moduleString(title);
    dialog_ = createInstance<IProgress>(CLSID_ProgressDialog);
    return dialog_ && SUCCEEDED(dialog_->init(&text, true, true)) &&
           SUCCEEDED(dialog_->setMaximum(static_cast<int32_t>(count)));
  }

  void show(const CXString& name) {
    const ChangesTogether::AtOnce usersChanges;
    if (dialog_) dialog_->setText(name);
  }

  /// False when the user has cancelled.
  bool advance(int32_t records = 1) {
    const ChangesTogether::AtOnce usersChanges;
    bool cancelled = false;
    // Without a dialog nobody can cancel, and the answer is to go on. With 0 records the call only
    // asks whether the user has cancelled, which is how letCancel_ uses it.
    if (dialog_ && SUCCEEDED(dialog_->isCancelled(&cancelled)) && !cancelled) dialog_->addValue(records);
    return !cancelled;
  }

 private:
  CInterfacePtr<IProgress> dialog_;
};

/// That a record or category has gone is told at once, and answered. Other errors wait for the end of the run, under
/// `name`.
void collectFailure(const CXString& name) {
  // Both tests look at the pending error, so they must come before it is collected or taken below.
  const bool hasGone = meansNoSuchRecord(pendingErrorCode()) || isPendingError(Error::kCategoryNotFound);
  CInterfacePtr<IOrvidErrorInfo> error;
  // Even a record that has gone is only collected when errors aren't shown at once, so a thread
  // that keeps them pending opens no message here.
  if (!hasGone || uerGetShow() != uerShow::kAtOnce) {
    uerCollectLastError(name);
  } else if (SUCCEEDED(takePendingErrorInfo(error.out()))) {
    error->show();
  }
}

/// Collects the errors of a run, and leaves the first of them pending for a thread that shows none.
class RunErrors {
 public:
  RunErrors() {
    // What is already in the list belongs to an enclosing batch. Its count is also the index of
    // the first error that this run will add.
    if (uerGetCollectedErrors(list_.out())) list_->getCount(&earlier_);
  }

  ~RunErrors() {
    int32_t count = 0;
    CInterfacePtr<IOrvidErrorInfo> first;
    // With 3 errors from before and 5 now, getError(3) gives the first of this run. With 3 and
    // still 3, nothing is left pending.
    if (uerGetShow() == uerShow::kKeepPending && list_ && SUCCEEDED(list_->getCount(&count)) && count > earlier_ &&
        SUCCEEDED(list_->getError(earlier_, nullptr, first.out()))) {
      setPendingErrorInfo(first);
    }
  }

 private:
  // Declared before the list, so that collecting has begun when the constructor asks for the list,
  // and still goes on while the destructor reads it.
  const ErrorCollector collector_;
  CInterfacePtr<IOrvidErrorList> list_;
  int32_t earlier_ = 0;  ///< What an enclosing batch has collected.
};

/// Unless it says that it doesn't, it may.
bool namesFile(const SelectedRecord& record) {
  const ErrorSilencer quiet;
  bool present = true;
  return !record.values || FAILED(record.values->hasValue(record_field_uid::kAssetRef, &present)) || present;
}

/// What stands in for an asset that does not open, if the handling set prefers low resolutions.
AssetPtr lowResolutionSubstitute(const SelectedRecord& record) {
  // A failure in here only means that there is no substitute. The error from opening the asset
  // itself is what counts, and treatRecord() drops that only when a substitute is found.
  const ErrorSilencer quiet;
  auto wanted = static_cast<int32_t>(OPIResolution::kAsCataloged);
  CInterfacePtr<IAsset> asset;
  if (FAILED(record.env->options->getOptionIntegerValue(kOPIResolutionOption, &wanted)) ||
      OPIResolution{wanted} != OPIResolution::kLow ||
      FAILED(record.tag->createAsset(record.env->assetStoreMgr, asset.out()))) {
    return nullptr;
  }
  return getOPIFileOffline(record.env, asset, conversion_name::kGetLowRes);
}

bool applyProcessors(SelectedRecord& record) {
  const ErrorSilencer quiet;
  AssetPtr processed;
  if (FAILED(record.env->assetStoreMgr->ConvertAsset(record.asset, 0, processed.out()))) return false;
  // A conversion may succeed without a result. The asset then stays as it was opened.
  if (processed) record.asset = processed;
  return true;
}

// Null means that no folder is preset or that it can't be reached. assureDestinationContainer()
// then asks the user.
AssetPtr presetFolder(CAppEnv* env) {
  const ErrorSilencer quiet;
  char16_t* path = nullptr;
  if (selection::optionIsZero(env, option_id::kUseCheckoutLocation) ||
      FAILED(env->options->getOptionStringValue(option_id::kCheckoutLocation, &path))) {
    return nullptr;
  }
  // The string belongs to the caller once the option has been read, so the guard is set only after
  // that has succeeded.
  const ScopeGuard dispose([path] { uStringDispose(path); });
  AssetPtr folder;
  env->assetStoreMgr->CreateFileAssetAccess(path, folder.out());
  return folder;
}

}  // namespace

bool CSelectionHelper::IsSelectionHelperRunning() { return runsInProgress > 0; }

// The amount is kept in count_, so the destructor takes off just what was added here, on whichever
// thread it runs.
CSelectionHelper::Running::Running() : count_(isMainThread() ? 1 : 0) { runsInProgress += count_; }

CSelectionHelper::Running::~Running() { runsInProgress -= count_; }

// Resets the state of the helper, takes the external list or else makes one from the selection,
// and walks it. True doesn't mean that all went well: records that failed are in failed_ and
// failedRelated_, and a cancelled run answers true as well.
bool CSelectionHelper::DoOnSelectionHelper(SelectionOperation operation) {
  if (!superCollection_ && (!catalog_ || !collection_)) return fail(Error::kCatalogNotOpen);
  auto records = externalList_ ? externalList_ : CreateWorkingList(operation.flags & run_flag::kAllRecords);
  if (!records) return false;
  workingList_ = std::move(*records);
  // One helper can do several runs. The environments were chosen by the handling set and flags of
  // the last operation, and may not suit this one.
  environments_.clear();
  done_ = 0;
  failed_ = 0;
  failedRelated_ = 0;
  cancelled_ = false;
  contained_.reset();
  waited_.clear();
  hadTurn_.clear();
  // Built from the whole list, so it must come after the list has been moved into place.
  if (operation.flags & run_flag::kOnceWithFile) contained_.emplace(workingList_);

  const Running running;
  const bool worked = walkWorkingList(operation);
  // Done also when the walk gave up at its dialog, so that the external list matches the helper's
  // in either case.
  if (externalList_) externalList_->assign(GetWorkingList().begin(), GetWorkingList().end());
  return worked;
}

bool CSelectionHelper::walkWorkingList(SelectionOperation& operation) {
  // Declared first and so destroyed last: the error it leaves pending for a silent thread is set
  // after the dialog, the cursor and the group have gone.
  const RunErrors errors;
  RunProgress progress;
  // A single record gets the wait cursor instead of a dialog.
  const bool withProgress = showProgress_ && workingList_.size() > 1 && !(operation.flags & run_flag::kNoProgress);
  if (withProgress && !progress.open(operation.title, workingList_.size())) return false;
  // The function refers to the local dialog, so the guard below has to clear it before the dialog
  // goes. It does, being declared later.
  letCancel_ = [&progress] { return progress.advance(0); };
  const ScopeGuard noLonger([this] { letCancel_ = nullptr; });
  std::optional<ZT_Cursor> waiting;
  if (!withProgress) waiting.emplace(gui::Cursor::kWait, true);

  if (operation.flags & run_flag::kTogether) together_.emplace();
  const ScopeGuard leaveGroup([this] { together_.reset(); });
  for (; done_ < workingList_.size() && !cancelled_; ++done_) {
    // A full group is finished before the next record joins. If its server has gone, the walk ends
    // here, with that next record untouched.
    if (together_ && together_->isGroupComplete() && !finishGroup()) break;
    if (together_) together_->beginRecord();
    SelectedRecord record{.session = session_, .id = workingList_[done_]};
    const bool loaded = loadRecord(operation, &record);
    // Noted even if loading has failed. The name is set at the end of loadRecord(), so this can't
    // come any earlier.
    if (together_) together_->noteRecord(record);
    progress.show(record.name);
    const bool treated = loaded && treatRecord(operation, record);
    // With this flag a record that has gone is passed over. Its error is dropped at once, lest it
    // be taken for one of the next record, and failed_ stays as it is.
    if (!treated && (operation.flags & run_flag::kWithoutGone) && meansNoSuchRecord(pendingErrorCode())) {
      uerIgnoreError();
    } else if (!treated) {
      ++failed_;
      // Without its catalog each further record would fail the same way, so the run ends after
      // this one. Asked before collectFailure(), which takes the pending error away.
      if (hasFailedWithoutCatalog(record.catalog)) cancelled_ = true;
      collectFailure(record.name);
    }
    // Moves the record to the end of the list and stays at this index. With A, B, C and done_ at
    // 0, the list becomes B, C, A; the decrement and the loop's own increment cancel out, and B is
    // next. The progress bar doesn't move, since A is still to come.
    if (std::exchange(postponed_, false)) {
      std::rotate(workingList_.begin() + done_, workingList_.begin() + done_ + 1, workingList_.end());
      --done_;
      continue;
    }
    if (contained_) contained_->noteTurn(record);
    // Not asked once the run is cancelled: where the user has refused a disk, treatRecord() has
    // called onCancel already, and this would call it a second time.
    if (!cancelled_ && !progress.advance()) {
      cancelled_ = true;
      if (operation.onCancel) operation.onCancel();
    }
  }
  // The last group may not be full, so it is finished here, also after a cancellation. Only then
  // comes atEnd, which can count on the group's failures being in failed_.
  if (together_) finishGroup();
  if (operation.atEnd) operation.atEnd();
  return true;
}

/// False when the run is to end.
bool CSelectionHelper::finishGroup() {
  bool isServerThere = true;
  for (const auto& [name, catalog, error] : together_->finishGroup()) {
    ++failed_;
    if (!isServerThere) continue;  // That is told once.
    // Makes the error of this record pending again, as both calls below work on the pending one.
    error.restore();
    isServerThere = !hasFailedWithoutCatalog(catalog);
    collectFailure(name);
  }
  // Adds to an earlier cancellation and never takes it back.
  cancelled_ |= !isServerThere;
  return !cancelled_;
}

// Fills the record step by step: catalog, environment, tag, names. On failure the earlier parts
// stay filled, and the walk uses the catalog to tell whether its server has gone.
bool CSelectionHelper::loadRecord(const SelectionOperation& operation, SelectedRecord* record) {
  record->superCollection = superCollection_;
  if (superCollection_) {
    if (FAILED(superCollection_->getCatalogByID(record->id.catalogID, record->catalog.out(), record->collection.out(),
                                                sections_ ? nullptr : record->categories.out())) ||
        (sections_ && !getCategoriesByCatalogID(record->id.catalogID, record->categories.out()))) {
      return false;
    }
  } else {
    record->catalog = catalog_;
    record->collection = collection_;
    record->categories = categories_;
  }

  record->env = environmentOf(operation, *record);
  if (!record->env) return false;

  // Comes before readRecord(), which fetches the tag, so that this record can profit from what is
  // read ahead.
  if (together_) together_->readAhead(*record, GetWorkingList());
  if (!readRecord(record)) return false;
  duGetRecordName(record->tag, &record->name);
  duGetRecordName(record->tag, &record->assetName, true);
  // The second name may be empty, in which case the record's own name serves for both.
  if (record->assetName.isEmpty()) record->assetName = record->name;
  return true;
}

/// The user, who may go on meanwhile, may have searched for others, so that the window no longer shows the record.
bool CSelectionHelper::readRecord(SelectedRecord* record) {
  const int32_t id = record->id.recordID;
  if (FAILED(record->collection->getAssetTagByID(id, nullptr, record->tag.out()))) {
    // Only a super collection can have lost sight of a record that still exists. With a single
    // catalog, or with another error, the failure stands.
    if (!superCollection_ || !meansNoSuchRecord(pendingErrorCode())) return false;
    uerIgnoreError();
    // One finder for each catalog, kept for later records: try_emplace() gives back the one that
    // is there.
    RecordFinder& others = noLongerShown_.try_emplace(record->id.catalogID, record->catalog).first->second;
    if (!others.fetch(id, record->tag.out())) return false;
    // Whatever works with the record from here on must use the collection that has it, not the one
    // of the window.
    record->collection = others.collection();
  }
  record->values = record->tag.as<IAssetInformation>();
  return true;
}

// A given environment goes before all others. Otherwise each catalog gets its own on first use,
// written straight into the map through the reference. A failure leaves null there, so the next
// record of that catalog tries again.
CAppEnv* CSelectionHelper::environmentOf(const SelectionOperation& operation, const SelectedRecord& record) {
  if (env_) return env_;
  CAppEnv*& env = environments_[record.id.catalogID];
  if (env) return env;
  const int32_t kind = operation.flags & run_flag::kForUpdating ? kCatalogingSetKind : 0;
  const bool found = operation.handlingSet.isEmpty()
                         ? session_->getDefaultAppEnvByICatalog(record.catalog, &env, false, kind)
                         : session_->getAppEnv(operation.handlingSet, record.catalog.get(), nullptr, &env, false, kind);
  if (!found) env = nullptr;
  return env;
}

// True also for records that are passed over, since false counts as a failure.
bool CSelectionHelper::treatRecord(SelectionOperation& operation, SelectedRecord& record) {
  // Taken out of the operation, so it runs only once, for the first record that has loaded. Its
  // answer on the asset is written back to the operation's flags and holds for all records after
  // it.
  if (const auto prepare = std::exchange(operation.prepare, nullptr)) {
    bool needAsset = operation.flags & run_flag::kNeedAsset;
    if (!prepare(record, &needAsset)) return false;
    operation.flags = (operation.flags & ~run_flag::kNeedAsset) | (needAsset ? run_flag::kNeedAsset : 0);
    if (cancelled_) return true;
    // Others may have changed the record while the question was open.
    if (!readRecord(&record)) return false;
  }
  // A copy, because kProcess may be cleared below for this record alone.
  uint32_t flags = operation.flags;
  if (!(flags & run_flag::kNeedAsset)) return operation.perRecord(record);

  if (passesOverFileless_ && !namesFile(record)) return true;
  if (operation.beforeOpening && operation.beforeOpening(record)) return true;
  record.asset = openOwnAsset(record, flags);
  if (!record.asset && isPendingError(Error::kUserCancel)) {
    // The user has no such disk at hand, and would be asked for it again with every further record.
    cancelled_ = true;
    if (operation.onCancel) operation.onCancel();
    return false;
  }
  // A substitute is used as it is, without processors, so kProcess is cleared. The error from the
  // opening is dropped only if there is a substitute.
  if (!record.asset && (flags & run_flag::kProcess)) {
    record.asset = lowResolutionSubstitute(record);
    if (record.asset) uerIgnoreError();
    flags &= ~run_flag::kProcess;
  }
  if (!record.asset) return operation.onMissingAsset && operation.onMissingAsset(record);
  if (contained_ && contained_->turnOfFile(record) != ContainedAssets::FileTurn::kNone) {
    return treatWithFile(operation, record);
  }
  // Asked about the asset as it was opened, since the processors may put another in its place.
  if (!checkTransferPermission(session_, record.tag, record.asset)) return false;
  if ((flags & run_flag::kProcess) && !applyProcessors(record)) return false;

  int32_t version = kCurrentVersion;
  if (flags & run_flag::kChooseVersion) {
    if (!chooseVersion(record, VersionPurpose::kGet, &version) || !selectVersion(record.asset, version)) return false;
  }
  // Set before the companion is copied, so that each related file also carries the asset it
  // belongs to.
  record.ownAsset = record.asset;
  // Related files go first, in the same version as the asset. One that fails is counted in
  // failedRelated_ and reported under the record's name, but keeps neither the others nor the
  // asset itself from being treated.
  if (flags & run_flag::kRelatedFiles) {
    SelectedRecord companion = record;
    companion.related = true;
    for (const AssetPtr& file : relatedFilesOf(record.env, record.asset)) {
      companion.asset = file;
      if (!selectVersion(file, version) || !operation.perRecord(companion)) {
        ++failedRelated_;
        uerCollectLastError(record.name);
      }
      if (cancelled_) return false;
    }
  }
  return operation.perRecord(record);
}

bool CSelectionHelper::treatWithFile(const SelectionOperation& operation, const SelectedRecord& record) {
  if (!operation.afterFile) return true;
  // While a record that has the file itself is still to come, this one waits behind it, and the
  // walk puts it at the end of the list. Otherwise afterFile can do its work now.
  postponed_ = contained_->turnOfFile(record) == ContainedAssets::FileTurn::kToCome;
  return postponed_ || operation.afterFile(record);
}

// Tries the folder at hand, then the preset one, except for copies, and asks the user last. The
// result stays in destination_, so later records don't ask again. Without a folder the whole run
// is cancelled.
bool CSelectionHelper::assureDestinationContainer(CAppEnv* env, SelectionText prompt, FolderUse use,
                                                  int32_t* chooserOption) {
  if (!destination_ && use != FolderUse::kCopies) destination_ = presetFolder(env);
  if (destination_) return true;

  const uint32_t flags = access_flag::kFolder | (use == FolderUse::kWorkingCopies ? kAnyStore : 0);
  // Only the newer interface can offer the chooser's option. Where the store manager doesn't have
  // it, the plain chooser opens and *chooserOption keeps the caller's value.
  const auto withOption = chooserOption ? env->assetStoreMgr.as<IAssetStoreMgr6>() : nullptr;
  const HRESULT result =
      withOption ? withOption->GetAssetAccess2(flags, moduleString(prompt), chooserOption, destination_.out())
                 : env->assetStoreMgr->GetAssetAccess(flags, moduleString(prompt), destination_.out());
  // Success without a folder counts as no choice.
  if (SUCCEEDED(result) && destination_) return true;
  cancelled_ = true;
  return false;
}
