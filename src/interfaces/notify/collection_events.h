// What a collection tells its listeners, on the thread that made the change and after it has let go of its lock.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

/// The order of these fields is ready for use, or no longer is.
struct INotifyCollectionSorting : IUnknown {
  static constexpr IID kIID = "39656B91-6773-11D3-9AAB-0080AD783086"_guid;

  virtual HRESULT fieldsSorted(const int32_t* fieldIDs, int32_t count) = 0;
  virtual HRESULT fieldsUnsorted(const int32_t* fieldIDs, int32_t count) = 0;
};

/// Positions are those that the user sees, so a listener can keep a copy of the order from these events alone.
struct INotifyCollectionRecords : IUnknown {
  static constexpr IID kIID = "5A00E8D1-8509-11D2-A746-0000C000CDD3"_guid;
  /// The record ID of a move by position.
  static constexpr int32_t kNoRecord = -1;

  virtual HRESULT recordAdded(int32_t recordID, int32_t position) = 0;
  /// With `moved` the record itself has not changed.
  virtual HRESULT recordUpdated(int32_t recordID, int32_t oldPosition, int32_t newPosition, bool moved) = 0;
  /// `position` is -1 for a record that a filtered collection did not hold.
  virtual HRESULT recordDeleted(int32_t recordID, int32_t position) = 0;
  /// Anything may have changed.
  virtual HRESULT collectionChanged(int32_t count) = 0;
};
