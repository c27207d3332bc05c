// The flags of the fields in which a store says what an asset is and where it lies.
#pragma once

#include "plugins/sdk/module/field_support.h"

namespace store_field {

inline constexpr uint32_t kPlain = tFieldInfoRec::kDefaultFlags;
inline constexpr uint32_t kIdentifying = kPlain | field_flag::kUseInitialValue;
inline constexpr uint32_t kLocating = kIdentifying | field_flag::kLinkWhenAdding;
/// Of the categories that a store files its assets under.
inline constexpr uint32_t kFiling = field_flag::kUserEditable | field_flag::kLinkWhenAdding |
                                    field_flag::kLinkWhenSaving | field_flag::kReadAllWhenUpdating;

}  // namespace store_field
