// What an asset-store manager needs of the catalog server that it runs in. A manager without a host refuses every
// request from the network. The host is called on any thread.
#pragma once

#include "platform/com/unknown.h"

class CXString;
struct IAsset;
struct IUserInfo;

enum class AssetUse {
  kView,      ///< Its name, its dates and a preview.
  kTransfer,  ///< Its bytes, which takes "$TransferAssets".
  kModify,    ///< Writing them, which takes "$ModifyRecords" as well.
  kModifyOn,  ///< The same once the server has opened the file for it, and therefore holds it.
};

constexpr bool modifies(AssetUse use) { return use == AssetUse::kModify || use == AssetUse::kModifyOn; }

/// Queries that neither manager answers go on to this object, so it also decides the log-on (IUserAuthentication).
struct IAssetHost : IUnknown {
  static constexpr IID kIID = "3E7A90C1-5B28-4D6F-A1C4-87F2D09B6E53"_guid;

  virtual HRESULT IsLoggedOn(IUserInfo* user, bool* loggedOn) = 0;
  /// Only for the asset of a record that the user may see in a served catalog, or what lies in one that he may take.
  /// The references come from the client, so the answer must hold for what they resolve to.
  virtual HRESULT MayUseAsset(IUserInfo* user, IAsset* asset, AssetUse use, bool* allowed) = 0;
  /// Whether users can be given that file at all. Asked once it is open, since links on the way to it may have changed.
  virtual HRESULT MayReachFile(IUserInfo* user, const CXString& path, AssetUse use, bool* allowed) = 0;
  /// Without a catalog it concerns a server permission.
  virtual HRESULT HasPermission(const CXString& userName, const CXString& permission, const CXString& catalog,
                                bool* granted) = 0;
};

struct IHostedAssetStoreMgr : IUnknown {
  static constexpr IID kIID = "3E7A90C2-5B28-4D6F-A1C4-87F2D09B6E53"_guid;

  /// Held until it is replaced, by null too, or the manager is shut down.
  virtual HRESULT SetHost(IAssetHost* host) = 0;
};
