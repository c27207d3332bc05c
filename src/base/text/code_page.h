// The library code page: the Windows code page in which bytes of foreign files that state no
// encoding are read and written. It follows the input language; 0 stands for Windows-1252.
// The process's own 8-bit text is always UTF-8 (see narrow_text.h). Safe to call from any thread.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

uint32_t oiuSetCodePage(uint32_t codePage);
uint32_t oiuGetCodePage();
uint32_t oiuGetInputLanguageCodePage();
/// Falls back to 0, and answers false, when the machine cannot convert the language's code page.
bool oiuSetCodePageByLanguage(uint8_t language);
/// The Windows character set number of the input language.
uint8_t oiuGetInputLanguageCharSet();

// False only for a null pointer; the count is 0 when the result does not fit.
bool oiuMapFromUnicode(const char16_t* text, int32_t count, char* buffer, int32_t size, int32_t* byteCount);
bool oiuMapToUnicode(const char* bytes, int32_t byteCount, char16_t* buffer, int32_t capacity, int32_t* count);

namespace text {

// Any Windows code page by number (also 10000 Mac Roman, 28591 and on ISO 8859, 65001 UTF-8).
// Bad bytes become U+FFFD, missing characters "?". Nothing when the code page is unknown.
std::optional<std::u16string> fromCodePage(uint32_t codePage, std::string_view bytes);
std::optional<std::string> toCodePage(uint32_t codePage, std::u16string_view text);

/// Bytes of a foreign file, in the library code page. Line breaks are left as they are.
std::u16string fromForeign(std::string_view bytes);
std::string toForeign(std::u16string_view text);

}  // namespace text
