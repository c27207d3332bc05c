// How the proxies of a server's managers ask their stubs.
#pragma once

#include "access/access_error.h"
#include "access/remote/client_target_list.h"
#include "base/values/pack_access.h"

namespace remote {

struct Answer {
  bool succeeded = false;
  CInterfacePtr<IPack> pack;
  CInterfacePtr<ITarget> target;

  explicit operator bool() const { return succeeded; }

  /// False when an item is missing or the request has failed.
  template <class... Items>
  bool read(Items... items) const {
    return succeeded && packs::read(pack, items...);
  }
};

struct Sending {
  bool longTask = false;  ///< Behind the server's other long tasks.
  std::optional<uint32_t> timeoutMs = std::nullopt;
  IMessageSink* caller = nullptr;
};

/// Sends a request and waits for the answer. Error 9 before the proxy has its target.
Answer ask(const CClientTargetList& proxy, int32_t code, IPack* request = nullptr, const Sending& sending = {});

}  // namespace remote
