// What the tests of the catalog share.
#pragma once

#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "engine/catalog/catalog_error.h"
#include "engine/catalog/common_database.h"
#include "interfaces/database/catalog_properties.h"
#include "interfaces/database/field_properties.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/database/table_browsing.h"
#include "interfaces/fields/built_in_fields.h"
#include "tests/support/results.h"
#include "tests/support/test_catalog.h"

namespace catalog_test {

inline CCommonDatabase& engineOf(IDatabase* catalog) { return static_cast<CCommonDatabase&>(*catalog); }

inline bool isDamaged(IDatabase* catalog) {
  bool damaged = false;
  EXPECT_OK(catalog->queryDamaged(&damaged));
  return damaged;
}

/// The same text for packs with the same content, whatever the order of their keys.
inline std::string describe(PackView pack) {
  if (!pack.isRecord() && !pack.isList()) return {pack.bytes().begin(), pack.bytes().end()};
  std::multimap<FourCC, std::string> items;
  for (const auto& [key, value] : pack) items.emplace(key, describe(value));
  std::string text = "{";
  for (const auto& [key, value] : items) text += std::to_string(key) + '=' + value + ' ';
  return text + '}';
}

inline std::string describe(IPack* pack) { return describe(packs::LockedBytes(pack).view()); }

/// As "a(b c>b) d", where c is related to b.
inline std::string treeOf(IDatabase* catalog, int32_t parentID = kTopLevelCategory) {
  const CCategoryTree& tree = engineOf(catalog).categories().tree();
  std::string text;
  for (const int32_t id : tree.getKids(parentID)) {
    text += (text.empty() ? "" : " ") + tree.getKeyword(id)->name.toUtf8();
    if (const auto original = tree.getAliasOriginal(id)) text += '>' + tree.getKeyword(*original)->name.toUtf8();
    if (!tree.getKids(id).empty()) text += '(' + treeOf(catalog, id) + ')';
  }
  return text;
}

inline std::vector<int32_t> findByName(IDatabase* catalog, QueryOperator op, const CXString& text) {
  const auto found = newIDList();
  const auto table = engineOf(catalog).tables().tableAs<ITableBrowsing>(table_name::kAssetRecords);
  EXPECT_OK(table->findByText(record_field_id::kRecordName, op, text, found));
  return id_lists::read(found).value();
}

inline std::vector<int32_t> recordsInCategory(const CInterfacePtr<ITableBrowsing>& records, int32_t category) {
  const auto query = newQuery(table_name::kAssetRecords);
  const auto found = newIDList();
  EXPECT_OK(query->addLinkCondition(Combination::kOr, nullptr, table_name::kCategories,
                                    table_name::kRecordCategoryRelations, QueryOperator::kEqual, category, nullptr, 0));
  EXPECT_OK(records->findRecords(query, found));
  return id_lists::read(found).value();
}

using Dump = std::map<std::string, std::string>;

inline void dumpRecordTable(const CInterfacePtr<ITable>& table, const std::string& name, Dump& dump) {
  int32_t fields = 0;
  EXPECT_OK(table->getFieldCount(&fields));
  for (int32_t position = 0; position < fields; ++position) {
    FieldDescription field;
    EXPECT_OK(table.as<IFieldProperties2>()->getFieldDescriptionAt(position, 0, &field));
    dump[name + " field " + std::to_string(field.id)] =
        field.internalName.toUtf8() + field.guid.toString() + std::to_string(static_cast<int>(field.type.type)) +
        std::to_string(field.indexKind) + describe(field.names) + describe(field.properties);
  }
  const std::vector<int32_t> ids = id_lists::read(table.as<IIDList>()).value();
  for (const int32_t id : ids) {
    CInterfacePtr<IRecord> record;
    CInterfacePtr<IPack> values;
    ASSERT_OK(table.as<ITableBrowsing>()->getWholeRecord(id, record.out()));
    ASSERT_OK(record->getValuesPack(values.out()));
    dump[name + " record " + std::to_string(id)] = describe(values);
  }
}

/// Everything that a user could see, but the catalog's name, password and mirroring settings.
inline Dump dumpOf(IDatabase* catalog) {
  Dump dump;
  CCommonDatabase& engine = engineOf(catalog);
  for (const auto& table : engine.allTables()) {
    CXString name;
    EXPECT_OK(table->getName(&name));
    if (const auto records = table.as<ITable>()) dumpRecordTable(records, name.toUtf8(), dump);
    CInterfacePtr<IPack> strings;
    if (const auto list = table.as<IStringListTable2>()) list->getAllStrings(strings.out());
    dump[name.toUtf8()] = describe(strings);
  }
  const auto properties = engine.miscTable().getCatalogProperties();
  if (packs::has(properties, catalog_property::kMirroring)) properties->recDeleteItem(catalog_property::kMirroring);
  dump["properties"] = describe(properties);
  dump["users"] = describe(engine.miscTable().getUserPermissions());
  dump["groups"] = describe(engine.miscTable().getGroups());
  dump["tree"] = treeOf(catalog);
  dump["found"] = testing::PrintToString(findByName(catalog, QueryOperator::kContains, u"7"));
  return dump;
}

/// Something of every kind, with gaps among the record IDs.
inline void fill(const TestCatalog& catalog, int32_t records = 60) {
  const int32_t animals = catalog.addCategory(u"animals");
  const int32_t cats = catalog.addCategory(u"cats", animals);
  int32_t id = 0;
  ASSERT_OK(catalog.as<IDBCategories>()->createRelatedCategory(kTopLevelCategory, cats, u"pets", &id));
  for (int32_t number = 0; number < records; ++number) {
    id = catalog.addRecord(CXString::formatted(u"picture %d", number));
    if (number % 5 == 0) {
      ASSERT_OK(catalog.table()->deleteRecord(id));
    }
  }
  ASSERT_OK(catalog.table()->newFieldID(&id));
  ASSERT_OK(catalog.table()->addField(id, u"Price", {BaseType::kReal, {}}));
  CInterfacePtr<IStringListTable> status;
  ASSERT_OK(catalog->getStringListTable(table_name::kStatus, status.out()));
  ASSERT_OK(status->appendString(0, u"Approved", nullptr));

  const auto groups = newListPack();
  ASSERT_OK(groups->listAppendPack(packs::record("Name"_fcc, CXString(u"editors"))));
  ASSERT_OK(catalog.as<IGroups>()->setGroups(groups));
  ASSERT_OK(catalog->setUserPermissions(groups));
  CInterfacePtr<IPack> properties;
  ASSERT_OK(catalog->getCatalogProperties(properties.out()));
  ASSERT_TRUE(packs::put(properties, "Note"_fcc, 7));
  ASSERT_OK(catalog->setCatalogProperties(properties));
}

/// Writes down a catalog's events.
class Listener final : public ComObject<INotifyDBProperties, INotifyDBCategories, INotifyClosing> {
 public:
  explicit Listener(IDatabase* catalog) {
    const auto source = queryInterface<IUpdateSource>(catalog);
    EXPECT_OK(source->addListener(INotifyDBProperties::kIID, static_cast<INotifyDBProperties*>(this)));
    EXPECT_OK(source->addListener(INotifyDBCategories::kIID, static_cast<INotifyDBCategories*>(this)));
    EXPECT_OK(source->addListener(INotifyClosing::kIID, static_cast<INotifyClosing*>(this)));
  }

  /// Those since the last call.
  std::string take() { return std::exchange(events_, {}); }

  HRESULT nameChanged(const CXString& name) override { return note("name " + name.toUtf8()); }
  HRESULT writeAccessPasswordChanged() override { return note("password"); }
  HRESULT catalogPropertiesChanged() override { return note("properties"); }
  HRESULT isDamaged() override { return note("damaged"); }
  HRESULT userPermsChanged() override { return note("users"); }
  HRESULT accessibleHasChanged(bool accessible) override { return note(accessible ? "free" : "busy"); }
  HRESULT categoryAdded(int32_t, int32_t id, CategoryType, const CXString&) override { return note("added", id); }
  HRESULT relatedCategoryAdded(int32_t, int32_t, int32_t id, const CXString&) override { return note("alias", id); }
  HRESULT categoryDeleted(int32_t id) override { return note("deleted", id); }
  HRESULT categoryChangedParent(int32_t id, int32_t) override { return note("moved", id); }
  HRESULT categoryChangedType(int32_t id, CategoryType) override { return note("retyped", id); }
  HRESULT categoryChangedToRelated(int32_t id, int32_t) override { return note("related", id); }
  HRESULT categoryRenamed(int32_t id, const CXString&) override { return note("renamed", id); }
  HRESULT categoryTreeReset() override { return note("reset"); }
  HRESULT hasClosed() override { return note("closed"); }

 private:
  HRESULT note(const std::string& event, int32_t id) { return note(event + ' ' + std::to_string(id)); }
  HRESULT note(const std::string& event) {
    events_ += (events_.empty() ? "" : ", ") + event;
    return S_OK;
  }

  std::string events_;
};

}  // namespace catalog_test
