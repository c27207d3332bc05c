// Somebody who types on while questions open and close, on a real display with a window manager.
#include <QDialog>
#include <atomic>
#include <thread>

#include "platform/gui/typing_guard.h"
#include "platform/gui/window_shell.h"
#include "platform/system/process.h"
#include "tests/gallery/gallery.h"
#include "tests/support/gui.h"
#include "tests/support/second_process.h"
#include "tests/support/x_display.h"

namespace {

using namespace std::chrono_literals;

const ProcessStep kTypingOn("typingOn", [](const StepArguments&) {
  ASSERT_TRUE(startXDisplay());
  // With accents on keys of their own, which input methods join with the letters behind them.
  setenv("LC_ALL", "C.UTF-8", 1);
  ASSERT_EQ(platform::runProgram({"setxkbmap", "us", "intl"}), 0);
  TestProgram program;
  Gallery gallery(&program.application);
  gallery.notes->SetText("");
  ZT_M_Commander::SwitchTarget(gallery.notes);
  gui::WindowShell& shell = *gallery.window->GetShell();
  ASSERT_TRUE(program.runUntil([&] { return shell.isActive() && gallery.notes->GetPlatformWindow()->hasFocus(); }));

  std::string text;
  std::vector<std::string> keys{"key", "--delay", "4"};
  for (int round = 0; round < 30; ++round) {
    text += "abcd\u00e9fghijklm";
    for (const char* key : {"a", "b", "c", "d", "dead_acute", "e", "f", "g", "h", "i", "j", "k", "l", "m"}) {
      keys.emplace_back(key);
    }
  }
  std::atomic<bool> typed = false;
  std::thread user([&] {
    xdotool(keys);
    typed = true;
  });
  const auto wait = [&](std::chrono::milliseconds time) {
    const auto end = std::chrono::steady_clock::now() + time;
    program.runUntil([&] { return std::chrono::steady_clock::now() >= end; });
  };
  const auto typedText = [&] { return gallery.notes->GetTextAsString_Unicode().toUtf8(); };
  int questions = 0;
  for (; !typed; ++questions) {
    wait(50ms);
    auto* const question = new QDialog(shell.native());
    const gui::TypingGuard guard(question);
    shell.setInputBlocked(true);
    question->show();
    wait(100ms);
    question->hide();
    shell.setInputBlocked(false);
    question->deleteLater();
  }
  user.join();
  EXPECT_GT(questions, 5);
  program.runUntil([&] { return typedText().size() >= text.size(); });
  EXPECT_EQ(typedText(), text);
});

TEST(Keyboard, NoKeyIsLostWhenAQuestionCloses) { EXPECT_TRUE(kTypingOn.run()); }

}  // namespace
