// How a category tree answers the mouse and the keyboard, and renames in place.
#include "apps/folionix/categories/texts.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/shell/commands.h"
#include "base/error/error_state.h"
#include "framework/commander/commands.h"
#include "framework/events/event.h"
#include "framework/text/text_field.h"
#include "interfaces/users/permission_names.h"
#include "platform/gui/input.h"
#include "platform/gui/typing_guard.h"

using categories::CategoryError;
using namespace std::chrono_literals;

namespace {

/// Longer than a double click takes.
constexpr auto kRenameDelay = 500ms;
// How long after the last key an edit may outlive its row, as used by EndEditOfGoneRow.
constexpr auto kTypingPause = 2000ms;
constexpr auto kAutoScrollPeriod = 60ms;
constexpr uint32_t kHoverMilliseconds = 1000;
constexpr uint32_t kTypeAheadMilliseconds = 500;
constexpr uint16_t kKeyF2 = gui::kKeyF1 + 1;
// The Delete key may also arrive as this character, so OnKeyDown accepts it without asking whether
// it is a key code.
constexpr uint16_t kDeleteCharacter = 127;
constexpr int32_t kEditFieldOverhang = 2;

}  // namespace

// ---- Selecting

void CTreeView::DeselectAll() {
  // Leaves focused_ and anchor_ alone, so a later Shift click still extends from the old anchor.
  outline_.selection().clear();
  OnSelectionChanged();
}

// With Shift, selects from the anchor to the row and keeps the anchor, so that the next Shift
// click starts from the same place. Without it, or when the anchor's row has gone, the row becomes
// the new anchor.
void CTreeView::SelectRow(const CategoryRow& row, uint16_t keyState) {
  CategorySelection& selection = outline_.selection();
  focused_ = row.key;
  if (const int32_t anchor = RowOf(anchor_); (keyState & gui::kShift) && anchor != kNoRow) {
    outline_.SelectRange(anchor, row.row);
  } else {
    anchor_ = row.key;
    // Clearing first makes the toggle below select the row. With Ctrl nothing is cleared, so the
    // toggle can also take the row out.
    if (!(keyState & gui::kControl)) selection.clear();
    // An inaccessible row gets the focus and the anchor but is not selected, so a plain click on
    // it leaves the selection empty.
    if (!row.isInaccessible()) selection.toggle(row.key);
  }
  OnSelectionChanged();
}

void CTreeView::Toggle(const CategoryRow& row, ExpansionDepth depth) {
  if (row.isExpanded()) {
    outline_.CollapseRow(row.key, depth);
  } else {
    outline_.ExpandRow(row.key, depth);
  }
  OnExpansionChanged();
}

// ---- Mouse

void CTreeView::HandleClickSelf(ZT_Event& event, ZT_Point& point, int16_t keyState) {
  // OnDoubleClick sets this flag. Reading it also clears it, so one click is swallowed and the
  // next counts again.
  if (std::exchange(ignoreNextClick_, false)) return;
  // What the user points at is settled first: a committed name moves the rows.
  const auto row = ClickedAt(point);
  clicked_ = row ? std::optional(row->key) : std::nullopt;
  // Everything left of the text counts as the arrow. On a row that cannot expand, such a click is
  // handled as one on the row.
  const bool onArrow = row && point.h() < GetTextRect(*row).left();
  // The press itself may have brought it back, or the window's activation just before.
  const bool hadKeyboard = IsCurrentTarget() && gui::messageTime() - targetSince_ > kRenameDelay.count();
  EndInPlaceEdit();
  TakeKeyboard();
  if (onArrow && row->isExpandable()) {
    Toggle(*row, keyState & gui::kAlt ? ExpansionDepth::kWholeSubtree : ExpansionDepth::kOneLevel);
  } else if (row) {
    ClickRow(*row, event, hadKeyboard);
  } else if (!event.IsShiftKeyDown()) {
    // Reached for a press beside the rows. With Shift held the selection stays as it is.
    TrackRubberBand(point);
  }
}

// Works in two stages: the press selects at once if it must, and what a plain press on a selected
// row means is settled only after a drag has been ruled out.
void CTreeView::ClickRow(const CategoryRow& row, const ZT_Event& event, bool hadKeyboard) {
  // A reference, so the checks after SelectRow see the new selection, while wasSelected and
  // mayRename keep the state before the press.
  const CategorySelection& selection = outline_.selection();
  const bool modified = event.IsCtrlKeyDown() || event.IsShiftKeyDown();
  const bool wasSelected = selection.contains(row.key);
  // A click that brings the keyboard back is followed by keys that look for a category.
  const bool mayRename = hadKeyboard && !modified && selection.isOnly(row.key);
  // The others stay selected for now, since the user may be about to drag them all.
  if (modified || !wasSelected) SelectRow(row, event.GetPlatformMessage().keyState);
  // A Ctrl press is finished once the row is toggled. A row that is still not selected, such as an
  // inaccessible one, has nothing to drag.
  if (event.IsCtrlKeyDown() || !selection.contains(row.key)) return;

  const auto alive = Alive();
  // Roots are not dragged. The view may be gone when the drag returns, so alive is asked before
  // any member is used again.
  if ((std::ranges::none_of(selection.keys(), &CategoryKey::isRoot) && DragSelection(event)) || alive.expired()) return;
  // No drag came of it, so the press now means this row alone: with A, B and C selected, a press
  // on B leaves only B.
  if (!modified && wasSelected) SelectRow(row, 0);
  if (mayRename) renameTimer_.startOnce(kRenameDelay);
}

// Stops the rename that the first click may have scheduled, then opens the selection. A double
// click on the arrow or on an inaccessible row opens nothing.
void CTreeView::OnDoubleClick(ZT_Event&, ZT_Point& point, int16_t keyState) {
  renameTimer_.stop();
  ignoreNextClick_ = true;
  const auto row = ClickedAt(point);
  if (!row || point.h() < GetTextRect(*row).left() || row->isInaccessible()) return;
  if (!outline_.selection().contains(row->key)) SelectRow(*row, keyState);
  OpenSelection();
}

// Selects the rows between the press and the pointer until the button is released. The anchor is
// local, so anchor_ keeps its value for later Shift clicks.
void CTreeView::TrackRubberBand(const ZT_Point& start) {
  focused_.reset();
  DeselectAll();
  const auto alive = Alive();
  const int32_t anchor = RowAtHeight(start.v());
  int32_t current = anchor;
  ZT_Point where = start;
  gui::trackInput(*GetPlatformWindow(), {.tick = kAutoScrollPeriod}, [&](const gui::Message& message) {
    if (message.code == gui::MessageCode::kLeftButtonUp) return false;
    if (message.code == gui::MessageCode::kMouseMove) where = ZT_Point(message.position);
    // While the pointer is where it was pressed nothing is selected or scrolled, so a plain click
    // beside the rows only deselects.
    if (where == start) return true;
    // Ticks come here too, with the last known position, so scrolling goes on while the mouse is
    // held still near an edge.
    AutoScrollAndHover(where);
    const int32_t row = RowAtHeight(std::min<int32_t>(where.v(), GetContentBounds().bottom()));
    // The range is rebuilt only when the pointer reaches another row.
    if (std::exchange(current, row) == row) return true;
    outline_.SelectRange(anchor, row);
    if (const auto info = outline_.GetRowInfo(row)) focused_ = info->key;
    Invalidate();
    return true;
  });
  // Listeners hear of the new selection once, at the end. DeselectAll has already told them of an
  // empty one.
  if (!alive.expired() && !outline_.selection().empty()) OnSelectionChanged();
}

// Scrolls by one row per call while the point is within half a row of the top or bottom edge, or
// beyond it, and opens a closed row that the pointer rests on.
void CTreeView::AutoScrollAndHover(const ZT_Point& point) {
  if (point.v() < rowHeight_ / 2) ScrollTo(topRow_ - 1, hScroll_);
  if (point.v() > GetContentBounds().bottom() - rowHeight_ / 2) ScrollTo(topRow_ + 1, hScroll_);

  const auto row = RowAt(point);
  const auto key = KeyAt(point);
  // Moving to another row restarts the waiting time.
  if (std::exchange(hovered_, key) != key) hoveredSince_ = gui::messageTime();
  if (row && row->isExpandable() && !row->isExpanded() && gui::messageTime() - hoveredSince_ > kHoverMilliseconds) {
    Toggle(*row, ExpansionDepth::kOneLevel);
  }
}

// ---- Keyboard

bool CTreeView::OnKeyDown(uint16_t key, const ZT_Event& event) {
  // Tab commits the name before the commander gets the key.
  if (key == gui::kKeyTab) {
    EndInPlaceEdit();
    return ZT_M_Commander::OnKeyDown(key, event);
  }
  // The edit field passes on the keys that it has no use for, and those that have ended the edit.
  if (IsEditing() || event.Window() == editField_->GetPlatformWindow()) return true;

  const uint16_t keyState = event.GetPlatformMessage().keyState;
  const bool isCode = !event.IsCharacter();
  // The Delete key counts only as a key code, so a typed character with the same number still
  // reaches TypeAhead. The same holds for F2 below.
  if (key == gui::kKeyBackspace || key == kDeleteCharacter || (isCode && key == gui::kKeyDelete)) {
    return HandleCommand(kCmd_Clear);
  }
  if (key == gui::kKeyReturn) return OpenSelection();
  if (key == gui::kKeySpace) {
    const auto row = outline_.GetRowInfo(RowOf(focused_));
    // Ctrl+Space toggles the focused row, while Space alone can only add it. Either way Space is
    // used up here and does not reach TypeAhead.
    if (row && (event.IsCtrlKeyDown() || !outline_.selection().contains(row->key))) SelectRow(*row, gui::kControl);
    return true;
  }
  if (isCode && key == kKeyF2) {
    StartInPlaceEdit();
    NoteUnlessEditing();
    return true;
  }
  const bool used = isCode ? Navigate(key, keyState) : !event.IsCtrlKeyDown() && TypeAhead(key, event.When());
  return used || ZT_M_Commander::OnKeyDown(key, event);
}

// Answers whether the key is one for moving about, even if there was nowhere to go. Targets may
// lie outside the tree, since MoveFocusTo limits them.
bool CTreeView::Navigate(uint16_t key, uint16_t keyState) {
  const int32_t focus = RowOf(focused_);
  const auto row = outline_.GetRowInfo(focus);
  switch (key) {
    case gui::kKeyLeft:
      if (row && row->isExpanded()) {
        Toggle(*row, ExpansionDepth::kOneLevel);
      } else if (row) {
        MoveFocusTo(outline_.GetRowOfCategory({row->parentID, row->key.catalogID}), keyState);
      }
      return true;
    case gui::kKeyRight:
      if (row && row->isExpanded()) {
        // The first child of an expanded row is the row right below it.
        MoveFocusTo(focus + 1, keyState);
      } else if (row && row->isExpandable()) {
        Toggle(*row, ExpansionDepth::kOneLevel);
      }
      return true;
    case gui::kKeyUp:
    case gui::kKeyDown:
      MoveFocusTo(key == gui::kKeyUp ? focus - 1 : focus + 1, keyState);
      return true;
    case gui::kKeyHome:
    case gui::kKeyEnd:
      // End asks for one row too many: with 10 rows, 10 is limited to 9.
      MoveFocusTo(key == gui::kKeyHome ? 0 : outline_.CountRows(), keyState);
      return true;
    case gui::kKeyPageUp:
    case gui::kKeyPageDown: {
      const int32_t distance = key == gui::kKeyPageUp ? -pageRows_ : pageRows_;
      // View and focus move by the same distance, so the focus keeps its place on the screen away
      // from the ends.
      ScrollTo(topRow_ + distance, hScroll_);
      MoveFocusTo(focus + distance, keyState);
      return true;
    }
    default:
      return false;
  }
}

void CTreeView::MoveFocusTo(int32_t row, uint16_t keyState) {
  // The lower limit is applied last, so an empty tree asks for row 0 rather than row -1.
  const auto info = outline_.GetRowInfo(std::max(std::min(row, outline_.CountRows() - 1), 0));
  if (!info) return;
  ShowRow(info->row);
  // With Ctrl only the focus moves and the selection stays, ready for Ctrl+Space.
  if (!(keyState & gui::kControl)) return SelectRow(*info, keyState);
  focused_ = info->key;
  Invalidate();
}

// Collects characters typed in quick succession and goes to the first match. "n" at 1000 and "o"
// at 1400 look for "no", but a "w" at 2000 comes 600 ms later and starts afresh. A key without a
// match is used up as well.
bool CTreeView::TypeAhead(char16_t character, uint32_t time) {
  const bool searchable = character >= u' ' && !CXString(u"[\\]").contains(CXString(character));
  if (!searchable || time - std::exchange(lastTypedAt_, time) > kTypeAheadMilliseconds) typedText_.clear();
  if (!searchable) return false;
  typedText_ += character;
  if (const int32_t row = outline_.FindRowByPrefix(typedText_); row != kNoRow) MoveFocusTo(row, 0);
  return true;
}

// ---- Renaming in place

bool CTreeView::CanModifyRow(const CategoryRow& row) const {
  return !row.isRoot() && !row.isInaccessible() &&
         EditorOf(row).Allows(permission::kModifyCategories, row.key.categoryID);
}

// Needs exactly one selected category, which must have a row and be modifiable; otherwise it does
// nothing, and NoteUnlessEditing can tell the host.
void CTreeView::StartInPlaceEdit() {
  const auto row = outline_.GetOnlySelected();
  if (IsEditing() || !row || !CanModifyRow(*row) || RowOf(row->key) == kNoRow) return;
  ShowRow(RowOf(row->key));
  // Must be set before PlaceEditField, which finds the row through it.
  edited_ = row->key;
  // EndInPlaceEdit compares with this to notice that somebody else has renamed the category
  // meanwhile.
  nameBeforeEdit_ = row->name;
  PlaceEditField();
  editField_->SetText_Unicode(row->name);
  editField_->Show();
  SwitchTarget(editField_);
  editField_->SelectAll();
  Invalidate();
}

void CTreeView::NoteUnlessEditing() {
  if (!IsEditing() && host_.editDidNotStart) host_.editDidNotStart();
}

/// The field follows its row while other people's changes move it.
void CTreeView::PlaceEditField() {
  if (!IsEditing()) return;
  const auto row = outline_.GetRowInfo(RowOf(edited_));
  if (!row) {
    // Later, since this may be in the middle of a change.
    postToMainThread([this, alive = Alive(), key = edited_] {
      // By then another edit may have begun, which must not be ended in place of this one.
      if (!alive.expired() && edited_ == key) EndEditOfGoneRow();
    });
    return;
  }
  if (row->row < topRow_ || row->row >= topRow_ + pageRows_) {
    // Brings the row to the middle: row 40 with 20 rows to a page puts row 30 at the top.
    topRow_ = row->row - pageRows_ / 2;
    UpdateScrollBars();
  }
  ZT_Rect frame = GetTextRect(*row);
  frame.Expand(0, kEditFieldOverhang);
  frame.SetRight(GetContentBounds().right());
  editField_->SetPortBoundsRect(frame, true);
}

/// Whoever is in the middle of the name may finish it, unless the catalog has gone, which may take the window along.
void CTreeView::EndEditOfGoneRow() {
  if (!IsEditing() || RowOf(edited_) != kNoRow) return;
  // A key with only the catalog's ID stands for the catalog's own row, which is there as long as
  // the catalog is.
  const bool mayWait = RowOf(CategoryKey{.catalogID = edited_->catalogID}) != kNoRow;
  const auto sinceKey = gui::timeSinceKey();
  // Waits for the rest of the pause: 500 ms after the last key, 1500 ms remain.
  if (mayWait && sinceKey < kTypingPause) return goneTimer_.startOnce(kTypingPause - sinceKey);
  EndInPlaceEdit();
}

void CTreeView::EndInPlaceEdit(EditEnd end) {
  // Cleared before anything else, because taking the keyboard from the field can lead back here.
  // The second call then finds no edit and returns.
  const auto key = std::exchange(edited_, std::nullopt);
  if (!key) return;
  const CXString name = editField_->GetTextAsString_Unicode();
  // Only if the field still has the keyboard, so that an edit ended by a move elsewhere does not
  // pull it back.
  if (editField_->IsCurrentTarget()) TakeKeyboard();
  editField_->Hide();
  Invalidate();

  // An empty or unchanged name ends the edit as if it had been discarded.
  if (end == EditEnd::kDiscard || name.isEmpty() || name == nameBeforeEdit_) return;
  const auto row = outline_.Describe(*key);
  if (row && name == row->name) return;
  // If the edit began at "Trips" and somebody has since made it "Travel", typing "Tours" reports
  // kRenamedMeanwhile instead of overwriting their name.
  const bool isAsBefore = row && (row->name == nameBeforeEdit_ || fail(CategoryError::kRenamedMeanwhile, row->name));
  if (isAsBefore && EditorOf(*row).Rename(key->categoryID, name)) return;
  // The second argument tells whether the category itself has gone.
  if (host_.nameWasRefused) host_.nameWasRefused(name, !row);
}

void CTreeView::ListenForMessage(ZT_Message& message) {
  if (message.GetType() == kMessageType_TextEscape) return EndInPlaceEdit(EditEnd::kDiscard);
  if (message.GetType() != kMessageType_Control || message.GetMessage() != kTextMessage_StoppedBeingTarget) return;
  // The target is in the middle of changing, which is no moment for an error's message box. An action of the main
  // thread would keep the error to itself.
  gui::post([this, alive = Alive(), key = edited_] {
    // The edit may have ended, or the keyboard may have come back to the field, before this runs.
    if (alive.expired() || edited_ != key || editField_->IsCurrentTarget()) return;
    EndInPlaceEdit();
    // Asked again because committing the name may take the view along. The row is looked up anew,
    // since a new name can move it.
    if (!alive.expired()) ShowRow(RowOf(key));
  });
}
