// Relation tables, and the old catalogs that keep their categories in one.
#include "base/util/scope_guard.h"
#include "engine/tables/table_test_support.h"

namespace table_testing {
namespace {

// Gives each test an empty catalog of the old format and reads its relations from either end.
class OldCatalog : public ::testing::Test {
 protected:
  void SetUp() override { catalog_.addAssetFields(); }
  IDs rightsOf(int32_t left) {
    CInterfacePtr<IIDList> list;
    EXPECT_OK(catalog_.relations()->getRights(left, list.out()));
    return idsOf(list);
  }
  IDs leftsOf(int32_t right) {
    CInterfacePtr<IIDList> list;
    EXPECT_OK(catalog_.relations()->getLefts(right, list.out()));
    return idsOf(list);
  }
  int32_t addCategory() { return add(catalog_.categories(), record()); }

  BareCatalog catalog_{kOldFormatVersion};
};

TEST_F(OldCatalog, BothSidesOfARelationAgree) {
  const auto pairs = catalog_.relations();
  EXPECT_THAT(rightsOf(5), IsEmpty());
  // Removing a key that has no pairs is no error.
  ASSERT_OK(pairs->removeLeft(5));
  ASSERT_OK(pairs->addRights(5, newIDList(IDs{7, 3, 9})));
  ASSERT_OK(pairs->addLefts(newIDList(IDs{1, 2}), 9));
  ASSERT_OK(pairs->addPair(1, 3));
  // The pairs are now 5 with 3, 7 and 9, 1 with 3 and 9, and 2 with 9.
  EXPECT_THAT(leftsOf(9), ElementsAre(1, 2, 5));

  const auto batches = pairs.as<IIDPairTableExtension>();
  const auto list = newIDList(IDs{8});
  ASSERT_OK(batches->addAllLefts(list));
  EXPECT_THAT(idsOf(list), ElementsAre(1, 2, 5, 8));
  // Takes 1, 2 and 5 out again, which leaves 8; the rights of 1 and 2 then add 3 and 9.
  ASSERT_OK(batches->subtractAllLefts(list));
  ASSERT_OK(batches->addRightsOf(IDs{1, 2}, list));
  EXPECT_THAT(idsOf(list), ElementsAre(3, 8, 9));

  ASSERT_OK(pairs->removeRight(9));
  ASSERT_OK(pairs->removePair(1, 3));
  EXPECT_THAT(rightsOf(5), ElementsAre(3, 7));
  EXPECT_THAT(leftsOf(3), ElementsAre(5));
  int32_t left = 0;
  int32_t right = 0;
  // Only (5, 3) and (5, 7) are left, at positions 0 and 1, so 2 is the first position to be
  // refused.
  EXPECT_FAILS(batches->getPairAt(2, &left, &right), TableError::kBadArgument);
  ASSERT_OK(pairs->getPairCount(&left));
  EXPECT_EQ(left, 2);
  EXPECT_FALSE(catalog_.damaged);
}

TEST_F(OldCatalog, ACheckRemovesThePairsOfRecordsThatAreGone) {
  const int32_t category = addCategory();
  // There is no category 77, and below no asset 88, so the check has an orphan to find on each
  // side. Only the pair of the two real records may survive.
  const int32_t id = add(catalog_.assets(), inCategories({category, 77}));
  ASSERT_OK(catalog_.relations()->addPair(88, category));
  ASSERT_OK(catalog_.relations().as<ITablePrivate>()->checkRecordFile(nullptr, nullptr));
  EXPECT_THAT(rightsOf(id), ElementsAre(category));
  EXPECT_THAT(leftsOf(category), ElementsAre(id));
}

TEST_F(OldCatalog, CategoriesFollowTheWritesOfARecord) {
  CQorTable& assets = catalog_.assets();
  const IDs categories = {addCategory(), addCategory()};
  ASSERT_OK(assets.setRecordRecovery(true));
  const int32_t id = add(assets, inCategories(categories));
  // This record does not mention categories, so the relations must stay as they were.
  ASSERT_OK(assets.updateRecord(id, record(kSize, 1)));
  EXPECT_EQ(rightsOf(id), categories);

  ASSERT_OK(assets.deleteRecord(id));
  EXPECT_THAT(rightsOf(id), IsEmpty());
  // The category goes while the asset is deleted, so the recovered asset may return only to the
  // other one.
  ASSERT_OK(catalog_.categories().deleteRecord(categories[0]));
  ASSERT_OK(assets.recoverDeletedRecords(nullptr));
  EXPECT_THAT(*ReadRecordIDListField(load(assets, id)), ElementsAre(categories[1]));

  // Here the categories are removed explicitly, unlike in the first update.
  ASSERT_OK(assets.updateRecord(id, without(pseudo_field::kCategories)));
  EXPECT_THAT(rightsOf(id), IsEmpty());
}

TEST_F(OldCatalog, DatesAreStoredInLocalTimeAndACopyConvertsThem) {
  // The sign in TZ is reversed: this zone is two hours ahead of UTC.
  setenv("TZ", "XXX-2", 1);
  tzset();
  const ScopeGuard restoreZone([] {
    unsetenv("TZ");
    tzset();
  });
  constexpr int32_t kMoment = 1'000'000'000;
  const auto dated = record(kDate, kMoment);
  // One date is stored by an addition and the other by an update, so that both ways of writing are
  // covered.
  const IDs ids = {add(catalog_.assets(), dated), add(catalog_.assets(), record())};
  ASSERT_OK(catalog_.assets().updateRecord(ids[1], dated));
  // Storing must convert a copy and leave the caller's record alone.
  EXPECT_EQ(valueOf<int32_t>(dated, kDate), kMoment);
  CInterfacePtr<IRecord> stored;
  ASSERT_OK(catalog_.assets().getRecordUnlocked(ids[1], nullptr, stored.out()));
  // Read without conversion, the stored value is 7200 seconds later: 1,000,007,200.
  EXPECT_EQ(valueOf<int32_t>(stored, kDate), kMoment + 2 * 3600);
  const int32_t category = addCategory();
  ASSERT_OK(catalog_.relations()->addPair(ids[0], category));

  BareCatalog current;
  current.addAssetFields();
  ASSERT_OK(current.assets().copyRecordsFrom(catalog_.assets().unknown(), nullptr, nullptr));
  ASSERT_OK(current.categories().copyRecordsFrom(catalog_.categories().unknown(), nullptr, nullptr));
  // The relation table is not copied, so the new catalog can know the category only through the
  // copied asset. Both catalogs must give the original moment when loaded.
  for (BareCatalog* catalog : {&catalog_, &current}) {
    const auto loaded = load(catalog->assets(), ids[0]);
    EXPECT_EQ(valueOf<int32_t>(loaded, kDate), kMoment);
    EXPECT_THAT(*ReadRecordIDListField(loaded), ElementsAre(category));
  }
}

}  // namespace
}  // namespace table_testing
