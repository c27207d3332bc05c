// What is typed while an operation shows how far it has come.
#include <thread>

#include "base/com/registry.h"
#include "components/progress/progress_window.h"
#include "framework/events/event.h"
#include "framework/menus/menu_bar.h"
#include "framework/menus/menu_enabler.h"
#include "framework/text/multi_line_field.h"
#include "interfaces/values/progress.h"
#include "platform/gui/kept_input.h"
#include "tests/support/gui.h"
#include "tests/support/test_resources.h"
#include "tests/support/test_runtime.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

constexpr int32_t kMark = 900;

struct Desk : ZT_Window {
  using ZT_Window::ZT_Window;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override {
    if (event.IsCharacter()) done += static_cast<char>(key);
    return true;
  }
  void HandleMouseDown(ZT_Event&, ZT_Point&) override { done += '*'; }
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override {
    if (command == kMark && !isOperating) enabler->EnableMenuCommand(command);
  }
  int16_t DoMenuCommand(int32_t command) override {
    if (command == kMark) done += '!';
    if (command == kMark && onMark) onMark();
    return kCommandHandled;
  }
  std::function<void()> onMark;
  std::string done;
  bool isOperating = false;
};

class KeysDuringProgress : public GuiTest {
 protected:
  KeysDuringProgress() {
    ProductInfo product = testProductInfo();
    product.hasUI = true;
    updSetInfo(product);
    const ZT_ProcMenuItem items[] = {{u"Mark", kMark, u"M", u"M"}};
    const ZT_ProcMenu menu{1, u"Records", items, 1, u"R"};
    ZT_MenuBar::Instance()->AddMenuBar(&menu, 1);
  }
  ~KeysDuringProgress() override { updSetInfo(testProductInfo()); }

  /// Types during an operation, and answers what has come of it when that is over.
  std::string afterOperation(const std::function<void()>& input, bool withDialog, int steps = 5) {
    desk = openWindow<Desk>("Desk");
    desk->GetShell()->activate();
    handleEvents();
    desk->isOperating = true;
    auto progress = createInstance<IProgress>(CLSID_ProgressDialog);
    progress->init(nullptr, true, true);
    if (withDialog) progress->setValue(kProgressShowNow);
    input();
    if (!withDialog) progress->setValue(kProgressShowNow);
    for (int step = 0; step < steps; ++step) {
      std::this_thread::sleep_for(std::chrono::milliseconds(40));
      progress->addValue(1);
    }
    EXPECT_FALSE(desk->done.find('!') != std::string::npos);
    progress = nullptr;
    desk->isOperating = false;
    desk->SetInputBlocked(false);
    // There is no window manager to give the keyboard back.
    frame->GetShell()->activate();
    handleEvents();
    ZT_M_Commander::SwitchTarget(desk);
    typeText(u".");
    EXPECT_TRUE(runUntil([&] { return desk->done.ends_with('.'); }));
    return desk->done;
  }

  Desk* desk = nullptr;
};

TEST_F(KeysDuringProgress, WaitInOrderForItsEnd) {
  const auto input = [] {
    typeText(u"a");
    pressKey("Ctrl+M");
    typeText(u"b");
  };
  EXPECT_EQ(afterOperation(input, true), "a!b.");
  EXPECT_EQ(afterOperation(input, false), "a!b.") << "before its dialog was there";
}

TEST_F(KeysDuringProgress, WaitHoweverLongItTakes) {
  gui::setLongestWait(std::chrono::seconds(1));
  const auto input = [this] {
    typeText(u"a");
    pressKey("Ctrl+M");
    click(*desk->GetPlatformWindow(), {5, 5});
    typeText(u"b");
    click(*desk->GetPlatformWindow(), {5, 5});
  };
  EXPECT_EQ(afterOperation(input, true, 40), "a!*b.") << "all but the last click, behind which nothing was typed";
  gui::setLongestWait(std::chrono::seconds(30));
}

// Somebody types, saves, and types on, while an earlier command is still being carried out.
TEST_F(KeysDuringProgress, StayInOrderWhenOneOfThemLeadsToAQuestion) {
  constexpr std::chrono::milliseconds kPause{600};
  desk = openWindow<Desk>("Desk");
  auto* const field = new ZT_TextField_MultiLine(desk, desk, {10, 10, 200, 60}, false, false);
  field->Show();
  const auto focus = [&] {
    frame->GetShell()->activate();
    ZT_M_Commander::SwitchTarget(field);
    handleEvents();
  };
  focus();
  const CXString save = "Save";
  desk->onMark = [&] {
    gui::Timer answer([] { pressKey("Return"); });
    const WhenDialogShows user([&](CUI_Dialog&) {
      typeText(u"efg");
      answer.startOnce(kPause);
    });
    EXPECT_EQ(dlgShowDialog(kDlgIconQuestion, "Save?", &save, kDlgCancel), &save);
    focus();
  };

  desk->isOperating = true;
  auto progress = createInstance<IProgress>(CLSID_ProgressDialog);
  progress->init(nullptr, true, true);
  pressKey("Ctrl+M");
  progress->setValue(kProgressShowNow);
  std::this_thread::sleep_for(kPause);
  typeText(u"bcd");
  pressKey("Escape");
  for (int step = 0; step < 5; ++step) {
    std::this_thread::sleep_for(std::chrono::milliseconds(40));
    progress->addValue(1);
  }
  bool cancelled = false;
  progress->isCancelled(&cancelled);
  EXPECT_FALSE(cancelled) << "by a key that somebody pressed between two words";
  progress = nullptr;
  desk->isOperating = false;
  focus();
  EXPECT_TRUE(runUntil([&] { return field->GetTextAsString().size() >= 6; }));
  EXPECT_EQ(field->GetTextAsString(), "bcdefg");
}

TEST_F(KeysDuringProgress, GoNowhereElseAfterAClickIntoItsDialog) {
  const auto input = [] {
    click(*frontDialog()->GetWindow()->GetPlatformWindow(), {5, 5});
    pressKey("Ctrl+M");
  };
  EXPECT_EQ(afterOperation(input, true), ".");
}

TEST_F(KeysDuringProgress, WaitWithTheClickBeforeThemIntoABlockedWindow) {
  const auto input = [this] {
    desk->SetInputBlocked(true);
    click(*desk->GetPlatformWindow(), {5, 5});
    typeText(u"a");
  };
  EXPECT_EQ(afterOperation(input, true), "*a.");
}

}  // namespace
