#include "plugins/stores/file/file_reference.h"

#include "base/file/path.h"
#include "base/references/media_ref.h"
#include "base/system/system_paths.h"
#include "platform/system/file_system.h"
#include "plugins/sdk/module/plug_in.h"
#include "plugins/stores/file/dialogs.h"
#include "plugins/stores/file/file_access.h"
#include "plugins/stores/file/resolver.h"

using namespace reference_key;

HRESULT CWinFileAssetRef::GetStoreClassID(CLSID* store) {
  *store = CLSID_WindowsFileStore;
  return S_OK;
}

HRESULT CWinFileAssetRef::SetPath(const CXString& path) {
  pack_ = BuildReferencePack(nativePath(path), *VolumeTable::current());
  return toResult(static_cast<bool>(pack_));
}

HRESULT CWinFileAssetRef::GetPath(CXString* path) { return getText(kNetworkName, kLocalPath, path); }

HRESULT CWinFileAssetRef::GetDisplayName(CXString* kind, CXString* location) {
  *kind = plug_in::string(kStringReferenceKind);
  return getText(kLocalPath, kNetworkName, location);
}

HRESULT CWinFileAssetRef::getText(FourCC preferred, FourCC otherwise, CXString* text) const {
  const auto found = pack_.view().getString(pack_.view().has(preferred) ? preferred : otherwise);
  if (!found) return fail(FileStoreError::kEmptyReference);
  *text = *found;
  return S_OK;
}

HRESULT CWinFileAssetRef::SaveToPack(IDataStream* stream) {
  if (!pack_) return fail(FileStoreError::kEmptyReference);
  return WritePackToStream(stream, pack_) ? S_OK : HRESULT{fail(FileStoreError::kUnreadable)};
}

HRESULT CWinFileAssetRef::LoadFromPack(IDataStream* stream) {
  Pack loaded = ReadPackFromStream(stream);
  if (!loaded.view().isRecord()) return fail(FileStoreError::kUnreadable);
  pack_ = std::move(loaded);
  return S_OK;
}

HRESULT CWinFileAssetRef::Resolve(uint32_t flags, IAssetAccess*, IAssetAccess** asset) {
  const FileReference reference(pack_);
  const CXString& stored = reference.localPath.isEmpty() ? reference.networkName : reference.localPath;
  if (stored.isEmpty()) return fail(FileStoreError::kNoPath);

  const bool labelCheck =
      reference.driveType == DriveType::kOptical && file_option::isOn(options_, file_option::kCDROMLabelCheck);
  auto path = ResolveReference(reference, *VolumeTable::current(), labelCheck);
  while (!path && flags != 0 && liesOnRemovableMedium(reference)) {
    if (!askToInsertMedium(reference.volumeLabel)) return fail(Error::kUserCancel);
    path = ResolveReference(reference, *VolumeTable::read(), labelCheck);
  }
  if (!path && reference.inAssetsFolder) {
    path = nativePath(ofiAppendFileOrFolder(ospGetAssetsDir(), ofiGetBaseName(stored)));
  }
  if (!path) return fail(Error::kFileNotFound, stored, SystemError{ENOENT});
  return CWinFileAssetAccess::open(options_, *path).handOut(asset);
}

HRESULT CWinFileAssetRef::LoadFromMediaRefSlot(ConstHandle slot) {
  Pack data;
  if (!umrSlotGetResolverDataHdl(slot, data.out())) return E_FAIL;
  pack_ = std::move(data);
  return S_OK;
}

HRESULT CWinFileAssetRef::SaveToMediaRefSlot(Handle* result) {
  const FileReference reference(pack_);
  std::vector<CXString> names = reference.namesOnVolume();
  if (names.empty()) return fail(FileStoreError::kEmptyReference);
  if (reference.networkName.isEmpty() && !reference.localPath.startsWith("/")) {
    names.emplace(names.begin(), reference.localPath.view().substr(0, reference.localPath.view().find(u'/')));
  }

  Pack slot;
  if (!umrNewMediaRefSlot(slot.out()) || !umrSlotSetVolumeName(reference.volumeLabel.getIsoStrPtr(), slot.get())) {
    return E_FAIL;
  }
  for (const CXString& folder : std::span(names).first(names.size() - 1)) {
    if (!umrSlotAppendFolderName(folder.getIsoStrPtr(), slot.get())) return E_FAIL;
  }
  const ByteSpan data = pack_.bytes();
  return toResult(umrSlotSetFileName(names.back().getIsoStrPtr(), slot.get()) &&
                  umrSlotSetResolverData(data.data(), static_cast<int32_t>(data.size()), slot.get()) &&
                  upkSwap(slot.get(), false) && slot.handOut(result));
}
