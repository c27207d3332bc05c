/*
 * Builds small trees of panes under a RootView, drives them through their public calls and reads
 * back geometry, states, reference counts or pixels. Each test, and each case of the bindings
 * test, makes its own root, so no state passes from one to the next.
 */
#include <gtest/gtest.h>

#include "framework/graphics/canvas_environment.h"
#include "framework/graphics/canvas_scope.h"
#include "framework/graphics/shapes.h"
#include "framework/panes/adorner.h"
#include "framework/panes/window_list_header.h"
#include "tests/support/root_view.h"

namespace {

ZT_View* addView(ZT_View& parent, const ZT_Rect& frame, const ZT_S_BoolRect& bindings = {}) {
  ZT_S_PaneInfo info(frame.GetLeftTop(), frame.GetSize());
  info.bindings = bindings;
  return new ZT_View(&parent, info);
}

TEST(Pane, FollowsItsSuperviewsSizeByItsBindings) {
  const std::pair<ZT_S_BoolRect, ZT_Rect> cases[] = {
      {{}, {10, 10, 30, 30}},
      {{.left = true, .top = true}, {10, 10, 30, 30}},
      {{.right = true, .bottom = true}, {50, 15, 70, 35}},
      {kZT_BindAllEdges, {10, 10, 70, 35}},
  };
  for (const auto& [bindings, frame] : cases) {
    RootView root;
    const ZT_View* pane = addView(root, {10, 10, 30, 30}, bindings);
    // Bound at the right and bottom, the pane moves with the far corner, from 10, 10 to 50, 15,
    // and keeps its size. Bound on all edges it stays at 10, 10 and grows, its right edge going
    // from 30 to 70.
    root.ResizeBy({40, 5});
    EXPECT_EQ(pane->GetPortBoundsRect(), frame);
    EXPECT_EQ(ZT_Rect(pane->GetPlatformWindow()->frame()), frame);
  }
}

TEST(Pane, AppearsWithASuperviewThatIsOnButNotYetOnScreen) {
  RootView root;
  ZT_View* shown = addView(root, {0, 0, 10, 10});
  shown->Hide();
  // This hides the root's window but leaves the root's own state on. Panes shown or added now must
  // go by that state, or they would stay hidden once the window is back.
  root.GetPlatformWindow()->setVisible(false);
  shown->Show();
  const ZT_View* added = addView(root, {0, 0, 10, 10});
  root.GetPlatformWindow()->setVisible(true);
  EXPECT_TRUE(shown->IsVisible());
  EXPECT_TRUE(added->IsVisible());
}

TEST(Pane, StatesWaitForTheSuperview) {
  RootView root;
  ZT_View* outer = addView(root, {0, 0, 50, 50});
  ZT_View* inner = addView(*outer, {0, 0, 10, 10});
  ZT_View* hidden = addView(*outer, {0, 0, 10, 10});
  hidden->Hide();
  // Nobody hid inner itself, so it only waits and comes back with outer. The other pane went off
  // by its own call and must stay off.
  outer->Hide();
  EXPECT_EQ(inner->GetVisibleState(), kTriState_Latent);
  inner->Disable();
  inner->Enable();
  outer->Show();
  EXPECT_TRUE(inner->IsVisible() && inner->IsEnabled());
  EXPECT_FALSE(hidden->IsVisible());

  hidden->SetPaneID(7);
  // Both panes lie over the point and the hidden one was added later, but the search by point
  // skips what is not visible. The search by ID does not.
  EXPECT_EQ(root.FindSubPane(ZT_Point(5, 5), true), inner);
  EXPECT_EQ(root.FindSubPane(7, true), hidden);
}

TEST(Pane, HoldsWhatIsAttachedTwice) {
  RootView root;
  const ZT_Ref<ZT_Adorner> border = new ZT_Adorner_Border;
  root.AddPostDrawAdorner(border.get());
  root.AddPostDrawAdorner(border.get());
  root.RemovePostDrawAdorner(border.get());
  EXPECT_EQ(border->GetRefCount(), 1u);
  root.AttachEnvironment(new ZT_CanvasEnvironment);
  // The root holds the only reference, so letting go of the old environment before holding the new
  // one would destroy the object being attached.
  root.AttachEnvironment(root.GetEnvironment());
  EXPECT_EQ(root.GetEnvironment()->GetRefCount(), 1u);
}

TEST(Pane, PaintsBackgroundAndAdornersAndKeepsWhatIsDrawnInBetween) {
  RootView root;
  root.SetBackgroundColor(ZT_RGB_BLUE_COLOR);
  ZT_View* pane = addView(*addView(root, {0, 0, 100, 100}), {10, 10, 60, 30});
  pane->AddPostDrawAdorner(new ZT_Adorner_Border);
  pane->DoPortUpdate();
  {
    const ZT_CanvasPrep drawing(pane);
    pane->GetCanvas()->SetPixel(ZT_RGB_RED_COLOR, 5, 5);
  }
  const gui::Image shown = root.GetPlatformWindow()->grab();
  // The pane's far edges, 60 and 30, are excluded, so this is its last pixel and part of the
  // border. Pixel 5, 5 of the pane is 15, 15 in the root's window.
  EXPECT_EQ(shown.pixel({59, 29}), gui::kBlack);
  EXPECT_EQ(shown.pixel({20, 20}), (gui::Color{0, 0, 255}));
  EXPECT_EQ(shown.pixel({15, 15}), (gui::Color{255, 0, 0}));
}

TEST(View, ScrollsWithinItsImageAndTakesUnboundViewsAlong) {
  RootView root;
  ZT_View* view = addView(root, {0, 0, 300, 100});
  const ZT_View* loose = addView(*view, {0, 0, 10, 10});
  const ZT_View* bound = addView(*view, {0, 0, 10, 10}, {.left = true});
  view->SetImageSize({1000, 50});
  view->ScrollViewTo(650, 0, true);
  // The range is 1000 - 300 = 700 across and 0 down, since the image is lower than the frame. So
  // 650 + 100 stops at 700, and the 20 has no effect.
  view->ScrollViewBy(100, 20, true);
  EXPECT_EQ(view->GetScrolledAmt(), ZT_Point(700, 0));
  EXPECT_EQ(loose->GetLocation(), ZT_Point(-700, 0));
  EXPECT_EQ(bound->GetLocation(), ZT_ZERO_POINT);

  view->SetPortBoundsRect({5, 5, 405, 105}, true);
  // A frame 400 wide leaves a range of 600, so the position 700 is 100 too far.
  view->HandleScrollOverhang(true);
  EXPECT_EQ(view->GetLocalBounds(), ZT_Rect(600, 0, 1000, 100));
}

TEST(ListHeader, KeepsItsColumnsInOrder) {
  RootView root;
  auto* header = new ZT_WindowListHeader(&root, {0, 0, 300, 20});
  header->AddItem({.title = "Name"});
  header->AddItem({.title = "Size"});
  header->InsertItem({.title = "Mark"}, 1);
  header->DeleteItem(0);
  // Mark went in before Name, so position 2 is Name by now. The call for position 0 removed
  // nothing.
  header->DeleteItem(2);
  ASSERT_EQ(header->GetItemCount(), 2);
  EXPECT_EQ(header->GetItem(1).title, u"Mark");
  EXPECT_EQ(header->GetItem(2).title, u"Size");
}

}  // namespace
