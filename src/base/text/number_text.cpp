#include "base/text/number_text.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

#include "base/text/cxstring.h"
#include "platform/system/user_locale.h"

namespace {

constexpr int kMaxDecimals = 100;

bool isDigit(char32_t character) { return character >= '0' && character <= '9'; }

/// Removes a leading sign and answers whether it was a minus.
bool takeSign(std::string_view& text) {
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);
  return negative;
}

/// The digits of magnitude × 10^decimals, rounded half up.
std::string scaledDigits(double magnitude, int decimals) {
  double scaled = magnitude;
  for (int i = 0; i < decimals; ++i) scaled *= 10;
  if (scaled < 0x1p63) return std::to_string(static_cast<int64_t>(scaled + 0.5));

  std::array<char, 512> buffer;
  const auto end = std::to_chars(buffer.begin(), buffer.end(), magnitude, std::chars_format::fixed, decimals).ptr;
  std::string digits(buffer.begin(), end);
  std::erase(digits, '.');
  return digits;
}

}  // namespace

char oiuGetDecimalPtChar() { return platform::userLocale().decimalPoint; }

void uiuInt64ToString(int64_t value, CXString* text) {
  *text = (value < 0 ? "-" : "") + std::to_string(static_cast<uint64_t>(value));
}

int64_t uiuStringToInt64(const CXString& text) {
  uint64_t value = 0;
  for (const char16_t unit : text) {
    if (isDigit(unit)) value = value * 10 + (unit - '0');
  }
  return static_cast<int64_t>(value);
}

namespace text {

std::string formatDecimal(double value, int decimals, char separator) {
  if (!std::isfinite(value)) return std::to_string(value);
  const size_t places = std::clamp(decimals, 0, kMaxDecimals);
  std::string digits = scaledDigits(std::fabs(value), static_cast<int>(places));
  if (digits.size() <= places) digits.insert(0, places + 1 - digits.size(), '0');
  digits.insert(digits.size() - places, 1, separator);
  digits.erase(digits.find_last_not_of('0') + 1);
  if (digits.back() == separator) digits.pop_back();
  return value < 0 ? "-" + digits : digits;
}

double parseDecimal(std::string_view text) {
  const bool negative = takeSign(text);
  std::string plain = "0";
  bool inFraction = false;
  for (const char character : text) {
    if (isDigit(character)) {
      plain += character;
    } else if (!inFraction && (character == '.' || character == ',')) {
      plain += '.';
      inFraction = true;
    }
  }
  double value = 0;
  std::from_chars(plain.data(), plain.data() + plain.size(), value);
  return negative ? -value : value;
}

int32_t parseInteger(std::string_view text) {
  const bool negative = takeSign(text);
  uint32_t value = 0;
  for (const char character : text) {
    if (!isDigit(character)) break;
    value = value * 10 + (character - '0');
  }
  return static_cast<int32_t>(negative ? 0 - value : value);
}

}  // namespace text
