// IUpdateSource for an owner of several listener lists that knows its listeners by the very pointer that it was given.
#pragma once

#include "access/notify/update_sources.h"

namespace listening {

template <class Interface>
HRESULT addExactly(IUnknown* listener, UpdateSrc<Interface>& list) {
  const auto typed = queryInterface<Interface>(listener);
  if (!typed) return E_NOINTERFACE;
  // Under another pointer it could never be removed again.
  return typed.get() == listener ? list.addListener(typed) : S_OK;
}

/// E_NOINTERFACE when no list serves `iid`, or the listener lacks that interface.
template <class... Interfaces>
HRESULT add(const IID& iid, IUnknown* listener, UpdateSrc<Interfaces>&... lists) {
  HRESULT result = E_NOINTERFACE;
  ((result = iid == Interfaces::kIID ? addExactly(listener, lists) : result), ...);
  return result;
}

}  // namespace listening
