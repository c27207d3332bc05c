#include "access/database/list_values.h"

#include <algorithm>
#include <map>

#include "base/error/error.h"
#include "base/language/language.h"
#include "base/values/pack_access.h"
#include "interfaces/database/database_properties.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/fields/table_names.h"
#include "services/databases/list_entries.h"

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

bool isNew(const Value& value) { return packs::find<bool>(value.texts, kValueIsNew).value_or(false); }

/// Answers the ID. Others may have added a value with that of a new one since the settings were read. Records have
/// theirs already.
std::optional<int32_t> storeNewTexts(IStringListTable* list, const Value& value) {
  for (const uint8_t language : nameLanguages()) {
    const auto text = packs::find<CXString>(value.texts, language);
    if (!text || text->isEmpty()) continue;
    CXString current;
    const bool isTaken = hasListValue(list, value.id) &&
                         (FAILED(list->getStringByID(value.id, language, &current, nullptr)) || current != *text);
    const auto id = isTaken ? duAddListEntry(list, language, *text, 0) : std::optional(value.id);
    return id && storeTexts(list, {*id, value.texts}) ? id : std::nullopt;
  }
  return value.id;
}

std::optional<int32_t> replacementOf(const Value& value) {
  FourCC type = 0;
  const bool isNumber = SUCCEEDED(value.texts->recGetItemInfo(kValueDeleted, &type, nullptr)) && type == "Long"_fcc;
  return isNumber ? packs::get<int32_t>(value.texts, kValueDeleted) : std::nullopt;
}

/// The records come first, so that a failure leaves none with a value that the list has lost.
bool deleteValue(IDatabase* database, const CXString& listName, IStringListTable* list, int32_t id,
                 std::optional<int32_t> replacement) {
  const auto replace = [&](const FieldTable& fields, const FieldDescription& field) {
    return fields.replaceListValue(field.id, id, replacement);
  };
  return forEachFieldOfList(database, listName, replace) &&
         (!hasListValue(list, id) || SUCCEEDED(list->removeStringByID(id)));
}

}  // namespace

bool forEachFieldOfList(IDatabase* database, const CXString& listName,
                        const std::function<bool(const FieldTable&, const FieldDescription&)>& visit) {
  for (const char16_t* name : {table_name::kAssetRecords, table_name::kCategories}) {
    const auto table = FieldTable::open(database, name);
    const auto fields = table ? table->describeAll() : std::nullopt;
    if (!fields) return false;
    for (const FieldDescription& field : *fields) {
      const bool usesList =
          field.type.type == BaseType::kStringList && field.type.stringListTable.equals(listName, kCompareIgnoreCase);
      if (usesList && !visit(*table, field)) return false;
    }
  }
  return true;
}

std::optional<bool> isListUsed(IDatabase* database, const CXString& listName) {
  bool used = false;
  const auto note = [&](const FieldTable&, const FieldDescription&) { return used = true; };
  return forEachFieldOfList(database, listName, note) ? std::optional(used) : std::nullopt;
}

bool applyListValues(const FieldTable& fields, const CXString& listName, IPack* values) {
  const auto edited = readValues(values);
  CInterfacePtr<IStringListTable> list;
  if (!edited || FAILED(fields.database->getStringListTable(listName, list.out()))) return false;

  std::map<int32_t, int32_t> newIDs;
  const auto storeIfKept = [&](const Value& value) {
    if (packs::has(value.texts, kValueDeleted)) return true;
    if (!isNew(value)) return storeTexts(list, value);
    const auto id = storeNewTexts(list, value);
    if (id) newIDs[value.id] = *id;
    return id.has_value();
  };
  const auto removeIfDeleted = [&](const Value& value) {
    if (!packs::has(value.texts, kValueDeleted) || isNew(value)) return true;
    auto replacement = replacementOf(value);
    if (const auto found = replacement ? newIDs.find(*replacement) : newIDs.end(); found != newIDs.end()) {
      replacement = found->second;
    }
    return deleteValue(fields.database, listName, list, value.id, replacement);
  };
  return std::ranges::all_of(*edited, storeIfKept) && std::ranges::all_of(*edited, removeIfDeleted);
}
