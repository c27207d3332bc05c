#include "framework/undo/undo_manager.h"

#include <gtest/gtest.h>

#include "framework/commander/commander.h"
#include "framework/menus/menu_bar.h"

namespace {

struct Append : ZT_UndoableCommand {
  Append(std::string& document, std::string& finishedLog, const char* letter)
      : ZT_UndoableCommand(letter), text(document), finished(finishedLog) {}
  bool DoSelf() override {
    if (name_ == "!") throw 1;
    text += name_;
    return true;
  }
  bool UndoSelf() override {
    text.pop_back();
    return true;
  }
  void FinishSelf(ZT_UndoableCommand*) override { finished += name_; }

  std::string& text;
  std::string& finished;
};

struct UndoTest : testing::Test {
  UndoTest() { commander.AddAttachment(manager); }
  void post(const char* letter) { commander.PostCommand(new Append(text, finished, letter)); }

  std::string text;
  std::string finished;
  ZT_M_Commander commander;
  ZT_UndoManager* manager = new ZT_UndoManager;
};

TEST_F(UndoTest, FinishesTheOldestAndTheUnreachableCommands) {
  manager->SetMaxNumberCommands(2);
  for (const char* letter : {"a", "b", "c"}) post(letter);
  for (int times = 0; times < 3; ++times) manager->DoMenuCommand(kCmd_Undo);
  manager->DoMenuCommand(kCmd_Redo);
  EXPECT_EQ(text, "ab");
  post("d");
  EXPECT_EQ(text, "abd");
  EXPECT_EQ(finished, "ac");
  EXPECT_FALSE(manager->CanRedo());
}

TEST_F(UndoTest, FinishesACommandThatThrowsAndIgnoresNull) {
  post("!");
  commander.PostCommand(nullptr);
  EXPECT_EQ(finished, "!");
  EXPECT_FALSE(manager->CanUndo() || manager->CanRedo());
}

TEST_F(UndoTest, LabelsAndEnablesItsMenuItems) {
  auto* menu = new ZT_Menu(2, "Edit", true);
  menu->AppendItem("", kCmd_Undo);
  menu->AppendItem("", kCmd_Redo);
  ZT_MenuBar::Instance()->AppendMenuReference(menu);
  post("Typing");
  manager->UpdateMenuStatus(2, nullptr);
  const auto& items = menu->GetMenuHandle()->items;
  EXPECT_TRUE(items[0].text == u"&Undo Typing" && items[0].enabled);
  EXPECT_TRUE(items[1].text == u"&Redo" && !items[1].enabled);
  delete ZT_MenuBar::Instance();
}

}  // namespace
