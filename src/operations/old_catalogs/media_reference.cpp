/*
 * Reads the references that version-4 catalogs keep of an asset, in which each slot belongs to a
 * resolver. db4AssetFromMediaRef() turns the slots of two known resolvers into one asset with
 * references from the matching stores. readMediaLocation() takes the main slot only and gives its
 * file, volume and folder names as text. Both compare keys by way of storedKey(), as the IDs here
 * are not in the byte order of the stored ones.
 */
#include "operations/old_catalogs/media_reference.h"

#include "base/error/error.h"
#include "base/references/media_ref.h"
#include "base/text/iso_string.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/plugins/plug_in_module.h"
#include "platform/com/interface_ptr.h"

namespace {

constexpr GUID kMacintoshVolumes = "78B71D70-E243-11D0-8CD5-0000C0E166DC"_guid;
constexpr GUID kWindowsFiles = "BAF22C54-E1A6-11D0-8B7B-0000C000CDD3"_guid;

/// The slots of a reference, and the stores that understand them.
constexpr std::pair<GUID, CLSID> kResolvers[] = {
    {kMacintoshVolumes, "A5298D51-4643-11D2-8F00-0000C0E166DC"_guid},
    {kWindowsFiles, CLSID_WindowsFileStore},
};

/// Keys are big-endian in files of either byte order.
ResolverKey storedKey(GUID resolver) {
  // On a little-endian machine a Data1 of 0x78B71D70 lies in memory as 70 1D B7 78; swapped, it is
  // 78 B7 1D 70. Data4 consists of single bytes and stays as it is.
  return std::bit_cast<ResolverKey>(GUID{__builtin_bswap32(resolver.Data1), __builtin_bswap16(resolver.Data2),
                                         __builtin_bswap16(resolver.Data3), resolver.Data4});
}

bool findMainSlot(const Pack& media, ResolverKey* key, Pack* slot) {
  {
    // Covers the owner's slot only. The block ends before the first slot is tried instead, so an
    // error there is recorded.
    const ErrorSilencer mayHaveNoOwner;
    if (umrGetOwningResolverKey(media.get(), key) && umrGetKeyMediaRefSlot(media.get(), *key, slot->out())) return true;
  }
  return umrGetNthMediaRefSlotKey(media.get(), 0, key) && umrGetNthMediaRefSlot(media.get(), 0, slot->out());
}

/// `read(capacityBytes, name)` fills a name.
template <class Read>
bool readName(Read read, CXString* text) {
  uisString255 name{};
  if (!read(static_cast<int32_t>(sizeof name), &name)) return false;
  *text = CXString(uisView(&name));
  return true;
}

}  // namespace

bool db4AssetFromMediaRef(const Pack& media, IAssetStoreMgr* stores, IAsset** result) {
  CInterfacePtr<IAsset> asset;
  if (!media || FAILED(stores->NewAsset(asset.out()))) return false;
  for (const auto& [resolver, storeID] : kResolvers) {
    const ErrorSilencer quiet;
    CInterfacePtr<IPlugInModule> module;
    Pack slot;
    // A missing slot or store is no failure; the asset just gets one reference less. A slot that
    // is there but cannot be converted fails the whole asset.
    if (!umrGetKeyMediaRefSlot(media.get(), storedKey(resolver), slot.out()) ||
        FAILED(stores->GetModule(storeID, module.out()))) {
      continue;
    }
    CInterfacePtr<IAssetRef> reference;
    if (const auto store = module.as<IAssetStore>()) store->CreateAssetRef(nullptr, reference.out());
    const auto converter = reference.as<IPictara4ToAssetRef>();
    if (!converter || FAILED(converter->LoadFromMediaRefSlot(slot.get())) || FAILED(asset->AddAssetRef(reference)))
      return false;
  }
  // The caller gets the asset only here, so a failure above hands out nothing.
  return SUCCEEDED(asset.handOut(result));
}

std::optional<MediaLocation> readMediaLocation(const Pack& media) {
  using System = MediaLocation::System;
  ResolverKey key;
  Pack slot;
  int32_t folders = 0;
  if (!media || !findMainSlot(media, &key, &slot) || !umrSlotCountFolders(slot.get(), &folders)) return std::nullopt;

  MediaLocation location;
  // A key that is neither of the two leaves kOther.
  if (key == storedKey(kMacintoshVolumes)) location.system = System::kMacintosh;
  if (key == storedKey(kWindowsFiles)) location.system = System::kWindows;
  const ConstHandle from = slot.get();
  const auto readFile = [&](int32_t capacity, uisString255* name) { return umrSlotGetFileName(from, capacity, name); };
  const auto readVolume = [&](int32_t capacity, uisString255* name) {
    return umrSlotGetVolumeName(from, capacity, name);
  };
  if (!readName(readFile, &location.fileName) || !readName(readVolume, &location.volumeName)) return std::nullopt;

  // In the order of MediaLocation::System, which is the index. Windows folders "a" and "b" give
  // "a\b", with no separator at either end.
  constexpr char16_t kSeparators[] = {u':', u'\\', u'/'};
  for (int32_t index = 0; index < folders; ++index) {
    CXString folder;
    const auto readFolder = [&](int32_t capacity, uisString255* name) {
      return umrSlotGetNthFolderName(from, index, capacity, name);
    };
    if (!readName(readFolder, &folder)) return std::nullopt;
    if (index > 0) location.folderPath += kSeparators[static_cast<size_t>(location.system)];
    location.folderPath += folder;
  }
  return location;
}
