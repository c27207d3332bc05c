// The map from a font's codes to Unicode that a PDF file brings along. It never changes once it has been parsed.
#pragma once

#include <map>
#include <optional>
#include <string>

#include "base/bytes/byte_order.h"

class CCMapCustom {
 public:
  /// Empty when the program breaks its own rules.
  static std::optional<CCMapCustom> ParseToUnicodeCMap(ByteSpan program);

  /// The text of a string whose codes have one or two bytes. A code without text becomes a full stop.
  std::u16string map(std::string_view codes, bool areTwoBytes) const;

 private:
  class Builder;

  /// The last character of the text grows with the distance from `origin`.
  struct Range {
    uint16_t last = 0;
    uint16_t origin = 0;
    std::u16string text;
  };

  /// Takes the place of what the codes meant before.
  void define(uint16_t first, uint16_t last, std::u16string text);
  /// Makes a range begin at the code, if one covers it.
  void splitAt(uint16_t code);

  std::map<uint16_t, Range> ranges_;  ///< By their first codes. None overlap.
};

/// Calls `use` with each big-endian code of two bytes. A last single byte is the high one of its code.
template <class Use>
void forEachWideCode(std::string_view codes, Use use) {
  for (size_t i = 0; i < codes.size(); i += 2) {
    const auto low = i + 1 < codes.size() ? static_cast<uint8_t>(codes[i + 1]) : uint8_t{0};
    use(static_cast<uint16_t>(static_cast<uint8_t>(codes[i]) << 8 | low));
  }
}
