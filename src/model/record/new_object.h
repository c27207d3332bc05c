// Makes an object of the model and hands it out only once it is whole.
#pragma once

#include <utility>

#include "platform/com/com_object.h"
#include "services/heap/ref.h"

/// `*result` is null when `initialize` fails.
template <class T, class... Arguments>
bool newInitialized(T** result, Arguments&&... arguments) {
  CRefPtr<T> object = makeObject<T>();
  *result = object->initialize(std::forward<Arguments>(arguments)...) ? object.detach() : nullptr;
  return *result != nullptr;
}

/// Hands out a new reference, or null, which is no failure.
template <class T>
bool shareRef(CRefPtr<T> object, T** result) {
  *result = object.detach();
  return true;
}
