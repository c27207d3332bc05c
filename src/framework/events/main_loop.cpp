/*
 * Ties the action queue to the event loop: a wake-up posts a run of the queue, so actions are
 * carried out between other events.
 */
#include "framework/events/main_loop.h"

#include <utility>

#include "base/thread/main_thread.h"
#include "base/thread/thread_action.h"
#include "platform/gui/application.h"
#include "platform/gui/event_loop.h"

namespace framework {
namespace {

bool gConnected = false;

void scheduleActions() { gui::post(runMainThreadActions); }

}  // namespace

void connectMainLoop() {
  if (std::exchange(gConnected, true)) return;
  if (cthGetMainThreadID() == 0) cthInit();
  gui::ensureApplication();
  setMainLoopHooks({.wake = scheduleActions, .dispatchEvents = [] { gui::processEvents(false); }});
  scheduleActions();  // For what was queued before.
}

void disconnectMainLoop() {
  if (std::exchange(gConnected, false)) setMainLoopHooks({});
}

void postAction(std::unique_ptr<CThreadAction> action) {
  // Released before the call, because an accepted action deletes itself, perhaps before the call
  // returns. Only a refused one is still ours.
  CThreadAction* handedOver = action.release();
  if (!handedOver->executeInMainThreadInternal()) delete handedOver;
}

}  // namespace framework
