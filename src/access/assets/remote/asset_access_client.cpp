#include "access/assets/remote/asset_access_client.h"

#include "access/assets/asset/mac_codes.h"
#include "access/assets/remote/data_stream_client.h"
#include "access/assets/remote/pixmap_client.h"
#include "platform/com/answer.h"

using namespace assets;

HRESULT CAssetAccessClient::open(const Reply& reply, HRESULT whenMissing, IAssetAccess** asset) {
  *asset = nullptr;
  if (!reply) return E_FAIL;
  return reply.target ? makeObject<CAssetAccessClient>(reply.target, reply.pack).handOut(asset) : whenMissing;
}

void* CAssetAccessClient::findInterface(const IID& iid) {
  if (iid == IServedFile::kIID && !packs::has(description_, key::kPlaceMark)) return nullptr;
  if (iid == IAssetAccessInAsset::kIID && packs::find<bool>(description_, key::kInsideAsset) != true) return nullptr;
  return ComObject::findInterface(iid);
}

CXString CAssetAccessClient::text(FourCC key) const { return packs::find<CXString>(description_, key).value_or(u""); }

HRESULT CAssetAccessClient::GetName(CXString* name) { return answer(name, text(key::kAssetName)); }

HRESULT CAssetAccessClient::GetExtension(CXString* extension) { return answer(extension, text(key::kExtension)); }

HRESULT CAssetAccessClient::GetMacTypeCreator(CXString* type, CXString* creator) {
  *type = text(key::kMacType);
  *creator = text(key::kMacCreator);
  completeMacCodes(this, *type, *creator);
  return S_OK;
}

HRESULT CAssetAccessClient::GetDates(uint32_t* created, uint32_t* modified) {
  return toResult(packs::read(description_, key::kCreated, created, key::kModified, modified));
}

bool CAssetAccessClient::IsContainer() { return packs::find<bool>(description_, key::kHasData) != true; }

HRESULT CAssetAccessClient::IsSameAsset(IAssetAccess* other, bool* same) {
  const auto file = queryInterface<IServedFile>(other);
  ServedFileState theirs;
  return answer(same, file && SUCCEEDED(file->GetState(&theirs)) &&
                          packs::find<int64_t>(description_, key::kPlaceMark) == theirs.placeMark);
}

HRESULT CAssetAccessClient::GetState(ServedFileState* state) {
  return toResult(packs::read(description_, key::kSize, &state->size, key::kModifiedSeconds, &state->modified.seconds,
                              key::kModifiedFraction, &state->modified.nanoseconds, key::kPlaceMark,
                              &state->placeMark));
}

HRESULT CAssetAccessClient::ReplaceContents(std::span<const uint8_t> bytes) {
  CInterfacePtr<IPack> present;
  ServedFileState state;
  const auto request = packs::record(key::kFork, false, key::kWritable, true, key::kDraft, true);
  if (!CDataStreamClient::replace(target_, request, bytes, present.out()) ||
      !packs::read(present, key::kSize, &state.size, key::kModifiedSeconds, &state.modified.seconds,
                   key::kModifiedFraction, &state.modified.nanoseconds)) {
    return E_FAIL;
  }
  return toResult(packs::put(description_, key::kSize, state.size, key::kModifiedSeconds, state.modified.seconds,
                             key::kModifiedFraction, state.modified.nanoseconds, key::kModified,
                             static_cast<uint32_t>(state.modified.seconds)));
}

HRESULT CAssetAccessClient::openStream(bool fork, StreamMode mode, IDataStream** stream) {
  const bool writable = mode != StreamMode::kRead;
  return CDataStreamClient::open(target_, packs::record(key::kFork, fork, key::kWritable, writable), writable, stream);
}

HRESULT CAssetAccessClient::GetContainer(IAssetAccess** container) {
  return open(ask(target_, message::kGetContainer, newRecordPack()), S_FALSE, container);
}

HRESULT CAssetAccessClient::CreateChild(const GUID& type, const CXString& name, int32_t, IAssetAccess** child) {
  const auto request = packs::record(key::kChildType, type, key::kChildName, name);
  return open(ask(target_, message::kGetChild, request), E_NOTIMPL, child);
}

HRESULT CAssetAccessClient::GetContainerAsset(IAssetAccess** container) {
  return open(ask(target_, message::kGetHostAsset, newRecordPack()), E_FAIL, container);
}

HRESULT CAssetAccessClient::GetRemotePreview(const IID& iid, void** object) {
  if (iid != IPixmap::kIID) return E_FAIL;
  return CPixmapClient::open(ask(target_, message::kGetRemotePreview, packs::record(key::kPreviewInterface, iid)),
                             object);
}
