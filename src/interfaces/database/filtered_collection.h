// A collection of the engine whose user's rights can change while it is open. Safe to call from any thread.
#pragma once

#include "platform/com/unknown.h"

struct IQuery;

struct IFilteredCollection : IUnknown {
  static constexpr IID kIID = "A7D25C18-3E90-4B6F-8F14-62C0B7E9D35A"_guid;

  /// From now on the collection shows no more than `permissionQuery` (may be null) selects. One that showed all that
  /// the user might see still does.
  virtual HRESULT setPermissionQuery(IQuery* permissionQuery) = 0;
};
