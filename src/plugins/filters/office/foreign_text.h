// Text of Office documents that is not Unicode. No state.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace foreign_text {

/// Windows-1252, with "?" for the bytes that it leaves free.
char16_t fromLatin(uint8_t byte);
std::u16string fromLatin(std::string_view bytes);

/// A character of the font Symbol, given by its code or by the private one that Word stores. Others stay as they are.
char16_t SymbolToUnicode(uint16_t code);

}  // namespace foreign_text
