// A tool bar's items, its commands and its look.
#include "ui/toolbar/toolbar.h"

#include "framework/graphics/canvas.h"
#include "framework/graphics/theme.h"
#include "framework/menus/menu_bar.h"
#include "platform/gui/accessibility.h"
#include "platform/gui/drag_outline.h"
#include "ui/application/application.h"
#include "ui/helpers/labels.h"
#include "ui/toolbar/toolbar_button_pane.h"
#include "ui/toolbar/toolbar_edit_text.h"
#include "ui/toolbar/toolbar_loader.h"
#include "ui/toolbar/toolbar_overflow.h"
#include "ui/toolbar/toolbar_window.h"

namespace {

// Leaves room for the dragger, whose dots end at 10.
constexpr int32_t kFirstItemLeft = 12;
constexpr int32_t kGap = 3;
constexpr int32_t kRightMargin = 6;
/// What a floating tool bar saves by having no dragger.
constexpr int32_t kDraggerRoom = 8;

}  // namespace

CUI_Toolbar::CUI_Toolbar(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info, CXString name,
                         CXString title, const osFileSpec* module, bool dockable)
    : ZT_View(superview, info),
      ZT_M_Commander(superCommander),
      name_(std::move(name)),
      title_(std::move(title)),
      module_(module ? *module : *baseLibraryModule()),
      dockable_(dockable),
      overflow_(std::make_unique<ToolbarOverflow>(*this)) {
  // The platform's window gets its role and title here, so that assistive software can announce
  // the tool bar.
  gui::setAccessibleRole(*GetPlatformWindow(), gui::AccessibleRole::kToolBar);
  gui::setAccessibleName(*GetPlatformWindow(), title_);
  LoadButtons();
}

CUI_Toolbar::~CUI_Toolbar() {
  // Null while docked, which delete accepts.
  delete leaveFloatingWindow();
  // Must happen here, while the item list still exists, because the items take themselves off it
  // as they are deleted.
  DeleteSubPanes();
}

int32_t CUI_Toolbar::Release() {
  // Kept in a local, since the object may be gone by the time the count is returned.
  const int32_t remaining = --referenceCount_;
  if (remaining == 0) delete this;
  return remaining;
}

// ---- Items

bool CUI_Toolbar::LoadButtons() {
  while (!items_.empty()) removeButtonAt(countButtons() - 1);
  // A colour set earlier does not outlive a reload.
  setDefaultBackgroundColor();
  return loadToolbarItems(name_, this, module_);
}

bool CUI_Toolbar::getButton(int32_t index, CUI_AbstractToolbarButton** item) const {
  // On failure the caller's pointer stays as it was.
  if (index < 0 || index >= countButtons()) return false;
  *item = items_[index];
  return true;
}

bool CUI_Toolbar::getButtonByID(int32_t command, CUI_AbstractToolbarButton** item) const {
  const auto found = std::ranges::find(items_, command, [](const auto* each) { return each->getButton()->command; });
  // When nothing is found this is the index past the last item, which getButton refuses.
  return getButton(static_cast<int32_t>(found - items_.begin()), item);
}

bool CUI_Toolbar::addButton(int32_t index, CUI_ToolbarButton* button) {
  // An index equal to the count appends. After a refusal the button still belongs to the caller.
  if (!button || index < 0 || index > countButtons()) return false;
  // Centred in the height: a button of 35 in a tool bar of 41 starts at 3. The left edge is only a
  // start, and placeItemsFrom sets the real one.
  ZT_S_PaneInfo info({0, (Height() - button->height) / 2}, ZT_Size(button->width, button->height));
  if (floatingWindow_) info.location += kFloatingOffset;

  CUI_AbstractToolbarButton* item = nullptr;
  if (button->isEdit()) {
    item = new CUI_ToolbarEditText(itemView(), info, this, button);
  } else {
    auto* pane = new CUI_ToolbarButtonPane(this, itemView(), info, button);
    if (button->isButton()) setDefaultTooltip(pane);
    item = pane;
  }
  if (ZT_Window* window = GetContainingWindow()) window->AddToolTipPane(&item->getPane());
  // The item must be in the list before it is placed, since its left edge depends on its neighbour
  // there.
  items_.insert(items_.begin() + index, item);
  placeItemsFrom(index);
  return true;
}

bool CUI_Toolbar::removeButtonAt(int32_t index) {
  if (index < 0 || index >= countButtons()) return false;
  // The item takes itself off the list.
  delete items_[index];
  // The index now belongs to the item that followed, which moves into the gap.
  placeItemsFrom(index);
  return true;
}

bool CUI_Toolbar::setDefaultTooltip(CUI_ToolbarButtonPane* pane) {
  const CUI_ToolbarButton& button = *pane->getButton();
  // A button with a number of its own gets its tip from the program, so the menu's text is not
  // used.
  if (button.id != CUI_ToolbarButton::kNone) return true;
  CXString text;
  ZT_MenuBar::Instance()->GetItemText_Unicode(button.command, text);
  StripBracketShortcutUIString(text);
  StripUIString(text, true);
  if (!text.isEmpty()) pane->SetHelpString(text);
  return true;
}

void CUI_Toolbar::ButtonsMouseOut() {
  for (CUI_AbstractToolbarButton* item : items_) {
    // Asked only of items that believe the mouse is inside, so the others get no needless call.
    if (item->getButton()->hasState(CUI_ToolbarButton::kMouseInside)) item->getPane().OnMouseOut();
  }
}

// ---- Places

ZT_View* CUI_Toolbar::itemView() { return floatingWindow_ ? static_cast<ZT_View*>(floatingWindow_) : this; }

int32_t CUI_Toolbar::rightEdgeOf(CUI_AbstractToolbarButton& item) const {
  // Taking the offset away gives the docked place: a button 28 wide at 2 in the floating window
  // ends at 2 + 28 + 10 = 40, just as it does at 12 in the tool bar.
  return item.getTop().h() + item.getSize().Width() - (floatingWindow_ ? kFloatingOffset.h() : 0);
}

int32_t CUI_Toolbar::leftEdgeFor(int32_t index) const {
  if (index == 0) return kFirstItemLeft;
  const CUI_ToolbarButton& previous = *items_[index - 1]->getButton();
  // After a button that ends at 40 the next one starts at 43, but a separator starts at 40 and,
  // being 8 wide, lets its successor start at 48.
  const bool abuts = previous.isSeparator() || previous.isGroup() || items_[index]->getButton()->isSeparator();
  return rightEdgeOf(*items_[index - 1]) + (abuts ? 0 : kGap);
}

void CUI_Toolbar::placeItemsFrom(int32_t index) {
  // Goes from left to right because an item's place follows from the right edge of the one before,
  // which must be final by then. Items left of the index keep their places.
  for (; index < countButtons(); ++index) {
    ZT_Pane& pane = items_[index]->getPane();
    pane.SetLocation({leftEdgeFor(index) + (floatingWindow_ ? kFloatingOffset.h() : 0), pane.GetLocation().v()}, true);
  }
  // The floating window is always as wide as its items need; its height stays.
  if (floatingWindow_) floatingWindow_->SetSize({GetTotalButtonBounds().Width(), floatingWindow_->GetSize().Height()});
  overflow_->update();
}

void CUI_Toolbar::OnSetSize(const ZT_Size& size) {
  ZT_View::OnSetSize(size);
  // Another width may change which items fit.
  overflow_->update();
}

ZT_Rect CUI_Toolbar::GetTotalButtonBounds() const {
  // A single button ends at 40, which makes 32. In the floating window it covers 2 to 30, so 2
  // remain free on either side.
  return {0, 0, items_.empty() ? 0 : rightEdgeOf(*items_.back()) - kDraggerRoom, CUI_ToolbarButton::kHeight};
}

int32_t CUI_Toolbar::getContentWidth() const { return items_.empty() ? 0 : rightEdgeOf(*items_.back()) + kRightMargin; }

// ---- Commands

int16_t CUI_Toolbar::OnHandleToolbarCommand(int32_t command) {
  const CUI_Application* application = CUI_Application::Instance();
  const bool isMainToolbar = application && application->GetToolbar() == this;
  // For a tool bar other than the main one, its own window becomes the target first, so that
  // without a handler the command goes there and not to whatever was the target before.
  if (ZT_Window* window = GetContainingWindow(); window && !isMainToolbar) SwitchTarget(window);
  ZT_M_Commander* receiver = commandHandler_ ? commandHandler_ : GetSafeCurrentTarget();
  // With no receiver the command is dropped and the answer is 0.
  return receiver ? receiver->DoMenuCommand(command) : 0;
}

gui::Result CUI_Toolbar::On_WM_COMMAND(const gui::Message& message) {
  // A message with a source comes from a control and is left to the base; one without carries the
  // command itself.
  return message.source ? ZT_View::On_WM_COMMAND(message) : OnHandleToolbarCommand(message.value);
}

gui::Result CUI_Toolbar::HandleWinProcMessage(const gui::Message& message) {
  // The base would make the tool bar the target for these.
  if (message.code == gui::MessageCode::kLeftDoubleClick || message.code == gui::MessageCode::kContextMenu) return 0;
  if (message.code != gui::MessageCode::kLeftButtonDown) return ZT_View::HandleWinProcMessage(message);
  // Tracking works with screen points, so the position is converted. The press is used up even if
  // no drag can start.
  if (dockable_ && IsDocked()) TrackDockingToolbar(ZT_Point(GetPlatformWindow()->toScreen(message.position)));
  return 0;
}

// ---- Look

void CUI_Toolbar::setBackgroundColor(const ZT_RGBColor& color) {
  SetBackgroundColor(color, true);
  if (floatingWindow_) floatingWindow_->SetBackgroundColor(color, true);
  // The items are panes of their own and need their own repaint to show the new colour.
  for (CUI_AbstractToolbarButton* item : items_) item->getPane().DoRefresh();
}

void CUI_Toolbar::setDefaultBackgroundColor() { setBackgroundColor(theme::face()); }

void CUI_Toolbar::OnDrawSelf(ZT_Region&) {
  // Comes first, since the fill would cover the dragger's dots.
  drawToolbarBackground();
  if (dockable_) drawDragger();
}

void CUI_Toolbar::drawToolbarBackground() {
  gui::Port& port = *GetCanvas()->GetPlatformPort();
  port.fill(GetVisibleBounds(), {GetBackgroundColor()});
  // In a lower tool bar the items would cut the line into pieces.
  if (Height() > CUI_ToolbarButton::kHeight) port.fill(gui::Rect{0, Height() - 1, Width(), Height()}, {theme::line()});
}

void CUI_Toolbar::drawDragger() {
  constexpr int32_t kInset = 9;
  constexpr int32_t kPitch = 4;
  constexpr gui::Size kDot{2, 2};
  // At a height of 35 the dots start at 9, 13, 17, 21 and 25, in two columns at 4 and 8.
  for (int32_t y = kInset; y < Height() - kInset; y += kPitch) {
    for (const int32_t x : {kPitch, 2 * kPitch}) {
      GetCanvas()->GetPlatformPort()->fill(gui::Rect::at({x, y}, kDot), {theme::line()});
    }
  }
}
