/*
 * Drives real buttons with simulated mouse and key input and checks their value and the number of
 * their broadcasts.
 */
#include "ui/buttons/image_button.h"

#include "framework/menus/menu.h"
#include "tests/support/gui.h"
#include "tests/support/message_log.h"

namespace {

using ImageButton = GuiTest;

TEST_F(ImageButton, TogglesOnlyWhenReleasedInside) {
  auto* button = new CUI_ImageButton(openWindow("Button"), {20, 20}, u"W_CheckBox_On.png", baseLibraryModule());
  // The drag below rests on this size: x = 14 lies inside a width of 18, x = 80 outside.
  ASSERT_EQ(button->GetSize(), ZT_Size(18, 18));
  for (const bool before : {false, true}) {
    for (const bool inside : {false, true}) {
      // A fresh log for each round, so that the counts do not add up.
      const MessageLog log(*button);
      button->SetValue(before, false);
      dragMouse(*button->GetPlatformWindow(), {2, 2}, {inside ? 14 : 80, 10});
      settleEvents();
      EXPECT_EQ(button->GetValue(), before != inside);
      EXPECT_EQ(log.count(CUI_ImageButton::kDefaultMessage), inside ? 1 : 0);
    }
  }
}

TEST_F(ImageButton, WithAMenuRemembersTheChoiceAndSpringsBack) {
  auto* button = new CUI_ImageButton(openWindow("Button"), {20, 20}, u"W_CheckBox_On.png", baseLibraryModule());
  auto* menu = new ZT_Menu;
  menu->CreateNewPlatformMenu(200, {}, true);
  menu->InsertItem_Unicode(u"One", 101, 0);
  menu->InsertItem_Unicode(u"&Two", 102, 1);
  button->AttachPopupMenu(menu);
  const MessageLog log(*button);
  dragMouse(*button->GetPlatformWindow(), {5, 5}, {5, 5});
  // The click does not finish until the menu closes, so the choice has to come from a timer; "t"
  // picks "&Two" by its mnemonic.
  gui::Timer user([] { typeText(u"t"); });
  user.start(std::chrono::milliseconds(50));
  ASSERT_TRUE(runUntil([&] { return log.count(CUI_ImageButton::kDefaultMessage) == 1; }));
  // The position in the menu, not the id 102.
  EXPECT_EQ(button->GetPopupValue(), 2);
  EXPECT_FALSE(button->GetValue());
}

}  // namespace
