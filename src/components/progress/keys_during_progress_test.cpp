// What is typed while an operation shows how far it has come.
#include "components/progress/progress_test_support.h"
#include "framework/menus/menu_bar.h"
#include "framework/menus/menu_enabler.h"
#include "framework/text/multi_line_field.h"
#include "platform/gui/kept_input.h"
#include "tests/support/late_input.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

constexpr int32_t kMark = 900;

// Leaves a trace of its input in `done`: '*' for a click and '!' for the Mark command. The order
// of the characters is thus the order in which input was handled.
struct MarkedDesk : progress_testing::Desk {
  using Desk::Desk;
  void HandleMouseDown(ZT_Event&, ZT_Point&) override { done += '*'; }
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override {
    // The command is available just while no operation runs, so its key must be held back until
    // then to have an effect.
    if (command == kMark && !isOperating) enabler->EnableMenuCommand(command);
  }
  int16_t DoMenuCommand(int32_t command) override {
    if (command == kMark) done += isOperating ? "<marked too early>" : "!";
    // Lets a test go on from inside the command, for instance with a dialog.
    if (command == kMark && onMark) onMark();
    return kCommandHandled;
  }
  std::function<void()> onMark;
};

class KeysDuringProgress : public progress_testing::DuringProgress<MarkedDesk> {
 protected:
  KeysDuringProgress() {
    const ZT_ProcMenuItem items[] = {{u"Mark", kMark, u"M", u"M"}};
    const ZT_ProcMenu menu{1, u"Records", items, 1, u"R"};
    ZT_MenuBar::Instance()->AddMenuBar(&menu, 1);
  }
};

// The command's '!' must stand between the letters, so keys that type and keys that command share
// one order.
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
  // The operation is meant to outlast this limit, to show that input is not dropped for its age.
  // The old value is set again at the end because the setting outlives the test.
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
  desk = openWindow<MarkedDesk>("Desk");
  auto* const field = new ZT_TextField_MultiLine(desk, desk, {10, 10, 200, 60}, false, false);
  field->Show();
  // Typed text goes to the field after this. It is repeated after the question and after the
  // operation, since both can take the keyboard away.
  const auto focus = [&] {
    frame->GetShell()->activate();
    ZT_M_Commander::SwitchTarget(field);
    handleEvents();
  };
  focus();
  const CXString save = "Save";
  // Runs when the held Ctrl+M is carried out. The text "efg" is typed while the question is open,
  // and Return answers it 600 ms later.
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
  // Pressed before the progress dialog shows, while "bcd" follows after a pause with the dialog
  // requested. Both have to wait for the end of the operation.
  pressKey("Ctrl+M");
  progress->setValue(kProgressShowNow);
  std::this_thread::sleep_for(kPause);
  typeText(u"bcd");
  // Escape comes behind typed text, so it must not cancel the operation.
  pressKey("Escape");
  advance(progress);
  progress->isCancelled(&isCancelled);
  EXPECT_FALSE(isCancelled) << "by a key that somebody pressed between two words";
  // Releases the progress object before the desk counts as free again.
  progress = nullptr;
  desk->isOperating = false;
  focus();
  // Six characters are "bcd" and "efg" together. The first three were typed before the question
  // opened and must stay in front.
  EXPECT_TRUE(runUntil([&] { return field->GetTextAsString().size() >= 6; }));
  EXPECT_EQ(field->GetTextAsString(), "bcdefg");
}

// Somebody works on while the program stands still, which only then asks about what he did first.
TEST_F(KeysDuringProgress, AClickWaitsBehindAQuestionThatOpensLate) {
  constexpr std::chrono::milliseconds kPause{700};
  const CXString save = "Save";
  // After Return the click reaches the desk and leaves its '*'; after Escape, with another place,
  // it leaves none.
  for (const auto& [key, place, expected] :
       {std::tuple{"Return", gui::Point{60, 60}, "*."}, {"Escape", gui::Point{30, 90}, "."}}) {
    const auto input = [&, key = key, place = place] {
      // Taken before the question opens. The click is delivered once the dialog shows but carries
      // this earlier moment, as if it had waited in the queue.
      const auto when = momentOfClick();
      gui::Timer answer([key] { pressKey(key); });
      const WhenDialogShows user([&](CUI_Dialog&) {
        clickLate(*desk->GetPlatformWindow(), place, when);
        // Starts the answer's timer after the click has been sent, so the click is there first.
        thenRun([&] { answer.startOnce(kPause); });
      });
      dlgShowDialog(kDlgIconQuestion, "Save?", &save, kDlgCancel);
    };
    EXPECT_EQ(afterOperation(input, false, 0), expected) << key;
  }
}

// Somebody answers while the program stands still, and goes on before the question has gone.
TEST_F(KeysDuringProgress, AClickWaitsBehindTheAnswerToAQuestion) {
  constexpr std::chrono::milliseconds kPause{700};
  const CXString save = "Save";
  for (const auto& [key, expected] : {std::pair{"Return", "*."}, {"Escape", "."}}) {
    const auto input = [&, key = key] {
      // Sends the answer and the click in one go, so the click arrives while the dialog is still
      // closing.
      gui::Timer answer([&] {
        pressKey(key);
        click(*desk->GetPlatformWindow(), {60, 60});
      });
      const WhenDialogShows user([&](CUI_Dialog&) { answer.startOnce(kPause); });
      dlgShowDialog(kDlgIconQuestion, "Save?", &save, kDlgCancel);
    };
    EXPECT_EQ(afterOperation(input, false, 0), expected) << key;
  }
}

// No '!' appears: after a click into the progress dialog, Ctrl+M is not passed on to the desk.
TEST_F(KeysDuringProgress, GoNowhereElseAfterAClickIntoItsDialog) {
  const auto input = [] {
    click(*frontDialog()->GetWindow()->GetPlatformWindow(), {5, 5});
    pressKey("Ctrl+M");
  };
  EXPECT_EQ(afterOperation(input, true), ".");
}

TEST_F(KeysDuringProgress, WaitWithTheClickBeforeThemIntoABlockedWindow) {
  const auto input = [this] {
    // The desk takes no input at the moment of the click, yet the click and the letter behind it
    // must both arrive later, in that order.
    desk->SetInputBlocked(true);
    click(*desk->GetPlatformWindow(), {5, 5});
    typeText(u"a");
  };
  EXPECT_EQ(afterOperation(input, true), "*a.");
}

}  // namespace
