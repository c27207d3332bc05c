/*
 * Answers questions about the menu bar's window, the program's location, the system version, the
 * user and the screen. Apart from the name and menu-bar style, which are static, the answers are
 * fetched on each call.
 */
#include "framework/app/environment.h"

#include <sys/utsname.h>

#include <cstdio>

#include "base/system/host.h"
#include "framework/files/file_spec.h"
#include "framework/menus/menu_bar.h"
#include "framework/windows/mdi_main_window.h"
#include "framework/windows/menu_bar_window.h"
#include "platform/gui/screen.h"
#include "platform/system/folders.h"

ZT_E_MENU_BAR_STYLE ZT_Environment::fMenuBarStyle = kMenuBarStyle_MDI;
std::string ZT_Environment::fsAppName;

gui::Widget* ZT_Environment::GetMenubarPlatformWindow() {
  if (fMenuBarStyle == kMenuBarStyle_MDI) return ZT_MDIMainWindow::GetMDIFrameWindow();
  const ZT_MenuBar* bar = ZT_MenuBar::Instance();
  if (fMenuBarStyle == kMenuBarStyle_OwnerWindow) return bar->GetOwnerWindow();
  // Null as long as the bar has no window of its own.
  return bar->GetMBWindow() ? bar->GetMBWindow()->GetPlatformWindow() : nullptr;
}

CXString ZT_Environment::GetAppName_Unicode() { return fsAppName; }

ZT_FileSpec ZT_Environment::GetAppDirectory() {
  return ZT_FileSpec(platform::executablePath()).GetParentDirectorySpec();
}

ZT_FileSpec ZT_Environment::GetAppSpec() { return GetAppDirectory().GetChildSpec("", true); }

uint32_t ZT_Environment::GetOSVersion() {
  utsname system{};
  unsigned major = 0;
  unsigned minor = 0;
  // A release of "5.15.0" gives 5 << 16 | 15, or 327695. If the call fails or the text does not
  // match, the parts stay 0.
  if (uname(&system) == 0) std::sscanf(system.release, "%u.%u", &major, &minor);
  return major << 16 | minor;
}

std::string ZT_Environment::GetUserNameA() {
  CXString name;
  return osuGetCurrentUser(&name) ? name.toUtf8() : "Unknown";
}

ZT_RGBColor ZT_Environment::GetSystemColor(gui::SystemColor role) { return gui::systemColor(role); }

// Screens of one or two bits per pixel count as monochrome.
bool ZT_Environment::HasColor(const gui::Widget*) { return gui::screenDepth() > 2; }
