#include "framework/menus/menu_bar.h"
#include "framework/menus/menu_resources.h"
#include "tests/support/gui.h"

namespace {

constexpr int32_t kCmd_Rotate = 100;

struct RotatingWindow : ZT_Window {
  using ZT_Window::ZT_Window;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override {
    if (command == kCmd_Rotate && canRotate) return enabler->EnableMenuCommand(command);
    ZT_Window::UpdateMenuStatus(command, enabler);
  }
  int16_t DoMenuCommand(int32_t command) override {
    if (command != kCmd_Rotate) return ZT_Window::DoMenuCommand(command);
    ++rotations;
    return kCommandHandled;
  }

  bool canRotate = true;
  int rotations = 0;
};

struct MenuTest : GuiTest {
  MenuTest() {
    // The submenu names itself.
    ZT_MenuResources::AddMenu(205, {{u"Rotate", kCmd_Rotate}, {u"Again[HIERARCHICAL205]"}});
    ZT_MenuResources::AddMenuBar(
        128, {.menus = {{u"&File", {{u"Close", kCmd_Close}, {u"Turn[HIERARCHICAL205]"}, {u"Quit [now]", kCmd_Quit}}}},
              .menuNumbers = {1},
              .accelerators = {{gui::kControl, 'R', kCmd_Rotate}}});
    application.MakeMenuBar();
  }
  ZT_MenuBar& bar = *ZT_MenuBar::Instance();
};

TEST_F(MenuTest, ItemsAreEnabledByTheChainOfTheTarget) {
  const auto enabled = [&] {
    ZT_M_Commander::UpdateMenus();
    return std::array{!bar.IsCommandDisabled(kCmd_Rotate), !bar.IsCommandDisabled(kCmd_Close),
                      !bar.IsCommandDisabled(kCmd_Quit)};
  };
  EXPECT_EQ(enabled(), (std::array{false, false, true}));
  openWindow<RotatingWindow>("Picture");
  EXPECT_EQ(enabled(), (std::array{true, true, true}));
  openWindow("Plain");
  EXPECT_EQ(enabled(), (std::array{false, true, true}));
  EXPECT_TRUE(bar.GetZTMenuAt(1)->IsSubmenu(2) && bar.GetZTMenuAt(1)->IsItemEnabled(2));
  application.SetMenuBarEnablingState(false);
  EXPECT_EQ(enabled(), (std::array{false, false, false}));
}

TEST_F(MenuTest, AnAcceleratorActsOnlyWhileItsItemIsEnabled) {
  auto* window = openWindow<RotatingWindow>("Picture");
  pressKey("Ctrl+R");
  pressKey("Ctrl+Shift+R");
  thenRun([&] { window->canRotate = false; });
  pressKey("Ctrl+R");
  handleEvents();
  EXPECT_EQ(window->rotations, 1);
}

TEST_F(MenuTest, PopupsAnswerOrSendTheChoice) {
  auto* window = openWindow<RotatingWindow>("Picture");
  ZT_Menu menu(7, "", true);
  menu.InsertItemSorted("rotate", kCmd_Rotate, kCompareIgnoreCase);
  menu.InsertItemSorted("Zoom", 101, kCompareIgnoreCase);
  menu.InsertItemSorted("Crop", 102, kCompareIgnoreCase);
  for (const char* key : {"Down", "Down", "Return"}) pressKey(key);
  EXPECT_EQ(menu.DoPopup(window, {50, 50}), 2);
  pressKey("Esc");
  EXPECT_EQ(menu.DoPopup(window, {50, 50}), 0);
  for (const char* key : {"Down", "Down", "Return"}) pressKey(key);
  menu.DoContextPopup(window, {50, 50});
  handleEvents();
  EXPECT_EQ(window->rotations, 1);
}

}  // namespace
