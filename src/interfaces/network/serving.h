// Also offered by the connection manager.
#pragma once

#include "platform/com/unknown.h"

struct IServing : IUnknown {
  static constexpr IID kIID = "4BE59BCF-E088-43AF-B0D3-015076DEA1FE"_guid;

  /// Lets clients in, after a `start` without `serve`: for a server whose objects take time to make.
  virtual HRESULT serve() = 0;
  /// Ends the connections that the administrator has logged on. With his password he can come again.
  virtual HRESULT endAdministrators() = 0;
};
