// Conversion between UTF-16 and the encodings of catalogs and foreign files, named by the
// system's own (stored) encoding numbers. Safe to call from any thread.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

enum TextEncoding : int32_t {
  kEncodingMacRoman = 0,
  kEncodingMacJapanese = 1,
  kEncodingMacCyrillic = 7,
  kEncodingMacCentralEuropean = 29,
  kEncodingDos437 = 10437,
  kEncodingDos850 = 10850,
  kEncodingDos852 = 10852,
  kEncodingShiftJis = 10932,
  kEncodingWindows1250 = 11250,
  kEncodingWindows1252 = 11252,
  kEncodingLatin1 = 20001,
  kEncodingLatin2 = 20002,
  kEncodingLatin9 = 20015,
  kEncodingUtf8 = 20100,
  /// The library code page (see code_page.h).
  kEncodingCodePage = 20200,
};

namespace text {

/// Line breaks become CR, except in `kEncodingCodePage`. Nothing for an unknown encoding or a
/// UTF-8 sequence that is cut short.
std::optional<std::u16string> decode(int32_t encoding, std::string_view bytes);
/// Characters that the encoding lacks become "?". Nothing for an unknown encoding.
std::optional<std::string> encode(int32_t encoding, std::u16string_view text);

}  // namespace text

// The same into a caller's buffer. Table encodings are cut to the capacity; UTF-8 that does not
// fit fails with a count of 0.
bool umfuMapToUnicode(int32_t encoding, const void* source, int32_t sourceLength, char16_t* destination,
                      int32_t capacity, int32_t* count);
bool umfuMapFromUnicode(const char16_t* source, int32_t sourceCount, int32_t encoding, void* destination,
                        int32_t capacity, int32_t* count);
/// Turns LF and CR LF into CR in place and answers the new count.
int32_t umfuNormalizeUnicode(char16_t* text, int32_t* count);
