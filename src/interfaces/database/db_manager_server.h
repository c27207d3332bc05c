// What the objects inside a server ask of its database manager. Safe to call from any thread.
#pragma once

#include "interfaces/catalog/table_layout.h"

struct IDatabase;
struct IQuery;
struct IUserInfo;

struct IDBManagerServer3 : IUnknown {
  static constexpr IID kIID = "8741970E-087D-4E7C-8FD4-8BED33757956"_guid;

  /// Fails for an ID that the manager does not serve.
  virtual HRESULT getDatabase(int32_t catalogID, IDatabase** database) = 0;
  virtual HRESULT isShared(int32_t catalogID, bool* shared) = 0;
  virtual HRESULT setShared(int32_t catalogID, bool shared) = 0;
  virtual HRESULT isWebShared(int32_t catalogID, bool* shared) = 0;
  virtual HRESULT setWebShared(int32_t catalogID, bool shared) = 0;
  /// The query that selects what the user may see of a table; null when that is everything.
  virtual HRESULT getRecordFilter(int32_t catalogID, IUserInfo* user, LayoutKind kind, IQuery** filter) = 0;
};
