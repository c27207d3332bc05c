/*
 * Moves the keyboard through a window in two ways: Tab goes from panel to panel, and
 * switchToNextControl goes through the controls around their contents. For a collection window
 * both collect the panels afresh at each key, look for the one that holds the current target and
 * rotate the list to start from it. No position is stored, so panels may come and go between two
 * keys.
 */
#include "apps/folionix/shell/panel_tab_group.h"

#include <algorithm>

#include "apps/folionix/categories/calendar_view.h"
#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/info/info_sub_view.h"
#include "apps/folionix/info/info_view.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "framework/controls/tabbed_view.h"
#include "framework/events/event.h"
#include "framework/scrolling/scroll_bar.h"
#include "framework/text/text_field.h"
#include "ui/buttons/image_button.h"
#include "ui/views/split_view.h"

namespace {

using Panels = std::vector<CUI_BaseView*>;
using Controls = std::vector<ZT_M_Commander*>;

// A nested split view is replaced by its own panels, so those of the column take the column's
// place in the order.
void collectPanels(const CUI_SplitView& row, Panels& panels) {
  for (CUI_BaseView* panel : row.GetListOfSubViews()) {
    if (const auto* column = dynamic_cast<const CUI_SplitView*>(panel)) {
      collectPanels(*column, panels);
    } else {
      panels.push_back(panel);
    }
  }
}

bool hasKeyboard(const CUI_BaseView* panel) {
  // Climbs from the target through its superviews, so a target at any depth inside the panel
  // counts. The pane ends as null when the panel isn't among them.
  const auto* pane = dynamic_cast<ZT_Pane*>(ZT_M_Commander::GetSafeCurrentTarget());
  while (pane && pane != panel) pane = pane->GetSuperview();
  return pane != nullptr;
}

template <class... Kinds>
bool isAnyOf(ZT_Pane* pane) {
  return (dynamic_cast<Kinds*>(pane) || ...);
}

/// What lies around the contents of a panel.
void collectControls(const ZT_View& view, Controls& controls) {
  for (ZT_Pane* pane : view.GetSubPaneList()) {
    // Skipping a pane here also skips all that lies inside it.
    if (!pane->IsVisible() || isAnyOf<CInfoContents, ZT_ScrollBar>(pane)) continue;
    auto* commander = dynamic_cast<ZT_M_Commander*>(pane);
    if (commander && isAnyOf<ZT_Control, ZT_TabbedView, ZT_TextField_SingleLine, CUI_ImageButton>(pane)) {
      // A control that can't become the target is left out, and its inside isn't searched either.
      if (commander->CanBecomeTarget()) controls.push_back(commander);
    } else if (const auto* inner = dynamic_cast<ZT_View*>(pane)) {
      collectControls(*inner, controls);
    }
  }
}

bool isOnControl(const CUI_BaseView& panel) {
  Controls controls;
  collectControls(panel, controls);
  return std::ranges::count(controls, ZT_M_Commander::GetSafeCurrentTarget()) > 0;
}

/// False for a panel that has no use for keys.
bool giveKeyboard(CUI_BaseView& panel) {
  const ZT_M_Commander* const before = ZT_M_Commander::GetCurrentTarget();
  if (auto* categories = dynamic_cast<CCategoryView*>(&panel)) {
    categories->GetCurrentTree()->TakeKeyboard();
  } else if (auto* records = dynamic_cast<CRecordView*>(&panel)) {
    records->FocusRecords();
  } else if (auto* information = dynamic_cast<CInfoSubView*>(&panel)) {
    // It follows the selection at leisure, and the keys don't wait.
    information->FollowSelection();
    CInfoView* view = information->GetInfoView();
    // Without shown items the target stays where it was, and the panel is passed over.
    if (view && view->GetShownItems().size() > 0) ZT_M_Commander::SwitchTarget(&view->GetContents());
  } else if (auto* calendar = dynamic_cast<CCalenderSubView*>(&panel)) {
    ZT_M_Commander::SwitchTarget(calendar);
  }
  // The target must also have changed. A panel that had the keyboard and merely keeps it gives
  // false, so that Tab goes on to the next one.
  return hasKeyboard(&panel) && ZT_M_Commander::GetCurrentTarget() != before;
}

Panels panelsOf(const CCollectionWindow& window) {
  Panels panels;
  if (const CUI_SplitView* row = window.GetSplitView()) collectPanels(*row, panels);
  return panels;
}

}  // namespace

PanelTabGroup::PanelTabGroup(CCollectionWindow& window) : ZT_TabGroup(&window), window_(window) {}

bool PanelTabGroup::OnTabKey(uint16_t, const ZT_Event& event) {
  Panels panels = panelsOf(window_);
  const bool backwards = event.IsShiftKeyDown();
  if (backwards) std::ranges::reverse(panels);
  if (const auto current = std::ranges::find_if(panels, hasKeyboard); current != panels.end()) {
    // From a control, the contents come next.
    const bool stays = !backwards && isOnControl(**current);
    // With panels A, B, C and the keyboard in B, forward tries C, A, B, and backwards, on the
    // reversed list, A, C, B. Forward from a control in B tries B, C, A.
    std::ranges::rotate(panels, stays ? current : current + 1);
  }
  // Stops at the first panel that takes the keyboard, so later ones are not touched.
  return std::ranges::any_of(panels, [](CUI_BaseView* panel) { return giveKeyboard(*panel); });
}

void shell::switchToNextControl() {
  auto* const pane = dynamic_cast<ZT_Pane*>(ZT_M_Commander::GetSafeCurrentTarget());
  ZT_Window* const window = pane ? pane->GetContainingWindow() : nullptr;
  if (!window) return;
  Controls controls;
  if (const auto* collection = dynamic_cast<CCollectionWindow*>(window)) {
    Panels panels = panelsOf(*collection);
    const auto current = std::ranges::find_if(panels, hasKeyboard);
    // When the target lies in the contents of a panel and is no control itself, the first control
    // of that panel is then the next.
    if (current != panels.end()) std::ranges::rotate(panels, current);
    for (const CUI_BaseView* panel : panels) collectControls(*panel, controls);
  } else {
    collectControls(*window, controls);
  }
  const auto last = std::ranges::find(controls, ZT_M_Commander::GetSafeCurrentTarget());
  // After the last control the rotation changes nothing, and the front is the first one again.
  if (last != controls.end()) std::ranges::rotate(controls, last + 1);
  if (!controls.empty()) ZT_M_Commander::SwitchTarget(controls.front());
}
