// Case and accent folding of single UTF-16 code units.
//
// The tables are frozen: they fix the order of stored indexes, so they never follow newer Unicode
// data. Every mapping is one unit to one unit. No state; each look-up takes constant time.
#pragma once

#include <string>
#include <string_view>

namespace text {

char16_t upper(char16_t unit) noexcept;
char16_t lower(char16_t unit) noexcept;
/// The upper-case letter without its accents. Å, Æ, Ø and Œ count as letters of their own.
char16_t stripUpper(char16_t unit) noexcept;

std::u16string upper(std::u16string_view text);
std::u16string lower(std::u16string_view text);
std::u16string stripUpper(std::u16string_view text);

// -1, 0 or 1 by (folded) code units; a prefix sorts first.
int compare(std::u16string_view a, std::u16string_view b) noexcept;
int compareUpper(std::u16string_view a, std::u16string_view b) noexcept;
int compareStripUpper(std::u16string_view a, std::u16string_view b) noexcept;

}  // namespace text
