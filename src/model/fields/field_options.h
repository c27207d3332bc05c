// The keys of a field's option pack, beyond those that built-in fields start with. They are stored in catalogs.
#pragma once

#include <span>

#include "interfaces/fields/built_in_layout.h"
#include "model/fields/layout_table.h"

namespace field_option {

inline constexpr FourCC kInitialValue = "fIVl"_fcc;
/// The user IDs and role names that may edit a field that has `field_flag::kFieldLevelRights`.
inline constexpr FourCC kEditors = "ERLs"_fcc;

inline constexpr FourCC kLinks = "fLnk"_fcc;
inline constexpr FourCC kMigratedLinks = "fMtL"_fcc;
inline constexpr FourCC kLinkModule = "fCls"_fcc;
inline constexpr FourCC kLinkField = "fFid"_fcc;
inline constexpr FourCC kLinkText = "fCtT"_fcc;
inline constexpr FourCC kLinkActive = "fAct"_fcc;

inline constexpr FourCC kStringOrder = "fESL"_fcc;
inline constexpr FourCC kOrderKind = "STyp"_fcc;
/// The stored orders, keyed by language.
inline constexpr FourCC kOrders = "Sort"_fcc;

enum class OrderKind : int32_t { kStored = 0, kAlphabetical = 1, kStoredPerLanguage = 2 };

/// Null for a field that new catalogs do not have.
constexpr const built_in::Field* findBuiltIn(tLayoutTable table, const GUID& uid) {
  using Rows = std::span<const built_in::Field>;
  const Rows rows = table == LayoutKind::kRecords ? Rows(built_in::kRecordFields) : Rows(built_in::kCategoryFields);
  for (const built_in::Field& row : rows) {
    if (row.uid == uid) return &row;
  }
  return nullptr;
}

}  // namespace field_option
