/*
 * Sets up two titled columns and keeps the second as wide as the space beside the first, both at
 * the start and whenever the header is resized. The label width is limited on the way in and on
 * the way out.
 */
#include "apps/folionix/info/info_header.h"

#include <algorithm>

#include "apps/folionix/info/texts.h"
#include "base/resources/module_resources.h"

namespace {

// Columns are counted from 1, in the order in which they are added.
constexpr int16_t kLabelColumn = 1;
constexpr int16_t kValueColumn = 2;
constexpr int32_t kNarrowestLabel = 30;
constexpr int32_t kWidestLabel = 1000;

}  // namespace

CInfoHeader::CInfoHeader(ZT_View* superview, const ZT_S_PaneInfo& info, int32_t labelWidth)
    : CUI_WindowListHeader(superview, info, ZT_E_HEADER_STYLE::kPlain) {
  const auto width = static_cast<int16_t>(std::clamp(labelWidth, kNarrowestLabel, kWidestLabel));
  AddItem({.title = moduleString(info::Text::kFieldColumn), .width = width});
  AddItem({.title = moduleString(info::Text::kValueColumn)});
  SetSortingHeaderMode(false);
  FitValueColumn();
}

// A column dragged to 12 still counts as 30.
int32_t CInfoHeader::GetLabelWidth() const { return std::max(GetColumnWidth(kLabelColumn), kNarrowestLabel); }

void CInfoHeader::FitValueColumn() {
  ZT_S_WindoListItemInfo column = GetItem(kValueColumn);
  // A header of 400 with labels of 150 leaves 249, and a narrow one leaves at least 1.
  column.width = static_cast<int16_t>(std::max(Width() - GetColumnWidth(kLabelColumn) - 1, 1));
  SetItem(column, kValueColumn);
}

void CInfoHeader::OnSetSize(const ZT_Size& size) {
  CUI_WindowListHeader::OnSetSize(size);
  FitValueColumn();
}
