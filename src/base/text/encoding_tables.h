// The table-driven encodings behind encoding.h. Each table is made on first use and then only
// read, by any thread.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace text {

class EncodingTable {
 public:
  /// Null when the encoding has no table.
  static const EncodingTable* find(int32_t encoding);

  std::u16string decode(std::string_view bytes) const;
  /// Stops at `capacity` bytes; a two-byte character that finds room for one becomes "?".
  std::string encode(std::u16string_view text, size_t capacity) const;

 private:
  static EncodingTable singleByte(int32_t encoding, uint32_t codePage);
  static EncodingTable japanese();
  void indexSingleBytes();

  std::array<char16_t, 256> singles_{};
  /// By lead and trail number; empty for a single-byte encoding.
  std::vector<char16_t> pairs_;
  /// One byte, or lead × 256 + trail.
  std::unordered_map<char16_t, uint16_t> codes_;
};

}  // namespace text
