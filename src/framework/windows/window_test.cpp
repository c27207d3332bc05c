/*
 * Drives windows through a GUI fixture with clicks, key presses and menu commands, and checks
 * closing, keyboard targets, cancel buttons, sizing and the window menu. After simulated input,
 * handleEvents() runs before the outcome is checked. The tests hold windows and views by raw
 * pointer, so none may be used once it has been closed or deleted.
 */
#include "framework/controls/control.h"
#include "framework/controls/default_button.h"
#include "framework/events/event.h"
#include "framework/menus/menu_bar.h"
#include "framework/windows/tab_group.h"
#include "framework/windows/window_menu_manager.h"
#include "tests/support/gui.h"

namespace {

using WindowTest = GuiTest;

struct UnsavedWindow : ZT_Window {
  using ZT_Window::ZT_Window;
  bool OKToCloseWindow() override { return saved; }
  bool saved = false;
};

struct Field : ZT_View, ZT_M_Commander {
  explicit Field(ZT_Window* window) : ZT_View(window, {0, 0, 50, 20}), ZT_M_Commander(window) {}
  // Ties targeting to the enabled state, so disabling a field takes it out of the Tab order.
  bool CanBecomeTarget() override { return IsEnabled(); }
};

TEST_F(WindowTest, QuitWaitsForAWindowThatRefusesOrIsStillHeld) {
  auto* window = openWindow<UnsavedWindow>("Unsaved");
  const auto alive = window->GetWeakPointer();
  clickCloseBox(*frame->GetShell());
  handleEvents();
  EXPECT_FALSE(application.IsQuitting());
  EXPECT_TRUE(window->IsVisible() && frame->IsVisible());

  window->saved = true;
  // This extra reference keeps the window alive after it agrees to close, so the quit stays
  // pending.
  window->AddRef();
  application.DoMenuCommand(kCmd_Quit);
  handleEvents();
  EXPECT_TRUE(application.IsQuittingLater());
  // Has to be an ASSERT: the thread below calls Release() through the raw pointer, which must
  // still be valid.
  ASSERT_FALSE(alive.expired());

  // Drops the last hold from another thread while runUntil() waits for the application to finish.
  const std::jthread holder([window] { window->Release(); });
  EXPECT_TRUE(runUntil([&] { return application.IsFinished(); }));
  EXPECT_TRUE(alive.expired());
}

TEST_F(WindowTest, TabMovesThroughTheGroupAndTheTargetFollowsActivation) {
  ZT_Window* window = openWindow("Form");
  auto* group = new ZT_TabGroup(window);
  const std::array fields{new Field(window), new Field(window), new Field(window)};
  for (Field* field : fields) group->AddSubcommander(field);
  fields[1]->Disable();
  // With fields[1] disabled, Tab goes to 0, skips to 2 and wraps to 0; Shift+Tab then wraps back
  // to 2.
  for (const auto& [key, target] : {std::pair{"Tab", 0}, {"Tab", 2}, {"Tab", 0}, {"Shift+Tab", 2}}) {
    pressKey(key);
    handleEvents();
    EXPECT_TRUE(fields[target]->IsCurrentTarget()) << key << " to " << target;
  }

  EXPECT_TRUE(openWindow("Other")->IsCurrentTarget());
  EXPECT_FALSE(window->IsActive());
  pressKey("Ctrl+F4");
  handleEvents();
  EXPECT_EQ(ZT_Desktop::Instance()->GetRegularLayerList().size(), 1U);
  EXPECT_TRUE(fields[2]->IsCurrentTarget());

  delete fields[2];
  EXPECT_TRUE(fields[0]->IsCurrentTarget());
  ZT_M_Commander::PushCurrentTarget();
  // Disabled after being pushed as the target, so both activation and the later pop must fall back
  // to the window itself.
  fields[0]->Disable();
  ZT_Window* other = openWindow("Other");
  other->Deactivate();
  window->Activate();
  EXPECT_TRUE(window->IsCurrentTarget());
  ZT_M_Commander::SwitchTarget(other);
  ZT_M_Commander::PopCurrentTarget();
  EXPECT_TRUE(window->IsCurrentTarget());
}

TEST_F(WindowTest, EscapeReachesOnlyACancelButtonOfItsOwnWindow) {
  struct Cancel : ZT_Control {
    Cancel(ZT_View* superview, int& count) : ZT_Control(superview, ZT_S_PaneInfo(), "", 0, 0, 1), presses(count) {}
    // The incremented count is never zero here, so the result converts to true.
    bool HandleCancelKey(bool) override { return ++presses; }
    int& presses;
  };
  int presses = 0;
  ZT_Window* other = openWindow("Other");
  ZT_Window* form = openWindow("Form");
  auto* cancel = new Cancel(form, presses);
  ZT_DefaultButton::SetCancelButton(cancel);
  pressKey("Esc");
  handleEvents();
  EXPECT_EQ(presses, 1);
  other->Select();
  pressKey("Esc");
  handleEvents();
  EXPECT_EQ(presses, 1);
  form->Select();
  // Registered before the key press; the count staying at 1 shows that Esc no longer reaches the
  // deleted button.
  thenRun([cancel] { delete cancel; });
  pressKey("Esc");
  handleEvents();
  EXPECT_EQ(presses, 1);
  EXPECT_FALSE(ZT_DefaultButton::HasCancelButton());
}

TEST_F(WindowTest, SizesStayWithinTheLimitsAndReachBoundPanes) {
  ZT_Window* window = openWindow("Sized", {300, 200});
  ZT_S_PaneInfo info(10, 10, 290, 190);
  info.bindings = kZT_BindAllEdges;
  const auto* pane = new ZT_View(window, info);
  // The pane keeps its margins of 10 on each side, so 40 by 40 means the window stopped shrinking
  // at 60 by 60.
  window->SetSize({10, 10});
  EXPECT_EQ(pane->GetSize(), ZT_Size(40, 40));
  // The two limits contradict each other, and the first pair wins: 400 by 300 less the margins
  // gives 380 by 280.
  window->SetMinMaxSize({400, 300}, {100, 100});
  handleEvents();
  EXPECT_EQ(pane->GetSize(), ZT_Size(380, 280));
  EXPECT_EQ(window->GetPlatformWindow()->size(), (gui::Size{400, 300}));
  EXPECT_GT(window->TitleBarHeight(), 0);
}

TEST_F(WindowTest, TheWindowMenuListsSelectsAndTiles) {
  auto* menu = new ZT_Menu(127, "Window", false);
  ZT_MenuBar::Instance()->AppendNewMenu(menu, true);
  new ZT_WindowMenuMgr(menu);
  ZT_Window* first = openWindow("R&D");
  ZT_Window* second = openWindow("Trips");
  application.DoMenuCommand(kCmd_WindowListBase + 1);
  frame->GetPlatformWindow()->send({.code = gui::MessageCode::kInitMenu});
  // The menu has 4 items without windows, and the first window's entry is at index 5. Its
  // ampersand is doubled because a single one would mark a shortcut letter.
  const gui::MenuItem& entry = menu->GetMenuHandle()->items.at(5);
  EXPECT_TRUE(entry.text == u"&1 R&&D" && entry.checked && entry.enabled);

  application.DoMenuCommand(kCmd_TileVertically);
  EXPECT_EQ(second->GetGlobalBounds().left(), first->GetGlobalBounds().right());
  EXPECT_LE(second->GetGlobalBounds().right(), frame->GetFrameRect().right());

  application.DoMenuCommand(kCmd_CloseAllWindows);
  handleEvents();
  EXPECT_EQ(menu->GetNumberItems(), 4);
  EXPECT_TRUE(application.IsCurrentTarget());
}

}  // namespace
