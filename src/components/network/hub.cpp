#include "components/network/hub.h"

#include "base/util/scope_guard.h"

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

bool Hub::startReading(const CInterfacePtr<IChannel>& channel, std::function<void()> read) {
  return admit(channel) && startThread(channel, std::move(read));
}

bool Hub::startGreeting(const CInterfacePtr<IChannel>& channel, std::function<void()> greet) {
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

bool Hub::startThread(const CInterfacePtr<IChannel>& channel, std::function<void()> read) {
  const auto forget = [this, channel] {
    channel->close();
    lobby_.leave(channel);
    const std::scoped_lock guard(lock_);
    channels_.erase(channel);
    changed_.notify_all();
  };
  const bool started = readers_.submit([forget, read = std::move(read)] {
    const ScopeGuard finish(forget);
    read();
  });
  if (!started) forget();
  return started;
}

void Hub::noteHandled() {
  const std::scoped_lock guard(lock_);
  handled_ = true;
  changed_.notify_all();
}

bool Hub::waitForHandled(std::chrono::milliseconds timeout) {
  std::unique_lock guard(lock_);
  changed_.wait_for(guard, timeout, [&] { return handled_ || !running_; });
  return std::exchange(handled_, false);
}

void Hub::stop(Deadline deadline) {
  decltype(serverObjects_) released;
  {
    std::unique_lock guard(lock_);
    running_ = false;
    changed_.notify_all();
    released.swap(serverObjects_);
    for (IChannel* channel : channels_) queryInterface<IChannel2>(channel)->closeWhenSent();
    changed_.wait_until(guard, deadline, [&] { return channels_.empty(); });
    for (IChannel* channel : channels_) channel->close();
  }
  lobby_.closeAll();
  logOnTurns.stop();
  readers_.stop();
  dispatchers.stop();
}

}  // namespace network
