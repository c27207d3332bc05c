// Passes an activity value on to its listeners, at most once a second. Safe to call from any thread; listeners are
// called outside the lock.
#pragma once

#include <functional>
#include <mutex>
#include <vector>

#include "base/time/time_value.h"
#include "interfaces/network/connection_manager.h"
#include "interfaces/notify/activity.h"
#include "platform/com/interface_ptr.h"

class CUpdateSrcActivity {
 public:
  using Listeners = std::vector<CInterfacePtr<INotifyActivity>>;

  /// The clock tells seconds.
  explicit CUpdateSrcActivity(std::function<double()> clock = oiuCurrentPreciseTime)
      : clock_(std::move(clock)), lastBroadcast_(clock_()) {}

  HRESULT AddListener(INotifyActivity* listener);
  HRESULT RemoveListener(INotifyActivity* listener);
  Listeners GetListeners() const;
  void Notify(IConnectionMgrServices* source);

 private:
  bool takeTurn();

  const std::function<double()> clock_;
  mutable std::mutex lock_;
  Listeners listeners_;
  double lastBroadcast_;
};
