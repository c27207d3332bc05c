// The descriptions of a table's fields, for the catalog's settings.
#include "access/database/database_migration.h"
#include "access/database/database_settings.h"
#include "access/database/field_settings.h"
#include "base/values/pack_access.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/fields/common_fields.h"
#include "services/databases/catalog_utilities.h"

namespace {

using namespace description_key;

bool addValueAt(IStringListTable* list, int32_t position, IPack* values) {
  const auto texts = newRecordPack();
  int32_t id = 0;
  if (!texts) return false;
  for (const uint8_t language : nameLanguages()) {
    CXString text;
    bool exact = false;
    if (FAILED(list->getStringAt(position, language, &id, &text, &exact))) return false;
    if (exact && !packs::put(texts, language, text)) return false;
  }
  return packs::put(values, id, texts);
}

CInterfacePtr<IPack> listValues(IDatabase* database, const CXString& listName) {
  auto values = newRecordPack();
  if (!values || listName.isEmpty()) return values;
  CInterfacePtr<IStringListTable> list;
  if (FAILED(database->getStringListTable(listName, list.out()))) return nullptr;
  if (const auto direct = list.as<IStringListTable2>()) {
    return SUCCEEDED(direct->getAllStrings(values.out())) ? values : nullptr;
  }
  int32_t count = 0;
  if (FAILED(list->countStrings(&count))) return nullptr;
  for (int32_t i = 0; i < count; ++i) {
    if (!addValueAt(list, i, values)) return nullptr;
  }
  return values;
}

bool putSortLanguages(const FieldTable& fields, int32_t fieldID, IPack* description) {
  const auto sorting = fields.properties.as<IFieldProperties5>();
  std::vector<uint8_t> languages;
  if (sorting && FAILED(sorting->getSortList(fieldID, &languages))) return false;
  return languages.empty() ||
         packs::put(description, kSortLanguages, std::vector<int32_t>(languages.begin(), languages.end()));
}

bool putTypeDetails(const FieldTable& fields, const FieldDescription& field, IPack* description) {
  if (field.type.type == BaseType::kString) return putSortLanguages(fields, field.id, description);
  if (field.type.type != BaseType::kStringList) return true;
  const auto values = listValues(fields.database, field.type.stringListTable);
  return values && packs::put(description, kListName, field.type.stringListTable, kListValues, values);
}

bool describeField(const FieldTable& fields, const FieldDescription& field, IPack* list) {
  const bool isTableField = field.id != pseudo_field::kCategories;
  const auto description =
      packs::record(kIndexKind, field.indexKind, kGUID, field.guid, kIsDeletable,
                    int32_t{duIsFieldDeletable(field.guid)}, kIsTableField, int32_t{isTableField}, kFieldID, field.id,
                    kNames, field.names ? field.names : newRecordPack(), kType, field.type.type);
  return description && (!isTableField || putTypeDetails(fields, field, description)) &&
         describeFieldSettings(field.properties, field.guid, description) &&
         SUCCEEDED(list->listAppendPack(description));
}

/// A record's categories are shown as a field, whose settings are those of the table.
bool describeCategoriesField(const FieldTable& records, IPack* list) {
  FieldDescription field;
  field.id = pseudo_field::kCategories;
  field.guid = record_field_uid::kCategories;
  field.indexKind = index_bits::kSuffixes;
  field.names = translatedNames(DatabaseText::kCategoriesField);
  return SUCCEEDED(records.properties->getTableProperties(field.properties.out())) &&
         describeField(records, field, list);
}

}  // namespace

CInterfacePtr<IPack> describeTableFields(const FieldTable& fields) {
  const auto all = fields.describeAll();
  auto list = newListPack();
  if (!all || !list) return nullptr;
  for (const FieldDescription& field : *all) {
    if (field.hasGUID && !describeField(fields, field, list)) return nullptr;
  }
  return fields.name != table_name::kAssetRecords || describeCategoriesField(fields, list) ? list : nullptr;
}
