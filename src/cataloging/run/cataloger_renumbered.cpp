// Files that another program has numbered anew, so that each lies where the record of the next one expects its own.
#include <algorithm>
#include <filesystem>

#include "base/file/path.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/asset_notes.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/known_state.h"
#include "cataloging/run/other_photo.h"
#include "cataloging/run/sub_asset_links.h"
#include "cataloging/tag/cataloger_asset_tag.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/query/query_values.h"
#include "operations/saving/record_saving.h"
#include "operations/selection/asset_files.h"
#include "platform/system/file_system.h"
#include "services/databases/catalog_utilities.h"

namespace fs = std::filesystem;
using namespace cataloging;
using namespace record_field_uid;

/// What leads a record to its file, within one folder.
struct CCataloger::FormerPlace {
  static std::optional<FormerPlace> of(IAssetTag* record) {
    const auto values = queryInterface<IAssetInformation>(record);
    const auto reference = readBinaryValue(values, kAssetRef);
    const auto name = textOf(values, kAssetName);
    if (!reference || !name) return std::nullopt;
    FormerPlace place{*reference, *name, {}};
    for (const GUID& field : {kAssetID, kUnixFileIdentifier}) {
      int32_t number = 0;
      if (hasValue(values, field) && SUCCEEDED(values->getLong(field, &number))) {
        place.numbers.emplace_back(field, number);
      }
    }
    return place;
  }

  std::vector<uint8_t> reference;
  CXString name;
  std::vector<std::pair<GUID, int32_t>> numbers;
};

CInterfacePtr<IAssetAccess> CCataloger::fileAt(const std::string& path) const {
  CInterfacePtr<IAssetAccess> file;
  const bool isThere = platform::exists(path) && !platform::isFolder(path) &&
                       SUCCEEDED(env_->assetStoreMgr->CreateFileAssetAccess(osFileSpec(path), file.out()));
  return isThere ? file : nullptr;
}

/// The only record of the folder that has read the file in this state, if it expects it under another name, where that
/// has gone. Its number is 0 if the file needs it no more.
std::optional<CCataloger::Renamed> CCataloger::findRenamed(const std::string& path) {
  const auto file = fileAt(path);
  const auto status = file ? fileStatusOf(file) : std::nullopt;
  const auto query = newRecordQuery(QueryType::kByConditions);
  CXString state;
  int32_t field = 0;
  if (!status || status->size == 0 || !query || !isIndexed(layout_, kAssetModificationID) ||
      !GetAssetModID(file, &state) || state.isEmpty() || FAILED(layout_->getFieldID(kAssetModificationID, &field)) ||
      !ConditionValue::ofText(state).addTo(query, Combination::kOr, field, QueryOperator::kEqual)) {
    return std::nullopt;
  }
  std::vector<Renamed> readers;
  const bool areKnown = allFoundRecords(catalog_, query, [&](IAssetTag* record) {
    const auto expected = referencedFile(env_, record);
    const KnownState known(env_, catalog_, queryInterface<IAssetInformation>(record));
    if (expected && platform::parentPath(expected->path) == platform::parentPath(path) &&
        known.likenessOf(file, state) == KnownState::Likeness::kSizeAndTime) {
      readers.push_back({idOf(record), expected->path, path});
    }
    return true;
  });
  // A file that has a new name may have got a record of its own already.
  const bool hasOwn = std::erase_if(readers, [&](const Renamed& reader) { return reader.from == path; }) > 0;
  if (!areKnown || readers.size() != 1) return std::nullopt;
  if (hasOwn) readers.front().id = 0;
  const auto former = fileAt(readers.front().from);
  const auto formerStatus = former ? fileStatusOf(former) : std::nullopt;
  CXString formerState;
  const bool isCopy = formerStatus && formerStatus->size == status->size &&
                      (!GetAssetModID(former, &formerState) || formerState == state);
  return isCopy ? std::nullopt : std::optional(readers.front());
}

/// Whether the file that the record has read lies in the folder under another name.
bool CCataloger::hasFileBeside(IAssetTag* record, const std::string& place) {
  constexpr ptrdiff_t kMostOfOneSize = 100;
  const std::string folder = platform::parentPath(place);
  if (sizesInFolder_.first != folder) {
    sizesInFolder_ = {folder, {}};
    for (const std::string& name : platform::listFolder(folder).value_or(std::vector<std::string>())) {
      const std::string path = platform::joinPath(folder, name);
      const auto status = platform::fileStatus(path);
      if (status) sizesInFolder_.second.emplace(std::min<uint64_t>(status->size, INT32_MAX), path);
    }
  }
  const auto values = queryInterface<IAssetInformation>(record);
  int32_t size = 0;
  const auto known = textOf(values, kAssetModificationID);
  if (!known || !hasValue(values, kDataSize) || FAILED(values->getLong(kDataSize, &size)) || size <= 0) return false;
  const auto [first, last] = sizesInFolder_.second.equal_range(static_cast<uint64_t>(size));
  return std::distance(first, last) <= kMostOfOneSize && std::any_of(first, last, [&](const auto& other) {
           const auto file = other.second == place ? nullptr : fileAt(other.second);
           CXString state;
           return file && GetAssetModID(file, &state) && state == *known;
         });
}

/// Those that have been renamed in turn. One that has taken the place of another one may be its new version, and some
/// programs keep the former ones beside it.
std::vector<CCataloger::Renamed> CCataloger::findRenumbered(const std::string& folder) {
  std::vector<Renamed> all;
  std::multiset<std::string> left;
  std::set<std::string> taken;
  for (const std::string& name : platform::listFolder(folder).value_or(std::vector<std::string>())) {
    const auto file = findRenamed(platform::joinPath(folder, name));
    if (!file || fs::path(file->from).extension() != fs::path(file->to).extension()) continue;
    left.insert(file->from);
    if (file->id == 0) continue;
    all.push_back(*file);
    taken.insert(file->to);
  }
  std::erase_if(all, [&](const Renamed& file) {
    const bool isInTurn = left.count(file.from) == 1 && (left.contains(file.to) || taken.contains(file.from));
    return !isInTurn ||
           (!taken.contains(file.from) && fileAt(file.from) && !showAnother(file.from, file.to, /*isSameFile=*/false));
  });
  return all;
}

/// Whether the file at the record's place is that of another one. The records of the folder then know their own.
bool CCataloger::followRenumberedFiles(IAssetTag* record, IAssetAccess* file, const CXString& state) {
  const auto path = isPlainFile(file) ? localFilePath(file) : std::nullopt;
  if (!path || KnownState(env_, catalog_, queryInterface<IAssetInformation>(record)).isCurrent(file, state)) {
    return false;
  }
  const ErrorSilencer quiet;
  const auto hasMoved = [&] {
    const auto present = fetchRecord(nullptr, idOf(record));
    const auto expected = present ? referencedFile(env_, present) : std::nullopt;
    return expected && expected != referencedFile(env_, record);
  };
  const std::string place = nativePath(*path);
  const std::string folder = platform::parentPath(place);
  if (!renumbered_.empty() && hasMoved()) return true;
  if (renumbered_.contains(folder) || !(hasFileBeside(record, place) || findRenamed(place))) return false;
  renumbered_.insert(folder);

  const std::vector<Renamed> files = findRenumbered(folder);
  std::map<std::string, const Renamed*> byFormer;
  std::map<std::string, const Renamed*> byPresent;
  for (const Renamed& each : files) {
    byFormer.emplace(each.from, &each);
    byPresent.emplace(each.to, &each);
  }
  // The record of a file that another one has replaced waits at the name that nobody has any more.
  std::vector<std::pair<int32_t, FormerPlace>> waiting;
  for (const Renamed& last : files) {
    if (byFormer.contains(last.to)) continue;
    const Renamed* first = &last;
    for (auto before = byPresent.find(last.from); before != byPresent.end(); before = byPresent.find(first->from)) {
      first = before->second;
    }
    const auto vacated = fetchRecord(nullptr, first->id);
    const auto free = vacated ? FormerPlace::of(vacated) : std::nullopt;
    const auto replaced = recordsOfAsset(env_, catalog_, categories_, fileAt(last.to));
    if (!free || !replaced) return false;
    for (const int32_t id : *replaced) waiting.emplace_back(id, *free);
  }
  for (const Renamed& each : files) {
    const auto own = fetchRecord(nullptr, each.id);
    const auto present = fileAt(each.to);
    CXString known;
    if (own && present && GetAssetModID(present, &known)) {
      keepingOthersEntries(own, [&] { return refreshReference(own, present, {.state = known}); });
    }
  }
  for (const auto& [id, free] : waiting) {
    const auto own = fetchRecord(nullptr, id);
    if (own) keepingOthersEntries(own, [&] { return waitAt(own, free); });
  }
  return hasMoved();
}

bool CCataloger::waitAt(IAssetTag* record, const FormerPlace& place) {
  const auto values = queryInterface<IAssetInformation>(record);
  const auto tag = newTag();
  const auto entered = notes_->entriesOf(record);
  if (FAILED(tag->initialize(values, CatalogingStep::kUpdating)) ||
      FAILED(values->setBinary(kAssetRef, place.reference.data(), static_cast<uint32_t>(place.reference.size())))) {
    return false;
  }
  for (const auto& [field, number] : place.numbers) values->setLong(field, number);
  if (textOf(values, kRecordName) == textOf(values, kAssetName)) values->setString(kRecordName, place.name);
  return SUCCEEDED(values->setString(kAssetName, place.name)) && notes_->keep(record, *tag, entered) &&
         duSaveAssetTag(env_, record, tWriteMetaMode::kStoreOnly, false) &&
         SubAssetLinks(env_, [this](int32_t id) { return fetchRecord(nullptr, id); }).updateXRefFields(record, 0);
}
