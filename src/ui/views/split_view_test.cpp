/*
 * Checks how split views share, collapse, save and restore the lengths of their panels, and how a
 * free splitter reports a drag. The fixture stacks plain panels in a window, and most checks
 * compare the heights that come out. Between neighbours 7 units go to the bar, so three panels in
 * 414 share 400. A saved layout is carried as a file to a second process, which rebuilds the view
 * from nothing else.
 */
#include "ui/views/split_view.h"

#include <gmock/gmock.h>

#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "tests/support/gui.h"
#include "tests/support/second_process.h"
#include "tests/support/temp_folder.h"
#include "ui/views/layout_info.h"
#include "ui/views/layout_keys.h"
#include "ui/views/splitter.h"
#include "ui/views/view_factory.h"

namespace {

using testing::ElementsAre;

struct Panel : CUI_BaseView {
  using CUI_BaseView::CUI_BaseView;
  bool initialize() override { return true; }
};

struct PanelFactory : CUI_ViewFactory {
  bool createFromLayout(ZT_View* superview, IPack* record, CUI_BaseView** panel) override {
    if (packs::find<FourCC>(record, layout::kClass) != layout::kCategoryViewClass) return false;
    *panel = new Panel(superview, record);
    return true;
  }
};

Panel* addPanel(CUI_SplitView& view, int16_t length) {
  // Square, so that the length holds whichever way the view divides its space. The caller still
  // has to rearrange the view.
  auto* panel = new Panel(&view, layout::kCategoryViewClass, {length, length});
  view.AddSubView(panel, false);
  return panel;
}

std::vector<int> heightsIn(const CUI_SplitView& view) {
  std::vector<int> heights;
  for (const CUI_BaseView* panel : view.GetListOfSubViews()) heights.push_back(panel->Height());
  return heights;
}

struct SplitView : GuiTest {
  CUI_SplitView* stack(std::initializer_list<int16_t> heights, int16_t height) {
    auto* view = new CUI_SplitView(window, {200, height}, true);
    for (const int16_t each : heights) addPanel(*view, each);
    view->RearrangeSubViews();
    settleEvents();
    return view;
  }

  ZT_Window* window = openWindow("Split", {400, 430});
};

TEST_F(SplitView, SharesItsSpace) {
  // 600 units meet wishes of 400, so each panel grows by half.
  EXPECT_THAT(heightsIn(*stack({100, 100, 200}, 614)), ElementsAre(150, 150, 300));
  // Of 250 units the first panel would get about 12 in proportion. It is held at 50, and the
  // others share the remaining 200.
  EXPECT_THAT(heightsIn(*stack({10, 100, 100}, 264)), ElementsAre(50, 100, 100));
  EXPECT_THAT(heightsIn(*stack({0, 0, 0}, 314)), ElementsAre(100, 100, 100));

  CUI_SplitView* arranged = stack({100, 100, 200}, 414);
  // Once arranged, a view that grows gives the whole 200 to its first panel.
  arranged->SetSize({200, 614});
  EXPECT_THAT(heightsIn(*arranged), ElementsAre(300, 100, 200));
}

TEST_F(SplitView, CollapsesAndExpands) {
  CUI_SplitView* view = stack({100, 100, 200}, 414);
  const auto& panels = view->GetListOfSubViews();
  view->collapseOrExpand(panels[2], 16, false);
  // The 184 units that the last panel gives up go to its neighbour.
  EXPECT_THAT(heightsIn(*view), ElementsAre(100, 284, 16));
  view->collapseOrExpand(panels[2], 16, false);
  view->collapseOrExpand(panels[0], 16, false);
  // Called for the first panel, it leaves the two others with 16 each, and 400 - 32 = 368 for the
  // first. The next call brings back the earlier heights.
  EXPECT_THAT(heightsIn(*view), ElementsAre(368, 16, 16));
  view->collapseOrExpand(panels[0], 16, false);
  EXPECT_THAT(heightsIn(*view), ElementsAre(100, 100, 200));
}

TEST_F(SplitView, TheLastCloseBoxRemovesANestedView) {
  CUI_SplitView* outer = stack({200}, 407);
  auto* inner = new CUI_SplitView(outer, {200, 200}, false);
  Panel* panel = addPanel(*inner, 200);
  panel->setTitle(u"Calendar");
  inner->RearrangeSubViews();
  outer->AddSubView(inner, true);
  // The search goes down into the nested view, but does not answer with that view itself.
  EXPECT_TRUE(outer->FindSubViewByID(panel->getID(), nullptr));
  EXPECT_FALSE(outer->FindSubViewByID(inner->getID(), nullptr));

  // Pressed and released at one point near the right edge of the panel, this is a click on its
  // close box.
  dragMouse(*panel->GetPlatformWindow(), {190, 8}, {190, 8});
  settleEvents();
  EXPECT_THAT(heightsIn(*outer), ElementsAre(407));
}

const ProcessStep kRebuild("rebuildSplitView", [](const StepArguments& arguments) {
  TestProgram program;
  // Factories are asked newest first, so this one answers for the panels' class before any that
  // registered earlier.
  const PanelFactory factory;
  const std::string saved = readTestFile(arguments[0]);
  const auto record = newPack(std::vector<uint8_t>(saved.begin(), saved.end()));
  CUI_BaseView* made = nullptr;
  ASSERT_TRUE(CUI_ViewFactory::createInstanceFromLayout(program.openWindow("Again"), record, &made));
  auto& view = dynamic_cast<CUI_SplitView&>(*made);
  view.RearrangeSubViews();
  EXPECT_THAT(heightsIn(view), ElementsAre(150, 234, 16));

  CInterfacePtr<IPack> again;
  ASSERT_TRUE(view.GetLayout(again.out()));
  // Saving what was rebuilt must give the same bytes, so nothing is lost or added on the way.
  EXPECT_EQ(packs::bytes(again), packs::bytes(record));
});

TEST_F(SplitView, ADraggedLayoutComesBackInAnotherProcess) {
  CUI_SplitView* view = stack({100, 100, 200}, 414);
  // The bar below the first panel is pulled far down. The panel stops at 150, as the second keeps
  // 50 of their common 200.
  dragMouse(*view->GetPlatformWindow(), {50, 103}, {50, 390});
  settleEvents();
  ASSERT_THAT(heightsIn(*view), ElementsAre(150, 50, 200));
  view->GetListOfSubViews()[2]->setTitle(u"Calendar");
  view->collapseOrExpand(view->GetListOfSubViews()[2], 16, false);

  CInterfacePtr<IPack> record;
  ASSERT_TRUE(view->GetLayout(record.out()));
  const std::vector<uint8_t> bytes = packs::bytes(record);
  const TempFolder folder;
  EXPECT_TRUE(kRebuild.run({folder.write("layout", std::string(bytes.begin(), bytes.end()))}));

  // Three records meet two panels, and the third is ignored: 391 - 7 = 384 = 150 + 234.
  CUI_SplitView* fewer = stack({100, 100}, 391);
  EXPECT_TRUE(fewer->applySizesFromLayout(record));
  EXPECT_THAT(heightsIn(*fewer), ElementsAre(150, 234));

  using namespace layout;
  CLayoutInfo info(true);
  EXPECT_TRUE(
      info.fillFromLayout(packs::record(kLeft, 1, kTop, 2, kWidth, 3, kHeight, 4, kState, 0, kContent, record.get())));
  EXPECT_TRUE(info.hasCategoryView && !info.hasRecordView);
  EXPECT_EQ(info.categoryViewWidth, 200);
}

TEST_F(SplitView, AFreeSplitterReportsInItsSuperviewsCoordinates) {
  ZT_Point last;
  const auto note = [&last](ZT_Pane*, ZT_Point& where, void*) { last = where; };
  auto* splitter = new CUI_Splitter(window, {100, 0, 105, 200}, note, nullptr, nullptr);
  dragMouse(*splitter->GetPlatformWindow(), {2, 50}, {42, 50});
  settleEvents();
  // The drag ends at 42 within a bar that begins at 100, hence 142.
  EXPECT_EQ(last, ZT_Point(142, 50));
  EXPECT_FALSE(splitter->IsTracking());
}

}  // namespace
