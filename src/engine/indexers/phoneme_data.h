// Recognised phonemes as records store them: items of 6 bytes, in spoken order.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

inline constexpr uint32_t kPhonemeCodeCount = 32;

/// How much of an item's little-endian code counts.
enum class PhonemeCodeWidth { kLowByte, kWhole };

/// Empty, which is no error, when the data are no sound sequence.
inline std::vector<uint8_t> parsePhonemeData(std::span<const uint8_t> data,
                                             PhonemeCodeWidth width = PhonemeCodeWidth::kWhole) {
  constexpr size_t kItemSize = 6, kCodeOffset = 4;
  if (data.size() % kItemSize != 0) return {};
  std::vector<uint8_t> codes;
  for (size_t at = kCodeOffset; at < data.size(); at += kItemSize) {
    if (data[at] >= kPhonemeCodeCount || (width == PhonemeCodeWidth::kWhole && data[at + 1] != 0)) return {};
    codes.push_back(data[at]);
  }
  return codes;
}
