#include "plugins/sdk/store/media_ref_slot.h"

#include "base/references/media_ref.h"

Pack makeMediaRefSlot(const CXString& volume, std::span<const CXString> folders, const CXString& file, PackView data) {
  Pack slot;
  if (!umrNewMediaRefSlot(slot.out()) || !umrSlotSetVolumeName(volume.getIsoStrPtr(), slot.get())) return {};
  for (const CXString& folder : folders) {
    if (!umrSlotAppendFolderName(folder.getIsoStrPtr(), slot.get())) return {};
  }
  // The slot's own conversion leaves the reference as it is.
  const Pack stored = Pack::copyOf(data);
  if (!stored || !upkSwap(stored.get(), false)) return {};
  const ByteSpan bytes = stored.bytes();
  const bool built = umrSlotSetFileName(file.getIsoStrPtr(), slot.get()) &&
                     umrSlotSetResolverData(bytes.data(), static_cast<int32_t>(bytes.size()), slot.get()) &&
                     upkSwap(slot.get(), false);
  return built ? std::move(slot) : Pack();
}

Pack mediaRefSlotData(ConstHandle slot) {
  Pack data;
  return umrSlotGetResolverDataHdl(slot, data.out()) ? std::move(data) : Pack();
}
