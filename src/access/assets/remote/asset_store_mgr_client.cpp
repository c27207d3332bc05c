#include "access/assets/remote/asset_store_mgr_client.h"

#include "access/assets/common/modules.h"
#include "access/assets/remote/asset_access_client.h"
#include "access/assets/remote/data_stream_client.h"
#include "access/assets/remote/pixmap_client.h"
#include "interfaces/com/component_registry.h"
#include "platform/com/answer.h"

using namespace assets;

HRESULT CAssetStoreMgrClient::attachTarget(ITarget* target) { return target ? answer(&target_, target) : E_FAIL; }

HRESULT CAssetStoreMgrClient::Initialize(IFilterMgr* filters, IOptions* options, IConnectionManager*) {
  filters_.set(filters);
  options_ = options;
  return S_OK;
}

HRESULT CAssetStoreMgrClient::Shutdown() {
  closed_ = true;
  target_.release();
  // The filter manager's proxy holds this one as its host.
  filters_.set(nullptr);
  return S_OK;
}

HRESULT CAssetStoreMgrClient::closeUnless(bool succeeded) {
  closed_ |= !succeeded;
  return toResult(succeeded);
}

template <class T>
HRESULT CAssetStoreMgrClient::fetch(int32_t code, IPack* request, FourCC key, T* value) {
  const Reply reply = ask(target_, code, request);
  return closeUnless(reply && packs::read(reply.pack, key, value));
}

HRESULT CAssetStoreMgrClient::GetModuleCount(int32_t* count) {
  return fetch(message::kCountModules, newRecordPack(), key::kModuleCount, count);
}

HRESULT CAssetStoreMgrClient::GetModuleClassID(int32_t index, CLSID* id) {
  return fetch(message::kGetModuleID, packs::record(key::kModuleIndex, index), key::kModule, id);
}

HRESULT CAssetStoreMgrClient::GetModule(const CLSID& id, IPlugInModule** module) {
  return createLocalModule(CATID_AssetStore, id, unknown(), options_, module);
}

HRESULT CAssetStoreMgrClient::IsModuleActive(const CLSID& id, bool* active) {
  return fetch(message::kGetActive, packs::record(key::kModule, id), key::kModuleActive, active);
}

HRESULT CAssetStoreMgrClient::SetStoreActive(const CLSID& id, bool active) {
  const auto request = packs::record(key::kModule, id, key::kModuleActive, active);
  return closeUnless(ask(target_, message::kSetActive, request).succeeded);
}

HRESULT CAssetStoreMgrClient::CanAcceptDrop(IDataObject*, bool* accepted) { return answer(accepted, false); }

HRESULT CAssetStoreMgrClient::IsDisconnected(bool* disconnected) {
  bool connected = false;
  if (!closed_) closeUnless(target_ && SUCCEEDED(target_->isConnected(&connected)) && connected);
  return answer(disconnected, closed_);
}

HRESULT CAssetStoreMgrClient::TestModule(const CLSID& module, bool* present) {
  return fetch(message::kTestModule, packs::record(key::kModule, module), key::kAccepted, present);
}

HRESULT CAssetStoreMgrClient::SendModuleMessage(const CLSID& module, IPack* message, IPack** reply) {
  const Reply answered = ask(target_, message::kSend, packs::record(key::kModule, module, key::kMessage, message));
  return closeUnless(answered && SUCCEEDED(answered.pack.handOut(reply)));
}

HRESULT CAssetStoreMgrClient::OpenStream(const CXString&, const CLSID& module, IPack* message, bool writable,
                                         IDataStream** stream) {
  const auto request = packs::record(key::kModule, module, key::kMessage, message, key::kWritable, writable);
  return CDataStreamClient::open(target_, request, writable, stream);
}

HRESULT CAssetStoreMgrClient::OpenAssetAccess(IPack* reference, IAssetAccess** asset) {
  const Reply reply = ask(target_, message::kGetAsset, packs::record(key::kMessage, reference));
  return CAssetAccessClient::open(reply, E_FAIL, asset);
}

HRESULT CAssetStoreMgrClient::GetPreview(IPack* reference, const IID& iid, void** object) {
  if (iid != IPixmap::kIID) return E_FAIL;
  const auto inner = packs::record(key::kPreviewInterface, iid, key::kReference, reference);
  if (!inner) return E_FAIL;
  const auto request = packs::record(key::kInnerCode, message::kGetPreview, key::kInnerPack, inner.get());
  return CPixmapClient::open(ask(target_, message::kToFilterManager, request), object);
}
