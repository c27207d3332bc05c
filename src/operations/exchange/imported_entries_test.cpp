// Which entries of lists the texts of an import file mean, as people type them into a spreadsheet.
#include <gmock/gmock.h>

#include "base/values/stream_access.h"
#include "interfaces/database/string_list_table.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/catalogs/environment.h"
#include "operations/exchange/import.h"
#include "operations/saving/record_finder.h"
#include "tests/support/catalog_object.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"

using namespace record_field_uid;

namespace {

TEST(ImportedEntries, OfRatingsAreTheStarsThatWereTyped) {
  const StartedModel model;
  const TestCatalogObject target;
  CAppEnv* env = nullptr;
  ASSERT_TRUE(model.session->getDefaultAppEnvByICatalog(target.catalog, &env));
  CInterfacePtr<IStringListTable> ratings;
  ASSERT_OK(layoutOf(target.catalog, LayoutKind::kRecords)->getStringListTable(kRating, nullptr, ratings.out()));
  int32_t before = 0;
  ASSERT_OK(ratings->countStrings(&before));

  std::string text = "v5.0 Orvid(r) Pictara(r) Record Export\r%Fieldnames\rRecord Name\tRating\r%Data\r";
  for (const char* typed : {"0", "4", "4 ", "4.0", "0.0", " ", "1"}) text += std::string("photo\t") + typed + '\r';
  CImport reader;
  std::vector<int32_t> records;
  const auto stream = newMemoryStream({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
  ASSERT_TRUE(reader.initialize(env, target.catalog, target.categories, nullptr, stream, LayoutKind::kRecords, true) &&
              reader.ImportAssetTags(&records));

  constexpr int32_t kNone = -1;
  std::vector<int32_t> found;
  for (const int32_t id : records) {
    const auto values = RecordFinder(target.catalog).find(id).as<IAssetInformation>();
    bool present = false;
    int32_t entry = 0;
    EXPECT_OK(values->hasValue(kRating, &present));
    found.push_back(present && SUCCEEDED(values->getStringListValue(kRating, &entry)) ? entry : kNone);
  }
  EXPECT_THAT(found, testing::ElementsAre(kNone, 4, 4, 4, kNone, kNone, 1));
  int32_t after = 0;
  EXPECT_OK(ratings->countStrings(&after));
  EXPECT_EQ(after, before);
}

}  // namespace
