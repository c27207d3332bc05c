#include <filesystem>

#include "engine/catalog/catalog_test_support.h"
#include "engine/tables/table_error.h"
#include "engine/values/stored_lists.h"
#include "tests/support/full_disk.h"

namespace catalog_test {
namespace {

using IDs = std::vector<int32_t>;

class RelatedCategories : public testing::Test {
 protected:
  int32_t addRelated(int32_t originalID) const {
    int32_t id = 0;
    EXPECT_OK(catalog.as<IDBCategories>()->createRelatedCategory(kTopLevelCategory, originalID, u"related", &id));
    return id;
  }

  static CInterfacePtr<IRecord> recordIn(const IDs& categories) {
    const auto record = newRecord();
    record->putString(record_field_id::kRecordName, u"photo");
    WriteRecordIDListField(record, categories);
    return record;
  }

  int32_t file(const IDs& categories) const {
    int32_t id = 0;
    EXPECT_OK(catalog.table()->addRecord(recordIn(categories), &id));
    return id;
  }

  IDs categoriesOf(int32_t id) const {
    CInterfacePtr<IRecord> record;
    EXPECT_OK(catalog.table().as<ITableBrowsing>()->getWholeRecord(id, record.out()));
    return ReadRecordIDListField(record).value();
  }

  IDs recordsIn(int32_t category) const { return recordsInCategory(catalog.table().as<ITableBrowsing>(), category); }

  /// As a client does that has read `before`.
  void change(int32_t id, const IDs& before, const IDs& after) const {
    const auto changes = newRecord();
    for (const auto& [field, ids] :
         {std::pair{pseudo_field::kCategoriesBefore, before}, {pseudo_field::kCategories, after}}) {
      IDs stored = ids;
      for (int32_t& category : stored) storeValue(&category, category, ByteOrder::kBig);
      changes->putBytes(field, stored.data(), static_cast<int32_t>(stored.size() * sizeof(int32_t)));
    }
    EXPECT_OK(catalog.table()->updateRecord(id, changes));
  }

  TestCatalog catalog;
  const int32_t anna = catalog.addCategory(u"Anna");
  const int32_t bert = catalog.addCategory(u"Bert");
  const int32_t related = addRelated(anna);
  const int32_t ofRelated = addRelated(related);
};

TEST_F(RelatedCategories, RecordsAreStoredUnderTheOriginal) {
  const int32_t added = file({related, bert, ofRelated});
  EXPECT_EQ(categoriesOf(added), (IDs{anna, bert}));
  const int32_t changed = file({});
  change(changed, {}, {related});
  EXPECT_EQ(categoriesOf(changed), IDs{anna});
  for (const int32_t category : {anna, related, ofRelated}) EXPECT_EQ(recordsIn(category), (IDs{added, changed}));

  change(added, {anna, bert}, {bert});
  EXPECT_EQ(recordsIn(related), IDs{changed});
}

TEST_F(RelatedCategories, WhatIsStoredUnderThemIsFoundAndCanBeTakenOut) {
  const int32_t claire = catalog.addCategory(u"Claire");
  const int32_t record = file({claire, bert});
  ASSERT_OK(catalog.as<IDBCategories>()->makeRelatedCategory(claire, related));
  EXPECT_EQ(categoriesOf(record), (IDs{claire, bert}));
  for (const int32_t category : {anna, related, claire}) EXPECT_EQ(recordsIn(category), IDs{record});

  change(record, {claire, bert}, {bert});
  EXPECT_EQ(categoriesOf(record), IDs{bert});
  EXPECT_EQ(recordsIn(anna), IDs{});

  ASSERT_OK(catalog.as<IDBCategories>()->makeRelatedCategory(bert, anna));
  ASSERT_OK(catalog.as<IDBCategories>()->deleteCategory(bert));
  EXPECT_EQ(recordsIn(anna), IDs{record}) << "the original keeps them";
}

TEST_F(RelatedCategories, LeaveTheirRecordsToAnOriginalThatOnlyTheirSubcategoriesLeadTo) {
  const auto categories = catalog.as<IDBCategories>();
  const int32_t claire = catalog.addCategory(u"Claire");
  const int32_t record = file({bert});
  int32_t below = 0;
  ASSERT_OK(categories->createRelatedCategory(bert, anna, u"below", &below));
  ASSERT_OK(categories->makeRelatedCategory(bert, claire));
  ASSERT_OK(categories->makeRelatedCategory(claire, below));
  EXPECT_EQ(recordsIn(anna), IDs{record});
  ASSERT_OK(categories->deleteCategory(bert));
  EXPECT_EQ(recordsIn(anna), IDs{record});
}

TEST_F(RelatedCategories, GoOnlyWhenTheOriginalHasGotTheirRecords) {
  const int32_t record = file({bert});
  ASSERT_OK(catalog.as<IDBCategories>()->makeRelatedCategory(bert, anna));
  catalog.reopen();
  {
    const FullDisk disk(std::filesystem::file_size(catalog.path()));
    EXPECT_FAILS(catalog.as<IDBCategories>()->deleteCategory(bert), TableError::kDiskFull);
  }
  EXPECT_EQ(recordsIn(anna), IDs{record});
  ASSERT_OK(catalog.as<IDBCategories>()->deleteCategory(bert));
  EXPECT_EQ(recordsIn(anna), IDs{record});
}

TEST_F(RelatedCategories, LeaveTheirRecordsToTheOriginalInAnOldCatalogToo) {
  const auto old = makeObject<CCommonDatabase>();
  old->setFormatForCreation({.version = kOldFormatVersion});
  ASSERT_OK(old->createWithLayout(nullptr, newFileRef(catalog.folder() / "Old.kcf")));
  int32_t original = 0, other = 0, id = 0;
  ASSERT_OK(old->createCategory(kTopLevelCategory, u"Anna", &original));
  ASSERT_OK(old->createCategory(kTopLevelCategory, u"Bert", &other));
  const auto records = old->tables().tableAs<ITable>(table_name::kAssetRecords);
  ASSERT_OK(records->addRecord(recordIn({other}), &id));
  ASSERT_OK(old->makeRelatedCategory(other, original));
  ASSERT_OK(old->deleteCategory(other));
  CInterfacePtr<IRecord> record;
  ASSERT_OK(records.as<ITableBrowsing>()->getRecord(id, nullptr, record.out()));
  EXPECT_EQ(ReadRecordIDListField(record), IDs{original});
}

}  // namespace
}  // namespace catalog_test
