// What exports and imports make of categories that a catalog has, and its window does not show.
#include <gtest/gtest.h>

#include "base/values/stream_access.h"
#include "interfaces/fields/table_names.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/catalogs/environment.h"
#include "operations/exchange/export.h"
#include "operations/exchange/import.h"
#include "tests/support/catalog_object.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"

namespace {

// The parameter decides whether records or categories are exported and read back; the catalogs are
// set up the same way for both.
class HiddenCategories : public testing::TestWithParam<LayoutKind> {
 protected:
  void SetUp() override {
    ASSERT_TRUE(model_.session->getDefaultAppEnvByICatalog(source_.catalog, &env_));
    for (const char* path : {"Places:Rome", "Places:Milan"}) records_.push_back(source_.addRecord("a", {}, path));
  }

  // Writes the source as it is at the time of the call, so a test has to narrow the view of the
  // source before it calls this.
  CInterfacePtr<IDataStream> exported() {
    auto stream = newMemoryStream();
    CExport writer;
    EXPECT_TRUE(writer.initialize(env_, source_.catalog, source_.categories, stream, true, GetParam(), true));
    CInterfacePtr<IAssetTagCollection> all;
    EXPECT_TRUE(duCreateAssetTagCollection(source_.catalog, all.out()));
    for (const int32_t id : records_) {
      CInterfacePtr<IAssetTag> record;
      EXPECT_OK(all->getAssetTagByID(id, nullptr, record.out()));
      EXPECT_TRUE(GetParam() == LayoutKind::kCategories || writer.exportAssetTag(record));
    }
    all->close();
    EXPECT_TRUE(GetParam() == LayoutKind::kRecords || writer.exportCategories(std::nullopt, 0, false));
    // The reader gets a stream of its own with the same bytes, apart from the one that the writer
    // has used.
    return newMemoryStream(*streams::readAll(stream));
  }

  /// As a search for that category does.
  static void showOnly(ICategories* tree, int32_t category) {
    // The query for no records empties the view first; the one category is then added to it. The
    // catalog itself keeps all the others.
    const auto view = queryInterface<IEnterpriseCategories>(tree);
    const auto nothing = newQuery(table_name::kCategories);
    int32_t added = 0;
    ASSERT_OK(nothing->setQueryType(QueryType::kNoRecords));
    ASSERT_OK(view->findCategoriesByQuery(nothing));
    ASSERT_OK(view->addCategoriesToView(&category, 1, &added, true));
  }

  // Counts only what this tree shows, so a hidden category gives 0 here although the catalog has
  // it.
  static int32_t countNamed(ICategories* tree, const CXString& name) {
    int32_t count = 0;
    EXPECT_OK(tree->findCategoriesByName(category_match::kEquals, name, nullptr, &count));
    return count;
  }

  StartedModel model_;
  TestCatalogObject source_;
  TestCatalogObject target_;
  CAppEnv* env_ = nullptr;
  std::vector<int32_t> records_;
};

// The target has "Places:Rome" already but shows only "People". An import that searched just the
// visible tree would miss "Places" and make a second one.
TEST_P(HiddenCategories, TakeInWhatIsImportedAndGetNoTwins) {
  int32_t id = 0;
  ASSERT_OK(target_.categories->createCategoryPath("Places:Rome", &id, false));
  ASSERT_OK(target_.categories->createCategoryPath("People", &id, false));
  // `id` is that of "People" by now, as the second call has overwritten the first result.
  showOnly(target_.categories, id);
  // Makes sure that "Places" is really hidden; otherwise the rest would prove nothing about hidden
  // categories.
  ASSERT_EQ(countNamed(target_.categories, "Places"), 0);
  if (GetParam() == LayoutKind::kRecords) {
    // They go along with the records all the same.
    ASSERT_OK(source_.categories->createCategoryPath("Others", &id, false));
    showOnly(source_.categories, id);
  }

  CImport reader;
  const bool ofRecords = GetParam() == LayoutKind::kRecords;
  ASSERT_TRUE(
      reader.initialize(env_, target_.catalog, target_.categories, nullptr, exported(), GetParam(), /*silent=*/true));
  ASSERT_TRUE(ofRecords ? reader.ImportAssetTags(nullptr) : reader.ImportCategories(true, nullptr, nullptr));

  // A new tree from the catalog is not narrowed as the target's own is, so twins would show up in
  // its counts. "Places" and "Rome" must have been used again, and "Milan" added once.
  CInterfacePtr<ICategories> whole;
  ASSERT_OK(target_.catalog->newCategories(whole.out()));
  for (const char* name : {"Places", "Rome", "Milan", "People"}) EXPECT_EQ(countNamed(whole, name), 1) << name;
  whole->close();
  EXPECT_EQ(countNamed(target_.categories, "Milan"), 1) << "What is new is shown.";
}

INSTANTIATE_TEST_SUITE_P(Imported, HiddenCategories, testing::Values(LayoutKind::kRecords, LayoutKind::kCategories));

}  // namespace
