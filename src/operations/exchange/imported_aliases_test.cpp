// Categories of an import file that the catalog has as aliases.
#include <gtest/gtest.h>

#include "base/error/error_state.h"
#include "base/values/stream_access.h"
#include "operations/catalogs/environment.h"
#include "operations/exchange/export.h"
#include "operations/exchange/import.h"
#include "operations/saving/record_finder.h"
#include "tests/support/catalog_object.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"

namespace {

// Carries two records, and then the category list, from one catalog to another in which the path
// "Trips:Rome" leads to an alias of "Places:Rome". Whatever the source has at or below that path
// must end up at the original, and the alias must stay without kids.
TEST(ImportedAliases, StandForTheirOriginals) {
  const StartedModel model;
  TestCatalogObject source;
  TestCatalogObject target;
  CAppEnv* env = nullptr;
  ASSERT_TRUE(model.session->getDefaultAppEnvByICatalog(target.catalog, &env));
  int32_t trips = 0;
  int32_t original = 0;
  int32_t alias = 0;
  ASSERT_OK(target.categories->createCategoryPath("Places:Rome", &original, false));
  ASSERT_OK(target.categories->createCategoryPath("Trips", &trips, false));
  // Has the name that the source uses below "Trips", so that the imported path "Trips:Rome" meets
  // the alias.
  ASSERT_OK(target.categories->createRelatedCategory(trips, original, "Rome", &alias));

  const int32_t photo = source.addRecord("photo", {}, "Trips:Rome");
  const int32_t below = source.addRecord("below", {}, "Trips:Rome:Forum");
  // Both passes share the target: the records bring "Forum" first, and the list then has to find
  // it below the original.
  for (const LayoutKind kind : {LayoutKind::kRecords, LayoutKind::kCategories}) {
    const auto stream = newMemoryStream();
    CExport writer;
    ASSERT_TRUE(writer.initialize(env, source.catalog, source.categories, stream, true, kind, true));
    const bool ofRecords = kind == LayoutKind::kRecords;
    ASSERT_TRUE(ofRecords ? writer.exportAssetTag(RecordFinder(source.catalog).find(photo)) &&
                                writer.exportAssetTag(RecordFinder(source.catalog).find(below))
                          : writer.exportCategories(std::nullopt, 0, false));
    CImport reader;
    std::vector<int32_t> added;
    ASSERT_TRUE(reader.initialize(env, target.catalog, target.categories, nullptr, stream, kind, true));
    EXPECT_TRUE(ofRecords ? reader.ImportAssetTags(&added) : reader.ImportCategories(true, nullptr, &added))
        << pendingErrorCode();
    if (ofRecords) {
      int32_t id = 0;
      // "photo" was exported first, so its category is "Rome" itself; that of "below" would be
      // "Forum".
      ASSERT_OK(RecordFinder(target.catalog).find(added.at(0)).as<IAssetTagCategories>()->getCategoryID(0, &id));
      EXPECT_EQ(id, original);
      ASSERT_EQ(added.size(), 2u);
    }
    int32_t count = 0;
    // Still 1 after the second pass; a "Forum" made again here would give 2.
    EXPECT_OK(target.categories->countKids(original, &count));
    EXPECT_EQ(count, 1);
    EXPECT_OK(target.categories->countKids(alias, &count));
    EXPECT_EQ(count, 0);
  }
}

}  // namespace
