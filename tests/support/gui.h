// A running MDI program for tests of windows: start-up object, application and frame. It is offscreen unless
// startXDisplay was called first.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <functional>

#include "framework/app/application.h"
#include "framework/app/startup.h"
#include "framework/windows/desktop.h"
#include "framework/windows/mdi_main_window.h"
#include "platform/gui/event_loop.h"
#include "tests/support/gui_input.h"

class TestProgram {
 public:
  TestProgram() {
    setenv("QT_QPA_PLATFORM", "offscreen", 0);
    ZT_M_Commander::SwitchTarget(&application);
    frame = new ZT_MDIMainWindow(&application, {20, 20}, {760, 520}, "Test");
    application.SetMainFrameWindow(frame);
    settleEvents();
  }

  ~TestProgram() {
    const ZT_Desktop& desktop = *ZT_Desktop::Instance();
    for (const auto* list : {&desktop.GetRegularLayerList(), &desktop.GetFloatingLayerList()}) {
      while (!list->empty()) delete list->back();
    }
    settleEvents();
  }

  /// A visible child of the frame.
  template <class Window = ZT_Window>
  Window* openWindow(const CXString& title, const ZT_Size& size = {300, 200}) {
    ZT_S_WindowProperty property({ZT_ZERO_POINT, size}, kWindowLayer_Regular);
    property.positioning = kPositioning_Stagger;
    auto* window = new Window(&application, property, title);
    window->Show();
    settleEvents();
    return window;
  }

  /// Runs the application's loop until nothing more is pending.
  void handleEvents() {
    for (int step = 0; step < kMaxSteps && application.HandleNextEvent(false);) ++step;
  }

  /// Runs the application's loop until `done`; false when that takes so long that something is wrong.
  bool runUntil(const std::function<bool()>& done) {
    bool expired = false;
    gui::Timer limit([&expired] { expired = true; });
    limit.startOnce(std::chrono::minutes(2));
    while (!done() && !expired) application.HandleNextEvent(true);
    return done();
  }

 private:
  static constexpr int kMaxSteps = 50;

  ZT_Startup startup_{nullptr, u"", gui::WindowState::kNormal, true};

 public:
  ZT_Application application;
  ZT_MDIMainWindow* frame;
};

class GuiTest : public testing::Test, public TestProgram {};
