/*
 * Lays panels side by side and gives the record view the width that the other panels and the bars
 * leave. FitRecordView, RestoreSizes and OnSetSize all end in Fit, which sets the sizes and then
 * notes both the widths asked for and those the panels really got. From the two, WantedWidths
 * tells a squeezed panel from one that the user has resized.
 */
#include "apps/folionix/shell/panel_row.h"

#include <algorithm>

#include "base/values/pack_access.h"
#include "ui/views/layout_keys.h"

namespace {

constexpr int32_t kColumnWidth = 400;
constexpr int32_t kNarrowestColumn = 160;
constexpr int32_t kColumnPercent = 30;

bool isRecordView(const CUI_BaseView* panel) { return panel->getClass() == layout::kRecordViewClass; }

class Column final : public CUI_SplitView {
 public:
  Column(ZT_View* superview, const ZT_Size& size) : CUI_SplitView(superview, size, true) {}

  ZT_Size GetMinSize() override {
    const ZT_Size least = CUI_SplitView::GetMinSize();
    return {std::max<int32_t>(least.Width(), kNarrowestColumn), least.Height()};
  }
};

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
  // A row 1000 wide asks for a column of 300; from 1334 on it is 400.
  auto* column = new Column(this, {std::min(kColumnWidth, Width() * kColumnPercent / 100), Height()});
  AddSubView(column, false);
  return *column;
}

void CPanelRow::FitRecordView() { Fit(WantedWidths()); }

void CPanelRow::RestoreSizes(IPack* record) {
  applySizesFromLayout(record);
  Widths wanted = SideWidths();
  const auto saved =
      packs::listPacks(packs::findPack(record, layout::kSubViews)).value_or(std::vector<CInterfacePtr<IPack>>());
  // Saved entries belong to panels by position, so the shorter list sets the end. The record view
  // isn't in the map and is skipped.
  for (size_t index = 0; index < std::min(saved.size(), GetListOfSubViews().size()); ++index) {
    const auto side = wanted.find(GetListOfSubViews()[index]);
    if (side != wanted.end()) side->second = packs::find<int32_t>(saved[index], layout::kWidth).value_or(side->second);
  }
  Fit(std::move(wanted));
}

int32_t CPanelRow::SavedWidth(CUI_BaseView& panel) const {
  const Widths wanted = WantedWidths();
  const auto side = wanted.find(&panel);
  return side == wanted.end() ? panel.Width() : side->second;
}

void CPanelRow::OnSetSize(const ZT_Size& size) {
  // This must come before the base class resizes the panels, or their widths would no longer match
  // granted_ and squeezed ones would pass for wanted.
  Widths wanted = WantedWidths();
  for (CUI_BaseView* panel : GetListOfSubViews()) {
    panel->SetBindings({.left = true, .top = true, .right = isRecordView(panel), .bottom = true});
  }
  CUI_SplitView::OnSetSize(size);
  Fit(std::move(wanted));
}

auto CPanelRow::SideWidths() const -> Widths {
  Widths widths;
  for (CUI_BaseView* panel : GetListOfSubViews()) {
    if (!isRecordView(panel)) widths[panel] = panel->Width();
  }
  return widths;
}

auto CPanelRow::WantedWidths() const -> Widths {
  Widths widths = SideWidths();
  for (auto& [panel, width] : widths) {
    // A panel that wanted 300 and got 220 still counts as 300 while it is 220 wide. Dragged to
    // 250, it counts as 250.
    if (granted_.contains(panel) && granted_.at(panel) == width) width = wanted_.at(panel);
  }
  return widths;
}

void CPanelRow::Fit(Widths wanted) {
  int32_t room = Width();
  for (const auto& [panel, width] : wanted) {
    panel->SetSize({width, Height()});
    room -= width + kBarThickness;
  }
  for (CUI_BaseView* panel : GetListOfSubViews()) {
    if (isRecordView(panel)) panel->SetSize({std::max<int32_t>(room, panel->GetMinSize().Width()), Height()});
  }
  RearrangeSubViews();
  wanted_ = std::move(wanted);
  // Read after the rearranging, which may have changed the widths set above.
  granted_ = SideWidths();
}
