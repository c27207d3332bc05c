#include "plugins/stores/slides/slide_store.h"

#include <algorithm>

#include "base/file/path.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/zip_assets.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/fields/common_fields.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "plugins/sdk/store/asset_list.h"
#include "plugins/sdk/store/field_flags.h"
#include "plugins/sdk/store/read_only_asset.h"
#include "plugins/stores/slides/powerpoint.h"
#include "plugins/stores/slides/slide_asset.h"
#include "plugins/stores/slides/slide_reference.h"

using namespace record_field_uid;
using namespace store_field;

namespace {

constexpr int32_t kNameString = 104;
constexpr int32_t kDescriptionString = 106;

constexpr auto kNone = ValueInterpretation::kNone;

constexpr tFieldInfoRec kFields[] = {
    {kAssetName, BaseType::kString, 10021, {}, kLocating, kNone},
    {kAssetID, BaseType::kInteger, 10008, {}, kIdentifying, kNone},
    {kAssetCreated, BaseType::kDate, 10006, {}, kPlain, kNone},
    {kAssetModified, BaseType::kDate, 10007, {}, kPlain, kNone},
    {kAssetModificationID, BaseType::kString, 10009, {}, kIdentifying, kNone},
    {kCategories, BaseType::kString, 10011, {}, kFiling, kNone},
};

/// Where the numbers of a presentation's slides begin.
int32_t identifierOf(IAssetAccess* presentation) {
  CXString path;
  const auto file = queryInterface<IWinFileAssetAccess>(presentation);
  if (file && SUCCEEDED(file->GetPath(&path))) return fileIdentifier(nativePath(path));
  const auto member = queryInterface<IZipAssetAccess>(presentation);
  if (!member || FAILED(member->GetMemberPath(&path))) path = copyNameOf(presentation);
  return AssetStoreHashName(path);
}

/// Without the size, for which the slide would have to be written as a presentation of its own.
void describeSlide(IAssetAccess* asset, CSlide slide, IAssetAccess* presentation, IAssetInformation* record) {
  CXString name;
  uint32_t created = 0;
  uint32_t modified = 0;
  if (SUCCEEDED(asset->GetName(&name))) record->setString(kAssetName, name);
  if (SUCCEEDED(asset->GetDates(&created, &modified))) {
    record->setLong(kAssetID, static_cast<int32_t>(static_cast<uint32_t>(identifierOf(presentation)) + slide.id));
    record->setDate(kAssetCreated, created);
    record->setDate(kAssetModified, modified);
    record->setString(kAssetModificationID, modificationIDOf(presentation, modified));
  }
}

void AssignDeckCategory(IAssetAccess* presentation, IAssetInformation* record) {
  assignCategory(record, std::array{plug_in::string(plug_in::kAssetKindString), copyNameOf(presentation)});
}

}  // namespace

CSlideDeckStore::CSlideDeckStore() : ComDerived(kFields, FieldTable(), PlugInTexts{kNameString, kDescriptionString}) {}

HRESULT CSlideDeckStore::GetAssetInformation(IAssetAccess* asset, IAssetInformation* record) {
  const ErrorSilencer quiet;
  CSlide slide;
  CInterfacePtr<IAssetAccess> presentation;
  if (const auto face = slideBehind(asset)) {
    if (FAILED(face->GetSlide(&slide)) || FAILED(face->GetPresentation(presentation.out()))) return S_OK;
    describeSlide(asset, slide, presentation, record);
    AssignDeckCategory(presentation, record);
  } else if (filter::wants(record, kCategories) && IsPresentationAsset(asset)) {
    AssignDeckCategory(asset, record);
  }
  return S_OK;
}

/// Takes the slides from the file. Without LibreOffice they would be records that show nothing.
HRESULT CSlideDeckStore::GetAssetParserOfAsset(IAssetAccess* container, IAssetParser** parser) {
  if (!IsPresentationAsset(container) || !SlideOffice::isInstalled()) return E_NOTIMPL;
  const auto slides = CPowerPoint::ReadSlides(container);
  if (!slides) return fail(SlideError::kNotListed, copyNameOf(container));
  const auto make = [slides = *slides, deck = std::make_shared<Deck>(stores(), container)](int32_t index) {
    return CInterfacePtr<IAssetAccess>(makeObject<CPowerPointAssetAccess>(deck, slides[index]));
  };
  return makeObject<CAssetListParser>(AssetList{static_cast<int32_t>(slides->size()), make}).handOut(parser);
}

HRESULT CSlideDeckStore::CanChooseAssetInAsset(uint32_t, IAssetAccess* container) {
  return SlideOffice::isInstalled() && IsPresentationAsset(container) ? S_OK : S_FALSE;
}

/// Slides are not chosen one by one. Whoever wants a file gets the presentation; all others get the place for slides.
HRESULT CSlideDeckStore::ChooseAssetInAsset(uint32_t flags, const CXString&, IAssetAccess* container, int32_t* option,
                                            IAssetAccess** asset) {
  *option = 0;
  if (flags & access_flag::kFile) {
    if (!CPowerPoint::ReadSlides(container)) return fail(SlideError::kNotListed, copyNameOf(container));
    *option = 1;
    return S_OK;
  }
  if (flags & access_flag::kFolder) return E_NOTIMPL;
  return makeObject<CPresentationAccess>(std::make_shared<Deck>(stores(), container)).handOut(asset);
}

HRESULT CSlideDeckStore::HasFileContainers(bool* has) {
  *has = SlideOffice::isInstalled();
  return S_OK;
}

bool CSlideDeckStore::ListsContents() { return SlideOffice::isInstalled(); }

CInterfacePtr<IAssetRef> CSlideDeckStore::newReference(IAssetAccess* asset) {
  if (!asset) return makeObject<CPowerPointAssetRef>(stores());
  const auto face = slideBehind(asset);
  CSlide slide;
  CInterfacePtr<IAssetAccess> presentation;
  return face && SUCCEEDED(face->GetSlide(&slide)) && SUCCEEDED(face->GetPresentation(presentation.out()))
             ? makeObject<CPowerPointAssetRef>(stores(), slide, presentation)
             : nullptr;
}
