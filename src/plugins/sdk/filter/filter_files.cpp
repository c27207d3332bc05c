// From an asset to a file on this machine, and to the icon of its type.
#include "base/file/path.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "platform/gui/file_types.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/filter/filter_module.h"
#include "plugins/sdk/pixmaps/picture_pixmap.h"

namespace {

constexpr int32_t kIconSize = 32;

// The asset's own extension goes before the hint, which counts only when there is no asset or it
// cannot tell.
CXString typeExtension(IAssetAccess* asset, const FileTypeHint& hint) {
  const CXString own = asset ? filter::extensionOf(asset) : CXString();
  return own.isEmpty() ? hint.extension : own;
}

}  // namespace

HRESULT CFilterModule::GetAssetFilePath(IAssetAccess* asset, bool mayCopy, AssetFile* file) {
  if (mayCopy) return toResult(file->open(stores(), asset));
  // An asset that is no wrapper fails here, even if it is a file itself. GetTypeFilePath relies on
  // that failure to go on to its temporary file.
  const auto wrapper = queryInterface<IMultiTypeAsset>(asset);
  CInterfacePtr<IAssetAccess> source;
  // The order matters: `source` is filled by the middle call and used by the last.
  return toResult(wrapper && SUCCEEDED(wrapper->GetSourceAccess(source.out())) && file->takeOwn(source));
}

HRESULT CFilterModule::GetTypeFilePath(IAssetAccess* asset, const FileTypeHint& hint, AssetFile* file) {
  if (asset && SUCCEEDED(GetAssetFilePath(asset, false, file))) return S_OK;

  const StreamAssetDescription description{.name = u"PctFilter",
                                           .macType = hint.macType,
                                           .macCreator = hint.macCreator,
                                           .extension = typeExtension(asset, hint)};
  // The type must be known by an extension or by both Macintosh codes. A hint with a macType but
  // no macCreator fails unless an extension is found; with an extension, both codes may be empty.
  if (description.extension.isEmpty() && (hint.macType.isEmpty() || hint.macCreator.isEmpty())) return E_FAIL;
  const auto stores = host<IAssetStoreMgr>();
  CInterfacePtr<IAssetAccess> probe;
  // The description carries neither data nor fork, only a name and the type, so the file made from
  // it has the right type and no content.
  if (!stores || FAILED(stores->CreateStreamAssetAccess(description, probe.out()))) return E_FAIL;
  // Copying must be allowed here: the probe is made from a description, and without a copy only a
  // wrapped file would do.
  return GetAssetFilePath(probe, true, file);
}

HRESULT CFilterModule::GetTypeIconPixmap(IAssetAccess* asset, const FileTypeHint& hint, IPixmap** icon) {
  CInterfacePtr<IPixmap> stored;
  if (asset && SUCCEEDED(CallCompoundDocumentFilter(asset, stored.out())))
    return stored ? stored.handOut(icon) : E_FAIL;

  // The desktop chooses icons by extension, so no file of the type is needed.
  const gui::Image image = gui::fileTypeIcon(typeExtension(asset, hint), kIconSize);
  if (image.isNull()) return E_FAIL;
  const auto pixmap = makeObject<CPicturePixmap>();
  // The size is the same one that the image was asked for, so the two must change together.
  return SUCCEEDED(pixmap->SetPicture(newBitmapPicture(image), kIconSize)) ? pixmap.handOut(icon) : E_FAIL;
}
