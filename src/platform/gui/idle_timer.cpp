#include "platform/gui/idle_timer.h"

#include <QScopeGuard>
#include <QScopedValueRollback>
#include <algorithm>
#include <utility>
#include <vector>

namespace gui {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr auto kRestingPeriod = 1000ms;

std::vector<IdleTimer*> gRunning;
Clock::time_point gLastActivity;
bool gIsResting = false;
thread_local bool gInCallback = false;

std::chrono::milliseconds untilNextFullSecond() {
  const auto now = std::chrono::floor<std::chrono::milliseconds>(Clock::now().time_since_epoch());
  return kRestingPeriod - now % kRestingPeriod;
}

}  // namespace

IdleTimer::IdleTimer(std::function<void()> callback) : callback_(std::move(callback)) {}

void IdleTimer::start(std::chrono::milliseconds period) {
  if (!isRunning()) gRunning.push_back(this);
  period_ = period;
  schedule();
}

void IdleTimer::stop() {
  std::erase(gRunning, this);
  timer_.stop();
}

bool IdleTimer::isRunning() const { return std::ranges::count(gRunning, this) > 0; }

void IdleTimer::call() {
  const auto goOn = qScopeGuard([this, calling = calling_] {
    *calling = false;
    if (std::ranges::count(gRunning, this) > 0) schedule();
  });
  const QScopedValueRollback inCallback(gInCallback, true);
  *calling_ = true;
  callback_();
}

void IdleTimer::schedule() {
  if (*calling_) return;
  gIsResting = Clock::now() - gLastActivity >= kRestingPeriod;
  timer_.startOnce(gIsResting ? std::max(period_, untilNextFullSecond()) : period_);
}

void IdleTimer::noteActivity() {
  gLastActivity = Clock::now();
  if (!std::exchange(gIsResting, false)) return;
  for (IdleTimer* timer : gRunning) timer->schedule();
}

bool IdleTimer::isInCallback() { return gInCallback; }

}  // namespace gui
