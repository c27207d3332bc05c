/*
 * Converts between UTF-16 and bytes in a numbered encoding. The library code page has functions of
 * its own; other numbers go through decodeUpTo and encodeUpTo, which look for a table first and
 * then handle UTF-8 here. The string functions and the buffer functions share these two and differ
 * in the capacity they pass. Text decoded this way has its line breaks turned into CR last, after
 * the capacity has been checked.
 */
#include "base/text/encoding.h"

#include <algorithm>
#include <bit>

#include "base/text/code_page.h"
#include "base/text/encoding_tables.h"
#include "base/text/utf8.h"

namespace {

/// Takes stored text as it comes: the bytes after a lead byte are not checked, and a stray
/// continuation byte stands for itself.
std::optional<std::u16string> decodeLenientUtf8(std::string_view bytes) {
  // What the marker bits of lead and continuation bytes add up to, by number of following bytes.
  // E2 82 AC sums to 0xE412C; less 0xE2080 that is 0x20AC, the euro sign. For six bytes the sum
  // wraps at 32 bits, and so does its entry.
  constexpr char32_t kMarksOfLength[] = {0, 0x3080, 0xE2080, 0x3C82080, 0xFA082080, 0x82082080};
  std::u16string result;
  result.reserve(bytes.size());
  for (size_t at = 0; at < bytes.size();) {
    // ASCII has no leading one bits and a stray continuation byte has one; both clamp to 0 and
    // stand alone.
    const size_t following = std::clamp(std::countl_one(static_cast<uint8_t>(bytes[at])) - 1, 0, 5);
    if (following >= bytes.size() - at) return std::nullopt;
    char32_t value = 0;
    for (const uint8_t byte : bytes.substr(at, following + 1)) value = (value << 6) + byte;
    text::appendCodePoint(result, value - kMarksOfLength[following]);
    at += following + 1;
  }
  return result;
}

/// Lone surrogates are written as they are, so the decoder above gives them back.
std::string encodeLenientUtf8(std::u16string_view source) {
  std::string result;
  result.reserve(source.size());
  for (size_t at = 0; at < source.size();) text::appendCodePoint(result, text::nextCodePoint(source, at));
  return result;
}

std::optional<std::string> encodeUpTo(int32_t encoding, std::u16string_view source, size_t capacity) {
  if (const auto* table = text::EncodingTable::find(encoding)) return table->encode(source, capacity);
  if (encoding != kEncodingUtf8) return std::nullopt;
  std::string result = encodeLenientUtf8(source);
  // UTF-8 is all or nothing, whereas a table stops by itself at the capacity.
  if (result.size() > capacity) return std::nullopt;
  return result;
}

std::optional<std::u16string> decodeUpTo(int32_t encoding, std::string_view bytes, size_t capacity) {
  std::optional<std::u16string> result;
  if (const auto* table = text::EncodingTable::find(encoding)) {
    result = table->decode(bytes);
    // Cut before line breaks are joined, so CR LF takes two places: "a\r\nb" with a capacity of 3
    // gives "a\r".
    if (result->size() > capacity) result->resize(capacity);
  } else if (encoding == kEncodingUtf8) {
    result = decodeLenientUtf8(bytes);
  }
  if (!result || result->size() > capacity) return std::nullopt;
  auto count = static_cast<int32_t>(result->size());
  result->resize(umfuNormalizeUnicode(result->data(), &count));
  return result;
}

// A negative count is taken as empty rather than wrapping to a huge size.
size_t asSize(int32_t count) { return std::max(count, 0); }

}  // namespace

std::optional<std::u16string> text::decode(int32_t encoding, std::string_view bytes) {
  if (encoding == kEncodingCodePage) return fromForeign(bytes);
  // With SIZE_MAX nothing is cut or refused for its length.
  return decodeUpTo(encoding, bytes, SIZE_MAX);
}

std::optional<std::string> text::encode(int32_t encoding, std::u16string_view text) {
  if (encoding == kEncodingCodePage) return toForeign(text);
  return encodeUpTo(encoding, text, SIZE_MAX);
}

bool umfuMapToUnicode(int32_t encoding, const void* source, int32_t sourceLength, char16_t* destination,
                      int32_t capacity, int32_t* count) {
  // Cleared before the first return, so the caller finds 0 after bad arguments too.
  if (count) *count = 0;
  if (!source || !destination || !count) return false;
  const auto* bytes = static_cast<const char*>(source);
  if (encoding == kEncodingCodePage) return oiuMapToUnicode(bytes, sourceLength, destination, capacity, count);
  const auto result = decodeUpTo(encoding, {bytes, asSize(sourceLength)}, asSize(capacity));
  if (result) *count = static_cast<int32_t>(result->copy(destination, result->size()));
  return result.has_value();
}

bool umfuMapFromUnicode(const char16_t* source, int32_t sourceCount, int32_t encoding, void* destination,
                        int32_t capacity, int32_t* count) {
  if (count) *count = 0;
  if (!source || !destination || !count) return false;
  auto* bytes = static_cast<char*>(destination);
  if (encoding == kEncodingCodePage) return oiuMapFromUnicode(source, sourceCount, bytes, capacity, count);
  const auto result = encodeUpTo(encoding, {source, asSize(sourceCount)}, asSize(capacity));
  if (result) *count = static_cast<int32_t>(result->copy(bytes, result->size()));
  return result.has_value();
}

int32_t umfuNormalizeUnicode(char16_t* text, int32_t* count) {
  int32_t kept = 0;
  char16_t previous = 0;
  for (int32_t i = 0; i < *count; ++i) {
    const char16_t unit = text[i];
    if (unit != u'\n' || previous != u'\r') text[kept++] = unit == u'\n' ? u'\r' : unit;
    // Remembers the unit as read, not as written. Otherwise the second LF of "\n\n" would follow a
    // written CR and be dropped, where two CRs are due. Writing in place works because `kept`
    // never overtakes `i`.
    previous = unit;
  }
  return *count = kept;
}
