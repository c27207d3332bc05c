/*
 * Runs the IPTC filter on pictures tagged by exiftool, on a TIFF file built by hand and on bare
 * dataset streams. The tests check which texts arrive in the record, which assets the filter
 * refuses to write, and which bytes survive a rewrite. The last test needs no filter and checks
 * the decoding of texts directly.
 */
#include "base/bytes/byte_writer.h"
#include "base/values/stream_access.h"
#include "plugins/sdk/metadata/iptc_datasets.h"
#include "plugins/sdk/metadata/photoshop_resources.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace record_field_uid;
using namespace std::string_view_literals;

TEST(IptcFilter, ReadsPicturesAndLeavesThemAsTheyAre) {
  const TempFolder folder;
  const auto filter = loadFilter(CLSID_IptcReader);
  for (const std::string format : {"jpg", "tif", "psd"}) {
    SCOPED_TRACE(format);
    const auto plain = makePicture("-size 8x8 xc:red", format);
    // A picture without datasets must give no record, which shows that the texts found later come
    // from exiftool.
    EXPECT_FALSE(readWith(filter, memoryAsset(u"a", plain)));
    const std::string path = folder.write("a." + format, std::string(plain.begin(), plain.end()));
    runTool({"exiftool", "-q", "-IPTC:Keywords=Möwe", "-IPTC:Keywords=sea", path});
    const std::string before = readTestFile(path);
    // Opened for writing, so that the refusal below cannot be put down to a read-only stream.
    const auto asset = makeObject<StreamAsset>(u"a", openFileStream(path, StreamMode::kReadWrite));
    const auto record = readWith(filter, asset);
    ASSERT_TRUE(record);
    // Repeated datasets arrive as one text, separated by carriage returns.
    EXPECT_EQ(record->texts[kKeywords], u"Möwe\rsea");

    record->texts[kKeywords] = u"changed";
    EXPECT_EQ(filter.as<IFilter3>()->WriteAssetInformation(record, 0, asset), E_NOTIMPL);
    EXPECT_EQ(readTestFile(path), before);
  }
}

TEST(IptcFilter, ReadsAllTextsOfATiffFileInWhichAnotherProgramHasChangedOne) {
  constexpr uint16_t kPhotoshopTag = 34377;
  constexpr uint16_t kBytes = 1;
  // The header takes 8 bytes, the entry count 2, the single entry 12 and the offset of the next
  // directory 4, so the resource begins at 26.
  constexpr uint32_t kBehindDirectory = 26;
  IptcDatasets texts({});
  texts.setText(5, u"Sea", false);
  texts.setText(25, u"wind\rMöwe", true);
  const auto resource = metadata::replacePhotoshopResource({}, metadata::photoshop_resource::kIptc, texts.toBytes());
  ByteWriter tiff(ByteOrder::kLittle);
  tiff.text("II*\0"sv).u32(8).u16(1).u16(kPhotoshopTag).u16(kBytes);
  tiff.u32(static_cast<uint32_t>(resource.size())).u32(kBehindDirectory).u32(0).bytes(resource);

  const TempFolder folder;
  const std::string path = folder.write("a.tif", std::string(tiff.view().begin(), tiff.view().end()));
  // Loads the file afresh each time. Without a record it returns an empty map, so the expectations
  // fail instead of using a null pointer.
  const auto read = [&] {
    const auto record = readWith(loadFilter(CLSID_IptcReader), memoryAsset(u"a", bytesOf(readTestFile(path))));
    return record ? record->texts : std::map<GUID, CXString>();
  };
  runTool({"exiftool", "-q", "-m", "-overwrite_original", "-IPTC:Keywords+=K\u00FCste", path});
  auto found = read();
  EXPECT_EQ(found[kTitle], u"Sea");
  EXPECT_EQ(found[kKeywords], u"wind\rMöwe\rKüste");
  // What knows only the tag leaves the resource as it was.
  const std::string before = readTestFile(path);
  std::string changed = before;
  // Five bytes replace five, so no length or offset in the file shifts. Only the first occurrence
  // changes, and the next read must return this keyword alone.
  changed.replace(changed.find("K\xFCste"), 5, "Kiste");
  folder.write("a.tif", changed);
  EXPECT_EQ(read()[kKeywords], u"Kiste");
}

TEST(IptcFilter, RewritesAStreamOfDatasetsAndKeepsWhatItDoesNotKnow) {
  const auto stream = newMemoryStream(bytesOf("\x1C\x01\x3C\0\x1C\x02\x19\0\x03old\x1C\x02\x0F\0\x01\xE4"sv));
  const auto record = makeObject<NotingRecord>();
  // The character 猫 exists in no Western single-byte encoding. The caption's 40000 characters
  // exceed 32767, the most that a standard dataset's two-byte length can state, so it needs the
  // extended form.
  record->texts = {{kKeywords, u"猫\rdog"}, {kCaption, std::u16string(40000, u'x')}};
  const auto writer = loadFilter(CLSID_IptcReader).as<IFilter3>();
  ASSERT_OK(writer->WriteAssetInformation(record, 0, makeObject<StreamAsset>(u"a", stream)));

  const IptcDatasets written(*streams::readAll(stream));
  EXPECT_EQ(written.text(25), u"猫\rdog");
  EXPECT_EQ(written.text(120).length(), 40000u);
  // The input holds this letter as the single byte E4. It is not among the record's texts and must
  // still read the same after the rewrite.
  EXPECT_EQ(written.text(15), u"ä");
  // One complete dataset with the text "z" is followed by bytes that are none. The stream starts
  // correctly but is not whole, so it must be refused.
  EXPECT_EQ(writer->WriteAssetInformation(record, 0, memoryAsset(u"a", bytesOf("\x1C\x02\x19\0\x01zOther data"sv))),
            E_NOTIMPL);
}

/// As programs on Macintoshes wrote them.
TEST(IptcFilter, LeavesTextsInAnOlderEncodingUnlessNewOnesNeedAnother) {
  // The flag tells whether the old single-byte encoding must stay. The first three keyword texts
  // fit into it, while U+732B does not.
  const std::pair<std::u16string, bool> cases[] = {
      {u"tern", true}, {u"M\u0178nchen\rtern", true}, {u"M\u0178nchen\rZ\u00FCrich", true}, {u"\u732B", false}};
  for (const auto& [keywords, isLeft] : cases) {
    const auto stream = newMemoryStream(bytesOf("\x1C\x02\x5A\0\x07M\x9Fnchen\x1C\x02\x19\0\x07M\x9Fnchen"sv));
    const auto record = makeObject<NotingRecord>();
    record->texts = {{kKeywords, keywords}};
    const auto writer = loadFilter(CLSID_IptcReader).as<IFilter3>();
    ASSERT_OK(writer->WriteAssetInformation(record, 0, makeObject<StreamAsset>(u"a", stream)));
    const auto written = *streams::readAll(stream);
    EXPECT_EQ(IptcDatasets(written).text(25), keywords);
    const std::string bytes(written.begin(), written.end());
    // Dataset 90 is not among the record's texts, so its bytes show the encoding. Left alone, it
    // keeps 9F for U+0178; otherwise it must be converted along with the keywords, to C5 B8 in
    // UTF-8.
    EXPECT_EQ(bytes.find("M\xC5\xB8nchen") == bytes.npos, isLeft);
    EXPECT_EQ(bytes.find("M\x9Fnchen") != bytes.npos, isLeft);
  }
}

// The first two texts are UTF-8 cut inside a letter, and lose just the stray C3 or E8. The other
// two also end in a byte that could begin a UTF-8 sequence, but they are Latin-1, where E9 is a
// whole é and has to stay.
TEST(IptcFilter, LosesOnlyTheHalfLetterAtTheEndOfAShortenedText) {
  const std::pair<std::string_view, std::u16string_view> cases[] = {
      {"\x1C\x02\x78\0\x06K\xC3\xB6ln\xC3"sv, u"K\u00F6ln"},
      {"\x1C\x02\x78\0\x07\xE6\x97\xA5\xE6\x9C\xAC\xE8"sv, u"\u65E5\u672C"},
      {"\x1C\x02\x78\0\x04"
       "Caf\xE9"sv,
       u"Caf\u00E9"},
      {"\x1C\x02\x78\0\x07M\xFCnch\xE9\xE9"sv, u"M\u00FCnch\u00E9\u00E9"},
  };
  for (const auto& [bytes, text] : cases) EXPECT_EQ(IptcDatasets(bytesOf(bytes)).text(120), text);
}

}  // namespace
