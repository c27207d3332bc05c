// Which fields the columns of an import file go to, where names are not unique.
#include <gtest/gtest.h>

#include "base/error/error_state.h"
#include "base/values/stream_access.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/catalogs/environment.h"
#include "operations/exchange/import.h"
#include "tests/support/catalog_object.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"

using namespace record_field_uid;

namespace {

// Lists with a single record are put together as text, with lines for column names, field UIDs and
// data, and imported to see where each column's value ends up. The first test gives several
// columns the name Caption under different UIDs and reads back the one text that the record gets.
// The second has columns for which the catalog has no field and checks the complaint. In both, a
// value that can't be stored is reported, but the record is added all the same.
constexpr GUID kOwnCaption = "7D1C55A0-93D4-4C7B-8E55-2B7B0F6A1C31"_guid;
// Neither test creates a field for these two UIDs, so such a column can reach a field by its name
// alone.
constexpr GUID kOtherOwnCaption = "7D1C55A0-93D4-4C7B-8E55-2B7B0F6A1C32"_guid;

TEST(ImportedColumns, NoneWritesOverItsNamesake) {
  const StartedModel model;
  const TestCatalogObject target;
  CAppEnv* env = nullptr;
  ASSERT_TRUE(model.session->getDefaultAppEnvByICatalog(target.catalog, &env));

  const std::pair<GUID, std::string> name{kRecordName, "photo"};
  const std::pair<GUID, std::string> builtIn{kCaption, "built in"};
  const std::pair<GUID, std::string> own{kOwnCaption, "own"};
  const std::pair<GUID, std::string> otherOwn{kOtherOwnCaption, "other"};
  constexpr int32_t kNoError = -1;
  constexpr int32_t kValuesLeftOut = 52025;
  // The built-in column wins wherever it stands, and otherwise the first one with a text. Empty
  // values neither win nor count as left out: {"", "other"} gives "other" without an error. Equal
  // texts lose nothing, so "own" twice is no error either.
  const std::tuple<std::vector<std::pair<GUID, std::string>>, CXString, int32_t> cases[] = {
      {{name, builtIn, own}, "built in", kValuesLeftOut},
      {{name, own, builtIn}, "built in", kValuesLeftOut},
      {{name, own}, "own", kNoError},
      {{name, own, otherOwn}, "own", kValuesLeftOut},
      {{name, own, {kOtherOwnCaption, "own"}}, "own", kNoError},
      {{name, {kOwnCaption, ""}, otherOwn}, "other", kNoError},
      {{name, {kCaption, ""}, own}, "own", kNoError},
      {{name, own, otherOwn, {kCaption, ""}}, "own", kValuesLeftOut},
  };
  for (const auto& [columns, expected, error] : cases) {
    std::string names;
    std::string uids;
    std::string values;
    for (const auto& [uid, value] : columns) {
      // All columns but the first get the same name, so only the UIDs tell them apart.
      names += (names.empty() ? "" : "\t") + std::string(uid == kRecordName ? "Record Name" : "Caption");
      uids += (uids.empty() ? "" : "\t") + uid.toString();
      // The tab depends on values not being empty, so the record name, which has a text, must stay
      // first in every case. After an empty first value the tab would be missing and all others
      // would move one column to the left.
      values += (values.empty() ? "" : "\t") + value;
    }
    const std::string text = "v5.0 Orvid(r) Pictara(r) Record Export\r%Fieldnames\r" + names + "\r%FieldUIDs\r" + uids +
                             "\r%Data\r" + values + "\r";
    CImport reader;
    std::vector<int32_t> records;
    const auto stream = newMemoryStream({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    ASSERT_TRUE(reader.initialize(env, target.catalog, target.categories, nullptr, stream, LayoutKind::kRecords, true));
    EXPECT_EQ(errorOfCall(reader.ImportAssetTags(&records)), error);
    // The cases share one catalog, so the record is taken from what this import has added. It must
    // exist even when an error was reported.
    ASSERT_EQ(records.size(), 1u);

    CInterfacePtr<IAssetTagCollection> all;
    CInterfacePtr<IAssetTag> record;
    CXString caption;
    ASSERT_TRUE(duCreateAssetTagCollection(target.catalog, all.out()) &&
                duGetNewAssetTag(target.catalog, all, record.out(), records.front()));
    EXPECT_OK(record.as<IAssetInformation>()->getString(kCaption, &caption));
    EXPECT_EQ(caption, expected);
    all->close();
  }
}

TEST(ImportedColumns, ThoseThatTheCatalogHasNoFieldForAreNamed) {
  constexpr GUID kRecordNumber = "5B0C1E6E-6D3B-4C0B-9A4B-7E2F4D1C8A35"_guid;
  const StartedModel model;
  const TestCatalogObject target;
  CAppEnv* env = nullptr;
  ASSERT_TRUE(model.session->getDefaultAppEnvByICatalog(target.catalog, &env));
  // Client has a UID that the catalog doesn't know, Price has none, as the two tabs in a row show,
  // and Number has one that must cause no complaint.
  const std::string header =
      "v5.0 Orvid(r) Pictara(r) Record Export\r%Fieldnames\rRecord Name\tClient\tPrice\tNumber\r" +
      ("%FieldUIDs\r" + kRecordName.toString()) + "\t" + kOwnCaption.toString() + "\t\t" + kRecordNumber.toString() +
      "\r%Data\r";
  for (const auto& [line, complaint] : {std::pair<std::string, std::u16string>{"a\t\t\t7\r", u""},
                                        {"a\tMiller\t\t7\r", u"\nClient: 1, first in line 7"},
                                        {"a\t\t120\t7\r", u"\nPrice: 1, first in line 7"}}) {
    const std::string text = header + line;
    CImport reader;
    std::vector<int32_t> records;
    const auto stream = newMemoryStream({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    ASSERT_TRUE(reader.initialize(env, target.catalog, target.categories, nullptr, stream, LayoutKind::kRecords, true));
    EXPECT_EQ(reader.ImportAssetTags(&records), complaint.empty());
    EXPECT_EQ(records.size(), 1u);
    // Read while the error is still pending, and before it is dropped for the next round.
    EXPECT_EQ(std::u16string(pendingErrorParameter()), complaint);
    uerIgnoreError();
  }
}

}  // namespace
