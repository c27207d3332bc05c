#include "apps/folionix/shell/panel_row.h"

#include <algorithm>

#include "ui/views/layout_keys.h"

namespace {

constexpr int32_t kColumnWidth = 400;

bool isRecordView(const CUI_BaseView* panel) { return panel->getClass() == layout::kRecordViewClass; }

}  // namespace

CPanelRow::CPanelRow(ZT_View* superview, const ZT_Size& size) : CUI_SplitView(superview, size, false) {
  SetBindings(kZT_BindAllEdges);
}

CUI_SplitView* CPanelRow::FindColumn() const {
  for (CUI_BaseView* panel : GetListOfSubViews()) {
    if (auto* column = dynamic_cast<CUI_SplitView*>(panel)) return column;
  }
  return nullptr;
}

CUI_SplitView& CPanelRow::AssureColumn() {
  if (CUI_SplitView* column = FindColumn()) return *column;
  auto* column = new CUI_SplitView(this, {std::min(kColumnWidth, Width() / 3), Height()}, true);
  AddSubView(column, false);
  return *column;
}

void CPanelRow::FitRecordView() {
  int32_t room = Width();
  for (const CUI_BaseView* panel : GetListOfSubViews()) {
    if (!isRecordView(panel)) room -= panel->Width() + kBarThickness;
  }
  for (CUI_BaseView* panel : GetListOfSubViews()) {
    if (isRecordView(panel)) panel->SetSize({std::max<int32_t>(room, panel->GetMinSize().Width()), Height()});
  }
  RearrangeSubViews();
}

void CPanelRow::OnSetSize(const ZT_Size& size) {
  for (CUI_BaseView* panel : GetListOfSubViews()) {
    panel->SetBindings({.left = true, .top = true, .right = isRecordView(panel), .bottom = true});
  }
  CUI_SplitView::OnSetSize(size);
}
