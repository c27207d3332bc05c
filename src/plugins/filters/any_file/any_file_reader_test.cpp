/*
 * Runs the filter on files held in memory and checks what it writes into a record or draws as a
 * pixmap. The first three tests ask for kNoFormat, so extension and resource fork alone decide the
 * result. The last one stores a user's format in shared options and lets readWith pick the
 * filter's answer by extension.
 */
#include "plugins/filters/any_file/generic_format.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace record_field_uid;

CInterfacePtr<NotingRecord> readAsLastResort(IAssetAccess* asset) {
  const auto record = makeObject<NotingRecord>();
  EXPECT_OK(loadFilter(CLSID_AnyFileReader)->GetAssetInformation(asset, kNoFormat, record));
  return record;
}

TEST(AnyFileFilter, DescribesAFileByItsExtension) {
  EXPECT_TRUE(readAsLastResort(memoryAsset(u"a.pdf", {}))->texts[kFileFormat].contains(u"PDF"));
  const auto unknown = readAsLastResort(memoryAsset(u"a.nosuchtype", {}));
  EXPECT_TRUE(unknown->texts.empty());
  EXPECT_EQ(ReadPixels(unknown->pictures[kThumbnail]).height, 128u);
}

TEST(AnyFileFilter, ReadsTheResourceFork) {
  const auto file = makePicture(quadrantArguments(400, 100), "pict");
  // A PICT file begins with a 512-byte header that the resource form lacks, so the picture starts
  // behind it.
  const std::string picture(file.begin() + 512, file.end());
  const auto asset = memoryAsset(
      u"a", {}, makeResourceFork({{"TEXT"_fcc, "Caf\x8E"}, {"STR "_fcc, "\x40short"}, {"PICT"_fcc, picture}}));
  // The byte 0x8E is é in Mac Roman. The "STR " resource claims 0x40, so 64, characters but holds
  // five, and no kSoftware may come of it.
  const auto record = readAsLastResort(asset);
  EXPECT_EQ(record->texts[kDescription], u"Café");
  EXPECT_FALSE(record->texts.contains(kSoftware));
  EXPECT_EQ(ReadPixels(record->pictures[kThumbnail]).width, 400u);

  const auto filter = loadFilter(CLSID_AnyFileReader);
  CInterfacePtr<IPixmap> preview;
  ASSERT_OK(filter->GetAssetObject(asset, kNoFormat, IPixmap::kIID, 100, 100, preview.outVoid()));
  // 400 by 100 fits into 100 by 100 at a quarter, so 25 high.
  EXPECT_EQ(ReadPixels(preview).height, 25u);
  const auto frameless = memoryAsset(u"a", {}, makeResourceFork({{"PICT"_fcc, std::string(20, '\0')}}));
  EXPECT_EQ(filter->GetAssetObject(frameless, kNoFormat, IPixmap::kIID, 100, 100, preview.outVoid()), E_FAIL);
}

TEST(AnyFileFilter, TakesNoMoreOfALongResourceThanADescriptionCanUse) {
  std::string list(2, '\0');
  for (int name = 0; name < 20000; ++name) list += "\x01x";
  const auto fork = makeResourceFork({{"TEXT"_fcc, std::string(1 << 20, 'a')}, {"STR#"_fcc, list}});
  EXPECT_EQ(readAsLastResort(memoryAsset(u"a", {}, fork))->texts[kDescription].length(), 32u << 10);
}

TEST(AnyFileFilter, OffersTheFormatsThatAnotherFilterSaved) {
  const auto options = makeObject<MemoryOptions>();
  const auto filter = loadFilter(CLSID_AnyFileReader, options);
  const GenericFormatList list{{{GUID::generate(), u"Score", u"sco", u"", makePicture("-size 9x7 xc:red", "jpg")}}};
  // Saving follows loadFilter, so the filter must look at the options again to find the format.
  ASSERT_TRUE(list.Save(options));

  // The case of the extension counts.
  EXPECT_FALSE(readWith(filter, memoryAsset(u"a.SCO", {})));
  const auto record = readWith(filter, memoryAsset(u"a.sco", {}));
  ASSERT_TRUE(record);
  EXPECT_EQ(record->texts[kFileFormat], u"Score");
  EXPECT_EQ(ReadPixels(record->pictures[kThumbnail]).width, 9u);
}

}  // namespace
