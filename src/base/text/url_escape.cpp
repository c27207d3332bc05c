/*
 * Percent-escapes a text by the bytes of its UTF-8, so "ö" becomes "%C3%B6"; both public functions
 * go through `escapeUpTo` and differ in its limit.
 */
#include "base/text/url_escape.h"

#include <cstring>

#include "base/text/cxstring.h"

namespace {

bool isKept(unsigned char byte, const char* escapeSet) {
  if (escapeSet) return byte < 0x80 && !std::strchr(escapeSet, byte);
  return byte == '-' || (byte >= '0' && byte <= '9') || (byte >= 'A' && byte <= 'Z') || (byte >= 'a' && byte <= 'z');
}

std::string escapeUpTo(const CXString& text, const char* escapeSet, size_t maxBytes) {
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  std::string result;
  for (const unsigned char byte : text.toUtf8()) {
    const std::string piece = isKept(byte, escapeSet) ? std::string(1, static_cast<char>(byte))
                                                      : std::string{'%', kDigits[byte >> 4], kDigits[byte & 0xF]};
    // A piece goes in whole or ends the result: without a set and with a capacity of 4, "a b"
    // gives "a", because "%20" would make 4 bytes where 3 fit. A zero byte ends it too.
    if (byte == 0 || result.size() + piece.size() > maxBytes) break;
    result += piece;
  }
  return result;
}

}  // namespace

std::string EscapeSpecialChars(const CXString& text, const char* escapeSet) {
  return escapeUpTo(text, escapeSet, std::string::npos);
}

void EscapeSpecialChars(const CXString& text, char* buffer, int32_t capacity, const char* escapeSet) {
  if (capacity > 0) buffer[escapeUpTo(text, escapeSet, capacity - 1).copy(buffer, capacity - 1)] = '\0';
}
