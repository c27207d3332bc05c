/*
 * Tests images, pictures and the image well by building small pixel patterns and checking chosen
 * pixels, sizes and error codes. Several tests get their pixmaps from pixmapOf, which converts
 * through an image, so an error in getIPixmap shows up in them too.
 */
#include "ui/images/image.h"

#include <gtest/gtest.h>

#include <thread>

#include "base/error/error.h"
#include "base/pixels/windows_bitmap.h"
#include "base/resources/resource_files.h"
#include "base/thread/main_thread.h"
#include "framework/graphics/offscreen_canvas.h"
#include "tests/support/gui.h"
#include "tests/support/temp_folder.h"
#include "ui/images/image_well.h"

namespace {

constexpr gui::Color kRed{255, 0, 0};
constexpr gui::Color kBlue{0, 0, 255};

CInterfacePtr<IPixmap> pixmapOf(const gui::Image& pixels) {
  CUI_Image image;
  CInterfacePtr<IPixmap> pixmap;
  EXPECT_TRUE(image.initialize(pixels) && image.getIPixmap(pixmap.out()));
  return pixmap;
}

TEST(Image, GivesPixelsWithABackgroundWhereItIsClear) {
  CUI_Image image;
  CInterfacePtr<IPixmap> pixmap;
  // The single pixel is red made transparent, so blue can come from nowhere but the background.
  ASSERT_TRUE(image.initialize(gui::Image({1, 1}, kRed).withTransparent(kRed)));
  ASSERT_TRUE(image.getIPixmap(pixmap.out(), kBlue));
  EXPECT_EQ(opmImageFromPixmap(pixmap).pixel({0, 0}), kBlue);
}

TEST(Image, ReportsAMissingOrDamagedResource) {
  const ErrorKeeper keeper;
  const TempFolder folder;
  const osFileSpec module(folder / "Module.so");
  CUI_Image image;
  ASSERT_TRUE(image.initialize(u"MiniCloseBox.png", baseLibraryModule()));
  EXPECT_EQ(pendingErrorCode(), 0);

  EXPECT_FALSE(image.initialize(u"Bad.png", &module));
  EXPECT_TRUE(isPendingError(Error::kFileNotFound));
  EXPECT_EQ(image.getSize(), ZT_ZERO_SIZE);
  uerResetError_func();

  // Now the file exists but does not hold an image, which gives a different error from a missing
  // file.
  folder.write("Module.lproj/en/Bad.png", "no picture");
  EXPECT_FALSE(image.initialize(u"Bad.png", &module));
  EXPECT_TRUE(isPendingError(ImageError::kNotAnImage));
}

TEST(Image, DrawsAPartOfItselfTurnedClockwise) {
  gui::Image pixels({4, 2}, kBlue);
  pixels.setPixel({0, 0}, kRed);
  CUI_Image image;
  ASSERT_TRUE(image.setIPixmap(pixmapOf(pixels)));
  // Red starts at the top left of 4 x 2 pixels. Rotation 5 acts as 1 and makes them 2 x 4 with red
  // at (1, 0); 2 moves it to (3, 1) and 3 to (0, 3). Each part contains the red pixel.
  const std::tuple<uint32_t, ZT_Rect, gui::Point> cases[] = {
      {0, {0, 0, 4, 2}, {0, 0}}, {5, {0, 0, 2, 4}, {1, 0}}, {2, {2, 0, 4, 2}, {3, 1}}, {3, {0, 2, 2, 4}, {0, 3}}};
  for (const auto& [rotation, part, corner] : cases) {
    ZT_OffscreenPortCanvas canvas(ZT_Rect(0, 0, 4, 4), 32);
    canvas.BeginDraw();
    image.Draw(&canvas, part, &part, rotation);
    EXPECT_EQ(canvas.GetImage().pixel(corner), kRed) << rotation;
  }
}

TEST(Picture, ShrinksInProportion) {
  // The tighter side sets the scale: 200 x 400 in 40 x 300 allows 0.2 and 0.75, so it becomes 40 x
  // 80. The 20 x 10 picture is not enlarged.
  const std::tuple<gui::Size, ZT_Size, ZT_Size> cases[] = {{{400, 200}, {100, 100}, {100, 50}},
                                                           {{400, 200}, {300, 50}, {100, 50}},
                                                           {{200, 400}, {40, 300}, {40, 80}},
                                                           {{20, 10}, {100, 100}, {20, 10}}};
  for (const auto& [natural, box, expected] : cases) {
    CUI_Picture picture;
    ASSERT_TRUE(picture.initialize(pixmapOf({natural, kRed}), box));
    EXPECT_EQ(ZT_Size(picture.Width(), picture.Height()), expected);
  }
}

TEST(Picture, ReplacesWhatIsNearItsCornerColour) {
  gui::Image pixels({3, 1}, {100, 100, 100});
  // Red and green differ from the corner's 100 by exactly the tolerance of 30, which still counts
  // as near; the next pixel's red is off by 31.
  pixels.setPixel({1, 0}, {130, 70, 100});
  pixels.setPixel({2, 0}, {131, 100, 100});
  CUI_Picture picture;
  ASSERT_TRUE(picture.initialize(pixmapOf(pixels), {9, 9}, kBlue) && picture.createNativePicture(30));
  EXPECT_EQ(picture.GetZT_Picture().pixel({1, 0}), kBlue);
  EXPECT_EQ(picture.GetZT_Picture().pixel({2, 0}), (gui::Color{131, 100, 100}));
}

using ImageWell = GuiTest;

TEST_F(ImageWell, ShowsWhatAnotherThreadGivesItScaledDown) {
  auto* well = new CUI_ImageWell(openWindow("Well"), {0, 0, 40, 40}, {}, false, nullptr);
  const auto pixmap = pixmapOf({{200, 100}, kRed});
  // Joining first makes sure that SetPixmap has returned before the main thread runs its actions.
  std::thread([&] { well->SetPixmap(pixmap); }).join();
  runMainThreadActions();
  const gui::Image shown = well->GetPlatformWindow()->grab();
  // 200 x 100 shrinks to 40 x 20, so row 19 is the last red one and row 21 lies below the image.
  EXPECT_EQ(shown.pixel({39, 19}), kRed);
  EXPECT_NE(shown.pixel({39, 21}), kRed);

  well->SetPixmap(nullptr);
  EXPECT_EQ(well->GetSize(), ZT_Size(40, 40));
}

}  // namespace
