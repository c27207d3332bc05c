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

// Each text is put into the list column of a record of its own, and the entries that these records
// have after the import are compared with the expected ones. Records without a value give kNone.
constexpr int32_t kNone = -1;

/// The entries that the records of the file have, which adds none to the list.
std::vector<int32_t> import(const GUID& field, const std::string& name, std::initializer_list<const char*> typed) {
  // Every call starts with a new model and catalog, so no entries carry over.
  const StartedModel model;
  const TestCatalogObject target;
  CAppEnv* env = nullptr;
  EXPECT_TRUE(model.session->getDefaultAppEnvByICatalog(target.catalog, &env));
  CInterfacePtr<IStringListTable> list;
  EXPECT_OK(layoutOf(target.catalog, LayoutKind::kRecords)->getStringListTable(field, nullptr, list.out()));
  int32_t before = 0;
  EXPECT_OK(list->countStrings(&before));

  // There is no line of UIDs, so the column is found by its name.
  std::string text = "v5.0 Orvid(r) Pictara(r) Record Export\r%Fieldnames\rRecord Name\t" + name + "\r%Data\r";
  for (const char* each : typed) text += std::string("photo\t") + each + '\r';
  CImport reader;
  std::vector<int32_t> records;
  const auto stream = newMemoryStream({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
  EXPECT_TRUE(reader.initialize(env, target.catalog, target.categories, nullptr, stream, LayoutKind::kRecords, true) &&
              reader.ImportAssetTags(&records));

  std::vector<int32_t> found;
  for (const int32_t id : records) {
    const auto values = RecordFinder(target.catalog).find(id).as<IAssetInformation>();
    bool present = false;
    int32_t entry = 0;
    EXPECT_OK(values->hasValue(field, &present));
    // A value that is absent and one that can't be read both give kNone.
    found.push_back(present && SUCCEEDED(values->getStringListValue(field, &entry)) ? entry : kNone);
  }
  int32_t after = 0;
  EXPECT_OK(list->countStrings(&after));
  // A text that isn't recognized must not become a new entry.
  EXPECT_EQ(after, before);
  return found;
}

TEST(ImportedEntries, AreTheStarsAndColoursThatWereTyped) {
  // Blanks around a number and a decimal zero don't matter, and zero stars mean no rating.
  EXPECT_THAT(import(kRating, "Rating", {"0", "4", "4 ", "4.0", "0.0", " ", "1"}),
              testing::ElementsAre(kNone, 4, 4, 4, kNone, kNone, 1));
  // A number may stand for the same entry as a name, and neither case nor a blank at the end
  // matters.
  EXPECT_THAT(import(kLabel, "Label", {"Red", "-34453", "white ", ""}), testing::ElementsAre(1, 1, 8, kNone));
}

}  // namespace
