// What users, roles and fields may be called and hold, and the keys of the packs that administer them, besides
// `user_pack_key` and `user_context_key`.
#pragma once

#include "platform/com/four_cc.h"

class CXString;

/// No category is longer, and roles keep all names as categories.
inline constexpr uint32_t kLongestRoleItem = 255;

/// Reports a name that is empty or far too long.
bool checkName(const CXString& name);
/// Reports a value that is far too long.
bool checkText(const CXString& text);

namespace role_pack_key {
inline constexpr FourCC kName = "RNam"_fcc;
inline constexpr FourCC kCatalogs = "Cata"_fcc;
inline constexpr FourCC kUserNames = "UNms"_fcc;
}  // namespace role_pack_key
