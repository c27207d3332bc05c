// Sends messages to listeners, in the order in which they were added. Neither side owns the other, and whichever is
// destroyed first unlinks itself, also in the middle of a broadcast. Main thread only.
#pragma once

#include <cstddef>
#include <vector>

#include "framework/messages/message.h"

class ZT_M_Listener;

class ZT_M_Broadcaster {
 public:
  ZT_M_Broadcaster() = default;
  ZT_M_Broadcaster(const ZT_M_Broadcaster&) = delete;
  ZT_M_Broadcaster& operator=(const ZT_M_Broadcaster&) = delete;
  virtual ~ZT_M_Broadcaster();

  void AddListener(ZT_M_Listener* listener);
  void RemoveListener(ZT_M_Listener* listener);

  /// A listener added meanwhile is called too, unless it was added during the call of the last one.
  void BroadcastMessage(ZT_Message& message);
  void BroadcastMessage(ZT_Message&& message) { BroadcastMessage(message); }

 protected:
  const std::vector<ZT_M_Listener*>& GetListernsList() const { return listeners_; }

 private:
  struct Broadcast;

  std::vector<ZT_M_Listener*> listeners_;
  Broadcast* innermostBroadcast_ = nullptr;
};
