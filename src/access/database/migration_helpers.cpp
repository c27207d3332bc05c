// What the steps of a migration are made of.
#include <algorithm>

#include "access/database/database_migration.h"
#include "base/language/language.h"
#include "base/resources/module_resources.h"
#include "base/values/pack_access.h"
#include "interfaces/database/db_categories.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/fields/common_fields.h"

namespace {

constexpr GUID kSecondAssetRef = "AF4B2E6F-5F6A-11D2-8F20-0000C0E166DC"_guid;
constexpr char16_t kUntranslatedMark[] = u"***";

bool setTranslatedNames(const FieldTable& fields, int32_t fieldID, DatabaseText text) {
  const auto names = translatedNames(text);
  return names && std::ranges::all_of(nameLanguages(), [&](uint8_t language) {
           const auto name = packs::find<CXString>(names, language);
           return !name || SUCCEEDED(fields.properties->setExternalName(fieldID, *name, language));
         });
}

/// How the added fields that users may edit are shown; nothing for the others.
std::optional<ValueInterpretation> editableAs(const GUID& field) {
  using namespace record_field_uid;
  if (field == kLabel) return ValueInterpretation::kLabel;
  if (field == kRating) return ValueInterpretation::kRating;
  if (field == kRelatedMasterAssets || field == kRelatedSubAssets) return ValueInterpretation::kNone;
  return std::nullopt;
}

bool makeEditable(const FieldTable& fields, int32_t fieldID, ValueInterpretation kind) {
  CInterfacePtr<IPack> settings;
  if (FAILED(fields.properties->getFieldProperties(fieldID, settings.out()))) return false;
  const int32_t flags = packs::find<int32_t>(settings, field_property::kFlags).value_or(0) | field_flag::kUserEditable;
  return packs::put(settings, field_property::kFlags, flags, field_property::kValueInterpretation, kind) &&
         SUCCEEDED(fields.properties->setFieldProperties(fieldID, settings));
}

/// Leaves `*id` alone when there is none.
bool findTopLevelCategory(IDatabase* database, const CXString& name, int32_t* id) {
  const auto categories = FieldTable::open(database, table_name::kCategories);
  const auto query = newQuery(table_name::kCategories);
  const auto idOf = [&](const GUID& guid, int32_t* field) {
    return SUCCEEDED(categories->properties->findFieldByGUID(guid, field, nullptr, nullptr, nullptr, nullptr));
  };
  int32_t nameField = 0;
  int32_t parentField = 0;
  if (!categories || !query || !idOf(category_field_uid::kName, &nameField) ||
      !idOf(category_field_uid::kParentID, &parentField) ||
      FAILED(query->addFieldCondition(Combination::kOr, nameField, nullptr, QueryOperator::kEqual, "UChr"_fcc,
                                      name.data(), static_cast<int32_t>(name.length() * sizeof(char16_t))))) {
    return false;
  }
  return forEachRecord(categories->browse(query, {parentField}), [&](IRecord* record) {
    bool hasParent = false;
    int32_t parent = kTopLevelCategory;
    if (FAILED(record->hasValue(parentField, &hasParent))) return false;
    if (hasParent && FAILED(record->getLong(parentField, &parent))) return false;
    return parent != kTopLevelCategory || *id != kTopLevelCategory || SUCCEEDED(record->getRecordID(id));
  });
}

}  // namespace

bool isUntranslated(const CXString& text) { return text.contains(kUntranslatedMark); }

CInterfacePtr<IPack> translatedNames(DatabaseText text) {
  auto names = newRecordPack();
  if (!names) return nullptr;
  for (const uint8_t language : nameLanguages()) {
    const CXString name = CXString::fromRsrc(GetModuleRsrcFile(), static_cast<uint32_t>(text), language);
    if (!isUntranslated(name) && !packs::put(names, language, name)) return nullptr;
  }
  return names;
}

ValueInterpretation fieldValueKind(const GUID& field) {
  using namespace record_field_uid;
  if (field == kAssetRef || field == kSecondAssetRef) return ValueInterpretation::kAssetReference;
  if (field == kHorizontalResolution || field == kVerticalResolution) return ValueInterpretation::kResolution;
  if (field == kWidth || field == kHeight) return ValueInterpretation::kLength;
  if (field == kDataSize || field == kResourceForkSize) return ValueInterpretation::kDataSize;
  return ValueInterpretation::kNone;
}

std::optional<MigratedField> addFieldIfMissing(const FieldTable& fields, const GUID& guid, BaseType type,
                                               DatabaseText name) {
  std::optional<FieldDescription> existing;
  if (!fields.describe(guid, &existing)) return std::nullopt;
  if (existing) return MigratedField{existing->id, false, existing->type.stringListTable};

  const CXString displayName = moduleString(name);
  tTypedString typed{type, {}};
  CInterfacePtr<IStringListTable> values;
  if (type == BaseType::kStringList &&
      !createValueTable(fields.database, displayName, &typed.stringListTable, values.out())) {
    return std::nullopt;
  }
  const auto id = fields.newFieldID();
  if (!id || !fields.addField(*id, guid, displayName, typed) || !setTranslatedNames(fields, *id, name)) {
    return std::nullopt;
  }
  if (const auto kind = editableAs(guid); kind && !makeEditable(fields, *id, *kind)) return std::nullopt;
  return MigratedField{*id, true, typed.stringListTable};
}

bool localizeFieldNames(const FieldTable& fields, const GUID& guid, DatabaseText name) {
  std::optional<FieldDescription> field;
  return fields.describe(guid, &field) && (!field || setTranslatedNames(fields, field->id, name));
}

bool ensureFieldIndexFlags(const FieldTable& fields, const GUID& guid, int32_t kindBits, bool created) {
  std::optional<FieldDescription> field;
  if (!fields.describe(guid, &field)) return false;
  return !field || (field->indexKind & kindBits) == kindBits ||
         fields.setIndexes(field->id, field->indexKind | kindBits, created);
}

bool ensureStringListValue(IStringListTable* values, int32_t id, const CXString& text) {
  return hasListValue(values, id) || SUCCEEDED(values->appendStringWithID(kLanguageNone, text, id));
}

bool ensureRootCategory(IDatabase* database, const CXString& name) {
  const auto categories = queryInterface<IDBCategories>(database);
  const auto masters = queryInterface<IDBCategories2>(database);
  if (!categories || !masters) return fail(DatabaseError::kMissingInterface);
  int32_t id = kTopLevelCategory;
  return findTopLevelCategory(database, name, &id) &&
         (id != kTopLevelCategory || SUCCEEDED(categories->createCategory(kTopLevelCategory, name, &id))) &&
         SUCCEEDED(masters->makeMasterCategory(id));
}
