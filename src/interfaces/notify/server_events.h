// What the objects of a connected server tell their listeners, on the thread that reads the connection.
#pragma once

#include "interfaces/notify/activity.h"

class CXString;

/// The fields are those of the users' records.
struct INotifyAuthenticator : IUnknown {
  static constexpr IID kIID = "93678D3F-245C-4D2F-9D2C-B77B1F4017A0"_guid;

  virtual HRESULT fieldAdded(const GUID& field) = 0;
  virtual HRESULT fieldUpdated(const GUID& field) = 0;
  virtual HRESULT fieldDeleted(const GUID& field) = 0;
  virtual HRESULT userAdded(const CXString& user) = 0;
  virtual HRESULT userUpdated(const CXString& user) = 0;
  virtual HRESULT userDeleted(const CXString& user) = 0;
  virtual HRESULT roleAdded(const CXString& role) = 0;
  virtual HRESULT roleUpdated(const CXString& role) = 0;
  virtual HRESULT roleDeleted(const CXString& role) = 0;
  virtual HRESULT roleRenamed(const CXString& role, const CXString& newName) = 0;
};
