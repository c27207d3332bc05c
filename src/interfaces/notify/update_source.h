// How a listener subscribes to an object's notifications.
#pragma once

#include "platform/com/unknown.h"

struct IUpdateSource : IUnknown {
  static constexpr IID kIID = "6CE0BDA3-57A7-11D2-A7F7-0000C000CDD3"_guid;

  /// `listener` is the object's interface `iid`, and is known by that pointer from now on.
  virtual HRESULT addListener(const IID& iid, IUnknown* listener) = 0;
  virtual HRESULT removeListener(IUnknown* listener) = 0;
};

struct INotifyIdle : IUnknown {
  static constexpr IID kIID = "089AD593-5835-11D2-A7F7-0000C000CDD3"_guid;

  /// Time for a short step of background work. A listener that has more to do sets `*moreWork`, and never clears it.
  virtual HRESULT onIdle(bool* moreWork) = 0;
};

struct INotifyClosing : IUnknown {
  static constexpr IID kIID = "089AD592-5835-11D2-A7F7-0000C000CDD3"_guid;

  /// The source refuses work from now on, and keeps its listeners until they remove themselves.
  virtual HRESULT hasClosed() = 0;
};
