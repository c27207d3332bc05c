// Dates that a spreadsheet has written as people do in another country.
#include <gtest/gtest.h>

#include "base/time/date_only.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/exchange/field_values.h"
#include "operations/exchange/import.h"
#include "operations/saving/record_finder.h"
#include "tests/support/catalog_object.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"

namespace {

TEST(DatesOfLists, AllHaveTheOrderThatOneOfThemShows) {
  const StartedModel model;
  const TestCatalogObject target;
  CAppEnv* env = nullptr;
  ASSERT_TRUE(model.session->getDefaultAppEnvByICatalog(target.catalog, &env));
  const auto layout = layoutOf(target.catalog, LayoutKind::kRecords);
  const GUID shot = GUID::generate();
  const GUID born = GUID::generate();
  ASSERT_OK(layout->createField(shot, "Shot", {BaseType::kDate, {}}));
  ASSERT_OK(layout->createField(born, "Born", {BaseType::kInteger, {}}));
  ASSERT_OK(
      layout->setFieldPack(born, packs::record(field_property::kValueInterpretation, ValueInterpretation::kDateOnly)));
  uint32_t april = 0;
  uint32_t march = 0;
  ASSERT_TRUE(uiuMakeDateOnly(1850, 4, 3, &april) && uiuMakeDateOnly(1850, 3, 4, &march));

  const std::tuple<std::string, std::string, uint32_t> cases[] = {
      {"13/04/2024 10:15", "2024-04-03 10:15:00", april},
      {"04/13/2024 10:15", "2024-03-04 10:15:00", march},
      {"24-12-24", "2024-04-03 10:15:00", april},
  };
  for (const auto& [telling, expectedShot, expectedBorn] : cases) {
    const std::string text = "v5.0 Orvid(r) Pictara(r) Record Export\r\n%FieldUIDs\r\n" + shot.toString() + "\t" +
                             born.toString() + "\r\n%Data\r\n" + ("3/4/2024 10:15\t03/04/1850\r\n" + telling) +
                             "\t\r\n";
    CImport reader;
    std::vector<int32_t> records;
    const auto stream = newMemoryStream({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    ASSERT_TRUE(reader.initialize(env, target.catalog, target.categories, nullptr, stream, LayoutKind::kRecords, true));
    EXPECT_TRUE(reader.ImportAssetTags(&records)) << telling;
    ASSERT_EQ(records.size(), 2u);
    const auto record = RecordFinder(target.catalog).find(records.front()).as<IAssetInformation>();
    const FieldValues values(layout, record);
    EXPECT_EQ(values.formatFieldValue(shot, BaseType::kDate)->toUtf8(), expectedShot) << telling;
    EXPECT_EQ(values.formatFieldValue(born, BaseType::kInteger)->toUtf8(), std::to_string(expectedBorn)) << telling;
  }
}

}  // namespace
