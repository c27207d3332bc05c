#include "plugins/sdk/sharing/volume_store.h"

#include "base/error/error.h"
#include "base/file/path.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/file_asset_access.h"
#include "plugins/sdk/mac/volume_table.h"
#include "plugins/sdk/store/asset_helpers.h"

HRESULT CVolumeReference::SaveToPack(IDataStream* stream) {
  return SUCCEEDED(CPackReference::SaveToPack(stream)) ? S_OK : reportUnreadable();
}

HRESULT CVolumeReference::LoadFromPack(IDataStream* stream) {
  return SUCCEEDED(CPackReference::LoadFromPack(stream)) ? S_OK : reportUnreadable();
}

HRESULT CVolumeReference::SetPath(const CXString& path) {
  const std::string native = nativePath(path);
  const auto networkName = native.starts_with("//") ? path : VolumeTable::current()->LocalPathToUNCPath(native);
  Pack described = describe(native, networkName.value_or(""));
  const bool isShared = static_cast<bool>(described);
  setState(isShared ? std::move(described) : Pack::record());
  return isShared ? S_OK : E_NOTIMPL;
}

Pack CVolumeReference::askServers(PackView request) {
  const ErrorSilencer quiet;
  const auto sent = newMemoryStream();
  CLSID store;
  GetStoreClassID(&store);
  if (!mayAskServers_ || !context_.servers || !sent || !WritePackToStream(sent, request)) return {};
  CXString server;
  while (SUCCEEDED(context_.servers->FindServerWithModule(store, CXString(server), &server)) && !server.isEmpty()) {
    CInterfacePtr<IDataStream> reply;
    if (FAILED(context_.servers->SendStoreRequest(server, store, sent, reply.out()))) continue;
    if (Pack answer = ReadPackFromStream(reply); answer.view().isRecord()) return answer;
  }
  return {};
}

HRESULT CVolumeStore::Initialize(IUnknown* host, IOptions* options) {
  const HRESULT result = CStoreModule::Initialize(host, options);
  return SUCCEEDED(result) ? toResult(context().servers != nullptr) : result;
}

HRESULT CVolumeStore::CreateAssetRefEx(IAssetAccess* asset, bool mayAskServers, IAssetRef** result) {
  const auto reference = newReference(mayAskServers);
  if (asset) {
    const auto file = queryInterface<IWinFileAssetAccess>(asset);
    CXString path;
    if (!file) return E_NOINTERFACE;
    if (const HRESULT read = file->GetPath(&path); FAILED(read)) return read;
    if (const HRESULT described = reference->SetPath(path); FAILED(described)) return described;
  }
  return reference.handOut(result);
}

HRESULT CVolumeStore::NewAssetRef(IDataStream* saved, IAssetRef** result) {
  const auto reference = newReference(true);
  const HRESULT loaded = reference->LoadFromPack(saved);
  return SUCCEEDED(loaded) ? reference.handOut(result) : loaded;
}

HRESULT CVolumeStore::HandleRemoteRequest(const CLSID&, const CXString&, IDataStream* request, IDataStream* reply) {
  const Pack asked = ReadPackFromStream(request);
  if (!asked || FAILED(reply->setSize(0))) return E_FAIL;
  const Pack answered = answer(asked);
  return toResult(answered && WritePackToStream(reply, answered));
}
