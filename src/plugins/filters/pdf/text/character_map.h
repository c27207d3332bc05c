// The maps that a PDF file brings along for a font: from its codes to Unicode, or to the numbers of its glyphs. Entries
// that make no sense are passed over. A map never changes once it has been parsed.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "base/bytes/byte_order.h"

/// The bytes of a code as a number.
uint32_t codeValue(std::string_view code);

class CCMapCustom {
 public:
  static CCMapCustom ParseCMap(ByteSpan program);

  /// How many bytes the first code of a string has; 0 when the map doesn't say.
  size_t codeLength(std::string_view codes) const;
  /// Empty for a code that the map lacks. The number of a glyph is a single unit.
  std::u16string find(uint32_t code) const;

 private:
  class Builder;

  /// The last character of the text grows with the distance from `origin`.
  struct Range {
    uint32_t last = 0;
    uint32_t origin = 0;
    std::u16string text;
  };

  /// Every byte of a code lies between those of the first and the last one.
  struct CodeSpace {
    bool holds(std::string_view code) const;

    std::string first;
    std::string last;
  };

  /// Takes the place of what the codes meant before.
  void define(uint32_t first, uint32_t last, std::u16string text);
  /// Makes a range begin at the code, if one covers it.
  void splitAt(uint32_t code);

  std::map<uint32_t, Range> ranges_;  ///< By their first codes. None overlap.
  std::vector<CodeSpace> codeSpaces_;
};
