// The messages between the proxy of a server's options and its stub. Every request names its option.
#pragma once

#include <cstdint>

#include "platform/com/four_cc.h"

namespace options_message {

inline constexpr int32_t kGetInteger = "gInt"_fcc;
inline constexpr int32_t kGetString = "gStr"_fcc;
inline constexpr int32_t kGetBinary = "gBin"_fcc;
inline constexpr int32_t kSetInteger = "sInt"_fcc;
inline constexpr int32_t kSetString = "sStr"_fcc;
inline constexpr int32_t kSetBinary = "sBin"_fcc;
inline constexpr int32_t kHasValue = "hVal"_fcc;

}  // namespace options_message

namespace options_key {

inline constexpr FourCC kOption = "opID"_fcc;
inline constexpr FourCC kValue = "Valu"_fcc;
inline constexpr FourCC kHasValue = "HVal"_fcc;

}  // namespace options_key
