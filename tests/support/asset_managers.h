// The two managers of a handling set with the built plug-ins, paired as a session pairs them. Needs no test framework.
#pragma once

#include "base/com/registry.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_host.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/filter_mgr.h"
#include "tests/support/loopback.h"
#include "tests/support/memory_options.h"

// Each manager needs the other, so both are created first, by the member initializers, and only
// then introduced to each other in the constructor. The settings are shared by the two.
struct AssetManagers {
  explicit AssetManagers(IConnectionManager* connections = nullptr, IUserInfo* user = nullptr) {
    stores.as<IAssetStoreMgr5>()->Initialize3(filters, settings->wrapper(), connections, user);
    filters.as<IFilterMgr2>()->Initialize2(stores, settings->wrapper());
  }
  // Both managers are shut down while both still exist; the members release them only afterwards.
  ~AssetManagers() {
    filters->Shutdown();
    stores->Shutdown();
  }

  CInterfacePtr<IAssetAccess> file(const std::string& path) const {
    CInterfacePtr<IAssetAccess> access;
    stores->CreateFileAssetAccess(path, access.out());
    return access;
  }

  /// The file's reference, as a record keeps it.
  std::vector<uint8_t> referenceTo(const std::string& path) const {
    // The path goes through an asset object, which is set from the file and then written to
    // memory. What returns is the bytes of the reference, not the content of the file.
    const auto stream = newMemoryStream();
    CInterfacePtr<IAsset> asset;
    stores->NewAsset(asset.out());
    asset->SetFromAssetAccess(file(path));
    asset->SaveToStream(stream);
    return streams::readAll(stream).value();
  }

  const std::shared_ptr<MemoryOptions> settings = std::make_shared<MemoryOptions>();
  const CInterfacePtr<IAssetStoreMgr> stores = createInstance<IAssetStoreMgr>(CLSID_AssetStoreMgr);
  const CInterfacePtr<IFilterMgr> filters = createInstance<IFilterMgr>(CLSID_FilterMgr);
};

/// A server's rights: everybody is admitted, files named "served..." may be read, and "served-writable" also changed.
class ServedByName final : public ComObject<IAssetHost, IUserAuthentication> {
 public:
  HRESULT logIn(const CXString&, const CXString&, bool*) override { return S_OK; }
  HRESULT IsLoggedOn(IUserInfo*, bool* loggedOn) override { return answer(loggedOn, true); }
  // This right depends on the user alone: "ann" has whatever is asked for, others nothing.
  HRESULT HasPermission(const CXString& user, const CXString&, const CXString&, bool* granted) override {
    return answer(granted, user == u"ann");
  }
  HRESULT MayReachFile(IUserInfo*, const CXString&, AssetUse, bool* allowed) override { return answer(allowed, true); }
  HRESULT MayUseAsset(IUserInfo*, IAsset* asset, AssetUse use, bool* allowed) override {
    CInterfacePtr<IAssetAccess> access;
    CXString name;
    // If the asset gives no access, the name stays empty. It then begins with neither word, and
    // the use is refused.
    if (SUCCEEDED(asset->GetAssetAccess(0, access.out()))) access->GetName(&name);
    // "served.jpg" may be read but not changed. "served-writable.jpg" allows both, because it
    // begins with "served" too.
    return answer(allowed, name.startsWith(modifies(use) ? u"served-writable" : u"served"));
  }

 private:
  // A refusal is an answer and not an error, so the call succeeds and only the flag tells.
  static HRESULT answer(bool* result, bool value) {
    *result = value;
    return S_OK;
  }
};

/// Serves assets on the configured port.
struct AssetServer {
  AssetServer() {
    // The host is set before the managers are registered, so the first request from outside
    // already meets its rights.
    managers.stores.as<IHostedAssetStoreMgr>()->SetHost(makeObject<ServedByName>());
    network->registerServerObject(CLSID_AssetStoreMgr, managers.stores.as<IMessageSink>());
  }
  // The network ends first, while the managers that answer its requests are still there. As it is
  // declared after them, it is also released before them.
  ~AssetServer() { network->shutdown(0); }

  AssetManagers managers;
  const CInterfacePtr<IConnectionManager> network = startConnectionManager(true);
};
