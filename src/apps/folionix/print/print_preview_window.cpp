#include "apps/folionix/print/print_preview_window.h"

#include <algorithm>

#include "apps/folionix/print/print_view.h"
#include "apps/folionix/shell/commands.h"
#include "framework/events/event.h"
#include "framework/graphics/canvas_scope.h"
#include "framework/menus/menu_enabler.h"
#include "framework/scrolling/scroll_bar.h"
#include "platform/gui/screen.h"
#include "ui/application/application.h"

namespace {

constexpr int32_t kScreenMargin = 20;
constexpr int32_t kBarWidth = ZT_ScrollBar::kThickness;
constexpr char16_t kKeyF4 = gui::kKeyF1 + 3;

/// The size at which the paper just fits the screen.
ZT_Size sheetSize() {
  const ZT_Rect paper = CPrintView::GetPageArea();
  const gui::Size room = gui::contentRoomOn(gui::workArea().size());
  const int32_t roomWidth = room.width - kBarWidth - kScreenMargin;
  const int32_t roomHeight = room.height - kScreenMargin;
  const int32_t fittingWidth = paper.Width() * roomHeight / paper.Height();
  if (fittingWidth < roomWidth) return {fittingWidth, roomHeight};
  return {roomWidth, paper.Height() * roomWidth / paper.Width()};
}

int32_t barWidthFor(int32_t pageCount) { return pageCount > 1 ? kBarWidth : 0; }

ZT_S_WindowProperty windowProperty(int32_t pageCount) {
  ZT_S_WindowProperty property({ZT_ZERO_POINT, sheetSize() + ZT_Size(barWidthFor(pageCount), 0)}, kWindowLayer_Modal);
  property.hasCloseBox = true;
  property.SetType(kWindowKind_Palette);
  property.positioning = kPositioning_Center;
  return property;
}

bool closes(int32_t command) { return command == kCmd_Close || command == kCmd_CloseWindow; }

}  // namespace

CPrintPreviewWindow* CPrintPreviewWindow::Open(std::unique_ptr<CPrintView> view, ZT_Window* owner) {
  const int32_t pageCount = view->CountPages();
  auto* window = new CPrintPreviewWindow(std::move(view), pageCount, owner);
  window->TakeDesktop();
  return window;
}

CPrintPreviewWindow::CPrintPreviewWindow(std::unique_ptr<CPrintView> view, int32_t pageCount, ZT_Window* owner)
    : ZT_Window(ZT_Application::Instance(), windowProperty(pageCount), view->GetTitle()),
      view_(std::move(view)),
      pageCount_(pageCount),
      scrollBar_(GetPlatformWindow(), gui::Orientation::kVertical) {
  if (owner) owner_ = owner->GetWeakPointer();
  scrollBar_.move({GetSize().Width() - kBarWidth, 0});
  scrollBar_.resize({kBarWidth, GetSize().Height()});
  scrollBar_.setRange(0, pageCount_ - 1, 1);
  scrollBar_.setVisible(pageCount_ > 1);
}

CPrintPreviewWindow::~CPrintPreviewWindow() { ReturnDesktop(); }

void CPrintPreviewWindow::TakeDesktop() {
  if (CUI_Application* application = CUI_Application::Instance()) CUI_Desktop::Deactivate(application);
  modal_.emplace(this);
  Show();
  GetShell()->activate();
  SwitchTarget(this);
}

void CPrintPreviewWindow::ReturnDesktop() {
  if (!modal_) return;
  view_.reset();
  ZT_Desktop::Instance()->RemoveModalWindowFromList(this);
  modal_.reset();
  if (CUI_Application* application = CUI_Application::Instance()) CUI_Desktop::Activate(application);
}

void CPrintPreviewWindow::CleanupWindowContent() {
  ReturnDesktop();
  if (const auto owner = owner_.lock()) owner->Select();
  CleanupWindowContentFinished();
}

// ---- Pages

void CPrintPreviewWindow::GoToPage(int64_t page) {
  const auto wanted = static_cast<int32_t>(std::clamp<int64_t>(page, 1, pageCount_));
  if (std::exchange(currentPage_, wanted) == wanted) return;
  scrollBar_.setValue(currentPage_ - 1);
  sheet_ = {};
  InvalLocalRect(GetVisibleBounds());
}

void CPrintPreviewWindow::OnDrawSelf(ZT_Region&) {
  const ZT_CanvasPrep drawing(this);
  gui::Port* port = drawing.GetPlatformPort();
  if (!port || !view_) return;
  const gui::Rect shown{0, 0, GetSize().Width() - barWidthFor(pageCount_), GetSize().Height()};
  if (sheet_.isNull()) {
    sheet_ = view_->RenderPage(currentPage_, port->scale() * shown.width() / CPrintView::GetPageArea().Width());
  }
  port->drawImage(sheet_, sheet_.bounds(), shown);
}

// ---- Input

gui::Result CPrintPreviewWindow::HandleWinProcMessage(const gui::Message& message) {
  if (message.code != gui::MessageCode::kVerticalScroll) return ZT_Window::HandleWinProcMessage(message);
  GoToPage(ZT_ScrollTarget(message.scroll, message.value, currentPage_ - 1, 1, 1, true) + 1);
  return 0;
}

bool CPrintPreviewWindow::OnKeyDown(uint16_t key, const ZT_Event& event) {
  if (key == gui::kKeyEscape || (key == kKeyF4 && event.IsCtrlKeyDown())) return DoClose();
  if (event.IsCharacter()) return true;
  if (key == gui::kKeyPageUp || key == gui::kKeyUp) GoToPage(currentPage_ - 1);
  if (key == gui::kKeyPageDown || key == gui::kKeyDown) GoToPage(currentPage_ + 1);
  if (key == gui::kKeyHome) GoToPage(1);
  if (key == gui::kKeyEnd) GoToPage(pageCount_);
  return true;
}

int16_t CPrintPreviewWindow::DoMenuCommand(int32_t command) {
  return ZT_Window::DoMenuCommand(closes(command) ? kCmd_Close : command);
}

void CPrintPreviewWindow::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  closes(command) ? enabler->EnableMenuCommand(command) : ZT_Window::UpdateMenuStatus(command, enabler);
}
