#include "interfaces/fields/built_in_layout.h"

#include "base/error/error.h"
#include "base/language/language.h"
#include "base/pack/pack.h"
#include "base/resources/module_resources.h"
#include "engine/layout/layout.h"

namespace layout {
namespace {

/// A language without a translation gets no text of its own: every catalog would carry the same words many times.
Texts translations(const CXString& neutral, int32_t textNumber) {
  Texts texts{{kLanguageNone, neutral}};
  const ErrorSilencer translationMayBeMissing;
  for (const uint8_t language : installedLanguages()) {
    const CXString text = CXString::fromRsrc(GetModuleRsrcFile(), built_in::kFirstText + textNumber, language);
    if (!text.isEmpty() && (text != neutral || language == kLanguageEnglish)) texts[language] = text;
  }
  return texts;
}

Field fieldOf(const built_in::Field& row) {
  Pack properties = Pack::record();
  properties.putLong(field_property::kFlags, row.flags());
  properties.putLong(field_property::kValueInterpretation, static_cast<int32_t>(row.interpretation));
  return {.id = row.id,
          .name = row.name,
          .type = {row.type, row.stringList},
          .indexKind = row.indexKind,
          .uid = row.uid,
          .displayNames = translations(row.displayName, row.textNumber),
          .properties = {properties.bytes().begin(), properties.bytes().end()}};
}

Table recordTable(const CXString& name, std::span<const built_in::Field> rows) {
  Table table{name, TableKind::kRecordsWithFieldProperties};
  std::ranges::transform(rows, std::back_inserter(table.fields), fieldOf);
  return table;
}

}  // namespace

std::vector<uint8_t> installedLanguages() {
  std::vector<uint8_t> languages(uiuGetLanguageCount());
  for (uint32_t index = 0; index < languages.size(); ++index) languages[index] = uiuGetIndLanguage(index);
  return languages;
}

Layout builtInLayout() {
  using namespace table_name;
  Layout layout;
  layout.tables = {recordTable(kAssetRecords, built_in::kRecordFields),
                   recordTable(kCategories, built_in::kCategoryFields),
                   {kRecordCategoryRelations, TableKind::kRelation}};
  for (const built_in::ListEntry& row : built_in::kListEntries) {
    if (layout.tables.back().name != row.list) layout.tables.push_back({row.list, TableKind::kStringList});
    layout.tables.back().entries.push_back({row.id, translations(row.text, row.textNumber)});
  }
  layout.relations = {{kRecordCategoryRelations, kAssetRecords, kCategories}};
  return layout;
}

void addMissingBuiltInCategoryFields(Table& categories) {
  for (const built_in::Field& row : built_in::kCategoryFields) {
    const auto isThatField = [&](const Field& field) { return field.id == row.id || field.uid == row.uid; };
    if (IsBuiltInFieldGUID(row.uid) && std::ranges::none_of(categories.fields, isThatField)) {
      categories.fields.push_back(fieldOf(row));
    }
  }
}

}  // namespace layout
