// A file stays where records show it that can't be told of another place.
#include <filesystem>

#include "base/util/scope_guard.h"
#include "model/collection/front_collection.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/selection/selection_test_support.h"

namespace {

using namespace selection_testing;
using std::filesystem::exists;

TEST_F(SelectionTest, AFileIsNotMovedAwayFromTheRecordOfALockedCatalogBeside) {
  const std::string path = catalogs / "Locked.kcf";
  int32_t shown = 0;
  {
    OpenCatalog catalog(path);
    shown = add(catalog, "a.jpg", "picture");
    const std::vector<int32_t> ids{shown};
    ASSERT_TRUE(CSelectionHelper(session, env, catalog.catalog, catalog.collection->peekIAssetTagCollection(),
                                 catalog.collection->peekICategories(), &ids, nullptr, false)
                    .UpdateSelectedAssetTags(nullptr, true, false));
    ASSERT_OK(catalog.database->setWriteAccessPassword(u"secret"));
  }
  OpenCatalog locked(path, false);
  require(both->addCatalogCollection(locked.collection));
  const int32_t own = add(first, "a.jpg", "picture");
  const int32_t other = add(first, "b.jpg", "another picture");
  files.write("b.xmp", "development");
  int32_t catalogID = 0;
  ASSERT_TRUE(duGetDatabaseID(first.catalog.get(), &catalogID));
  const auto move = [&] {
    CSelectionHelper helper(both, nullptr, false, file(target.path()));
    helper.SetExternalWorkingList({{catalogID, own}, {catalogID, other}});
    EXPECT_TRUE(helper.MoveSelectedAssets(false, nullptr));
    return SavedError::take().code();
  };

  EXPECT_EQ(move(), static_cast<int32_t>(SelectionError::kMustStayForOthers));
  EXPECT_EQ(pathOf(first, own), files / "a.jpg");
  EXPECT_EQ(pathOf(first, other), target / "b.jpg");
  EXPECT_FALSE(exists(files / "b.xmp"));
  EXPECT_EQ(pathOf(locked, shown), files / "a.jpg");

  ASSERT_OK(locked.catalog->unlock(u"secret"));
  EXPECT_EQ(move(), 0);
  for (const std::string& present : {pathOf(first, own), pathOf(locked, shown)}) EXPECT_EQ(present, target / "a.jpg");
}

/// The other window of the program.
CRefPtr<CMultiCatalogCollection>& otherWindow() {
  static CRefPtr<CMultiCatalogCollection> collection;
  return collection;
}

TEST_F(SelectionTest, AFileStaysOrLeadsTheRecordOfAnotherWindowAlong) {
  CRefPtr<CMultiCatalogCollection> alone;
  require(CMultiCatalogCollection::createLocalMultiCatalogCollection(alone.out()));
  require(alone->addCatalogCollection(first.collection));
  const int32_t own = add(first, "a.jpg", "picture");
  const int32_t shown = add(second, "a.jpg", "picture");
  ASSERT_TRUE(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  int32_t catalogID = 0;
  ASSERT_TRUE(duGetDatabaseID(first.catalog.get(), &catalogID));

  // It shows the catalog of the first window, too.
  otherWindow() = both;
  const ScopeGuard close([] {
    setOpenCollectionsSource(nullptr);
    otherWindow() = nullptr;
  });
  setOpenCollectionsSource([] { return std::vector{otherWindow()}; });
  const auto run = [&](const auto& command) {
    CSelectionHelper helper(alone, nullptr, false, file(target.path()));
    helper.SetExternalWorkingList({{catalogID, own}});
    EXPECT_TRUE(command(helper));
    return SavedError::take().code();
  };
  EXPECT_EQ(run([](CSelectionHelper& helper) { return helper.MoveSelectedAssets(false, nullptr); }), 0);
  EXPECT_EQ(pathOf(second, shown), target / "a.jpg");
  EXPECT_EQ(run([](CSelectionHelper& helper) { return helper.DeleteSelectedAssetTagsAndAssets(); }),
            static_cast<int32_t>(SelectionError::kAssetOfOtherRecord));
  EXPECT_TRUE(exists(target / "a.jpg"));

  otherWindow() = alone;
  int32_t otherID = 0;
  ASSERT_TRUE(duGetDatabaseID(second.catalog.get(), &otherID));
  CSelectionHelper helper(both, nullptr, false, nullptr);
  helper.SetExternalWorkingList({{otherID, shown}});
  EXPECT_TRUE(helper.DeleteSelectedAssetTagsAndAssets());
  EXPECT_EQ(pendingErrorCode(), 0);
  EXPECT_FALSE(exists(target / "a.jpg"));
}

}  // namespace
