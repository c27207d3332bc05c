/*
 * Checks drawing by the pixels it leaves in an offscreen canvas. CanvasTest gives each of its
 * tests a fresh canvas of 120 by 60, and inked() reduces the image to the bounds of what was
 * drawn. Right and bottom edges are exclusive, so a single pixel at (10, 10) reads {10, 10, 11,
 * 11}. The Font and Bitmap tests need no canvas and compare descriptions, colours and packed
 * bytes.
 */
#include <gtest/gtest.h>

#include <thread>

#include "framework/core/exceptions.h"
#include "framework/graphics/drawing_helpers.h"
#include "framework/graphics/image_list.h"
#include "framework/graphics/offscreen_canvas.h"
#include "framework/graphics/text_shape.h"
#include "tests/support/second_process.h"

namespace {

class CanvasTest : public testing::Test {
 protected:
  CanvasTest() { canvas.BeginDraw(); }

  /// The bounds of everything that is not white.
  ZT_Rect inked() const {
    ZT_Region ink;
    const gui::Image& image = canvas.GetImage();
    for (int v = 0; v < image.size().height; ++v) {
      for (int h = 0; h < image.size().width; ++h) {
        if (image.pixel({h, v}) != gui::kWhite) ink += ZT_Region(h, v, h + 1, v + 1);
      }
    }
    return ink.Bounds();
  }
  void clear() { ZT_ImgShape_Rect(&canvas, canvas.GetBounds()).Erase(); }

  ZT_OffscreenPortCanvas canvas{ZT_Rect(0, 0, 120, 60), nullptr};
};

/// Both need Qt, and the first starts it.
const ProcessStep kDrawBesideText("drawBesideText", [](const StepArguments&) {
  std::atomic<bool> measured = false;
  const std::jthread other([&] {
    gui::Font().width(u"text");
    measured = true;
  });
  while (!measured) gui::Image({4, 4}, gui::kWhite).setPixel({1, 1}, gui::kBlack);
});

TEST(Drawing, WaitsForAStartThatIsUnderWay) {
  // Whether the threads collide depends on timing, so a single good round would prove little.
  for (int round = 0; round < 10; ++round) ASSERT_TRUE(kDrawBesideText.run()) << round;
}

TEST_F(CanvasTest, LinesIncludeTheirEndPoint) {
  // Rightward, leftward, a single point, upward and diagonal. From 10 to 20 with both ends drawn
  // is 11 pixels, hence an edge at 21.
  const std::pair<ZT_Rect, ZT_Rect> cases[] = {
      {{10, 10, 20, 10}, {10, 10, 21, 11}}, {{20, 10, 10, 10}, {10, 10, 21, 11}}, {{10, 10, 10, 10}, {10, 10, 11, 11}},
      {{10, 20, 10, 10}, {10, 10, 11, 21}}, {{2, 2, 7, 7}, {2, 2, 8, 8}},
  };
  for (const auto& [line, ink] : cases) {
    clear();
    ZT_ImgShape_Line(&canvas).DoLine(line.GetLeftTop(), line.GetRightBottom());
    EXPECT_EQ(inked(), ink);
  }
}

TEST_F(CanvasTest, FramesLieInsideAndXorUndoesItself) {
  canvas.GetPen()->SetSize(2);
  ZT_ImgShape_Rect(&canvas, {10, 10, 30, 20}).Frame();
  EXPECT_EQ(inked(), ZT_Rect(10, 10, 30, 20));
  // A pen of 2 covers columns 10 and 11 of the left side; column 12 already belongs to the
  // untouched inside.
  EXPECT_EQ(canvas.GetPixelRGBColor(11, 15), ZT_RGB_BLACK_COLOR);
  EXPECT_EQ(canvas.GetImage().pixel({12, 15}), gui::kWhite);

  const gui::Image before = canvas.GetImage();
  canvas.SetTransferMode(gui::MixMode::kNotXor);
  // The loop variable is the expected result: the first pass changes the image, and the second,
  // drawing the same shapes again, restores it.
  for (const bool undone : {false, true}) {
    ZT_ImgShape_Rect(&canvas, {5, 5, 25, 25}).Frame();
    canvas.GetPlatformPort()->drawFocusRect({0, 0, 40, 40});
    EXPECT_EQ(canvas.GetImage() == before, undone);
  }
}

TEST_F(CanvasTest, NestedPassesShareTheFirstOnesSettings) {
  ZT_Canvas plain(canvas.GetPlatformPort());
  plain.BeginDraw(nullptr);
  plain.SetForegroundColor(ZT_RGB_RED_COLOR);
  // The inner pair must not end the pass: the red pen survives its EndDraw, as does the port after
  // WrapPort(nullptr), and only the outer EndDraw brings black back.
  plain.BeginDraw(nullptr);
  plain.WrapPort(nullptr);
  plain.EndDraw();
  EXPECT_EQ(plain.GetPlatformPort()->state().pen.color, (gui::Color{255, 0, 0}));
  plain.EndDraw();
  EXPECT_EQ(plain.GetPlatformPort()->state().pen.color, gui::kBlack);
}

TEST_F(CanvasTest, CopiesBlendsAndClones) {
  ZT_OffscreenPortCanvas black({0, 0, 4, 4}, 24);
  black.CopyImage(&canvas, {5, 6, 9, 10});
  EXPECT_EQ(inked(), ZT_Rect(5, 6, 9, 10));
  black.CopyImageWithBlend(&canvas, black.GetBounds(), {20, 0, 30, 10}, 0.5);
  // A transparency of 0.5 becomes an opacity of 129/255, so black over white leaves 255 - 129 =
  // 126.
  EXPECT_NEAR(canvas.GetImage().pixel({25, 5}).red, 126, 1);
  EXPECT_EQ(canvas.Clone(true)->GetImage(), canvas.GetImage());
  EXPECT_THROW(ZT_OffscreenPortCanvas({0, 0, 4, 4}, 7), ZT_MemoryException);
}

TEST_F(CanvasTest, TextIsCutAndCounted) {
  const auto widthOf = [&](const char* text) { return ZT_GetStringWidth(&canvas, text); };
  const auto cut = [&](const char* room) {
    return ZT_ImgShape_Text(&canvas, {0, 0, widthOf(room), 20}, "abcdefgh").GetTruncatedText();
  };
  EXPECT_EQ(cut("abcdefgh"), u"abcdefgh");
  // In the room of five letters the last three give way to dots; in the room of two the text is
  // cut without any.
  EXPECT_EQ(cut("abcde"), u"ab...");
  EXPECT_EQ(cut("ab"), u"ab");

  const auto lines = [&](const char* text) {
    return ZT_ImgShape_Text(&canvas, {0, 0, widthOf("word word"), 20}, text).GetNumberOfLines();
  };
  EXPECT_EQ(lines("ab\rcd"), 2);
  // The empty second line counts, and so does the one after the final return: five lines of "ab"
  // and two empty ones.
  EXPECT_EQ(lines("ab\r\rab\rab\rab\rab\r"), 7);
  // A word wider than the line is broken inside. In the next case two "wordy" do not fit side by
  // side, but the last one still has room for the "a".
  EXPECT_EQ(lines("wordwordwordword"), 2);
  EXPECT_EQ(lines("wordy wordy wordy a"), 3);
  // Two lines of 12 make 24, and the wider line sets the width.
  EXPECT_EQ(ZT_GetTextAreaBounds(&canvas, "ab\rc", 12), ZT_Rect(0, 0, widthOf("ab"), 24));
}

TEST_F(CanvasTest, AWorkerThreadDrawsTheSameText) {
  const auto draw = [](ZT_Canvas& target) {
    target.BeginDraw(nullptr);
    target.GetFont()->SetNameAndSize(kZT_DialogFontName, 12);
    ZT_ImgShape_Text(&target, {0, 0, 120, 60}, "Ärger").Draw(kJustify_Center, kAlign_Center);
  };
  draw(canvas);
  ZT_OffscreenPortCanvas other(canvas.GetBounds(), nullptr);
  std::thread(draw, std::ref(other)).join();
  // Guards the comparison below, which two blank images would pass as well.
  EXPECT_TRUE(inked().Contains(ZT_Point(60, 30)));
  EXPECT_EQ(other.GetImage(), canvas.GetImage());
}

TEST_F(CanvasTest, AnImageListCutsStripsAndMasks) {
  gui::Image strip({8, 4}, {255, 0, 255});
  strip.setPixel({5, 1}, gui::kBlack);
  ZT_ImageList list(4, 4, true);
  list.AddBitmap(strip, ZT_RGBColor(0xFFFF, 0, 0xFFFF));
  // The strip yields two images, so 0 and 3 lie outside the list and must draw nothing. The black
  // pixel at (5, 1) is (1, 1) in the second image and lands on (11, 11); the rest is masked out.
  for (const int index : {0, 2, 3}) list.Draw(&canvas, index, {10, 10});
  EXPECT_EQ(inked(), ZT_Rect(11, 11, 12, 12));
}

TEST(Font, ScalesPointsAndSharesEqualFonts) {
  ZT_Font font;
  ZT_Font twin;
  font.SetFace(kFace_Bold);
  // The new name drops the bold style set just before, which is why the font equals its twin.
  font.SetName("Serif");
  twin.SetNameAndSize("Serif", 12);
  EXPECT_EQ(font.GetLogFont(), (gui::FontDescription{.family = u"Serif", .pixelSize = 16}));
  EXPECT_TRUE(font.GetWinFontObject().sharesRecordWith(twin.GetWinFontObject()));
  font.SetPrinting(true);
  // Setting the same size again is what makes the printing flag count: 12 points are now 12 units
  // instead of 16.
  font.SetSize(12);
  EXPECT_EQ(font.GetLogFont().pixelSize, 12);
}

TEST(Bitmap, PacksRowsBottomUpThroughItsPalette) {
  ZT_Bitmap bitmap(1, {9, 2}, false);
  bitmap.SetPixel(0, 0, ZT_RGB_WHITE_COLOR);
  // Nine pixels take two bytes, padded to four for each row. The bottom row comes first, all ones
  // for black; in the top row the white pixel clears the highest bit, giving 0x7F.
  EXPECT_EQ(bitmap.GetBits(), (std::vector<uint8_t>{0xFF, 0x80, 0, 0, 0x7F, 0x80, 0, 0}));
  // The fifteenth entry is 255 - 14 * 15 = 45, and the factor 257 widens 8 bits to 16.
  EXPECT_EQ(ZT_Palette(4).GetEntry(15).red(), 45 * 257);
  EXPECT_EQ(ZT_RGBColor(0xFF8001u).GetCOLORREF(), 0x02FF8001u);
}

}  // namespace
