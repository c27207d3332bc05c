#include "components/network/hub.h"

#include "base/error/error.h"
#include "base/util/scope_guard.h"
#include "components/network/wire.h"

namespace network {

CInterfacePtr<IUnknown> Hub::manager() {
  const std::scoped_lock guard(lock_);
  return running_ ? findManager_() : nullptr;
}

void Hub::setServerObject(const CLSID& serverClass, CInterfacePtr<IMessageSink> sink) {
  const std::scoped_lock guard(lock_);
  if (running_) std::swap(serverObjects_[serverClass], sink);
}

CInterfacePtr<IMessageSink> Hub::serverObject(const CLSID& serverClass) {
  const std::scoped_lock guard(lock_);
  const auto found = serverObjects_.find(serverClass);
  return found == serverObjects_.end() ? nullptr : found->second;
}

bool Hub::startReading(const CInterfacePtr<IChannel>& channel, Reader read) {
  return admit(channel) && startThread(channel, std::move(read));
}

bool Hub::startGreeting(const CInterfacePtr<IChannel>& channel, Reader greet) {
  lobby_.enter(channel);
  return startThread(channel, std::move(greet));
}

bool Hub::admit(IChannel* channel) {
  lobby_.leave(channel);
  const std::scoped_lock guard(lock_);
  if (!running_ || channels_.size() >= kMaxChannels) return false;
  channels_.insert(channel);
  return true;
}

void Hub::forget(const CInterfacePtr<IChannel>& channel) {
  channel->close();
  lobby_.leave(channel);
  const std::scoped_lock guard(lock_);
  channels_.erase(channel);
  changed_.notify_all();
}

std::function<void()> Hub::readingJob(const CInterfacePtr<IChannel>& channel, Reader read) {
  return [this, channel, read = std::move(read)] {
    bool othersReadOn = false;
    const ScopeGuard finish([&] {
      if (!othersReadOn) forget(channel);
    });
    othersReadOn = read();
  };
}

bool Hub::startThread(const CInterfacePtr<IChannel>& channel, Reader read) {
  const bool started = readers_.submit(readingJob(channel, std::move(read)));
  if (!started) forget(channel);
  return started;
}

void Hub::readOn(const CInterfacePtr<IChannel>& channel, Reader read) {
  const auto job = readingJob(channel, std::move(read));
  if (!readers_.submit(job)) job();
}

void Hub::bookTime() {
  const auto now = Clock::now();
  const auto passed = now - std::exchange(booked_, now);
  wholeTime_ += passed;
  if (beingHandled_ > 0) busyTime_ += passed;
}

void Hub::noteHandling() {
  if (idle) idle->noteActivity();
  const std::scoped_lock guard(lock_);
  bookTime();
  ++beingHandled_;
}

void Hub::noteHandled() {
  const std::scoped_lock guard(lock_);
  bookTime();
  --beingHandled_;
  handled_ = true;
  changed_.notify_all();
}

double Hub::takeActivity() {
  const std::scoped_lock guard(lock_);
  bookTime();
  const double busy = std::exchange(busyTime_, {}).count();
  const double whole = std::exchange(wholeTime_, {}).count();
  return whole > 0 ? busy / whole : 0;
}

bool Hub::waitForHandled(std::chrono::milliseconds timeout) {
  std::unique_lock guard(lock_);
  changed_.wait_for(guard, timeout, [&] { return handled_ || !running_; });
  return std::exchange(handled_, false);
}

void Hub::stop(Deadline deadline) {
  giveUpRequests();
  decltype(serverObjects_) released;
  {
    std::unique_lock guard(lock_);
    running_ = false;
    changed_.notify_all();
    released.swap(serverObjects_);
    const ErrorSilencer somePeersHaveGone;
    for (IChannel* channel : channels_) {
      channel->send(newMessage(Kind::kQuit).bytes());
      queryInterface<IChannel2>(channel)->closeWhenSent();
    }
    changed_.wait_until(guard, deadline, [&] { return channels_.empty(); });
    for (IChannel* channel : channels_) channel->close();
  }
  lobby_.closeAll();
  logOnTurns.stop();
  standIn.stop();
  readers_.stop();
  dispatchers.stop();
}

}  // namespace network
