/*
 * Checks that scrolled pixels match a fresh paint, that scroll actions land on whole units or on
 * the end, and that the bars follow frame and image. The fixture puts a 284 by 184 view into a 300
 * by 200 scroller with both bars; its image is 100 wide and 1,000,000 high. Stripes colours a row
 * by its place in the image, so a single pixel tells which row is shown.
 */
#include "framework/scrolling/scroller.h"

#include <gtest/gtest.h>

#include "framework/graphics/shapes.h"
#include "framework/scrolling/scroll_bar.h"
#include "tests/support/root_view.h"

namespace {

using gui::ScrollCode;

/// Every row of its image has a colour of its own.
class Stripes : public ZT_View {
 public:
  using ZT_View::ZT_View;

  int32_t rowsDrawn = 0;

 protected:
  void OnDrawSelf(ZT_Region& region) override {
    for (int32_t row = region.Bounds().top(); row < region.Bounds().bottom(); ++row, ++rowsDrawn) {
      GetCanvas()->SetForegroundColor(ZT_RGBColor(static_cast<uint32_t>(GetScrolledAmtLong().v() + row)));
      ZT_ImgShape_Line(GetCanvas()).HorLine(0, GetDrawingOrigin().v() + row, Width());
    }
  }
};

class ScrollerTest : public testing::Test {
 protected:
  ScrollerTest() {
    view->SetScrollUnit({16, 16});
    view->SetImageSizeLarge({100, 1'000'000});
    // Makes the scroller take up the view, which the member initialisers have already built inside
    // it.
    scroller->FinishStreamIn();
  }
  int32_t position() const { return view->GetScrolledAmtLong().v(); }

  RootView root;
  ZT_Scroller* scroller = new ZT_Scroller(&root, {0, 0, 300, 200}, 0, 0, 0, 0, true, true, false, false, false);
  Stripes* view = new Stripes(scroller, {0, 0, 284, 184});
};

TEST_F(ScrollerTest, ScrolledPixelsEqualAFreshPaintOverAMillionRows) {
  gui::Widget& window = *view->GetPlatformWindow();
  // From 32,760 the first step of 37 crosses the 16-bit limit of 32,767.
  for (const int32_t start : {0, 32'760, 500'000, 999'700}) {
    view->ScrollViewToLong(0, start, true);
    window.paintNow();
    view->rowsDrawn = 0;
    for (const int32_t step : {37, 5, -20}) view->ScrollViewByLong(0, step, true);
    // 37 + 5 + 20: a step may draw only the rows it uncovers.
    EXPECT_EQ(view->rowsDrawn, 62);

    const gui::Image scrolled = window.grab();
    EXPECT_EQ(scrolled.pixel({9, 0}), ZT_RGBColor(static_cast<uint32_t>(start + 22)).operator gui::Color());
    view->DoRefresh();
    EXPECT_EQ(window.grab(), scrolled);
  }
}

TEST_F(ScrollerTest, StepsByWholeUnitsAndReachesTheEnd) {
  // From 100 with a unit of 16, a page down aims at 100 + 184 - 16 = 268 and is rounded up to 272.
  // The tracked thumb changes nothing because live tracking is off.
  const std::tuple<ScrollCode, int32_t, int32_t> cases[] = {
      {ScrollCode::kLineDown, 0, 128},     {ScrollCode::kLineUp, 0, 96},
      {ScrollCode::kPageDown, 0, 272},     {ScrollCode::kPageUp, 0, 0},
      {ScrollCode::kThumbTrack, 640, 100}, {ScrollCode::kThumbPosition, 999'817, 999'816},
  };
  for (const auto& [code, thumb, expected] : cases) {
    view->ScrollViewToLong(0, 100, true);
    scroller->DoVerticalScroll_Win(code, thumb);
    EXPECT_EQ(position(), expected);
    EXPECT_EQ(scroller->GetVScrollBar()->GetTrackPosition(), expected);
  }
}

TEST_F(ScrollerTest, BarsFollowTheFrameAndTheImage) {
  const ZT_ScrollBar& bar = *scroller->GetHScrollBar();
  EXPECT_EQ(bar.GetPortBoundsRect(), ZT_Rect(1, 184, 285, 200));
  EXPECT_FALSE(bar.IsEnabled());
  // Leaves 84 for the content, less than the image's 100, so the bar becomes enabled.
  scroller->SetSize({100, 200});
  EXPECT_EQ(bar.GetPortBoundsRect(), ZT_Rect(0, 184, 85, 200));
  EXPECT_TRUE(bar.IsEnabled());

  delete view;
  scroller->SetSize({200, 200});
  EXPECT_FALSE(scroller->WantsWheelScrolling());
}

}  // namespace
