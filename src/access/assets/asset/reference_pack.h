// The lasting form of an asset: a list with one record for each store's reference at each level. Streams and records
// hold it in stored byte order.
#pragma once

#include <span>

#include "base/values/pack_access.h"
#include "interfaces/assets/asset.h"

struct IAssetStoreMgr;

namespace assets::reference_pack {

inline constexpr FourCC kStore = "ClID"_fcc;
inline constexpr FourCC kLevel = "Levl"_fcc;  ///< 0, also when missing, for the outermost container.
inline constexpr FourCC kData = "Data"_fcc;

CInterfacePtr<IPack> read(IDataStream* stream);
/// The value of the record's asset reference field.
CInterfacePtr<IPack> readFromRecord(IUnknown* record);
/// In place of all that the stream holds.
bool write(IPack* pack, IDataStream* stream);

/// Of two references of one store, only the later is kept.
bool appendLevel(IPack* pack, int32_t level, std::span<const CInterfacePtr<IAssetRef>> references);
/// -1 for a pack without items.
int32_t highestLevel(IPack* pack);
/// Where the level's item number `index` stands in the list.
std::optional<int32_t> findItem(IPack* pack, int32_t level, int32_t index);

/// A new asset of that manager.
CInterfacePtr<IAsset> loadAsset(IAssetStoreMgr* stores, IPack* pack);

}  // namespace assets::reference_pack
