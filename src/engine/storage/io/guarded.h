// The border between the storage layer's exceptions and everybody else's results and error state.
#pragma once

#include <source_location>

#include "engine/storage/io/storage_error.h"
#include "platform/com/hresult.h"

namespace storage {

/// Puts the error into the thread's error state. Always E_FAIL.
HRESULT report(const StorageError& error);

template <typename Work>
HRESULT guarded(Work&& work) {
  try {
    work();
    return S_OK;
  } catch (const StorageError& error) {
    return report(error);
  } catch (const std::bad_alloc&) {
    return report(StorageError(Fault::kOutOfMemory));
  }
}

/// For a call that has recorded its own error when it fails.
inline void check(bool succeeded) { require(succeeded, Fault::kAlreadyReported); }
inline void check(HRESULT result) { check(SUCCEEDED(result)); }

/// Fills an out argument that the caller may have left out.
template <typename T, typename Value>
void setOptional(T* out, Value&& value) {
  if (out) *out = static_cast<T>(std::forward<Value>(value));
}

}  // namespace storage
