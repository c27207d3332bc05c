// The numbered resources that Photoshop keeps with a picture, as one block of bytes.
#pragma once

#include <vector>

#include "base/bytes/byte_order.h"

namespace metadata {

namespace photoshop_resource {

inline constexpr uint16_t kIptc = 1028;
inline constexpr uint16_t kOldThumbnail = 1033;  ///< With red and blue exchanged.
inline constexpr uint16_t kThumbnail = 1036;
inline constexpr uint16_t kIccProfile = 1039;
inline constexpr uint16_t kXmp = 1060;
inline constexpr uint16_t kIptcDigest = 1061;

}  // namespace photoshop_resource

/// Empty when there is none.
std::vector<uint8_t> findPhotoshopResource(ByteSpan resources, uint16_t id);
/// The block with these data for the resource, which is added when it is missing. Others stay byte for byte.
/// Empty when the block is damaged.
std::vector<uint8_t> replacePhotoshopResource(ByteSpan resources, uint16_t id, ByteSpan data);

}  // namespace metadata
