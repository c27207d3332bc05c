#include "ui/toolbar/toolbar.h"

#include <gmock/gmock.h>

#include "framework/menus/menu.h"
#include "tests/support/gui.h"
#include "tests/support/message_log.h"
#include "tests/support/temp_folder.h"
#include "ui/toolbar/toolbar_button_pane.h"
#include "ui/toolbar/toolbar_edit_text.h"
#include "ui/toolbar/toolbar_window.h"
#include "ui/ui_error.h"

namespace {

using testing::ElementsAre;

constexpr std::string_view kDescription = R"(<toolbar>
  <color red="255" green="0" blue="128"/>
  <button cmd="101"/><button cmd="102" group="1"/><button cmd="103"/><button cmd="104" platform="other"/>
  <separator width="40"/><unknown/><edit cmd="105" group="1" width="50"/>
</toolbar>)";

struct Toolbar : GuiTest, ZT_M_Commander {
  Toolbar() {
    folder.write("Module.lproj/en/Bar.xml", kDescription);
    bar = new CUI_Toolbar(window, window, {0, 0, 400, 37}, "Bar", "Tools", &module, true);
    bar->SetCommandHandler(this);
    settleEvents();
  }

  int16_t DoMenuCommand(int32_t command) override {
    commands.push_back(command);
    return 0;
  }

  CUI_AbstractToolbarButton& item(int32_t command) {
    CUI_AbstractToolbarButton* found = nullptr;
    EXPECT_TRUE(bar->getButtonByID(command, &found));
    return *found;
  }

  std::vector<int> leftEdges() {
    std::vector<int> edges;
    for (CUI_AbstractToolbarButton* each = nullptr; bar->getButton(edges.size(), &each);) {
      edges.push_back(each->getTop().h());
    }
    return edges;
  }

  void drag(ZT_Pane& pane, gui::Point from, gui::Point to) {
    dragMouse(*pane.GetPlatformWindow(), from, to);
    settleEvents();
  }

  const TempFolder folder;
  const osFileSpec module{folder / "Module.so"};
  ZT_Window* window = openWindow("Tools", {400, 300});
  CUI_Toolbar* bar;
  std::vector<int32_t> commands;
};

TEST_F(Toolbar, LaysOutWhatItsFileDescribes) {
  EXPECT_THAT(leftEdges(), ElementsAre(12, 43, 71, 99, 107));
  EXPECT_EQ(bar->getContentWidth(), 163);
  EXPECT_EQ(bar->GetBackgroundColor(), ZT_RGBColor(65025, 0, 32640));
  ASSERT_TRUE(bar->addButton(1, new CUI_ToolbarButton));
  EXPECT_THAT(leftEdges(), ElementsAre(12, 43, 74, 102, 130, 138));
  ASSERT_TRUE(bar->removeButtonAt(1));
  EXPECT_THAT(leftEdges(), ElementsAre(12, 43, 71, 99, 107));

  const ErrorKeeper keeper;
  for (const char* damaged : {"<menu/>", "<toolbar><button"}) {
    uerResetError_func();
    folder.write("Module.lproj/en/Bar.xml", damaged);
    EXPECT_FALSE(bar->LoadButtons());
    EXPECT_TRUE(isPendingError(UIError::kResourceDamaged));
    EXPECT_EQ(bar->countButtons(), 0);
  }
}

TEST_F(Toolbar, SendsCommands) {
  item(102).disableButton();
  drag(item(101).getPane(), {5, 5}, {5, 5});
  drag(item(102).getPane(), {5, 5}, {5, 5});
  drag(item(103).getPane(), {5, 5}, {5, 90});
  drag(item(105).getPane(), {5, 5}, {5, 5});
  pressKey("Return");
  pressKey("Escape");
  settleEvents();
  EXPECT_THAT(commands, ElementsAre(101, 105, kCmd_CancelToolbarEdit));
}

TEST_F(Toolbar, TheArrowOfAButtonOpensItsMenuInPlaceOfTheCommand) {
  const ZT_Ref<ZT_Menu> menu = new ZT_Menu;
  menu->CreateNewPlatformMenu(200, {}, true);
  menu->InsertItem_Unicode(u"&One", 201, 0);
  int32_t chosen = 0;
  auto& button = dynamic_cast<CUI_ToolbarButtonPane&>(item(101));
  const auto chooseOne = [](void*) { typeText(u"o"); };
  const auto noteChoice = [&chosen](void*, int32_t entry) { chosen = entry; };
  button.setPopupMenu(menu.get(), chooseOne, noteChoice, nullptr);
  button.HandleWinProcMessage({.code = gui::MessageCode::kLeftButtonDown, .position = {15, 5}});
  button.HandleWinProcMessage({.code = gui::MessageCode::kLeftButtonUp, .position = {15, 5}});
  EXPECT_EQ(chosen, 1);
  EXPECT_THAT(commands, ElementsAre());
  drag(button, {14, 5}, {14, 5});
  EXPECT_THAT(commands, ElementsAre(101));
}

TEST_F(Toolbar, FloatsWhenDraggedOffAndDocksWhenDraggedBack) {
  const MessageLog log(*bar);
  drag(*bar, {5, 10}, {8, 13});
  ASSERT_TRUE(bar->IsDocked());
  drag(*bar, {5, 10}, {5, 200});
  ASSERT_FALSE(bar->IsDocked());
  EXPECT_EQ(bar->GetFloatingWindow()->GetSize(), ZT_Size(149, 41));
  drag(item(101).getPane(), {5, 5}, {5, 5});
  EXPECT_THAT(commands, ElementsAre(101));

  drag(*bar->GetFloatingWindow(), {1, 39}, {1, 39 - 180});
  EXPECT_TRUE(bar->IsDocked() && bar->IsVisible() && item(101).getPane().IsVisible());
  EXPECT_THAT(leftEdges(), ElementsAre(12, 43, 71, 99, 107));
  EXPECT_EQ(log.count(kToolbarMessage_Undocked), 1);
  EXPECT_EQ(log.count(kToolbarMessage_Docked), 1);
  EXPECT_TRUE(ZT_Desktop::Instance()->GetFloatingLayerList().empty());
}

TEST(ToolbarButton, KeepsAPictureWhileAnyStyleUsesIt) {
  const ZT_Ref<CUI_Picture> picture = new CUI_Picture;
  CInterfacePtr<IPixmap> pixmap;
  auto* image = new CUI_Image;
  ASSERT_TRUE(image->initialize({{2, 2}, gui::kWhite}) && image->getIPixmap(pixmap.out()));
  ASSERT_TRUE(picture->initialize(pixmap) && image->initialize(picture.get()));

  CUI_ToolbarButton button;
  button.setPicture(kPicture_Over, image);
  button.setPicture(kPicture_Down, image);
  button.setPicture(kPicture_Over, new CUI_Image);
  EXPECT_EQ(picture->GetRefCount(), 2u);
  button.finalize();
  EXPECT_EQ(picture->GetRefCount(), 1u);
}

}  // namespace
