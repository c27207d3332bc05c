#include "access/assets/common/update_src_activity.h"

namespace {

constexpr double kSecondsBetweenBroadcasts = 1;

}  // namespace

HRESULT CUpdateSrcActivity::AddListener(INotifyActivity* listener) {
  if (!listener) return E_FAIL;
  const std::scoped_lock guard(lock_);
  listeners_.emplace_back(listener);
  return S_OK;
}

HRESULT CUpdateSrcActivity::RemoveListener(INotifyActivity* listener) {
  CInterfacePtr<INotifyActivity> releasedOutsideLock;
  const std::scoped_lock guard(lock_);
  const auto found = std::ranges::find(listeners_, listener, &CInterfacePtr<INotifyActivity>::get);
  if (found == listeners_.end()) return E_FAIL;
  releasedOutsideLock = *found;
  listeners_.erase(found);
  return S_OK;
}

CUpdateSrcActivity::Listeners CUpdateSrcActivity::GetListeners() const {
  const std::scoped_lock guard(lock_);
  return listeners_;
}

bool CUpdateSrcActivity::takeTurn() {
  const std::scoped_lock guard(lock_);
  const double now = clock_();
  if (now - lastBroadcast_ < kSecondsBetweenBroadcasts) return false;
  lastBroadcast_ = now;
  return true;
}

void CUpdateSrcActivity::Notify(IConnectionMgrServices* source) {
  if (!takeTurn()) return;
  const Listeners listeners = GetListeners();
  double activity = 0;
  if (listeners.empty() || FAILED(source->getActivity(&activity))) return;
  for (const auto& listener : listeners) listener->activityChanged(activity);
}
