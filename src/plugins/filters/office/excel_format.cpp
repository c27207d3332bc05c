/*
 * Turns a number into text in two stages: picking the section of the format that suits the value,
 * then printing the value with that section's digits and literal text. Picking may also drop the
 * sign of the value and spell out a general format, so the later steps work on the changed value
 * and a copy of the section. A date is tried before a number. Among numbers a percent sign scales
 * first, then an exponent wins over a fraction, and a fraction that cannot be shown falls back to
 * decimals.
 */
#include "plugins/filters/office/excel_format.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

#include "plugins/filters/office/excel_date_format.h"
#include "plugins/filters/office/excel_format_text.h"

namespace {

using namespace excel_format;

constexpr std::u16string_view kDigitCodes = u"#0?";
/// Programs allow 255.
constexpr size_t kLongestFormat = 1024;
/// A double has no more.
constexpr int kMostDecimals = 30;

/// The number at the start of a text; 0 when there is none.
double leadingNumber(std::u16string_view text) {
  // from_chars accepts neither leading blanks nor a plus sign, so both are dropped here. When
  // nothing parses, the number keeps its 0.
  std::string plain;
  for (const char16_t c : text) {
    if (plain.empty() && (c == u' ' || c == u'+')) continue;
    if (c > u'~') break;
    plain += static_cast<char>(c);
  }
  double number = 0;
  std::from_chars(plain.data(), plain.data() + plain.size(), number);
  return number;
}

std::string print(double value, std::chars_format format, int decimals) {
  // The largest double has 309 digits before the point; with a sign, the point and 30 decimals
  // that makes 341 characters, which fit as long as the cap on decimals stays.
  std::array<char, 400> buffer;
  const auto end =
      std::to_chars(buffer.data(), buffer.data() + buffer.size(), value, format, std::min(decimals, kMostDecimals));
  return {buffer.data(), end.ptr};
}

// ---- The section for a value

/// Of a section such as `[>=100]0`; colours hold for no value.
bool conditionHolds(std::u16string_view section, double value) {
  const size_t start = section.rfind(u'[');
  const size_t end = section.rfind(u']');
  if (start == section.npos || end == section.npos || end < start) return false;
  const auto condition = section.substr(start + 1, end - start - 1);
  // Operators of two characters are tested before those of one, since `>=5` also starts with `>`.
  // Taking the smaller of 2 and the size keeps substr from throwing on a short condition.
  const double two = leadingNumber(condition.substr(std::min<size_t>(2, condition.size())));
  if (condition.starts_with(u">=")) return value >= two;
  if (condition.starts_with(u"<=")) return value <= two;
  if (condition.starts_with(u"<>")) return value != two;
  const double one = leadingNumber(condition.substr(std::min<size_t>(1, condition.size())));
  if (condition.starts_with(u"=")) return value == one;
  if (condition.starts_with(u">")) return value > one;
  return condition.starts_with(u"<") && value < one;
}

/// Numbers look the same in both: as many decimals as they need.
void spellOutGeneral(std::u16string& section) {
  constexpr std::u16string_view kAsNeeded = u"#.###############";
  constexpr std::u16string_view kGeneral = u"general";
  constexpr std::u16string_view kText = u"@";
  const auto live = livePositions(section);
  for (const std::u16string_view code : {kGeneral, kText}) {
    const auto found = std::ranges::search(section, code, {}, toSmall);
    const auto at = static_cast<size_t>(found.begin() - section.begin());
    // Only the first character can belong to a mark before it.
    if (found.empty() || !live[at + code.size() - 1]) continue;
    section.replace(at, code.size(), kAsNeeded);
    return;
  }
}

/// Whether the section for negative numbers spells out a sign before them, such as in `0;[Red]-0`.
bool hasMinus(std::u16string_view section) {
  constexpr std::u16string_view kValueCodes = u"#0?ymdhs";
  const auto live = livePositions(section);
  // A minus counts when it stands before the first value code, plain or behind a backslash. The
  // literal text of a section leaves out both kinds, so the value has to bring the sign itself.
  for (size_t i = 0; i < section.size(); ++i) {
    if (live[i] && isOneOf(toSmall(section[i]), kValueCodes)) return false;
    if (section[i] == u'-' && (live[i] || (i > 0 && section[i - 1] == u'\\'))) return true;
  }
  return false;
}

/// Takes the sign from a value whose section shows it in its own way.
std::u16string SelectFormatSection(std::u16string_view format, double& value) {
  const Pieces sections = splitAt(format, u";");
  auto chosen = std::ranges::find_if(sections, [&](auto section) { return conditionHolds(section, value); });
  if (chosen == sections.end()) {
    chosen = sections.begin();
    if (value < 0 && sections.size() > 1) {
      ++chosen;
      // `(0.00)` shows -2 as (2.00), so the sign goes; `-0.00` keeps it, as its minus comes from
      // the printed number.
      if (!hasMinus(*chosen)) value = -value;
    } else if (value == 0 && sections.size() > 2) {
      chosen += 2;
    }
  }
  std::u16string section(*chosen);
  spellOutGeneral(section);
  return section;
}

// ---- Numbers

size_t leadingDigitCodes(std::u16string_view piece) {
  return std::min(piece.find_first_not_of(kDigitCodes), piece.size());
}

std::u16string formatScientific(std::u16string_view section, double value) {
  const Pieces pieces = splitAt(section, u"Ee");
  std::string text = print(value, std::chars_format::scientific, static_cast<int>(leadingDigitCodes(pieces[0])));
  // Exponents have three digits.
  if (const size_t exponent = text.rfind('e'); exponent != text.npos && text.size() - exponent < 5) {
    // to_chars writes at least two digits, so `1.2e+04` becomes `1.2e+004`; the offset of 2 steps
    // over the e and its sign.
    text.insert(exponent + 2, "0");
  }
  return wrap(text, pieces);
}

/// Nothing when the section leaves the denominator open, which is then shown as a decimal.
std::optional<std::u16string> formatFraction(std::u16string_view section, double value) {
  const Pieces pieces = splitAt(section, u"/");
  const double wanted = pieces.size() < 2 || pieces[1].find(u'?') != section.npos ? 0 : leadingNumber(pieces[1]);
  constexpr double kLargest = 0x1p52;
  // Written as a negation so that a value that is no number fails too. Below 2^52 a double still
  // has room for halves, which the rounding needs, and the product fits an int64_t.
  if (!(wanted >= 1 && wanted <= INT32_MAX && std::abs(value * wanted) < kLargest)) return std::nullopt;

  const auto denominator = static_cast<int64_t>(wanted);
  // Rounds to the nearest part: 3.125 in eighths gives 25, that is 3 whole and 1/8. The rest is
  // not reduced, so 0.5 shows as 4/8.
  const auto numerator = static_cast<int64_t>(std::abs(value * static_cast<double>(denominator)) + 0.5);
  const int64_t whole = numerator / denominator;
  const int64_t rest = numerator % denominator;
  std::string text = value < 0 && numerator != 0 ? "-" : "";
  if (whole != 0 || rest == 0) text += std::to_string(whole);
  if (whole != 0 && rest != 0) text += ' ';
  if (rest != 0) text += std::to_string(rest) + '/' + std::to_string(denominator);
  return wrap(text, pieces);
}

int neededDecimals(double value, int most) {
  double scaled = std::abs(value);
  // Each step scales the value afresh, so rounding errors do not add up. 0.25 becomes 2.5 and then
  // 25, a whole number, which gives 2 decimals.
  for (int decimals = 0; decimals < most; ++decimals, scaled = std::abs(value) * std::pow(10, decimals)) {
    if (scaled == std::trunc(scaled)) return decimals;
  }
  return most;
}

size_t countCodes(std::u16string_view piece, std::u16string_view codes) {
  const auto live = livePositions(piece);
  size_t count = 0;
  for (size_t i = 0; i < piece.size(); ++i) count += live[i] && isOneOf(piece[i], codes);
  return count;
}

/// Postal codes such as 01067 have a zero in the format for each digit.
std::string withLeadingZeros(std::string number, std::u16string_view codes) {
  const size_t start = number.starts_with('-');
  const size_t digits = std::min(number.find('.'), number.size()) - start;
  const size_t wanted = countCodes(codes, u"0");
  // Zeros go behind the minus: for `000.0`, -5.2 has one digit before the point and wants three,
  // which gives -005.2. The inner min keeps the unsigned difference from wrapping when there are
  // digits enough.
  return number.insert(start, wanted - std::min(digits, wanted), '0');
}

std::u16string formatDecimal(std::u16string_view section, double value) {
  const Pieces pieces = splitAt(section, containsCode(section, u'/') ? u"/" : u".");
  if (pieces.size() == 1) {
    // to_chars rounds an exact half to the even neighbour, so 2.5 would give 2; std::round makes
    // it 3. The minus is put back by hand, so -0.3 shows as -0.
    const std::string digits = print(std::round(std::abs(value)), std::chars_format::fixed, 0);
    return wrap(withLeadingZeros(value < 0 ? "-" + digits : digits, section), pieces);
  }
  const int least = static_cast<int>(std::min<size_t>(countCodes(pieces[1], u"0?"), kMostDecimals));
  const int most = std::min(static_cast<int>(leadingDigitCodes(pieces[1])), kMostDecimals);
  std::string text = print(value, std::chars_format::fixed, std::max(least, neededDecimals(value, most)));
  // Rounding can leave zeros that the format does not ask for: 1.999 under `#.##` prints as 2.00,
  // is cut to `2.` and then loses its point.
  if (const size_t point = text.find('.'); point != text.npos) {
    while (text.size() > point + 1 + least && text.ends_with('0')) text.pop_back();
    if (text.ends_with('.')) text.pop_back();
  }
  return wrap(withLeadingZeros(text, pieces[0]), pieces);
}

std::u16string FormatExcelNumberSection(std::u16string_view section, double value) {
  if (containsCode(section, u'%')) value *= 100;
  if (containsCode(section, u'e')) return formatScientific(section, value);
  if (containsCode(section, u'/')) {
    if (const auto fraction = formatFraction(section, value)) return *fraction;
  }
  return formatDecimal(section, value);
}

}  // namespace

std::optional<std::u16string> FormatExcelNumber(ExcelDates dates, std::u16string_view format, double value) {
  const std::u16string section = SelectFormatSection(format.substr(0, kLongestFormat), value);
  if (const auto date = FormatExcelDateTime(dates, section, value)) return date;
  const std::u16string number = FormatExcelNumberSection(section, value);
  return number.empty() ? std::nullopt : std::optional(number);
}
