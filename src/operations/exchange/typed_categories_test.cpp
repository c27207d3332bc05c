// Categories that people have typed into a list of records.
#include <gmock/gmock.h>

#include "base/error/error_state.h"
#include "base/values/value_objects.h"
#include "operations/catalogs/environment.h"
#include "operations/exchange/import.h"
#include "operations/saving/record_finder.h"
#include "tests/support/catalog_object.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"

namespace {

// Imports the same five lines twice and compares the category that each record gets. The header
// names two columns only, so the categories stand in a third one without a name.
TEST(TypedCategories, AreThoseThatTheCatalogHasWhateverBlanksAreAround) {
  const StartedModel model;
  TestCatalogObject target;
  CAppEnv* env = nullptr;
  ASSERT_TRUE(model.session->getDefaultAppEnvByICatalog(target.catalog, &env));
  target.addRecord("present", {}, "Trips:Rome");
  target.addRecord("first", {}, " Best");
  // With " Best" and "Best" both there, the import has to prefer the exact name to the one without
  // the blank.
  target.addRecord("other", {}, "Best");
  // Only the line end differs between the imports: with "\r\n" the blanks around names do not
  // count, with "\r" they are kept.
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
      // Each line has a single category, so index 0 is enough.
      EXPECT_OK(RecordFinder(target.catalog).find(record).as<IAssetTagCategories>()->getCategoryID(0, &id));
      EXPECT_OK(target.categories->getCategoryPath(id, &path));
      paths.push_back(path.toUtf8());
    }
    return paths;
  };
  // Two lines find "Trips:Rome" despite their blanks. "Trips:Oslo " is not there yet and is made
  // without its blank, so the last line gets the same. This import goes first, since the other one
  // leaves names with blanks in the catalog.
  EXPECT_THAT(import("\r\n"), testing::ElementsAre("Trips:Rome", "Trips:Rome", " Best", "Trips:Oslo", "Trips:Oslo"));
  // As it was exported.
  EXPECT_THAT(import("\r"), testing::ElementsAre("Trips:Rome ", "Trips: Rome", " Best", "Trips:Oslo ", "Trips:Oslo"));
}

/// Whoever names a column behind those of the fields makes the header longer.
TEST(TypedCategories, AreReadWhateverColumnsPeopleHaveNamed) {
  const StartedModel model;
  TestCatalogObject target;
  CAppEnv* env = nullptr;
  ASSERT_TRUE(model.session->getDefaultAppEnvByICatalog(target.catalog, &env));
  target.addRecord("order", {}, "00712");
  const std::string name = record_field_uid::kRecordName.toString();
  const std::string line = "a\tTrips:Rome\tBest\tMiller";
  // A case has the titles, the field IDs, a line of values, the categories expected and the
  // complaint. Behind the record name, a column without a title or titled "categories" holds
  // categories. One with another title, or one before the record name, is left out and reported
  // with its number of values and the first line. "712" finds "00712", whose zeros a spreadsheet
  // would have dropped.
  const std::tuple<std::string, std::string, std::string, std::vector<std::string>, std::u16string> cases[] = {
      {"Record Name\t\t\t", name, line, {"Trips:Rome", "Best", "Miller"}, u""},
      {"Record Name\t\t\t", name, "a\t712\t\t", {"00712"}, u""},
      {"Record Name\tcategories\t\t", name, line, {"Trips:Rome", "Best", "Miller"}, u""},
      {"Record Name\t\t\tClient", name, line, {"Trips:Rome", "Best"}, u"\nClient: 1, first in line 7"},
      {"Record Name\tPlaces\t\t", name, line, {"Best", "Miller"}, u"\nPlaces: 1, first in line 7"},
      {"\tRecord Name\t\t", "\t" + name, "Best\ta\tTrips:Rome\t", {"Trips:Rome"}, u"\nCategories: 1, first in line 7"},
      {"Remarks\tRecord Name\t\t", "\t" + name, "x\ta\tTrips:Rome\t", {"Trips:Rome"}, u"\nRemarks: 1, first in line 7"},
  };
  for (const auto& [titles, ids, values, expected, complaint] : cases) {
    const std::string text = "v5.0 Orvid(r) Pictara(r) Record Export\t\t\t\r\n%Fieldnames\t\t\t\r\n" + titles +
                             "\r\n%FieldUIDs\t\t\t\r\n" + ids + "\t\t\t\r\n%Data\t\t\t\r\n" + values + "\r\n";
    CImport reader;
    std::vector<int32_t> records;
    const auto stream = newMemoryStream({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    ASSERT_TRUE(reader.initialize(env, target.catalog, target.categories, nullptr, stream, LayoutKind::kRecords, true));
    // A complaint makes the import return false, yet the record is still read, as its count below
    // shows.
    EXPECT_EQ(reader.ImportAssetTags(&records), complaint.empty()) << titles;
    EXPECT_EQ(std::u16string(pendingErrorParameter()), complaint) << titles;
    // Clears the complaint, so that the next case starts with none pending.
    uerIgnoreError();
    ASSERT_EQ(records.size(), 1u);
    const auto assigned = RecordFinder(target.catalog).find(records.front()).as<IAssetTagCategories>();
    int32_t count = 0;
    EXPECT_OK(assigned->countCategories(&count));
    std::vector<std::string> paths;
    for (int32_t index = 0, id = 0; index < count; ++index) {
      CXString path;
      EXPECT_OK(assigned->getCategoryID(index, &id));
      EXPECT_OK(target.categories->getCategoryPath(id, &path));
      paths.push_back(path.toUtf8());
    }
    EXPECT_THAT(paths, testing::UnorderedElementsAreArray(expected)) << titles;
  }
}

}  // namespace
