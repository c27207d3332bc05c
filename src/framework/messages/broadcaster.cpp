#include "framework/messages/broadcaster.h"

#include <algorithm>

#include "framework/messages/listener.h"

// The optimiser does not see that a Broadcast unlinks itself unless its broadcaster has died.
#if !defined(__clang__)
#pragma GCC diagnostic ignored "-Wdangling-pointer"
#endif

/// A broadcast under way. Broadcasts nest, and each must hear of removals and of the broadcaster's death.
struct ZT_M_Broadcaster::Broadcast {
  explicit Broadcast(ZT_M_Broadcaster* from) : broadcaster(from), outer(from->innermostBroadcast_) {
    from->innermostBroadcast_ = this;
  }
  Broadcast(const Broadcast&) = delete;
  ~Broadcast() {
    if (broadcaster) broadcaster->innermostBroadcast_ = outer;
  }

  ZT_M_Broadcaster* broadcaster;
  Broadcast* outer;
  size_t next = 0;
};

ZT_M_Broadcaster::~ZT_M_Broadcaster() {
  for (Broadcast* broadcast = innermostBroadcast_; broadcast; broadcast = broadcast->outer) {
    broadcast->broadcaster = nullptr;
  }
  for (ZT_M_Listener* listener : listeners_) listener->RemoveBroadcaster(this);
}

void ZT_M_Broadcaster::AddListener(ZT_M_Listener* listener) {
  if (!listener || std::ranges::count(listeners_, listener) != 0) return;
  // With the room made first, a failure cannot leave one side linked.
  listeners_.reserve(listeners_.size() + 1);
  listener->AddBroadcaster(this);
  listeners_.push_back(listener);
}

void ZT_M_Broadcaster::RemoveListener(ZT_M_Listener* listener) {
  const auto found = std::ranges::find(listeners_, listener);
  if (found == listeners_.end()) return;
  const auto position = static_cast<size_t>(found - listeners_.begin());
  listeners_.erase(found);
  listener->RemoveBroadcaster(this);
  for (Broadcast* broadcast = innermostBroadcast_; broadcast; broadcast = broadcast->outer) {
    if (broadcast->next > position) --broadcast->next;
  }
}

void ZT_M_Broadcaster::BroadcastMessage(ZT_Message& message) {
  Broadcast broadcast(this);
  while (broadcast.broadcaster && broadcast.next < listeners_.size()) {
    ZT_M_Listener* listener = listeners_[broadcast.next++];
    const bool last = broadcast.next == listeners_.size();
    listener->ListenForMessage(message);
    if (last) return;
  }
}
