#include "apps/folionix/info/value_text.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

#include "base/time/time_text.h"

namespace info {
namespace {

std::optional<int64_t> byteCountOf(const tViewFieldInfo& field, const FieldValue& value) {
  if (field.interpretation != ValueInterpretation::kDataSize) return std::nullopt;
  int64_t count = -1;
  if (const auto* narrow = std::get_if<int32_t>(&value)) count = *narrow;
  if (const auto* wide = std::get_if<int64_t>(&value)) count = *wide;
  return count >= 0 ? std::optional(count) : std::nullopt;
}

CXString integerText(const tViewFieldInfo& field, int32_t number) {
  CXString text;
  if (field.interpretation == kDateOnly && oiuDateOnlyToStr(number, &text)) return text;
  if (field.interpretation == kTimeOnly && oiuTimeOnlyToStr(number, &text)) return text;
  return CXString::fromNumber(number);
}

CXString realText(double number) {
  std::array<char, 32> digits{};
  return std::string_view(digits.data(), std::to_chars(digits.begin(), digits.end(), number).ptr);
}

/// What follows the number is ignored.
template <class Number>
std::optional<Number> leadingNumber(const CXString& text) {
  std::string digits = text.trimmed().toUtf8();
  if (digits.starts_with('+')) digits.erase(0, 1);
  if (std::is_floating_point_v<Number> && digits.find('.') == std::string::npos) std::ranges::replace(digits, ',', '.');
  Number number{};
  if (std::from_chars(digits.data(), digits.data() + digits.size(), number).ec != std::errc()) return std::nullopt;
  return std::isfinite(number) ? std::optional(number) : std::nullopt;
}

template <class Number>
std::optional<FieldValue> parseInteger(const tViewFieldInfo& field, const CXString& text) {
  const auto plain = leadingNumber<Number>(text);
  const bool hasUnit = !plain || CXString::fromNumber(*plain) != text.trimmed();
  if (field.interpretation != ValueInterpretation::kDataSize || !hasUnit) return plain;
  const uint64_t bytes = text.trimmed().byteCountFromString();
  if (leadingNumber<double>(text).value_or(-1) < 0 || !std::in_range<Number>(bytes)) return std::nullopt;
  return static_cast<Number>(bytes);
}

}  // namespace

CXString roundedValueString(const tViewFieldInfo& field, const FieldValue& value) {
  const auto bytes = byteCountOf(field, value);
  if (!bytes) return GetFieldValueString(field, value);
  CXString text;
  text.byteCountToString(*bytes);
  return text;
}

CXString GetFieldValueString(const tViewFieldInfo& field, const FieldValue& value) {
  if (const auto bytes = byteCountOf(field, value)) {
    const CXString rounded = roundedValueString(field, value);
    return std::cmp_equal(rounded.byteCountFromString(), *bytes) ? rounded : CXString::fromNumber(*bytes);
  }
  if (const auto* text = std::get_if<CXString>(&value)) return *text;
  if (const auto* number = std::get_if<int32_t>(&value)) return integerText(field, *number);
  if (const auto* number = std::get_if<int64_t>(&value)) return CXString::fromNumber(*number);
  if (const auto* number = std::get_if<double>(&value)) return realText(*number);
  if (const auto* date = std::get_if<DateValue>(&value)) return oiuTimeToStr(date->seconds);
  return {};
}

std::optional<FieldValue> parseFieldValue(const tViewFieldInfo& field, const CXString& text) {
  uint32_t time = 0;
  const auto timeIf = [&time](bool parsed) {
    return parsed ? std::optional<FieldValue>(static_cast<int32_t>(time)) : std::nullopt;
  };
  switch (field.type) {
    case BaseType::kInteger:
      if (field.interpretation == kDateOnly) return timeIf(oiuStrToDateOnly(text, &time));
      if (field.interpretation == kTimeOnly) return timeIf(oiuStrToTimeOnly(text, &time));
      return parseInteger<int32_t>(field, text);
    case BaseType::kInt64:
      return parseInteger<int64_t>(field, text);
    case BaseType::kReal:
      return leadingNumber<double>(text);
    case BaseType::kDate:
      return oiuStrToTime(text, &time) ? std::optional<FieldValue>(DateValue{time}) : std::nullopt;
    default:
      return text;
  }
}

}  // namespace info
