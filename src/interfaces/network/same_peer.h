// Offered by the targets of a connection.
#pragma once

#include "platform/com/unknown.h"

struct ISamePeer : IUnknown {
  static constexpr IID kIID = "5E2D9A74-C1B3-4806-A7F5-38D06B49E21C"_guid;

  /// Whether the connection of another target leads to the same server.
  virtual HRESULT hasPeerOf(IUnknown* other, bool* same) = 0;
};
