#include "plugins/stores/slides/slide_filter.h"

#include "base/error/error_state.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/catalog/referenced_assets.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/plug_in_fields.h"
#include "plugins/sdk/compound/struct_storage.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/filter/picture_fields.h"
#include "plugins/sdk/presentation/powerpoint_reader.h"
#include "plugins/sdk/references/referenced_assets.h"
#include "plugins/stores/slides/slide_asset.h"
#include "plugins/stores/slides/slide_pixmap.h"

using namespace record_field_uid;

namespace {

enum Format : int32_t { kSlide, kPresentation, kSlideShow, kTemplate };

constexpr tFormatInfoRec kFormats[] = {
    {"ppt", 201, "SLD3", "PPT3"},
    {"ppt", 200, "SLD8", "PPT3"},
    {"pps", 202, "PPSS", "PPT3"},
    {"pot", 203, "PPOT", "PPT3"},
};

constexpr tFieldInfoRec kFields[] = {
    {slide_show_field_uid::kSlideText, BaseType::kString, 10013},
    {slide_show_field_uid::kNotesText, BaseType::kString, 10014},
    {kThumbnail, BaseType::kPicture, 10010},
    {kFileFormat, BaseType::kString, 10012},
    {kWidth, BaseType::kReal, 10017},
    {kHeight, BaseType::kReal, 10018},
    {kHorizontalResolution, BaseType::kReal, 10015},
    {kVerticalResolution, BaseType::kReal, 10016},
    {kFonts, BaseType::kString, 10019},
    {kRelatedSubAssets, BaseType::kData, 10020},
};

bool IsFormat(int32_t format, IAssetAccess* asset) {
  const ErrorSilencer silence;
  if (!filter::hasExtension(asset, {"ppt", "pps", "pot", ""})) return false;
  // A slide needn't be asked for its data, which take a while to make.
  if (slideBehind(asset)) return format == kSlide;
  switch (format) {
    case kPresentation:
      // Without an extension it might be a document of any kind.
      return filter::hasExtension(asset, {"ppt"})
                 ? CPowerPoint::IsPowerPointDocument(asset, true)
                 : filter::hasExtension(asset, {""}) && CPowerPoint::IsPowerPointDocument(asset, false);
    case kSlideShow:
      return filter::hasExtension(asset, {"pps"}) && CPowerPoint::IsPowerPointDocument(asset, true);
    case kTemplate:
      return filter::hasExtension(asset, {"pot"}) && CPowerPoint::IsPowerPointDocument(asset, true);
    default:
      return false;
  }
}

/// What a filter is to look at: a whole presentation, or one slide of it.
struct View {
  CInterfacePtr<IPowerPointAssetAccess> owner;
  CXString path;
  std::optional<int32_t> slideID;
  int32_t first = 1;
  int32_t count = 0;
};

std::optional<View> viewOf(IAssetAccess* asset, IAssetStoreMgr* stores) {
  View view{.owner = slideBehind(asset)};
  const bool isSlide = view.owner != nullptr;
  if (!isSlide) view.owner = makeObject<CPresentationAccess>(std::make_shared<Deck>(stores, asset));
  CSlide slide;
  if (FAILED(view.owner->GetSlide(&slide)) || FAILED(view.owner->GetPresentationPath(&view.path))) return std::nullopt;
  const CPowerPoint presentation(view.path);
  const auto found = isSlide ? presentation.GetSlideIndex(slide.id) : presentation.GetSlideCount();
  if (!found || *found == 0) return std::nullopt;
  if (isSlide) view.slideID = slide.id;
  view.first = isSlide ? *found : 1;
  view.count = isSlide ? 1 : *found;
  return view;
}

}  // namespace

CPP_Filter::CPP_Filter() : CFilterModule(kFields, kFormats) {}

HRESULT CPP_Filter::IsPreferredFormat(int32_t, bool* preferred) {
  *preferred = true;
  return S_OK;
}

void CPP_Filter::SetLinkedAssets(IAssetAccess* asset, const std::vector<CXString>& files,
                                 IAssetInformation* record) const {
  const auto references = queryInterface<IReferencedAssets>(record);
  CXString lines;
  for (const CXString& file : files) lines += file + u'\n';
  CInterfacePtr<IAssetAccessCollection> assets;
  if (!references || files.empty()) return;
  if (SUCCEEDED(CReferencedAssets::CreateInstance(stores(), asset, lines, assets.out()))) references->AddAssets(assets);
}

/// Whatever cannot be read leaves its fields to other filters.
HRESULT CPP_Filter::GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) {
  if (!IsFormat(format, asset) || FAILED(SetFileFormatField(record, format))) return E_FAIL;
  if (!SlideOffice::isInstalled()) {
    remarkOnce(SlideError::kNoLibreOffice);
    return S_OK;
  }
  const ErrorSilencer silence;
  const auto view = viewOf(asset, stores());
  if (!view) return S_OK;

  const CPowerPoint presentation(view->path);
  if (filter::wants(record, kThumbnail)) {
    const auto picture = RenderSlideToPixmap(presentation, view->first, filter::thumbnailSize(options()));
    if (picture) record->setPixmap(kThumbnail, picture);
  }
  if (filter::wants(record, kWidth) || filter::wants(record, kHeight)) {
    constexpr double kPointsPerInch = 72;
    if (const auto size = presentation.GetSlideSize()) {
      if (SUCCEEDED(record->setDouble(kWidth, size->width))) record->setDouble(kHorizontalResolution, kPointsPerInch);
      if (SUCCEEDED(record->setDouble(kHeight, size->height))) record->setDouble(kVerticalResolution, kPointsPerInch);
    }
  }
  const auto storage = CStructStorage::Open(openFileStream(view->path));
  if (auto reader = storage ? CMSPowerPointReader::Open(*storage) : std::nullopt) {
    // A text that somebody has taken out of the presentation, such as notes that others are not to see, also leaves
    // the record.
    const auto storeText = [&](const GUID& field, auto read) {
      if (!filter::wants(record, field)) return;
      const CXString text = read();
      text.isEmpty() ? record->deleteValue(field) : record->setString(field, text);
    };
    storeText(slide_show_field_uid::kSlideText, [&] { return reader->GetShapeText(view->slideID); });
    storeText(slide_show_field_uid::kNotesText, [&] { return reader->GetNotesText(UINT32_MAX, view->slideID); });
    storeText(kFonts, [&] { return reader->GetFontNames(); });
    if (filter::wants(record, kRelatedSubAssets)) {
      SetLinkedAssets(asset, reader->GetLinkedFiles(view->slideID), record);
    }
  }
  return S_OK;
}

HRESULT CPP_Filter::GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t, int32_t,
                                   void** object) {
  if (iid != IPixmap::kIID) return E_NOTIMPL;
  if (!IsFormat(format, asset) || !SlideOffice::isInstalled()) return E_FAIL;
  const auto view = viewOf(asset, stores());
  if (!view) return E_FAIL;
  return filter::handOutObject(CPowerPointPixmap::create(view->owner, view->path, view->first, view->count), object);
}
