#include "access/database/list_values.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/language/language.h"
#include "base/values/pack_access.h"
#include "interfaces/database/database_properties.h"
#include "interfaces/database/string_list_table.h"

namespace {

using description_key::kValueDeleted;
using description_key::kValueIsNew;

struct Value {
  int32_t id;
  CInterfacePtr<IPack> texts;
};

std::optional<std::vector<Value>> readValues(IPack* values) {
  std::vector<Value> result;
  for (int32_t i = 0, count = packs::count(values); i < count; ++i) {
    FourCC key = 0;
    CInterfacePtr<IPack> texts;
    if (FAILED(values->recGetKeyAt(i, &key)) || !packs::read(values, key, &texts)) return std::nullopt;
    result.push_back({static_cast<int32_t>(key), texts});
  }
  return result;
}

bool storeTexts(IStringListTable* list, const Value& value) {
  return std::ranges::all_of(nameLanguages(), [&](uint8_t language) {
    const auto text = packs::find<CXString>(value.texts, language);
    if (!text || text->isEmpty()) return true;
    if (!hasListValue(list, value.id)) {
      // Its first text also serves the languages that have none.
      return SUCCEEDED(list->appendStringWithID(language, *text, value.id)) &&
             (language == kLanguageNone || SUCCEEDED(list->setString(value.id, kLanguageNone, *text)));
    }
    CXString current;
    bool exact = false;
    return SUCCEEDED(list->getStringByID(value.id, language, &current, &exact)) &&
           ((exact && current == *text) || SUCCEEDED(list->setString(value.id, language, *text)));
  });
}

std::optional<int32_t> replacementOf(const Value& value) {
  FourCC type = 0;
  const bool isNumber = SUCCEEDED(value.texts->recGetItemInfo(kValueDeleted, &type, nullptr)) && type == "Long"_fcc;
  return isNumber ? packs::get<int32_t>(value.texts, kValueDeleted) : std::nullopt;
}

/// The records come first, so that a failure leaves none with a value that the list has lost.
bool deleteValue(const FieldTable& fields, const CXString& listName, IStringListTable* list, const Value& value) {
  const auto all = fields.describeAll();
  if (!all) return false;
  for (const FieldDescription& field : *all) {
    if (usesList(field, listName) && !fields.replaceListValue(field.id, value.id, replacementOf(value))) return false;
  }
  return !hasListValue(list, value.id) || SUCCEEDED(list->removeStringByID(value.id));
}

}  // namespace

bool usesList(const FieldDescription& field, const CXString& listName) {
  return field.type.type == BaseType::kStringList && field.type.stringListTable.equals(listName, kCompareIgnoreCase);
}

bool applyListValues(const FieldTable& fields, const CXString& listName, IPack* values) {
  const auto edited = readValues(values);
  CInterfacePtr<IStringListTable> list;
  if (!edited || FAILED(fields.database->getStringListTable(listName, list.out()))) return false;

  const auto storeIfKept = [&](const Value& value) {
    return packs::has(value.texts, kValueDeleted) || storeTexts(list, value);
  };
  const auto removeIfDeleted = [&](const Value& value) {
    return !packs::has(value.texts, kValueDeleted) || packs::find<bool>(value.texts, kValueIsNew).value_or(false) ||
           deleteValue(fields, listName, list, value);
  };
  return std::ranges::all_of(*edited, storeIfKept) && std::ranges::all_of(*edited, removeIfDeleted);
}
