// Texts that somebody empties in a record or in its file leave the other one, and only these.
#include <gmock/gmock.h>

#include "interfaces/database/database.h"
#include "interfaces/database/table.h"
#include "interfaces/values/record.h"
#include "model/fields/field_def.h"
#include "operations/operations_error.h"
#include "operations/saving/record_saving.h"
#include "plugins/sdk/metadata/iptc_datasets.h"
#include "services/databases/catalog_utilities.h"
#include "tests/plugins/writing_catalog.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/results.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace record_field_uid;
using namespace std::string_literals;

// Works on both sides of one text: `enter` changes the record and saves it into the file, `write`
// changes the file behind the back of the catalog, and `inFile` reads the file without asking the
// record.
class EmptiedTexts : public WritingCatalogTest {
 protected:
  // The numbers that IPTC gives these fields in its record 2.
  static constexpr uint8_t kCaptionDataset = 120;
  static constexpr uint8_t kKeywordsDataset = 25;

  EmptiedTexts() {
    for (const GUID& field : {kCaption, kKeywords}) writeBack(field);
  }

  void write(const std::string& name, const std::string& caption) {
    // Each dataset is a 1C byte, the record 2, the number, two bytes of length and the text; "A
    // bird" has the length 0 6. The high byte is fixed at zero, so captions must stay below 256
    // bytes. The s suffix keeps the zero bytes in the literals. Dataset 5 with "Gull" leaves a
    // text in the file when the caption is empty.
    files_.write(name, "\x1C\x02"s + static_cast<char>(kCaptionDataset) + '\0' + static_cast<char>(caption.size()) +
                           caption + "\x1C\x02\x05\0\x04Gull"s);
  }

  CXString inFile(const std::string& name, uint8_t dataset) const {
    return IptcDatasets(bytesOf(files_.read(name))).text(dataset);
  }

  /// Answers the error that is left.
  int32_t enter(int32_t id, const GUID& field, const CXString& value) {
    const auto tag = record(id);
    EXPECT_OK(tag.as<IAssetInformation>()->setString(field, value));
    EXPECT_TRUE(duSaveAssetTag(env_, tag, tWriteMetaMode::kNeverAsk, true));
    // Read before the next line clears it. Saving succeeds even if the file could not be written,
    // so the pending error is the only sign of that.
    const int32_t error = pendingErrorCode();
    uerIgnoreError();
    return error;
  }

  /// As programs have left the record that take no notes.
  void forgetNotes(int32_t id) {
    // Goes straight to the table with a record that has just this one field. Saving in the usual
    // way could take new notes.
    const auto change = newRecord();
    CInterfacePtr<ITable> table;
    ASSERT_OK(change->setUndefined(pseudo_field::kAssetNotes));
    ASSERT_OK(databaseOf(catalog())->getTable(table_name::kAssetRecords, table.out()));
    ASSERT_OK(table->updateRecord(id, change));
  }
};

// The record still holds an empty caption when the other program writes one, as the file is not
// run in between. Saving the keyword must not carry that emptiness into the file again: just the
// text that was entered may change.
TEST_F(EmptiedTexts, MakeRoomForWhatAnotherProgramWritesThere) {
  write("a.iptc", "A bird");
  const int32_t id = run("a.iptc").at(0).recordID;
  EXPECT_EQ(enter(id, kCaption, u""), 0);
  EXPECT_EQ(inFile("a.iptc", kCaptionDataset), u"");
  write("a.iptc", "A bird of Helgoland");
  EXPECT_EQ(enter(id, kKeywords, u"tern"), 0);
  EXPECT_EQ(inFile("a.iptc", kCaptionDataset), u"A bird of Helgoland");
  EXPECT_EQ(inFile("a.iptc", kKeywordsDataset), u"tern");
}

// The other direction: the caption is emptied in the file. The update has to take this over into
// the record and must not repair the file from the older record.
TEST_F(EmptiedTexts, AreNotWrittenAgainFromARecordThatIsUpdated) {
  write("a.iptc", "A bird");
  const int32_t id = run("a.iptc").at(0).recordID;
  write("a.iptc", "");
  const std::string changed = files_.read("a.iptc");
  EXPECT_EQ(run("a.iptc").at(0).method, kAssetUpdated);
  EXPECT_TRUE(files_.read("a.iptc") == changed);
  EXPECT_EQ(text(record(id), kCaption), u"(none)");
}

TEST_F(EmptiedTexts, LeaveTheFileOfARecordWithoutNotes) {
  for (const bool isEmptied : {false, true}) {
    const std::string name = isEmptied ? "emptied.iptc" : "same.iptc";
    write(name, "A bird");
    const int32_t id = run(name).at(0).recordID;
    forgetNotes(id);
    // Without notes, only the field that is entered may reach the file. An emptied caption goes,
    // but after a new keyword the caption is still "A bird".
    EXPECT_EQ(isEmptied ? enter(id, kCaption, u"") : enter(id, kKeywords, u"tern"), 0);
    EXPECT_EQ(inFile(name, kCaptionDataset), isEmptied ? u"" : u"A bird");
  }
}

/// The record has no notes, and may hold older values of the file.
TEST_F(EmptiedTexts, AreMissedOnlyInFilesThatCanBeWritten) {
  const auto picture = makePicture("-size 8x8 xc:red", "jpg");
  files_.write("a.jpg", std::string(picture.begin(), picture.end()));
  write("a.iptc", "A bird");
  // The JPEG has no caption that could get lost, so nothing is reported. The IPTC file has one
  // that differs from the record, so the refusal has to be reported.
  for (const auto& [name, error] :
       {std::pair("a.jpg", 0), {"a.iptc", static_cast<int32_t>(DataError::kNotWrittenBack)}}) {
    const int32_t id = run(name).at(0).recordID;
    forgetNotes(id);
    // Two zero bytes make the file differ from the one that was cataloged, without touching its
    // texts.
    const std::string changed = files_.read(name) + "\0\0"s;
    files_.write(name, changed);
    EXPECT_EQ(enter(id, kCaption, u"Jonathan"), error) << name;
    EXPECT_TRUE(files_.read(name) == changed) << name;
  }
}

/// Nothing draws these pictures, so that no other filter can tell whether they are whole.
TEST_F(EmptiedTexts, OfRawPhotosAndWebPLeaveTheRecordUnlessTheFileIsCutOff) {
  // The picture is made and described under its real kind and then stored under the extension to
  // be tested, so the DNG here is a TIFF by content.
  for (const auto& [kind, extension] : {std::pair("tif", "dng"), std::pair("webp", "webp")}) {
    SCOPED_TRACE(extension);
    const auto picture = makePicture("-size 40x40 xc:red", kind);
    const std::string plain(picture.begin(), picture.end());
    const std::string draft = files_.write(std::string("draft.") + kind, plain);
    runTool({"exiftool", "-q", "-overwrite_original", "-XMP:Description=A bird", draft});
    const std::string described = readTestFile(draft);
    const std::string name = std::string("a.") + extension;
    files_.write(name, described);
    const int32_t id = run(name).at(0).recordID;
    EXPECT_EQ(text(record(id), kCaption), u"A bird");
    // Cut at half the size of the plain picture. The caption is not found there, but a damaged
    // file is no proof that somebody deleted it.
    files_.write(name, described.substr(0, plain.size() / 2));
    EXPECT_EQ(run(name).at(0).method, kAssetUpdated);
    EXPECT_EQ(text(record(id), kCaption), u"A bird");
    // The whole picture without a description does prove it, so now the caption leaves the record.
    files_.write(name, plain);
    EXPECT_EQ(run(name).at(0).method, kAssetUpdated);
    EXPECT_EQ(text(record(id), kCaption), u"(none)");
  }
}

/// As when the file beside a raw photo is cut off, or its caption deleted there.
TEST_F(EmptiedTexts, OfXmpFilesLeaveTheRecordUnlessTheFileIsCutOff) {
  const std::string path = files_.path() + "/a.xmp";
  runTool({"exiftool", "-q", "-XMP:Title=Gull", "-XMP:Description=A bird", path});
  const std::string described = readTestFile(path);
  const int32_t id = run("a.xmp").at(0).recordID;
  // Expects an update each time, so each content must differ from the one that was run before.
  const auto captionAfter = [&](const std::string& content) {
    files_.write("a.xmp", content);
    EXPECT_EQ(run("a.xmp").at(0).method, kAssetUpdated);
    return text(record(id), kCaption);
  };
  // Ends just before the caption, with its elements left open, so the XML is broken and the record
  // keeps its text.
  EXPECT_EQ(captionAfter(described.substr(0, described.find("<dc:description>"))), u"A bird");
  files_.write("a.xmp", described);
  // An empty value makes exiftool delete the tag. The file was put back whole one line earlier, so
  // it stays well-formed.
  runTool({"exiftool", "-q", "-overwrite_original", "-XMP:Description=", path});
  EXPECT_EQ(captionAfter(readTestFile(path) + "\n"), u"(none)");
}

}  // namespace
