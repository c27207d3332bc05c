// The LZW coding of stored thumbnails: codes of 9 to 12 bits, most significant bit first. It keeps no state.
#pragma once

#include <vector>

#include "base/bytes/byte_order.h"

std::vector<uint8_t> ulzCompressLZW(ByteSpan input);

/// True only when the stream is sound and fills `output` exactly. Reports no error.
bool ulzDecompressLZW(ByteSpan input, MutableByteSpan output);
