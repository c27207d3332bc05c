// MD5 (RFC 1321), for the file formats and stored digests that ask for it. It is not collision-proof.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "base/bytes/byte_order.h"

using MD5Digest = std::array<uint8_t, 16>;

/// 32 lower-case hexadecimal digits and a zero byte.
inline constexpr size_t kMD5TextSize = 33;

struct MD5_CTX {
  std::array<uint32_t, 4> state;
  uint64_t byteCount;
  std::array<uint8_t, 64> buffer;
};

void MD5Init(MD5_CTX* context);
void MD5Update(MD5_CTX* context, const void* bytes, size_t count);
void MD5Final(uint8_t* digest, MD5_CTX* context);
void MD5Print(char* text, const uint8_t* digest);
void MD5String(char* text, const void* bytes, size_t count);

MD5Digest md5Of(ByteSpan bytes);
