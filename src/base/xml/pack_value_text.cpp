/*
 * Converts the data of a value pack to text and back, in a form chosen by the type. Numbers,
 * booleans and GUIDs become tokens with a space between them, strings pass through in pieces, and
 * other types become hex. Formatting hands its pieces to a callback, so a long value need not
 * exist as one string, while parsing takes the whole text and makes a new pack. Parsing is looser
 * than formatting: it takes any run of separators, lower-case hex and numbers with a trailing
 * rest.
 */
#include "base/xml/pack_value_text.h"

#include <algorithm>
#include <charconv>
#include <clocale>
#include <cmath>
#include <cstdlib>
#include <limits>

#include "base/text/utf8.h"

namespace pack_form {
namespace {

using Emit = std::function<void(std::u16string_view)>;

constexpr size_t kBytesPerLine = 128;
constexpr size_t kUnitsPerPiece = 100;
// Fixed values have 16 fraction bits: 98304 / 65536 is 1.5.
constexpr int32_t kFixedOne = 65536;
// With the digit before the point this makes 17 significant digits, enough to restore any finite
// double exactly.
constexpr int kFloatDecimals = 16;
constexpr int kFixedDecimals = 12;
constexpr double kLowestInt32 = std::numeric_limits<int32_t>::min();
constexpr double kHighestInt32 = std::numeric_limits<int32_t>::max();
constexpr std::string_view kSeparators = " \t\r\n";

std::string formatNumber(double value, int decimals) {
  // Whole numbers in the int32 range are written plainly, so 2 gives "2". The rest is scientific:
  // 0.5 gives "5.0000000000000000e-01", and 3e9 is whole but too large for the short form. NaN
  // fails the comparisons and so does not reach the cast.
  if (value >= kLowestInt32 && value <= kHighestInt32 && value == std::trunc(value)) {
    return std::to_string(static_cast<int32_t>(value));
  }
  // The longest finite result has 24 characters: a sign, 17 digits, the point, and an exponent
  // such as "e-324".
  char text[32];
  return {text, std::to_chars(text, std::end(text), value, std::chars_format::scientific, decimals).ptr};
}

std::string formatInteger(int64_t value) { return std::to_string(value); }
std::string formatFloat(double value) { return formatNumber(value, kFloatDecimals); }
std::string formatFixed(int32_t value) { return formatNumber(static_cast<double>(value) / kFixedOne, kFixedDecimals); }
std::string formatBool(uint8_t value) { return value ? "true" : "false"; }
std::string formatGuid(const GUID& value) { return value.toString(); }

template <class T, class Format>
void formatArray(PackView leaf, Format format, const Emit& emit) {
  std::string separator;
  // The separator is empty before the first value and a space before each later one.
  for (const T& value : leaf.asArray<T>()) emit(text::fromUtf8(std::exchange(separator, " ") + format(value)));
}

void formatString(PackView leaf, const Emit& emit) {
  const std::vector<char16_t> units = leaf.asArray<char16_t>();
  for (std::u16string_view rest(units.data(), units.size()); !rest.empty();) {
    size_t count = std::min(rest.size(), kUnitsPerPiece);
    // A piece that would end between the halves of a surrogate pair is cut to 99 units, and the
    // pair opens the next piece. A high surrogate at the very end of the string goes out as it is.
    if (count < rest.size() && text::isHighSurrogate(rest[count - 1])) --count;
    emit(rest.substr(0, count));
    rest.remove_prefix(count);
  }
}

void formatBytes(ByteSpan bytes, const Emit& emit) {
  for (size_t start = 0; start < bytes.size(); start += kBytesPerLine) {
    // Up to 128 bytes stay on one line without a break. With 129, each line starts with a line
    // feed: one of 256 digits, then one of two. parseBytes passes over the breaks.
    std::string line = bytes.size() > kBytesPerLine ? "\n" : "";
    for (const uint8_t byte : bytes.subspan(start, std::min(kBytesPerLine, bytes.size() - start)))
      appendHex(line, byte);
    emit(text::fromUtf8(line));
  }
}

/// Wraps around instead of overflowing.
uint64_t parseInteger(std::string_view token) {
  const bool negative = token.starts_with('-');
  if (negative || token.starts_with('+')) token.remove_prefix(1);
  uint64_t value = 0;
  // Stops at the first character that is no digit, so "3x" gives 3 and "y" gives 0.
  for (const char digit : token.substr(0, token.find_first_not_of("0123456789"))) value = value * 10 + (digit - '0');
  // Negating modulo 2^64 gives the two's complement bits, so even INT64_MIN comes back right,
  // although its digits alone exceed int64_t.
  return negative ? -value : value;
}

double parseFloat(std::string_view token) {
  // strtod would follow the process locale, in which the decimal separator may differ. This one is
  // created on first use and kept.
  static const locale_t kNeutralLocale = newlocale(LC_NUMERIC_MASK, "C", nullptr);
  std::string number(token);
  std::ranges::replace(number, ',', '.');
  return strtod_l(number.c_str(), nullptr, kNeutralLocale);
}

int32_t parseFixed(std::string_view token) {
  // Rounding finds the nearest raw unit again after the decimal text: "-1,5" gives -98304. A value
  // out of range is clamped, so "1e99" gives INT32_MAX. NaN is handled separately because its
  // conversion to an integer is undefined.
  const double scaled = std::round(parseFloat(token) * kFixedOne);
  return std::isnan(scaled) ? 0 : static_cast<int32_t>(std::clamp(scaled, kLowestInt32, kHighestInt32));
}

// Case matters, and "TRUE" or "1" reads as false.
bool parseBool(std::string_view token) { return token == "true"; }

/// A text of separators alone counts as one empty token.
template <class T, class Parse>
Pack parseArray(FourCC type, std::u16string_view units, Parse parse) {
  const std::string whole = text::toUtf8(units);
  std::vector<T> values;
  for (size_t start = whole.find_first_not_of(kSeparators); start != std::string::npos;) {
    // For the last token this is npos: substr then takes the rest, and the next search finds
    // nothing and ends the loop.
    const size_t end = whole.find_first_of(kSeparators, start);
    // The cast keeps the low bits of an integer, so 65537 read as int16_t is 1.
    values.push_back(static_cast<T>(parse(std::string_view(whole).substr(start, end - start))));
    start = whole.find_first_not_of(kSeparators, end);
  }
  // A single space read as int32_t gives one 0, while an empty text gives an empty array.
  if (values.empty() && !whole.empty()) values.push_back(static_cast<T>(parse({})));
  return Pack::of(type, bytesOf(values));
}

Pack parseGuids(std::u16string_view units) {
  bool wellFormed = true;
  Pack guids = parseArray<GUID>(pack_type::kGuid, units, [&](std::string_view token) {
    const auto id = GUID::parse(token);
    // The callback must return some GUID, so the failure is kept in a flag and the finished array
    // is dropped afterwards.
    wellFormed &= id.has_value();
    return id.value_or(GUID_NULL);
  });
  return wellFormed ? std::move(guids) : Pack();
}

Pack parseBytes(FourCC type, std::u16string_view units) {
  std::vector<uint8_t> bytes;
  bytes.reserve(units.size() / 2);
  std::optional<uint8_t> high;
  for (const char16_t unit : units) {
    const auto digit = hexValue(unit);
    // Other characters are passed over wherever they stand, even between the two digits of a byte:
    // "a B-c0 f" gives AB C0. The last digit has no partner and is dropped.
    if (!digit) continue;
    if (high) bytes.push_back(*high << 4 | *digit);
    high = high ? std::nullopt : digit;
  }
  return Pack::of(type, bytes);
}

}  // namespace

// A type without a case, such as kText, is written as hex. The cases must match those of
// parseValue, or a value would be read in another form than it was written in.
void formatValue(PackView leaf, const Emit& emit) {
  switch (leaf.type()) {
    case pack_type::kShort:
      return formatArray<int16_t>(leaf, formatInteger, emit);
    case pack_type::kLong:
      return formatArray<int32_t>(leaf, formatInteger, emit);
    case pack_type::kInt64:
      return formatArray<int64_t>(leaf, formatInteger, emit);
    case pack_type::kDouble:
      return formatArray<double>(leaf, formatFloat, emit);
    case pack_type::kFixed:
      return formatArray<int32_t>(leaf, formatFixed, emit);
    case pack_type::kBool:
      return formatArray<uint8_t>(leaf, formatBool, emit);
    case pack_type::kGuid:
      return formatArray<GUID>(leaf, formatGuid, emit);
    case pack_type::kUnicode:
      return formatString(leaf, emit);
    default:
      return formatBytes(leaf.data(), emit);
  }
}

Pack parseValue(FourCC type, std::u16string_view text) {
  switch (type) {
    case pack_type::kShort:
      return parseArray<int16_t>(type, text, parseInteger);
    case pack_type::kLong:
      return parseArray<int32_t>(type, text, parseInteger);
    case pack_type::kInt64:
      return parseArray<int64_t>(type, text, parseInteger);
    case pack_type::kDouble:
      return parseArray<double>(type, text, parseFloat);
    case pack_type::kFixed:
      return parseArray<int32_t>(type, text, parseFixed);
    case pack_type::kBool:
      return parseArray<uint8_t>(type, text, parseBool);
    case pack_type::kGuid:
      return parseGuids(text);
    case pack_type::kUnicode:
      // Taken unit for unit, so spaces and line breaks at the ends belong to the string.
      return Pack::of(type, bytesOf(text));
    default:
      return parseBytes(type, text);
  }
}

std::optional<uint8_t> hexValue(char16_t digit) {
  if (digit >= u'0' && digit <= u'9') return digit - u'0';
  if (digit >= u'A' && digit <= u'F') return digit - u'A' + 10;
  if (digit >= u'a' && digit <= u'f') return digit - u'a' + 10;
  return std::nullopt;
}

void appendHex(std::string& text, uint8_t byte) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  text += kDigits[byte >> 4];
  text += kDigits[byte & 0xF];
}

}  // namespace pack_form
