// What the asset-store manager has every module of a role do in turn.
#include "access/assets/asset/single_type_asset.h"
#include "access/assets/stores/asset_store_mgr.h"
#include "base/values/source_switch.h"
#include "interfaces/assets/metadata_bridge.h"
#include "interfaces/transfer/data_object.h"

using namespace assets;

namespace {

// E_NOTIMPL only says that a module has nothing to do with this call, so the walks go on past it
// as if it had succeeded.
bool isRealFailure(HRESULT result) { return FAILED(result) && result != E_NOTIMPL; }

}  // namespace

/// Stops at the first failure.
template <class Call>
HRESULT CAssetStoreMgr::callStores(IAssetInformation* record, Call call) {
  SourceSwitch source(record);
  // Checked before the walk, so a record that cannot switch sources is turned away before any
  // module has touched it.
  if (!source) return E_NOINTERFACE;
  for (const Player<IAssetStore>& store : players<IAssetStore>(ModuleRole::kStore)) {
    // A bridge has no fields of its own, but writes those of the catalog.
    const auto fields =
        store.module.as<IAssetMetadata>() ? queryInterface<IFieldSupport>(record) : store.module.as<IFieldSupport>();
    // A store that describes no fields has nothing to exchange with the record and is not called.
    if (!fields) continue;
    // Has to come before the call, so that the source is already this store's while it works on
    // the record.
    source.set(store.id, fields);
    const HRESULT result = callGuarded([&] { return call(store.module.get()); });
    if (isRealFailure(result)) return result;
  }
  return S_OK;
}

/// Calls every bridge, and answers the first failure.
template <class Call>
HRESULT CAssetStoreMgr::callBridges(IAssetInformation* record, Call call) {
  // Unlike callStores, the walk does not stop at a failure: the bridges do not depend on one
  // another, and one that fails should not keep the rest from their turn.
  SourceSwitch source(record);
  if (!source) return E_NOINTERFACE;
  HRESULT firstFailure = S_OK;
  for (const Player<IAssetMetadata>& bridge : players<IAssetMetadata>(ModuleRole::kBridge)) {
    // Each bridge gets its own id but the record's fields, the same choice callStores makes for a
    // store that is also a bridge.
    source.set(bridge.id, queryInterface<IFieldSupport>(record));
    const HRESULT result = callGuarded([&] { return call(bridge.module.get()); });
    // Later failures do not replace the first. If three bridges answer E_FAIL, S_OK and
    // E_ACCESSDENIED, all three are called and the result is E_FAIL.
    if (isRealFailure(result) && firstFailure == S_OK) firstFailure = result;
  }
  return firstFailure;
}

HRESULT CAssetStoreMgr::GetAssetInformation(IAssetAccess* asset, IAssetInformation* record) {
  // Several stores look into every file, which is opened once for all of them.
  const auto shared = makeObject<CSingleTypeAsset>(asset);
  // Every store gets the same wrapper; passing the bare asset here would undo the sharing.
  return callStores(record, [&](IAssetStore* store) { return store->GetAssetInformation(shared, record); });
}

HRESULT CAssetStoreMgr::PutAssetInformation(IAssetInformation* record, IAssetAccess* asset) {
  // The stores get the asset itself and not a shared wrapper. Since callStores stops at the first
  // failure, stores earlier in the order may already have written when an error comes back.
  return callStores(record, [&](IAssetStore* store) { return store->WriteAssetInformation(record, asset); });
}

HRESULT CAssetStoreMgr::ReadMetadata(IAssetAccess* asset, std::span<const uint8_t> catalog, int32_t recordID,
                                     IAssetInformation* record) {
  // callBridges takes the fields of every bridge from this interface, so a record without it is
  // refused before any bridge is called.
  if (!queryInterface<IFieldSupport>(record)) return E_NOINTERFACE;
  return callBridges(record,
                     [&](IAssetMetadata* bridge) { return bridge->ReadMetadata(asset, catalog, recordID, record); });
}

HRESULT CAssetStoreMgr::WriteMetadata(std::span<const uint8_t> catalog, int32_t recordID, IAssetInformation* record,
                                      IAssetAccess* asset) {
  return callBridges(record,
                     [&](IAssetMetadata* bridge) { return bridge->WriteMetadata(catalog, recordID, record, asset); });
}

// The converters form a chain in which each works on what the one before it produced. If the first
// turns A into B, the second is asked about B and never sees A. The order of the modules therefore
// affects the result.
HRESULT CAssetStoreMgr::ConvertAsset(IAssetAccess* asset, uint32_t flags, IAssetAccess** converted) {
  CInterfacePtr<IAssetAccess> current = asset;
  for (const Player<IAssetConvert>& converter : players<IAssetConvert>(ModuleRole::kProcessor)) {
    CXString conversion;
    CInterfacePtr<IAssetAccess> next;
    const HRESULT result = callGuarded([&] {
      const HRESULT named = converter.module->GetConversionName(current, &conversion);
      // An empty name means that the converter has nothing to offer for this asset. The call then
      // succeeds with next still null, and the chain goes on with the asset unchanged.
      if (FAILED(named) || conversion.isEmpty()) return named;
      return converter.module->Convert(current, flags, conversion, next.out());
    });
    // A real failure ends the chain, and what earlier converters produced is not handed out.
    if (isRealFailure(result)) return result;
    if (SUCCEEDED(result) && next) current = next;
  }
  // When nothing was converted this is the asset passed in, so a caller must compare the two to
  // learn whether anything happened.
  return current.handOut(converted);
}

HRESULT CAssetStoreMgr::CanAcceptDrop(IDataObject* data, bool* accepted) {
  HRESULT result = S_OK;
  for (const auto& [id, store] : players<IAssetStore>(ModuleRole::kStore)) {
    *accepted = false;
    // The answer is reset before each store, so one left behind by a store that failed cannot pass
    // for the next store's.
    result = store->CanAcceptDrop(data, accepted);
    if (SUCCEEDED(result) && *accepted) return result;
  }
  *accepted = false;
  // A store that knows nothing of drops answers E_NOTIMPL, which becomes a plain no.
  return isRealFailure(result) ? result : S_OK;
}

HRESULT CAssetStoreMgr::GetDroppedAssets(IDataObject* data, IAssetAccessCollection** assets) {
  *assets = nullptr;
  // Stays E_FAIL if no store accepts the data.
  HRESULT result = E_FAIL;
  for (const auto& [id, store] : players<IAssetStore>(ModuleRole::kStore)) {
    bool accepted = false;
    // Each store is asked again here, so the call does not rely on an earlier CanAcceptDrop.
    if (FAILED(store->CanAcceptDrop(data, &accepted)) || !accepted) continue;
    result = store->GetDroppedAssets(data, assets);
    // If a store accepts the data but then fails to deliver, the next one is tried, and the last
    // failure is returned only when none delivers.
    if (SUCCEEDED(result)) break;
  }
  return result;
}
