// Lists of record IDs. The lists in memory take no lock, and also offer IObjectPack.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

/// A set of IDs, ascending by signed value. A `position` is where the ID is or would be; it and `found` may be null.
struct IIDList : IUnknown {
  static constexpr IID kIID = "B242DD30-62A1-11D2-A72E-0000C000CDD3"_guid;

  virtual HRESULT getCount(int32_t* count) = 0;
  virtual HRESULT getIDs(int32_t start, int32_t maximum, int32_t* ids, int32_t* copied) = 0;
  virtual HRESULT removeID(int32_t id, bool* found, int32_t* position) = 0;
  virtual HRESULT addID(int32_t id, bool* found, int32_t* position) = 0;
  virtual HRESULT findID(int32_t id, bool* found, int32_t* position) = 0;
  virtual HRESULT intersect(IIDList* other) = 0;
  virtual HRESULT subtract(IIDList* other) = 0;
  virtual HRESULT unite(IIDList* other) = 0;
  virtual HRESULT clear() = 0;
  virtual HRESULT copyFrom(IIDList* other) = 0;
};

/// IDs in an order of the caller's choice; repeats are allowed.
struct IUnsortedIDList : IUnknown {
  static constexpr IID kIID = "86B86A41-CBEE-11D2-A766-0000C000CDD3"_guid;

  virtual HRESULT getCount(int32_t* count) = 0;
  virtual HRESULT getIDs(int32_t start, int32_t maximum, int32_t* ids, int32_t* copied) = 0;
  virtual HRESULT insertAt(int32_t id, int32_t position) = 0;
  virtual HRESULT appendIDs(const int32_t* ids, int32_t count) = 0;
  virtual HRESULT removeAt(int32_t index) = 0;
  /// The ID at `from` ends up at `to`.
  virtual HRESULT moveTo(int32_t from, int32_t to) = 0;
  virtual HRESULT clear() = 0;
  /// `source` is an ID list of either kind.
  virtual HRESULT copyFrom(IUnknown* source) = 0;
  /// The index of the first occurrence, or -1.
  virtual HRESULT findID(int32_t id, bool* found, int32_t* index) = 0;
};
