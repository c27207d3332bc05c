// What the filter manager and the stubs need of their asset-store manager beyond its public interfaces.
#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "base/bytes/byte_order.h"
#include "interfaces/assets/asset_host.h"
#include "interfaces/assets/asset_store.h"
#include "platform/com/interface_ptr.h"

using CallLock = std::shared_ptr<std::recursive_mutex>;

struct IManagerLink : IUnknown {
  static constexpr IID kIID = "3E7A90C3-5B28-4D6F-A1C4-87F2D09B6E53"_guid;

  /// Filters call the stores and bridges call the filters, so with a lock each the two managers could deadlock.
  virtual CallLock callLock() = 0;
  /// Those that are on, in their order.
  virtual std::vector<CInterfacePtr<IAssetStore>> activeStores() = 0;
  /// Whether the server lets a client do this. A refusal is reported.
  virtual bool checkUse(IUserInfo* user, IAsset* asset, AssetUse use) = 0;
  /// The same for a file that has been opened, by its path without links.
  virtual bool checkFile(IUserInfo* user, const CXString& path, AssetUse use) = 0;
  /// The same for the file, if any, that a stream to an asset has really opened.
  virtual bool checkOpened(IUserInfo* user, IDataStream* stream, AssetUse use) = 0;
  /// The same for the asset that a client's message to a module names, which the module will read. It may name none.
  virtual bool checkNamedAsset(IUserInfo* user, ByteSpan message) = 0;
};
