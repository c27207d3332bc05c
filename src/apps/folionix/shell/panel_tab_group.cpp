#include "apps/folionix/shell/panel_tab_group.h"

#include <algorithm>

#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/info/info_sub_view.h"
#include "apps/folionix/info/info_view.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "framework/events/event.h"
#include "ui/views/split_view.h"

namespace {

using Panels = std::vector<CUI_BaseView*>;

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
  const auto* pane = dynamic_cast<ZT_Pane*>(ZT_M_Commander::GetSafeCurrentTarget());
  while (pane && pane != panel) pane = pane->GetSuperview();
  return pane != nullptr;
}

/// False for a panel that has no use for keys.
bool giveKeyboard(CUI_BaseView& panel) {
  if (auto* categories = dynamic_cast<CCategoryView*>(&panel)) {
    categories->GetCurrentTree()->TakeKeyboard();
  } else if (auto* records = dynamic_cast<CRecordView*>(&panel)) {
    records->FocusRecords();
  } else if (auto* information = dynamic_cast<CInfoSubView*>(&panel)) {
    // It follows the selection at leisure, and the keys don't wait.
    information->Update();
    CInfoView* view = information->GetInfoView();
    if (view && view->GetShownItems().size() > 0) ZT_M_Commander::SwitchTarget(&view->GetContents());
  }
  return hasKeyboard(&panel);
}

}  // namespace

PanelTabGroup::PanelTabGroup(CCollectionWindow& window) : ZT_TabGroup(&window), window_(window) {}

bool PanelTabGroup::OnTabKey(uint16_t, const ZT_Event& event) {
  Panels panels;
  if (const CUI_SplitView* row = window_.GetSplitView()) collectPanels(*row, panels);
  if (event.IsShiftKeyDown()) std::ranges::reverse(panels);
  if (const auto current = std::ranges::find_if(panels, hasKeyboard); current != panels.end()) {
    std::ranges::rotate(panels, current + 1);
  }
  return std::ranges::any_of(panels, [](CUI_BaseView* panel) { return giveKeyboard(*panel); });
}
