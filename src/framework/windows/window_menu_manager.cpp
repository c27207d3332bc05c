/*
 * Carries out the commands of the window menu and keeps a list of windows at its end. Adding or
 * removing a window rebuilds that tail: a separator, then one entry per window, whose command
 * follows from its position, so that a chosen command leads back to its window. While a menu is
 * open, the update pass enables the commands, renews the texts and marks the front window. The
 * list must stay the last thing in the menu, because a rebuild takes items off the end. Windows
 * are held as plain pointers and must be removed before they are destroyed.
 */
#include "framework/windows/window_menu_manager.h"

#include <algorithm>

#include "framework/app/environment.h"
#include "framework/menus/menu_bar.h"
#include "framework/windows/desktop.h"
#include "framework/windows/mdi_main_window.h"

namespace {

constexpr int32_t kArrangingCommands[] = {kCmd_StackWindows, kCmd_TileHorizontally, kCmd_TileVertically,
                                          kCmd_CloseAllWindows, kCmd_ArrangeWindows};
// Entries start one above the base. If the base were 100 and the last command 109, nine windows
// would fit, with commands 101 to 109.
constexpr size_t kMaxListedWindows = kCmd_WindowListLast - kCmd_WindowListBase;

int32_t commandOfEntry(size_t index) { return kCmd_WindowListBase + 1 + static_cast<int32_t>(index); }

CXString menuTextOf(const ZT_Window& window) {
  CXString title = window.GetTitle_Unicode();
  // A single ampersand marks a mnemonic in menu text, so "R&D" has to become "R&&D" to show as
  // written.
  title.replaceAllSubstrings("&", "&&");
  return title.isEmpty() ? " " : title;
}

void showBarOnFrame() {
  ZT_MenuBar* bar = ZT_MenuBar::Instance();
  gui::Widget* frame = ZT_MDIMainWindow::GetMDIFrameWindow();
  if (frame && ZT_Environment::GetMenuBarStyle() == kMenuBarStyle_MDI) bar->SetOwnerWindow(frame);
  bar->Refresh();
}

ZT_Window* frontWindow() {
  // A target that is a pane settles the matter, even if it has no containing window. Otherwise a
  // floating window goes before a regular one.
  if (auto* pane = dynamic_cast<ZT_Pane*>(ZT_M_Commander::GetSafeCurrentTarget())) return pane->GetContainingWindow();
  ZT_Window* palette = ZT_Desktop::Instance()->GetTopRegularFloatWindow();
  return palette ? palette : ZT_Desktop::Instance()->GetTopRegularWindow();
}

}  // namespace

ZT_WindowMenuMgr* ZT_WindowMenuMgr::gInstance = nullptr;

ZT_WindowMenuMgr::ZT_WindowMenuMgr(ZT_Menu* menu, bool noWindowList)
    : ZT_M_Commander(nullptr), windowsMenu_(menu), noWindowList_(noWindowList) {
  gInstance = this;
}

ZT_WindowMenuMgr::ZT_WindowMenuMgr(int16_t resourceNumber, int16_t, bool noWindowList)
    : ZT_WindowMenuMgr(new ZT_Menu(resourceNumber, "Window", false), noWindowList) {
  ZT_MenuBar* bar = ZT_MenuBar::Instance();
  const gui::Menu* shown = ZT_MenuBar::GetPlatformMenuBar();
  // The count is taken before inserting: a bar with five menus gives position 4, and no bar gives
  // 0.
  bar->InsertMenuAt(windowsMenu_.get(), static_cast<int16_t>(shown ? std::ssize(shown->items) - 1 : 0));
  showBarOnFrame();
}

ZT_WindowMenuMgr::ZT_WindowMenuMgr(int16_t resourceNumber, int16_t menuNumber, bool appendSeparator, bool noWindowList)
    : ZT_WindowMenuMgr(ZT_MenuBar::Instance()->GetZTMenu(menuNumber), noWindowList) {
  const ZT_Menu source(resourceNumber, "Windows", true);
  // Without such a menu nothing is appended, and KeepsList then stays false, so no windows are
  // listed either.
  if (windowsMenu_ && windowsMenu_->GetMenuHandle()) {
    if (appendSeparator) windowsMenu_->AppendSeperator();
    std::ranges::copy(source.GetMenuHandle()->items, std::back_inserter(windowsMenu_->GetMenuHandle()->items));
  }
  showBarOnFrame();
}

ZT_WindowMenuMgr::~ZT_WindowMenuMgr() { gInstance = nullptr; }

int16_t ZT_WindowMenuMgr::DoMenuCommand(int32_t command) {
  ZT_Desktop* desktop = ZT_Desktop::Instance();
  switch (command) {
    case kCmd_StackWindows:
      desktop->DoStackWindows();
      return kCommandHandled;
    case kCmd_TileHorizontally:
      desktop->DoTileWindowsHorizontally();
      return kCommandHandled;
    case kCmd_TileVertically:
      desktop->DoTileWindowsVertically();
      return kCommandHandled;
    case kCmd_CloseAllWindows:
      desktop->DoCloseAllWindows(kWindowLayer_Regular);
      return kCommandHandled;
    default:
      // Commands that belong to no entry come here too; GetWindowFromCommand answers null for them
      // and nothing is selected.
      HandleWindowSelectionFromMenu(command);
      return kCommandNotHandled;
  }
}

void ZT_WindowMenuMgr::UpdateMenuStatus(int32_t, ZT_M_MenuEnabler* enabler) {
  if (!gAnyMenuOpened || !enabler || !windowsMenu_) return;
  // The arranging commands follow the desktop, so that they also work without a window list.
  const bool anyWindow = !ZT_Desktop::Instance()->GetRegularLayerList().empty();
  for (const int32_t command : kArrangingCommands) {
    if (anyWindow) {
      enabler->EnableMenuCommand(command);
    } else {
      enabler->DisableMenuCommand(command);
    }
  }
  for (size_t index = 0; index < windowList_.size(); ++index) {
    // ReplaceList appends bare titles. The number is added here, as in "&1 Report", and a title
    // changed since then is picked up.
    const CXString text = CXString::formatted("&%d ", index + 1) + menuTextOf(*windowList_[index]);
    enabler->SetItemText_Unicode(commandOfEntry(index), text);
    enabler->EnableMenuCommand(commandOfEntry(index));
  }
  UpdateSelectedWindowMenuStatus();
}

void ZT_WindowMenuMgr::UpdateSelectedWindowMenuStatus() {
  const ZT_Window* front = frontWindow();
  for (size_t index = 0; index < windowList_.size(); ++index) {
    // Entries that are not in front are set as well, which clears the earlier mark. If there is no
    // front window, none is marked.
    windowsMenu_->SetItemMark(commandOfEntry(index), 0, windowList_[index] == front);
  }
}

void ZT_WindowMenuMgr::AddDocumentWindow(ZT_Window* window) {
  if (!KeepsList() || windowList_.size() == kMaxListedWindows) return;
  // Works on a copy, because ReplaceList needs the old list to know how many menu items to take
  // off.
  std::vector<ZT_Window*> windows = windowList_;
  windows.push_back(window);
  ReplaceList(std::move(windows));
}

void ZT_WindowMenuMgr::RemoveDocumentWindow(ZT_Window* window) {
  std::vector<ZT_Window*> windows = windowList_;
  // A listed window implies that KeepsList held when it was added, so ReplaceList can use the menu
  // unchecked.
  if (std::erase(windows, window) != 0) ReplaceList(std::move(windows));
}

void ZT_WindowMenuMgr::ReplaceList(std::vector<ZT_Window*> windows) {
  // Three listed windows mean four removals, the separator included. An empty list has no
  // separator.
  const size_t itemsWithSeparator = windowList_.empty() ? 0 : windowList_.size() + 1;
  for (size_t count = 0; count < itemsWithSeparator; ++count) windowsMenu_->RemoveItem(windowsMenu_->GetNumberItems());
  windowList_ = std::move(windows);
  if (!windowList_.empty()) windowsMenu_->AppendSeperator();
  for (size_t index = 0; index < windowList_.size(); ++index) {
    windowsMenu_->AppendItem_Unicode(menuTextOf(*windowList_[index]), commandOfEntry(index));
  }
}

ZT_Window* ZT_WindowMenuMgr::GetWindowFromCommand(int32_t command) const {
  // The subtraction is done in 64 bits, so that a very low command cannot overflow. The base
  // itself gives -1 and is turned down.
  const int64_t index = int64_t{command} - commandOfEntry(0);
  return index >= 0 && index < std::ssize(windowList_) ? windowList_[index] : nullptr;
}

void ZT_WindowMenuMgr::HandleWindowSelectionFromMenu(int32_t command) {
  ZT_Window* window = GetWindowFromCommand(command);
  if (window && !window->IsCloseInProgress()) window->Select();
}
