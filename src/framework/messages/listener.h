// Receives the messages of the broadcasters that it was added to, and leaves them when it is destroyed. Main thread
// only.
#pragma once

#include <vector>

#include "framework/messages/message.h"

class ZT_M_Broadcaster;

class ZT_M_Listener {
 public:
  ZT_M_Listener() = default;
  ZT_M_Listener(const ZT_M_Listener&) = delete;
  ZT_M_Listener& operator=(const ZT_M_Listener&) = delete;
  virtual ~ZT_M_Listener();

  virtual void ListenForMessage(ZT_Message& message) = 0;

  /// These keep only this side of the link; ZT_M_Broadcaster::AddListener and RemoveListener keep both.
  void AddBroadcaster(ZT_M_Broadcaster* broadcaster);
  void RemoveBroadcaster(ZT_M_Broadcaster* broadcaster);

 protected:
  const std::vector<ZT_M_Broadcaster*>& GetBroadcastersList() const { return broadcasters_; }

 private:
  std::vector<ZT_M_Broadcaster*> broadcasters_;
};
