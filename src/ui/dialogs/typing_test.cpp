// Questions that open under the hands of somebody who types or clicks on.
#include <optional>
#include <thread>

#include "base/thread/thread_action.h"
#include "framework/text/multi_line_field.h"
#include "platform/gui/typing_guard.h"
#include "tests/support/gui.h"
#include "tests/support/test_resources.h"
#include "tests/support/test_runtime.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

constexpr std::chrono::milliseconds kPause{600};

class Typing : public GuiTest {
 protected:
  Typing() {
    for (ZT_TextField_MultiLine*& field : fields) {
      field = new ZT_TextField_MultiLine(window, window, {10, 10, 200, 60}, false, false);
      field->Show();
    }
    focus(0);
  }

  /// There is no window manager to give the keyboard back after a dialog.
  void focus(int field) {
    window->GetPlatformWindow()->activateWindow();
    ZT_M_Commander::SwitchTarget(fields[field]);
    settleEvents();
  }

  /// Starts the timer when the program has got to all that has been typed.
  static void pauseBefore(gui::Timer& next) {
    gui::post([&next] { next.startOnce(kPause); });
  }

  /// Asks what becomes of the first field while `typed` arrives, and has `key` pressed after a pause.
  DialogLabel ask(std::u16string_view typed, const std::string& key) {
    gui::Timer later([&] { pressKey(key); });
    const WhenDialogShows user([&](CUI_Dialog&) { pauseBefore(later); });
    typeText(typed);
    return dlgShowDialog(kDlgIconQuestion, "Save?", &save, kDlgCancel, &discard);
  }

  const CXString save = "Save";
  const CXString discard = "&Discard";
  ZT_Window* const window = openWindow("Records");
  ZT_TextField_MultiLine* fields[2] = {};
};

TEST_F(Typing, GoesOnInTheFieldThatFollowsTheAnswer) {
  EXPECT_TRUE(ask(u"Dinner at the lake", "Return") == &save);
  focus(1);
  typeText(u"side");
  EXPECT_TRUE(runUntil([&] { return fields[1]->GetTextAsString() == "Dinner at the lakeside"; }));
  EXPECT_EQ(fields[0]->GetTextAsString(), "");

  EXPECT_TRUE(ask(u"Dinner", "Escape") == kDlgCancel);
  focus(1);
  EXPECT_TRUE(ask(u"  ", "Alt+D") == &discard);
  focus(1);
  typeText(u"!");
  EXPECT_TRUE(runUntil([&] { return fields[1]->GetTextAsString() == "Dinner at the lakeside!"; }));
}

TEST_F(Typing, GoesOnBehindADialogThatAsksForAnotherText) {
  EXPECT_TRUE(ask(u"Dinner", "Return") == &save);
  gui::runBeforeWaitingKeys([&] {
    focus(1);
    typeText(u"secret");
    EXPECT_TRUE(runUntil([&] { return fields[1]->GetTextAsString() == "secret"; }));
  });
  focus(0);
  EXPECT_TRUE(runUntil([&] { return fields[0]->GetTextAsString() == "Dinner"; }));
}

TEST_F(Typing, IsOverBeforeAWorkerAsksForAnotherText) {
  ProductInfo product = testProductInfo();
  product.hasUI = true;
  updSetInfo(product);
  // Whoever has described one photo goes on to the next.
  typeText(u"Dinner");
  pressKey("Tab");
  settleEvents();
  focus(1);
  gui::Timer later([] { typeText(u"at the lake"); });
  later.startOnce(kPause);
  std::optional<CXString> typedBefore;
  const std::jthread worker([&] {
    dlgWaitWhileTyping();
    postToMainThread([&] { typedBefore = fields[1]->GetTextAsString(); });
  });
  EXPECT_TRUE(runUntil([&] { return typedBefore.has_value(); }));
  EXPECT_EQ(*typedBefore, "at the lake");

  // The answer to a dialog may have led to the question.
  typeText(u"!");
  settleEvents();
  EXPECT_TRUE(gui::isTypingText());
  frame->Hide();
  EXPECT_FALSE(gui::isTypingText());
  updSetInfo(testProductInfo());
}

// Saving over a slow line takes as long, and only then the next text is there.
TEST_F(Typing, GoesOnHoweverLongTheProgramIsBusyAfterTheAnswer) {
  EXPECT_TRUE(ask(u"Dinner", "Return") == &save);
  std::this_thread::sleep_for(std::chrono::milliseconds(2500));
  focus(1);
  EXPECT_TRUE(runUntil([&] { return fields[1]->GetTextAsString() == "Dinner"; }));
}

TEST_F(Typing, ReplacesTheNextTextThatIsSelectedMeanwhile) {
  fields[1]->SetText("Earlier");
  gui::Timer answer([] { pressKey("Return"); });
  gui::Timer later([&] {
    pressKey("Ctrl+A");
    typeText(u"Dinner");
    pauseBefore(answer);
  });
  const WhenDialogShows user([&](CUI_Dialog&) { pauseBefore(later); });
  EXPECT_TRUE(dlgShowDialog(kDlgIconQuestion, "Save?", &save, kDlgCancel, &discard) == &save);
  focus(1);
  EXPECT_TRUE(runUntil([&] { return fields[1]->GetTextAsString() == "Dinner"; }));
}

TEST_F(Typing, IsNoAnswerEitherWhenTheProgramIsHeldUpBetweenTwoKeys) {
  gui::Timer answer([] { pressKey("Alt+D"); });
  gui::Timer later([&] {
    typeText(u"a");
    gui::post([] { std::this_thread::sleep_for(kPause); });
    typeText(u" b");
    pauseBefore(answer);
  });
  const WhenDialogShows user([&](CUI_Dialog&) { pauseBefore(later); });
  EXPECT_TRUE(dlgShowDialog(kDlgIconQuestion, "Save?", &save, kDlgCancel, &discard) == &discard);
  focus(1);
  EXPECT_TRUE(runUntil([&] { return fields[1]->GetTextAsString() == "a b"; }));
}

TEST_F(Typing, TheNextQuestionWaitsForItsOwnClick) {
  constexpr int32_t kFirst = 1;
  const auto ask = [] { return dlgShowDialog(kDlgIconQuestion, "Delete?", kDlgYes, kDlgNo); };
  // Not everybody double-clicks as fast as the desktop expects.
  for (const auto pause : {std::chrono::milliseconds(1), std::chrono::milliseconds(600)}) {
    int questions = 0;
    {
      const WhenDialogShows user([&](CUI_Dialog& dialog) { clickItem(dialog, kFirst); });
      EXPECT_EQ(ask(), kDlgYes);
    }
    gui::Timer later([&] {
      ++questions;
      clickItem(*frontDialog(), kFirst);
    });
    const WhenDialogShows user([&](CUI_Dialog& dialog) {
      click(*dialog.GetItemPane(kFirst)->GetPlatformWindow(), {8, 8}, pause);
      later.startOnce(std::chrono::milliseconds(50));
    });
    EXPECT_EQ(ask(), kDlgYes);
    EXPECT_EQ(questions, 1);
  }
}

}  // namespace
