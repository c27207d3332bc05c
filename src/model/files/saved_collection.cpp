/*
 * Replays what people did in a window onto whatever the collection file holds at that moment. A
 * catalog goes by three numbers here: its ID in the window's collection, its index in `catalogs_`,
 * which stays the same for as long as the object lives, and its position in the file, which is
 * good for one read. `takeEdits` turns the first into the second and queues the edits in
 * `pending_`; `place` finds the third for a fresh `Content`, and `changeRecords` applies the queue
 * with it. Edits have to be taken before `place` is called, since taking them may lengthen
 * `catalogs_`. A successful `trySave` empties the queue and keeps the written bytes for later
 * comparison.
 */
#include "model/files/saved_collection.h"

#include <algorithm>
#include <cerrno>
#include <unordered_set>

#include "base/error/error_state.h"
#include "base/file/file_error.h"
#include "base/util/scope_guard.h"
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/files/collection_file.h"
#include "model/files/collection_file_reader.h"
#include "model/files/collection_file_writer.h"
#include "model/files/collection_keys.h"
#include "model/files/record_dates.h"

using namespace collection_file;

namespace {

// Stands for a catalog without a position. It must stay below zero, as positions count from 0.
constexpr int32_t kNowhere = -1;
constexpr int kMostAttempts = 10;

// There is one entry for each item of the list, so that an index here is also the position in the
// file. An item that can't be read stays as empty bytes instead of being left out, which would
// shift all that follow. The first call asks for the size, the second one for the data.
std::vector<std::vector<uint8_t>> storedCatalogs(IPack* pack) {
  const auto list = packs::findPack(pack, kCatalogs);
  std::vector<std::vector<uint8_t>> stored(packs::count(list));
  for (size_t position = 0; position < stored.size(); ++position) {
    FourCC type = 0;
    int32_t size = 0;
    const auto index = static_cast<int32_t>(position);
    if (FAILED(list->listGetData(index, &type, nullptr, &size))) continue;
    stored[position].resize(size);
    if (FAILED(list->listGetData(index, &type, stored[position].data(), &size))) stored[position].clear();
  }
  return stored;
}

// Asks `newID` once for each different catalog and drops the records for which it answers nothing.
// With 5 becoming 0 and nothing for 7, the records {5,1}, {7,2}, {5,3} become {0,1}, {0,3}. The
// lookup goes by the former ID, so that a swap of two numbers works as well.
void replaceCatalogIDs(std::vector<tRecordRec>& records, const std::function<std::optional<int32_t>(int32_t)>& newID) {
  std::map<int32_t, std::optional<int32_t>> known;
  std::erase_if(records, [&](tRecordRec& record) {
    const auto [found, isFirst] = known.try_emplace(record.catalogID);
    if (isFirst) found->second = newID(record.catalogID);
    if (found->second) record.catalogID = *found->second;
    return !found->second;
  });
}

/// Leaves those that the user sees. What a role hides from him looks as if it had gone, and others may still see it.
bool keepSeen(CMultiCatalogCollection& collection, std::vector<tRecordRec>& records) {
  // The records given here are about to be taken out of the file. One that is dropped from the
  // list therefore stays in the collection. False means that nobody can tell, and then nothing may
  // be taken out.
  if (!collection.isRemote()) return true;
  std::map<int32_t, std::unordered_set<int32_t>> seen;
  for (const tRecordRec& record : records) {
    if (seen.contains(record.catalogID)) continue;
    CRefPtr<CCatalogCollection> shown;
    CRefPtr<CCatalogCollection> whole;
    CInterfacePtr<IUnsortedIDList> list;
    if (!collection.getCatalogCollectionByCatalogID(record.catalogID, shown.out()) ||
        !shown->newCatalogCollectionAllRecords(whole.out())) {
      return false;
    }
    // Runs at the end of each round and also on the early return below.
    const ScopeGuard close([&] { whole->reset(); });
    const bool isRead = SUCCEEDED(whole->peekIAssetTagCollection()->getRecordIDs(0, INT32_MAX, list.out()));
    const auto ids = isRead ? id_lists::read(list) : std::nullopt;
    if (!ids) return false;
    seen[record.catalogID].insert(ids->begin(), ids->end());
  }
  std::erase_if(records, [&](const tRecordRec& record) { return !seen[record.catalogID].contains(record.recordID); });
  return true;
}

}  // namespace

// One state of the file, as `read` takes it. `catalogs` and `stored` run in parallel by position,
// and `place` lengthens both together. While saving, a description is set to null once its catalog
// has been dealt with.
struct SavedCollection::Content {
  CInterfacePtr<IPack> pack;
  /// A description is null where it is damaged.
  std::vector<CInterfacePtr<IPack>> catalogs;
  // The raw bytes of each description, to be compared with those that `Catalog::stored` remembers.
  // Empty for one that could not be read, and for a position that `place` has just added.
  std::vector<std::vector<uint8_t>> stored;
  /// Here a record's catalog ID is a position in the file.
  std::vector<tRecordRec> records;
  // Not constant during a save: `changeRecords` takes out the dates of records that people have
  // added.
  RecordDates dates;
  /// Nothing for a file that has gone.
  std::optional<platform::FileStatus> status;
};

// `catalogIDs` is indexed by the position in the file. With {12, kSkippedCatalog, 15}, a record at
// position 2 becomes one of catalog 15, and those at position 1 are left out of `formerRecords_`,
// though the file keeps them.
SavedCollection::SavedCollection(const CXString& path, CMultiCatalogCollection* collection,
                                 const CatalogIDList& catalogIDs, std::function<void()> onEdit)
    : path_(path), collection_(collection), edits_(std::make_shared<CollectionEdits>(std::move(onEdit))) {
  const ErrorSilencer toldWhenItMatters;
  auto content = read();
  for (int32_t position = 0; position < std::ssize(catalogIDs.items()); ++position) {
    if (catalogIDs[position] == kSkippedCatalog) continue;
    // This comes before the check of the content, so that the open catalogs get their index even
    // if the file could not be read.
    const auto index = indexOf(catalogIDs[position]);
    if (!index || !content || position >= std::ssize(content->stored)) continue;
    // With these bytes `place` recognizes the catalog at once the next time, as long as nobody has
    // changed its entry in the file.
    catalogs_[*index].stored = content->stored[position];
    IPack* const described = content->catalogs[position];
    hasMovedCatalog_ |=
        described && (hasMoved(described, path_) || wasFoundElsewhere(catalogs_[*index].description, described, path_));
  }
  if (content) formerRecords_ = std::move(content->records);
  isFileKnown_ = content.has_value();
  replaceCatalogIDs(formerRecords_, [&](int32_t position) {
    const bool isOpen = position >= 0 && position < catalogIDs.count() && catalogIDs[position] != kSkippedCatalog;
    return isOpen ? std::optional(catalogIDs[position]) : std::nullopt;
  });
  collection_->noteEditsIn(edits_);
}

void SavedCollection::noteAskedCopy(int32_t catalogID, const CXString& path) {
  const auto index = indexOf(catalogID);
  if (index) packs::put(catalogs_[*index].description, kAskedCopy, path);
}

SavedCollection::~SavedCollection() { collection_->noteEditsIn(nullptr); }

// Looks for the file in its former folder only, and only once its state has been noted and it is
// no longer there. One that was renamed and then changed as well is not found, because time and
// size must also agree. A hit changes `path_`, so that everything after this goes on with the new
// name.
const CXString& SavedCollection::findFile() {
  const std::string former = path_.toUtf8();
  if (!known_ || !platform::isMissing(former)) return path_;
  const std::string folder = platform::parentPath(former);
  for (const std::string& name : platform::listFolder(folder).value_or(std::vector<std::string>())) {
    const std::string path = platform::joinPath(folder, name);
    const auto status = platform::fileStatus(path, platform::Links::kKeep);
    // A new file may have got the number of one that was deleted.
    const bool isRenamed = status && status->isSameFile(*known_) && status->created == known_->created &&
                           status->modified == known_->modified && status->size == known_->size;
    if (isRenamed) return path_ = path;
  }
  return path_;
}

// The status is taken before the bytes. If somebody saves in between, it is older than the
// content, and writing then notices the change. The other way round, the new status would go with
// old content, and that person's changes would be lost.
std::optional<SavedCollection::Content> SavedCollection::read() {
  findFile();
  Content content;
  content.status = platform::fileStatus(path_.toUtf8());
  // Only a file that is certainly gone may be replaced by the remembered content. Any other
  // failure ends here, and `errno` must be looked at before another call changes it.
  if (!content.status && !platform::meansMissing(errno)) {
    failFileOperation(Error::kReadWriteFailed, path_);
    return std::nullopt;
  }
  // With the file gone, the bytes of the last read or save take its place, so that people's edits
  // still have something to be applied to.
  if (content.status || lastContent_.empty()) {
    const auto stream = openFileStream(path_);
    const auto bytes = stream ? streams::readAll(stream) : std::nullopt;
    if (!bytes) return std::nullopt;
    lastContent_.assign(bytes->begin(), bytes->end());
  }
  if (content.status) noteStatus(*content.status);
  auto parsed = parse(lastContent_);
  std::vector<int32_t> values;
  if (!parsed || !packs::readIfPresent(parsed->pack, kRecords, &values)) return std::nullopt;
  std::unordered_set<tRecordRec> held;
  // The list is flat: catalog position, record number, and so on. From 0, 5, 1, 5, 0, 5, 2 come
  // the records {0,5} and {1,5}; the repeated pair is dropped and the single value at the end
  // ignored.
  for (size_t index = 0; index + 1 < values.size(); index += 2) {
    const tRecordRec record{values[index], values[index + 1]};
    if (held.insert(record).second) content.records.push_back(record);
  }
  // This needs the pack that the next line moves away.
  content.dates = RecordDates(parsed->pack);
  content.pack = std::move(parsed->pack);
  content.catalogs = std::move(parsed->catalogs);
  content.stored = storedCatalogs(content.pack);
  return content;
}

// ---- Which catalog is which

std::optional<int32_t> SavedCollection::indexOf(int32_t catalogID) {
  const auto indexIn = [this](auto found) { return static_cast<int32_t>(found - catalogs_.begin()); };
  // The usual case, which needs no description of the catalog.
  const auto known = std::ranges::find(catalogs_, catalogID, &Catalog::catalogID);
  if (known != catalogs_.end()) return indexIn(known);
  CRefPtr<CCatalog> catalog;
  if (!collection_->getCatalogByID(catalogID, catalog.out())) return std::nullopt;
  const auto description = describeCatalog(catalog->peekICatalog(), path_);
  if (!description) return std::nullopt;
  // A catalog that was closed and opened again has a new ID but gets its old index back. The
  // records in `pending_` and `beforeEdits_` name it by that index, which is also why nothing is
  // ever taken out of `catalogs_`.
  const auto former = std::ranges::find_if(
      catalogs_, [&](const Catalog& other) { return describeSameCatalog(other.description, description); });
  if (former != catalogs_.end()) {
    former->catalogID = catalogID;
    return indexIn(former);
  }
  catalogs_.push_back({catalogID, description, {}});
  return static_cast<int32_t>(catalogs_.size()) - 1;
}

// Goes from the surest sign to the weakest: the same bytes, the same described catalog with the
// same first record, the same described catalog, and last an open one that was moved. A position
// goes to one catalog at most, so a weak match can't take what a sure one has found. The answer
// depends on `pending_` too, and holds for this content only.
std::vector<int32_t> SavedCollection::place(Content& content) const {
  std::vector<int32_t> positions(catalogs_.size(), kNowhere);
  std::unordered_set<int32_t> edited;
  for (const CollectionEdit& edit : pending_) {
    for (const tRecordRec& record : edit.records) edited.insert(record.catalogID);
  }
  // The records of a catalog that has taken the place of another one have the same numbers as those. What people put in
  // from there must not replace what belongs to the collection.
  const auto wouldReplace = [&](size_t index, int32_t position) {
    // A catalog that is refused here for its only match ends up with a new position at the end,
    // and the entry in the file stays with the catalog it was written for.
    return edited.contains(static_cast<int32_t>(index)) && isStranger(content, index, position) &&
           content.dates.haveOthersIn(openCatalog(index), position);
  };
  const auto find = [&](const auto& matches) {
    for (size_t index = 0; index < catalogs_.size(); ++index) {
      for (int32_t position = 0; positions[index] == kNowhere && position < std::ssize(content.stored); ++position) {
        // The loop stops at the first match for a catalog, and a position that is taken is passed
        // over. Where two catalogs match equally well, the earlier one in `catalogs_` gets it.
        const bool isFree = std::ranges::count(positions, position) == 0;
        if (isFree && matches(catalogs_[index], position) && !wouldReplace(index, position)) {
          positions[index] = position;
        }
      }
    }
  };
  find([&](const Catalog& catalog, int32_t position) {
    // Empty bytes mean that nothing is known. Without this check a new catalog would match any
    // entry that could not be read.
    return !catalog.stored.empty() && catalog.stored == content.stored[position];
  });
  // Of two at the same place, one has been there before the other.
  for (const bool sameRecords : {true, false}) {
    find([&](const Catalog& catalog, int32_t position) {
      const auto& described = content.catalogs[position];
      return described && describeSameCatalog(described, catalog.description) &&
             (!sameRecords || haveSameFirstRecord(described, catalog.description));
    });
  }
  // One that people have renamed or moved, and opened by hand.
  find([&](const Catalog& catalog, int32_t position) {
    const ErrorSilencer mayHaveGone;
    CRefPtr<CCatalog> open;
    const auto& described = content.catalogs[position];
    return described && hasMoved(described, path_) && collection_->getCatalogByID(catalog.catalogID, open.out()) &&
           open && isDescribed(open->peekICatalog(), described, content.dates, position);
  });
  // What is left joins at the end. With two positions in the file, the first such catalog gets 2,
  // and since both lists grow right away, the next one gets 3.
  for (size_t index = 0; index < catalogs_.size(); ++index) {
    if (positions[index] != kNowhere) continue;
    positions[index] = static_cast<int32_t>(content.stored.size());
    content.stored.emplace_back();
    content.catalogs.emplace_back();
  }
  return positions;
}

// The catalogs of both collections correspond by their order. With 3 and 8 here and 1 and 2 in the
// copy, catalog 8 at position 0 puts a 2 there. Positions whose catalog is not open keep
// `kSkippedCatalog`.
bool SavedCollection::getCatalogIDs(CMultiCatalogCollection& copy, CatalogIDList* catalogIDs) {
  auto content = read();
  std::vector<int32_t> own;
  std::vector<int32_t> copied;
  if (!content || !collection_->getCatalogIDs(&own) || !copy.getCatalogIDs(&copied)) return false;
  const std::vector<int32_t> positions = place(*content);
  // The size is taken after `place`, which may have added positions.
  catalogIDs->items().assign(content->stored.size(), kSkippedCatalog);
  for (size_t index = 0; index < catalogs_.size(); ++index) {
    const auto found = std::ranges::find(own, catalogs_[index].catalogID) - own.begin();
    if (found < std::ssize(copied)) catalogIDs->items()[positions[index]] = copied[found];
  }
  return true;
}

bool SavedCollection::addCatalog(int32_t catalogID, bool* isNew) {
  auto content = read();
  const auto index = content ? indexOf(catalogID) : std::nullopt;
  if (!index) return false;
  // Counted before `place` adds positions: whatever lies at or beyond this number was not in the
  // file. For a file with two catalogs, position 2 is new.
  const auto count = std::ssize(content->stored);
  *isNew = place(*content)[*index] >= count;
  return true;
}

// Edits that are still waiting carry the old IDs, so they are taken first. From then on they go by
// index, and new IDs don't matter to them. The notes about new records use the old IDs and are
// dropped.
void SavedCollection::renumber(const std::map<int32_t, int32_t>& newIDs) {
  takeEdits();
  forgetNew();
  replaceCatalogIDs(formerRecords_, [&](int32_t catalogID) {
    const auto found = newIDs.find(catalogID);
    return found == newIDs.end() ? std::nullopt : std::optional(found->second);
  });
  for (Catalog& catalog : catalogs_) {
    const auto found = newIDs.find(catalog.catalogID);
    // A catalog that did not come along loses its ID but keeps its place in the list, as other
    // records refer to that by index.
    catalog.catalogID = found == newIDs.end() ? kSkippedCatalog : found->second;
    // Its server may have moved, and others then save the new place.
    CRefPtr<CCatalog> open;
    if (catalog.catalogID == kSkippedCatalog || !collection_->getCatalogByID(catalog.catalogID, open.out())) continue;
    if (auto description = describeCatalog(open->peekICatalog(), path_)) catalog.description = std::move(description);
  }
}

// ---- The records

void SavedCollection::takeEdits() {
  for (CollectionEdit& edit : edits_->take()) {
    // This must come before the conversion below, because `formerRecords_` uses the IDs of the
    // window.
    edit.applyTo(formerRecords_);
    for (auto* const records : {&edit.records, &edit.moved}) {
      replaceCatalogIDs(*records, [this](int32_t catalogID) { return indexOf(catalogID); });
    }
    if (edit.kind == CollectionEdit::Kind::kAdd || edit.kind == CollectionEdit::Kind::kRemove) {
      // Both kinds go into one set. Which of the two a record was follows later from whether
      // `beforeEdits_` has it.
      addedOrRemoved_.insert(edit.records.begin(), edit.records.end());
    } else {
      isNewlyArranged_ = true;
    }
    pending_.push_back(std::move(edit));
  }
}

std::vector<tRecordRec> SavedCollection::changeRecords(Content& content, const std::vector<int32_t>& positions) const {
  std::vector<tRecordRec> records = content.records;
  // Each edit is copied on purpose. Positions hold for this content alone, and another attempt to
  // save needs the edits by index again. With the positions {0, 2}, an added record {1,40} becomes
  // {2,40}.
  for (CollectionEdit edit : pending_) {
    for (auto* const records : {&edit.records, &edit.moved}) {
      replaceCatalogIDs(*records, [&](int32_t index) { return std::optional(positions[index]); });
    }
    edit.applyTo(records);
    if (edit.kind != CollectionEdit::Kind::kAdd) continue;
    // The date in the file may be that of a former record with the same number. If it stayed, the
    // one just added would be taken for a replaced one.
    for (const tRecordRec& added : edit.records) content.dates.forget(added);
  }
  return records;
}

CInterfacePtr<ICatalog> SavedCollection::openCatalog(size_t index) const {
  const ErrorSilencer mayHaveGone;
  CRefPtr<CCatalog> catalog;
  const bool isOpen = collection_->getCatalogByID(catalogs_[index].catalogID, catalog.out());
  return isOpen && catalog ? catalog->peekICatalog() : nullptr;
}

RecordDates::CatalogAt SavedCollection::catalogsAt(const std::vector<int32_t>& positions) const {
  // Refers to `positions` without copying it, so the result must not outlive that vector.
  return [this, &positions](int32_t position) {
    const auto found = std::ranges::find(positions, position);
    return found == positions.end() ? nullptr : openCatalog(found - positions.begin());
  };
}

std::optional<std::vector<tRecordRec>> SavedCollection::getRecords() {
  takeEdits();
  auto content = read();
  if (!content) return std::nullopt;
  const auto positions = place(*content);
  auto records = changeRecords(*content, positions);
  // Has to come before the conversion, since the dates are kept by position.
  content->dates.removeReplaced(records, catalogsAt(positions));
  replaceCatalogIDs(records, [&](int32_t position) {
    const auto found = std::ranges::find(positions, position);
    // Catalogs that have left the window still have their old ID here, so their records are part
    // of the answer. Only those at a position that none of `catalogs_` has are left out.
    return found == positions.end() ? std::nullopt : std::optional(catalogs_[found - positions.begin()].catalogID);
  });
  return records;
}

// Once set, the flag stays until `noteShown`. A read therefore doesn't hide the change from the
// window, although it notes the new state. The first status ever noted has nothing to be compared
// with and counts as no change.
void SavedCollection::noteStatus(const platform::FileStatus& status) {
  haveOthersSaved_ |= known_ && !known_->isSameState(status);
  known_ = status;
}

bool SavedCollection::haveOthersSaved() {
  const auto status = platform::fileStatus(findFile().toUtf8());
  if (status) noteStatus(*status);
  return haveOthersSaved_;
}

const std::vector<tRecordRec>& SavedCollection::getFormerRecords() {
  takeEdits();
  return formerRecords_;
}

void SavedCollection::noteShown(std::vector<tRecordRec> records) {
  formerRecords_ = std::move(records);
  haveOthersSaved_ = false;
}

bool SavedCollection::noteNew(const std::vector<tRecordRec>& records) {
  new_.insert(records.begin(), records.end());
  // Also true for an empty list while earlier ones are still noted.
  return !new_.empty();
}

bool SavedCollection::noteOthersAsNew() {
  // Without the file, `formerRecords_` does not tell what belongs to the collection, and
  // everything shown would count as new.
  if (!isFileKnown_) return false;
  const ErrorSilencer thenTheyStay;
  const auto others = findOthers().value_or(std::vector<tRecordRec>());
  for (const tRecordRec& record : others) joined_.insert(record.catalogID);
  return noteNew(others);
}

std::optional<std::vector<tRecordRec>> SavedCollection::findOthers() {
  const std::vector<tRecordRec>& belonging = getFormerRecords();
  std::vector<tRecordRec> others;
  if (!collection_->getFoundRecords(&others)) return std::nullopt;
  const std::unordered_set<tRecordRec> held(belonging.begin(), belonging.end());
  std::erase_if(others, [&](const tRecordRec& record) { return held.contains(record); });
  return others;
}

void SavedCollection::leaveOutNew() {
  const ErrorSilencer thenTheyStay;
  // If more is shown than belongs here and is new together, something else must be among it, and
  // then nothing is taken out. With 100 belonging, 3 new and 104 shown, that is clear without
  // reading any list of what is shown.
  int32_t count = 0;
  // Whoever looks at all of a large catalog must not wait for each new record.
  if (collection_->countRecords(&count) && std::cmp_greater(count, getFormerRecords().size() + new_.size())) return;
  auto found = findOthers();
  if (!found) return;
  std::vector<tRecordRec>& others = *found;
  if (others.empty()) {
    // What a live filter hides may come back with all that has been added meanwhile.
    CXString filter;
    if (collection_->getRecordLiveFilter(&filter) && filter.isEmpty()) forgetNew();
    return;
  }
  // A single record that is neither noted as new nor belongs here means that people are looking at
  // more than the collection, and then all of it stays.
  if (!std::ranges::all_of(others, [this](const tRecordRec& record) { return new_.contains(record); })) return;

  std::unordered_set<int32_t> catalogIDs;
  for (const tRecordRec& record : others) catalogIDs.insert(record.catalogID);
  for (const int32_t catalogID : catalogIDs) {
    CRefPtr<CCatalogCollection> catalog;
    int32_t shown = 0;
    int32_t total = 0;
    const bool showsAll = collection_->getCatalogCollectionByCatalogID(catalogID, catalog.out()) &&
                          SUCCEEDED(catalog->peekIAssetTagCollection()->countRecords(&shown)) &&
                          SUCCEEDED(catalog->peekIAssetTagCollection()->countTableRecords(&total)) && shown == total;
    // Remembered, because after the first removal less than the whole catalog is shown, and this
    // test would fail for the next new record.
    if (showsAll) joined_.insert(catalogID);
  }
  std::erase_if(others, [this](const tRecordRec& record) { return !joined_.contains(record.catalogID); });
  // Not as an edit.
  const auto records = queryInterface<IAssetTagSuperCollection4>(collection_->peekIAssetTagSuperCollection());
  if (records && !others.empty()) records->removeRecords(others.data(), static_cast<int32_t>(others.size()));
}

void SavedCollection::forgetNew() {
  new_.clear();
  joined_.clear();
}

bool SavedCollection::hasRecordsOfClosedCatalogs() {
  const ErrorSilencer thenThereMayBeSome;
  takeEdits();
  auto content = read();
  std::vector<int32_t> open;
  if (!content || !collection_->getCatalogIDs(&open)) return true;
  const auto positions = place(*content);
  std::unordered_set<int32_t> openPositions;
  // A position that none of `catalogs_` has is not in the set either, so its records count as
  // those of a closed catalog.
  for (size_t index = 0; index < catalogs_.size(); ++index) {
    if (std::ranges::count(open, catalogs_[index].catalogID) > 0) openPositions.insert(positions[index]);
  }
  return std::ranges::any_of(changeRecords(*content, positions),
                             [&](const tRecordRec& record) { return !openPositions.contains(record.catalogID); });
}

std::optional<bool> SavedCollection::isOwnFile(const CXString& own, const CXString& path) {
  const auto replaced = platform::fileStatus(path.toUtf8());
  const auto present = replaced ? platform::fileStatus(own.toUtf8()) : std::nullopt;
  // Compares the files themselves, so that two different paths may lead to the same one. If either
  // is gone, there is nothing of `own` to replace. `errno` still comes from the last status call,
  // so nothing may be put between that and the check.
  if (present) return present->isSameFile(*replaced);
  if (platform::meansMissing(errno)) return false;
  failFileOperation(Error::kReadWriteFailed, replaced ? own : path);
  return std::nullopt;
}

bool SavedCollection::takeShownRecords(const std::vector<tRecordRec>* former) {
  std::vector<int32_t> open;
  // Each open catalog needs an index first. Otherwise `takeEdits` would drop its records without a
  // word, and the save would lack them.
  if (!collection_->getCatalogIDs(&open) ||
      !std::ranges::all_of(open, [this](int32_t catalogID) { return indexOf(catalogID).has_value(); })) {
    return false;
  }
  auto removed = getRecords();
  std::vector<tRecordRec> shown;
  if (!removed || !collection_->getFoundRecords(&shown)) return false;
  std::unordered_set<tRecordRec> kept(shown.begin(), shown.end());
  bool isArranged = true;
  // Say 1, 2, 3 were shown at first, others have since taken out 1 and added 9, and the window
  // shows 1, 2, 3, 5. Then 1 is not put back, as it was known and the file no longer has it, 9 is
  // kept, as the window never knew of it, and 5 is added.
  if (former) {
    const std::unordered_set<tRecordRec> known(former->begin(), former->end());
    const std::unordered_set<tRecordRec> held(removed->begin(), removed->end());
    std::unordered_set<int32_t> catalogsOfFile;
    for (const int32_t catalogID : open) {
      bool isNew = false;
      if (!addCatalog(catalogID, &isNew)) return false;
      // That the file lacks a record means that others took it out only if the file has its
      // catalog. For a catalog that is new to it, the records were never there and must be added.
      if (!isNew) catalogsOfFile.insert(catalogID);
    }
    std::erase_if(shown, [&](const tRecordRec& record) {
      return known.contains(record) && !held.contains(record) && catalogsOfFile.contains(record.catalogID);
    });
    std::ranges::copy_if(*removed, std::inserter(kept, kept.end()),
                         [&](const tRecordRec& record) { return !known.contains(record); });
    // Whoever has only added some, or taken some out, has not put the others back into their former order.
    const std::unordered_set<tRecordRec> left(shown.begin(), shown.end());
    std::vector<tRecordRec> unarranged = *former;
    std::erase_if(unarranged, [&](const tRecordRec& record) { return !left.contains(record); });
    // This is what the window would show if nobody had changed the order. Only if it differs is an
    // order noted, which would override the one that others have given.
    CollectionEdit{CollectionEdit::Kind::kAdd, shown}.applyTo(unarranged);
    isArranged = shown != unarranged;
  }
  std::erase_if(*removed, [&](const tRecordRec& record) {
    return kept.contains(record) || std::ranges::count(open, record.catalogID) == 0;
  });
  if (!keepSeen(*collection_, *removed)) return false;
  // They go through `edits_` like edits made by hand, so that `takeEdits` also brings
  // `formerRecords_` up to date. The order comes last, when all records that it names are there.
  edits_->note({CollectionEdit::Kind::kRemove, std::move(*removed)});
  edits_->note({CollectionEdit::Kind::kAdd, shown});
  if (isArranged) edits_->note({CollectionEdit::Kind::kOrder, std::move(shown)});
  return true;
}

void SavedCollection::acceptEdits() {
  beforeEdits_.reset();
  addedOrRemoved_.clear();
  isNewlyArranged_ = false;
}

bool SavedCollection::takeBackEdits() {
  if (!beforeEdits_) return true;
  takeEdits();
  const std::unordered_set<tRecordRec> held(beforeEdits_->begin(), beforeEdits_->end());
  std::vector<tRecordRec> added;
  std::vector<tRecordRec> removed;
  // What was there before the edits must come back, and the rest must go. If the file held 1 and
  // 2, and people took out 2 and added 7, then 2 is put back and 7 removed. A record that others
  // have added is in neither list and stays.
  for (const tRecordRec& record : addedOrRemoved_) (held.contains(record) ? removed : added).push_back(record);
  // Put into `pending_` directly, since these records already go by index. `takeEdits` would take
  // their numbers for IDs of the window.
  pending_.push_back({CollectionEdit::Kind::kRemove, std::move(added)});
  pending_.push_back({CollectionEdit::Kind::kAdd, std::move(removed)});
  pending_.push_back({CollectionEdit::Kind::kOrder, *beforeEdits_});
  if (!save(nullptr)) return false;
  acceptEdits();
  return true;
}

// ---- Saving

bool SavedCollection::save(const CCollectionSpec* spec) {
  // Once is enough: `pending_` is emptied only by a save that succeeds, so each attempt applies
  // the same edits to what the file holds by then.
  takeEdits();
  for (int attempt = 1;; ++attempt) {
    const Outcome outcome = trySave(spec);
    // After the tenth attempt the error stays for the caller to report. Those of earlier attempts
    // are dropped before the next one starts.
    if (outcome != Outcome::kChangedMeanwhile || attempt == kMostAttempts) return outcome == Outcome::kSaved;
    uerIgnoreError();
  }
}

/// Another catalog may have taken the place of one that was renamed or moved. Whoever looks at the collection then does
/// not mean to give that up.
bool SavedCollection::isStranger(const Content& content, size_t index, int32_t position) const {
  IPack* const described = content.catalogs[position];
  // Without a path or noted dates nobody can tell, and then the catalog counts as the right one.
  // So does one that is not open, or whose position was only just added.
  if (!described || pathIn(described).isEmpty() || !content.dates.areNotedAt(position)) return false;
  const auto shown = openCatalog(index);
  return shown && !isDescribed(shown, described, content.dates, position);
}

auto SavedCollection::trySave(const CCollectionSpec* spec) -> Outcome {
  auto content = read();
  if (!content) return Outcome::kFailed;
  // Whoever has removed the file does not want it back for the look of a window.
  if (!content->status && pending_.empty()) return Outcome::kSaved;
  const auto positions = place(*content);
  FileWriter writer(path_);
  for (size_t index = 0; index < catalogs_.size(); ++index) {
    if (isStranger(*content, index, positions[index])) continue;
    // A copy, because it is combined with what the file says about this catalog, while the
    // description in `catalogs_` must stay as it is.
    const auto description = packs::clone(catalogs_[index].description);
    IPack* const former = content->catalogs[positions[index]];
    if (!description || !keepOtherPlaces(description, former, path_) || !writer.admit(description, former)) {
      return Outcome::kFailed;
    }
    content->stored[positions[index]] = packs::bytes(description);
    // Marks the entry as done. The next loop then deals only with catalogs that the window doesn't
    // have and with strangers. A damaged description is null as well, and its bytes go back into
    // the file as they were read.
    content->catalogs[positions[index]] = nullptr;
  }
  for (size_t position = 0; position < content->catalogs.size(); ++position) {
    IPack* const other = content->catalogs[position];
    if (!other) continue;
    if (!writer.admit(other, other)) return Outcome::kFailed;
    content->stored[position] = packs::bytes(other);
  }

  const auto records = changeRecords(*content, positions);
  // The records are written as one flat list of numbers, three records as six values, in the
  // layout that `read` expects. Another member or any padding would break that.
  static_assert(sizeof(tRecordRec) == 2 * sizeof(int32_t));
  const std::span values(reinterpret_cast<const int32_t*>(records.data()), 2 * records.size());
  // The pack that was read is changed in place, so whatever else it holds stays in the file.
  IPack* const pack = content->pack;
  if (!putCatalogs(pack, content->stored) || !packs::put(pack, kRecords, values) ||
      !content->dates.put(pack, records, catalogsAt(positions)) || !packs::put(pack, kPasswordRemembered, int32_t{0}) ||
      (spec && !putSpec(*spec, positions, pack))) {
    return Outcome::kFailed;
  }
  // The status is that of the read, by which a change since then is noticed. It is null if the
  // file had gone.
  if (!writer.write(kMagic, pack, content->status ? &*content->status : nullptr)) {
    return isPendingError(FileError::kHasChanged) ? Outcome::kChangedMeanwhile : Outcome::kFailed;
  }
  // Only the first save with edits sets this, so that `takeBackEdits` goes back to before all of
  // them until they are accepted. These are the records as read, without the edits, now by index
  // since positions may differ the next time.
  if (!pending_.empty() && !beforeEdits_) {
    beforeEdits_ = std::move(content->records);
    replaceCatalogIDs(*beforeEdits_, [&](int32_t position) {
      const auto found = std::ranges::find(positions, position);
      return found == positions.end() ? std::nullopt : std::optional(static_cast<int32_t>(found - positions.begin()));
    });
  }
  pending_.clear();
  isMadeAnew_ |= !content->status;
  // Set directly and not by `noteStatus`, which would take this save for one by others.
  known_ = platform::fileStatus(path_.toUtf8());
  const std::vector<uint8_t> written = packs::bytes(pack);
  // The same form as in the file, with the magic first, so that `read` can parse it in place of
  // the file.
  lastContent_.assign(kMagic.begin(), kMagic.end());
  lastContent_.insert(lastContent_.end(), written.begin(), written.end());
  for (size_t index = 0; index < catalogs_.size(); ++index) {
    catalogs_[index].stored = std::move(content->stored[positions[index]]);
  }
  return Outcome::kSaved;
}

/// The categories of the other catalogs stay as the file has them.
bool SavedCollection::putSpec(const CCollectionSpec& spec, const std::vector<int32_t>& positions, IPack* pack) const {
  const bool withCategories = collection_->isRemote();
  CCollectionSpec stored = spec;
  if (withCategories) {
    // `shown` has the positions in the order of `shownIDs`, so one index serves for both. If these
    // are 4 and 9, at the positions 2 and 0, then `shown` is {2, 0}, and an expanded category
    // {9,33} is stored as {0,33}.
    CListOf<int32_t> shownIDs;
    CatalogIDList shown;
    if (!collection_->createCatalogMap(&shownIDs)) return false;
    for (const int32_t id : shownIDs) {
      const auto found = std::ranges::find(catalogs_, id, &Catalog::catalogID);
      shown.append(found == catalogs_.end() ? kNowhere : positions[found - catalogs_.begin()]);
    }
    CListOf<tRecordRec> expanded;
    CategoryCollection categories;
    if (!CCollectionFileMCC::loadExpandedCategories(nullptr, &expanded, pack) ||
        !CCollectionFileMCC::loadCategoryCollection(nullptr, &categories, pack)) {
      return false;
    }
    // For the shown catalogs the window decides. Their former entries go first, or a category that
    // has been closed there would stay expanded.
    std::erase_if(expanded.items(), [&](const tRecordRec& category) { return shown.contains(category.catalogID); });
    for (const tRecordRec& category : spec.expandedCategories) {
      const int32_t index = shownIDs.getIndex(category.catalogID);
      if (index >= 0) expanded.append({shown[index], category.recordID});
    }
    for (int32_t index = 0; index < std::min(shown.count(), spec.categoryCollection.count()); ++index) {
      if (shown[index] == kNowhere) continue;
      // The list is indexed by position and may be too short. For position 2 it grows to three
      // entries, and those between stay empty.
      if (categories.count() <= shown[index]) categories.items().resize(shown[index] + 1);
      categories[shown[index]] = spec.categoryCollection[index];
    }
    stored.expandedCategories = std::move(expanded);
    stored.categoryCollection = std::move(categories);
    // The former lists may go only now that they have been read and combined with those of the
    // window.
    for (const FourCC key : {kExpandedCategories, kCategoryCollection}) {
      if (packs::has(pack, key) && FAILED(pack->recDeleteItem(key))) return false;
    }
  }
  return stored.SaveToPack(pack, nullptr, withCategories);
}
