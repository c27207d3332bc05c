// What the server's modules and managers ask of the stub of a catalog.
#pragma once

#include "platform/com/unknown.h"

class CXString;

struct IDatabaseServer : IUnknown {
  static constexpr IID kIID = "69D17D6E-9EA6-11D3-9257-000502BBDBCD"_guid;

  virtual HRESULT isAdministratorConnected(bool* connected) = 0;
};

struct IDatabaseServer2 : IUnknown {
  static constexpr IID kIID = "4B5E8409-A285-441F-88D6-3486EB10D424"_guid;

  virtual HRESULT isUserConnected(const CXString& userKey, bool* connected) = 0;
};
