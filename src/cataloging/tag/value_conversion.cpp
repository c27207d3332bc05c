#include "cataloging/tag/value_conversion.h"

#include <algorithm>
#include <cmath>

#include "base/error/error.h"
#include "base/language/language.h"
#include "base/resources/module_resources.h"
#include "base/text/number_text.h"
#include "base/time/time_text.h"
#include "cataloging/run/cataloging_error.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/database/string_list_table.h"

namespace cataloging {
namespace {

constexpr uint32_t kDecimalsOfReals = 4;

/// Towards zero. Numbers from files may lie outside any integer's range.
int64_t truncated(double value) {
  constexpr double kLimit = 9e18;
  return std::isnan(value) ? 0 : static_cast<int64_t>(std::clamp(value, -kLimit, kLimit));
}

/// What is no entry of the list is left out, unless nothing else is there.
bool writeListEntriesNamed(IAssetInformation* record, ITableLayout* layout, const tFieldMapEntry& target,
                           const CXString& text) {
  CInterfacePtr<IStringListTable> list;
  if (FAILED(layout->getStringListTable(target.field, nullptr, list.out()))) return false;
  std::vector<int32_t> entries;
  for (const CXString& name : target.takesSeveralEntries ? splitLines(text) : std::vector{text}) {
    const auto entry = findListEntry(list, name, uiuGetModuleDefaultLanguage());
    if (entry && std::ranges::count(entries, *entry) == 0) entries.push_back(*entry);
  }
  if (entries.empty()) return fail(CatalogingError::kTextNotConvertible, text);
  return target.takesSeveralEntries ? writeIntegers(record, target, entries)
                                    : SUCCEEDED(record->setStringListValue(target.field, entries.front()));
}

}  // namespace

bool textToBool(const CXString& text) {
  if (text.isEmpty() || text == u"0") return false;
  for (int32_t index = 0; index < uiuGetLanguageCount(); ++index) {
    const auto word = CXString::fromRsrc(GetModuleRsrcFile(), static_cast<uint32_t>(CatalogingText::kFalse),
                                         uiuGetIndLanguage(index));
    if (text.equals(word, kCompareIgnoreCase)) return false;
  }
  return true;
}

CXString boolToText(bool value) { return moduleString(value ? CatalogingText::kTrue : CatalogingText::kFalse); }

CXString joinNumbers(std::span<const int32_t> numbers) {
  CXString text;
  for (const int32_t number : numbers) {
    if (!text.isEmpty()) text += u',';
    text += CXString(number);
  }
  return text;
}

std::vector<CXString> splitLines(const CXString& text) {
  std::vector<CXString> lines;
  for (std::u16string_view rest = text; !rest.empty();) {
    const std::u16string_view line = rest.substr(0, rest.find_first_of(u"\r\n"));
    if (!line.empty()) lines.emplace_back(line);
    rest.remove_prefix(std::min(line.size() + 1, rest.size()));
  }
  return lines;
}

CXString linesWithout(const CXString& lines, const CXString& others) {
  const std::vector<CXString> dropped = splitLines(others);
  CXString rest;
  for (const CXString& line : splitLines(lines)) {
    if (std::ranges::count(dropped, line) == 0) rest += rest.isEmpty() ? line : u"\r" + line;
  }
  return rest;
}

CXString linesWithEdits(const CXString& lines, const CXString& before, const CXString& after) {
  if (splitLines(lines) == splitLines(before)) return after;
  const CXString kept = linesWithout(lines, linesWithout(before, after));
  const CXString added = linesWithout(after, before + u'\r' + lines);
  return kept.isEmpty() || added.isEmpty() ? kept + added : kept + u'\r' + added;
}

std::optional<int32_t> findListEntry(IStringListTable* list, const CXString& text, uint8_t language) {
  int32_t count = 0;
  if (FAILED(list->countStrings(&count))) return std::nullopt;
  for (int32_t position = 0; position < count; ++position) {
    int32_t id = 0;
    CXString name;
    if (SUCCEEDED(list->getStringAt(position, language, &id, &name, nullptr)) && name == text) return id;
  }
  return std::nullopt;
}

std::vector<CXString> linesBesideList(ITableLayout* layout, const GUID& field, const CXString& text) {
  std::vector<CXString> lines = splitLines(text);
  CInterfacePtr<IStringListTable> list;
  if (SUCCEEDED(layout->getStringListTable(field, nullptr, list.out()))) {
    std::erase_if(lines, [&](const CXString& line) {
      return findListEntry(list, line, uiuGetModuleDefaultLanguage()).has_value();
    });
  }
  return lines;
}

CXString listEntryText(ITableLayout* layout, const GUID& field, int32_t entry) {
  const ErrorSilencer quiet;
  CInterfacePtr<IStringListTable> list;
  CXString text;
  if (SUCCEEDED(layout->getStringListTable(field, nullptr, list.out()))) {
    list->getStringByID(entry, uiuGetModuleDefaultLanguage(), &text, nullptr);
  }
  return text;
}

bool writeBool(IAssetInformation* record, const tFieldMapEntry& target, bool value) {
  if (target.type == BaseType::kString) return SUCCEEDED(record->setString(target.field, boolToText(value)));
  return writeInteger(record, target, value);
}

bool writeInteger(IAssetInformation* record, const tFieldMapEntry& target, int64_t value) {
  switch (target.type) {
    case BaseType::kString:
      return SUCCEEDED(record->setString(target.field, CXString::fromNumber(value)));
    case BaseType::kBool:
      return SUCCEEDED(record->setBool(target.field, value != 0));
    case BaseType::kInteger:
      return SUCCEEDED(record->setLong(target.field, static_cast<int32_t>(value)));
    case BaseType::kReal:
      return SUCCEEDED(record->setDouble(target.field, static_cast<double>(value)));
    case BaseType::kInt64: {
      const auto wide = queryInterface<IAssetInformation4>(record);
      return wide && SUCCEEDED(wide->setLong64(target.field, value));
    }
    default:
      return fail(CatalogingError::kWrongFieldType);
  }
}

bool writeIntegers(IAssetInformation* record, const tFieldMapEntry& target, std::span<const int32_t> values) {
  switch (target.type) {
    case BaseType::kString:
      return SUCCEEDED(record->setString(target.field, joinNumbers(values)));
    case BaseType::kBool:
      return SUCCEEDED(record->setBool(target.field, !values.empty()));
    case BaseType::kInteger:
    case BaseType::kReal:
      return values.empty() || writeInteger(record, target, values.front());
    case BaseType::kStringList: {
      const auto lists = queryInterface<IAssetInformation4>(record);
      return lists &&
             SUCCEEDED(lists->setStringListValues(target.field, values.data(), static_cast<int32_t>(values.size())));
    }
    default:
      return fail(CatalogingError::kWrongFieldType);
  }
}

bool writeReal(IAssetInformation* record, const tFieldMapEntry& target, double value) {
  switch (target.type) {
    case BaseType::kString: {
      CXString text;
      text.floatToString(value, kDecimalsOfReals);
      return SUCCEEDED(record->setString(target.field, text));
    }
    case BaseType::kBool:
      return SUCCEEDED(record->setBool(target.field, value != 0));
    case BaseType::kReal:
      return SUCCEEDED(record->setDouble(target.field, value));
    default:
      return writeInteger(record, target, truncated(value));
  }
}

bool writeDate(IAssetInformation* record, const tFieldMapEntry& target, uint32_t time) {
  if (target.type == BaseType::kString) return SUCCEEDED(record->setString(target.field, oiuTimeToStr(time)));
  if (target.type == BaseType::kDate) return SUCCEEDED(record->setDate(target.field, time));
  return fail(CatalogingError::kWrongFieldType);
}

bool writeText(IAssetInformation* record, ITableLayout* layout, const tFieldMapEntry& target, const CXString& text) {
  switch (target.type) {
    case BaseType::kString:
      return SUCCEEDED(record->setString(target.field, text));
    case BaseType::kBool:
      return SUCCEEDED(record->setBool(target.field, textToBool(text)));
    case BaseType::kInteger:
      return writeInteger(record, target, text::parseInteger(text.trimmed().toUtf8()));
    case BaseType::kInt64:
      return writeInteger(record, target, text::parseInteger64(text.toUtf8()));
    case BaseType::kReal: {
      double value = 0;
      text.stringToFloat(&value);
      return writeReal(record, target, value);
    }
    case BaseType::kDate: {
      uint32_t time = 0;
      if (!oiuStrToTime(text, &time)) {
        return fail(CatalogingError::kTextNotConvertible, text);
      }
      return writeDate(record, target, time);
    }
    case BaseType::kStringList:
      return writeListEntriesNamed(record, layout, target, text);
    default:
      return fail(CatalogingError::kWrongFieldType);
  }
}

bool readText(IAssetInformation* record, ITableLayout* layout, const tFieldMapEntry& source, CXString* text) {
  const auto read = [&](auto* values, auto getter, auto value, const auto& describe) {
    if (!values || FAILED((values->*getter)(source.field, &value))) return false;
    *text = describe(value);
    return true;
  };
  const auto wide = queryInterface<IAssetInformation4>(record);
  switch (source.type) {
    case BaseType::kBool:
      return read(record, &IAssetInformation::getBool, false, boolToText);
    case BaseType::kInt64:
      return read(wide.get(), &IAssetInformation4::getLong64, int64_t{}, CXString::fromNumber);
    case BaseType::kReal:
      return read(record, &IAssetInformation::getDouble, double{},
                  [](double value) { return CXString(text::exactDecimal(value)); });
    case BaseType::kDate:
      return read(record, &IAssetInformation::getDate, uint32_t{}, oiuTimeToUniversalTimeStr);
    case BaseType::kStringList:
      break;
    default:
      return SUCCEEDED(record->getString(source.field, text));
  }

  int32_t count = 0;
  if (!wide || FAILED(wide->getStringListValues(source.field, nullptr, &count))) return false;
  std::vector<int32_t> entries(count);
  if (FAILED(wide->getStringListValues(source.field, entries.data(), &count))) return false;
  text->clear();
  for (const int32_t entry : entries) {
    const CXString line = listEntryText(layout, source.field, entry);
    if (line.isEmpty()) return fail(CatalogingError::kTextNotConvertible, CXString(entry));
    if (!text->isEmpty()) *text += u'\r';
    *text += line;
  }
  return true;
}

}  // namespace cataloging
