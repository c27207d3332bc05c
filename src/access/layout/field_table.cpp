#include "access/layout/field_table.h"

#include <algorithm>

#include "access/database/database_error.h"
#include "base/error/error_state.h"
#include "base/language/language.h"
#include "base/values/pack_access.h"
#include "interfaces/database/guarded_changes.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/database/string_list_table.h"

namespace {

constexpr int32_t kNoFieldID = -1;

/// For tables without IFieldProperties2: adds the names and properties of `field->id`.
bool completeDescription(IFieldProperties* properties, FieldDescription* field) {
  field->names = newRecordPack();
  if (!field->names) return false;
  for (const uint8_t language : nameLanguages()) {
    CXString name;
    bool defined = false;
    if (FAILED(properties->getExternalName(field->id, language, &name, &defined))) return false;
    if (defined && !packs::put(field->names, language, name)) return false;
  }
  return SUCCEEDED(properties->getFieldProperties(field->id, field->properties.out()));
}

bool describeAt(const FieldTable& fields, int32_t position, FieldDescription* field) {
  if (const auto direct = fields.properties.as<IFieldProperties2>()) {
    return SUCCEEDED(direct->getFieldDescriptionAt(position, kLanguageNone, field));
  }
  return SUCCEEDED(fields.table->getFieldAt(position, &field->id, &field->internalName, &field->type)) &&
         SUCCEEDED(fields.properties->getFieldGUID(field->id, &field->guid, &field->hasGUID)) &&
         SUCCEEDED(fields.table->getFieldIndexKind(field->id, &field->indexKind)) &&
         completeDescription(fields.properties, field);
}

/// Of a list field.
std::vector<int32_t> valuesIn(IRecord* record, int32_t fieldID) {
  const ErrorSilencer silence;
  const auto arrays = queryInterface<IRecord3>(record);
  int32_t count = 0;
  if (!arrays || FAILED(arrays->getLongArray(fieldID, nullptr, &count))) return {};
  std::vector<int32_t> values(count);
  if (FAILED(arrays->getLongArray(fieldID, values.data(), &count))) return {};
  return values;
}

bool putValues(IRecord* record, int32_t fieldID, const std::vector<int32_t>& values) {
  return SUCCEEDED(values.empty() ? record->setUndefined(fieldID)
                                  : queryInterface<IRecord3>(record)->putLongArray(
                                        fieldID, values.data(), static_cast<int32_t>(values.size())));
}

/// From one list of values to another. It changes no record that has got others meanwhile.
CInterfacePtr<IRecord> changeOfValues(int32_t fieldID, const std::vector<int32_t>& before,
                                      const std::vector<int32_t>& after) {
  auto change = newRecord();
  const auto former = newRecord();
  CInterfacePtr<IPack> values;
  CInterfacePtr<IPack> formerValues;
  const bool made = change && former && putValues(change, fieldID, after) && putValues(former, fieldID, before) &&
                    SUCCEEDED(change->getValuesPack(values.out())) &&
                    SUCCEEDED(former->getValuesPack(formerValues.out())) &&
                    (packs::kind(values) != 0 || SUCCEEDED(values->initRecord())) &&
                    packs::put(values, pseudo_field::kValuesBefore, formerValues.get());
  return made ? change : nullptr;
}

/// Fails with `SaveError::kChangedByOthers` when somebody changes one of the records at the same time.
bool replaceStoredValue(const FieldTable& fields, int32_t fieldID, bool indexed, int32_t oldValue,
                        std::optional<int32_t> newValue) {
  const auto query = indexed ? fields.queryEqual(fieldID, oldValue) : newQuery(fields.name);
  const auto replace = [&](IRecord* record) {
    const std::vector<int32_t> before = valuesIn(record, fieldID);
    std::vector<int32_t> values = before;
    // Those with nothing but the old value are changed all at once where the index finds them.
    if (std::ranges::count(values, oldValue) == 0 || (indexed && values.size() == 1)) return true;
    if (newValue && std::ranges::count(values, *newValue) == 0) std::ranges::replace(values, oldValue, *newValue);
    std::erase(values, oldValue);
    const auto change = changeOfValues(fieldID, before, values);
    int32_t id = 0;
    return change && SUCCEEDED(record->getRecordID(&id)) && SUCCEEDED(fields.table->updateRecord(id, change));
  };
  if (!forEachRecord(fields.browse(query, {fieldID}), replace)) return false;
  if (!indexed) return true;

  const auto successor = newValue ? std::vector{*newValue} : std::vector<int32_t>();
  const auto change = changeOfValues(fieldID, {oldValue}, successor);
  return change && SUCCEEDED(fields.table->updateRecordsByQuery(query, change));
}

}  // namespace

std::vector<uint8_t> nameLanguages() {
  std::vector<uint8_t> languages;
  for (int32_t i = 0; i < uiuGetLanguageCount(); ++i) languages.push_back(uiuGetIndLanguage(i));
  std::erase(languages, kLanguageNone);
  languages.push_back(kLanguageNone);
  return languages;
}

std::optional<FieldTable> FieldTable::open(IDatabase* database, const CXString& name) {
  CInterfacePtr<ITable> table;
  if (FAILED(database->getTable(name, table.out()))) return std::nullopt;
  const auto properties = table.as<IFieldProperties>();
  if (properties) return FieldTable{name, database, table, properties};
  reportError(DatabaseError::kMissingInterface);
  return std::nullopt;
}

std::optional<std::vector<FieldDescription>> FieldTable::describeAll() const {
  int32_t count = 0;
  if (FAILED(table->getFieldCount(&count))) return std::nullopt;
  std::vector<FieldDescription> fields;
  for (int32_t i = 0; i < count; ++i) {
    if (!describeAt(*this, i, &fields.emplace_back())) return std::nullopt;
  }
  return fields;
}

bool FieldTable::describe(const GUID& guid, std::optional<FieldDescription>* field) const {
  field->reset();
  FieldDescription found;
  if (FAILED(properties->findFieldByGUID(guid, &found.id, &found.internalName, &found.type, &found.indexKind,
                                         &found.hasGUID))) {
    return false;
  }
  if (!found.hasGUID) return true;

  found.guid = guid;
  const auto direct = properties.as<IFieldProperties2>();
  const bool described = direct ? SUCCEEDED(direct->getFieldDescriptionByGUID(guid, kLanguageNone, &found))
                                : completeDescription(properties, &found);
  if (described) *field = std::move(found);
  return described;
}

bool FieldTable::describe(int32_t fieldID, std::optional<FieldDescription>* field) const {
  field->reset();
  GUID guid;
  bool hasGUID = false;
  return SUCCEEDED(properties->getFieldGUID(fieldID, &guid, &hasGUID)) && (!hasGUID || describe(guid, field));
}

std::optional<int32_t> FieldTable::newFieldID() const {
  int32_t id = kNoFieldID;
  if (FAILED(table->newFieldID(&id))) return std::nullopt;
  if (id != kNoFieldID) return id;
  reportError(DatabaseError::kNoFreeFieldID);
  return std::nullopt;
}

bool FieldTable::addField(int32_t fieldID, const GUID& guid, const CXString& fieldName,
                          const tTypedString& type) const {
  if (FAILED(table->addField(fieldID, fieldName, type))) return false;
  if (SUCCEEDED(properties->setFieldGUID(fieldID, guid))) return true;
  const ErrorSilencer silence;
  table->removeField(fieldID);
  return false;
}

bool FieldTable::setIndexes(int32_t fieldID, int32_t kindBits, bool isNew) const {
  return SUCCEEDED(table->setFieldIndexKind(fieldID, kindBits)) && (kindBits == 0 || buildIndexes(fieldID, isNew));
}

bool FieldTable::buildIndexes(int32_t fieldID, bool isNew) const {
  const auto builder = table.as<ITable2>();
  return SUCCEEDED(builder ? builder->buildFieldIndex(fieldID, isNew, nullptr, false)
                           : table->buildFieldIndexNoFlag(fieldID, nullptr, false));
}

CInterfacePtr<IQuery> FieldTable::queryEqual(int32_t fieldID, int32_t value) const {
  auto query = newQuery(name);
  const bool built =
      query && SUCCEEDED(query->addFieldCondition(Combination::kOr, fieldID, nullptr, QueryOperator::kEqual, "Long"_fcc,
                                                  &value, sizeof value));
  return built ? query : nullptr;
}

CInterfacePtr<IRecordBrowser> FieldTable::browse(IQuery* query, std::initializer_list<int32_t> fieldIDs) const {
  const auto wanted = newIDList({fieldIDs.begin(), fieldIDs.size()});
  CInterfacePtr<IRecordBrowser> browser;
  if (!query || !wanted || FAILED(database->createRecordBrowser(query, wanted, browser.out()))) return nullptr;
  return browser;
}

std::optional<bool> FieldTable::isIndexed(int32_t fieldID) const {
  int32_t kind = 0;
  if (FAILED(table->getFieldIndexKind(fieldID, &kind))) return std::nullopt;
  return (kind & index_bits::kWholeValue) != 0;
}

bool FieldTable::isListValueUsed(int32_t fieldID, int32_t value, bool* used) const {
  const auto indexed = isIndexed(fieldID);
  const auto browser = indexed ? browse(*indexed ? queryEqual(fieldID, value) : newQuery(name), {fieldID}) : nullptr;
  int32_t count = 0;
  if (!browser || FAILED(browser->browseCount(&count))) return false;
  *used = *indexed && count > 0;
  return *indexed || forEachRecord(browser, [&](IRecord* record) {
    *used = *used || std::ranges::count(valuesIn(record, fieldID), value) > 0;
    return true;
  });
}

bool FieldTable::replaceListValue(int32_t fieldID, int32_t oldValue, std::optional<int32_t> newValue) const {
  constexpr int kAttempts = 100;
  if (newValue == oldValue) return true;
  const auto indexed = isIndexed(fieldID);
  if (!indexed) return false;
  for (int attempt = 1;; ++attempt) {
    bool replaced = false;
    const SavedError error =
        SavedError::of([&] { replaced = replaceStoredValue(*this, fieldID, *indexed, oldValue, newValue); });
    if (replaced) return true;
    // Somebody has just given a record other values. They stay, and what is left is replaced beside them.
    if (error.code() == static_cast<int32_t>(SaveError::kChangedByOthers) && attempt < kAttempts) continue;
    error.report();
    return false;
  }
}

bool forEachRecord(IRecordBrowser* browser, const std::function<bool(IRecord*)>& visit) {
  int32_t count = 0;
  if (!browser || FAILED(browser->browseCount(&count))) return false;
  for (int32_t i = 0; i < count; ++i) {
    CInterfacePtr<IRecord> record;
    if (FAILED(i == 0 ? browser->browseFirst(record.out()) : browser->browseNext(record.out()))) return false;
    if (!visit(record)) return false;
  }
  return true;
}

bool createValueTable(IDatabase* database, const CXString& wanted, CXString* name, IStringListTable** table) {
  return SUCCEEDED(database->makeUniqueTableName(wanted, name)) &&
         SUCCEEDED(database->createStringListTable(*name, table));
}

bool hasListValue(IStringListTable* values, int32_t id) {
  const ErrorSilencer silence;
  CXString text;
  return SUCCEEDED(values->getStringByID(id, kLanguageNone, &text, nullptr));
}
