// The files that a document places or links, as a plug-in hands them to the record (IReferencedAssets). Documents name
// them with the paths of the machine on which they were written. A file that isn't there is left out.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_access.h"
#include "platform/com/com_object.h"

struct IAssetStoreMgr;

/// Never changes once it is made.
class CReferencedAssets final : public ComObject<IAssetAccessCollection> {
 public:
  /// `references` has one path a line; the last one comes first. `document` may be null. Reports nothing.
  static HRESULT CreateInstance(IAssetStoreMgr* stores, IAssetAccess* document, const CXString& references,
                                IAssetAccessCollection** assets);

  HRESULT GetCount(int32_t* count) override;
  HRESULT GetItem(int32_t index, IAssetAccess** asset) override;

 private:
  void AddReferences(IAssetStoreMgr* stores, IAssetAccess* document, std::u16string_view references);

  std::vector<CInterfacePtr<IAssetAccess>> assets_;
};
