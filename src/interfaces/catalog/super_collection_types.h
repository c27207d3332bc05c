// The plain values that collections of several catalogs work with.
#pragma once

#include <functional>

#include "base/containers/list_of.h"
#include "interfaces/values/query.h"
#include "platform/com/interface_ptr.h"

/// As a catalog ID: every catalog of the collection.
inline constexpr int32_t kAllCatalogs = -1;

struct tRecordRec {
  int32_t catalogID = 0;
  int32_t recordID = 0;

  friend bool operator==(const tRecordRec&, const tRecordRec&) = default;
};

template <>
struct std::hash<tRecordRec> {
  size_t operator()(const tRecordRec& record) const noexcept {
    return uint64_t{static_cast<uint32_t>(record.catalogID)} << 32 | static_cast<uint32_t>(record.recordID);
  }
};

struct tQueryRec {
  int32_t catalogID = kAllCatalogs;
  CInterfacePtr<IQuery> query;
};

/// What a find does with the records that are there already.
enum class tQueryCombine : int32_t { kReplace = 0, kNarrow = 1, kExtend = 2 };

enum class tFillFromSetMode : int32_t;
