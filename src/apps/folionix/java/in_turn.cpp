#include "apps/folionix/java/in_turn.h"

#include <chrono>
#include <memory>

#include "framework/app/event_pump.h"
#include "framework/windows/desktop.h"
#include "platform/gui/event_loop.h"

namespace {

constexpr std::chrono::milliseconds kPause{100};

bool isBusy() { return isInOperation() || ZT_Desktop::Instance()->HasModalScope(); }

}  // namespace

void doInTurn(std::function<void()> action) {
  if (!isBusy()) return action();
  const auto timer = std::make_shared<std::unique_ptr<gui::Timer>>();
  *timer = std::make_unique<gui::Timer>([timer, action = std::move(action)] {
    if (isBusy()) return;
    timer->reset();
    action();
  });
  (*timer)->start(kPause);
}
