#include "apps/folionix/info/value_text.h"

#include <algorithm>

#include "base/text/number_text.h"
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

/// With the user's decimal point, as in lists of records.
CXString realText(double number) {
  std::string digits = text::exactDecimal(number);
  std::ranges::replace(digits, '.', oiuGetDecimalPtChar());
  return digits;
}

template <class Number>
std::optional<FieldValue> parseInteger(const tViewFieldInfo& field, const CXString& text) {
  const std::string plain = text.toUtf8();
  const bool isByteCount = field.interpretation == ValueInterpretation::kDataSize && !text::readInteger(plain);
  if (!isByteCount) {
    const auto number = text::readInteger(plain, text::NumberRest::kUnit);
    return number && std::in_range<Number>(*number) ? std::optional<FieldValue>(static_cast<Number>(*number))
                                                    : std::nullopt;
  }
  const uint64_t bytes = text.trimmed().byteCountFromString();
  const bool isNumber = text::readTypedDecimal(plain, text::NumberRest::kUnit).value_or(-1) >= 0;
  return isNumber && std::in_range<Number>(bytes) ? std::optional<FieldValue>(static_cast<Number>(bytes))
                                                  : std::nullopt;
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
      return text::readTypedDecimal(text.toUtf8(), text::NumberRest::kUnit);
    case BaseType::kDate:
      return oiuStrToTime(text, &time) ? std::optional<FieldValue>(DateValue{time}) : std::nullopt;
    default:
      return text;
  }
}

}  // namespace info
