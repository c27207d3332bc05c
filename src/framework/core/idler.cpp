#include "framework/core/idler.h"

#include <algorithm>
#include <mutex>
#include <vector>

#include "framework/panes/pane.h"
#include "platform/gui/idle_timer.h"
#include "platform/gui/input.h"

namespace {

constexpr std::chrono::milliseconds kTimerPeriod{50};
constexpr int32_t kTimerID = 1;

struct Idlers {
  /// Held during the calls, so that a thread which stops an idler knows that it is not running.
  std::recursive_mutex lock;
  std::vector<ZT_M_Idler*> list;
  uint64_t changes = 0;
};

Idlers& gIdlers = *new Idlers;

void callWindowIdlers();

/// One timer serves every idler with a window, so that the program wakes once for all of them. The calls are posted
/// because a timer stands still while its callback runs, and an idler may open a dialog.
gui::IdleTimer& sharedTimer() {
  static auto* const timer = new gui::IdleTimer([] { gui::post(callWindowIdlers); });
  return *timer;
}

void callWindowIdlers() {
  const std::scoped_lock guard(gIdlers.lock);
  if (std::ranges::none_of(gIdlers.list, &ZT_M_Idler::GetIdlerWindow)) return sharedTimer().stop();
  for (ZT_M_Idler* idler : std::vector(gIdlers.list)) {
    if (std::ranges::count(gIdlers.list, idler) == 0 || !idler->GetIdlerWindow()) continue;
    const auto* pane = dynamic_cast<ZT_Pane*>(idler);
    if (pane && !(pane->IsEnabled() && pane->IsVisible())) continue;
    idler->Handle_WM_TIMER({.code = gui::MessageCode::kTimer,
                            .window = idler->GetIdlerWindow(),
                            .time = gui::messageTime(),
                            .keyState = gui::currentKeyState(),
                            .value = kTimerID});
  }
}

void startSharedTimer() {
  if (!sharedTimer().isRunning()) sharedTimer().start(kTimerPeriod);
}

}  // namespace

ZT_M_Idler::~ZT_M_Idler() {
  if (idling_) StopIdling();
}

void ZT_M_Idler::StartIdling() {
  {
    const std::scoped_lock guard(gIdlers.lock);
    if (idling_.exchange(true)) return;
    gIdlers.list.push_back(this);
    ++gIdlers.changes;
    if (const auto* pane = dynamic_cast<ZT_Pane*>(this); pane && !window_) window_ = pane->GetPlatformWindow();
    if (window_) gui::post(startSharedTimer);
  }
  StartIdlingSelf();
}

void ZT_M_Idler::StopIdling() {
  {
    const std::scoped_lock guard(gIdlers.lock);
    idling_ = false;
    std::erase(gIdlers.list, this);
    ++gIdlers.changes;
  }
  StopIdlingSelf();
}

void ZT_M_Idler::OnIdle(ZT_Event& event) {
  if (idling_ && !window_) OnIdleSelf(event);
}

gui::Result ZT_M_Idler::On_WM_TIMER(const gui::Message& message) {
  ZT_Event event(message);
  if (idling_) OnIdleSelf(event);
  return 0;
}

void ZT_M_Idler::HandleIdlers(ZT_Event& event) {
  const std::scoped_lock guard(gIdlers.lock);
  const uint64_t changes = gIdlers.changes;
  for (size_t index = 0; changes == gIdlers.changes && index < gIdlers.list.size(); ++index) {
    gIdlers.list[index]->OnIdle(event);
  }
}
