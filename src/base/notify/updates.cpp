/*
 * Keeps pairs of context and callback in one list and calls them for each broadcast. Installing,
 * removing and broadcasting hold the same lock, so a removal on another thread waits for a running
 * broadcast to end. The lock is recursive because callbacks may come back in on the same thread.
 */
#include "base/notify/updates.h"

#include <chrono>

#include "base/containers/list_of.h"
#include "base/thread/locks.h"

namespace {

using Clock = std::chrono::steady_clock;
constexpr auto kThrottleInterval = std::chrono::milliseconds(10);

struct Subscription {
  void* context;
  UpdateCallback callback;

  bool operator==(const Subscription&) const = default;
};

struct Updates {
  CZthRecursiveLock lock;
  CListOf<Subscription> subscriptions;
  Clock::time_point lastThrottled = Clock::now();
};

/// Never destroyed: subscribers may still leave while the process ends.
Updates& updates() {
  static auto* instance = new Updates;
  return *instance;
}

}  // namespace

bool umsInit() {
  updates();
  return true;
}

void umsExit() {
  const std::scoped_lock guard(updates().lock);
  updates().subscriptions.removeAll();
}

bool umsInstall(void* context, UpdateCallback callback) {
  const std::scoped_lock guard(updates().lock);
  return updates().subscriptions.append({context, callback});
}

bool umsRemove(void* context, UpdateCallback callback) {
  const std::scoped_lock guard(updates().lock);
  return updates().subscriptions.removeItem({context, callback});
}

void umsDoUpdate(int32_t kind, intptr_t value) {
  Updates& all = updates();
  const std::scoped_lock guard(all.lock);
  const bool throttled = kind == update_kind::kThrottled;
  // A throttled update that comes too early is dropped, not postponed; exactly 10 ms is still too
  // early.
  if (throttled && Clock::now() - all.lastThrottled <= kThrottleInterval) return;

  // Callbacks may change the list: whoever has left is not called, and nobody else is passed over for it.
  const CListOf<Subscription> audience = all.subscriptions;
  for (const Subscription& subscription : audience) {
    if (subscription.callback && all.subscriptions.contains(subscription)) {
      subscription.callback(subscription.context, kind, value);
    }
  }
  // The interval counts from the end of the callbacks, so slow ones do not use it up.
  if (throttled) all.lastThrottled = Clock::now();
}
