#include "framework/app/event_pump.h"

#include "base/util/scope_guard.h"
#include "framework/app/application.h"

void pumpEvents() {
  constexpr int kMaxSteps = 10;
  static bool pumping = false;
  ZT_Application* application = ZT_Application::Instance();
  if (pumping || !application) return;
  const ScopedValue inPump(pumping, true);
  for (int step = 0; step < kMaxSteps && application->HandleNextEvent(false);) ++step;
}
