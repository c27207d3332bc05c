/*
 * Collects the initial values that the record fields of a catalog define, and writes them into
 * records. load() has to come first and only once, since it appends to the presets that
 * presetFields() goes through. From there, each preset takes a path of its own: categories by
 * their paths, list entries by name or ID, dates once they are parsed, and others as text. The
 * first preset that fails to be written ends the work on a record, and what was set before stays
 * set.
 */
#include "cataloging/run/field_presets.h"

#include <algorithm>
#include <charconv>

#include "base/error/error.h"
#include "base/language/language.h"
#include "base/time/time_text.h"
#include "cataloging/tag/value_conversion.h"
#include "interfaces/database/string_list_table.h"
#include "model/fields/field_def.h"
#include "model/record/catalog_fields.h"
#include "operations/saving/category_metadata.h"

namespace cataloging {
namespace {

/// The entry whose ID the text spells out in digits.
std::optional<int32_t> entryNumbered(IStringListTable* list, const CXString& text) {
  const std::string digits = text.toUtf8();
  int32_t id = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), id);
  // The whole text has to be a number: "12" is taken, while "12a" and an empty text are not. The
  // sign is checked since "-0" would otherwise pass as 0.
  if (error != std::errc() || end != digits.data() + digits.size() || digits.starts_with('-')) return std::nullopt;
  const ErrorSilencer quiet;
  CXString name;
  if (FAILED(list->getStringByID(id, kLanguageNone, &name, nullptr))) return std::nullopt;
  return id;
}

// Names go before IDs, so that an entry called "2024" is found by its name before the text is
// tried as a number. The default language comes first, and then the others in turn.
std::optional<int32_t> entryNamed(IStringListTable* list, const CXString& text) {
  auto entry = findListEntry(list, text, uiuGetModuleDefaultLanguage());
  // The index past the last one gives the neutral language.
  for (int32_t index = 0; !entry && index <= uiuGetLanguageCount(); ++index) {
    entry = findListEntry(list, text, uiuGetIndLanguage(index));
  }
  return entry ? entry : entryNumbered(list, text);
}

// Commas become line breaks, so that one split handles both. "3,5,3" gives 3 and 5 if the list has
// them: the order is kept, and repeated or unknown IDs are dropped.
std::vector<int32_t> entriesNumbered(IStringListTable* list, const CXString& text) {
  CXString lines = text;
  lines.replaceAllSubstrings(u",", u"\r");
  std::vector<int32_t> entries;
  for (const CXString& part : splitLines(lines)) {
    const auto entry = entryNumbered(list, part);
    if (entry && std::ranges::find(entries, *entry) == entries.end()) entries.push_back(*entry);
  }
  return entries;
}

}  // namespace

bool FieldPresets::load() {
  const CCatalogFields fields(env_, catalog_, LayoutKind::kRecords);
  for (int32_t index = 0, count = fields.countFields(); index < count; ++index) {
    CFieldDef field;
    if (!fields.getIndField(index, &field)) return false;
    if (!field.UseInitialValue()) continue;
    if (!field.loadType()) return false;
    presets_.push_back({{field.uid(), field.type(), false},
                        field.getValueInterpretation() == kSeveralEntries,
                        field.GetInitialValue()});
  }
  return true;
}

bool FieldPresets::presetFields(IAssetInformation* record) const {
  return std::ranges::all_of(presets_, [&](const Preset& preset) {
    // Comes before the question whether the record wants the field, so categories are added in
    // either case.
    if (preset.target.field == record_field_uid::kCategories) return presetCategories(preset.text, record);
    return !wants(record, preset.target.field) || presetFieldCustom(preset, record);
  });
}

bool FieldPresets::presetFieldCustom(const Preset& preset, IAssetInformation* record) const {
  // A text can't fill a binary field. It counts as done, since false would keep presetFields()
  // from going on to the next preset.
  if (isBinaryType(preset.target.type)) return true;
  if (preset.target.type == BaseType::kStringList) return presetListEntries(preset, record);
  if (preset.target.type != BaseType::kDate) return writeText(record, layout_, preset.target, preset.text);
  uint32_t time = 0;
  return !oiuStrToTime(preset.text, &time) || writeDate(record, preset.target, time);
}

bool FieldPresets::presetListEntries(const Preset& preset, IAssetInformation* record) const {
  CInterfacePtr<IStringListTable> list;
  if (FAILED(layout_->getStringListTable(preset.target.field, nullptr, list.out()))) return false;
  // Fields with several entries take IDs alone, while a single entry may also be given by its
  // name.
  if (preset.takesSeveralEntries) {
    const auto entries = entriesNumbered(list, preset.text);
    return entries.empty() || writeIntegers(record, preset.target, entries);
  }
  const auto entry = entryNamed(list, preset.text);
  return !entry || SUCCEEDED(record->setStringListValue(preset.target.field, *entry));
}

bool FieldPresets::presetCategories(const CXString& text, IAssetInformation* record) const {
  const auto assignments = queryInterface<IAssetTagCategories>(record);
  if (!assignments || !categories_) return fail(Error::kNotInitialized);
  for (const CXString& path : splitLines(text)) {
    int32_t category = 0;
    // A path that isn't there yet is created, and only a new category has its metadata read.
    if (FAILED(categories_->findCategoryByPath(path, 0, &category))) {
      if (FAILED(categories_->createCategoryPath(path, &category, false))) return false;
      duReadCategoryMetadata(env_, catalog_, categories_.get(), category);
    }
    if (FAILED(assignments->addCategory(category))) return false;
  }
  return true;
}

}  // namespace cataloging
