/*
 * Turns numbers into decimal text and reads them back, strictly or leniently. The read functions
 * trim blanks and go through readNumber, which answers nothing unless the whole text is a number,
 * with a unit behind it if allowed. The parse functions take what digits they find and answer 0
 * when there are none. parseInteger64 joins both: it tries the strict readers first and falls back
 * to the stored form of 64-bit fields.
 */
#include "base/text/number_text.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

#include "base/text/cxstring.h"
#include "platform/system/user_locale.h"

namespace {

constexpr int kMaxDecimals = 100;
constexpr std::string_view kBlanks = " \t\r\n";
constexpr std::string_view kDigits = "0123456789";
/// The first that 64 bits can't hold.
constexpr double kInt64Limit = 0x1p63;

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
  // Adding a half and cutting off the fraction rounds: 1.25 with one decimal becomes 12.5, then
  // 13. Larger products don't fit 64 bits and go through to_chars.
  if (scaled < 0x1p63) return std::to_string(static_cast<int64_t>(scaled + 0.5));

  std::array<char, 512> buffer;
  const auto end = std::to_chars(buffer.begin(), buffer.end(), magnitude, std::chars_format::fixed, decimals).ptr;
  std::string digits(buffer.begin(), end);
  std::erase(digits, '.');
  return digits;
}

bool isLetter(char character) { return (character | 0x20) >= 'a' && (character | 0x20) <= 'z'; }

/// A unit may have digits behind its letters, as "cm2" and the picas of "5p06" do.
bool isUnit(std::string_view text) {
  for (size_t at = text.find_first_of(kDigits); at != text.npos; at = text.find_first_of(kDigits, at)) {
    // Digits must follow a letter, so " 200" left over from "1 200" is no unit.
    if (at == 0 || !isLetter(text[at - 1])) return false;
    at = std::min(text.find_first_not_of(kDigits, at), text.size());
  }
  return true;
}

/// As in "2e5", whose end would pass for a unit.
bool hasExponent(std::string_view text) {
  const size_t mark = text.find_first_not_of("+-.,0123456789");
  if (mark == text.npos || (text[mark] | 0x20) != 'e') return false;
  const size_t exponent = text.find_first_not_of("+-", mark + 1);
  return exponent != text.npos && isDigit(text[exponent]);
}

template <class Number>
std::optional<Number> readNumber(std::string_view text, text::NumberRest allowed) {
  // from_chars refuses a plus sign. That of "+-5" stays, so that the text fails instead of reading
  // as -5.
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  Number number{};
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc()) return std::nullopt;
  text.remove_prefix(end - text.data());
  const bool isWhole = text.empty() || (allowed == text::NumberRest::kUnit && isUnit(text));
  return isWhole ? std::optional(number) : std::nullopt;
}

std::string_view withoutBlanks(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
  return text.substr(0, text.find_last_not_of(kBlanks) + 1);
}

/// Whether the comma or point stands where one divides thousands.
bool dividesGroups(std::string_view text, size_t separator) {
  constexpr size_t kGroup = 3;
  const size_t first = text.find_first_of(kDigits);
  const size_t end = std::min(text.find_first_not_of(kDigits, separator + 1), text.size());
  // "1,200" has one to three digits before the comma and exactly three behind it; "0,125" and
  // "1234,567" do not pass. Without a digit, first is npos and the first test fails before
  // text[first] is read.
  return first < separator && separator - first <= kGroup && text[first] != '0' && end - separator - 1 == kGroup;
}

}  // namespace

char oiuGetDecimalPtChar() { return platform::userLocale().decimalPoint; }

// -1 becomes "-18446744073709551615"; uiuStringToInt64 skips the sign and casts the same 64 bits
// back to -1.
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
  // Ensures a digit before the separator: 0.05 with two places comes as "5" and is padded to
  // "005", which ends as "0.05".
  if (digits.size() <= places) digits.insert(0, places + 1 - digits.size(), '0');
  // Inserted even for no places, as it keeps the next step from eating the zeros of 100.
  digits.insert(digits.size() - places, 1, separator);
  digits.erase(digits.find_last_not_of('0') + 1);
  if (digits.back() == separator) digits.pop_back();
  return value < 0 ? "-" + digits : digits;
}

std::string exactDecimal(double value) {
  if (!std::isfinite(value)) return {};
  std::array<char, 512> buffer;
  return {buffer.begin(), std::to_chars(buffer.begin(), buffer.end(), value, std::chars_format::fixed).ptr};
}

std::optional<int64_t> readInteger(std::string_view text, NumberRest rest) {
  const std::string_view plain = withoutBlanks(text);
  // Direct reading keeps all 64 bits, which a detour by double would round beyond 2^53.
  if (!hasExponent(plain)) return readNumber<int64_t>(plain, rest);
  const auto number = readDecimal(plain, rest);
  // "25e-1" is 2.5 and gives nothing; the limit keeps the cast in range.
  const bool isWhole = number && std::trunc(*number) == *number && std::fabs(*number) < kInt64Limit;
  return isWhole ? std::optional(static_cast<int64_t>(*number)) : std::nullopt;
}

std::optional<double> readDecimal(std::string_view text, NumberRest rest, char decimalPoint) {
  std::string plain(withoutBlanks(text));
  const size_t separator = plain.find_first_of(".,");
  if (separator != plain.npos && plain[separator] == ',') {
    // With '.' as decimal point "1,200" gives nothing, with ',' it is 1.2; "1,5" is 1.5 for both.
    if (decimalPoint != ',' && dividesGroups(plain, separator)) return std::nullopt;
    plain[separator] = '.';
  }
  const auto number = readNumber<double>(plain, rest);
  // from_chars also reads "inf" and "nan".
  return number && std::isfinite(*number) ? number : std::nullopt;
}

std::optional<double> readTypedDecimal(std::string_view text, NumberRest rest, char decimalPoint) {
  const std::string_view plain = withoutBlanks(text);
  const size_t separator = plain.find_first_of(".,");
  // Does for the point what readDecimal does for the comma: with a decimal comma, "1.250" gives
  // nothing, while "1.25" is 1.25.
  const bool isGrouped = separator != plain.npos && plain[separator] != decimalPoint && dividesGroups(plain, separator);
  return isGrouped ? std::nullopt : readDecimal(plain, rest, decimalPoint);
}

double parseDecimal(std::string_view text) {
  const bool negative = takeSign(text);
  std::string plain = "0";
  bool inFraction = false;
  for (const char character : text) {
    if (isDigit(character)) {
      plain += character;
    } else if (!inFraction && (character == '.' || character == ',')) {
      // Later marks are skipped: "-1.234,5 mm" collects "01.2345" and gives -1.2345.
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
  // Unsigned, so that too many digits wrap instead of overflowing a signed type.
  uint32_t value = 0;
  for (const char character : text) {
    if (!isDigit(character)) break;
    value = value * 10 + (character - '0');
  }
  return static_cast<int32_t>(negative ? 0 - value : value);
}

int64_t parseInteger64(std::string_view text) {
  if (const auto number = readInteger(text, NumberRest::kUnit)) return *number;
  // "12.7" is cut to 12. The '.' makes "1,200" count as grouped in any locale, so it falls through
  // to the digits and gives 1200. "-18446744073709551615" is out of range for readInteger and ends
  // there too, as -1.
  const auto decimal = text.find_first_of(".,") == text.npos ? std::nullopt : readDecimal(text, NumberRest::kUnit, '.');
  return decimal && std::fabs(*decimal) < kInt64Limit ? static_cast<int64_t>(*decimal)
                                                      : uiuStringToInt64(CXString(text));
}

}  // namespace text
