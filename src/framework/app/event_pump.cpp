#include "framework/app/event_pump.h"

#include "base/util/scope_guard.h"
#include "framework/app/application.h"

namespace {

bool gPumping = false;
bool gUpdating = false;

}  // namespace

void pumpEvents() {
  constexpr int kMaxSteps = 10;
  ZT_Application* application = ZT_Application::Instance();
  if (gPumping || !application) return;
  const ScopedValue inPump(gPumping, true);
  for (int step = 0; step < kMaxSteps && application->HandleNextEvent(false);) ++step;
}

void pumpEventsAfter(const std::function<bool()>& update) {
  const ScopedValue inUpdate(gUpdating, true);
  if (update()) pumpEvents();
}

bool isInOperation() { return gPumping || gUpdating; }
