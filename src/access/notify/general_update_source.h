// The registry behind an IUpdateSource: for each notification interface that its owner sends, who listens to it.
//
// Safe to call from any thread. It keeps its listeners alive, and calls and releases them outside its lock, so one may
// be called once more after it was removed.
#pragma once

#include <algorithm>
#include <cstring>
#include <map>
#include <mutex>
#include <vector>

#include "access/remote/remote_error.h"
#include "platform/com/interface_ptr.h"

class CGeneralUpdateSource {
 public:
  using Listeners = std::vector<CInterfacePtr<IUnknown>>;

  void declareNotification(const IID& iid);
  /// A listener that is added twice is called twice.
  bool addListener(const IID& iid, IUnknown* listener);
  /// Takes out one registration of this very pointer, if it has any.
  bool removeListener(IUnknown* listener);

  /// In the order of their registration.
  Listeners getListeners(const IID& iid) const;
  int32_t getListenerCount() const;

  /// Stops at the first listener that fails.
  template <class Interface, class... Parameters, class... Arguments>
  HRESULT relay(HRESULT (Interface::*event)(Parameters...), const Arguments&... arguments) const {
    for (const auto& entry : getListeners(Interface::kIID)) {
      const auto listener = entry.template as<Interface>();
      if (!listener) return fail(RemoteError::kMissingInterface);
      if (FAILED((listener.get()->*event)(arguments...))) return E_FAIL;
    }
    return S_OK;
  }

 private:
  struct ByBytes {
    bool operator()(const IID& left, const IID& right) const { return std::memcmp(&left, &right, sizeof(IID)) < 0; }
  };

  mutable std::mutex lock_;
  std::map<IID, Listeners, ByBytes> listeners_;
};
