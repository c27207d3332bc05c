// The listeners of one engine object, which holds its source as a member and passes its IUpdateSource calls on.
//
//   source_.broadcast(&INotifyTableLayout::fieldAdded, field);
//
// Safe to call from any thread. Listeners are called outside the source's lock, so they may add and remove listeners;
// that takes effect with the next broadcast. The source keeps a listener alive until it is removed.
#pragma once

#include <functional>
#include <initializer_list>
#include <shared_mutex>

#include "base/notify/indexed_interface_list.h"
#include "interfaces/notify/update_source.h"

class CAbstractUpdateSource {
 public:
  explicit CAbstractUpdateSource(std::initializer_list<IID> offeredInterfaces);

  /// Error 8029 for an interface that is not offered, and 8010 for a listener that lacks it.
  bool addListener(const IID& iid, IUnknown* listener);
  /// Removes one registration of that pointer, if there is any.
  bool removeListener(IUnknown* listener);
  bool hasListeners(const IID& iid) const { return listenersOf(iid) != nullptr; }

  /// What the listeners answer is ignored. One that no longer offers the interface ends the broadcast with error 8016.
  template <class Interface, class... Parameters, class... Arguments>
  bool broadcast(HRESULT (Interface::*event)(Parameters...), const Arguments&... arguments) const {
    const auto listeners = listenersOf(Interface::kIID);
    return !listeners || callEach(*listeners, Interface::kIID,
                                  [&](void* listener) { (static_cast<Interface*>(listener)->*event)(arguments...); });
  }

 private:
  std::shared_ptr<const CIndexedInterfaceList::List> listenersOf(const IID& iid) const;
  static bool callEach(const CIndexedInterfaceList::List& listeners, const IID& iid,
                       const std::function<void(void*)>& call);

  mutable std::shared_mutex lock_;
  CIndexedInterfaceList listeners_;
};
