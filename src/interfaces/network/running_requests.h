// Also offered by the connection manager.
#pragma once

#include "platform/com/unknown.h"

struct IRunningRequests : IUnknown {
  static constexpr IID kIID = "2F7D9A16-58C3-4E0B-A4D1-6B93E07C5F28"_guid;

  /// From now on nobody waits for the answers of clients' requests: those that take long end early, and let go of what
  /// the server is about to close. Comes before `shutdown`.
  virtual HRESULT giveUp() = 0;
};
