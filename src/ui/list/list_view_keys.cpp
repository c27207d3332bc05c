// How a list view answers the keyboard.
#include "base/time/time_value.h"
#include "base/util/scope_guard.h"
#include "framework/events/event.h"
#include "ui/list/list_view.h"

namespace {

constexpr uint16_t kDeleteCharacter = 127;
constexpr double kTypeAheadPauseSeconds = 0.5;

// A character event with the number of the Delete key is typed text and does not delete.
bool deletes(uint16_t key, const ZT_Event& event) {
  return key == gui::kKeyBackspace || key == kDeleteCharacter || (key == gui::kKeyDelete && !event.IsCharacter());
}

bool belongsToWindow(uint16_t key) { return key == gui::kKeyTab || key == gui::kKeyReturn || key == gui::kKeyEscape; }

}  // namespace

bool CUI_Listview::MovesFocus(uint16_t key, const ZT_Event& event) {
  // Takes the key codes from Left to Page Down as one range. FocusAfter handles whatever it does
  // not name there as Page Down.
  return !event.IsCharacter() && key >= gui::kKeyLeft && key <= gui::kKeyPageDown;
}

bool CUI_Listview::OnKeyDown(uint16_t key, const ZT_Event& event) {
  // A key that arrives while another is being handled is swallowed. An empty list takes no keys
  // either, but leaves Tab, Return and Escape to the commanders above.
  if (handlingKey_ || (count_ == 0 && !belongsToWindow(key))) return true;
  const bool extend = multipleSelection_ && event.IsShiftKeyDown() && anchor_ != kNoItem;
  // Shift wins over Ctrl when both are down and a range can be extended.
  const bool control = !extend && event.IsCtrlKeyDown();
  const auto summary = [this] {
    const int32_t count = CountSelected();
    int32_t only = kNoItem;
    if (count == 1) GetNextSelect(only);
    return std::pair(count, only);
  };
  const auto before = summary();
  const auto alive = Alive();

  handlingKey_ = true;
  const ScopeGuard done([&] {
    // Also runs on the early returns, when the list may be gone and its flag must not be written.
    if (!alive.expired()) handlingKey_ = false;
  });
  const bool handled = HandleKey(key, event, extend, control);
  if (alive.expired()) return true;
  // Menus are updated when the number of selected items changes, or when a single selected item
  // gives way to another.
  if (summary() != before) UpdateMenus();
  if (handled || (deletes(key, event) && HandleDeleteKey(control)) || alive.expired()) return true;
  // The commanders above may run a dialog, in which this list takes keys again.
  handlingKey_ = false;
  return ZT_M_Commander::OnKeyDown(key, event);
}

bool CUI_Listview::HandleKey(uint16_t key, const ZT_Event& event, bool extend, bool control) {
  if (key == gui::kKeySpace) return HandleSpaceKey(control);
  if (!MovesFocus(key, event)) return TypeAhead(key);
  // A range goes to the item itself.
  if (extend) leftPlace_.reset();
  const bool turnsPage = key == gui::kKeyPageUp || key == gui::kKeyPageDown;
  // Paging starts from the place that the focus left, cut to the last item in case the list has
  // become shorter.
  if (turnsPage && leftPlace_) SetFocusedItem(std::min(*leftPlace_, count_ - 1));
  int32_t next = FocusAfter(key);
  // Who goes on after "Select All" means one item, also at the edge of the list.
  const bool leavesOthers = !extend && !control && CountSelected() > 1;
  if (leavesOthers && !HasItem(next)) next = focused_;
  // The focus may lie on an item that is not selected, such as the first one of a new list.
  if (HasItem(next) && (next != focused_ || !IsSelected(next) || leavesOthers)) MoveFocusByKey(next, extend, control);
  return true;
}

int32_t CUI_Listview::FocusAfterStep(int32_t distance) const {
  if (!leftPlace_) return focused_ + distance;
  // Among the others.
  const int32_t next = *leftPlace_ - (focused_ < *leftPlace_ ? 1 : 0) + distance - (distance > 0 ? 1 : 0);
  return next < focused_ ? next : next + 1;
}

/// A place without an item leaves the focus where it is.
int32_t CUI_Listview::FocusAfter(uint16_t key) const {
  switch (key) {
    case gui::kKeyLeft:
      return FocusAfterStep(-1);
    case gui::kKeyRight:
      return FocusAfterStep(1);
    case gui::kKeyUp:
      return FocusAfterStep(-perLine_);
    case gui::kKeyDown:
      return focused_ == kNoItem ? 0 : FocusAfterStep(perLine_);
    case gui::kKeyHome:
      return 0;
    case gui::kKeyEnd:
      return count_ - 1;
    case gui::kKeyPageUp:
      return FocusAfterPageUp();
    default:
      return FocusAfterPageDown();
  }
}

int32_t CUI_Listview::FocusAfterPageUp() const {
  if (FocusedItemIsInFirstRow()) return focused_;
  const int32_t column = focused_ % perLine_;
  // The first press goes to the top line of the pane, the next one a page further. With 10 rows
  // from 20 and the focus at 25, that is 20 and then 10.
  if (!FocusedItemIsAboveVisibleArea() && !FocusedItemIsTopOfScreen()) return first_ + column;
  return std::max(focused_ - visibleItems_, column);
}

int32_t CUI_Listview::FocusAfterPageDown() const {
  if (FocusedItemIsInLastRow()) return focused_;
  const int32_t column = std::max(focused_, 0) % perLine_;
  const bool turnsPage = FocusedItemIsBelowVisibleArea() || FocusedItemIsBottomOfScreen();
  const int32_t wanted = turnsPage ? focused_ + visibleItems_ : first_ + visibleItems_ - perLine_ + column;
  // The last item in the same column, which may lie a line above the end: 11 items at 3 to a line
  // give 8 for column 2.
  const int32_t lastInColumn = (count_ - 1 - column) / perLine_ * perLine_ + column;
  return std::min(wanted, lastInColumn);
}

void CUI_Listview::MoveFocusByKey(int32_t index, bool extend, bool control) {
  const auto alive = Alive();
  SetFocusedItem(index);
  // Before anything is drawn, which may take so long that others move the items.
  if (!extend && !control) anchor_ = index;
  // Without Shift the anchor has just become `index`, so the range is one item. With Shift it runs
  // from the old anchor. With Ctrl the focus moves alone.
  if (!control) SelectRange(anchor_, index);
  if (!alive.expired()) AssureFocusedItemIsVisible();
}

bool CUI_Listview::HandleSpaceKey(bool control) {
  if (!control && !spaceSelects_) return false;
  bool select = true;
  if (control) {
    // Ctrl toggles the item in a list with multiple selection. In a single one it selects if
    // nothing is selected, and deselects otherwise.
    select = multipleSelection_ ? !IsSelected(focused_) : CountSelected() == 0;
  } else if (!multipleSelection_) {
    ClearSelection(kNoItem, kNoItem);
  }
  SetSelected(focused_, select);
  anchor_ = focused_;
  gui::announceFocusedRow(*GetPlatformWindow());
  BroadcastSelectionChanged();
  return true;
}

bool CUI_Listview::TypeAhead(uint16_t key) {
  if (!sorted_ || isVirtual_) return false;
  if (!(key >= u'a' && key <= u'z') && !(key >= u'0' && key <= u'9')) {
    // Any other key ends the typed word, so the next letter starts a new one.
    typedText_.clear();
    return false;
  }
  const double now = oiuCurrentPreciseTime();
  // The time is stored with each accepted key, so the pause is measured from the last key and not
  // from the start of the word.
  if (now - std::exchange(lastTypedAt_, now) > kTypeAheadPauseSeconds) typedText_.clear();
  typedText_ += static_cast<char16_t>(key);

  for (int32_t index = 0; index < count_; ++index) {
    CXString text;
    // Stops at the first item that does not sort before the typed text: among Apple, Beta and
    // Cedar, "be" finds Beta and "bx" finds Cedar. If there is none, focus and selection stay, and
    // the key still counts as handled.
    if (!GetItemText(index, text) || text.compareTo(typedText_, kCompareIgnoreCase) < 0) continue;
    SetFocusedItem(index);
    AssureFocusedItemIsVisible();
    SelectOne(index);
    break;
  }
  return true;
}
