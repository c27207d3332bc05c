// Colons in the names of categories, which the paths of records write twice.
#include <gtest/gtest.h>

#include "base/values/stream_access.h"
#include "operations/catalogs/environment.h"
#include "operations/exchange/export.h"
#include "operations/exchange/import.h"
#include "operations/saving/record_finder.h"
#include "tests/support/catalog_object.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"

namespace {

// Each category takes a record through export and import within one catalog, and the new record
// must land in the very same category. No category may come into being on the way, which the
// counts before and after show.
TEST(ColonsInCategories, LeadRecordsToTheOnesThatTheyWereIn) {
  const StartedModel model;
  TestCatalogObject catalog;
  ICategories* const tree = catalog.categories;
  CAppEnv* env = nullptr;
  ASSERT_TRUE(model.session->getDefaultAppEnvByICatalog(catalog.catalog, &env));
  int32_t count = 0;
  std::vector<int32_t> ids;
  // With the colons of the names doubled, the paths read `Moods:::-)`, `To do:::Ann` and
  // `Re:::::re`. The divider is the first of three colons in one path and the last of three in the
  // next, so cutting at a fixed place in a run of colons would fail.
  for (const auto& [parent, name] : {std::pair("Moods", ":-)"), {"To do:", "Ann"}, {"Re:", ":re"}}) {
    int32_t id = 0;
    ASSERT_OK(tree->createCategory(kTopLevelCategory, parent, &id));
    ASSERT_OK(tree->createCategory(id, name, &id));
    ids.push_back(id);
  }
  ASSERT_OK(tree->countCategories(false, &count));
  for (const int32_t category : ids) {
    const auto record = RecordFinder(catalog.catalog).find(catalog.addRecord("photo"));
    ASSERT_OK(record.as<IAssetTagCategories>()->addCategory(category));
    ASSERT_OK(record->saveRecord());
    const auto stream = newMemoryStream();
    CExport writer;
    CImport reader;
    std::vector<int32_t> added;
    ASSERT_TRUE(writer.initialize(env, catalog.catalog, tree, stream, true, LayoutKind::kRecords, true) &&
                writer.exportAssetTag(record) &&
                reader.initialize(env, catalog.catalog, tree, nullptr, stream, LayoutKind::kRecords, true) &&
                reader.ImportAssetTags(&added));
    int32_t id = 0;
    CXString path;
    ASSERT_OK(RecordFinder(catalog.catalog).find(added.at(0)).as<IAssetTagCategories>()->getCategoryID(0, &id));
    EXPECT_EQ(id, category);
    ASSERT_OK(tree->getCategoryPath(category, &path));
    EXPECT_OK(tree->findCategoryByPath(path, kTopLevelCategory, &id));
    EXPECT_EQ(id, category) << path.toUtf8();
    // The path names an existing category, so this has to find it and not make a second one.
    EXPECT_OK(tree->createCategoryPath(path, &id, false));
    EXPECT_EQ(id, category) << path.toUtf8();
  }
  int32_t after = 0;
  ASSERT_OK(tree->countCategories(false, &after));
  EXPECT_EQ(after, count);
}

}  // namespace
