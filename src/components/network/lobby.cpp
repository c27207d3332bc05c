#include "components/network/lobby.h"

#include <algorithm>

namespace network {
namespace {

/// The workers of one program log on at the same time, and several users may share an address.
constexpr size_t perAddress(size_t capacity) { return capacity * 3 / 10; }

}  // namespace

void Lobby::enter(const CInterfacePtr<IChannel>& channel) {
  Endpoint peer;
  channel.as<IChannel2>()->getPeer(&peer);

  Guest leaving;
  const std::scoped_lock guard(lock_);
  const auto isNeighbour = [&](const Guest& guest) { return guest.address == peer.address; };
  auto first = guests_.end();
  if (static_cast<size_t>(std::ranges::count_if(guests_, isNeighbour)) >= perAddress(capacity_)) {
    first = std::ranges::find_if(guests_, isNeighbour);
  } else if (guests_.size() >= capacity_) {
    first = guests_.begin();
  }
  if (first != guests_.end()) {
    first->channel->close();
    leaving = std::move(*first);
    guests_.erase(first);
  }
  guests_.push_back({channel, peer.address});
}

void Lobby::leave(IChannel* channel) {
  Guest leaving;
  const std::scoped_lock guard(lock_);
  const auto found = std::ranges::find_if(guests_, [&](const Guest& guest) { return guest.channel == channel; });
  if (found == guests_.end()) return;
  leaving = std::move(*found);
  guests_.erase(found);
}

void Lobby::closeAll() {
  const std::scoped_lock guard(lock_);
  for (const Guest& guest : guests_) guest.channel->close();
}

}  // namespace network
