#include "apps/folionix/preview/preview_content.h"

#include "interfaces/assets/asset_access.h"

CXString previewAssetName(IAssetAccess* access) {
  CXString name;
  if (!access) return name;
  const auto stored = CInterfacePtr<IAssetAccess>(access).as<IAssetAccess2>();
  if (!stored || FAILED(stored->GetCopyName(&name))) access->GetName(&name);
  return name;
}
