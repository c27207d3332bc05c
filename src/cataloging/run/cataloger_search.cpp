// Finds the records that an asset has already: indexed fields select candidates, and their references decide.
#include <algorithm>
#include <array>

#include "base/file/path.h"
#include "base/pack/pack_types.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/central_folder.h"
#include "cataloging/run/container_check.h"
#include "cataloging/run/file_matching.h"
#include "cataloging/run/known_state.h"
#include "cataloging/run/other_photo.h"
#include "cataloging/run/sub_asset_links.h"
#include "cataloging/tag/cataloger_asset_tag.h"
#include "interfaces/assets/zip_assets.h"
#include "interfaces/database/hidden_assets.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/values/record.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/saving/related_records.h"
#include "operations/selection/asset_copy.h"
#include "operations/selection/asset_files.h"
#include "platform/gui/composed_text.h"
#include "platform/media/photo_moment.h"
#include "platform/system/file_on_disk.h"
#include "services/databases/catalog_utilities.h"

using namespace cataloging;
using namespace record_field_uid;

namespace {

// Gives no number both when the layout lacks the field and when asking for its number fails, so
// callers treat the two alike and pass over a field that this catalog doesn't have.
std::optional<int32_t> fieldID(ITableLayout* layout, const GUID& field) {
  int32_t id = 0;
  if (!hasField(layout, field) || FAILED(layout->getFieldID(field, &id))) return std::nullopt;
  return id;
}

// Adds one condition, joined by "or" unless told otherwise. It also fails when the layout lacks
// the field, so callers that can do without a field check it beforehand. The size is in bytes,
// which is why callers with text multiply its length by `sizeof(char16_t)`.
bool allow(IQuery* query, ITableLayout* layout, const GUID& field, QueryOperator op, FourCC type, const void* value,
           size_t size, Combination combination = Combination::kOr) {
  const auto id = fieldID(layout, field);
  return id &&
         SUCCEEDED(query->addFieldCondition(combination, *id, nullptr, op, type, value, static_cast<int32_t>(size)));
}

/// In which the file was written. Whoever reaches it over the network sees a coarser time than on its own computer.
std::u16string_view secondIn(const CXString& modificationID) {
  // Without a point, `find` gives `npos` and the whole text stays; "a.b" becomes "a". The result
  // is a view into the argument, which has to outlive it.
  return modificationID.view().substr(0, modificationID.view().find(u'.'));
}

/// Fits an unchanged file that is reached by another path than its record names, as through a link or a share, or after
/// its folder has been renamed in case or has come back from a system that writes accents apart.
bool allowSameFile(IQuery* query, ITableLayout* layout, const AssetBaseInfo& info, uint64_t fileSize) {
  const CXString name = gui::composedText(info.name);
  // The condition takes a signed number of 32 bits. Files of 3,000,000,000 and 5,000,000,000 bytes
  // both become 2,147,483,647 and so select each other; the references decide between them later.
  const auto size = static_cast<int32_t>(std::min<uint64_t>(fileSize, INT32_MAX));
  const auto allowText = [&](const GUID& field, QueryOperator op, std::u16string_view text, Combination combination) {
    return allow(query, layout, field, op, pack_type::kUnicode, text.data(), text.size() * sizeof(char16_t),
                 combination);
  };
  // Read from left to right, this is second and size and name, and the numbers that
  // `candidateQuery` adds by "or" remain alternatives to it. Placed behind a number, it would read
  // ((number or second) and size) and name, and a record with the right number would also need the
  // right size.
  return allowText(kAssetModificationID, QueryOperator::kBeginsWith, secondIn(info.modificationID), Combination::kOr) &&
         allow(query, layout, kDataSize, QueryOperator::kEqual, pack_type::kLong, &size, sizeof size,
               Combination::kAnd) &&
         allowText(kAssetName, QueryOperator::kEqual, name.view(), Combination::kAnd);
}

/// What finds the records of the asset, for a server that looks among those that its user does not see.
CInterfacePtr<IPack> describeForServer(ITableLayout* layout, IAssetAccess* asset, const AssetBaseInfo& info) {
  // Reads the number without a check, so callers must have made sure that `info.assetID` is there.
  const auto marks = packs::record(record_field_id::kAssetID, *info.assetID);
  const auto file = fileStatusOf(asset);
  // Time, size and name are given together or not at all, as in `allowSameFile`: one of them alone
  // would fit too many files.
  const bool isKnownByState = file && !info.name.isEmpty() && !info.modificationID.isEmpty() &&
                              isIndexed(layout, kAssetModificationID) && isIndexed(layout, kDataSize) &&
                              isIndexed(layout, kAssetName);
  // Each group is either left out for a reason, such as a field without an index, or has to be put
  // in successfully. If putting one in fails, the result is null instead of a description that
  // would find less than it should.
  const bool isComplete =
      marks &&
      (!info.fileIdentifier || !isIndexed(layout, kUnixFileIdentifier) ||
       packs::put(marks, record_field_id::kUnixFileIdentifier, *info.fileIdentifier)) &&
      (!isKnownByState ||
       packs::put(marks, record_field_id::kAssetModificationID, info.modificationID, record_field_id::kDataSize,
                  static_cast<int32_t>(std::min<uint64_t>(file->size, INT32_MAX)), record_field_id::kAssetName,
                  CXString(gui::composedText(info.name)))) &&
      (!fieldID(layout, kFolderName) ||
       packs::put(marks, record_field_id::kFolderName, CXString(gui::composedText(info.folder))));
  return isComplete ? marks : nullptr;
}

/// The same for what lies inside another asset. Its number counts from the path on this computer, so it is found by the
/// record of that one.
CInterfacePtr<IPack> describeForServer(ITableLayout* layout, IAssetAccess* asset, const AssetBaseInfo& info,
                                       IAssetTag* container) {
  // Null here means that the asset can't be described by name and time, either because it lacks
  // one of them or because their fields have no index.
  const auto name = getAssetName(asset);
  const bool isKnown = name && !info.modificationID.isEmpty() && isIndexed(layout, kAssetModificationID) &&
                       isIndexed(layout, kAssetName);
  return isKnown ? packs::record(record_field_id::kRelatedMasterAssets, idOf(container),
                                 record_field_id::kAssetModificationID, info.modificationID,
                                 record_field_id::kAssetName, CXString(gui::composedText(*name)))
                 : nullptr;
}

/// Thousands of folders may come out of an archive with equal files. To resolve all their references for each file
/// would take ever longer.
constexpr int32_t kMostCandidates = 100;

// Tells `candidateQuery` whether to add the condition by second, size and name.
// `searchCatalogForAsset` allows it first and drops it when too many records fit.
enum class OtherPaths { kIgnored, kAllowed };

/// The numbers are digests of the asset's path. The name alone selects only when no number can: it is shared by too
/// many records, and is compared afterwards.
CInterfacePtr<IQuery> candidateQuery(ITableLayout* layout, IAssetAccess* asset, const AssetBaseInfo& info,
                                     bool alsoBySource, OtherPaths otherPaths) {
  // Null means that the query could not be built, and the search then fails. An asset that nothing
  // can select gets a query for no records instead, which is a valid answer.
  const auto query = newRecordQuery(QueryType::kByConditions);
  if (!query) return nullptr;
  const auto areIndexed = [&](std::initializer_list<GUID> fields) {
    return std::ranges::all_of(fields, [&](const GUID& field) { return isIndexed(layout, field); });
  };
  // This comes first, since conditions are joined from left to right.
  const auto file = otherPaths == OtherPaths::kAllowed ? fileStatusOf(asset) : std::nullopt;
  if (file && !info.name.isEmpty() && !info.modificationID.isEmpty() &&
      areIndexed({kAssetModificationID, kDataSize, kAssetName}) && !allowSameFile(query, layout, info, file->size)) {
    return nullptr;
  }
  // The same number is looked up in two fields: `kAssetID` finds the record of the asset itself,
  // `kSourceAssetID` the records of copies made from it. A number that is missing, or whose field
  // has no index, is skipped below.
  const std::pair<GUID, std::optional<uint32_t>> numbers[] = {
      {kAssetID, info.assetID},
      {kUnixFileIdentifier, info.fileIdentifier},
      {kSourceAssetID, alsoBySource ? info.assetID : std::nullopt}};
  // Counts the numbers alone, not the condition by second, size and name. If no number selects,
  // the name is therefore still added as a further alternative to that condition.
  bool selects = false;
  for (const auto& [field, number] : numbers) {
    if (!number || !isIndexed(layout, field)) continue;
    if (!allow(query, layout, field, QueryOperator::kEqual, pack_type::kLong, &*number, sizeof *number)) return nullptr;
    selects = true;
  }
  if (selects) return query;
  // Nothing is lost by giving up the query built so far: `allowSameFile` added its conditions only
  // if there was a name and an index for it, and then this line isn't taken.
  if (info.name.isEmpty() || !isIndexed(layout, kAssetName)) return newRecordQuery(QueryType::kNoRecords);
  // A record without a name can't be ruled out by it, so it becomes a candidate too. `mayBeNamed`
  // lets it pass for the same reason, and its reference decides.
  const bool built = allow(query, layout, kAssetName, QueryOperator::kHasNoValue, pack_type::kUnicode, nullptr, 0) &&
                     allow(query, layout, kAssetName, QueryOperator::kEqual, pack_type::kUnicode, info.name.data(),
                           info.name.length() * sizeof(char16_t));
  return built ? query : nullptr;
}

// A true result also means that `field` holds a number, so callers may read `*field` after it. A
// question that fails counts as no value.
bool has(IRecord* record, std::optional<int32_t> field) {
  bool present = false;
  return field && SUCCEEDED(record->hasValue(*field, &present)) && present;
}

// Rules a record out only when both names are known and differ. An empty, missing or unreadable
// name lets it pass, and "Photo.JPG" fits "photo.jpg", since the reference is compared as well.
bool mayBeNamed(IRecord* record, std::optional<int32_t> field, const CXString& name) {
  CXString stored;
  return name.isEmpty() || !has(record, field) || FAILED(record->getString(*field, &stored)) ||
         CXString(gui::composedText(stored)).equals(gui::composedText(name), kCompareIgnoreCase);
}

std::vector<uint8_t> referenceIn(IRecord* record, std::optional<int32_t> field) {
  int32_t size = 0;
  // The first call, without a buffer, asks for the size, and the second fills a buffer of that
  // size. Every failure gives an empty reference, which `refersTo` takes as leading nowhere.
  if (!has(record, field) || FAILED(record->getBytes(*field, nullptr, &size))) return {};
  std::vector<uint8_t> reference(size);
  return SUCCEEDED(record->getBytes(*field, reference.data(), &size)) ? reference : std::vector<uint8_t>();
}

// Asks `mayReferTo` first, so that a reference is resolved only if it hasn't been ruled out. One
// that can't be resolved is an ordinary answer here and not an error to report.
bool refersTo(CAppEnv* env, ContainerCheck& containers, std::span<const uint8_t> reference, IAssetAccess* asset) {
  const ErrorSilencer quiet;
  return !reference.empty() && containers.mayReferTo(reference, asset) &&
         isSameAsset(accessOf(loadAsset(env, reference)), asset);
}

// Null stands for a file that can't be reached by its reference. Callers take this as a copy or a
// source that has gone.
CInterfacePtr<IAssetAccess> open(CAppEnv* env, std::span<const uint8_t> reference) {
  const ErrorSilencer quiet;
  return accessOf(loadAsset(env, reference));
}

// Gives 0 if the number can't be read. Where a wrong number would do harm, as in the lists of
// found records, callers ask the record itself and stop on failure.
int32_t idOf(IRecord* record) {
  int32_t id = 0;
  return SUCCEEDED(record->getRecordID(&id)) ? id : 0;
}

/// What the record knows of the file that was copied.
CXString sourceStateIn(IRecord* record, std::optional<int32_t> field) {
  const ErrorSilencer quiet;
  CXString state;
  return has(record, field) && SUCCEEDED(record->getString(*field, &state)) ? state : CXString();
}

/// As on a card, which gives all names anew.
bool isNextPhoto(IAssetAccess* file, const std::string& former) {
  // True only if both files tell their moment and the two differ even when their clocks may be
  // hours apart. Without a moment on either side nothing speaks for another photo, and the answer
  // is false.
  const auto path = localFilePath(file);
  const std::string moment = path ? media::photoMomentOf(nativePath(*path)) : std::string();
  const std::string known = moment.empty() ? std::string() : media::photoMomentOf(former);
  return !known.empty() && !media::areOfOneMoment(known, moment, media::Clocks::kMayBeHoursApart);
}

/// Whether the file has only been copied from the source that the record knows, and that has gone, as with its disk.
bool hasComeFromSource(CAppEnv* env, std::span<const uint8_t> source, IAssetAccess* file, IAssetAccess* copy) {
  const auto path = localFilePath(file);
  const auto copyPath = copy ? localFilePath(copy) : std::nullopt;
  // Both files have to be at hand for the comparisons below, so a copy that has gone gives false.
  if (!path || !copyPath) return false;
  const std::string present = nativePath(*path);
  const std::string copied = nativePath(*copyPath);
  // A source that still opens speaks against a move: this file is then just one more copy. The
  // exception is a source path that now holds another photo than the one copied, so that it no
  // longer tells where the copied file went.
  if (const auto there = open(env, source); there && !isNextPhoto(there, copied)) return false;
  const auto status = fileStatusOf(file);
  const auto ofCopy = fileStatusOf(copy);
  // A status that can't be read counts as edited, so that size and time don't stand as proof and
  // the contents decide.
  const bool isEdited =
      !status || !ofCopy || status->size != ofCopy->size || status->modified.seconds != ofCopy->modified.seconds;
  // Letters out of an archive may all have one time.
  if (!isEdited && isWorkedOn(platform::fileName(present))) return holdSameBytes(present, copied);
  // Reached by edited files and by those whose name `isWorkedOn` doesn't pick. They pass unless
  // they are found to show something else, and even then if both hold the same picture.
  return !showAnother(present, copied, /*isSameFile=*/false) || holdSamePicture(present, copied);
}

/// What may be copies of a file that somebody has renamed or moved since. People rename folders more than files, and
/// work on the copies. Those that nobody has changed have the source's time, as exactly as their disk keeps it. The
/// others may know the file by the number of the place where it lay.
CInterfacePtr<IQuery> copiesQuery(ITableLayout* layout, const AssetBaseInfo& info, uint64_t fileSize, bool byName,
                                  std::optional<int32_t> formerNumber) {
  // The conditions join from left to right as ((second and size) or source name) or former number.
  // The "and" has to come directly after the second; after the name it would demand the size from
  // renamed and edited copies too. Without `byName` the other alternatives remain.
  const auto query = newRecordQuery(QueryType::kByConditions);
  const auto size = static_cast<int32_t>(std::min<uint64_t>(fileSize, INT32_MAX));
  const auto allowText = [&](const GUID& field, QueryOperator op, std::u16string_view text) {
    return allow(query, layout, field, op, pack_type::kUnicode, text.data(), text.size() * sizeof(char16_t));
  };
  const bool isBuilt =
      query && allowText(kAssetModificationID, QueryOperator::kBeginsWith, secondIn(info.modificationID)) &&
      allow(query, layout, kDataSize, QueryOperator::kEqual, pack_type::kLong, &size, sizeof size, Combination::kAnd) &&
      (!byName || allowText(kSourceAssetName, QueryOperator::kEqual, info.name.view())) &&
      (!formerNumber || allow(query, layout, kSourceAssetID, QueryOperator::kEqual, pack_type::kLong, &*formerNumber,
                              sizeof *formerNumber));
  return isBuilt ? query : nullptr;
}

/// Whether the record's asset is a copy of another photo, which lay here before the folder was filled anew.
bool holdsFormerPhoto(CAppEnv* env, IRecord* record, std::optional<int32_t> stateField,
                      std::optional<int32_t> referenceField, IAssetAccess* source, const CXString& sourceState) {
  const ErrorSilencer quiet;
  CXString state;
  // Kept apart from the text, since a record without a state must not be judged by it. Such a
  // record can still be judged by comparing the two files.
  const bool knowsState = has(record, stateField) && SUCCEEDED(record->getString(*stateField, &state));
  const CXString present = KnownState::describeSource(source, sourceState);
  const auto status = fileStatusOf(source);
  // The source is still the one that was copied, or it is empty or can't be read and so shows
  // nothing. Past this line a known state is one that differs from the present source, which is
  // why a missing copy can be answered with `knowsState` alone.
  if ((knowsState && KnownState::isCopiedSource(state, present)) || !status || status->size == 0) return false;
  const auto sourcePath = localFilePath(source);
  const auto copy = accessOf(loadAsset(env, referenceIn(record, referenceField)));
  // A copy that has gone can't tell any more, and what lies here now needs one.
  if (!copy) return knowsState;
  const auto copyPath = localFilePath(copy);
  return sourcePath && copyPath &&
         showAnother(nativePath(*sourcePath), nativePath(*copyPath), KnownState::isCopiedFile(state, present));
}

}  // namespace

// Decides whether the record of something that lay here before is still the record of this
// document, because a program has saved it as a new file. `searchCatalogForAsset` asks this for
// one record, and only after it has taken no other.
bool CCataloger::isSavedAnew(IAssetAccess* source, IRecord* record, std::span<const uint8_t> copyReference) {
  const ErrorSilencer quiet;
  const auto copied = loadAsset(env_, copyReference);
  const auto copy = accessOf(copied);
  const auto sourcePath = localFilePath(source);
  const auto copyPath = copy ? localFilePath(copy) : std::nullopt;
  if (!sourcePath || !copyPath) return false;
  const std::string path = nativePath(*sourcePath);
  const std::string former = nativePath(*copyPath);
  // XMP files are judged by the photo they describe, and none of the comparisons below is made for
  // them.
  if (isXmpFile(source)) return centralFolder_->describeSamePhoto(path, former);
  if (!media::photoMomentOf(path).empty() && !media::photoMomentOf(former).empty()) return false;  // Of two photos.
  const auto document = assetOf(env_, source);
  nameDiskIn(catalog_, document);
  const std::string origin = originOf(document);
  // Two documents without an origin would compare as equal, so an empty one must not count. The
  // pictures are compared only if the origins don't settle it, and what the record has shown comes
  // last.
  return (!origin.empty() && origin == originOf(copied)) || holdSamePicture(path, former) ||
         matching_->holdsShownOf(idOf(record), former, path);
}

// True if both the source and the copy have changed since the copying and their bytes differ. If
// either can't be reached, or the source is empty, it is false, and the record may be taken.
bool CCataloger::hasOwnEdits(IRecord* found, IAssetAccess* source, const CXString& sourceState) {
  const ErrorSilencer quiet;
  int32_t id = 0;
  // The records from the browsers were asked for a few fields. The comparison of states needs the
  // others too, so the record is fetched again by its number.
  const auto record = SUCCEEDED(found->getRecordID(&id)) ? fetchRecord(nullptr, id) : nullptr;
  const auto copy = record && localFilePath(source) ? accessOf(env_, record) : nullptr;
  const auto status = fileStatusOf(source);
  CXString copyState;
  // The bytes come last, so that both files are read only if the states say that both have
  // changed. Equal bytes mean that the same edit has reached both.
  return copy && status && status->size != 0 && GetAssetModID(copy, &copyState) &&
         KnownState(env_, catalog_, queryInterface<IAssetInformation>(record.get()))
             .haveBothChanged(KnownState::describeSource(source, sourceState), copy, copyState) &&
         !holdSameBytes(source, copy);
}

// Has the asset store fill a new tag, made for the step of base information, and copies the result
// from it. On failure `info` keeps what it had.
bool CCataloger::GetAssetBaseInfo(IAssetAccess* asset, AssetBaseInfo* info) {
  const auto tag = newTag();
  if (FAILED(tag->initialize(nullptr, CatalogingStep::kBaseInformation)) ||
      FAILED(env_->assetStoreMgr->GetAssetInformation(asset, tag))) {
    return false;
  }
  *info = tag->baseInfo();
  return true;
}

bool CCataloger::GetAssetModID(IAssetAccess* asset, CXString* modificationID) {
  AssetBaseInfo info;
  if (!GetAssetBaseInfo(asset, &info)) return false;
  *modificationID = info.modificationID;
  return true;
}

// These are the fields by which `candidateQuery` can select an asset by itself. With none of them
// indexed, it could find at most records of copies, through `kSourceAssetID`.
bool CCataloger::hasUsableIdentityField() const {
  return isIndexed(layout_, kAssetID) || isIndexed(layout_, kUnixFileIdentifier) || isIndexed(layout_, kAssetName);
}

// A record that can't be fetched counts as outside. `take` asks this for copies that were found by
// their source, so that the same file may be cataloged once inside this container and once
// elsewhere.
bool CCataloger::isInside(int32_t recordID, IAssetTag* container) {
  const ErrorSilencer quiet;
  const auto record = fetchRecord(nullptr, recordID);
  return record && namesContainer(record, idOf(container));
}

// False means that the search itself failed; true with no records means that the asset has none.
// Candidates come from indexed fields, and their references are resolved one by one. If that
// leaves no record that knows this very file, `searchMovedSource` looks for copies of a moved
// source, and if there is still none, `searchInsideContainer` looks through the records of the
// surrounding asset.
bool CCataloger::searchCatalogForAsset(IAssetAccess* asset, const AssetBaseInfo& info, bool alsoBySource,
                                       Matches* found, IAssetTag* container) {
  if (!layout_) return fail(Error::kCatalogNotOpen);
  const auto reference = fieldID(layout_, kAssetRef);
  const auto name = fieldID(layout_, kAssetName);
  const auto source = alsoBySource ? fieldID(layout_, kSourceAssetRef) : std::nullopt;
  const auto copied = alsoBySource ? fieldID(layout_, kSourceAssetState) : std::nullopt;
  std::vector<int32_t> fields;
  // The browser is asked for these fields alone, so whatever the loop reads from a candidate must
  // be listed here. Without `alsoBySource` the last two are missing, and nothing can match by its
  // source.
  for (const auto& field : {reference, name, source, copied}) {
    if (field) fields.push_back(*field);
  }

  CInterfacePtr<IRecordBrowser> candidates;
  int32_t count = 0;
  const auto findCandidates = [&](OtherPaths otherPaths) {
    const auto query = candidateQuery(layout_, asset, info, alsoBySource, otherPaths);
    return query && SUCCEEDED(catalog_->newRecordBrowser(query, newIDList(fields), candidates.out())) &&
           SUCCEEDED(candidates->browseCount(&count));
  };
  // With 250 candidates the search is repeated without second, size and name. What the repeated
  // search finds is gone through in full, even if it is again more than `kMostCandidates`, since
  // it was mostly selected by number.
  if (!findCandidates(OtherPaths::kAllowed) || (count > kMostCandidates && !findCandidates(OtherPaths::kIgnored))) {
    return false;
  }
  // The name of what lies in a file is as good as the guess at its encoding, which may have been another one.
  const bool isMember = !localFilePath(asset);
  const auto mayBeIt = [&](IRecord* record) { return isMember || mayBeNamed(record, name, info.name); };
  // A letter or a scan may also be the next one.
  const auto isOfPhoto = [&](IRecord* record) {
    const ErrorSilencer quiet;
    const auto path = localFilePath(asset);
    const auto known = path ? fetchRecord(nullptr, idOf(record)) : nullptr;
    return known && media::areOfOneMoment(momentOf(env_, known), media::photoMomentOf(nativePath(*path)));
  };
  // Adds the record to the result or passes over it. Passing over also returns true, so that the
  // loop goes on; false is kept for a record whose number can't be read.
  const auto take = [&](IRecord* record, bool direct) {
    // When source and copy have both been edited, the record can't stand for the source any more.
    // It is noted as another version if it shows the same photo, and otherwise left out without a
    // trace.
    if (!direct && hasOwnEdits(record, asset, info.modificationID)) {
      if (isOfPhoto(record)) found->ofOtherVersion = idOf(record);
      return true;
    }
    int32_t id = 0;
    if (FAILED(record->getRecordID(&id))) return false;
    // Applies to matches by source alone. A direct match already leads to this very asset, inside
    // its container.
    if (!direct && container && !isInside(id, container)) return true;
    found->bySource = found->bySource || !direct;
    found->records.push_back(id);
    const CXString known = direct ? CXString() : sourceStateIn(record, copied);
    const CXString present = known.isEmpty() ? known : KnownState::describeSource(asset, info.modificationID);
    // The record was made from a file that differs from the present one both in state and in
    // identity. It stays in `records` and is marked in `replaced` as well, because it counts only
    // if no other record knows the present file.
    if (!known.isEmpty() && !KnownState::isCopiedSource(known, present) && !KnownState::isCopiedFile(known, present)) {
      found->replaced.emplace(id, KnownState::sourceFileIn(known));
    }
    return true;
  };
  // That of the file which was here before. Scanners may give all of theirs one name.
  CInterfacePtr<IRecord> last;
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<IRecord> record;
    // A browser has to be started with its first record before it can go on to the next, which is
    // why the index decides between the two calls.
    if (FAILED(index == 0 ? candidates->browseFirst(record.out()) : candidates->browseNext(record.out()))) {
      if (wasDeletedMeanwhile()) break;  // All the others have come before that.
      return false;
    }
    // The name is checked for a direct match only. The record names its own file, and a copy may
    // well be named differently from its source.
    const bool direct = mayBeIt(record) && refersTo(env_, *containers_, referenceIn(record, reference), asset);
    // Without `alsoBySource` the field is missing, `referenceIn` gives an empty reference, and
    // this is false.
    const bool isSource = !direct && refersTo(env_, *containers_, referenceIn(record, source), asset);
    // The asset is the source, but the record's own file can't be opened. It is noted as lacking a
    // copy and still goes through the checks below, so it may also be taken.
    if (isSource && !open(env_, referenceIn(record, reference))) {
      found->withoutCopy.push_back(idOf(record));
      if (isOfPhoto(record)) found->ofOtherVersion = idOf(record);
    }
    if (!direct && !isSource) continue;
    if (isSource && holdsFormerPhoto(env_, record, copied, reference, asset, info.modificationID)) {
      // Such a record is set aside instead of taken, and the one with the highest number is kept:
      // of 12, 40 and 31 it is 40. It gets its chance after the loop.
      if (!last || idOf(record) > idOf(last)) last = record;
    } else if (!take(record, direct)) {
      return false;
    }
  }
  // `last` is considered only when no candidate was taken. It then passes through `take` like the
  // others, with its checks for own edits, container and replaced state.
  if (found->records.empty() && last && isSavedAnew(asset, last, referenceIn(last, reference)) && !take(last, false)) {
    return false;
  }
  // Every number in `replaced` is also in `records`, so a greater count means that some record
  // knows the present file. With records 5 and 8, of which 8 is replaced, 2 > 1 holds and 5
  // remains. With 8 alone, or with nothing at all, the counts are equal and a moved source is
  // looked for.
  if (found->records.size() > found->replaced.size()) {
    // Where some know this very file, what the others know has made room for it.
    std::erase_if(found->records, [&](int32_t id) { return found->replaced.contains(id); });
  } else if (alsoBySource && !searchMovedSource(asset, info, found)) {
    return false;
  }
  // Asked last, since it may have to open everything recorded inside the container.
  return !found->records.empty() || searchInsideContainer(asset, info, found);
}

/// By what tells the copied files from all others on their disks. Nothing finds a record by that, so all are read once.
/// A server answers for each of them, which may take a millisecond.
const std::map<std::string, int32_t>& CCataloger::numbersOfSources() {
  if (numbersOfSources_) return *numbersOfSources_;
  // The map exists from here on, even if it stays empty. A search that fails or is refused below
  // is therefore not repeated for the next file.
  numbersOfSources_.emplace();
  constexpr int32_t kMostAsked = 5'000;
  const ErrorSilencer quiet;
  bool isServed = false;
  const auto number = fieldID(layout_, kSourceAssetID);
  const auto copied = fieldID(layout_, kSourceAssetState);
  const auto query = newRecordQuery(QueryType::kByConditions);
  CInterfacePtr<IRecordBrowser> copies;
  int32_t count = 0;
  // With 6,000 copies nothing is read from a server, while a local catalog is read in full; 5,000
  // are still read from either. An empty map costs only the former number in `searchMovedSource`,
  // which then finds fewer candidates.
  if (!number || !copied || !query || !isIndexed(layout_, kSourceAssetID) ||
      !allow(query, layout_, kSourceAssetID, QueryOperator::kHasValue, pack_type::kLong, nullptr, 0) ||
      FAILED(catalog_->newRecordBrowser(query, newIDList(std::array{*number, *copied}), copies.out())) ||
      FAILED(copies->browseCount(&count)) || FAILED(catalog_->getIsRemote(&isServed)) ||
      (isServed && count > kMostAsked)) {
    return *numbersOfSources_;
  }
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<IRecord> record;
    int32_t value = 0;
    // What has been read so far stays and is used, since each entry is of use without the others.
    if (FAILED(index == 0 ? copies->browseFirst(record.out()) : copies->browseNext(record.out()))) break;
    const std::string file = KnownState::sourceFileIn(sourceStateIn(record, copied));
    if (!file.empty() && has(record, number) && SUCCEEDED(record->getLong(*number, &value))) {
      // Where several records know the same file, the one read last gives the number.
      numbersOfSources_->insert_or_assign(file, value);
    }
  }
  return *numbersOfSources_;
}

/// The records of copies of this very file, which know it in another place. They say more than those that only know
/// what lay here before.
bool CCataloger::searchMovedSource(IAssetAccess* asset, const AssetBaseInfo& info, Matches* found) {
  // Returns true without touching `found` if the asset isn't a plain file on disk or the catalog
  // lacks a needed field or index. There is then nothing to look for, which is no failure.
  const auto path = isPlainFile(asset) ? localFilePath(asset) : std::nullopt;
  const auto status = path ? fileStatusOf(asset) : std::nullopt;
  const auto copied = fieldID(layout_, kSourceAssetState);
  const auto reference = fieldID(layout_, kAssetRef);
  const auto source = fieldID(layout_, kSourceAssetRef);
  const auto name = fieldID(layout_, kSourceAssetName);
  if (!status || !copied || !reference || !source || !name || info.name.isEmpty() || info.modificationID.isEmpty() ||
      !isIndexed(layout_, kSourceAssetName) || !isIndexed(layout_, kAssetModificationID) ||
      !isIndexed(layout_, kDataSize)) {
    return true;
  }
  // Cards number their files anew each time, and raw photos of one burst may be alike in all else but the name.
  const bool hasNumber = !platform::lastingIdentityOnDisk(nativePath(*path)).empty();
  std::optional<int32_t> formerNumber;
  if (hasNumber) {
    const auto& numbers = numbersOfSources();
    // Leads from the file's identity on its disk to the number of the place where it lay when it
    // was copied. That number is indexed, so `copiesQuery` can select by it the copies that have
    // been both renamed and edited.
    const auto former = numbers.find(platform::identityOnDisk(nativePath(*path)));
    if (former != numbers.end()) formerNumber = former->second;
  }
  CInterfacePtr<IRecordBrowser> candidates;
  int32_t count = 0;
  const auto findCandidates = [&](bool byName) {
    const auto query = copiesQuery(layout_, info, status->size, byName, formerNumber);
    return query &&
           SUCCEEDED(catalog_->newRecordBrowser(query, newIDList(std::array{*copied, *reference, *source, *name}),
                                                candidates.out())) &&
           SUCCEEDED(candidates->browseCount(&count));
  };
  // More than `kMostCandidates` usually share a common name, so the name is dropped in the second
  // try. Unlike in `searchCatalogForAsset`, the loop below stops at that limit whatever the second
  // try finds.
  if (!findCandidates(true) || (count > kMostCandidates && !findCandidates(false))) return false;
  const CXString present = KnownState::describeSource(asset, info.modificationID);
  // Collected apart, so that `found` keeps its records if no moved source turns up.
  Matches moved{.bySource = true};
  for (int32_t index = 0; index < std::min(count, kMostCandidates); ++index) {
    CInterfacePtr<IRecord> record;
    if (FAILED(index == 0 ? candidates->browseFirst(record.out()) : candidates->browseNext(record.out()))) {
      if (wasDeletedMeanwhile()) break;
      return false;
    }
    const CXString known = sourceStateIn(record, copied);
    // The identity on disk is believed only where the disk gives a lasting one. Otherwise the
    // record must fit by state and by source name, and `hasComeFromSource` then compares the
    // files.
    const bool isSameFile = hasNumber && KnownState::isCopiedFile(known, present);
    const bool mayBeCopy = KnownState::mayBeOfCopiedFile(known, present) && mayBeNamed(record, name, info.name);
    if (!isSameFile && !mayBeCopy) continue;
    const auto copy = open(env_, referenceIn(record, reference));
    if (!isSameFile && !hasComeFromSource(env_, referenceIn(record, source), asset, copy)) continue;
    // One whose copy has gone needs another.
    if (!copy) {
      // Only records of this very file get here, because `hasComeFromSource` is false without a
      // copy.
      found->withoutCopy.push_back(idOf(record));
      continue;
    }
    // The copy shows what lay here earlier, or both sides have been edited: in neither case does
    // the record stand for the present file.
    if (holdsFormerPhoto(env_, record, copied, reference, asset, info.modificationID) ||
        hasOwnEdits(record, asset, info.modificationID)) {
      continue;
    }
    int32_t id = 0;
    if (FAILED(record->getRecordID(&id))) return false;
    moved.records.push_back(id);
  }
  moved.moved = {moved.records.begin(), moved.records.end()};
  // The copies that know this very file take the place of what was found by path. An asset that
  // the central folder holds is left with its former result.
  if (!moved.records.empty() && !centralFolder_->holds(asset)) *found = std::move(moved);
  return true;
}

bool CCataloger::searchRecordsOf(IAssetAccess* asset, const AssetBaseInfo& info, bool alsoBySource,
                                 const Placement& place, Matches* found) {
  if (!searchCatalogForAsset(asset, info, alsoBySource, found, place.parentRecord)) return false;
  // Records that the caller knows already are taken out after the search and not during it, so
  // they still influence which others were found and kept.
  if (place.known) std::erase_if(found->records, [&](int32_t id) { return place.known->all.contains(id); });
  return true;
}

/// The numbers of what lies in a file may count from its path, which has changed if the file was moved.
bool CCataloger::searchInsideContainer(IAssetAccess* asset, const AssetBaseInfo& info, Matches* found) {
  const auto member = queryInterface<IAssetAccessInAsset>(asset);
  CInterfacePtr<IAssetAccess> container;
  // True with nothing added: the asset lies in no other, has no number to look up, or its
  // container can't be had.
  if (!member || !info.assetID || FAILED(member->GetContainerAsset(container.out()))) return true;
  // The list for a container is built once and kept in `containers_`, so that an archive with many
  // members isn't opened anew for each of them.
  auto inside = containers_->recordsIn(container);
  if (!inside) {
    inside = recordsInside(container);
    if (!inside) return false;
    containers_->keepRecords(container, inside);
  }
  // Several records may share a number, since it is a digest, so the whole range is tried and the
  // reference decides. A record deleted in the meantime is skipped; any other failure to fetch one
  // ends the search.
  const auto [first, last] = inside->equal_range(*info.assetID);
  for (auto each = first; each != last; ++each) {
    const auto record = fetchRecord(nullptr, each->second);
    if (!record) {
      if (!wasDeletedMeanwhile()) return false;
      continue;
    }
    const auto reference = readBinaryValue(queryInterface<IAssetInformation>(record.get()), kAssetRef);
    if (reference && refersTo(env_, *containers_, *reference, asset)) found->records.push_back(each->second);
  }
  return true;
}

/// By the numbers that their assets have now.
std::shared_ptr<const RecordsByNumber> CCataloger::recordsInside(IAssetAccess* container) {
  AssetBaseInfo info;
  Matches owners;
  // Searching for the container may lead back here through `searchInsideContainer`, for an archive
  // inside an archive. This goes outward by one container each time and so comes to an end. Null
  // means that the search failed, while a container without records gives an empty list.
  if (!GetAssetBaseInfo(container, &info) || !searchCatalogForAsset(container, info, false, &owners)) {
    return nullptr;
  }
  const SubAssetLinks links(env_, [this](int32_t id) { return fetchRecord(nullptr, id); });
  const auto inside = std::make_shared<RecordsByNumber>();
  const ErrorSilencer quiet;
  for (const int32_t owner : owners.records) {
    const auto record = fetchRecord(nullptr, owner);
    if (!record) continue;
    // Files the record under the number that its asset has now and tells whether the asset could
    // be opened. One that opens but has no number isn't added, yet doesn't count as left behind.
    const auto addNumberOf = [&](int32_t id) {
      const auto inner = fetchRecord(nullptr, id);
      const auto access = inner ? accessOf(env_, inner) : nullptr;
      AssetBaseInfo ofInner;
      if (access && GetAssetBaseInfo(access, &ofInner) && ofInner.assetID) inside->emplace(*ofInner.assetID, id);
      return access != nullptr;
    };
    std::vector<int32_t> leftBehind;
    // The predicate does the filing as it goes, and `leftBehind` receives those for which it is
    // false. Of 4, 7 and 9, where 7 can't be opened, 4 and 9 are filed and 7 is left.
    std::ranges::remove_copy_if(links.recordsBelow(record), std::back_inserter(leftBehind), addNumberOf);
    // Whoever has moved the container may not have seen these.
    if (!leftBehind.empty()) leadContentsTo(record);
    // The second try comes after `leadContentsTo`, which may have made them reachable. Those that
    // still can't be opened are left out.
    std::ranges::for_each(leftBehind, addNumberOf);
  }
  return inside;
}

// No value means that the search failed, an empty list that the asset has no record. Records of
// copies made from the asset are not looked for.
std::optional<std::vector<int32_t>> CCataloger::recordsOfAsset(CAppEnv* env, ICatalog* catalog, ICategories* categories,
                                                               IAssetAccess* asset) {
  CCataloger cataloger(env, catalog, categories);
  AssetBaseInfo info;
  Matches found;
  if (!cataloger.GetAssetBaseInfo(asset, &info) || !cataloger.searchCatalogForAsset(asset, info, false, &found)) {
    return std::nullopt;
  }
  return found.records;
}

// Asks for many assets with one query, to spare most of them a search of their own. False says
// that no record fits, true that a search is needed; whatever can't be judged stays true. No value
// means that the query failed.
std::optional<std::vector<bool>> CCataloger::mayHaveRecords(CAppEnv* env, ICatalog* catalog, ICategories* categories,
                                                            std::span<const CInterfacePtr<IAssetAccess>> assets) {
  CCataloger cataloger(env, catalog, categories);
  ITableLayout* const layout = cataloger.layout_;
  const auto query = newRecordQuery(QueryType::kByConditions);
  if (!layout || !query) return std::nullopt;
  std::vector<bool> mayHave(assets.size(), true);
  if (!isIndexed(layout, kAssetID)) return mayHave;
  const bool hasIdentifiers = isIndexed(layout, kUnixFileIdentifier);
  const bool hasStates = isIndexed(layout, kAssetModificationID);

  // Whatever `searchCatalogForAsset` finds meets one of these.
  const auto allowNumber = [&](const GUID& field, const std::optional<uint32_t>& number) {
    // A missing number adds no condition and counts as success, so it doesn't stop the whole
    // query.
    return !number || allow(query, layout, field, QueryOperator::kEqual, pack_type::kLong, &*number, sizeof *number);
  };
  std::vector<std::optional<AssetBaseInfo>> asked(assets.size());
  for (size_t index = 0; index < assets.size(); ++index) {
    AssetBaseInfo info;
    // An asset that is skipped here has no entry in `asked` and keeps its true. That holds for
    // what lies inside another asset, whose number may have changed with the container's path.
    if (!localFilePath(assets[index]) || !cataloger.GetAssetBaseInfo(assets[index], &info) || !info.assetID) continue;
    // A view into `info`, so it has to be used before `info` is moved into `asked` below.
    const std::u16string_view second = secondIn(info.modificationID);
    if (!allowNumber(kAssetID, info.assetID) ||
        (hasIdentifiers && !allowNumber(kUnixFileIdentifier, info.fileIdentifier)) ||
        (hasStates && !second.empty() &&
         !allow(query, layout, kAssetModificationID, QueryOperator::kBeginsWith, pack_type::kUnicode, second.data(),
                second.size() * sizeof(char16_t)))) {
      return std::nullopt;
    }
    asked[index] = std::move(info);
  }
  // The query has no condition at this point and would say nothing about the assets.
  if (std::ranges::none_of(asked, [](const auto& info) { return info.has_value(); })) return mayHave;

  std::vector<int32_t> fields;
  for (const GUID& field : {kAssetID, kUnixFileIdentifier, kAssetModificationID}) {
    if (const auto id = fieldID(layout, field)) fields.push_back(*id);
  }
  CInterfacePtr<IRecordBrowser> candidates;
  int32_t count = 0;
  if (FAILED(catalog->newRecordBrowser(query, newIDList(fields), candidates.out())) ||
      FAILED(candidates->browseCount(&count))) {
    return std::nullopt;
  }
  // Each of them takes a question, as the assets do that may have one.
  constexpr int32_t kMostCandidates = 20;
  // With 21 candidates or more, the answer is that all assets may have records, and each is
  // searched for in full. This limit is the local one of 20, not the 100 of the search itself.
  if (count > kMostCandidates) return mayHave;
  // The assets that were asked about start as false and need a fitting record; the others are
  // settled as true.
  for (size_t index = 0; index < assets.size(); ++index) mayHave[index] = !asked[index];
  const auto numberIn = [&](IRecord* record, const GUID& field) -> std::optional<uint32_t> {
    const auto id = fieldID(layout, field);
    int32_t number = 0;
    if (!has(record, id) || FAILED(record->getLong(*id, &number))) return std::nullopt;
    // The catalog stores the number as signed, while the digest is unsigned: a stored -1 is
    // 4,294,967,295 again.
    return static_cast<uint32_t>(number);
  };
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<IRecord> record;
    if (FAILED(index == 0 ? candidates->browseFirst(record.out()) : candidates->browseNext(record.out()))) {
      if (wasDeletedMeanwhile()) break;
      return std::nullopt;
    }
    const auto stateField = fieldID(layout, kAssetModificationID);
    CXString state;
    if (has(record, stateField)) record->getString(*stateField, &state);
    const auto assetID = numberIn(record, kAssetID);
    const auto identifier = numberIn(record, kUnixFileIdentifier);
    for (size_t each = 0; each < assets.size(); ++each) {
      // Besides sparing a comparison, this guards the next line: an asset without an entry in
      // `asked` has been true since before the loop.
      if (mayHave[each]) continue;
      const AssetBaseInfo& info = *asked[each];
      // `info.assetID` has a value here, so a record without a number can't equal it. The file
      // identifier may be missing on both sides, and two missing ones would compare as equal,
      // hence its own check.
      mayHave[each] = info.assetID == assetID || (info.fileIdentifier && info.fileIdentifier == identifier) ||
                      (!info.modificationID.isEmpty() && state.view().starts_with(secondIn(info.modificationID)));
    }
  }
  return mayHave;
}

std::optional<std::vector<bool>> CCataloger::haveHiddenRecords(CAppEnv* env, ICatalog* catalog, ICategories* categories,
                                                               std::span<const CInterfacePtr<IAssetAccess>> assets) {
  // A database that doesn't offer `IHiddenAssets` has nothing to hide, so all remain false. If
  // describing an asset or asking fails, the result has no value.
  std::vector<bool> areHidden(assets.size());
  const auto server = databaseOf(catalog).as<IHiddenAssets>();
  if (!server) return areHidden;
  CCataloger cataloger(env, catalog, categories);
  ITableLayout* const layout = cataloger.layout_;
  const auto asked = newListPack();
  std::vector<size_t> places;
  if (!layout || !asked) return std::nullopt;
  for (size_t index = 0; index < assets.size(); ++index) {
    AssetBaseInfo info;
    if (!cataloger.GetAssetBaseInfo(assets[index], &info) || !info.assetID) continue;
    const auto marks = describeForServer(layout, assets[index], info);
    if (!marks || FAILED(asked->listAppendPack(marks))) return std::nullopt;
    // Links a position in the question to the index of its asset. If the second of three assets is
    // skipped, `places` holds 0 and 2, and the answer 1 marks the third asset.
    places.push_back(index);
  }
  std::vector<int32_t> hidden;
  if (!places.empty() && FAILED(server->findHidden(asked, &hidden))) return std::nullopt;
  for (const int32_t place : hidden) {
    // The positions come from the server, so they are checked before they are used as an index.
    if (place >= 0 && place < std::ssize(places)) areHidden[places[place]] = true;
  }
  return areHidden;
}

/// A second record would show everybody what a role hides.
bool CCataloger::hasHiddenRecord(IAssetAccess* asset, const AssetBaseInfo& info, const Placement& place) {
  const auto server = databaseOf(catalog_).as<IHiddenAssets>();
  CInterfacePtr<IPack> marks;
  // What lies inside another asset is described through the record of that one. If the container
  // has no record yet, there are no marks, and the answer is false.
  if (server && place.parentAsset) {
    if (place.parentRecord) marks = describeForServer(layout_, asset, info, place.parentRecord);
  } else if (server && info.assetID) {
    marks = describeForServer(layout_, asset, info);
  }
  const ErrorSilencer addingSaysWhatIsWrong;
  const auto path = marks && !place.parentAsset ? localFilePath(asset) : std::nullopt;
  // An empty text adds nothing and counts as success; only a failure to put one in stops the
  // search.
  const auto tell = [&](int32_t mark, const std::string& text) {
    return text.empty() || packs::put(marks, mark, CXString(text));
  };
  const auto isHidden = [&] {
    bool hidden = false;
    // Without marks the server isn't asked. Marks exist only if there is a server, so the pointer
    // needs no check of its own.
    return marks && SUCCEEDED(server->hasHiddenRecord(marks, &hidden)) && hidden;
  };
  // It may have been moved, renamed or edited since.
  const std::string moment = path ? media::photoMomentOf(nativePath(*path)) : std::string();
  if (path && !(tell(record_field_id::kAssetRef, platform::lastingIdentityOnDisk(nativePath(*path))) &&
                tell(record_field_id::kAssetCreated, moment))) {
    return false;
  }
  // The question is first asked with what is quickly had: numbers, state, identity on disk and
  // moment. The document is read only if this finds nothing.
  if (isHidden()) return true;
  // A photo with a moment has already been asked about by it. What lies in another asset has no
  // path here and ends too.
  if (!path || !moment.empty()) return false;
  // Most programs save a document as a new file. This reads as much of it as a new record would.
  const auto document = assetOf(env_, asset);
  nameDiskIn(catalog_, document);
  const std::string origin = originOf(document);
  // `kAssetCreated` is still free, since the moment was empty. The origin of the document goes
  // there, and the same marks are asked about again.
  return !origin.empty() && tell(record_field_id::kAssetCreated, origin) && isHidden();
}

// False stands both for a failed search and for an asset without records; `recordIDs` is given out
// only if there is at least one.
bool CCataloger::findAssetInCatalog(CAppEnv* env, ICatalog* catalog, ICategories* categories, IAssetAccess* asset,
                                    IIDList** recordIDs) {
  const auto records = recordsOfAsset(env, catalog, categories, asset);
  return records && !records->empty() && SUCCEEDED(newIDList(*records).handOut(recordIDs));
}

// The return value tells whether the check could be made, and `upToDate` holds its answer. State,
// name and number are compared in turn, and the first that differs makes the record outdated.
bool CCataloger::checkAssetIsUpToDate(IAssetTag* record, IAssetAccess* asset, const CXString& modificationID,
                                      bool* upToDate) {
  const auto values = queryInterface<IAssetInformation>(record);
  if (!values) return fail(Error::kBadArgument);
  *upToDate = !forceUpdate_ && KnownState(env_, catalog_, values).isCurrent(asset, modificationID);
  if (!*upToDate) return true;
  const auto storedName = textOf(values, kAssetName);
  const auto name = getAssetName(asset);
  *upToDate = !storedName || !name || gui::composedText(*storedName) == name->view();
  // What has moved in an archive has a new number, and is to be filed under its new folder.
  AssetBaseInfo present;
  int32_t number = 0;
  // Concerns members of an archive whose record has a number. If the number can't be read on
  // either side, the answer from the name stands. The stored one is signed and is converted before
  // it is compared with the digest.
  if (*upToDate && queryInterface<IZipAssetAccess>(asset) && hasValue(values, kAssetID) &&
      SUCCEEDED(values->getLong(kAssetID, &number)) && GetAssetBaseInfo(asset, &present) && present.assetID) {
    *upToDate = static_cast<uint32_t>(number) == *present.assetID;
  }
  return true;
}
