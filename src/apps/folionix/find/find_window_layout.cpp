// The find window's controls and their places.
#include "apps/folionix/find/find_window.h"

#include <algorithm>

#include "apps/folionix/find/menu_buttons.h"
#include "apps/folionix/find/texts.h"
#include "base/resources/module_resources.h"
#include "framework/controls/radio_button.h"
#include "framework/text/multi_line_field.h"
#include "framework/windows/tab_group.h"
#include "platform/gui/screen.h"
#include "platform/gui/system_colors.h"
#include "ui/dialogs/control_maker.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/dialog_layout.h"
#include "ui/dialogs/dialog_loader.h"
#include "ui/dialogs/dialog_metrics.h"

using namespace finding;

namespace {

// Builds the controls of the find window from a dialog description and places them again when rows
// are added or removed, the view is switched or the width changes. FinishCreate notes the size
// with one row, and the controls are then made from the frames in the description. Arrange and
// PlaceRows work out rows and footer from these stored measures, not from present positions, so
// calling them repeatedly adds up no shifts or rounding errors. PlaceRowButtons keeps the three
// row buttons beside the current row and finishes by renewing the tab order.
constexpr int32_t kComplexViewRows = 3;
constexpr int32_t kRowGap = 6;
constexpr int32_t kButtonGap = 2;
constexpr ZT_S_BoolRect kFollowRightEdge{.right = true};
constexpr ZT_S_BoolRect kGrowInWidth{.left = true, .right = true};

struct RowButton {
  CFindWindow::Item item;
  const char16_t* title;
  Text help;
};

// The order here is the order from left to right and also the tab order. Another entry makes all
// of them narrower, as they share one fixed room.
constexpr RowButton kRowButtons[] = {
    {CFindWindow::kInsertAbove, u"+\u2191", Text::kInsertAboveHelp},
    {CFindWindow::kInsertBelow, u"+\u2193", Text::kInsertBelowHelp},
    {CFindWindow::kRemove, u"\u2212", Text::kRemoveHelp},
};

ZT_S_PaneInfo placeAt(const gui::Rect& frame, bool transparent = false) {
  return {frame.left, frame.top, frame.right, frame.bottom, true, transparent};
}

// The item must exist, as the result of the search is used without a test. isComplete vouches for
// those asked for here by number.
gui::Rect frameOf(DialogDescription& dialog, int32_t item) { return dialogs::controlFrameOf(*dialog.find(item)); }

/// Return is the window's key for finding.
class QueryField final : public ZT_TextField_MultiLine {
 public:
  using ZT_TextField_MultiLine::ZT_TextField_MultiLine;

 private:
  bool IsFieldExitKey(uint16_t code) override { return code == gui::kKeyTab || code == gui::kKeyReturn; }
};

bool isComplete(DialogDescription& dialog) {
  using enum CFindWindow::Item;
  // These are the parts of a row and kInsertAbove, whose frame is the room for all the row
  // buttons. The other two buttons therefore need no item of their own.
  for (int32_t item = kFirstRowPart; item <= kInsertAbove; ++item) {
    if (!dialog.find(item)) return false;
  }
  constexpr int32_t kNeeded[] = {kMethodBox, kWhereBox, kResult, kHelp, kFindAll, kFind, kToggleView};
  return std::ranges::all_of(kNeeded, [&](int32_t item) { return dialog.find(item) != nullptr; });
}

}  // namespace

bool CFindWindow::FinishCreate() {
  DialogDescription dialog;
  // Everything that can fail is tested before the first control is made.
  if (!scope_.defaultField() || !dialogs::LoadDialogItems("Dlg Find", GetModuleRsrcFile()->module, &dialog) ||
      !isComplete(dialog)) {
    return false;
  }
  dialogs::layOut(dialog);
  // Must be known before there are rows, because PlaceRows measures every change of width against
  // it.
  sizeWithOneRow_ = ZT_Size(dialog.size);
  SetSize(sizeWithOneRow_);
  SetBackgroundColor(gui::systemColor(gui::SystemColor::kButtonFace));
  SetUseBackgroundColor(true);
  new ZT_TabGroup(this);
  CreateRowControls(dialog);
  CreateFixedControls(dialog);
  RestoreSettings();
  return true;
}

// The item number serves both as the key for GetButton and as the message that the window hears.
void CFindWindow::AddButton(int32_t item, ZT_NativeButton* button) {
  buttons_[item] = button;
  button->SetMessage(item);
  button->AddListener(this);
}

void CFindWindow::CreateRowControls(DialogDescription& dialog) {
  const gui::Rect join = frameOf(dialog, kFirstRowPart);
  // The distance from the top of one row to the top of the next. With a join 21 high it is 27, and
  // the third row starts 54 below the first.
  rowHeight_ = join.height() + kRowGap;
  for (int32_t part = 0; part < CFindCondition::kPartCount; ++part) {
    const gui::Rect frame = frameOf(dialog, kFirstRowPart + part);
    // All parts take top and bottom from the join, so that they line up even if their items differ
    // in height.
    rowFrames_[part] = ZT_Rect(frame.left, join.top, frame.right, join.bottom);
  }

  const gui::Rect room = frameOf(dialog, kInsertAbove);
  // The last button needs no gap after it, so one gap is added before dividing. A room of 64 gives
  // (64 + 2) / 3 = 22: buttons 20 wide at 0, 22 and 44, the last ending at 64.
  const auto step = static_cast<int32_t>((room.width() + kButtonGap) / std::size(kRowButtons));
  for (int32_t left = room.left; const RowButton& button : kRowButtons) {
    AddButton(button.item,
              new ZT_PushButton(this, {left, join.top, left + step - kButtonGap, join.bottom}, button.title));
    GetButton(button.item).SetHelpString(moduleString(button.help), kHelpString_ShowToolTip);
    GetButton(button.item).SetBindings(kFollowRightEdge);
    left += step;
  }

  // The first row has no join, which leaves room for these.
  const auto inRow = [&](int32_t row) {
    return ZT_S_PaneInfo(join.left, join.top + row * rowHeight_, join.right, join.bottom + row * rowHeight_);
  };
  AddButton(kQueries, new CFindQueryButton(*this, inRow(0)));
  // This button and the next stand where the joins of the second and third row would be. They are
  // shown only in the complex view, which hides the rows.
  AddButton(kFieldNames, new CComplexButton(*this, inRow(1), CComplexButton::Offers::kFields));
  AddButton(kKeywords, new CComplexButton(*this, inRow(2), CComplexButton::Offers::kKeywords));
  const int32_t left = rowFrames_[CFindCondition::kField].GetLeftTop().h();
  // Reaches to the right end of the row buttons, which are hidden while it is shown, and covers
  // three rows including the gaps between them.
  complexField_ = new QueryField(
      this, this, {left, join.top, room.right, join.bottom + (kComplexViewRows - 1) * rowHeight_}, false, false);
  complexField_->SetBindings(kGrowInWidth);
}

void CFindWindow::CreateFixedControls(DialogDescription& dialog) {
  const gui::Rect methodBox = frameOf(dialog, kMethodBox);
  for (tDialogItemRec& item : dialog.items) {
    gui::Rect frame = dialogs::controlFrameOf(item);
    ZT_Pane* pane = nullptr;
    if (item.type == DialogItemKind::kGroupBox) {
      frame.bottom = methodBox.bottom;
      // Leaves the same margin on the right as the method box has on the left.
      if (item.id == kWhereBox) frame.right = dialog.size.width - methodBox.left;
      auto* box = new CUI_PrimaryGroupBox(this, placeAt(frame, true), item.text);
      box->SetDrawingMetrics(dm.lineHeight / 2, 0);
      pane = box;
    } else if (item.type == DialogItemKind::kRadio) {
      // The number decides the group: 10001 to 10003 lie below kWhereBox and choose the method,
      // 10011 and 10012 the place. Without AddButton the window does not listen to them; their
      // state is read when it is needed.
      pane = buttons_[item.id] =
          new ZT_RadioButton(this, placeAt(frame), item.text, item.id < kWhereBox ? &methods_ : &places_);
    } else if (item.type == DialogItemKind::kButton) {
      AddButton(item.id, new ZT_PushButton(this, placeAt(frame), item.text));
      pane = buttons_[item.id];
    } else if (item.id == kResult) {
      frame.right = frameOf(dialog, kFindAll).left - kRowGap;
      pane = result_ = new CUI_StaticText(this, placeAt(frame), {}, false, 1);
    }
    // The top is noted while the layout is that of one row. Arrange adds the growth to it.
    if (pane) footer_.emplace_back(pane, pane->GetLocation().v());
    // Needed by the lines after the loop, which reach the controls through their items.
    item.pane = pane;
  }
  for (const int32_t item : {kWhereBox, kResult}) dialog.find(item)->pane->SetBindings(kGrowInWidth);
  for (const Item item : {kFindAll, kFind}) GetButton(item).SetBindings(kFollowRightEdge);
  dialogs::ControlMaker::NameControls(dialog.items);
  GetButton(kFind).MakeDefaultButton(GetButton(kFind).GetTitle());
}

void CFindWindow::Arrange() {
  PlaceRows();
  for (int32_t index = 0; index < CountConditions(); ++index) {
    rows_[index]->SetFirst(index == 0);
    rows_[index]->ShowControls(!complex_);
  }
  showPane(*complexField_, complex_);
  showPane(GetButton(kFieldNames), complex_);
  showPane(GetButton(kKeywords), complex_);
  GetButton(kToggleView).SetTitle(moduleString(complex_ ? Text::kToSimpleView : Text::kToComplexView));
  PlaceRowButtons();

  // With a row height of 27, one row gives 0, four rows give 81, and the complex view gives 54
  // however many rows there are.
  const int32_t growth = ((complex_ ? kComplexViewRows : CountConditions()) - 1) * rowHeight_;
  for (const auto& [pane, top] : footer_) pane->SetLocation({pane->GetLocation().h(), top + growth}, true);
  const int32_t height = sizeWithOneRow_.Height() + growth;
  // Least and greatest height are equal, so the user can change only the width. The limits are set
  // before the size, which has to lie within them.
  SetMinMaxSize({sizeWithOneRow_.Width() * 3 / 4, height}, {ZT_S_WindowProperty::kDefaultMaxSize.Width(), height});
  SetSize({GetSize().Width(), height});
}

void CFindWindow::PlaceRows() {
  // The window gets its first size before the row frames are filled, and without them the division
  // below has no valid width.
  if (rows_.empty()) return;
  const int32_t first = rowFrames_[CFindCondition::kField].GetLeftTop().h();
  const int32_t last = rowFrames_[CFindCondition::kValue].GetRightBottom().h();
  const int32_t change = GetSize().Width() - sizeWithOneRow_.Width();
  // What lies left of the field part stays, and the rest moves in proportion. With first 100, last
  // 500 and a change of 80, 100 stays, 300 becomes 340 and 500 becomes 580.
  const auto stretched = [&](int32_t h) { return h + change * std::max(h - first, 0) / (last - first); };
  CFindCondition::Frames frames;
  std::ranges::transform(rowFrames_, frames.begin(), [&](const ZT_Rect& frame) {
    const ZT_Point leftTop = frame.GetLeftTop();
    const ZT_Point rightBottom = frame.GetRightBottom();
    return ZT_Rect(stretched(leftTop.h()), leftTop.v(), stretched(rightBottom.h()), rightBottom.v());
  });
  const int32_t top = frames.front().GetLeftTop().v();
  for (int32_t index = 0; index < CountConditions(); ++index) rows_[index]->Place(frames, top + index * rowHeight_);
}

gui::Result CFindWindow::On_WM_SIZE(int16_t width, int16_t height) {
  const gui::Result result = ZT_Window::On_WM_SIZE(width, height);
  PlaceRows();
  return result;
}

void CFindWindow::FitToScreen(ZT_Point place) {
  const gui::Rect room = gui::workAreaAround(gui::Rect::at({place.h(), place.v()}, {Width(), Height()}));
  // The width comes first, as the place is worked out from what is left of it.
  SetSize({std::min<int32_t>(GetSize().Width(), room.width()), GetSize().Height()});
  // The left edge wins if both cannot fit. In a room from 0 to 1000, a window 400 wide wanted at
  // 700 goes to 600, and one wanted at -50 goes to 0.
  place.SetH(std::max(room.left, std::min<int32_t>(place.h(), room.right - Width())));
  place.SetV(std::max(room.top, std::min<int32_t>(place.v(), room.bottom - Height() - gui::titleBarHeight())));
  DoMoveTo(place);
}

void CFindWindow::PlaceRowButtons() {
  const int32_t top = rowFrames_.front().GetLeftTop().v() + current_ * rowHeight_;
  for (const RowButton& each : kRowButtons) {
    ZT_NativeButton& button = GetButton(each.item);
    button.SetLocation({button.GetLocation().h(), top}, true);
    // A single row cannot be removed, so the query keeps at least one.
    showPane(button, !complex_ && (each.item != kRemove || CountConditions() > 1));
  }
  UpdateTabOrder();
}

// The row buttons follow the parts of the current row, so the order must be renewed whenever that
// row or the number of rows changes. Hidden controls are listed too.
void CFindWindow::UpdateTabOrder() {
  std::vector<ZT_M_Commander*> order{complexField_};
  for (int32_t index = 0; index < CountConditions(); ++index) {
    for (int32_t part = 0; part < CFindCondition::kPartCount; ++part) {
      order.push_back(&rows_[index]->GetPart(static_cast<CFindCondition::Part>(part)));
    }
    if (index != current_) continue;
    for (const RowButton& button : kRowButtons) order.push_back(&GetButton(button.item));
  }
  for (const Item item : {kReplaceFound, kNarrowFound, kExtendFound, kInSameWindow, kInNewWindow, kHelp, kToggleView,
                          kFindAll, kFind, kQueries, kFieldNames, kKeywords}) {
    order.push_back(&GetButton(item));
  }
  GetTabGroup()->SetSubcommanders(std::move(order));
}
