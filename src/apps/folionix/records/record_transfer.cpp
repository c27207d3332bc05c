#include "apps/folionix/records/record_transfer.h"

#include <algorithm>
#include <cstring>
#include <map>

#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/info/info_view.h"
#include "apps/folionix/records/collection_data.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/catalog_files.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/error/error.h"
#include "cataloging/run/asset_helpers.h"
#include "framework/mouse/cursor.h"
#include "model/catalog/catalog.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "operations/catalogs/catalog_names.h"
#include "operations/selection/own_asset.h"
#include "operations/selection/selection_helper.h"
#include "platform/system/file.h"
#include "platform/system/file_system.h"
#include "platform/system/temporary.h"

namespace record_transfer {
namespace {

// ---- By IDs: for each run of records of one catalog its path, a zero, their number and their IDs

/// Empty once the catalog has closed.
std::string pathOfCatalog(const CCollectionData& data, int32_t catalogID) {
  const ErrorSilencer silence;
  CRefPtr<CCatalog> catalog;
  data.GetCollection()->getCatalogByID(catalogID, catalog.out());
  if (catalog && shell::isServed(catalog)) return placeOnServer(catalog->peekICatalog()).toUtf8();
  const CXString path = shell::pathOf(catalog);
  // That of one whose file was replaced leads to another catalog.
  const bool isOwn = path.isEmpty() || shell::isFileOf(catalog, path);
  return (isOwn ? path : path + u'/').toUtf8();
}

void appendNumber(gui::DataBytes& bytes, int32_t number) {
  bytes.resize(bytes.size() + sizeof number);
  std::memcpy(bytes.data() + bytes.size() - sizeof number, &number, sizeof number);
}

std::optional<int32_t> takeNumber(std::span<const uint8_t>& bytes) {
  int32_t number = 0;
  if (bytes.size() < sizeof number) return std::nullopt;
  std::memcpy(&number, bytes.data(), sizeof number);
  bytes = bytes.subspan(sizeof number);
  return number;
}

gui::DataBytes packIDs(const CCollectionData& data, const std::vector<tRecordRec>& records) {
  std::map<int32_t, std::string> paths;
  for (const int32_t catalogID : data.GetCatalogIDs()) paths[catalogID] = pathOfCatalog(data, catalogID);
  gui::DataBytes bytes;
  for (auto first = records.begin(); first != records.end();) {
    const auto end =
        std::find_if(first, records.end(), [&](const auto& each) { return each.catalogID != first->catalogID; });
    const std::string& path = paths[first->catalogID];
    bytes.insert(bytes.end(), path.c_str(), path.c_str() + path.size() + 1);
    appendNumber(bytes, static_cast<int32_t>(end - first));
    for (; first != end; ++first) appendNumber(bytes, first->recordID);
  }
  return bytes;
}

// ---- With their content

/// Copies nothing, since the export of many records has a hundred megabytes.
std::optional<gui::DataBytes> readBytes(const std::string& path) {
  platform::File file = platform::File::open(path, platform::FileAccess::kRead);
  const auto size = file ? file.size() : std::nullopt;
  if (!size) return std::nullopt;
  gui::DataBytes bytes(*size);
  return file.read(bytes.data(), bytes.size()) == bytes.size() ? std::optional(std::move(bytes)) : std::nullopt;
}

/// Without `cancelled` no progress is shown.
std::optional<gui::DataBytes> packExport(const CCollectionData& data, const std::vector<tRecordRec>& records,
                                         bool* cancelled = nullptr) {
  const ErrorSilencer silence;
  const platform::TemporaryFolder folder;
  const std::string path = folder.path() + "/records.kre";
  CAppEnv* env = nullptr;
  CSelectionHelper helper(data.GetCollection(), nullptr, /*showProgress=*/cancelled != nullptr, nullptr);
  helper.SetExternalWorkingList(records);
  const bool exported =
      folder && data.GetSession()->getDefaultAppEnvByCatalogName({}, &env) &&
      helper.ExportSelectedAssetTags(env, path, /*allRecords=*/false, /*interactive=*/false, /*utf8=*/true) &&
      helper.countFailedRecords() == 0;
  if (cancelled) *cancelled = !helper.GetWorkingList().empty();
  return exported ? readBytes(path) : std::nullopt;
}

/// Nothing for an asset that is missing, or is not a file of its own. The user is not asked.
std::optional<osFileSpec> fileOf(const CCollectionData& data, const tRecordRec& id) {
  SelectedRecord record{.session = data.GetSession(), .id = id};
  IAssetTagSuperCollection* records = data.GetSuperCollection();
  const bool found =
      SUCCEEDED(records->getCatalogByID(id.catalogID, record.catalog.out(), nullptr, record.categories.out())) &&
      data.GetSession()->getDefaultAppEnvByICatalog(record.catalog, &record.env) &&
      SUCCEEDED(records->getAssetTag(id.catalogID, id.recordID, nullptr, record.tag.out()));
  if (!found) return std::nullopt;
  record.values = record.tag.as<IAssetInformation>();
  const AssetPtr asset = openOwnAssetHere(record);
  return asset && checkTransferPermission(data.GetSession(), record.tag, asset) ? localFilePath(asset) : std::nullopt;
}

std::optional<gui::DataBytes> packFiles(const CCollectionData& data, const std::vector<tRecordRec>& records,
                                        int32_t* count) {
  const ErrorSilencer silence;
  std::vector<std::string> paths;
  for (const tRecordRec& record : records) {
    if (const auto file = fileOf(data, record)) paths.push_back(file->toUtf8());
  }
  *count = static_cast<int32_t>(paths.size());
  return paths.empty() ? std::nullopt : std::optional(gui::packFileList(paths));
}

/// The paths, one on each line.
gui::DataBytes asText(gui::DataBytes files) {
  std::replace(files.begin(), files.end() - 1, uint8_t{0}, uint8_t{'\n'});
  return files;
}

}  // namespace

gui::DataFormat idFormat() { return gui::registerDataFormat("CF_P6_RECORD_ID"); }
gui::DataFormat exportFormat() { return gui::registerDataFormat("CF_P6_RECORD_EXPORT"); }

std::optional<gui::DataBytes> packSelection(const CCollectionData& data, gui::DataFormat format, int32_t* files) {
  const std::vector<tRecordRec> selected = data.GetSelectedRecords();
  if (format == idFormat()) return packIDs(data, selected);
  if (selected.size() > kMostWithContent) return std::nullopt;
  if (format == exportFormat()) return packExport(data, selected);
  return format == gui::kFormatFiles ? packFiles(data, selected, files) : std::nullopt;
}

bool copyRecords(const CCollectionData& data, const std::vector<tRecordRec>& records, int32_t* files) {
  *files = 0;
  std::vector<gui::FormattedData> items{{idFormat(), packIDs(data, records)}};
  if (records.size() <= kMostWithContent) {
    bool cancelled = false;
    if (auto exported = packExport(data, records, &cancelled)) items.push_back({exportFormat(), std::move(*exported)});
    if (cancelled) return false;
    const ZT_Cursor waiting(gui::Cursor::kWait, true);
    if (auto list = packFiles(data, records, files)) {
      gui::DataBytes text = asText(*list);
      items.push_back({gui::kFormatFiles, std::move(*list)});
      items.push_back({gui::kFormatText, std::move(text)});
    }
  }
  gui::setClipboard(items);
  return true;
}

void exportAnew(std::span<const uint8_t> ids, gui::DataBytes* exported) {
  // So many records are not copied at all.
  if (exported->empty()) return;
  const ZT_Cursor waiting(gui::Cursor::kWait, true);
  for (const CCollectionWindow* window : CApplication::GetCollectionWindows()) {
    const CCollectionData& data = *window->GetFirstRecordView()->GetCollectionData();
    const ListedRecords listed = unpackIDs(data, ids);
    if (listed.own.empty() || listed.foreignCount > 0) continue;
    if (auto anew = packExport(data, listed.own)) *exported = std::move(*anew);
    return;
  }
}

bool settleEdits(std::span<const uint8_t> ids, gui::DataBytes* exported) {
  if (exported->empty()) return true;
  for (const CInfoView* view : CInfoView::EditedViews()) {
    const CCollectionWindow& source = view->GetContents().GetCollectionWindow();
    const ListedRecords listed = unpackIDs(*source.GetFirstRecordView()->GetCollectionData(), ids);
    if (listed.own.empty() || listed.foreignCount > 0 || !view->GetContents().IsModified()) continue;
    if (!info::confirmSaveChanges(source)) return false;
    exportAnew(ids, exported);
  }
  return true;
}

ListedRecords unpackIDs(const CCollectionData& data, std::span<const uint8_t> bytes) {
  std::map<std::string, int32_t> ownCatalogs;
  for (const int32_t catalogID : data.GetCatalogIDs()) ownCatalogs[pathOfCatalog(data, catalogID)] = catalogID;
  ownCatalogs.erase("");

  ListedRecords listed;
  while (!bytes.empty()) {
    const std::string path(bytes.begin(), std::ranges::find(bytes, 0));
    bytes = bytes.subspan(std::min(path.size() + 1, bytes.size()));
    const auto count = takeNumber(bytes);
    if (!count || *count <= 0) return {};
    const auto own = ownCatalogs.find(path);
    for (int32_t index = 0; index < *count; ++index) {
      const auto recordID = takeNumber(bytes);
      if (!recordID) return {};
      if (own == ownCatalogs.end()) {
        ++listed.foreignCount;
      } else {
        listed.own.push_back({own->second, *recordID});
      }
    }
  }
  return listed;
}

}  // namespace record_transfer
