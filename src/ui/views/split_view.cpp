// A split view's list of panels, and how they share its space.
#include "ui/views/split_view.h"

#include <algorithm>

#include "framework/windows/window.h"

CUI_SplitView::CUI_SplitView(ZT_View* superview, const ZT_Size& size, bool vertical)
    : CUI_BaseView(superview, kClass, size), vertical_(vertical) {}

// ---- The panels

bool CUI_SplitView::AddSubView(CUI_BaseView* panel, bool rearrange) {
  return InsertSubView(panel, static_cast<int32_t>(panels_.size()), rearrange);
}

bool CUI_SplitView::InsertSubView(CUI_BaseView* panel, int32_t index, bool rearrange) {
  panel->SetSuperview(this);
  // Clamping makes odd indexes harmless: with three panels, -1 inserts at the front and 9 appends.
  panels_.insert(panels_.begin() + std::clamp<ptrdiff_t>(index, 0, std::ssize(panels_)), panel);
  // If the caller does not rearrange now, ShowSelf does it before the view appears.
  rearrangePending_ = true;
  if (rearrange) RearrangeSubViews();
  return true;
}

void CUI_SplitView::RemoveSubView(CUI_BaseView* panel, bool deleteIt) {
  // The panel leaves the list before it is finalized and deleted, so neither step finds it there.
  // A panel that is not in the list is not deleted.
  if (std::erase(panels_, panel) > 0 && deleteIt) {
    panel->finalize();
    delete panel;
  }
  if (!panels_.empty()) return RearrangeSubViews();
  // With deleteIt, the outer view deletes this object, so nothing may follow the call. An empty
  // view that is not nested in another stays.
  if (auto* outer = dynamic_cast<CUI_SplitView*>(GetSuperview())) outer->RemoveSubView(this, deleteIt);
}

void CUI_SplitView::OnSubPaneRemoved(ZT_Pane* pane) {
  CUI_BaseView::OnSubPaneRemoved(pane);
  // Covers panels that go without RemoveSubView; after RemoveSubView there is nothing left to
  // erase.
  std::erase(panels_, pane);
}

int32_t CUI_SplitView::getIndex(const CUI_BaseView* panel) const {
  const auto found = std::ranges::find(panels_, panel);
  return found == panels_.end() ? -1 : static_cast<int32_t>(found - panels_.begin());
}

bool CUI_SplitView::FindSubViewByID(const GUID& id, CUI_BaseView** found) const {
  return std::ranges::any_of(panels_, [&](CUI_BaseView* panel) {
    if (const auto* inner = dynamic_cast<CUI_SplitView*>(panel)) return inner->FindSubViewByID(id, found);
    if (panel->getID() != id) return false;
    if (found) *found = panel;
    return true;
  });
}

// Walks a copy, so a panel that changes the list while it initializes does not invalidate the
// iteration. The first failure stops it.
bool CUI_SplitView::initialize() { return std::ranges::all_of(std::vector(panels_), &CUI_BaseView::initialize); }

void CUI_SplitView::finalize() { std::ranges::for_each(std::vector(panels_), &CUI_BaseView::finalize); }

// ---- Sharing the space

ZT_Size CUI_SplitView::GetMinSize() {
  // Starts one bar below zero because the loop adds a bar for each panel, and n panels have n - 1
  // bars. Three panels of at least 50 need 3 * 57 - 7 = 164.
  int32_t length = panels_.empty() ? 0 : -kBarThickness;
  int16_t across = 0;
  for (CUI_BaseView* panel : panels_) {
    const ZT_Size least = panel->GetMinSize();
    length += along(least) + kBarThickness;
    across = std::max(across, vertical_ ? least.Width() : least.Height());
  }
  return vertical_ ? ZT_Size(across, length) : ZT_Size(length, across);
}

void CUI_SplitView::OnSetSize(const ZT_Size& size) {
  const ZT_Window* window = GetContainingWindow();
  if (size == GetSize() && !(window && window->IsResizeForced())) return;
  CUI_BaseView::OnSetSize(size);
  // While layout is suspended the new size is kept, but the panels stay as they are.
  if (!window || !window->IsLayoutSuspended()) RearrangeSubViews();
}

void CUI_SplitView::ShowSelf() {
  if (rearrangePending_) RearrangeSubViews();
  CUI_BaseView::ShowSelf();
}

/// The length that a panel insists on in place of its share.
std::optional<int32_t> CUI_SplitView::demandedLength(CUI_BaseView& panel, int32_t share) const {
  // A collapsed height counts only in a stack, and goes before a fixed size and the minimum.
  if (vertical_ && panel.isCollapsed()) {
    int16_t height = 0;
    panel.getCollapsedState(nullptr, &height, nullptr);
    return height;
  }
  // A lone panel's fixed size is ignored, since it has to fill the view.
  if (ZT_Size fixed; panels_.size() > 1 && panel.getFixSize(fixed)) return along(fixed);
  const int32_t least = along(panel.GetMinSize());
  return share < least ? std::optional(least) : std::nullopt;
}

/// In proportion to the present lengths, over again for the rest whenever a panel insists on a length.
std::vector<int32_t> CUI_SplitView::shareSpace() const {
  const auto count = static_cast<int32_t>(panels_.size());
  std::vector<int32_t> lengths(count);
  std::vector<bool> settled(count);
  int32_t available = along(GetSize()) - kBarThickness * (count - 1);
  int32_t open = count;
  int32_t total = 0;
  for (const CUI_BaseView* panel : panels_) total += along(panel->GetSize());

  // Passes repeat until one settles no further panel. Take 200 to share, present lengths of 100
  // and 300, and a minimum of 80 for the first: its share of 50 is too small, so it settles at 80.
  // That leaves 120 for the second, and the next pass confirms it.
  for (int32_t openBefore = 0; open != openBefore;) {
    openBefore = open;
    int32_t remaining = available;
    for (int32_t i = 0; i < count; ++i) {
      if (settled[i]) continue;
      const int32_t present = along(panels_[i]->GetSize());
      // The product is formed in 64 bits so that it cannot overflow. When the open panels have no
      // length yet, they share equally.
      const auto share = total > 0 ? static_cast<int32_t>(int64_t{present} * available / total) : available / open;
      // A last panel that is still open takes the remainder, so rounding loses nothing: 100 over
      // three equal panels gives 33, 33 and 34.
      lengths[i] = i == count - 1 ? remaining : share;
      if (const auto demanded = demandedLength(*panels_[i], lengths[i])) {
        lengths[i] = *demanded;
        settled[i] = true;
        available -= *demanded;
        total -= present;
        --open;
      }
      remaining -= lengths[i];
    }
  }
  return lengths;
}

void CUI_SplitView::RearrangeSubViews() {
  ClearLastPrepareDrawPane();
  rearrangePending_ = false;
  const std::vector<int32_t> lengths = shareSpace();
  int32_t position = 0;
  for (size_t i = 0; i < std::min(panels_.size(), lengths.size()); ++i) {
    CUI_BaseView& panel = *panels_[i];
    panel.OnSetSize(sizeAlong(lengths[i]));
    panel.SetLocation(pointAlong(position), true);
    panel.DoRefresh();
    position += lengths[i] + kBarThickness;

    const bool stretches = i == (vertical_ ? 0 : panels_.size() - 1);
    panel.SetBindings(stretches ? kZT_BindAllEdges : ZT_S_BoolRect{vertical_, !vertical_, vertical_, !vertical_});
  }
  DoRefresh();
  // The edges of the outer view's bars follow these panels.
  if (auto* outer = dynamic_cast<CUI_SplitView*>(GetSuperview())) outer->DoRefresh();
}

// ---- Collapsing

void CUI_SplitView::collapseOrExpand(CUI_BaseView* panel, int16_t collapsedHeight, bool keepOthers) {
  const int32_t index = getIndex(panel);
  if (index < 0) return;
  if (index > 0) return toggleCollapsed(index, collapsedHeight, keepOthers);

  // One open panel among the others is enough to make this a collapse. The loop then toggles just
  // those not yet in the wanted state.
  const bool expand = std::all_of(panels_.begin() + 1, panels_.end(), std::mem_fn(&CUI_BaseView::isCollapsed));
  for (size_t i = 1; i < panels_.size(); ++i) {
    if (panels_[i]->isCollapsed() == expand) toggleCollapsed(i, collapsedHeight, true);
  }
}

// The index must be at least 1, as the panel above is looked at.
void CUI_SplitView::toggleCollapsed(size_t index, int16_t collapsedHeight, bool keepOthers) {
  CUI_BaseView& panel = *panels_[index];
  int16_t height = collapsedHeight;
  if (panel.isCollapsed()) {
    // Read before setCollapsedState, which resets the stored heights.
    panel.getCollapsedState(nullptr, nullptr, &height);
    panel.setCollapsedState(false);
  } else {
    panel.setCollapsedState(true, collapsedHeight, panel.Height());
  }
  panel.OnSetSize({panel.Width(), height});

  const size_t yielding = keepOthers || panels_[index - 1]->isCollapsed() ? 0 : index - 1;
  // All but one panel are pinned at their present size, so shareSpace gives the whole difference
  // to that one. In a stack of 200, 100 and 100, collapsing the last to 16 without keepOthers
  // makes the middle one 184.
  for (size_t i = 0; i < panels_.size(); ++i) panels_[i]->setFixSize(i != yielding);
  RearrangeSubViews();
  // The pins serve this one arrangement; left in place, they would resist later resizing.
  for (CUI_BaseView* each : panels_) each->setFixSize(false);
}
