/*
 * Splits a text from left to right into words and single separators, without copying: each call
 * returns a view into the text and moves the position past it. The three readers share takeWord
 * and differ in what separates words and in whether long words are cut. Joined together, the
 * pieces give the whole text again.
 */
#include "engine/storage/index/word_reader.h"

#include <algorithm>

#include "base/text/iso_string.h"

namespace {

constexpr size_t kMaxIndexedWordLength = 256;

struct Range {
  char16_t first;
  char16_t last;
};

// Must stay ascending and without overlaps, since isWordSeparator looks only at the first range
// that ends at or after the character.
constexpr Range kSeparators[] = {
    {0x0000, 0x002F}, {0x003A, 0x0040}, {0x005B, 0x0060}, {0x007B, 0x007E}, {0x00A1, 0x00BF}, {0x00D7, 0x00D7},
    {0x00F7, 0x00F7}, {0x01C0, 0x01C3}, {0x2000, 0x200B}, {0x2010, 0x2029}, {0x2030, 0x2046}, {0x207A, 0x207E},
    {0x208A, 0x208E}, {0x20A0, 0x20AC}, {0x2122, 0x2122}, {0x2190, 0x21EA}, {0x2200, 0x22F1}, {0x2300, 0x237A},
    {0x2400, 0x2424}, {0x2440, 0x244A}, {0x2600, 0x27BE}, {0x3000, 0x303F},
};

// Takes at least one character, so a separator at the position becomes a piece of its own and the
// loop of a caller advances.
template <typename IsSeparator>
bool takeWord(std::u16string_view text, size_t& position, std::u16string_view& word, IsSeparator isSeparator,
              size_t longest) {
  if (position >= text.size()) return false;
  const std::u16string_view rest = text.substr(position, longest);
  word = rest.substr(0, std::max<size_t>(1, std::ranges::find_if(rest, isSeparator) - rest.begin()));
  position += word.size();
  return true;
}

}  // namespace

bool isWordSeparator(char16_t unit) {
  // For 'A' (0x41) this finds 0x5B to 0x60, which begins after it, so it is no separator.
  const auto range = std::ranges::find_if(kSeparators, [&](Range candidate) { return unit <= candidate.last; });
  return range != std::end(kSeparators) && unit >= range->first;
}

bool getNextWord(std::u16string_view text, size_t& position, std::u16string_view& word) {
  return takeWord(text, position, word, isWordSeparator, kMaxIndexedWordLength);
}

bool getNextPlatformWord(std::u16string_view text, size_t& position, std::u16string_view& word) {
  return takeWord(text, position, word, uisIsWordBreak, kMaxIndexedWordLength);
}

bool getNextUncutWord(std::u16string_view text, size_t& position, std::u16string_view& word) {
  return takeWord(text, position, word, uisIsWordBreak, text.npos);
}

size_t countWordCuts(std::u16string_view text) {
  size_t cuts = 0;
  std::u16string_view word;
  // 256 characters give no cut, 257 give one, and 600 give two.
  for (size_t position = 0; getNextUncutWord(text, position, word);) cuts += (word.size() - 1) / kMaxIndexedWordLength;
  return cuts;
}
