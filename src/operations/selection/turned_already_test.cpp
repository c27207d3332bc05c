// Photos that are turned while their records do not know yet that somebody has turned them before.
#include "operations/selection/jpeg_orientation.h"
#include "operations/selection/selection_test_support.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace selection_testing;
using enum JpegTransform;

std::string turned(const std::string& photo, JpegTransform transform) {
  const auto bytes =
      transformShownPicture({reinterpret_cast<const uint8_t*>(photo.data()), photo.size()}, transform).value();
  return {bytes.begin(), bytes.end()};
}

TEST_F(SelectionTest, LeavesAPhotoThatIsTurnedAlreadyAsTheUserWantsIt) {
  const auto picture = makePicture("-seed 7 -size 320x240 plasma:", "jpg");
  const std::string photo(picture.begin(), picture.end());
  add(first, "a.jpg", photo);
  const struct {
    JpegTransform byOthers;
    int32_t ofThumbnail;  ///< The quarter turns that the user had given it alone.
    JpegTransform wanted;
    bool isDone;
  } cases[] = {
      {kRotate90, 0, kRotate90, true},   {kRotate180, 0, kRotate180, true},
      {kRotate90, 1, kRotate90, true},   {kFlipHorizontal, 0, kFlipHorizontal, true},
      {kRotate270, 0, kRotate90, false}, {kFlipVertical, 0, kRotate180, false},
  };
  for (const auto& [byOthers, ofThumbnail, wanted, isDone] : cases) {
    SCOPED_TRACE(testing::Message() << int(byOthers) << ' ' << ofThumbnail << ' ' << int(wanted));
    files.write("a.jpg", photo);
    ASSERT_TRUE(onAll().UpdateSelectedAssetTags(nullptr, true, false));
    ASSERT_TRUE(onAll().RotateSelectedThumbnails(ofThumbnail));
    const std::string byThem = turned(photo, byOthers);
    files.write("a.jpg", byThem);
    ASSERT_TRUE(onAll().TransformSelectedOriginalJPEGs(wanted));
    EXPECT_TRUE(files.read("a.jpg") == (isDone ? byThem : turned(byThem, wanted)));
    ASSERT_TRUE(onAll().TransformSelectedOriginalJPEGs(wanted));
    EXPECT_TRUE(files.read("a.jpg") == turned(isDone ? byThem : turned(byThem, wanted), wanted)) << "once more";
  }
}

}  // namespace
