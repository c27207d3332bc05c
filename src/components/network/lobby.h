// The connections of a server whose clients have not logged on yet. They are few, so that silent ones cannot keep
// others out: where too many wait, the one that came first has to go. Safe to call from any thread.
#pragma once

#include <deque>
#include <mutex>

#include "components/network/transport.h"
#include "platform/com/interface_ptr.h"

namespace network {

class Lobby {
 public:
  static constexpr size_t kCapacity = 500;

  /// To be called before the first client comes. At most the number above.
  void setCapacity(size_t capacity) { capacity_ = capacity; }

  /// Closes another channel when there are too many, from that address or at all.
  void enter(const CInterfacePtr<IChannel>& channel);
  void leave(IChannel* channel);
  void closeAll();

 private:
  struct Guest {
    CInterfacePtr<IChannel> channel;
    HostAddress address = 0;
  };

  size_t capacity_ = kCapacity;
  std::mutex lock_;
  std::deque<Guest> guests_;
};

}  // namespace network
