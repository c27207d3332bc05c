/*
 * Repeats a log-on in the background until it succeeds, is refused, runs out of time or is told to
 * stop. The work holds the result and the refusal flag by shared pointers of its own, so both stay
 * valid for as long as it runs.
 */
#include "apps/folionix/shell/reconnection.h"

#include "base/error/error.h"

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::chrono::minutes kPatience{1};
/// A quit program waits for the end of one.
constexpr std::chrono::seconds kLongestAttempt{5};
constexpr uint32_t kPauseMs = 1000;

CRefPtr<CServer> logOnAgain(CServer& latest, bool* wasRefused) {
  const auto limit = Clock::now() + kPatience;
  CRefPtr<CServer> server;
  while (!latest.logOnAgain(kLongestAttempt, server.out())) {
    *wasRefused = CServer::wasLogOnRefused();
    uerIgnoreError();
    // Checked only after an attempt, so there is at least one.
    if (*wasRefused || Clock::now() >= limit || CZthThread::currentThread()->stopRequested()) break;
    CZthThread::sleepMilliSecs(kPauseMs);
  }
  return server;
}

}  // namespace

Reconnection::Reconnection(CServer& lost, CServer& latest)
    : lost_(&lost),
      logOn_([latest = CRefPtr<CServer>(&latest), server = server_,
              refused = wasRefused_] { *server = logOnAgain(*latest.get(), refused.get()); },
             [] {}) {}
