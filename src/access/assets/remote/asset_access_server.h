// Serves one open asset to one client, and asks the server for the caller's rights at every request. Messages may come
// on any thread.
#pragma once

#include <mutex>

#include "access/assets/common/manager_link.h"
#include "access/assets/remote/asset_right.h"
#include "access/assets/remote/file_draft.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/network/target.h"
#include "platform/com/com_object.h"

class CAssetAccessServer final : public ComObject<IMessageSink> {
 public:
  /// `origin` is the asset of a record from which the client has come here, and entitles it to see the folders above.
  /// `picture` is that asset as it was opened, for the folder around it and for its XMP files.
  CAssetAccessServer(IAssetStoreMgr* stores, IAssetAccess* access, IAsset* origin, IAssetAccess* picture = nullptr)
      : stores_(stores), access_(access), origin_(origin), picture_(picture) {}

  /// Answers a request with this stub and the asset's description.
  HRESULT serve(IPack** description, IMessageSink** stub);

  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override;
  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }

 private:
  bool checkUse(IUserInfo* user, IAsset* asset, AssetUse use) const;
  /// For a stub that outlives the request. It concerns what is open here: a client's reference can name several files.
  AssetRight rightTo(AssetUse use) const;
  CInterfacePtr<IAsset> nameOf(IAssetAccess* access) const;
  bool isXmpFileOfPicture(const CXString& child) const;
  HRESULT openStream(IUserInfo* user, IPack* request, ITarget* sender, IMessageSink** stub);
  CInterfacePtr<IDataStream> openFor(AssetUse use, bool fork, bool draft);
  HRESULT openOuter(IUserInfo* user, int32_t code, IPack** reply, IMessageSink** stub);
  HRESULT openChild(IUserInfo* user, IPack* request, IPack** reply, IMessageSink** stub);
  HRESULT openPreview(IUserInfo* user, IPack* request, IPack** reply, IMessageSink** stub);

  std::mutex lock_;
  const CInterfacePtr<IAssetStoreMgr> stores_;
  const CInterfacePtr<IAssetAccess> access_;
  const CInterfacePtr<IAsset> origin_;
  const CInterfacePtr<IAssetAccess> picture_;
  /// In the state in which the client began to read it.
  std::optional<assets::ServerFile> readFile_;
};
