/*
 * Carries text between UTF-16 and UTF-8 buffers; on the way to 8 bits, oiuIsoToCodePage first cuts
 * the text to the room left beside the terminator or length byte, then expands line breaks if the
 * result still fits.
 */
#include "base/text/narrow_text.h"

#include <algorithm>

#include "base/text/case_folding.h"
#include "base/text/iso_string.h"
#include "base/text/pascal_string.h"
#include "base/text/utf8.h"

std::string oiuExpandLineBreaks(std::string_view bytes) {
  std::string result;
  result.reserve(bytes.size());
  for (size_t i = 0; i < bytes.size(); ++i) {
    result += bytes[i];
    // A CR at the very end gets an LF too: substr at the size is valid and empty.
    if (bytes[i] == '\r' && !bytes.substr(i + 1).starts_with('\n')) result += '\n';
  }
  return result;
}

std::string oiuIsoToCodePage(std::u16string_view text, size_t capacity, bool* expanded) {
  std::string plain = text::toUtf8(text);
  plain.resize(text::utf8Prefix(plain, capacity).size());
  std::string withLineFeeds = oiuExpandLineBreaks(plain);
  // Expansion is all or nothing: "a\rb" takes 3 bytes and 4 expanded, so a capacity of 3 gives
  // back the plain text and false.
  const bool fits = withLineFeeds.size() <= capacity;
  if (expanded) *expanded = fits;
  return std::move(fits ? withLineFeeds : plain);
}

int32_t oiuCStrToIStr(const char* text, size_t dstBytes, uisString255* dst) {
  return uisAssign(text::fromUtf8(text ? text : ""), dst, dstBytes)->length;
}

int32_t oiuPStrToIStr(const unsigned char* text, size_t dstBytes, uisString255* dst) {
  return uisAssign(text::fromUtf8(upsView(text)), dst, dstBytes)->length;
}

bool oiuIStrToCStr(const uisString255* src, size_t dstBytes, char* dst) {
  bool expanded = false;
  if (dstBytes > 0) text::copyTerminated(oiuIsoToCodePage(uisView(src), dstBytes - 1, &expanded), dst, dstBytes);
  return expanded;
}

bool oiuIStrToPStr(const uisString255* src, size_t dstBytes, unsigned char* dst) {
  bool expanded = false;
  // One byte goes to the length, so at most 255 remain for the text. A size of 0 must not reach
  // the subtraction, which would wrap.
  if (dstBytes > 0) upsAssign(oiuIsoToCodePage(uisView(src), std::min(dstBytes, kPascalCapacity) - 1, &expanded), dst);
  return expanded;
}

int32_t oiuUpperString(const unsigned char* src, unsigned char* dst) {
  return upsAssign(text::toUtf8(text::upper(text::fromUtf8(upsView(src)))), dst)[0];
}
