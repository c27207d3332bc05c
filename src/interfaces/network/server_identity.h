// That a connection reaches the server that is meant, and nobody who poses as it. The connection manager offers this.
#pragma once

#include "platform/com/unknown.h"

class CXString;
struct IUserInfo;

struct IServerIdentity : IUnknown {
  static constexpr IID kIID = "B5C1E0A4-6D0B-4E57-9A3E-2F8D41C7A960"_guid;

  /// For whoever tries another address of a server, before he logs on to it. Fails unless the server there is the one
  /// that is remembered under `name`. A server that has no key, or was never met, is taken for any.
  virtual HRESULT recognizeServer(const CLSID& serverClass, const CXString& address, const CXString& name) = 0;
  /// As `IConnectionManager::connect`, to the server that runs in this process's server folder.
  virtual HRESULT connectToOwnServer(const CLSID& clientClass, const CLSID& serverClass, IUserInfo* user,
                                     IUnknown** client) = 0;
};
