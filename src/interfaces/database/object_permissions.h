// The access rules of single objects: the records of a table by ID, or the parts of a catalog by object key.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

class CPermissions;

struct IObjectPermissions : IUnknown {
  static constexpr IID kIID = "55B803E6-922D-4C2B-ABF2-7C0C9C9247AB"_guid;

  virtual HRESULT getObjectPermissions(int32_t id, CPermissions* permissions) = 0;
  virtual HRESULT setObjectPermissions(int32_t id, CPermissions* permissions) = 0;
};
