// Keeps what a broadcaster sends, for tests.
#pragma once

#include <algorithm>
#include <vector>

#include "framework/messages/broadcaster.h"
#include "framework/messages/listener.h"

struct MessageLog : ZT_M_Listener {
  explicit MessageLog(ZT_M_Broadcaster& broadcaster) { broadcaster.AddListener(this); }
  void ListenForMessage(ZT_Message& message) override { messages.push_back(message); }
  ptrdiff_t count(int32_t message) const { return std::ranges::count(messages, message, &ZT_Message::GetMessage); }

  std::vector<ZT_Message> messages;
};
