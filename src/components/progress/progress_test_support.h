// For tests of what a user does while an operation shows how far it has come.
#pragma once

#include <thread>

#include "base/com/registry.h"
#include "components/progress/progress_window.h"
#include "framework/events/event.h"
#include "interfaces/values/progress.h"
#include "tests/support/program_with_user.h"

namespace progress_testing {

/// Notes what comes to it.
struct Desk : ZT_Window {
  using ZT_Window::ZT_Window;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override {
    if (event.IsCharacter()) done += static_cast<char>(key);
    return true;
  }
  std::string done;
  bool isOperating = false;
};

/// `Window` is the desk that the test needs.
template <class Window>
class DuringProgress : public GuiTestWithUser {
 protected:
  static void advance(IProgress* progress, int steps = 5) {
    for (int step = 0; step < steps; ++step) {
      std::this_thread::sleep_for(std::chrono::milliseconds(40));
      progress->addValue(1);
    }
  }

  /// Has the user do `input` during an operation, and answers what has come of it when that is over.
  std::string afterOperation(const std::function<void()>& input, bool withDialog = true, int steps = 5) {
    desk = openWindow<Window>("Desk");
    desk->GetShell()->activate();
    handleEvents();
    desk->isOperating = true;
    auto progress = createInstance<IProgress>(CLSID_ProgressDialog);
    progress->init(nullptr, true, true);
    if (withDialog) progress->setValue(kProgressShowNow);
    input();
    if (!withDialog) progress->setValue(kProgressShowNow);
    advance(progress, steps);
    progress->isCancelled(&isCancelled);
    progress = nullptr;
    desk->isOperating = false;
    desk->SetInputBlocked(false);
    // There is no window manager to give the keyboard back.
    frame->GetShell()->activate();
    handleEvents();
    ZT_M_Commander::SwitchTarget(desk);
    typeText(u".");
    EXPECT_TRUE(runUntil([&] { return desk->done.ends_with('.'); }));
    const std::string done = desk->done;
    delete desk;
    desk = nullptr;
    return done;
  }

  Window* desk = nullptr;
  bool isCancelled = false;
};

}  // namespace progress_testing
