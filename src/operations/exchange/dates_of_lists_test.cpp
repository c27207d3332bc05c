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

// Imports go into one target catalog with two fields: `shot_` holds dates with times, `born_`
// holds integers that stand for dates alone. Their IDs are generated, and the lists name their
// columns by these IDs.
class DatesOfLists : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(model_.session->getDefaultAppEnvByICatalog(target_.catalog, &env_));
    layout_ = layoutOf(target_.catalog, LayoutKind::kRecords);
    ASSERT_OK(layout_->createField(shot_, "Shot", {BaseType::kDate, {}}));
    ASSERT_OK(layout_->createField(born_, "Born", {BaseType::kInteger, {}}));
    ASSERT_OK(layout_->setFieldPack(
        born_, packs::record(field_property::kValueInterpretation, ValueInterpretation::kDateOnly)));
  }

  /// The error of the import, and what the first line's record has in both fields.
  std::tuple<int32_t, std::string, std::string> import(const std::string& lines) {
    const std::string text = "v5.0 Orvid(r) Pictara(r) Record Export\t\r\n%FieldUIDs\r\n" + shot_.toString() + "\t" +
                             born_.toString() + "\r\n%Data\r\n" + lines + "\r\n";
    CImport reader;
    std::vector<int32_t> records;
    const auto stream = newMemoryStream({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    EXPECT_TRUE(
        reader.initialize(env_, target_.catalog, target_.categories, nullptr, stream, LayoutKind::kRecords, true));
    const int32_t error = errorOfCall(reader.ImportAssetTags(&records));
    // A list that brings in no record gives empty texts, the same as a record whose fields are
    // empty.
    if (records.empty()) return {error, {}, {}};
    const auto record = RecordFinder(target_.catalog).find(records.front()).as<IAssetInformation>();
    const FieldValues values(layout_, record);
    const auto valueOf = [&](const GUID& field, BaseType type) {
      return values.formatFieldValue(field, type).value_or(CXString()).toUtf8();
    };
    return {error, valueOf(shot_, BaseType::kDate), valueOf(born_, BaseType::kInteger)};
  }

 private:
  const StartedModel model_;
  const TestCatalogObject target_;
  const GUID shot_ = GUID::generate();
  const GUID born_ = GUID::generate();
  CAppEnv* env_ = nullptr;
  CInterfacePtr<ITableLayout> layout_;
};

// What `errorOfCall` is expected to answer after a successful import.
constexpr int32_t kNoError = -1;

// The date as the integer field shows it: its packed value in decimal digits.
std::string packed(int32_t year, int32_t month, int32_t day) {
  uint32_t date = 0;
  EXPECT_TRUE(uiuMakeDateOnly(year, month, day, &date));
  return std::to_string(date);
}

// The first line can be read as 3 April or 4 March, and the line after it decides. In 13/04 the 13
// can only be a day, so 3/4 is 3 April; 04/13 makes it 4 March. In 24-12-24 only the 12 fits a
// month, and with the month in the middle 3/4/2024 begins with its day. What the first column
// shows holds for the second as well, which is empty in the deciding line.
TEST_F(DatesOfLists, AllHaveTheOrderThatOneOfThemShows) {
  const std::string april = packed(1850, 4, 3);
  const std::string march = packed(1850, 3, 4);
  const std::tuple<std::string, std::string, std::string> cases[] = {
      {"13/04/2024 10:15", "2024-04-03 10:15:00", april},
      {"04/13/2024 10:15", "2024-03-04 10:15:00", march},
      {"24-12-24", "2024-04-03 10:15:00", april},
  };
  for (const auto& [telling, shot, born] : cases) {
    EXPECT_EQ(import("3/4/2024 10:15\t03/04/1850\r\n" + telling + "\t"), std::tuple(kNoError, shot, born)) << telling;
  }
}

// Two digits are completed to 1970 and 2029 here, but 65 and 30 are refused and both texts come
// back empty. Four digits settle the century, so 2065 and 1930 come in as written.
TEST_F(DatesOfLists, AreNamedWhereTheirYearMayBeInEitherCentury) {
  constexpr int32_t kValuesLeftOut = 52025;
  EXPECT_EQ(import("13.4.65\t13.4.30"), std::tuple(kValuesLeftOut, "", ""));
  EXPECT_EQ(import("13.4.70\t13.4.29"), std::tuple(kNoError, "1970-04-13 00:00:00", packed(2029, 4, 13)));
  EXPECT_EQ(import("13.4.2065\t13.4.1930"), std::tuple(kNoError, "2065-04-13 00:00:00", packed(1930, 4, 13)));
}

}  // namespace
