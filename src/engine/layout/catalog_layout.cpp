// Reads the layout of a catalog.
#include "base/values/pack_access.h"
#include "engine/catalog/catalog_error.h"
#include "engine/layout/layout.h"
#include "interfaces/database/catalog_properties.h"
#include "interfaces/database/database.h"
#include "interfaces/database/field_properties.h"
#include "interfaces/database/string_list_table.h"

namespace layout {
namespace {

Texts textsOf(PackView byLanguage) {
  Texts texts;
  for (const auto& [language, text] : byLanguage) texts[static_cast<uint8_t>(language)] = text.asString().value_or(u"");
  return texts;
}

bool readFields(IUnknown* source, Table& table) {
  const auto records = queryInterface<ITable>(source);
  const auto descriptions = queryInterface<IFieldProperties2>(source);
  if (!records || !descriptions) return fail(CatalogError::kMissingInterface);
  int32_t count = 0;
  if (FAILED(records->getRecordRecovery(&table.keepDeletedRecords)) || FAILED(records->getFieldCount(&count))) {
    return false;
  }
  for (int32_t position = 0; position < count; ++position) {
    FieldDescription field;
    if (FAILED(descriptions->getFieldDescriptionAt(position, 0, &field))) return false;
    table.fields.push_back({field.id, field.internalName, field.type, field.indexKind,
                            field.hasGUID ? std::optional(field.guid) : std::nullopt,
                            textsOf(packs::LockedBytes(field.names).view()), packs::bytes(field.properties)});
  }

  CInterfacePtr<IPack> properties;
  const auto described = queryInterface<IFieldProperties>(source);
  if (described && FAILED(described->getTableProperties(properties.out()))) return false;
  table.properties = packs::bytes(properties);
  return true;
}

bool readEntries(IUnknown* source, Table& table) {
  const auto list = queryInterface<IStringListTable2>(source);
  if (!list) return fail(CatalogError::kMissingInterface);
  CInterfacePtr<IPack> strings;
  if (FAILED(list->getAllStrings(strings.out()))) return false;
  const packs::LockedBytes entries(strings);
  for (const auto& [id, texts] : entries.view()) table.entries.push_back({static_cast<int32_t>(id), textsOf(texts)});
  return true;
}

bool readTable(IDatabasePrivate* source, int32_t index, Table& table) {
  CInterfacePtr<ITablePrivate> object;
  return SUCCEEDED(source->getTableAt(index, object.out())) && SUCCEEDED(object->getName(&table.name)) &&
         SUCCEEDED(object->getTableKind(&table.kind)) && (!table.hasRecords() || readFields(object, table)) &&
         (table.kind != TableKind::kStringList || readEntries(object, table));
}

}  // namespace

std::optional<Layout> layoutOf(IDatabasePrivate* source) {
  int32_t tables = 0;
  int32_t relations = 0;
  CInterfacePtr<IPack> properties;
  if (FAILED(source->getTableCount(&tables)) || FAILED(source->countRelations(&relations)) ||
      FAILED(source->getCatalogProperties(properties.out()))) {
    return std::nullopt;
  }

  Layout layout;
  layout.userDefined = true;
  for (int32_t index = 0; index < tables; ++index) {
    if (!readTable(source, index, layout.tables.emplace_back())) return std::nullopt;
  }
  for (int32_t index = 0; index < relations; ++index) {
    auto& [name, left, right] = layout.relations.emplace_back();
    if (FAILED(source->getRelationAt(index, &name, &left, &right))) return std::nullopt;
  }
  for (const FourCC key : {catalog_property::kMirroring, catalog_property::kStatistics}) {
    if (packs::has(properties, key) && FAILED(properties->recDeleteItem(key))) return std::nullopt;
  }
  layout.properties = packs::bytes(properties);
  return layout;
}

}  // namespace layout
