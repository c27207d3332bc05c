// Notes that a catalog of a collection has closed by itself, for the main thread to see to when it has time. Safe to
// call from any thread.
#pragma once

#include <atomic>

#include "interfaces/notify/super_collection_events.h"
#include "platform/com/com_object.h"

class ClosingWatch final : public ComObject<INotifyClosingSC> {
 public:
  HRESULT hasClosed(int32_t) override {
    closed_ = true;
    return S_OK;
  }
  /// Whether one has since the last call.
  bool take() { return closed_.exchange(false); }

 private:
  std::atomic<bool> closed_ = false;
};
