// Categories that people have typed into a list of records.
#include <gmock/gmock.h>

#include "base/values/value_objects.h"
#include "operations/catalogs/environment.h"
#include "operations/exchange/import.h"
#include "operations/saving/record_finder.h"
#include "tests/support/catalog_object.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"

namespace {

TEST(TypedCategories, AreThoseThatTheCatalogHasWhateverBlanksAreAround) {
  const StartedModel model;
  TestCatalogObject target;
  CAppEnv* env = nullptr;
  ASSERT_TRUE(model.session->getDefaultAppEnvByICatalog(target.catalog, &env));
  target.addRecord("present", {}, "Trips:Rome");
  target.addRecord("first", {}, " Best");
  target.addRecord("other", {}, "Best");
  const auto import = [&](const std::string& lineEnd) {
    std::string text;
    for (const char* line :
         {"v5.0 Orvid(r) Pictara(r) Record Export", "%Fieldnames", "Record Name\tNotes", "%Data", "a\tx\tTrips:Rome ",
          "b\tx\tTrips: Rome", "c\tx\t Best", "d\tx\tTrips:Oslo ", "e\tx\tTrips:Oslo"}) {
      text += line + lineEnd;
    }
    CImport reader;
    std::vector<int32_t> records;
    const auto stream = newMemoryStream({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    EXPECT_TRUE(
        reader.initialize(env, target.catalog, target.categories, nullptr, stream, LayoutKind::kRecords, true) &&
        reader.ImportAssetTags(&records));
    std::vector<std::string> paths;
    for (const int32_t record : records) {
      int32_t id = 0;
      CXString path;
      EXPECT_OK(RecordFinder(target.catalog).find(record).as<IAssetTagCategories>()->getCategoryID(0, &id));
      EXPECT_OK(target.categories->getCategoryPath(id, &path));
      paths.push_back(path.toUtf8());
    }
    return paths;
  };
  EXPECT_THAT(import("\r\n"), testing::ElementsAre("Trips:Rome", "Trips:Rome", " Best", "Trips:Oslo", "Trips:Oslo"));
  // As it was exported.
  EXPECT_THAT(import("\r"), testing::ElementsAre("Trips:Rome ", "Trips: Rome", " Best", "Trips:Oslo ", "Trips:Oslo"));
}

}  // namespace
