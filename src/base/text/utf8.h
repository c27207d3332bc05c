// UTF-8 to and from UTF-16 without loss: a byte that is not UTF-8 becomes U+DC00 + byte and back.
// Line breaks are left as they are. No state.
#pragma once

#include <string>
#include <string_view>

namespace text {

constexpr bool isHighSurrogate(char32_t unit) { return unit >= 0xD800 && unit <= 0xDBFF; }
constexpr bool isLowSurrogate(char32_t unit) { return unit >= 0xDC00 && unit <= 0xDFFF; }

std::u16string fromUtf8(std::string_view bytes);
std::string toUtf8(std::u16string_view text);
bool isValidUtf8(std::string_view bytes);

/// The longest prefix of at most `maxBytes` that does not end inside a character.
std::string_view utf8Prefix(std::string_view bytes, size_t maxBytes);

/// The code point at `position`, which moves past it. A lone surrogate is given as it is.
char32_t nextCodePoint(std::u16string_view text, size_t& position);
void appendCodePoint(std::u16string& text, char32_t codePoint);
void appendCodePoint(std::string& bytes, char32_t codePoint);

/// Copies the whole characters that fit `size` bytes and a terminator; answers the bytes copied.
size_t copyTerminated(std::string_view bytes, char* buffer, size_t size);

}  // namespace text
