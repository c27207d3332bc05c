/*
 * Builds the relative address of a record's page, with the catalog's name percent-escaped and
 * limited in length.
 */
#include "operations/selection/linked_url.h"

namespace {

constexpr std::string_view kEscaped = "/ :?&=";
constexpr size_t kLongestName = 1023;
constexpr char kHexDigits[] = "0123456789ABCDEF";

std::string escaped(const CXString& name) {
  std::string result;
  for (const char character : name.toUtf8()) {
    // Without the cast, bytes from 0x80 up could be negative and spoil the digit lookup. "é" is C3
    // A9 in UTF-8 and becomes "%C3%A9".
    const auto byte = static_cast<uint8_t>(character);
    const bool plain = byte < 0x80 && kEscaped.find(character) == std::string_view::npos;
    const std::string piece =
        plain ? std::string{character} : std::string{'%', kHexDigits[byte / 16], kHexDigits[byte % 16]};
    // A piece goes in whole or not at all, so no escape is cut in half.
    if (result.size() + piece.size() <= kLongestName) result += piece;
  }
  return result;
}

}  // namespace

CXString linkedURL(const CXString& server, const CXString& catalogName, int32_t recordID) {
  return CXString("ShowRecord.jsp?server=") + server + "&catalogName=" + escaped(catalogName) +
         "&recordID=" + CXString(recordID) + "&encoding=UTF-8";
}
