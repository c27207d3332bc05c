#include "components/network/hub.h"

#include <algorithm>
#include <ranges>

#include "base/error/error.h"
#include "base/util/scope_guard.h"
#include "components/network/wire.h"
#include "platform/system/open_files.h"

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
  return admit(channel, {.isAdministrator = true}) && startThread(channel, std::move(read));
}

bool Hub::startGreeting(const CInterfacePtr<IChannel>& channel, Reader greet) {
  lobby_.enter(channel);
  return startThread(channel, std::move(greet));
}

bool Hub::admit(IChannel* channel, const Account& account) {
  lobby_.leave(channel);
  const std::scoped_lock guard(lock_);
  if (!running_ || channels_.size() >= maxChannels_) return false;
  if (!account.isAdministrator) {
    // People share accounts, and offices an address. But one user leaves as many places free as he has.
    const auto own = std::ranges::count(channels_ | std::views::values, account.key, &Account::key);
    if (channels_.size() + own >= maxChannels_ - maxChannels_ / kPlacesPerAdministrator) return false;
  }
  channels_.emplace(channel, account);
  return true;
}

void Hub::endAdministrators() {
  const std::scoped_lock guard(lock_);
  for (const auto& [channel, account] : channels_) {
    // Without a key it is a connection of this process to another server.
    if (account.isAdministrator && !account.key.isEmpty()) channel->close();
  }
}

void Hub::limitClients() {
  constexpr size_t kNeeded = kMaxChannels + Lobby::kCapacity + kOtherFiles;
  const size_t allowed = std::min(platform::allowOpenFiles(kNeeded), kNeeded);
  maxChannels_ = kMaxChannels * allowed / kNeeded;
  lobby_.setCapacity(Lobby::kCapacity * allowed / kNeeded);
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
    for (IChannel* channel : channels_ | std::views::keys) {
      channel->send(newMessage(Kind::kQuit).bytes());
      queryInterface<IChannel2>(channel)->closeWhenSent();
    }
    changed_.wait_until(guard, deadline, [&] { return channels_.empty(); });
    for (IChannel* channel : channels_ | std::views::keys) channel->close();
  }
  lobby_.closeAll();
  logOnTurns.stop();
  standIn.stop();
  readers_.stop();
  dispatchers.stop();
}

}  // namespace network
