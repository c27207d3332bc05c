#include "components/network/log_on_turns.h"

namespace network {
namespace {

constexpr std::chrono::seconds kDelayOfRefusal{1};

}  // namespace

LogOnTurns::Turn LogOnTurns::take(HostAddress address, const CXString& name, Deadline deadline) {
  CXString folded = name;
  folded.toUpper();
  Turn::Who who(address, folded.view());
  std::unique_lock guard(lock_);
  const bool isFree = changed_.wait_until(guard, deadline, [&] { return stopped_ || !taken_.contains(who); });
  if (!isFree || stopped_) return Turn(nullptr, {});
  taken_.insert(who);
  return Turn(this, std::move(who));
}

LogOnTurns::Turn::~Turn() {
  if (!turns_) return;
  const std::scoped_lock guard(turns_->lock_);
  turns_->taken_.erase(who_);
  turns_->changed_.notify_all();
}

void LogOnTurns::Turn::delayRefusal() const {
  std::unique_lock guard(turns_->lock_);
  turns_->changed_.wait_for(guard, kDelayOfRefusal, [&] { return turns_->stopped_; });
}

void LogOnTurns::stop() {
  const std::scoped_lock guard(lock_);
  stopped_ = true;
  changed_.notify_all();
}

}  // namespace network
