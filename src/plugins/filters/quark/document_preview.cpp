#include "plugins/filters/quark/document_preview.h"

#include "base/values/value_objects.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/assets/multi_page_asset.h"
#include "plugins/sdk/store/asset_file.h"

CInterfacePtr<IPixmap> previewWrittenBy(IQXPAssetAccess* access, IAssetStoreMgr* stores, IFilterMgr* filters) {
  int32_t first = 0;
  int32_t second = 0;
  CInterfacePtr<IQXPDocument> document;
  const auto temporary = newFileRef();
  AssetFile file;
  if (!stores || !filters || FAILED(access->GetSelectors(&first, &second)) ||
      FAILED(access->GetDocument(document.out())) || !document || FAILED(temporary->makeTemporary(nullptr)) ||
      FAILED(temporary->getPath(&file.path)) || FAILED(stores->CreateFileAssetAccess(file.path, file.access.out()))) {
    return nullptr;
  }
  file.isTemporary = true;
  CInterfacePtr<IPixmap> preview;
  const bool isRead = SUCCEEDED(document->WritePreview(first, second, file.path)) &&
                      SUCCEEDED(filters->GetAssetObject(file.access, IPixmap::kIID, 0, 0, preview.outVoid(), nullptr));
  return isRead ? preview : nullptr;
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
