// Reads many records in one access, so that a change by somebody else holds the reader up once and not at each record.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "platform/com/interface_ptr.h"
#include "platform/com/unknown.h"

class PackView;
struct IIDList;
struct IRecord;

struct IStoredRecords : IUnknown {
  static constexpr IID kIID = "5C1B0D0E-6E0B-4B35-9C0A-2F4C6C8F7B1D"_guid;

  /// Gets a record's values as they are stored, by field ID, and tells whether to go on. Must not call the catalog.
  using Visitor = std::function<bool(PackView values)>;

  /// Ends early, without an error, at a record that only `getRecord` can read or explain. `*visited` does not count
  /// that one, nor one at which `visit` ended it.
  virtual HRESULT visitRecords(std::span<const int32_t> ids, const Visitor& visit, int32_t* visited) = 0;
  static constexpr int64_t kNoLimit = INT64_MAX;
  /// As many records as possible, each as `getRecord` answers it. Ends early in the same way, and with the record that
  /// brings their size to this many bytes.
  virtual HRESULT getRecords(std::span<const int32_t> ids, IIDList* fields, int64_t sizeLimit,
                             std::vector<CInterfacePtr<IRecord>>* records) = 0;
};
