// The messages between the proxy of a record browser and its stub. None has a pack.
#pragma once

#include <cstdint>

#include "platform/com/four_cc.h"

namespace record_browser_message {

inline constexpr int32_t kCount = "CTTC"_fcc;
inline constexpr int32_t kFirst = "GFTC"_fcc;  ///< The answer is the record, with its ID added.
inline constexpr int32_t kNext = "GNTC"_fcc;   ///< So is this one's.

}  // namespace record_browser_message

namespace record_browser_key {

inline constexpr FourCC kCount = "NMTC"_fcc;  ///< Also sent with a new browser; not by older servers.
inline constexpr FourCC kRecordID = "TCID"_fcc;

}  // namespace record_browser_key
