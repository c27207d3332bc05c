// What a Macintosh program put into the extra data of a member about its file.
#pragma once

#include <optional>

#include "plugins/sdk/mac/apple_double.h"

namespace zip {

/// Type and creator; nothing when the first block of the extra data is none of that program.
std::optional<FinderInfo> readZipItInfo(ByteSpan extra);
std::optional<uint16_t> readZipItFlags(ByteSpan extra);

}  // namespace zip
