/*
 * Checks that menus built from XML resources show the right texts, follow later changes and turn
 * key presses into commands. The fixture writes the files first and then loads the bar from them,
 * so its tests start with one menu, 129, whose submenu 140 comes from a second file. Texts are
 * read from the platform's own menus, which shows that a change to a menu object got through. The
 * last test works on a shortcut table alone.
 */
#include <gmock/gmock.h>

#include "base/error/error_state.h"
#include "framework/menus/menu_bar.h"
#include "tests/support/gui.h"
#include "tests/support/test_resources.h"
#include "ui/menus/menu_bar.h"
#include "ui/menus/menu_loader.h"

using testing::ElementsAre;

namespace {

// As the current target it receives what the shortcuts send and notes the commands in order of
// arrival.
struct Recorder final : ZT_M_Commander {
  int16_t DoMenuCommand(int32_t command) override {
    commands.push_back(command);
    return kCommandHandled;
  }
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler*) override {
    ZT_MenuBar::Instance()->EnableMenuCommand(command);
  }

  std::vector<int32_t> commands;
};

std::vector<std::string> shownTexts(const gui::Menu* menu) {
  std::vector<std::string> texts;
  for (const gui::MenuItem& item : menu->items) texts.push_back(item.separator ? "-" : CXString(item.text).toUtf8());
  return texts;
}

class Menus : public GuiTest {
 protected:
  Menus() {
    resources.write("Bar.xml",
                    R"(<menubar><menu id="5" file="None" platform="mac"/><menu id="129" file="File"/></menubar>)");
    // 101 has no text here and takes it from the string list, F11 on 103 makes no shortcut, 104
    // must not appear, and 2001, 2022 and 2002 lie above the last native command, 2000.
    resources.write("File.xml", R"(<menu>
        <menuitem cmd="101" ctrl="true" shift="true" key="O"/>
        <menuitem cmd="102" key="F5">&amp;Refresh</menuitem>
        <menuitem cmd="103" key="F11">Plain</menuitem>
        <menuitem cmd="104" debug="">Never</menuitem>
        <separator/>
        <submenu cmd="105" id="140" file="More"/>
        <menuitem cmd="2001">Dropped</menuitem>
        <menuitem cmd="2022">Print</menuitem>
        <menuitem cmd="2002" keepPLX="true">Kept</menuitem></menu>)");
    // String -1 is the menu's title.
    resources.write("File.Strings.xml", R"(<!DOCTYPE strings><strings><string id="-1">&amp;File</string>
        <string id="101">&amp;Open</string></strings>)");
    resources.write("More.xml",
                    R"(<menu><title>More</title><menuitem cmd="106" alt="true" key="left">Back</menuitem></menu>)");
    // Expects rather than asserts, because a fatal assertion returns, which a constructor does not
    // allow.
    EXPECT_TRUE(loadMenuBarFromXML("Bar.xml", resources.module()));
    EXPECT_TRUE(bar->getMenu(CXString("File"), &file));
  }
  ~Menus() override { delete bar; }

  std::vector<std::string> fileTexts() const { return shownTexts(file->getZTMenu()->GetMenuHandle()); }

  TestResources resources;
  CUI_MenuBar* bar = CUI_MenuBar::Instance();
  CUI_Menu* file = nullptr;
};

TEST_F(Menus, AreBuiltFromTheirFilesAndFollowChanges) {
  EXPECT_THAT(fileTexts(),
              ElementsAre("&Open\tCtrl+Shift+O", "&Refresh\tF5", "Plain", "-", "More", "Dropped", "Print", "Kept"));
  CUI_Menu* more = nullptr;
  CUI_MenuItem* item = nullptr;
  // The submenu's new name must also appear in the item of its parent that opens it.
  ASSERT_TRUE(bar->getMenuAndSubMenuByID(140, &more) && more->setName("Less") && file->setName("Catalog"));
  ASSERT_TRUE(bar->getMenuItemByCommand(102, &item) && item->setName("Reload"));
  // 2001 goes. 2022 is a printing command, between 2021 and 2024, and so no plug-in's; 2002 is
  // kept but still disabled.
  ASSERT_TRUE(bar->cleanPLXItems() && bar->getMenuItemByCommand(2002, &item));
  EXPECT_FALSE(item->isUIEnabled());
  const CUI_MenuItemPtr made(new CUI_MenuItem);
  EXPECT_TRUE(made->initialize(3001, "Made") && made->setCmdModifier('M', kShortcutCtrl) && file->addMenuItem(made));
  EXPECT_THAT(fileTexts(),
              ElementsAre("&Open\tCtrl+Shift+O", "Reload\tF5", "Plain", "-", "Less", "Print", "Kept", "Made\tCtrl+M"));
  EXPECT_THAT(shownTexts(ZT_MenuBar::GetPlatformMenuBar()), ElementsAre("Catalog"));

  file->invalidate();
  // The operands are tried in turn as long as they answer false, so this covers the menu, its
  // submenu and one of its items.
  EXPECT_FALSE(file->addSeparator() || more->setName("Late") || item->setEnabled(true));
  EXPECT_TRUE(bar->removeMenuByID(129));
  EXPECT_THAT(shownTexts(ZT_MenuBar::GetPlatformMenuBar()), ElementsAre());
}

TEST_F(Menus, NeverOpenThemselves) {
  CUI_Menu* more = nullptr;
  ASSERT_TRUE(bar->getMenuAndSubMenuByID(140, &more));
  // These would close a circle: the menu in itself, the menu in its own submenu, and in that
  // submenu the item that opens it.
  EXPECT_FALSE(file->addSubMenu(1, file) || more->addSubMenu(1, file) || more->addMenuItem(more->getParentItem()));
  EXPECT_FALSE(bar->getMenuAndSubMenuByID(9999, &more));
}

TEST_F(Menus, ShortcutsReachCommandsAndFollowChangesAtOnce) {
  Recorder recorder;
  ZT_M_Commander::SwitchTarget(&recorder);
  // Ctrl+O lacks the Shift of 101, F11 has no shortcut and Ctrl+7 is bound only later, so the
  // first round gives three commands for six presses.
  const auto pressAll = [this] {
    for (const char* keys : {"Ctrl+Shift+O", "Ctrl+O", "F5", "F11", "Alt+Left", "Ctrl+7"}) pressKey(keys);
    handleEvents();
  };
  pressAll();
  EXPECT_THAT(std::exchange(recorder.commands, {}), ElementsAre(101, 102, 106));

  file->removeMenuItemByID(102);
  bar->addShortcut(103, '7', kShortcutCtrl);
  pressAll();
  EXPECT_THAT(recorder.commands, ElementsAre(101, 106, 103));
}

TEST_F(Menus, AContextMenuLeavesTheBarsShortcutsAlone) {
  const size_t count = bar->getAccelerators().size();
  createAcceleratorsWhileLoading(false);
  // The bar's submenu 140 comes from the same file, so a shortcut added by the load or dropped
  // with the popup would change the count.
  CUI_MenuPtr popup = new CUI_Menu;
  EXPECT_TRUE(loadMenuFromXML("More", resources.module(), 200, popup, MenuKind::kPopup));
  createAcceleratorsWhileLoading(true);
  EXPECT_THAT(shownTexts(popup->getZTMenu()->GetMenuHandle()), ElementsAre("Back"));
  popup = nullptr;
  EXPECT_EQ(bar->getAccelerators().size(), count);
}

TEST_F(Menus, ABadFileIsNamed) {
  resources.write("Broken.xml", "<menu><menuitem>");
  // This menu has itself as a submenu, so the loader has to give up by itself.
  resources.write("Endless.xml", R"(<menu><submenu cmd="1" file="Endless"/></menu>)");
  for (const CXString name : {"Absent", "Broken", "Endless"}) {
    EXPECT_FALSE(loadMenuFromXML(name, resources.module(), 200, CUI_MenuPtr(new CUI_Menu), MenuKind::kPopup));
    EXPECT_EQ(CXString(pendingErrorParameter()), name + u".xml");
    // Clears the error, so that the next name is judged by its own.
    uerIgnoreError();
  }
}

TEST(AcceleratorTable, AddsSecondKeysUpToItsLimit) {
  CUI_AcceleratorTable table;
  const auto keys = [&table] {
    std::vector<int> found;
    for (const gui::Accelerator& entry : table.getAcceleratorTable()) found.push_back(entry.key);
    return found;
  };
  table.add(kCmd_Copy, kShortcutCtrl, 'C');
  // Copy already has C and Insert, so D adds nothing. Neither do A without a modifier and Alt with
  // a comma, while the digit 1 also brings the 1 of the number pad.
  table.add(kCmd_Copy, kShortcutCtrl, 'D');
  table.add(200, kShortcutCtrl, '1');
  table.add(201, 0, 'A');
  table.add(202, kShortcutAlt, ',');
  EXPECT_THAT(keys(), ElementsAre('C', gui::kVirtualInsert, '1', gui::kVirtualPad0 + 1));
  table.remove(kCmd_Copy);
  EXPECT_THAT(keys(), ElementsAre('1', gui::kVirtualPad0 + 1));
  // These 200 commands share one key and ask for more than fits.
  for (int32_t command = 300; command < 500; ++command) table.add(command, kShortcutAlt, 'X');
  EXPECT_EQ(keys().size(), CUI_AcceleratorTable::kMaxEntries);
}

}  // namespace
