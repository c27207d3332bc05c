#include "framework/messages/listener.h"

#include <algorithm>
#include <utility>

#include "framework/messages/broadcaster.h"

ZT_M_Listener::~ZT_M_Listener() {
  for (ZT_M_Broadcaster* broadcaster : std::exchange(broadcasters_, {})) broadcaster->RemoveListener(this);
}

void ZT_M_Listener::AddBroadcaster(ZT_M_Broadcaster* broadcaster) {
  if (broadcaster && std::ranges::count(broadcasters_, broadcaster) == 0) broadcasters_.push_back(broadcaster);
}

void ZT_M_Listener::RemoveBroadcaster(ZT_M_Broadcaster* broadcaster) { std::erase(broadcasters_, broadcaster); }
