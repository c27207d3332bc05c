#include "apps/folionix/shell/slide_addin.h"

#include <algorithm>
#include <array>

#include "apps/folionix/shell/collection_window.h"
#include "base/error/error.h"
#include "base/text/number_text.h"
#include "cataloging/assets/asset.h"
#include "cataloging/assets/asset_reference.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/powerpoint_asset.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/fields/common_fields.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/record.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "operations/selection/asset_files.h"

namespace shell {
namespace {

constexpr char kSlide[] = "PPPA";
constexpr char kPicture[] = "Pict";

/// What the add-in puts on slides, one after the other.
struct Selection {
  explicit Selection(const CCollectionWindow* source = nullptr) {
    if (!source) return;
    window = source->GetWeakPointer();
    records = source->GetSelectedRecords();
  }

  std::weak_ptr<ZT_Window> window;
  std::vector<tRecordRec> records;
};

/// The one that the command numbers; null when there is none.
CRefPtr<CRecord> chosenRecord(const CCollectionWindow& window, const Selection& selection, const CXString& command) {
  const int32_t index = text::parseInteger(command.substring(5).toUtf8());
  CRefPtr<CRecord> record;
  if (index >= 0 && index < std::ssize(selection.records)) {
    const auto [catalogID, recordID] = selection.records[index];
    window.GetCollection()->getRecord(catalogID, recordID, record.out());
  }
  return record;
}

AssetPtr assetOf(CRecord& record) {
  CRefPtr<CAssetReference> reference;
  CRefPtr<CAsset> asset;
  if (!record.getAssetReference(reference.out()) || !reference->getAsset(true, nullptr, asset.out())) return nullptr;
  return asset->access();
}

/// In points; empty when the record does not know it.
CXString sizeOf(CRecord& record) {
  constexpr double kPointsPerInch = 72;
  double sides[] = {0, 0};
  record.withAssetTag(CRecord::TagUse::kReadWithoutThumbnail, [&](IAssetTag* tag) {
    const auto values = queryInterface<IAssetInformation>(tag);
    bool present = false;
    for (double* side = sides; const GUID& field : {record_field_uid::kWidth, record_field_uid::kHeight}) {
      if (SUCCEEDED(values->hasValue(field, &present)) && present) values->getDouble(field, side);
      ++side;
    }
    return true;
  });
  if (sides[0] <= 0 || sides[1] <= 0) return {};
  return text::formatDecimal(sides[0] * kPointsPerInch, 3, '.') + '#' +
         text::formatDecimal(sides[1] * kPointsPerInch, 3, '.');
}

/// Of a whole presentation the add-in gets the first slide.
bool isOnSlides(IAssetAccess* asset) {
  CXString extension;
  if (queryInterface<IPowerPointAssetAccess>(asset)) return true;
  return SUCCEEDED(asset->GetExtension(&extension)) &&
         std::ranges::any_of(std::array{"ppt", "pps", "pot"},
                             [&](const char* each) { return extension.equals(each, kCompareIgnoreCase); });
}

/// "0" before the path of an asset's own file, and "1" before that of a copy, which the add-in deletes.
CXString fileOf(CPictaraSession* session, IAssetAccess* asset) {
  const auto slide = queryInterface<IPowerPointAssetAccess>(asset);
  CSlide place{1, 1};
  AssetPtr owner = asset;
  if (slide && (FAILED(slide->GetSlide(&place)) || FAILED(slide->GetPresentation(owner.out())))) return {};
  if (const auto path = localFilePath(owner)) {
    return CXString("0") + (isOnSlides(asset) ? CXString(place.index) + '#' : CXString()) + *path;
  }
  CAppEnv* env = nullptr;
  AssetPtr copy;
  if (!session->getAppEnv({}, nullptr, nullptr, &env) ||
      FAILED(env->assetStoreMgr->CreateTemporaryCopy(asset, IWinFileAssetAccess::kIID, copy.out()))) {
    return {};
  }
  const auto path = localFilePath(copy);
  return path ? CXString(isOnSlides(asset) ? "11#" : "1") + *path : CXString();
}

}  // namespace

CXString answerSlideAddIn(const CCollectionWindow* front, const CXString& command) {
  static Selection selection;
  const ErrorKeeper pending;
  if (command == "ctSR") {
    selection = Selection(front);
    return front ? CXString(static_cast<int32_t>(selection.records.size())) : CXString();
  }
  const auto open = selection.window.lock();
  const auto* window = static_cast<const CCollectionWindow*>(open.get());
  if (!window || !window->IsCollectionOpen()) return {};
  const bool wantsFile = command.startsWith("gAsF ");
  const auto record = wantsFile || command.startsWith("gAsI ") ? chosenRecord(*window, selection, command) : nullptr;
  const AssetPtr asset = record ? assetOf(*record) : nullptr;
  uerIgnoreError();
  if (!asset) return {};
  if (wantsFile) return fileOf(window->GetSession(), asset);
  return isOnSlides(asset) ? CXString(kSlide) : CXString(kPicture) + ' ' + sizeOf(*record);
}

}  // namespace shell
