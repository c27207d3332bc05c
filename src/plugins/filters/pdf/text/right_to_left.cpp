/*
 * Turns a line from the order in which it is seen into the order in which it is read. It picks a
 * base direction by counting letters, lets ICU's bidirectional algorithm run in its inverse mode,
 * and then replaces presentation forms by plain letters. hasRightToLeft tells a caller beforehand
 * whether a line holds such letters at all.
 */
#include "plugins/filters/pdf/text/right_to_left.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>
#include <unicode/unorm2.h>

#include <algorithm>
#include <memory>

namespace pdf_text {
namespace {

bool isRightToLeft(char16_t letter) {
  const UCharDirection direction = u_charDirection(letter);
  return direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC;
}

/// Fonts may name the shapes that letters take inside words.
std::u16string withoutShapes(const std::u16string& text) {
  constexpr auto isShape = [](char16_t letter) {
    return (letter >= 0xFB1D && letter <= 0xFDFF) || (letter >= 0xFE70 && letter <= 0xFEFC);
  };
  UErrorCode error = U_ZERO_ERROR;
  const UNormalizer2* normalizer = unorm2_getNFKCInstance(&error);
  std::u16string plain;
  for (const char16_t letter : text) {
    char16_t letters[32];
    // Each shape is normalized alone, so the characters around it stay untouched. Once a call
    // fails, error stays set and the remaining letters are copied as they are.
    const int32_t length = isShape(letter) && U_SUCCESS(error)
                               ? unorm2_normalize(normalizer, &letter, 1, letters, std::size(letters), &error)
                               : 0;
    if (length > 0 && U_SUCCESS(error)) {
      plain.append(letters, length);
    } else {
      plain += letter;
    }
  }
  return plain;
}

}  // namespace

bool hasRightToLeft(std::u16string_view text) { return std::ranges::any_of(text, isRightToLeft); }

std::u16string inReadingOrder(const std::u16string& line) {
  const auto others = std::ranges::count_if(line, [](char16_t c) { return u_charDirection(c) == U_LEFT_TO_RIGHT; });
  // Level 1 means right to left, and a tie goes there too.
  const UBiDiLevel direction = std::ranges::count_if(line, isRightToLeft) >= others ? 1 : 0;
  const std::unique_ptr<UBiDi, decltype(&ubidi_close)> order(ubidi_open(), ubidi_close);
  const auto length = static_cast<int32_t>(line.size());
  std::u16string read(line.size(), u'\0');
  UErrorCode error = U_ZERO_ERROR;
  ubidi_setReorderingMode(order.get(), UBIDI_REORDER_INVERSE_NUMBERS_AS_L);
  ubidi_setPara(order.get(), line.data(), length, direction, nullptr, &error);
  read.resize(ubidi_writeReordered(order.get(), read.data(), length, UBIDI_DO_MIRRORING, &error));
  // Shapes are resolved after reordering, since one ligature may become several letters, which
  // come out in reading order already.
  return withoutShapes(U_SUCCESS(error) ? read : line);
}

}  // namespace pdf_text
