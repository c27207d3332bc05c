/*
 * Gets a preview picture in one of two ways: the document writes it into a temporary file that is
 * then decoded, or the file behind the asset is asked for its stored one. Both answer null when a
 * step fails.
 */
#include "plugins/filters/quark/document_preview.h"

#include "base/values/value_objects.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/multi_page_asset.h"
#include "platform/media/still_image.h"
#include "plugins/sdk/media/stream_source.h"
#include "plugins/sdk/pixmaps/gworld_pixmap.h"
#include "plugins/sdk/store/asset_file.h"

CInterfacePtr<IPixmap> previewWrittenBy(IQXPAssetAccess* access, IAssetStoreMgr* stores) {
  int32_t first = 0;
  int32_t second = 0;
  CInterfacePtr<IQXPDocument> document;
  const auto temporary = newFileRef();
  AssetFile file;
  // A null stores ends this before access is touched; access itself must not be null. The checks
  // run from left to right, so each call can rely on the results of those before it, such as the
  // path.
  if (!stores || FAILED(access->GetSelectors(&first, &second)) || FAILED(access->GetDocument(document.out())) ||
      !document || FAILED(temporary->makeTemporary(nullptr)) || FAILED(temporary->getPath(&file.path)) ||
      FAILED(stores->CreateFileAssetAccess(file.path, file.access.out()))) {
    return nullptr;
  }
  file.isTemporary = true;
  if (FAILED(document->WritePreview(first, second, file.path))) return nullptr;
  // Its name tells no format, so that no filter would take it.
  const auto source = StreamSource::open(file.access);
  // Without a source the image counts as damaged, and its status passes on to picture, so the last
  // line needs just one check.
  auto image = source ? media::StillImage::open(*source) : media::Status::kDamaged;
  auto picture = image ? image->draw() : media::Result<media::Picture>(image.status());
  return picture ? makeObject<CGWorldPixmap>(std::move(*picture)).as<IPixmap>() : nullptr;
}

CInterfacePtr<IPixmap> previewOfFileBehind(IQXPAssetAccess* access) {
  constexpr int32_t kStoredPreview = 1;
  const auto wrapper = queryInterface<IMultiTypeAsset>(access);
  CInterfacePtr<IAssetAccess> file;
  CXString path;
  if (!wrapper || FAILED(wrapper->GetFileAccess(file.out(), &path))) return nullptr;
  const auto pages = file.as<IMultiPageAssetAccess>();
  CInterfacePtr<IPixmap> preview;
  return pages && SUCCEEDED(pages->GetPreview(kStoredPreview, 0, preview.out())) ? preview : nullptr;
}
