// Tells whether an asset is one of the two files of a picture, and finds the other one. It serves one call.
#pragma once

#include "platform/com/interface_ptr.h"
#include "plugins/processors/opi/opi_parameters.h"
#include "plugins/processors/opi/opi_reference.h"

struct IAssetStoreMgr;

class COPIAsset {
 public:
  enum class Role { kNone, kFinePicture, kLayoutPicture };

  COPIAsset(IAssetStoreMgr* stores, IAssetAccess* asset, const OpiPairing& pairing);

  /// Quicker than finding out, for the many files that have none.
  static bool MayHaveRole(IAssetAccess* asset);

  /// A layout picture has its role also when the picture that it names is out of reach.
  Role role() const { return role_; }
  explicit operator bool() const { return role_ != Role::kNone; }
  /// Only for an asset with a role. For a fine picture, the name is empty.
  const OpiReference& reference() const { return reference_; }

  // Null when there is none.
  CInterfacePtr<IAssetAccess> GetHiRes();
  CInterfacePtr<IAssetAccess> GetLowRes();

 private:
  CInterfacePtr<IAssetAccess> ResolveReference(IAssetAccess* folder) const;

  IAssetStoreMgr* const stores_;
  const CInterfacePtr<IAssetAccess> asset_;
  const OpiPairing& pairing_;
  Role role_ = Role::kNone;
  OpiReference reference_{OpiKind::kHelios, kHeliosName, {}};
  CInterfacePtr<IAssetAccess> counterpart_;
};
