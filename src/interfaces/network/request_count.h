// Also offered by the connection manager.
#pragma once

#include "platform/com/unknown.h"

struct IRequestCount : IUnknown {
  static constexpr IID kIID = "6C40E1B7-2D95-4A8E-9F13-B7580D2EA46C"_guid;

  /// How often this process has sent requests since `start`, and waited for the answers. Those that were sent together
  /// count as one.
  virtual HRESULT getRequestCount(int64_t* count) = 0;
};
