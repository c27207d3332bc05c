// The syntax of the number formats of workbooks: literal text among the codes.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace excel_format {

using Pieces = std::vector<std::u16string_view>;

/// A delimiter in quotes or brackets, or behind a backslash, is text.
Pieces splitAt(std::u16string_view text, std::u16string_view delimiters);

/// Which positions hold codes, and not quoted, escaped or bracketed text.
std::vector<bool> livePositions(std::u16string_view text);

/// `code` is a small letter or a sign.
bool containsCode(std::u16string_view text, char16_t code);

/// The number with the literal text that the pieces put around it. `pieces` has one or more.
std::u16string wrap(std::string_view number, std::span<const std::u16string_view> pieces);

constexpr char16_t toSmall(char16_t c) { return c >= u'A' && c <= u'Z' ? c + (u'a' - u'A') : c; }
constexpr char16_t toCapital(char16_t c) { return c >= u'a' && c <= u'z' ? c - (u'a' - u'A') : c; }
constexpr bool isOneOf(char16_t c, std::u16string_view set) { return set.find(c) != set.npos; }

}  // namespace excel_format
