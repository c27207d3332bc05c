// What people have turned in a record stays so when its file is read again.
#include "cataloging/run/asset_helpers.h"
#include "interfaces/pixmap/pixmap.h"
#include "operations/selection/selection_test_support.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace selection_testing;

TEST_F(SelectionTest, KeepsAThumbnailTurnedUntilThePictureIs) {
  const auto pictureOf = [](const std::string& size) {
    const auto picture = makePicture("-size " + size + " xc:red", "jpg");
    return std::string(picture.begin(), picture.end());
  };
  const int32_t id = add(first, "a.jpg", pictureOf("64x32"));
  ASSERT_TRUE(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  const auto expectThumbnail = [&](bool isWide, int32_t quarterTurns, const char* when) {
    const auto values = stored(first, id);
    CInterfacePtr<IPixmap> thumbnail;
    uint32_t depth = 0;
    uint32_t width = 0;
    uint32_t height = 0;
    int32_t turns = -1;
    ASSERT_EQ(values->getPixmap(uid::kThumbnail, thumbnail.out()), S_OK) << when;
    thumbnail->getDimensions(&depth, &width, &height);
    values->getStringListValue(uid::kThumbnailRotation, &turns);
    EXPECT_EQ(width > height, isWide) << when;
    EXPECT_EQ(turns, quarterTurns) << when;
  };
  expectThumbnail(true, 0, "new");
  ASSERT_TRUE(onAll().RotateSelectedThumbnails(-1));
  expectThumbnail(false, 3, "turned");
  for (const CXString caption : {u"Boats", u""}) {
    runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:05:01 10:00:07",
             "-XMP-dc:Description=" + caption.toUtf8(), files / "a.jpg"});
    ASSERT_TRUE(onAll().UpdateSelectedAssetTags(nullptr, false, false));
    expectThumbnail(false, 3, "captioned by another program");
    EXPECT_EQ(cataloging::textOf(stored(first, id), uid::kCaption).value_or(u""), caption);
  }
  files.write("a.jpg", pictureOf("32x64"));
  ASSERT_TRUE(onAll().UpdateSelectedAssetTags(nullptr, false, false));
  expectThumbnail(false, 0, "turned by another program");
}

}  // namespace
