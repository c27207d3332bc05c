// Offered by the targets of a connection.
#pragma once

#include "platform/com/unknown.h"

struct ICutOff : IUnknown {
  static constexpr IID kIID = "B7A1C3E8-06D4-4F59-8E2B-5D93F1706A4C"_guid;

  /// Ends the connection without a word. A client then logs on again by itself, and goes on with what its user
  /// has entered.
  virtual HRESULT cutOff() = 0;
};
