// The form of a collection file: a magic text, then one record pack in big-endian order.
#pragma once

#include <string_view>

#include "platform/com/four_cc.h"

namespace collection_file {

inline constexpr std::string_view kMagic = "Pictara Collection 7.0";
inline constexpr std::string_view kMagic6 = "Pictara Collection 6.0";
inline constexpr std::string_view kMagic5 = "Pictara Collect. 5.0v2";

/// A list of the catalogs' persistence packs, each as opaque bytes in the writer's own order.
inline constexpr FourCC kCatalogs = "DBSP"_fcc;
/// Pairs of a position in `kCatalogs` and an ID.
inline constexpr FourCC kRecords = "ATCL"_fcc;
/// Optional: a position in `kCatalogs`, an ID, and when that record was created, for each record of a catalog file.
inline constexpr FourCC kRecordsCreated = "ATCr"_fcc;
/// Optional: a position in `kCatalogs`, and the `catalog_property::kOrigin` there, or 0 without one.
inline constexpr FourCC kOrigins = "CtOr"_fcc;
inline constexpr FourCC kExpandedCategories = "EXCT"_fcc;
/// A list with the category IDs of each catalog.
inline constexpr FourCC kCategoryCollection = "CTCL"_fcc;
inline constexpr FourCC kNormalLayout = "ReLa"_fcc;
inline constexpr FourCC kPaletteLayout = "PaLa"_fcc;
/// 1 in older files with the passwords of their catalogs, which nobody reads any more. Always 0 now.
inline constexpr FourCC kPasswordRemembered = "RMPW"_fcc;

// Optional items in the description of a catalog file.
/// Its path from the collection file's folder.
inline constexpr FourCC kPlaceBeside = "Besd"_fcc;
inline constexpr FourCC kFirstRecordCreated = "1RcC"_fcc;
/// Where it lay before it was found elsewhere.
inline constexpr FourCC kFormerPlace = "Frmr"_fcc;
/// Of the copy about which people were asked last, whether the collection should belong to that.
inline constexpr FourCC kAskedCopy = "AsCp"_fcc;

}  // namespace collection_file
