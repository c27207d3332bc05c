// Writes the lines in which an EPS file keeps Photoshop's resources.
#pragma once

#include <string>
#include <vector>

#include "base/bytes/byte_order.h"

std::string BuildPhotoshopBlock(ByteSpan resources);

/// The file with other lines in place of those of the range. Its header follows when later parts move.
std::vector<uint8_t> replacePhotoshopBlock(ByteSpan file, uint64_t offset, uint64_t length, std::string_view block);
