#include "access/layout/table_layout.h"

#include <thread>

#include "access/catalog/record_values.h"
#include "access/database/database_error.h"
#include "access/layout/field_table.h"
#include "base/language/language.h"
#include "base/values/pack_access.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/fields/built_in_fields.h"
#include "tests/support/results.h"
#include "tests/support/test_catalog.h"

namespace {

using testing::ElementsAre;

constexpr GUID kField = "00000100-0000-0000-0000-000000000000"_guid;

class Listener final : public ComObject<INotifyTableLayout, INotifyClosing> {
 public:
  HRESULT fieldAdded(int32_t) override { return note("added"); }
  HRESULT fieldUpdated(int32_t) override { return note("updated"); }
  HRESULT fieldDeleted(int32_t) override { return note("deleted"); }
  HRESULT hasClosed() override { return note("closed"); }

  std::vector<std::string> events;

 private:
  HRESULT note(const char* event) {
    events.emplace_back(event);
    return S_OK;
  }
};

class TableLayout : public testing::Test {
 protected:
  TestCatalog catalog;
  CInterfacePtr<CTableLayout> records = makeObject<CTableLayout>(LayoutKind::kRecords, catalog.get());
  CInterfacePtr<CTableLayout> categories = makeObject<CTableLayout>(LayoutKind::kCategories, catalog.get());

  /// Makes an indexed field for the entries of a list, and tells its number.
  static int32_t createSeasons(const CInterfacePtr<CTableLayout>& layout) {
    tTypedString type{BaseType::kStringList, {}};
    CInterfacePtr<IStringListTable> list;
    int32_t field = 0;
    EXPECT_OK(layout->createStringList(u"Season", &type.stringListTable, list.out()));
    EXPECT_OK(layout->createField(kField, u"Season", type));
    EXPECT_OK(layout->setIndexKind(kField, index_bits::kWholeValue));
    EXPECT_OK(layout->buildIndex(kField, index_bits::kWholeValue, nullptr, false));
    EXPECT_OK(layout->getFieldID(kField, &field));
    return field;
  }
};

TEST_F(TableLayout, FollowsChangesMadeThroughAnotherLayoutUntilTheCatalogCloses) {
  const auto other = makeObject<CTableLayout>(LayoutKind::kRecords, catalog.get());
  const auto listener = makeObject<Listener>();
  ASSERT_OK(records->addListener(INotifyTableLayout::kIID, listener->unknown()));
  ASSERT_OK(records->addListener(INotifyClosing::kIID, listener->unknown()));

  ASSERT_OK(other->createField(kField, u"Price", {BaseType::kReal, {}}));
  EXPECT_FAILS(records->createField(kField, u"Again", {}), DatabaseError::kFieldExists);
  ASSERT_OK(other->setFieldName(kField, kLanguageGerman, u"Preis"));
  ASSERT_OK(other->setFieldPack(kField, packs::record(field_property::kFlags, 7)));

  GUID field;
  bool found = false;
  CInterfacePtr<IPack> pack;
  EXPECT_OK(records->findFieldByName(u"Preis", kLanguageEnglish, &found, &field));
  EXPECT_TRUE(found && field == kField);
  ASSERT_OK(records->getFieldPack(kField, pack.out()));
  packs::put(pack, field_property::kFlags, 8);
  ASSERT_OK(records->getFieldPack(kField, pack.out()));
  EXPECT_EQ(packs::find<int32_t>(pack, field_property::kFlags), 7) << "a reader's change stays its own";

  ASSERT_OK(other->deleteField(kField));
  int32_t id = 0;
  EXPECT_FAILS(records->getFieldID(kField, &id), AccessError::kFieldNotFound);
  ASSERT_OK(other->createField(kField, u"Price", {}));
  EXPECT_OK(records->getFieldID(kField, &id));
  EXPECT_FAILS(categories->deleteField(category_field_uid::kCategoryType), DatabaseError::kBuiltInField);
  ASSERT_OK(catalog->closeCatalog());
  EXPECT_FAILS(records->getFieldCount(&id), DatabaseError::kLayoutClosed);
  EXPECT_THAT(listener->events, ElementsAre("added", "updated", "updated", "deleted", "added", "closed"));
}

TEST_F(TableLayout, FindsAndReplacesAListValueInItsOwnTable) {
  const int32_t field = createSeasons(categories);

  const auto table = catalog.table(table_name::kCategories);
  const auto addWith = [&](const CXString& name, std::vector<int32_t> values) {
    const int32_t id = catalog.addCategory(name);
    const auto record = newRecord();
    values.size() == 1 ? record->putLong(field, values[0])
                       : record.as<IRecord3>()->putLongArray(field, values.data(), 2);
    EXPECT_OK(table->updateRecord(id, record));
    return id;
  };
  addWith(u"One", {1});
  addWith(u"Two", {1, 2});
  const auto isUsed = [&](int32_t value) {
    bool used = false;
    EXPECT_OK(categories->isStringListValueUsed(u"SEASON", value, &used));
    return used;
  };
  EXPECT_TRUE(isUsed(1));
  ASSERT_OK(categories->replaceStringListValue(u"Season", 1, 3));
  EXPECT_THAT((std::array{isUsed(1), isUsed(2), isUsed(3)}), ElementsAre(false, true, true));

  ASSERT_OK(categories->setIndexKind(kField, 0));
  ASSERT_OK(categories->replaceStringListValue(u"Season", 3, 1));
  EXPECT_THAT((std::array{isUsed(1), isUsed(2), isUsed(3)}), ElementsAre(true, true, false));
}

TEST_F(TableLayout, AValueThatSomebodyAddsWhileAnotherIsReplacedStays) {
  const int32_t field = createSeasons(records);
  const auto table = catalog.table(table_name::kAssetRecords);
  const auto recordWith = [&](std::vector<int32_t> values) {
    auto record = newRecord();
    EXPECT_OK(record.as<IRecord3>()->putLongArray(field, values.data(), static_cast<int32_t>(values.size())));
    return record;
  };
  int32_t first = 0;
  int32_t second = 0;
  ASSERT_OK(table->addRecord(recordWith({1}), &first));
  ASSERT_OK(table->addRecord(recordWith({1, 2}), &second));

  /// Changes the first record, which has been looked at, as soon as the second has changed.
  class Colleague final : public ComObject<INotifyTableRecords> {
   public:
    explicit Colleague(std::function<void()> change) : change_(std::move(change)) {}
    HRESULT recordAdded(int32_t) override { return S_OK; }
    HRESULT recordUpdated(int32_t) override {
      if (const auto change = std::exchange(change_, nullptr)) change();
      return S_OK;
    }
    HRESULT recordDeleted(int32_t) override { return S_OK; }

   private:
    std::function<void()> change_;
  };
  const auto colleague = makeObject<Colleague>([&] { EXPECT_OK(table->updateRecord(first, recordWith({1, 2}))); });
  ASSERT_OK(table.as<IUpdateSource>()->addListener(INotifyTableRecords::kIID, colleague->unknown()));
  ASSERT_OK(records->replaceStringListValue(u"Season", 1, 3));
  table.as<IUpdateSource>()->removeListener(colleague->unknown());

  for (const int32_t id : {first, second}) {
    CInterfacePtr<IRecord> record;
    ASSERT_OK(table.as<IEnterpriseTable>()->getRecord(id, newIDList(std::array{field}), record.out()));
    EXPECT_EQ(record_values::numbers(record, field), (std::vector{3, 2}));
  }
}

TEST_F(TableLayout, PassesItsSelfTestOnAnEmptyTable) {
  GUID field;
  for (int32_t count = 0; SUCCEEDED(records->getFieldCount(&count)) && count > 0;) {
    ASSERT_OK(records->getIndFieldGUID(0, &field));
    ASSERT_OK(records->deleteField(field));
  }
  EXPECT_OK(records->runSelfTest());
}

TEST_F(TableLayout, ReadersRaceWithChangesAndAClose) {
  std::vector<std::jthread> readers;
  for (int i = 0; i < 3; ++i) {
    readers.emplace_back([&] {
      const ErrorSilencer silence;
      for (int32_t count = 0; SUCCEEDED(records->getFieldCount(&count));) {
        CInterfacePtr<IPack> pack;
        CInterfacePtr<IStringListTable> list;
        records->getFieldPack(kField, pack.out());
        if (SUCCEEDED(records->getStringListTable(record_field_uid::kLabel, nullptr, list.out()))) {
          list->countStrings(&count);
        }
      }
    });
  }
  for (int i = 0; i < 20; ++i) {
    EXPECT_OK(records->createField(kField, u"Passing", {}));
    EXPECT_OK(records->deleteField(kField));
  }
  EXPECT_OK(catalog->closeCatalog());
}

}  // namespace
