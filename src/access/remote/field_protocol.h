// The keys of a field's description, as the stub of a table sends it.
#pragma once

#include "platform/com/four_cc.h"

namespace field_key {

inline constexpr FourCC kIndexKind = 33;
inline constexpr FourCC kID = 34;
inline constexpr FourCC kName = 35;
inline constexpr FourCC kType = 36;
inline constexpr FourCC kListTable = 37;  ///< For a field whose values come from a string list.
inline constexpr FourCC kLanguage = 41;   ///< Of the display name.
inline constexpr FourCC kDisplayName = 42;
inline constexpr FourCC kGUID = 44;
inline constexpr FourCC kProperties = 46;
inline constexpr FourCC kNames = "Nmes"_fcc;  ///< The display names by language.

}  // namespace field_key
