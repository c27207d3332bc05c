#pragma once

#include "platform/com/unknown.h"

/// Hears how busy a server is, from 0 to 1, on any thread.
struct INotifyActivity : IUnknown {
  static constexpr IID kIID = "41D8E737-77C2-44BE-AECD-E64402E34180"_guid;

  virtual HRESULT activityChanged(double activity) = 0;
};
