// The walk over assets and what lies inside them, and the decision on each.
#include <algorithm>
#include <mutex>

#include "base/error/error_state.h"
#include "base/file/path.h"
#include "base/thread/cancel_scope.h"
#include "base/thread/locks.h"
#include "base/util/scope_guard.h"
#include "cataloging/progress/cataloging_progress.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/cataloging_error.h"
#include "cataloging/run/central_folder.h"
#include "cataloging/run/excluded_assets.h"
#include "cataloging/run/file_matching.h"
#include "cataloging/run/known_state.h"
#include "cataloging/run/moving_file.h"
#include "cataloging/run/read_ahead.h"
#include "cataloging/run/sub_asset_links.h"
#include "interfaces/assets/recognizing_parser.h"
#include "interfaces/assets/zip_assets.h"
#include "interfaces/database/qor_db.h"
#include "interfaces/options/option_ids.h"
#include "operations/saving/record_saving.h"
#include "operations/selection/relocated_files.h"
#include "platform/system/read_faults.h"
#include "services/values/asset_xref_field.h"

using namespace cataloging;

namespace {

// Walks a collection of assets, goes down into folders and into what files contain, and decides
// for each asset whether it gets a new record, updates or links an old one, is ignored or is put
// off. catalogAll drives a run: an optional counting pass, the main walk, then the files put off,
// sorted by turn. catalogAnyAsset deals with the asset itself first and then with its contents,
// which come back to it through forEachSubAsset. The decision falls in addOrUpdate under the
// global lock and travels up in an Outcome, whose record and copy the contents need. Failures
// travel as the pending error, so it has to be collected or dropped before the next asset starts.
enum CatalogingAction : int32_t { kAddOnly = 0, kAddAndUpdate = 1, kUpdateOnly = 2 };

/// Held from the search for an asset's records to the saving of a new one, so that two runs cannot both add it.
CZthRecursiveLock g_catalogingLock;

/// Metadata of another file, or the journal of a catalog. That one comes and goes, and a catalog that has lost it may
/// be damaged, so there must be no record by which to move or delete it.
bool isSideFile(CAppEnv* env, IAssetAccess* asset) {
  const auto name = getAssetName(asset);
  return (name && name->endsWith(CXString(kCatalogExtension) + u"-journal")) || duIsMetadataAsset(env, asset);
}

// With no error pending this does nothing, so a failure without one adds no entry. An asset whose
// name cannot be had is collected under an empty one.
void collectUnderName(IAssetAccess* asset) {
  if (pendingErrorCode() != 0) uerCollectLastError(getAssetName(asset).value_or(CXString()));
}

}  // namespace

/// An asset that cannot be looked into has none. Its error, if it has one, is left pending.
template <class Visit>
bool CCataloger::forEachSubAsset(IAssetAccess* asset, const Visit& visit, bool mayAskUser, IAssetTag* record,
                                 KnownContents* known) {
  const CancelScope cancel(progress_ ? progress_->cancelToken() : std::stop_token());
  // To some parsers a disk that fails is the end of the list.
  int fault = 0;
  // Wraps the calls to the parser but not the visits, so a fault met while an inner asset is
  // cataloged is not put down to this container. The first fault of the whole walk is kept.
  const auto listening = [&](const auto& readOn) {
    const platform::ReadFaults faults;
    auto result = readOn();
    if (fault == 0) fault = faults.first();
    return result;
  };
  // Runs on every way out, and after the parser is released because it is declared before it. An
  // error already pending is left as it is. The walk can therefore return true with an error
  // pending, so callers that need completeness must check both.
  const ScopeGuard reportFault([&] {
    if (fault != 0 && pendingErrorCode() == 0) failToRead(asset, fault);
  });
  CInterfacePtr<IAssetParser> parser;
  if (!(flags_ & kCatalogingNoSubAssets)) parser = listening([&] { return parserOf(env_, asset); });
  const auto asking = parser && !mayAskUser ? parser.as<IAskingAssetParser>() : nullptr;
  // Has to come before the parser is first used for recognizing or listing, or it could ask in the
  // counting pass.
  if (asking) asking->AskNothing();
  // Must be done before the first visit, because addOrUpdate looks up the known records by
  // position during the visits. The assignment replaces the whole structure, so areListed can only
  // be set after it.
  if (parser && record && known) *known = listening([&] { return recognizeContents(parser, record); });
  if (parser && known) known->areListed = true;
  while (parser && !hasEnded()) {
    CInterfacePtr<IAssetAccess> inner;
    GUID relation;
    const HRESULT result = listening([&] { return parser->Next(inner.out(), &relation); });
    // S_FALSE is the normal end of the list and gives true, a failure code gives false. In both
    // cases a cancellation is looked for first.
    if (result != S_OK) {
      checkCanceled();
      // A plug-in's own window has a "Cancel" too, and it means the same.
      if (FAILED(result) && isPendingError(Error::kUserCancel)) cancelRun();
      return SUCCEEDED(result);
    }
    // Assets with another relation are passed over without a visit, so they do not advance the
    // position that catalogContents counts. A visit that returns false ends the walk, and its
    // siblings are not reached.
    if (relation == kContainmentRelation && !visit(inner)) return false;
  }
  return true;
}

// Offers the parser references to the assets that the records below this one stand for, and turns
// the indexes it returns into record IDs in list order. With IDs 12 and 15 and matches 1 and
// kNone, the result is 15 and 0, where 0 means that addOrUpdate has to search.
KnownContents CCataloger::recognizeContents(IAssetParser* parser, IAssetTag* record) {
  const auto recognizing = queryInterface<IRecognizingParser>(parser);
  if (!recognizing) return {};
  const SubAssetLinks links(env_, [this](int32_t id) { return fetchRecord(nullptr, id); });
  const auto below = links.recordsBelow(record);
  const std::vector<int32_t> ids(below.begin(), below.end());
  std::vector<CInterfacePtr<IAssetRef>> former;
  {
    const ErrorSilencer quiet;
    for (const int32_t id : ids) {
      CInterfacePtr<IAsset> asset;
      const auto inner = fetchRecord(nullptr, id);
      // A record that cannot be fetched still takes its place as null, since the indexes that come
      // back refer to positions in ids.
      former.push_back(inner ? innermostReference(env_, inner, &asset) : nullptr);
    }
  }
  std::vector<int32_t> matches;
  // What goes wrong here comes up again with the first asset.
  if (ids.empty() || FAILED(recognizing->Recognize(former, &matches))) return {};
  KnownContents known{.all = below};
  for (const int32_t index : matches) {
    known.records.push_back(index == IRecognizingParser::kNone ? 0 : ids.at(static_cast<size_t>(index)));
  }
  return known;
}

bool CCataloger::catalogAll(IAssetAccessCollection* assets, const Placement& place) {
  // The total is complete before the first asset is cataloged. A collection that cannot be counted
  // ends the run here, before anything is changed.
  if (progress_ && (countsAssets() || progress_->getCountingAssets())) {
    progress_->startCountingTotal();
    const bool counted = countAssetsToBeCataloged(assets);
    progress_->endCountingTotal();
    if (!counted) return false;
  }
  int32_t count = 0;
  if (FAILED(assets->GetCount(&count))) return false;
  const auto readAhead = newReadAhead(assets);
  // Declared after the object it points to, so the member is restored before the read-ahead is
  // destroyed.
  const ScopedValue duringRun(readAhead_, readAhead.get());
  const ScopeGuard finish([this] { centralFolder_->deleteSources(); });
  bool succeeded = true;
  std::vector<PutOff> putOff;
  met_.clear();
  const ScopedValue untilAllIsCataloged(notesMet_, true);
  {
    // Only while putOff_ is set can addOrUpdate put a file off. The scope ends before the second
    // pass, so each file there gets its decision and cannot be put off again.
    const ScopedValue untilAllAreMet(putOff_, &putOff);
    for (int32_t index = 0; index < count && !hasEnded(); ++index) {
      CInterfacePtr<IAssetAccess> asset;
      succeeded = SUCCEEDED(assets->GetItem(index, asset.out())) && catalogAnyAsset(nullptr, asset, place, false);
    }
  }
  // The turn is worked out anew because matching_ has now met the files of the whole walk. The
  // sort is stable: files A, B and C with turns 2, 1 and 2 are taken as B, A, C.
  for (PutOff& each : putOff) each.turn = matching_->turnAfterAll(each.file, each.turn);
  std::ranges::stable_sort(putOff, {}, &PutOff::turn);
  for (const PutOff& each : putOff) {
    if (hasEnded()) break;
    // Starts from a fresh placement with just the records and the category. No parent is lost by
    // that, as addOrUpdate puts off only files that have no parent asset.
    succeeded &= catalogAnyAsset(nullptr, each.file, {.records = place.records, .categoryID = each.categoryID}, false);
  }
  // After a run that ended early, a file that was not met may simply not have been reached, so
  // nothing may be concluded from its absence.
  if (!hasEnded()) matching_->noteGone();
  // One that was taken out of the central folder would still pass for the file of its former record.
  centralFolder_->deleteSources();
  describeRemainingCopies(matching_->madeOfGone());
  return succeeded;
}

// Null means that the walk goes on without reading ahead. That is also the answer when the option
// cannot be read, since an empty optional compares unequal to 0.
std::unique_ptr<ReadAhead> CCataloger::newReadAhead(IAssetAccessCollection* assets) {
  // A file that brings the process down can be excluded only if no other is being read at that time.
  if (decodingThreads_ <= 1 || integerOption(env_, option_id::kExcludeDamagedAssets) != 0) return nullptr;
  const auto willRead = [this](IAssetAccess* file) {
    AssetBaseInfo info;
    return willReadAsset(file, &info) ? std::optional(KnownState::toKeep(file, info.modificationID)) : std::nullopt;
  };
  const auto modificationID = [this](IAssetAccess* file) {
    CXString id;
    GetAssetModID(file, &id);
    return KnownState::toKeep(file, id);
  };
  return std::make_unique<ReadAhead>(env_, FileWalk(env_, assets, !(flags_ & kCatalogingNoSubAssets)),
                                     ReadAhead::Questions{willRead, modificationID}, decodingThreads_);
}

/// A forecast of what `addOrUpdate` decides. A wrong one costs only time.
bool CCataloger::willReadAsset(IAssetAccess* asset, AssetBaseInfo* info) {
  if (excluded_->isAssetExcluded(asset) || !GetAssetBaseInfo(asset, info)) return false;
  const auto action = integerOption(env_, option_id::kAddAndUpdate);
  // The same case in which addOrUpdate does without a search: duplicates are wanted, so the asset
  // is read whatever the catalog holds.
  if (action == kAddOnly && integerOption(env_, option_id::kHandleDuplicates) != 0) return true;
  Matches found;
  if (!searchCatalogForAsset(asset, *info, true, &found)) return false;
  if (found.records.empty()) return action != kUpdateOnly;
  if (action == kAddOnly || found.bySource) return false;
  // Only the first record found is looked at, which is enough for a forecast. If its state cannot
  // be determined, the answer is false.
  const auto record = fetchRecord(nullptr, found.records.front());
  bool upToDate = true;
  return record && checkAssetIsUpToDate(record, asset, info->modificationID, &upToDate) && !upToDate;
}

bool CCataloger::countAssetsToBeCataloged(IAssetAccessCollection* assets) {
  int32_t count = 0;
  if (FAILED(assets->GetCount(&count))) return false;
  for (int32_t index = 0; index < count && !hasEnded(); ++index) {
    CInterfacePtr<IAssetAccess> asset;
    if (FAILED(assets->GetItem(index, asset.out()))) return false;
    countAssetsToBeCataloged(asset);
  }
  return true;
}

// Containers do not count themselves, but what they hold does. A folder with one picture and an
// archive of three pictures gives 5: the picture, the archive and its three. The result is true
// even after an error, so that the siblings are still counted.
bool CCataloger::countAssetsToBeCataloged(IAssetAccess* asset) {
  if (!asset->IsContainer() && !isSideFile(env_, asset)) {
    progress_->increaseTotal();
    ++total_;
    report(nullptr, kAssetCounted, nullptr);
  }
  // What cannot be listed is reported when its turn comes, and passwords are asked for then.
  forEachSubAsset(
      asset, [this](IAssetAccess* inner) { return countAssetsToBeCataloged(inner); }, false);
  uerIgnoreError();
  return true;
}

// An ended run returns true, as an asset that was not reached has not failed. A pure container
// skips the first step and reaches its contents with an empty outcome, so nothing inside is linked
// to a record of it.
bool CCataloger::catalogAnyAsset(IAssetTag* existing, IAssetAccess* asset, const Placement& place, bool update) {
  if (hasEnded()) return true;
  // Comes before anything here reads the asset, so the read-ahead knows where the walk stands.
  if (readAhead_) readAhead_->arriveAt(asset);
  Outcome outcome;
  if (!asset->IsContainer()) {
    if (const auto result = catalogWithoutContents(existing, asset, place, update, &outcome)) return *result;
  }
  return catalogContents(asset, place, outcome, update);
}

/// Nothing when the contents have their turn, which they also have where the asset itself has failed.
std::optional<bool> CCataloger::catalogWithoutContents(IAssetTag* existing, IAssetAccess* asset, const Placement& place,
                                                       bool update, Outcome* outcome) {
  if (isSideFile(env_, asset)) return true;
  bool checkedIn = false;
  // An asset that is checked in here is finished: it gets neither a search for records nor a walk
  // over its contents.
  bool succeeded = tryToCheckInAsset(asset, &checkedIn);
  if (succeeded && !checkedIn) {
    succeeded = update && existing ? updateExistingRecord(existing, asset, outcome)
                                   : catalogSingleAsset(asset, place, update, outcome);
  }
  if (succeeded) {
    uerIgnoreError();
    // kAssetCounted marks a file that was put off. Its contents wait too, because the second pass
    // brings the file back together with them.
    return checkedIn || outcome->method == kAssetCounted || outcome->isHidden ? std::optional(true) : std::nullopt;
  }
  if (canceled_) return false;
  collectUnderName(asset);
  // A failed asset still has its contents walked, unless the run stops or a given record was to be
  // updated, where the failure is the answer.
  return stop_ || (update && existing) ? std::optional(false) : std::nullopt;
}

bool CCataloger::catalogContents(IAssetAccess* asset, const Placement& place, const Outcome& outcome, bool update) {
  const bool isFolder = asset->IsContainer();
  NewLinks found;
  KnownContents known;
  // A folder passes no parent asset, so its files are treated as assets of their own. Any other
  // asset passes itself and its record, to which its contents are linked. The visits fill found
  // and read known through the pointers, so both must outlive the walk.
  Placement inside{
      place.records,           isFolder ? nullptr : asset, outcome.record, place.parentCopied || outcome.copy,
      update || place.isAgain, place.categoryID,           &found,         &known};
  // A visit can return true although something inside has failed, so only a comparison of this
  // count tells whether all went well.
  const int32_t failuresBefore = failures_;
  Placement inSubfolder = inside;
  if (flags_ & kCatalogingCategoryIsFolder) inSubfolder.categoryID = kNoCategory;
  const auto visit = [&](IAssetAccess* inner) {
    const bool succeeded =
        catalogAnyAsset(nullptr, inner, isFolder && inner->IsContainer() ? inSubfolder : inside, false);
    // Counts failed assets as well, because known.records has an entry for each listed asset and
    // the later ones would otherwise get the wrong record.
    ++inside.position;
    return succeeded;
  };
  const bool walked = forEachSubAsset(asset, visit, true, isFolder ? nullptr : outcome.record.get(), &known);
  // The links gathered during the walk are saved together after it, even if it broke off, so what
  // was cataloged until then still gets its link.
  const bool linked =
      found.empty() || addContainmentLinks(env_, outcome.record, record_field_uid::kRelatedSubAssets, found);
  if (linked && !found.empty() && outcome.original)
    describeContentsLike(outcome.record, outcome.original, /*areNew=*/true);
  const bool listed = walked && linked;
  // A disk fault can end the list and still let the walk return true. Such a list counts as listed
  // but not as complete.
  const bool complete = listed && pendingErrorCode() == 0;
  if (!complete && !canceled_) {
    ++failures_;
    if (isFolder && pendingErrorCode() != 0) report(place.records, kAssetFailed, asset);
    collectUnderName(asset);
  }
  // Everything below draws conclusions from a full walk, which a stopped or canceled one does not
  // give.
  if (stop_ || canceled_) return listed;
  if (isFolder && complete) {
    matching_->addWalked(asset);
    completeFolderCategory({.env = env_, .catalog = catalog_, .categories = categoriesInUse_, .asset = asset});
  }
  // A record whose asset was not met counts as gone only if the list was read to its end and
  // nothing in it failed. If one of three assets fails, failures_ is higher than before and no
  // record is touched.
  if (complete && known.areListed && outcome.record && !isFolder && failures_ == failuresBefore && !hasEnded()) {
    noteGoneContents(outcome.record, found);
  }
  // An archive that is empty for a moment can't tell what it holds.
  if (seenRecords_ && !known.areListed && outcome.record && !isFolder) {
    seenRecords_->merge(
        SubAssetLinks(env_, [this](int32_t id) { return fetchRecord(nullptr, id); }).recordsBelow(outcome.record));
  }

  // The source may go only after its contents have been cataloged without a failure, since they
  // are read from it. What lies inside another asset has no source of its own to delete.
  if (complete && failures_ == failuresBefore && outcome.copy && !update && !place.parentAsset) {
    centralFolder_->deleteSourceIfWanted(*outcome.copy);
  }
  // Outside an update, an unreadable container still returns true. A false would end the walk of
  // the parent and leave its remaining assets uncataloged.
  return listed || !update;
}

// Works on the given record without a search. If the file may lie elsewhere, updateAssetInCatalog
// is not called, unchanged keeps its initial true and the asset ends as ignored.
bool CCataloger::updateExistingRecord(IAssetTag* record, IAssetAccess* asset, Outcome* outcome) {
  CXString modificationID;
  bool unchanged = true;
  outcome->record = record;
  if (progress_) progress_->startCatalogingAsset(getAssetName(asset).value_or(CXString()));
  const bool succeeded =
      GetAssetModID(asset, &modificationID) &&
      (KnownState(env_, catalog_, queryInterface<IAssetInformation>(record)).mayLieElsewhere(asset, modificationID) ||
       updateAssetInCatalog(record, asset, nullptr, modificationID, {}, &unchanged));
  const assetProcessingMethod success = unchanged ? kAssetIgnored : kAssetUpdated;
  if (progress_) progress_->endCatalogingAsset(succeeded ? success : kAssetFailed);
  return succeeded;
}

bool CCataloger::catalogSingleAsset(IAssetAccess* asset, const Placement& place, bool update, Outcome* outcome) {
  const auto name = getAssetName(asset);
  if (name) {
    if (progress_) progress_->startCatalogingAsset(*name);
    ++processed_;
  }
  bool succeeded = name && addOrUpdate(asset, *name, place, update, outcome);
  // A busy catalog is no failure yet: the decision is made again from the start for as long as the
  // wait succeeds. The old error and outcome are cleared first, so nothing of the failed attempt
  // shows in the next.
  while (!succeeded && name && isCatalogBusy() && waitUntilAccessible()) {
    uerIgnoreError();
    *outcome = {};
    succeeded = addOrUpdate(asset, *name, place, update, outcome);
  }
  if (!succeeded) {
    *outcome = {};
    ++failures_;
    if (!canceled_) {
      report(place.records, kAssetFailed, asset);
      collectUnderName(asset);
    }
  }
  // A file put off comes through here again in the second pass. Taking back the increment keeps it
  // from being counted twice.
  if (outcome->method == kAssetCounted) --processed_;
  if (progress_) progress_->endCatalogingAsset(outcome->method);
  return succeeded;
}

bool CCataloger::addOrUpdate(IAssetAccess* asset, const CXString& name, const Placement& place, bool update,
                             Outcome* outcome) {
  const std::scoped_lock oneAtATime(g_catalogingLock);
  if (excluded_->isAssetExcluded(asset)) return fail(CatalogingError::kAssetExcluded, name);
  const auto excludeDamaged = integerOption(env_, option_id::kExcludeDamagedAssets);
  // The entry is made before the asset is read, so a file that brings the process down is already
  // in the list by then.
  ProvisionalExclusion exclusion(env_);
  if (!excludeDamaged || (*excludeDamaged && !exclusion.addAssetToExcludedList(asset))) return false;

  const auto action = update ? kAddAndUpdate : integerOption(env_, option_id::kAddAndUpdate);
  const auto addDuplicates = update || place.isAgain ? 0 : integerOption(env_, option_id::kHandleDuplicates);
  // Asks whether the options could be read, not whether they are 0: kAddOnly is 0 and passes, as
  // does an addDuplicates of 0.
  if (!action || !addDuplicates) return false;

  // While somebody moves the file, its record names one of two places, and may change from one to the other during the
  // search.
  const auto path = place.parentAsset ? std::nullopt : localFilePath(asset);
  auto otherPlace = path ? MovingFile::otherPlaceOf(nativePath(*path)) : std::nullopt;
  AssetBaseInfo info;
  Matches found;
  // Tells whether the asset should be matched with existing records at all. Adding only, with
  // duplicates wanted, skips the search and leads to a new record. With kAddAndUpdate the search
  // is made even if duplicates are wanted.
  const bool hasOneRecord = !(action == kAddOnly && *addDuplicates) && hasUsableIdentityField();
  if (hasOneRecord) {
    if (!GetAssetBaseInfo(asset, &info)) return false;
    if (place.parentAsset) info.name.clear();
    const KnownContents* const known = place.known;
    // With known records 15 and 0, the first inner asset takes record 15 without a search. The
    // second is searched for because of the 0, and a third because the list has no entry for it.
    if (known && place.position < known->records.size() && known->records[place.position] != 0) {
      found.records = {known->records[place.position]};
    } else if (!searchRecordsOf(asset, info, true, place, &found)) {
      return false;
    }
    const auto follow = [this](int32_t id) { return matching_->followCopy(id); };
    // count_if calls followCopy for every ID, where any_of would stop at the first success and
    // leave the others unfollowed. After one success the search is repeated, as its result is out
    // of date.
    if (!place.parentAsset && std::ranges::count_if(found.withoutCopy, follow) > 0) {
      found = {};
      if (!searchRecordsOf(asset, info, true, place, &found)) return false;
    }
  }
  followSources(asset, &found);
  if (found.records.empty() && hasOneRecord && path) {
    // Asked a second time because the move may have begun during the search.
    if (!otherPlace) otherPlace = MovingFile::otherPlaceOf(nativePath(*path));
    const auto isRecorded = [this](IAssetAccess* file) {
      const ErrorSilencer quiet;
      return file && recordsOfAsset(env_, catalog_, categories_, file) != std::vector<int32_t>();
    };
    // A record at either place belongs to this file, and adding one now would make a second. The
    // asset itself is asked again because its record may have changed to this place since the
    // search.
    if (otherPlace && (isRecorded(matching_->fileAt(*otherPlace)) || isRecorded(asset))) {
      outcome->method = kAssetIgnored;
      report(place.records, kAssetIgnored, asset);
      return true;
    }
  }
  if (found.records.empty() && hasOneRecord && hasHiddenRecord(asset, info, place)) {
    *outcome = {.method = kAssetIgnored, .isHidden = true};
    report(place.records, kAssetIgnored, asset);
    return true;
  }
  if (found.records.empty() && hasOneRecord && !place.parentAsset) found.records = matching_->recordsLeadingTo(asset);
  // Of what is copied to the central folder, the copies have the records.
  if (found.records.empty() && hasOneRecord && putOff_ && !place.parentAsset &&
      (!centralFolder_->copiesAssets() || centralFolder_->holds(asset))) {
    // Reached only when no record was found by any means so far. The file goes on the list with
    // its category, and kAssetCounted tells the callers to leave it and its contents alone for
    // now.
    const auto turn = matching_->turnOf(asset, info.modificationID);
    if (turn != Turn::kAtOnce) {
      putOff_->push_back({asset, place.categoryID, turn});
      outcome->method = kAssetCounted;
      return true;
    }
  }
  // Once the file has been followed, the earlier empty result no longer holds, so the records are
  // searched for again and their sources followed as after the first search.
  if (found.records.empty() && hasOneRecord && !place.parentAsset && matching_->follow(asset, /*hasRecord=*/false)) {
    found = {};
    if (!searchRecordsOf(asset, info, true, place, &found)) return false;
    followSources(asset, &found);
  }
  if (found.records.empty()) {
    if (action == kUpdateOnly) return fail(CatalogingError::kNotCatalogedYet, name);
    if (const auto copy = place.parentAsset ? nullptr : centralFolder_->findRecordedCopy(asset)) {
      outcome->method = kAssetIgnored;
      // Handing on the copy without a record lets catalogContents offer the source for deletion
      // once the contents are done.
      outcome->copy = copy;
      report(place.records, kAssetIgnored, asset);
      return true;
    }
    const bool added = addAssetToCatalog(asset, place, hasOneRecord ? &info : nullptr, &found, outcome);
    // Somebody may have brought back what has gone from the central folder.
    if (added && found.records.empty() && hasOneRecord && outcome->copy) noteMet(asset, idOf(outcome->record));
    // Adding can also come upon existing records and put them in found. Control then goes on
    // below, as if the search had found them.
    if (found.records.empty()) return added;
  }

  outcome->method = kAssetIgnored;
  bool isRenumbered = false;
  const bool succeeded = action == kAddOnly
                             ? linkFoundRecords(asset, info.modificationID, found, place, outcome, &isRenumbered)
                             : updateFoundRecords(asset, info.modificationID, found, place, outcome, &isRenumbered);
  // The record found belongs to another file, so the outcome is thrown away and the whole decision
  // made once more. looksAgain_ limits this to one repetition, after which the asset is ignored.
  // The nested call takes the lock again, which works only because it is recursive.
  if (isRenumbered) {
    *outcome = {.method = kAssetIgnored};
    if (looksAgain_) {
      report(place.records, kAssetIgnored, asset);
      return true;
    }
    const ScopedValue once(looksAgain_, true);
    return addOrUpdate(asset, name, place, update, outcome);
  }
  if (succeeded && outcome->method == kAssetIgnored) report(place.records, kAssetIgnored, asset);
  // Only an unambiguous match is noted: exactly one record, and one found by the asset itself, not
  // by its source.
  if (succeeded && hasOneRecord && !found.bySource && found.records.size() == 1) noteMet(asset, found.records.front());
  return succeeded;
}

void CCataloger::noteMet(IAssetAccess* asset, int32_t recordID) {
  if (!notesMet_) return;
  auto size = KnownState::sizeOf(asset).value_or(0);
  // Many documents hold assets of their own.
  const auto document = size == 0 ? fileStatusOf(asset) : std::nullopt;
  if (document && document->kind == platform::FileKind::kRegular) size = document->size;
  // Assets of unknown or zero size are left out. Larger sizes are capped to fit the field:
  // 3,000,000,000 becomes 2,147,483,647, so all sizes from there up look equal.
  if (size != 0) met_.push_back({static_cast<int32_t>(std::min<uint64_t>(size, INT32_MAX)), recordID});
}

/// A source whose copy has gone must not pass for one that is safe there.
bool CCataloger::canOpenCopies(const Matches& found) {
  // Opens each copy as a test. A record that was deleted in the meantime does not count against
  // the others, but one whose copy cannot be opened makes the whole answer false.
  return !found.bySource || std::ranges::all_of(found.records, [this](int32_t id) {
    const auto record = fetchRecord(nullptr, id);
    return record ? accessOf(env_, record) != nullptr : wasDeletedMeanwhile();
  });
}

/// Whether another file has come to the place of the record's own one, which is the copy if that was found by its
/// source.
bool CCataloger::hasOtherFile(IAssetTag* record, IAssetAccess* asset, const CXString& modificationID, bool bySource) {
  if (!bySource) return matching_->isOfOther(record, asset, modificationID);
  // The state compared is that of the copy, since modificationID belongs to the source. A copy
  // that cannot be opened gives false, so it does not count as another file.
  const ErrorSilencer quiet;
  const auto copy = accessOf(env_, record);
  CXString state;
  return copy && GetAssetModID(copy, &state) && matching_->isOfOther(record, copy, state);
}

/// Otherwise, the next version of the file would pass for another one.
void CCataloger::noteReturned(IAssetAccess* file, const CXString& modificationID, const std::vector<int32_t>& records) {
  const ErrorSilencer quiet;
  for (const int32_t id : records) {
    const auto record = fetchRecord(nullptr, id);
    bool unchanged = false;
    // Only a record marked as gone whose state still matches the file is brought up to date. It is
    // a best effort: errors are silenced and the records that fail are passed over.
    if (record && hasGone(env_, record) && checkAssetIsUpToDate(record, file, modificationID, &unchanged) &&
        unchanged) {
      updateAssetInCatalog(record, file, nullptr, modificationID, {}, &unchanged);
    }
  }
}

bool CCataloger::linkFoundRecords(IAssetAccess* asset, const CXString& modificationID, const Matches& found,
                                  const Placement& place, Outcome* outcome, bool* isRenumbered) {
  if (!canOpenCopies(found)) return false;
  *isRenumbered = std::ranges::any_of(found.records, [&](int32_t id) {
    const ErrorSilencer quiet;
    const auto record = fetchRecord(nullptr, id);
    return record && hasOtherFile(record, asset, modificationID, found.bySource);
  });
  // Leaves before the records are marked as seen or linked, because they do not belong to this
  // asset.
  if (*isRenumbered) return true;
  if (!found.bySource) noteReturned(asset, modificationID, found.records);
  if (seenRecords_) seenRecords_->insert(found.records.begin(), found.records.end());
  if (!place.parentAsset || !place.parentRecord) return true;
  // Each record found is linked to the parent, but the outcome keeps the last one. With records 4
  // and 9, the contents of this asset go under 9.
  for (const int32_t id : found.records) {
    outcome->record = fetchRecord(place.records, id);
    if (!outcome->record || !postProcessSaveAssetTag(outcome->record, asset, place)) return false;
  }
  return true;
}

bool CCataloger::updateFoundRecords(IAssetAccess* asset, const CXString& modificationID, const Matches& found,
                                    const Placement& place, Outcome* outcome, bool* isRenumbered) {
  for (const int32_t id : found.records) {
    const auto record = fetchRecord(place.records, id);
    if (!record && wasDeletedMeanwhile()) continue;
    if (!record) return false;
    *isRenumbered = hasOtherFile(record, asset, modificationID, found.bySource);
    if (*isRenumbered) return true;
    // A record found by its source describes the copy, so the copy is brought up to date from the
    // asset first and the record then updated from the copy. Its state is read after the refresh,
    // as the one before would be out of date.
    const auto own = found.bySource ? accessOf(env_, record) : CInterfacePtr(asset);
    CXString ownState = modificationID;
    bool refreshed = false;
    bool unchanged = false;
    if (!own ||
        (found.bySource &&
         (!refreshCopy(record, asset, modificationID, own, &refreshed) || !GetAssetModID(own, &ownState))) ||
        !updateAssetInCatalog(record, own, nullptr, ownState, place, &unchanged)) {
      // Another client that catalogs the same folder may have given way with the record.
      const SavedError fetching = SavedError::of([&] { fetchRecord(nullptr, id); });
      // The record is fetched again just for its error. If it no longer exists, the failed update
      // does not matter and the next record is taken; otherwise the update has failed.
      if (!meansNoSuchRecord(fetching.code())) return false;
      uerIgnoreError();
      continue;
    }
    outcome->record = record;
    // A refreshed copy counts as an update even if the record itself needed no change. An
    // untouched record leaves the method at kAssetIgnored, which the caller then reports once for
    // the asset.
    if (unchanged && !refreshed) continue;
    outcome->method = kAssetUpdated;
    report(place.records, kAssetUpdated, asset, id);
  }
  return true;
}
