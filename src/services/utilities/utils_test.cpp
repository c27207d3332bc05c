/*
 * Runs the catalog look-ups and chores against a real, initially bare catalog instead of mocks.
 * Each test opens its own, so the records and categories of one do not affect another.
 */
#include "services/utilities/utils.h"

#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/fields/built_in_fields.h"
#include "model/fields/fields_test_support.h"
#include "services/classes_error.h"

namespace {

TEST(Utils, FindsARecordByNameInSmallAndLargeCollections) {
  const BareCatalog open;
  // Counts across both sizes: the second round adds records 5 to 50 to the four already there.
  int32_t added = 0;
  const auto nameOf = [](int32_t number) {
    // Neighbours differ only in the accent: 3 gives "Müller 2" and 4 gives "Muller 2". A search
    // that ignores accents finds both, and the exact comparison must pick the right one.
    return CXString(number % 2 ? u"Müller " : u"Muller ") + CXString((number + 1) / 2);
  };
  // 4 records are scanned one by one. 50 is the smallest size that goes through the query.
  for (const int32_t size : {4, 50}) {
    int32_t last = 0;
    while (added < size) {
      CInterfacePtr<IAssetTag> record;
      ASSERT_OK(open.catalog->newAssetTag(record.out()));
      ASSERT_OK(record.as<IAssetInformation>()->setString(record_field_uid::kRecordName, nameOf(++added)));
      ASSERT_OK(record->saveRecord());
      ASSERT_OK(record->getRecordID(&last));
    }
    CInterfacePtr<IAssetTagCollection> all;
    ASSERT_TRUE(CUtils::getIAssetTagCollection(nullptr, open.catalog, tQueryType::kAllRecords, all.out()));
    int32_t id = 0;
    EXPECT_TRUE(CUtils::getRecordIDFromName(nullptr, open.catalog, all, nameOf(size), &id));
    EXPECT_EQ(id, last);
    CXString otherCase = nameOf(size);
    // "MULLER 2" equals no name exactly, so it is refused until a difference in case is allowed.
    otherCase.toUpper();
    EXPECT_REFUSED(CUtils::getRecordIDFromName(nullptr, open.catalog, all, otherCase, &id),
                   ClassesError::kRecordNameNotFound);
    EXPECT_TRUE(CUtils::getRecordIDFromName(nullptr, open.catalog, all, otherCase, &id, /*mayDifferInCase=*/true));
    EXPECT_EQ(id, last);
    // Once the record is out of the collection, its accented twin must not be taken for it, even
    // with case ignored.
    ASSERT_OK(all->removeRecordByID(last));
    EXPECT_REFUSED(CUtils::getRecordIDFromName(nullptr, open.catalog, all, nameOf(size), &id, true),
                   ClassesError::kRecordNameNotFound);
    EXPECT_REFUSED(CUtils::getRecordIDFromName(nullptr, open.catalog, all, "none", &id),
                   ClassesError::kRecordNameNotFound);
    all->close();
  }
}

TEST(Utils, NumbersACategoryNameThatMustBeUnique) {
  const BareCatalog open;
  CInterfacePtr<ICatalogProperties> properties;
  CInterfacePtr<ICategories> tree;
  ASSERT_OK(open.catalog->getPropertiesObject(properties.out()));
  ASSERT_OK(properties->setKeepCategoryNamesUnique(true));
  // makeUniqueName fetches a properties object of its own, so the setting is saved first.
  ASSERT_OK(properties->save());
  ASSERT_OK(open.catalog->newCategories(tree.out()));
  for (const char16_t* expected : {u"Name", u"Name 1", u"Name 2"}) {
    CXString name = "Name";
    int32_t id = 0;
    EXPECT_TRUE(CUtils::makeUniqueName(open.catalog, tree, &name));
    EXPECT_EQ(name, expected);
    // Creating the category takes the name, which forces the next round on to the next number.
    ASSERT_OK(tree->createCategory(0, name, &id));
  }
  tree->close();
}

TEST(Utils, RebuildsALocalCatalog) {
  const BareCatalog open;
  // The result only says that something failed, so the pending error code goes into the message.
  EXPECT_TRUE(CUtils::rebuildCatalog(nullptr, open.catalog)) << "error " << pendingErrorCode();
  EXPECT_TRUE(CUtils::compressCatalog(nullptr, open.catalog)) << "error " << pendingErrorCode();
}

}  // namespace
