#include "apps/folionix/find/value_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "apps/folionix/find/texts.h"
#include "base/error/error.h"
#include "base/language/language.h"
#include "base/text/number_text.h"
#include "base/time/date_only.h"
#include "base/time/time_text.h"
#include "base/time/time_value.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/database/string_list_table.h"
#include "operations/query/query_values.h"

namespace finding {
namespace {

using Stored = std::optional<CXString>;
using enum ValueInterpretation;

constexpr auto kTimeOnly = kPeriod;
constexpr char kResolutionUnit[] = "dpi";
constexpr int kHexadecimal = 16;

std::nullopt_t refuse(FindError error, const CXString& text) {
  fail(error, text);
  return std::nullopt;
}

/// Nothing unless the whole text is the number.
template <class Number, class... Base>
std::optional<Number> numberIn(const CXString& text, Base... base) {
  const std::string digits = text.trimmed().toUtf8();
  Number number{};
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number, base...);
  return error == std::errc() && end == digits.data() + digits.size() ? std::optional(number) : std::nullopt;
}

bool startsWithDigit(const CXString& text) { return !text.isEmpty() && text[0] >= u'0' && text[0] <= u'9'; }

CXString int64Text(int64_t value) {
  CXString text;
  uiuInt64ToString(value, &text);
  return text;
}

CXString dateText(uint32_t time, bool withTime) {
  const CXString text = oiuTimeToUniversalTimeStr(time);
  return withTime ? text : text.substring(0, text.indexOf(u' '));
}

CXString statisticsText(ThumbnailStatistics value) {
  return CXString::formatted(":%d:%d", value.mean, value.deviation);
}

CXString integerText(const Field& field, int32_t value) {
  CXString text(value);
  if (field.interpretation == kDateOnly) uiuDateOnlyToUniversalStr(value, &text);
  if (field.interpretation == kTimeOnly) uiuTimeOnlyToUniversalStr(value, &text);
  return text;
}

std::optional<QueryDate> dateIn(const CXString& text) {
  const ErrorSilencer silence;
  return parseDate(text);
}

// ---- From what the user has typed

bool isNumberWithUnit(const CXString& text) {
  return text::readTypedDecimal(text.toUtf8(), text::NumberRest::kUnit).has_value();
}

Stored storedInteger(const Field& field, const CXString& text) {
  uint32_t packed = 0;
  if (field.interpretation == kDateOnly) {
    return oiuStrToDateOnly(text, &packed) ? Stored(integerText(field, packed)) : refuse(FindError::kNotADate, text);
  }
  if (field.interpretation == kTimeOnly) {
    const bool read = oiuStrToTimeOnly(text, &packed) || uiuUniversalStrToTimeOnly(text, &packed);
    return read ? Stored(integerText(field, packed)) : refuse(FindError::kNotATime, text);
  }
  auto number = numberIn<int64_t>(text);
  if (!number && field.interpretation == kDataSize && startsWithDigit(text) && isNumberWithUnit(text)) {
    number = std::min<uint64_t>(text.byteCountFromString(), INT64_MAX);
  }
  if (number && field.type == BaseType::kInt64) return int64Text(*number);
  if (number && std::in_range<int32_t>(*number)) return CXString::fromNumber(*number);
  return refuse(FindError::kNotANumber, text);
}

Stored storedReal(const SearchScope& scope, const Field& field, const CXString& text) {
  if (field.interpretation == kLength && startsWithDigit(text) && isNumberWithUnit(text)) {
    return text::exactDecimal(text.measurementFromString(scope.unit(), 0));
  }
  CXString digits = text;
  if (field.interpretation == kResolution) digits.replaceAllSubstrings(kResolutionUnit, {});
  const auto number = text::readTypedDecimal(digits.toUtf8(), text::NumberRest::kNothing);
  return number ? Stored(text::exactDecimal(*number)) : refuse(FindError::kNotANumber, text);
}

Stored storedDate(const CXString& text) {
  const auto date = dateIn(text);
  if (!date) return refuse(FindError::kNotADate, text);
  // "$today" stays as it is, so that a saved query moves with the days.
  return text.startsWith("$") ? text : dateText(date->time, date->hasTimeOfDay);
}

Stored storedEntry(const SearchScope& scope, const Field& field, CXString text) {
  if (const auto color = field.interpretation == kLabel && text.startsWith("0x")
                             ? numberIn<int32_t>(text.substring(2), kHexadecimal)
                             : std::nullopt) {
    text = CXString(*color);
  }
  const std::vector<CXString> entries = scope.listEntries(field);
  for (const auto mode : {kCompareExact, kCompareIgnoreCase}) {
    const auto isMeant = [&](const CXString& entry) { return entry.trimmed().equals(text, mode); };
    if (const auto found = std::ranges::find_if(entries, isMeant); found != entries.end()) return *found;
  }
  return refuse(FindError::kNoSuchEntry, text);
}

Stored storedBoolean(const CXString& text) {
  constexpr QueryWord kWords[] = {kWordTrue, kWordFalse};
  const auto word = CParserLanguages(oiuGetModuleDefaultLanguage()).findWord(text, kWords);
  return word ? Stored(wordText(*word)) : refuse(FindError::kNoSuchEntry, text);
}

Stored storedThumbnail(const SearchScope& scope, const CXString& text) {
  auto statistics = statisticsIn(text);
  if (!statistics) statistics = scope.findReferenceRecord(text);
  return statistics ? Stored(statisticsText(*statistics)) : refuse(FindError::kNoReferenceRecord, text);
}

// ---- For the user

CXString withOwnPoint(CXString stored) {
  stored.replaceAllSubstrings(u".", CXString(std::string(1, oiuGetDecimalPtChar())));
  return stored;
}

/// May be rounded.
CXString friendlyText(const SearchScope& scope, const Field& field, const CXString& stored) {
  CXString text = stored;
  uint32_t packed = 0;
  if (field.type == BaseType::kDate) {
    const auto date = stored.startsWith("$") ? std::nullopt : dateIn(stored);
    if (date) text = date->hasTimeOfDay ? oiuTimeToStr(date->time) : oiuTimeToDateStr(date->time);
  } else if (field.type == BaseType::kReal) {
    text = withOwnPoint(stored);
    if (field.interpretation == kResolution) text += CXString(" ") + kResolutionUnit;
    if (field.interpretation == kLength) text.measurementToString(text::parseDecimal(stored.toUtf8()), scope.unit(), 0);
  } else if (field.interpretation == kDataSize) {
    if (const auto bytes = numberIn<uint64_t>(stored)) text.byteCountToString(*bytes);
  } else if (field.type == BaseType::kInt64) {
    text = CXString::fromNumber(uiuStringToInt64(stored));
  } else if (field.interpretation == kDateOnly && uiuUniversalStrToDateOnly(stored, &packed)) {
    oiuDateOnlyToStr(packed, &text);
  }
  return text;
}

CXString exactInches(const CXString& stored) {
  CXString oneInch;
  oneInch.measurementToString(1, MeasurementUnit::kInches, 0);
  return withOwnPoint(stored) + oneInch.substring(oneInch.indexOf(u' '));
}

Stored entryText(ICatalog* catalog, const Field& field, int32_t entry) {
  const auto layout = layoutOf(catalog, LayoutKind::kRecords);
  CInterfacePtr<IStringListTable> list;
  CXString text;
  bool exact = false;
  const bool found = layout && SUCCEEDED(layout->getStringListTable(field.uid, nullptr, list.out())) &&
                     SUCCEEDED(list->getStringByID(entry, oiuGetModuleDefaultLanguage(), &text, &exact));
  return found ? Stored(text) : std::nullopt;
}

}  // namespace

CXString wordText(QueryWord word) {
  CXString text;
  quGetComparisonIDString(word, oiuGetModuleDefaultLanguage(), &text);
  return text;
}

std::optional<ThumbnailStatistics> statisticsIn(const CXString& stored) {
  const int32_t second = stored.startsWith(":") ? stored.indexOf(u':', 1) : CXString::kNotFound;
  if (second == CXString::kNotFound) return std::nullopt;
  const auto mean = numberIn<int32_t>(stored.substring(1, second - 1));
  const auto deviation = numberIn<int32_t>(stored.substring(second + 1));
  return mean && deviation ? std::optional(ThumbnailStatistics{*mean, *deviation}) : std::nullopt;
}

Stored storedValue(const SearchScope& scope, const Field& field, const CXString& shown) {
  if (shown.isEmpty()) return refuse(FindError::kValueMissing, field.name);
  const CXString text = shown.trimmed();
  switch (field.type) {
    case BaseType::kBool:
      return storedBoolean(text);
    case BaseType::kInteger:
    case BaseType::kInt64:
      return storedInteger(field, text);
    case BaseType::kReal:
      return storedReal(scope, field, text);
    case BaseType::kDate:
      return storedDate(text);
    case BaseType::kPicture:
      return storedThumbnail(scope, shown);
    case BaseType::kStringList:
      return storedEntry(scope, field, text);
    default:
      return shown;
  }
}

CXString shownValue(const SearchScope& scope, const Field& field, const CXString& stored) {
  if (field.type == BaseType::kString) return stored;
  const ErrorSilencer silence;
  const CXString friendly = friendlyText(scope, field, stored);
  if (storedValue(scope, field, friendly) == stored) return friendly;
  if (field.interpretation == kLength) return exactInches(stored);
  return field.type == BaseType::kReal ? withOwnPoint(stored) : stored;
}

CXString initialValue(const Field& field) {
  const CXString today = dateText(oiuCurrentTime(), false);
  switch (field.type) {
    case BaseType::kBool:
      return wordText(kWordTrue);
    case BaseType::kInteger:
      return field.interpretation == kDateOnly ? today : integerText(field, 0);
    case BaseType::kInt64:
    case BaseType::kReal:
      return "0";
    case BaseType::kDate:
      return today;
    default:
      return {};
  }
}

Stored valueOfRecord(ICatalog* catalog, IAssetInformation* record, const Field& field) {
  const ErrorSilencer silence;
  const auto has = [record](const GUID& uid) {
    bool present = false;
    return SUCCEEDED(record->hasValue(uid, &present)) && present;
  };
  const auto read = [&]<class Value>(HRESULT (IAssetInformation::*get)(const GUID&, Value*), auto toText) -> Stored {
    Value value{};
    return SUCCEEDED((record->*get)(field.uid, &value)) ? Stored(toText(value)) : std::nullopt;
  };
  if (!has(field.uid)) return std::nullopt;
  switch (field.type) {
    case BaseType::kString:
      return read(&IAssetInformation::getString, std::identity());
    case BaseType::kBool:
      return read(&IAssetInformation::getBool, [](bool on) { return wordText(on ? kWordTrue : kWordFalse); });
    case BaseType::kInteger:
      return read(&IAssetInformation::getLong, [&](int32_t value) { return integerText(field, value); });
    case BaseType::kReal:
      return read(&IAssetInformation::getDouble, text::exactDecimal);
    case BaseType::kDate:
      return read(&IAssetInformation::getDate, [](uint32_t time) { return dateText(time, true); });
    case BaseType::kStringList:
      return read(&IAssetInformation::getStringListValue, [&](int32_t id) { return entryText(catalog, field, id); });
    case BaseType::kInt64: {
      const auto wide = queryInterface<IAssetInformation4>(record);
      int64_t value = 0;
      return wide && SUCCEEDED(wide->getLong64(field.uid, &value)) ? Stored(int64Text(value)) : std::nullopt;
    }
    case BaseType::kPicture: {
      using namespace record_field_uid;
      ThumbnailStatistics value;
      const bool measured = has(kThumbnailMean) && has(kThumbnailStddev) &&
                            SUCCEEDED(record->getLong(kThumbnailMean, &value.mean)) &&
                            SUCCEEDED(record->getLong(kThumbnailStddev, &value.deviation));
      return measured ? Stored(statisticsText(value)) : std::nullopt;
    }
    default:
      return std::nullopt;
  }
}

}  // namespace finding
