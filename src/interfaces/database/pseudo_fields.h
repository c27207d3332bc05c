// The items of a record that are not fields of its table.
#pragma once

#include <cstdint>

namespace pseudo_field {
/// The IDs of the record's categories, as big-endian 32-bit numbers.
inline constexpr int32_t kCategories = -1;
/// In a query: the record's ID.
inline constexpr int32_t kRecordID = -2;
inline constexpr int32_t kTriggers = -3;
/// The record's own permission list. In a query: who may view the record.
inline constexpr int32_t kPermissions = -4;
/// Digests of what the record's asset has given it, as 32-bit numbers (`cataloging/run/asset_notes.h`).
inline constexpr int32_t kAssetNotes = -5;
/// In a change of the categories: the list that has been changed. Then only what was added and removed is stored, and
/// what others have assigned meanwhile stays.
inline constexpr int32_t kCategoriesBefore = -100;
/// In a field list: leave the categories out.
inline constexpr int32_t kWithoutCategories = -13;
}  // namespace pseudo_field
