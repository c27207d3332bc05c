// Which records are found in which category must agree with what each record lists, whatever is done to both, and no
// maintenance may change it.
#include <random>

#include "engine/catalog/catalog_test_support.h"
#include "engine/values/stored_lists.h"

namespace catalog_test {
namespace {

using IDs = std::vector<int32_t>;

CInterfacePtr<ITable> tableOf(IDatabase* catalog, const CXString& name) {
  CInterfacePtr<ITable> table;
  EXPECT_OK(catalog->getTable(name, table.out()));
  return table;
}

IDs idsIn(IDatabase* catalog, const CXString& table) {
  return id_lists::read(tableOf(catalog, table).as<IIDList>()).value();
}

// Goes through a link condition of a query, not through the lists in the records, so that the two
// can be compared. `category` stays 0 for `kHasNoValue`, which asks for the records that are in no
// category.
IDs findFiled(IDatabase* catalog, QueryOperator op, int32_t category = 0) {
  const auto query = newQuery(table_name::kAssetRecords);
  const auto found = newIDList();
  EXPECT_OK(query->addLinkCondition(Combination::kOr, nullptr, table_name::kCategories,
                                    table_name::kRecordCategoryRelations, op, category, nullptr, 0));
  EXPECT_OK(tableOf(catalog, table_name::kAssetRecords).as<ITableBrowsing>()->findRecords(query, found));
  return id_lists::read(found).value();
}

// Describes the tree, the list of each record and the search result of each category in one
// string, so that two states can be compared with ==. On the way it checks that a record is among
// the unfiled ones exactly when its list is empty.
std::string filingIn(IDatabase* catalog) {
  std::string filing = treeOf(catalog);
  std::map<int32_t, IDs> found;
  for (const int32_t category : idsIn(catalog, table_name::kCategories)) {
    found[category] = findFiled(catalog, QueryOperator::kEqual, category);
  }
  const IDs unfiled = findFiled(catalog, QueryOperator::kHasNoValue);
  for (const int32_t id : idsIn(catalog, table_name::kAssetRecords)) {
    CInterfacePtr<IRecord> record;
    EXPECT_OK(tableOf(catalog, table_name::kAssetRecords).as<ITableBrowsing>()->getRecord(id, nullptr, record.out()));
    const IDs listed = ReadRecordIDListField(record).value();
    EXPECT_EQ(std::ranges::count(unfiled, id), listed.empty()) << id;
    // `found` was filled from the categories that exist. A record that still lists a deleted one
    // therefore meets an empty result here, and the count of 0 fails.
    for (const int32_t category : listed) EXPECT_EQ(std::ranges::count(found[category], id), 1) << id;
    filing += "; " + std::to_string(id) + testing::PrintToString(listed);
  }
  return filing + testing::PrintToString(found);
}

TEST(FiledRecords, AreFoundWhereTheyListThemselvesAfterAnyChangeAndMaintenance) {
  // The fixed seed makes each run repeat the same changes.
  std::mt19937 random(7);
  TestCatalog catalog;
  ASSERT_OK(catalog.table()->setRecordRecovery(true));
  const auto any = [&](const CXString& table) {
    const IDs ids = idsIn(catalog.get(), table);
    return ids.empty() ? 0 : ids[random() % ids.size()];
  };
  // Makes one random change. Results are dropped, since an id may be 0 for an empty table and both
  // categories may be the same one; a refused change has to leave the filing consistent too.
  const auto change = [&](const CXString& name) {
    const ErrorSilencer someAreRefused;
    const int32_t record = any(table_name::kAssetRecords);
    const int32_t one = any(table_name::kCategories);
    const int32_t other = any(table_name::kCategories);
    const auto records = catalog.table();
    const auto categories = catalog.as<IDBCategories>();
    const auto values = newRecord();
    // Two equal picks give an empty list, so some records stay unfiled and none lists a category
    // twice.
    const IDs wanted = one == other ? IDs() : IDs{one, other};
    WriteRecordIDListField(values, wanted);
    // The ranges are weights out of 24: 0 and 1 add a record with an arbitrary category number, 5
    // to 8 update one, 22 and 23 move a category.
    const auto choice = random() % 24;
    int32_t id = 0;
    if (choice < 2) {
      WriteRecordIDListField(values, IDs{static_cast<int32_t>(random() % 20 + 1)});  // may be deleted by now
      records->addRecord(values, nullptr);
    } else if (choice < 5) {
      records->addRecord(values, nullptr);
    } else if (choice < 9) {
      records->updateRecord(record, values);
    } else if (choice < 11) {
      records->deleteRecord(record);
    } else if (choice < 12) {
      records->recoverDeletedRecords(nullptr);
    } else if (choice < 15) {
      categories->createCategory(random() % 3 == 0 ? one : kTopLevelCategory, name, &id);
    } else if (choice < 17) {
      categories->makeRelatedCategory(one, other);
    } else if (choice < 18) {
      categories->makeOrdinaryCategory(one);
    } else if (choice < 20) {
      categories->createRelatedCategory(kTopLevelCategory, one, name, &id);
    } else if (choice < 22) {
      categories->deleteCategory(one);
    } else {
      categories->moveCategory(one, other);
    }
  };
  const std::string target = catalog.folder() / "Copy.kcf";
  const std::function<void()> maintenance[] = {
      [&] { catalog.reopen(); },
      [&] { ASSERT_OK(catalog->repairCatalogLocally(nullptr)); },
      [&] { ASSERT_OK(catalog->compact(nullptr)); },
      [&] {
        const auto copy = makeObject<CCommonDatabase>();
        ASSERT_OK(copy->copyFrom(catalog.get(), newFileRef(target), nullptr, nullptr));
        EXPECT_EQ(filingIn(copy), filingIn(catalog.get()));
        // Closed so that a later round can replace the same file.
        ASSERT_OK(copy->closeCatalog());
      },
  };
  // 1200 changes with a check after every 40th make 30 rounds of maintenance. The step is also the
  // name of a new category, so no two are created with the same name.
  for (int step = 1; step <= 1200; ++step) {
    change(CXString(step));
    if (step % 40 != 0) continue;
    const std::string before = filingIn(catalog.get());
    maintenance[random() % std::size(maintenance)]();
    ASSERT_EQ(filingIn(catalog.get()), before) << step;
    // A failed EXPECT in `filingIn` does not stop the loop, so this ends it at the first bad round
    // and tells the step.
    ASSERT_FALSE(testing::Test::HasFailure()) << step;
  }
}

}  // namespace
}  // namespace catalog_test
