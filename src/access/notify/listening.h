// Subscribing an object to the notifications of another. Each of its interfaces is a listener of its own.
#pragma once

#include "interfaces/notify/update_source.h"
#include "platform/com/interface_ptr.h"

namespace listening {

/// False when `source` is no update source or refuses one of them.
template <class... Interfaces, class Listener>
bool start(IUnknown* source, Listener* listener) {
  const auto updates = queryInterface<IUpdateSource>(source);
  return updates && (... && SUCCEEDED(updates->addListener(Interfaces::kIID, static_cast<Interfaces*>(listener))));
}

/// Also for a listener that was never added.
template <class... Interfaces, class Listener>
void stop(IUnknown* source, Listener* listener) {
  if (const auto updates = queryInterface<IUpdateSource>(source)) {
    (updates->removeListener(static_cast<Interfaces*>(listener)), ...);
  }
}

}  // namespace listening
