#include "platform/system/stop_signals.h"

#include <fcntl.h>
#include <unistd.h>

#include <array>
#include <csignal>
#include <map>
#include <utility>

#include "platform/system/errno_keeper.h"

namespace platform {
namespace {

constexpr char kSignal = 's';
constexpr char kEnd = 'e';

/// Open until the process ends, since a handler may still be running when its object has gone.
std::array<int, 2> gPipe{-1, -1};
std::map<int, struct sigaction> gFormerActions;

void send(char word) {
  const ErrnoKeeper keep;
  static_cast<void>(!write(gPipe[1], &word, 1));
}

}  // namespace

StopSignals::StopSignals(std::function<void()> onSignal) {
  if (gPipe[0] < 0 && pipe2(gPipe.data(), O_CLOEXEC) != 0) return;
  listener_ = std::jthread([onSignal = std::move(onSignal)] {
    for (char word = 0; retryInterrupted([&] { return read(gPipe[0], &word, 1); }) == 1 && word == kSignal;) onSignal();
  });
  struct sigaction action {};
  action.sa_handler = [](int) { send(kSignal); };
  action.sa_flags = SA_RESTART;
  for (const int signal : {SIGTERM, SIGINT, SIGHUP}) {
    struct sigaction former {};
    if (sigaction(signal, nullptr, &former) != 0 || former.sa_handler == SIG_IGN) continue;
    sigaction(signal, &action, nullptr);
    gFormerActions.emplace(signal, former);
  }
}

StopSignals::~StopSignals() {
  for (const auto& [signal, former] : std::exchange(gFormerActions, {})) sigaction(signal, &former, nullptr);
  if (listener_.joinable()) send(kEnd);
}

}  // namespace platform
