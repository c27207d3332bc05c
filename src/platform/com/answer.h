#pragma once

#include <utility>

#include "platform/com/hresult.h"

/// The whole body of a getter that cannot fail.
template <class T, class Value>
HRESULT answer(T* result, Value&& value) {
  if (!result) return E_POINTER;
  *result = std::forward<Value>(value);
  return S_OK;
}
