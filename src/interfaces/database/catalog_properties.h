// The keys of a catalog's properties pack.
#pragma once

#include "platform/com/four_cc.h"

namespace catalog_property {

inline constexpr FourCC kUniqueCategoryNames = "UKWN"_fcc;
inline constexpr FourCC kPermissions = "Perm"_fcc;  ///< Permission packs by object key.
inline constexpr FourCC kTriggers = static_cast<FourCC>(-3);
inline constexpr FourCC kStatistics = "Stat"_fcc;  ///< Never stored.
inline constexpr FourCC kMirroring = "Mirr"_fcc;

inline constexpr FourCC kStructureVersion = "Vers"_fcc;
/// A random number that each new catalog gets, and that its copies and backups share.
inline constexpr FourCC kOrigin = "Orig"_fcc;
inline constexpr FourCC kAssetLocationMode = "COUS"_fcc;
inline constexpr FourCC kAssetLocation = "COFO"_fcc;
inline constexpr FourCC kAssetLocationOption = "DAAC"_fcc;
/// The `kAssetLocationMode` of a catalog whose assets may lie only in its central location.
inline constexpr int32_t kStrictAssetLocation = 3;

/// The object key of the permissions that top-level categories inherit.
inline constexpr int32_t kRootCategoryObject = 1;

}  // namespace catalog_property

/// The keys of the `kMirroring` pack.
namespace mirror_key {

inline constexpr FourCC kWanted = "UseM"_fcc;
inline constexpr FourCC kIsCopy = "Slav"_fcc;
inline constexpr FourCC kActive = "ActM"_fcc;  ///< The first full transfer has been made.
inline constexpr FourCC kAttach = "!Mir"_fcc;  ///< A request to join an existing mirror; never stored.
inline constexpr FourCC kMode = "MMod"_fcc;
inline constexpr FourCC kConfiguration = "MCnf"_fcc;
inline constexpr FourCC kCatalogID = "CUID"_fcc;
inline constexpr FourCC kPassword = "Pass"_fcc;  ///< Inside the configuration; stored encrypted.

}  // namespace mirror_key
