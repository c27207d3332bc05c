// What somebody enters in a record while its file is out of reach, and another program writes into the file meanwhile.
#include <gmock/gmock.h>

#include <filesystem>

#include "operations/saving/record_saving.h"
#include "plugins/sdk/metadata/iptc_datasets.h"
#include "tests/plugins/writing_catalog.h"

namespace {

using namespace record_field_uid;

// Plays two writers against each other on one small IPTC file: write() stands for the other
// program, enter() for the user of the catalog, and inFile() shows what the file holds afterwards.
class OfflineEdits : public WritingCatalogTest {
 protected:
  static constexpr uint8_t kKeywordsDataset = 25;
  static constexpr uint8_t kNoticeDataset = 116;
  static constexpr uint8_t kCaptionDataset = 120;

  OfflineEdits() {
    for (const GUID& field : {kCaption, kKeywords, kCopyrightNotice}) writeBack(field);
  }

  // Starts from no datasets at all, so nothing from an earlier version of the file is carried
  // over.
  void write(const CXString& caption, const CXString& keywords, const CXString& notice) {
    IptcDatasets datasets({});
    datasets.setText(kCaptionDataset, caption, false);
    datasets.setText(kKeywordsDataset, keywords, true);
    datasets.setText(kNoticeDataset, notice, false);
    const auto bytes = datasets.toBytes();
    files_.write("a.iptc", std::string(bytes.begin(), bytes.end()));
  }

  // Joins the three values with slashes, for example "A bird of Helgoland/tern/Mine", so that one
  // comparison covers the whole file.
  CXString inFile() const {
    const IptcDatasets datasets(bytesOf(files_.read("a.iptc")));
    return datasets.text(kCaptionDataset) + u'/' + datasets.text(kKeywordsDataset) + u'/' +
           datasets.text(kNoticeDataset);
  }

  // The save has to succeed even while the file is gone. A failed check leaves only this helper,
  // and the test goes on.
  void enter(int32_t id, const GUID& field, const CXString& value) {
    const auto tag = record(id);
    ASSERT_OK(tag.as<IAssetInformation>()->setString(field, value));
    ASSERT_TRUE(duSaveAssetTag(env_, tag, tWriteMetaMode::kNeverAsk, true));
  }
};

TEST_F(OfflineEdits, ReachTheFileOnlyWhereNobodyElseHasWritten) {
  // The catalog meets the changed file in two ways: by cataloging it again, or by saving an entry
  // in some other field of the record.
  for (const bool isUpdated : {false, true}) {
    SCOPED_TRACE(isUpdated);
    write(u"A bird", u"gull", u"Free");
    const int32_t id = run("a.iptc").at(0).recordID;
    std::filesystem::remove(files_ / "a.iptc");
    enter(id, kCaption, u"Jonathan");
    // Emptying a field is an entry like any other, and must not wipe out keywords that the other
    // program has changed since.
    enter(id, kKeywords, u"");
    enter(id, kCopyrightNotice, u"Mine");

    // Against the version first cataloged, caption and keywords are changed and the notice is
    // still "Free". So only "Mine" may go into the file.
    write(u"A bird of Helgoland", u"tern", u"Free");
    if (isUpdated) {
      EXPECT_EQ(run("a.iptc").at(0).method, kAssetUpdated);
      EXPECT_EQ(text(record(id), kKeywords), u"tern");
    } else {
      enter(id, kDescription, u"For the book");
    }
    EXPECT_EQ(inFile(), u"A bird of Helgoland/tern/Mine");
    // The record keeps the caption that lost against the file; only the file's own text was
    // spared.
    EXPECT_EQ(text(record(id), kCaption), u"Jonathan");
    // An entry made now, with the file in reach, does replace the other program's caption.
    enter(id, kCaption, u"Livingston");
    EXPECT_EQ(inFile(), u"Livingston/tern/Mine");
    // Without this, the second pass would find the record of the first one instead of making a new
    // one.
    ASSERT_OK(record(id)->deleteRecord());
  }
}

}  // namespace
