/*
 * Gathers changes to records in `add` and sends them as one group in `finish`, which also runs in
 * the destructor. `waiting_` and `requests_` grow in step, so an index finds the step of a failed
 * request. Collectors nest through a thread-local pointer and must end in reverse order on their
 * own thread.
 */
#include "base/thread/changes_together.h"

#include <algorithm>
#include <utility>

#include "interfaces/network/target.h"

static thread_local ChangesTogether* t_current = nullptr;

ChangesTogether::ChangesTogether() : outer_(std::exchange(t_current, this)) {}

ChangesTogether::~ChangesTogether() {
  finish();
  t_current = outer_;
}

ChangesTogether* ChangesTogether::current() { return t_current; }

bool ChangesTogether::add(ITarget* target, uint32_t timeoutMs, int32_t recordID, int32_t code,
                          const CInterfacePtr<IPack>& request) {
  const auto group = queryInterface<IRequestGroup>(target);
  if (atOnce_ > 0 || !group || !request) return false;
  // The server may handle them in any order.
  if (group != group_ || std::ranges::count(waiting_, recordID, &Waiting::recordID) > 0) finish();
  group_ = group;
  timeoutMs_ = timeoutMs;
  waiting_.push_back({step_, recordID});
  requests_.push_back({.code = code, .request = request});
  return true;
}

void ChangesTogether::finish() {
  if (waiting_.empty()) return;
  // Emptied before sending, so an `add` during the send starts a new batch.
  const auto group = std::exchange(group_, nullptr);
  const auto waiting = std::exchange(waiting_, {});
  auto requests = std::exchange(requests_, {});
  const SavedError failure = SavedError::of([&] { group->sendAll(requests, timeoutMs_); });
  for (size_t index = 0; index < requests.size(); ++index) {
    const GroupedRequest& request = requests[index];
    if (request.succeeded) continue;
    // A request without an error of its own gets that of the whole send.
    failures_.push_back({waiting[index].step, request.failure ? request.failure : failure});
  }
}

std::vector<ChangesTogether::Failure> ChangesTogether::takeFailures() { return std::exchange(failures_, {}); }

ChangesTogether::AtOnce::AtOnce(bool needed) : needed_(needed && t_current) {
  if (needed_) ++t_current->atOnce_;
}

ChangesTogether::AtOnce::~AtOnce() {
  if (needed_) --t_current->atOnce_;
}
