// Four-character codes: the keys and type codes of packs, message codes and file types.
#pragma once

#include <cstddef>
#include <cstdint>

/// The first character lies in the most significant byte.
using FourCC = uint32_t;

consteval FourCC operator""_fcc(const char* text, size_t length) {
  if (length != 4) throw "a four-character code has four characters";
  FourCC code = 0;
  for (size_t i = 0; i < length; ++i) code = code << 8 | static_cast<uint8_t>(text[i]);
  return code;
}
