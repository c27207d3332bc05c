// Starts and stops the component layer. Safe to call from any thread.
#pragma once

#include "base/com/registry.h"

struct IOrvidErrorInfo;

/// The framework object, which exists while the component layer runs. Threads need no set-up to use components.
class COrvidCOM {
 public:
  HRESULT CreateErrorInfo(IOrvidErrorInfo** error);
  /// Makes it the thread's pending error. E_FAIL when there is one; while reports are dropped, nothing is stored.
  HRESULT SetErrorInfo(IOrvidErrorInfo* error);
  /// Takes the thread's pending error; E_FAIL when there is none.
  HRESULT GetErrorInfo(IOrvidErrorInfo** error);

  HRESULT CoCreateGuid(GUID* id);
  HRESULT CoCreateInstance(const CLSID& id, const IID& iid, void** object);
};

/// Counted: each call, also a failed one, is matched by one `comExit`.
bool comInit();
void comExit();

/// Null before the first `comInit` and after the last `comExit`.
COrvidCOM* comGetFramework();
