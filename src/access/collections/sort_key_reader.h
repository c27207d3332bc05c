// Reads the values by which the records of one member are sorted, in a form that compares across catalogs as the
// engine's indexes do. One thread uses a reader at a time.
#pragma once

#include <optional>
#include <string>
#include <variant>

#include "access/collections/super_collection_base.h"
#include "interfaces/values/id_list.h"

/// Nothing for a record without a value. Texts are folded.
using MergeKey = std::optional<std::variant<int64_t, double, std::u16string>>;

/// Strictly before. Records without a value come last when ascending, and first when descending.
bool sortsBefore(const MergeKey& left, const MergeKey& right, SortDirection direction);

bool isComparable(BaseType type);

class SortKeyReader {
 public:
  /// For a member whose records have no value.
  SortKeyReader() = default;
  SortKeyReader(IAssetTagCollection* collection, int32_t fieldID, BaseType type);

  bool read(int32_t recordID, MergeKey& key) const;
  /// After a failure: whether the catalog is there, so that only this record is not.
  bool isReachable() const;

 private:
  CInterfacePtr<IAssetTagCollection> collection_;
  CInterfacePtr<IIDList> fields_;
  int32_t fieldID_ = 0;
  BaseType type_ = BaseType::kString;
};
