// Conversions between length-prefixed UTF-16 and the process's 8-bit text (UTF-8) in callers'
// buffers. Sizes are in bytes; results are cut at a character boundary. No state.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

struct uisString255;

/// The text with an LF after every CR that has none.
std::string oiuExpandLineBreaks(std::string_view bytes);

/// The longest prefix that fits `capacity` bytes. Its line breaks are expanded when that fits
/// too, which `expanded` tells.
std::string oiuIsoToCodePage(std::u16string_view text, size_t capacity, bool* expanded = nullptr);

// These answer the number of characters stored.
int32_t oiuCStrToIStr(const char* text, size_t dstBytes, uisString255* dst);
int32_t oiuPStrToIStr(const unsigned char* text, size_t dstBytes, uisString255* dst);

// These answer false when the expanded line breaks did not fit.
bool oiuIStrToCStr(const uisString255* src, size_t dstBytes, char* dst);
bool oiuIStrToPStr(const uisString255* src, size_t dstBytes, unsigned char* dst);

/// Upper-cases a Pascal string into a buffer of 256 bytes and answers its length.
int32_t oiuUpperString(const unsigned char* src, unsigned char* dst);

inline constexpr auto& oiuTStrToIStr = oiuCStrToIStr;
inline constexpr auto& oiuIStrToTStr = oiuIStrToCStr;
/// Accents stay, as in `oiuUpperString`.
inline constexpr auto& oiuStripUpperString = oiuUpperString;
