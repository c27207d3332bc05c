#include "operations/selection/xmp_files.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/file/companions.h"
#include "base/file/path.h"
#include "base/thread/main_thread.h"
#include "base/util/scope_guard.h"
#include "base/values/stream_access.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/known_state.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "model/catalog/same_catalog.h"
#include "model/collection/front_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/saving/record_finder.h"
#include "operations/selection/own_asset.h"
#include "platform/system/file_system.h"
#include "services/databases/catalog_utilities.h"

namespace {

constexpr uint64_t kLargestXmpFile = 64 << 20;

std::optional<std::vector<uint8_t>> dataOf(IAssetAccess* file) {
  const ErrorSilencer quiet;
  CInterfacePtr<IDataStream> stream;
  if (FAILED(file->OpenDataStream(StreamMode::kRead, stream.out()))) return std::nullopt;
  return streams::readAll(stream, kLargestXmpFile);
}

bool holdSameData(IAssetAccess* a, IAssetAccess* b) {
  const auto data = dataOf(a);
  return data && data == dataOf(b);
}

}  // namespace

bool isXmpFile(IAssetAccess* file) {
  const ErrorSilencer quiet;
  CXString extension;
  return SUCCEEDED(file->GetExtension(&extension)) && extension.equals(u"xmp", kCompareIgnoreCase);
}

std::optional<std::vector<std::string>> XmpFileUse::assetsOf(const std::string& xmpPath) {
  const std::string folder = platform::parentPath(xmpPath);
  auto known = folders_.find(folder);
  if (known == folders_.end()) {
    const auto names = platform::listFolder(folder);
    if (!names) return std::nullopt;
    known = folders_.emplace(folder, Names(names->begin(), names->end())).first;
  }

  const std::string_view name = platform::fileName(xmpPath);
  const std::string_view stem = name.substr(0, name.rfind('.'));
  std::vector<std::string> assets;
  for (auto other = known->second.lower_bound(stem); other != known->second.end() && other->starts_with(stem);
       ++other) {
    if (describes(name, *other)) assets.push_back(*other);
  }
  return assets;
}

void XmpFileUse::add(const std::string& path) {
  const auto known = folders_.find(platform::parentPath(path));
  if (known != folders_.end()) known->second.emplace(platform::fileName(path));
}

bool XmpFileUse::describesAny(IAssetAccess* xmpFile, IAssetAccess* except) {
  const auto path = localFilePath(xmpFile);
  const std::string xmpPath = path ? nativePath(*path) : std::string();
  const auto assets = path ? assetsOf(xmpPath) : std::nullopt;
  if (!assets) return true;
  const auto exceptPath = except ? localFilePath(except) : std::nullopt;
  const std::string exceptFile = exceptPath ? nativePath(*exceptPath) : std::string();
  const auto isMeant = [&](const std::string& name) {
    if (platform::fileName(xmpPath).starts_with(name)) return true;
    const auto data = dataOf(xmpFile);
    return !data || !leavesOut({reinterpret_cast<const char*>(data->data()), data->size()}, name);
  };
  return std::ranges::any_of(*assets, [&](const std::string& name) {
    const std::string asset = platform::joinPath(platform::parentPath(xmpPath), name);
    return asset != exceptFile && !platform::isMissing(asset) && !platform::isFolder(asset) && isMeant(name);
  });
}

bool isForeignSideFile(IAssetAccess* file, IAssetAccess* asset, std::span<const AssetPtr> own) {
  if (isAmong(file, own)) return false;
  if (!isXmpFile(file)) return true;
  const auto isXmp = [](const AssetPtr& other) { return isXmpFile(other); };
  if (std::ranges::none_of(own, isXmp)) return !XmpFileUse().describesAny(file, asset);
  return std::ranges::none_of(own, [&](const AssetPtr& other) { return isXmp(other) && holdSameData(other, file); });
}

AssetPtr findSameXmpFile(IAssetAccess* folder, const CXString& name, IAssetAccess* file) {
  const ErrorSilencer quiet;
  AssetPtr found;
  bool isItself = false;  // Under a name that differs in case, on a disk that knows no case.
  return isXmpFile(file) && SUCCEEDED(folder->CreateChild(kFileAssetType, name, 0, found.out())) &&
                 SUCCEEDED(found->IsSameAsset(file, &isItself)) && !isItself && holdSameData(found, file)
             ? found
             : nullptr;
}

std::vector<CatalogPlace> CatalogPlace::withThoseBeside() const {
  std::vector<CatalogPlace> places{*this};
  const auto addThoseOf = [&](IAssetTagSuperCollection* collection, bool isElsewhere, const auto& isWanted) {
    int32_t count = 0;
    if (collection) collection->countCatalogs(&count);
    for (int32_t index = 0; index < count; ++index) {
      CatalogPlace other{.env = env, .isElsewhere = isElsewhere};
      if (SUCCEEDED(collection->getIndCatalog(index, other.catalog.out(), nullptr, nullptr, other.categories.out())) &&
          isWanted(other.catalog)) {
        places.push_back(std::move(other));
      }
    }
  };
  addThoseOf(shownIn, false, [this](ICatalog* other) { return other != catalog; });
  if (!isMainThread()) return places;
  const auto isNewHere = [&](ICatalog* other) {
    bool served = false;
    // One that has closed answers nothing.
    if (FAILED(other->getIsRemote(&served)) || served) return false;
    const auto isIt = [&](const CatalogPlace& place) {
      return !isServed(place.catalog) && isSameCatalog(place.catalog, other);
    };
    return std::ranges::none_of(places, isIt);
  };
  const ErrorSilencer quiet;
  for (const auto& window : openCollections()) addThoseOf(window->peekIAssetTagSuperCollection(), true, isNewHere);
  return places;
}

FileRecords CatalogPlace::recordsOf(IAssetAccess* file) const {
  const ErrorSilencer quiet;
  const auto ids = CCataloger::recordsOfAsset(env, catalog, categories, file);
  if (!ids || ids->empty()) return {.areKnown = ids.has_value()};
  FileRecords records{.ids = *ids, .areKnown = true};
  CCataloger(env, catalog, categories).GetAssetModID(file, &records.state);
  return records;
}

bool CatalogPlace::isOfFormerFile(int32_t id, IAssetAccess* file) const {
  RecordFinder records(catalog);
  const auto tag = records.find(id);
  return tag && isOtherInItsPlace({.env = env,
                                   .catalog = catalog,
                                   .categories = categories,
                                   .tag = tag,
                                   .values = tag.as<IAssetInformation>()},
                                  file);
}

bool CatalogPlace::awaits(IAssetAccess* newFile) const {
  return std::ranges::any_of(withThoseBeside(),
                             [&](const CatalogPlace& place) { return !place.recordsOf(newFile).ids.empty(); });
}

HRESULT CatalogPlace::deleteAsset(IAssetAccess* asset) const {
  CInterfacePtr<IAssetAccess> container;
  if (const auto inner = queryInterface<IAssetAccessInAsset>(asset)) inner->GetContainerAsset(container.out());
  std::vector<std::pair<CatalogPlace, FileRecords>> known;
  if (container) {
    for (const CatalogPlace& place : withThoseBeside()) known.emplace_back(place, place.recordsOf(container));
  }
  std::optional<CXString> state;
  if (const ErrorSilencer quiet; container) {
    CXString present;
    if (CCataloger(env, catalog, categories).GetAssetModID(asset, &present)) state = present;
  }
  const HRESULT deleted = asset->Delete();
  if (FAILED(deleted)) return deleted;
  for (const auto& [place, records] : known) place.pointAt(records, container, true, state);
  return deleted;
}

bool CatalogPlace::pointAt(const FileRecords& records, IAssetAccess* file, bool contentsChanged,
                           const std::optional<CXString>& stateOfContents) const {
  if (records.ids.empty()) return records.areKnown;
  const ErrorSilencer quiet;
  CInterfacePtr<IAssetTagCollection> collection;
  const auto nothing = newRecordQuery(QueryType::kNoRecords);
  if (!nothing || FAILED(catalog->newAssetTagCollection(nothing, collection.out()))) return false;
  const ScopeGuard close([&] { collection->close(); });
  CCataloger cataloger(env, catalog, categories);
  return std::ranges::all_of(records.ids, [&](int32_t id) {
    CInterfacePtr<IAssetTag> record;
    if (FAILED(collection->addRecordByID(id, nullptr)) ||
        FAILED(collection->getAssetTagByID(id, nullptr, record.out()))) {
      return false;
    }
    const cataloging::KnownState known(env, catalog, record.as<IAssetInformation>());
    const CXString state = contentsChanged ? records.state : known.beforeOwnChange(file, records.state);
    return cataloger.UpdateAssetRef(
        record, file, false, {.state = state, .contentsChanged = contentsChanged, .stateOfContents = stateOfContents});
  });
}
