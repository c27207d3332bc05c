#include "framework/app/event_pump.h"

#include "base/error/error_state.h"
#include "base/util/scope_guard.h"
#include "framework/app/application.h"

namespace {

bool gPumping = false;
bool gUpdating = false;

/// What goes wrong with the user's own commands is told at once, and is none of the operation's errors.
class UsersErrors {
 public:
  UsersErrors() : pending_(SavedError::take()) {
    uerGetLSErrorData(&settings_);
    const uerLSErrorData atOnce;
    uerSetLSErrorData(&atOnce);
  }
  UsersErrors(const UsersErrors&) = delete;
  UsersErrors& operator=(const UsersErrors&) = delete;
  ~UsersErrors() {
    uerIgnoreError();
    pending_.restore();
    uerSetLSErrorData(&settings_);
  }

 private:
  const SavedError pending_;  ///< Of the operation, like its settings.
  uerLSErrorData settings_;
};

}  // namespace

void pumpEvents() {
  constexpr int kMaxSteps = 10;
  ZT_Application* application = ZT_Application::Instance();
  if (gPumping || !application) return;
  const ScopedValue inPump(gPumping, true);
  const UsersErrors toldAtOnce;
  for (int step = 0; step < kMaxSteps && application->HandleNextEvent(false);) ++step;
}

void pumpEventsAfter(const std::function<bool()>& update) {
  const ScopedValue inUpdate(gUpdating, true);
  if (update()) pumpEvents();
}

bool isInOperation() { return gPumping || gUpdating; }
