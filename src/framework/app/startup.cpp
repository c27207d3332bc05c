/*
 * Records the start data of the program in static fields and tears the framework down at the end.
 * The constructor fills the fields, sets up the desktop and turns OLE on when asked. The
 * destructor first runs the registered clean-ups, then deletes the singletons, the desktop last of
 * them, and disconnects the main loop at the very end.
 */
#include "framework/app/startup.h"

#include <vector>

#include "framework/events/main_loop.h"
#include "framework/menus/menu_bar.h"
#include "framework/tooltips/tool_tip.h"
#include "framework/transfer/clipboard.h"
#include "framework/windows/desktop.h"
#include "framework/windows/window_menu_manager.h"

namespace {
std::vector<std::function<void()>> gCleanUps;
}

const void* ZT_Startup::fhInst = nullptr;
const void* ZT_Startup::fhPrevInst = nullptr;
std::u16string ZT_Startup::fzCmdLine;
gui::WindowState ZT_Startup::fsCmdShow = gui::WindowState::kNormal;
bool ZT_Startup::fIsValid = false;
bool ZT_Startup::fsOLEInstalled = false;
HRESULT ZT_Startup::fhr = S_OK;
bool ZT_Startup::fsQTInstalled = false;
bool ZT_Startup::fQTMLInited = false;

// The delegated constructor sets fIsValid to true, so it is reset in this body, which runs
// afterwards.
ZT_Startup::ZT_Startup() : ZT_Startup(nullptr, {}, gui::WindowState::kNormal, false) { fIsValid = false; }

ZT_Startup::ZT_Startup(const void* instance, std::u16string commandLine, gui::WindowState show, bool initializeOLE) {
  fhInst = instance;
  fzCmdLine = std::move(commandLine);
  fsCmdShow = show;
  fIsValid = true;
  fsOLEInstalled = false;
  ZT_Desktop::Init();
  if (initializeOLE) InitOLE();
}

ZT_Startup::~ZT_Startup() {
  // The list is emptied before the loop, so a clean-up that calls AtShutdown cannot invalidate the
  // iteration.
  for (const auto& cleanUp : std::exchange(gCleanUps, {})) cleanUp();
  delete ZT_ToolTipManager::gInstance;
  delete ZT_Clipboard::gInstance;
  delete ZT_WindowMenuMgr::Instance();
  delete ZT_MenuBar::gInstance;
  delete ZT_Desktop::PeekInstance();
  framework::disconnectMainLoop();
}

void ZT_Startup::InitOLE() {
  // Both come with Qt, which starts with the first window.
  fsOLEInstalled = true;
}

void ZT_Startup::AtShutdown(std::function<void()> cleanUp) { gCleanUps.push_back(std::move(cleanUp)); }
