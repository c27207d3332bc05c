// The compact form of a string list, in which it is cached beside its XML files. Little-endian:
//
//   version 1, count, and for each text by ascending number: number, 4 + 2 * length, length, UTF-16 code units
#pragma once

#include <optional>

#include "base/bytes/byte_order.h"
#include "base/resources/resource_strings.h"

namespace resources {

using StringEntries = std::vector<CResourceStrings::Entry>;

/// Nothing when the bytes are damaged or of another version.
std::optional<StringEntries> decodeStringList(ByteSpan bytes);
std::vector<uint8_t> encodeStringList(const StringEntries& entries);

}  // namespace resources
