// The fields that a collection's readers have asked for lately, so that one fetch can bring them all. A field is
// forgotten when others have been asked for often enough since. Safe to call from any thread.
#pragma once

#include <cstdint>
#include <mutex>
#include <vector>

#include "platform/com/hresult.h"

struct IIDList;

class CFieldIDCache {
 public:
  /// For how many uses of other fields, for each cached one, a field is kept after its first use and after a later one.
  void setNewEntryFactor(int32_t factor);
  void setRenewalFactor(int32_t factor);

  HRESULT getCount(int32_t* count) const;
  void touchField(int32_t field);
  /// Touches every field of the list.
  HRESULT addFields(IIDList* fields);
  /// Adds the cached fields to the list.
  HRESULT addCachedFields(IIDList* fields) const;

 private:
  struct Entry {
    int32_t field;
    int64_t counter;
  };

  mutable std::mutex lock_;
  int64_t newEntryFactor_ = 3;
  int64_t renewalFactor_ = 5;
  std::vector<Entry> entries_;
};
