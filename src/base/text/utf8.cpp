/*
 * Converts between UTF-8 and UTF-16, and cuts UTF-8 between characters. Both conversions copy the
 * leading ASCII as it is and then go by code points. `decodeNext` gives a byte it can't decode as
 * a lone low surrogate, and `toUtf8` turns that into the same byte again.
 */
#include "base/text/utf8.h"

#include <algorithm>
#include <cstdint>

namespace text {
namespace {

constexpr char32_t kEscapeBase = 0xDC00;
constexpr char32_t kFirstSupplementary = 0x10000;
constexpr char32_t kLastCodePoint = 0x10FFFF;

bool isContinuation(char byte) { return (byte & 0xC0) == 0x80; }

// Bytes below 0x80 are ASCII and need no escape, so escapes lie between U+DC80 and U+DCFF.
bool isEscapedByte(char32_t unit) { return unit >= kEscapeBase + 0x80 && unit <= kEscapeBase + 0xFF; }

size_t sequenceLength(uint8_t lead) {
  if (lead < 0xC0) return 1;
  if (lead < 0xE0) return 2;
  return lead < 0xF0 ? 3 : 4;
}

/// The code point at `position`, or the escape of one byte when no sound sequence starts there.
char32_t decodeNext(std::string_view bytes, size_t& position) {
  constexpr char32_t kSmallestOfLength[] = {0, 0, 0x80, 0x800, kFirstSupplementary};
  const auto lead = static_cast<uint8_t>(bytes[position++]);
  if (lead < 0x80) return lead;
  const size_t length = sequenceLength(lead);
  const std::string_view tail = bytes.substr(position, length - 1);
  // On failure `position` has moved past the lead only, so the bytes after it are tried anew: C3
  // 41 gives U+DCC3 and then "A".
  if (length == 1 || tail.size() != length - 1 || !std::ranges::all_of(tail, isContinuation)) return kEscapeBase + lead;

  // The mask drops the length bits of the lead: C3 B6 gives 3 << 6 | 0x36, which is U+00F6. Leads
  // from F8 on keep a bit too many, so their value is at least 0x200000 and fails the range check
  // below.
  char32_t value = lead & (0xFF >> length);
  for (const char byte : tail) value = value << 6 | (byte & 0x3F);
  // Overlong forms such as C0 80 are refused, as they would not come back as the same bytes.
  // Encoded surrogates are refused so that they can't be mistaken for escapes.
  if (value < kSmallestOfLength[length] || value > kLastCodePoint || isHighSurrogate(value) || isLowSurrogate(value)) {
    return kEscapeBase + lead;
  }
  position += tail.size();
  return value;
}

}  // namespace

std::u16string fromUtf8(std::string_view bytes) {
  // Taking the byte as `uint8_t` matters where `char` is signed, as no byte would reach 0x80
  // there.
  const auto asciiEnd = std::ranges::find_if(bytes, [](uint8_t byte) { return byte >= 0x80; });
  std::u16string result(bytes.begin(), asciiEnd);
  size_t position = result.size();
  size_t length = position;
  result.resize(bytes.size());  // No character is shorter in UTF-8.
  while (position < bytes.size()) {
    const char32_t codePoint = decodeNext(bytes, position);
    if (codePoint < kFirstSupplementary) {
      result[length++] = static_cast<char16_t>(codePoint);
    } else {
      // U+1F600 less 0x10000 is 0xF600, whose upper bits give D83D. The subtraction leaves the low
      // ten bits alone, so the second unit, DE00, can take them from the code point itself.
      result[length++] = static_cast<char16_t>(0xD800 + ((codePoint - kFirstSupplementary) >> 10));
      result[length++] = static_cast<char16_t>(0xDC00 + (codePoint & 0x3FF));
    }
  }
  result.resize(length);
  return result;
}

std::string toUtf8(std::u16string_view text) {
  const auto asciiEnd = std::ranges::find_if(text, [](char16_t unit) { return unit >= 0x80; });
  std::string result(text.begin(), asciiEnd);
  for (size_t position = result.size(); position < text.size();) {
    const char32_t codePoint = nextCodePoint(text, position);
    if (isEscapedByte(codePoint)) {
      result += static_cast<char>(codePoint - kEscapeBase);
    } else {
      appendCodePoint(result, codePoint);
    }
  }
  return result;
}

bool isValidUtf8(std::string_view bytes) {
  for (size_t position = 0; position < bytes.size();) {
    if (isEscapedByte(decodeNext(bytes, position))) return false;
  }
  return true;
}

std::string_view utf8Prefix(std::string_view bytes, size_t maxBytes) {
  if (bytes.size() <= maxBytes) return bytes;
  // The first byte left out exists, because the text is longer than `maxBytes`. From there the
  // search goes back to the lead of its character: for "aö" and a limit of 2 that is byte 1, whose
  // two bytes end at 3, so only "a" stays.
  size_t start = maxBytes;
  while (start > 0 && isContinuation(bytes[start])) --start;
  const bool cutsCharacter = start + sequenceLength(static_cast<uint8_t>(bytes[start])) > maxBytes;
  return bytes.substr(0, cutsCharacter ? start : maxBytes);
}

char32_t nextCodePoint(std::u16string_view text, size_t& position) {
  const char32_t unit = text[position++];
  // A high surrogate without a low one after it counts as one unit, and the next unit is read by
  // itself. `position` must lie inside the text.
  if (!isHighSurrogate(unit) || position == text.size() || !isLowSurrogate(text[position])) return unit;
  return kFirstSupplementary + ((unit & 0x3FF) << 10 | (text[position++] & 0x3FF));
}

void appendCodePoint(std::u16string& text, char32_t codePoint) {
  if (codePoint > kLastCodePoint) {
    text += u'\uFFFD';
  } else if (codePoint < kFirstSupplementary) {
    text += static_cast<char16_t>(codePoint);
  } else {
    text += static_cast<char16_t>(0xD800 | (codePoint - kFirstSupplementary) >> 10);
    text += static_cast<char16_t>(0xDC00 | (codePoint & 0x3FF));
  }
}

void appendCodePoint(std::string& bytes, char32_t codePoint) {
  constexpr uint8_t kLeadMarks[] = {0x00, 0xC0, 0xE0, 0xF0};
  int following = (codePoint >= 0x80) + (codePoint >= 0x800) + (codePoint >= kFirstSupplementary);
  // U+20AC has two following bytes, so the lead is E0 | 2, and six bits each make 82 and AC.
  bytes += static_cast<char>(kLeadMarks[following] | codePoint >> 6 * following);
  while (following-- > 0) bytes += static_cast<char>(0x80 | (codePoint >> 6 * following & 0x3F));
}

size_t copyTerminated(std::string_view bytes, char* buffer, size_t size) {
  if (!buffer || size == 0) return 0;
  const size_t count = utf8Prefix(bytes, size - 1).copy(buffer, size - 1);
  buffer[count] = '\0';
  return count;
}

}  // namespace text
