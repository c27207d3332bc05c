#include "base/text/same_text.h"

#include <algorithm>
#include <array>
#include <map>
#include <span>
#include <string>

#include "base/text/code_page.h"
#include "base/text/utf8.h"

namespace text {
namespace {

std::u16string lettersOf(std::u16string_view text) {
  std::u16string letters(text);
  std::erase_if(letters, [](char16_t c) { return c == u' ' || c == u'\r' || c == u'\n' || c == u';'; });
  return letters;
}

/// Whether that is as much as IPTC allows in one of its fields. The last letter may be longer than what was left.
bool isFull(std::u16string_view text, bool isCaption) {
  static constexpr std::array<size_t, 5> kRooms{2000, 32, 64, 128, 256};
  constexpr size_t kLongestLetter = 4;
  const auto rooms = std::span(kRooms).first(isCaption ? 1 : kRooms.size());
  const auto fills = [rooms](size_t length) {
    return std::ranges::any_of(rooms, [=](size_t room) { return length <= room && length + kLongestLetter > room; });
  };
  return fills(toUtf8(text).size()) || fills(text.size());
}

/// Whether the second text has a letter for each byte of the first one, as when a program takes UTF-8 for an encoding
/// with 256 letters. In all of these, English stays, and equal letters stand for equal bytes.
bool isMisread(const std::u16string& letters, const std::u16string& second) {
  constexpr char16_t kFirstIdeograph = 0x2E80;  // Which no such encoding has.
  const std::string bytes = toUtf8(letters);
  std::map<char, char16_t> letterOf;
  std::map<char16_t, char> byteOf;
  return std::ranges::equal(bytes, second, [&](char byte, char16_t letter) {
    const bool isEnglish = static_cast<uint8_t>(byte) < 0x80;
    if (isEnglish || letter < 0x80) return isEnglish && letter == static_cast<char16_t>(byte);
    return letter < kFirstIdeograph && letterOf.emplace(byte, letter).first->second == letter &&
           byteOf.emplace(letter, byte).first->second == byte;
  });
}

/// What the bytes from 0x80 on stand for in a code page with 256 letters.
std::u16string upperHalfOf(uint32_t codePage) {
  std::string bytes;
  for (int byte = 0x80; byte <= 0xFF; ++byte) bytes += static_cast<char>(byte);
  return fromCodePage(codePage, bytes).value_or(std::u16string(bytes.size(), u'?'));
}

/// Whether a program has written the second text in the encoding of its country, which nothing in the file tells, so
/// that it was read in the Western one.
bool isOfOtherCountry(const std::u16string& letters, const std::u16string& second) {
  static const std::u16string western = upperHalfOf(1252);
  // Those of Central Europe, Cyrillic, Greek, Turkish and the Baltic, and the one of old Macintosh programs.
  static const std::array others{upperHalfOf(1250), upperHalfOf(1251), upperHalfOf(1253),
                                 upperHalfOf(1254), upperHalfOf(1257), upperHalfOf(10000)};
  return std::ranges::any_of(others, [&](const std::u16string& other) {
    return std::ranges::equal(letters, second, [&](char16_t letter, char16_t read) {
      if (letter < 0x80) return letter == read;
      const size_t place = other.find(letter);
      return read == (place < western.size() ? western[place] : u'?');
    });
  });
}

/// Programs that take the text for one in another encoding write a question mark, or a letter for each byte, where it
/// has letters that English doesn't know.
bool isGarbled(const std::u16string& letters, const std::u16string& second) {
  const auto isLost = [](char16_t letter, char16_t mark) { return letter >= 0x80 && mark == u'?'; };
  return std::ranges::equal(letters, second, [&](char16_t a, char16_t b) { return a == b || isLost(a, b); }) ||
         isMisread(letters, second) || isOfOtherCountry(letters, second);
}

}  // namespace

bool hasSameLetters(std::u16string_view text, std::u16string_view second) {
  return lettersOf(text) == lettersOf(second);
}

bool isSameText(std::u16string_view text, std::u16string_view second, bool isCaption) {
  const std::u16string letters = lettersOf(text);
  const std::u16string others = lettersOf(second);
  // Programs write one question mark for a smiley, or one for each half of it.
  std::u16string halved = letters;
  const bool hasPairs = std::erase_if(halved, isLowSurrogate) > 0;
  return letters == others || (isFull(second, isCaption) && letters.starts_with(others)) ||
         isGarbled(letters, others) || (hasPairs && isGarbled(halved, others));
}

}  // namespace text
