/*
 * Describes catalogs as packs that let them be found and recognized again, and writes those packs
 * into a collection file. A FileWriter reads the file already at its path once, in its
 * constructor, and keeps the log-ons found there. The caller then passes its descriptions through
 * admit(), turns them into bytes for putCatalogs() and finishes with write(). Bytes taken before
 * admit() would still carry the user's own log-on and password. The free functions compare a new
 * description with the former one, to tell a moved catalog file from another one that has its
 * name.
 */
#include "model/files/collection_file_writer.h"

#include <algorithm>
#include <array>
#include <filesystem>

#include "base/file/file_error.h"
#include "base/util/scope_guard.h"
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/database/db_persistence_mgr.h"
#include "interfaces/database/persistence.h"
#include "interfaces/fields/built_in_fields.h"
#include "model/files/collection_file_reader.h"
#include "model/files/collection_keys.h"
#include "model/files/collection_servers.h"
#include "model/files/record_dates.h"
#include "operations/catalogs/catalog_files.h"
#include "operations/catalogs/catalog_helpers.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"

namespace collection_file {
namespace {

// Made absolute first, because a bare "Saved.kfe" has no parent path. With /home/u as the current
// folder, "x/../Saved.kfe" gives /home/u.
std::filesystem::path folderOf(const CXString& path) {
  return std::filesystem::absolute(path.toUtf8()).lexically_normal().parent_path();
}

/// Nothing for a catalog without records.
std::optional<uint32_t> firstRecordCreated(ICatalog* catalog) {
  // A failure below means no more than that the date is unknown, so it must not leave an error
  // behind.
  const ErrorSilencer silence;
  CInterfacePtr<IAssetTagCollection> records;
  if (!duCreateAssetTagCollection(catalog, records.out())) return std::nullopt;
  const ScopeGuard close([&] { records->close(); });
  CInterfacePtr<IUnsortedIDList> ids;
  CInterfacePtr<IAssetTag> first;
  uint32_t created = 0;
  // Asks for one ID at most. An empty catalog gives an empty list, and id_lists::at() then finds
  // nothing.
  if (FAILED(records->getRecordIDs(0, 1, ids.out()))) return std::nullopt;
  const auto id = id_lists::at(ids, 0);
  if (!id || FAILED(records->getAssetTagByID(*id, nullptr, first.out()))) return std::nullopt;
  const auto values = first.as<IAssetInformation>();
  return values && SUCCEEDED(values->getDate(record_field_uid::kRecordCreated, &created)) ? std::optional(created)
                                                                                          : std::nullopt;
}

// Succeeds for an item that is not there, so false means that an existing one could not be
// deleted.
bool removeItem(IPack* pack, FourCC key) { return !packs::has(pack, key) || SUCCEEDED(pack->recDeleteItem(key)); }

bool copyLogOn(IPack* from, IPack* to) {
  using namespace persist_key;
  const auto address = packs::get<CXString>(from, kAddress);
  const auto numericAddress = packs::find<CXString>(from, kNumericAddress);
  const auto userName = packs::get<CXString>(from, kUserName);
  // The numeric address is removed first: if `from` has none, the old one would otherwise stay
  // beside a new address. Without an address or user name in `from`, `to` is left as it is.
  return address && userName && removeItem(to, kNumericAddress) &&
         packs::put(to, kAddress, *address, kUserName, *userName) &&
         (!numericAddress || packs::put(to, kNumericAddress, *numericAddress));
}

}  // namespace

CInterfacePtr<IPack> describeCatalog(ICatalog* catalog, const CXString& path) {
  CInterfacePtr<IPack> description;
  if (!duGetPersistPackByCatalog(catalog, description.out())) return nullptr;
  // A served catalog is found through its address, so it gets neither a place nor a date.
  if (packs::has(description, persist_key::kAddress)) return description;
  // Works on the text of the paths alone. For /p/cats/A.kcf and a collection /p/sets/Saved.kfe the
  // place is ../cats/A.kcf. It is empty where no relative path exists, and is then left out.
  const auto place = std::filesystem::path(pathIn(description).toUtf8()).lexically_relative(folderOf(path));
  const auto created = firstRecordCreated(catalog);
  const bool told = (place.empty() || packs::put(description, kPlaceBeside, CXString(place.string()))) &&
                    (!created || packs::put(description, kFirstRecordCreated, *created));
  return told ? description : nullptr;
}

CXString pathIn(IPack* description) {
  const auto location = packs::findPack(description, persist_key::kLocation);
  return packs::find<CXString>(location, IPersistence::kLocationKey).value_or(CXString());
}

CXString placeBeside(IPack* description, const CXString& path) {
  const auto place = packs::find<CXString>(description, kPlaceBeside);
  if (!place || place->isEmpty()) return {};
  // The place is joined to the folder where the collection file is now. "../cats/A.kcf" beside
  // /q/sets/Saved.kfe gives /q/cats/A.kcf, whether or not a file exists there.
  return CXString((folderOf(path) / place->toUtf8()).lexically_normal().string());
}

bool isDescribed(ICatalog* catalog, IPack* description, const RecordDates& dates, int32_t position) {
  // Without the test for a date, an empty catalog would match a description that has none, as two
  // missing values compare equal. A matching date still yields to isOther(), and areIn() can
  // recognize a catalog whose first record has changed.
  const auto created = packs::find<uint32_t>(description, kFirstRecordCreated);
  return (created && firstRecordCreated(catalog) == created && !dates.isOther(catalog, position)) ||
         dates.areIn(catalog, position);
}

bool hasMoved(IPack* description, const CXString& path) {
  if (packs::has(description, persist_key::kAddress)) return false;
  const CXString beside = placeBeside(description, path);
  // Both places must be missing: a catalog that went along with the collection file is not at its
  // old path, yet is still where the file says.
  return platform::isMissing(pathIn(description).toUtf8()) &&
         (beside.isEmpty() || platform::isMissing(beside.toUtf8()));
}

CXString formerPlace(IPack* description) {
  return packs::find<CXString>(description, kFormerPlace).value_or(CXString());
}

CXString askedCopy(IPack* description) { return packs::find<CXString>(description, kAskedCopy).value_or(CXString()); }

// Carries the asked copy and the former place over into a new description, which would otherwise
// lose them with the next save. False means that an item could not be stored.
bool keepOtherPlaces(IPack* description, IPack* former, const CXString& path) {
  const CXString asked = askedCopy(description);
  // People have chosen it, and left the former place for good.
  if (!former || (!asked.isEmpty() && asked == pathIn(description))) return true;
  const CXString askedBefore = askedCopy(former);
  if (asked.isEmpty() && !askedBefore.isEmpty() && !packs::put(description, kAskedCopy, askedBefore)) return false;
  // The oldest place wins. If /d/A.kcf was away and the catalog opened from /e/A.kcf, /d/A.kcf is
  // noted and stays noted in later saves. Once the catalog opens from /d/A.kcf again, the note is
  // dropped.
  CXString place = formerPlace(former);
  if (place.isEmpty() && hasMoved(former, path)) place = pathIn(former);
  return place.isEmpty() || place == pathIn(description) || packs::put(description, kFormerPlace, place);
}

bool wasFoundElsewhere(IPack* description, IPack* former, const CXString& path) {
  const auto found = platform::fileStatus(pathIn(description).toUtf8());
  if (!found || packs::has(description, persist_key::kAddress)) return false;
  // Compares the files and not the texts of their paths, since two spellings can lead to one file.
  // A place where nothing exists matches nothing, so if all three are gone the catalog counts as
  // found elsewhere.
  return std::ranges::none_of(std::array{pathIn(former), placeBeside(former, path), formerPlace(former)},
                              [&](const CXString& place) {
                                const auto status = platform::fileStatus(place.toUtf8());
                                return status && status->isSameFile(*found);
                              });
}

bool describeSameCatalog(IPack* one, IPack* other) {
  using persist_key::kAddress;
  using persist_key::kLocation;
  // Also separates a served catalog from a file, as one has an address and the other none. Two
  // files both lack it and go on to the comparison of places.
  if (packs::find<CXString>(one, kAddress) != packs::find<CXString>(other, kAddress)) return false;
  if (packs::has(one, kAddress)) {
    return packs::bytes(packs::findPack(one, kLocation)) == packs::bytes(packs::findPack(other, kLocation));
  }
  const auto place = packs::find<CXString>(one, kPlaceBeside);
  const auto otherPlace = packs::find<CXString>(other, kPlaceBeside);
  // Places beside the collection file take precedence over full paths, so /p/A.kcf and /q/A.kcf
  // are the same catalog if both are noted as "A.kcf".
  return place && otherPlace ? *place == *otherPlace : pathIn(one) == pathIn(other);
}

// Two descriptions without a date count as equal here, unlike in isDescribed().
bool haveSameFirstRecord(IPack* one, IPack* other) {
  return packs::find<uint32_t>(one, kFirstRecordCreated) == packs::find<uint32_t>(other, kFirstRecordCreated);
}

FileWriter::FileWriter(const CXString& path) : path_(path) {
  const ErrorSilencer mayBeNew;
  const bool isThere = !platform::isMissing(path.toUtf8());
  const auto stream = isThere ? openFileStream(path) : nullptr;
  const auto bytes = stream ? streams::readAll(stream) : std::nullopt;
  // Set for a file that exists but gave no bytes. One that was read but is no collection leaves
  // this false, as its contents are known.
  isUnread_ = isThere && !bytes;
  auto contents = bytes ? parse(*bytes) : std::nullopt;
  if (!contents) return;
  replacesCollection_ = true;
  logOns_ = std::move(contents->catalogs);
  // What remains is neither null nor a catalog file, which findLogOn() relies on when it takes the
  // login of every entry.
  std::erase_if(logOns_, [](IPack* catalog) { return !catalog || !packs::has(catalog, persist_key::kAddress); });
}

// An equal login goes before another one on the same server: if the file knows ann and bob there,
// bob's description finds bob even when ann is listed first. The pack still belongs to logOns_.
IPack* FileWriter::findLogOn(IPack* description) const {
  const CollectionServers::Login own = CollectionServers::loginOf(description);
  const auto same = std::ranges::find(logOns_, own, CollectionServers::loginOf);
  if (same != logOns_.end()) return *same;
  const auto other =
      std::ranges::find(logOns_, own.first, [](IPack* catalog) { return CollectionServers::loginOf(catalog).first; });
  return other == logOns_.end() ? nullptr : other->get();
}

bool FileWriter::admit(IPack* description, IPack* former) {
  if (!packs::has(description, persist_key::kAddress)) return true;
  const bool wasServed = former && packs::has(former, persist_key::kAddress);
  // A former description that is itself served decides. Without one, as when the catalog used to
  // be a file, the file's other log-ons to that server are searched.
  IPack* const known = wasServed ? former : findLogOn(description);
  const bool isOwnLogOn = !known || CollectionServers::loginOf(known) == CollectionServers::loginOf(description);
  // The password goes in either case, also when the log-on is the user's own and nothing had to be
  // copied.
  return (isOwnLogOn || copyLogOn(known, description)) && removeItem(description, persist_key::kPassword);
}

bool FileWriter::write(std::string_view magic, IPack* content, const platform::FileStatus* known) const {
  if (!checkReplacesNoCatalog(path_)) return false;
  // Replacing a file that could not be read would lose log-ons that admit() never got to see.
  if (isUnread_) return fail(Error::kReadWriteFailed, path_);
  if (FAILED(content->swapByteOrder(/*toForeign=*/true))) return false;
  // Taken after the swap, so these are the bytes in the file's order. The magic text is written
  // separately and is not swapped.
  const packs::LockedBytes locked(content);
  platform::AtomicFile file(path_.toUtf8());
  return (file.write(magic) && file.write(locked.bytes().data(), locked.bytes().size()) &&
          (known ? file.commitOver(*known) : file.commit())) ||
         failFileOperation(Error::kReadWriteFailed, path_);
}

bool putCatalogs(IPack* content, const std::vector<std::vector<uint8_t>>& descriptions) {
  // Without catalogs the item is left out altogether, which counts as success.
  if (descriptions.empty()) return true;
  const auto list = newListPack();
  return list &&
         std::ranges::all_of(descriptions,
                             [&](const std::vector<uint8_t>& bytes) {
                               const auto size = static_cast<int32_t>(bytes.size());
                               // The order of the list is what the positions stored with the
                               // records refer to, so descriptions must not be sorted or skipped
                               // here.
                               return SUCCEEDED(list->listAppendData(pack_type::kByte, bytes.data(), size));
                             }) &&
         packs::put(content, kCatalogs, list.get());
}

}  // namespace collection_file
