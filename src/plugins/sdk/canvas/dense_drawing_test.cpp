// Drawings with so many sides or dashes, or letters so wide, that Qt would take minutes or gigabytes, or crash.
#include <ctime>

#include "platform/gui/drawing_time.h"
#include "platform/gui/vector_painter.h"
#include "plugins/sdk/canvas/canvas_drawing.h"

namespace {

constexpr gui::Color kRed{255, 0, 0};

// The comb never crosses itself, so both fill rules must give the same picture.
TEST(DenseDrawing, FillsBetweenManySides) {
  for (const uint32_t rule : {0u, shape_flag::kWinding}) {
    tCanvas canvas;
    CanvasOpen(canvas, 24, 400, 100);
    CanvasSetFillColor(canvas, kRed);
    // A comb whose teeth point upwards.
    CanvasPolygon comb = {{400, 95}, {0, 95}};
    // Tooth i covers x from 4i to 4i + 2 and y from 10 to 90, followed by a gap of the same width;
    // the bar from 90 to 95 joins them. For i = 0, (1, 50) lies in a tooth, (3, 50) in a gap, (3,
    // 93) in the bar and (1, 5) above it all.
    for (int i = 0; i < 100; ++i) {
      comb.insert(comb.end(), {{4 * i, 10}, {4 * i + 2, 10}, {4 * i + 2, 90}, {4 * i + 4, 90}});
    }
    CanvasShapePolygon(canvas, comb, shape_flag::kFill | rule);
    const gui::Image& image = canvas.surface->image;
    for (int i = 0; i < 100; ++i) {
      EXPECT_EQ(image.pixel({4 * i + 1, 50}), kRed) << i;
      EXPECT_EQ(image.pixel({4 * i + 3, 50}), gui::kWhite) << i;
      EXPECT_EQ(image.pixel({4 * i + 3, 93}), kRed) << i;
      EXPECT_EQ(image.pixel({4 * i + 1, 5}), gui::kWhite) << i;
    }
  }
}

TEST(DenseDrawing, EndsWithinSeconds) {
  constexpr int kSide = 1000;
  constexpr double kMostSeconds = 10;
  tCanvas canvas;
  CanvasOpen(canvas, 24, kSide, kSide);
  CanvasPolygon corners;
  // Even corners lie at the top and odd ones at the bottom, so nearly every side crosses the full
  // height. As x starts over every 1000 corners, the same zigzag is laid down 16 times.
  for (int i = 0; i < 16000; ++i) corners.push_back({i % kSide, i % 2 == 0 ? 0 : kSide});
  const std::clock_t start = std::clock();
  CanvasShapePolygon(canvas, corners, shape_flag::kFill);
  CanvasShapePolygon(canvas, corners, shape_flag::kFrame);
  EXPECT_LT(double(std::clock() - start) / CLOCKS_PER_SEC, kMostSeconds);
}

TEST(DenseDrawing, LargeFilesHaveMoreTime) {
  gui::DrawingTime time(0);
  // Waits until the basic allowance is used up, so that the checks below differ only in the size
  // they pass.
  while (!time.isOver()) {
  }
  EXPECT_TRUE(time.isOverAfter(0));
  EXPECT_FALSE(time.isOverAfter(10 << 20));
}

TEST(DenseDrawing, DrawsLinesWithTooManyDashesSolid) {
  // Each turn runs 400 pixels there and back: 2 turns make 1600 pixels, which must still show
  // gaps, and 2000 turns make 1.6 million, which must come out solid.
  for (const auto& [turns, hasGaps] : {std::pair(2, true), {2000, false}}) {
    gui::Image image({400, 10}, gui::kWhite);
    gui::Path line = {{.end = {0, 5}}};
    for (int i = 0; i < turns; ++i) {
      line.push_back({gui::PathStep::Kind::kLine, {400, 5}, {}, {}});
      line.push_back({.end = {0, 5}});
    }
    gui::VectorPainter(image).stroke(line, {.color = kRed, .style = gui::PenStyle::kDash, .cap = gui::LineCap::kFlat});
    bool isWhole = true;
    // The line may fall on either of the rows beside y = 5, so red in one of them is enough. The
    // ends are left out.
    for (int x = 1; x < 399; ++x) isWhole &= image.pixel({x, 5}) == kRed || image.pixel({x, 4}) == kRed;
    EXPECT_EQ(isWhole, !hasGaps) << turns;
  }
}

TEST(DenseDrawing, DrawsLettersOfAnyProportions) {
  // Height times stretch runs from 4000 down to 4, from tiny letters pulled very wide to huge ones
  // squeezed narrow.
  for (const auto& [height, stretch] : {std::pair(1, 4000.0), {2, 1000.0}, {20, 1.0}, {1000, 0.004}}) {
    gui::Image image({400, 10}, gui::kWhite);
    gui::VectorPainter(image).drawText(
        {{0, 9}, 0, stretch, gui::Font({.family = u"DejaVu Sans", .pixelSize = height}), kRed}, u"WM");
    bool isDrawn = false;
    // Any tint counts, not just full red, in the row above the y at which the text is placed.
    for (int x = 0; x < 400; ++x) isDrawn |= image.pixel({x, 8}) != gui::kWhite;
    EXPECT_TRUE(isDrawn) << height;
  }
}

}  // namespace
