/*
 * Runs small programs from startup to quit without a display, and checks the order of their steps
 * and how the main window treats its bars and its state. Both quit from `OnIdle`, which the
 * window's timer calls; without that, `Run` would not return.
 */
#include "ui/application/application.h"

#include <gmock/gmock.h>

#include "framework/app/startup.h"
#include "tests/support/gui_input.h"
#include "tests/support/test_resources.h"
#include "ui/application/main_window.h"
#include "ui/application/status_bar.h"
#include "ui/toolbar/toolbar.h"

namespace {

class Program final : public CUI_Application {
 public:
  static constexpr int16_t kStatusHeight = 22;

  Program() : CUI_Application(nullptr) {}

  void BuildMenus() override { steps.emplace_back("menus"); }
  void DoAppInit() override {
    steps.emplace_back("init");
    // Both bars are made 100 wide, so the width of 500 found in `OnIdle` shows that the window has
    // stretched them.
    statusbar_ = new CUI_Statusbar(GetMDIFrameWindow(), {ZT_ZERO_POINT, {100, kStatusHeight}});
    // Written first, because the toolbar made next is to be read from it.
    resources.write("Toolbar.xml", R"(<toolbar><button cmd="101"/></toolbar>)");
    toolbar_ = new CUI_Toolbar(GetMDIFrameWindow(), this, {0, 0, 100, 37}, "Toolbar", "", resources.module(), true);
  }
  void HandleStartupAction() override {
    steps.emplace_back("start");
    GetMDIFrameWindow()->GetShell()->setContentSize({500, 400});
    // Only posted here. It is carried out once the event loop runs, hence "open 7" after "start".
    CUI_MDIMainWindow::PostOpenDocuments(7);
  }
  void DoOpenDocumentsViaIPC(int32_t key) override { steps.push_back("open " + std::to_string(key)); }
  void OnIdle() override {
    // The timer may tick once more after the quit command, which would add a second "idle".
    if (IsQuitting()) return;
    steps.emplace_back("idle");
    // The bar lies along the bottom: at a height of 22 it reaches from 378 to 400.
    EXPECT_EQ(statusbar_->GetPortBoundsRect(), ZT_Rect(0, 400 - statusbar_->Height(), 500, 400));
    EXPECT_EQ(toolbar_->Width(), 500);
    const gui::Widget& client = *GetMDIFrameWindow()->GetMDIClientWindow();
    EXPECT_EQ(client.size().height, 400 - statusbar_->Height() - toolbar_->Height());
    // Takes the toolbar out of the frame, so the client area gains its height and only the status
    // bar still counts.
    toolbar_->CreateToolbarWindow({200, 200});
    EXPECT_EQ(client.size().height, 400 - statusbar_->Height());
    DoMenuCommand(kCmd_Quit);
  }

  TestResources resources;
  std::vector<std::string> steps;
};

TEST(Application, StartsUpFitsItsBarsAndRunsUntilItQuits) {
  // The last argument keeps a platform that the environment has chosen already.
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  // Declared before the program, so that it outlives it.
  const ZT_Startup startup(nullptr, u"", gui::WindowState::kNormal, true);
  Program program;
  EXPECT_NE(program.GetComFac(), nullptr);
  program.Run();
  EXPECT_THAT(program.steps, testing::ElementsAre("menus", "init", "start", "open 7", "idle"));
}

TEST(Application, InPaletteModeMaximizingBecomesACommand) {
  struct Palette final : CUI_Application {
    Palette() : CUI_Application(nullptr) {}
    // Palette mode lasts until the command has been recorded; the vector serves as the switch too.
    bool IsPaletteMode() override { return maximized.empty(); }
    void HandleStartupAction() override { GetMDIFrameWindow()->SetWindowState(gui::WindowState::kMaximized); }
    void OnIdle() override { DoMenuCommand(kCmd_Quit); }
    int16_t DoMenuCommand(int32_t command) override {
      // Notes the window's state at the moment of the command. The startup and quit commands pass
      // through here as well and are not recorded.
      if (command == kCmd_LeavePaletteMode) maximized.push_back(GetMDIFrameWindow()->IsWindowMaximized());
      return CUI_Application::DoMenuCommand(command);
    }
    std::vector<bool> maximized;
  };
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  const ZT_Startup startup(nullptr, u"", gui::WindowState::kNormal, true);
  Palette program;
  program.Run();
  // One entry means that the command came once, and false that maximizing had been taken back
  // before it.
  EXPECT_THAT(program.maximized, testing::ElementsAre(false));
}

}  // namespace
