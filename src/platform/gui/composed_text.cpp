/*
 * Joins letters with their accents, or takes them apart, by Unicode normalization, but shields the
 * characters that this would swap for others. composedText() therefore normalizes only the
 * stretches between such characters.
 */
#include "platform/gui/composed_text.h"

#include <algorithm>

#include "platform/gui/qt_conversions.h"

namespace gui {
namespace {

/// Composing would also replace these by characters that look alike. No system writes them apart.
bool isKept(char16_t unit) {
  // Without this, the ohm sign U+2126 would turn into the Greek letter U+03A9.
  return (unit >= 0x2000 && unit < 0x3000) || (unit >= 0xD800 && unit < 0xE000) || (unit >= 0xF900 && unit < 0xFB00);
}

}  // namespace

std::u16string composedText(std::u16string_view text) {
  constexpr char16_t kFirstAccent = 0x300;
  // Nothing below the first combining accent can be joined, so such text is copied as it is.
  if (std::ranges::none_of(text, [](char16_t unit) { return unit >= kFirstAccent; })) return std::u16string(text);
  std::u16string result;
  while (!text.empty()) {
    // Plain and kept runs take turns, and either may be empty, but not both while text is left, so
    // the loop ends. "e", U+0301, U+2126 gives "é" from the first run and an untouched U+2126 from
    // the second.
    const auto plain = text.substr(0, std::ranges::find_if(text, isKept) - text.begin());
    result += toQt(plain).normalized(QString::NormalizationForm_C).toStdU16String();
    text.remove_prefix(plain.size());
    const auto kept = text.substr(0, std::ranges::find_if_not(text, isKept) - text.begin());
    result += kept;
    text.remove_prefix(kept.size());
  }
  return result;
}

std::u16string partsOf(char16_t character) {
  constexpr char16_t kFirstComposed = 0xC0;
  const std::u16string whole(1, character);
  if (character < kFirstComposed || isKept(character)) return whole;
  return toQt(whole).normalized(QString::NormalizationForm_D).toStdU16String();
}

}  // namespace gui
