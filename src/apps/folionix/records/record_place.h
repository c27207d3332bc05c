// Where a record stood in the list when the user came to it. An edit may move it in a sorted list, while whoever steps
// on means those that were beside it. Main thread only.
#pragma once

#include <optional>

#include "apps/folionix/records/collection_data.h"

struct RecordPlace {
  /// The rows on both sides of the record, or of the place that it has left.
  struct Neighbours {
    int32_t before = 0;
    int32_t after = 0;
    /// Of the collection's rows.
    uint64_t state = 0;
  };

  /// The user is at this record now. If he has been there already, its place stays what it was.
  void note(const CCollectionData& data, const std::optional<tRecordRec>& record);
  /// The place after what has been changed since.
  RecordPlace follow(const CCollectionData& data, const std::optional<tRecordRec>& record) const;
  Neighbours findNeighbours(const CCollectionData& data, const std::optional<tRecordRec>& record) const;

  int32_t index = 0;
  /// Of the collection's rows.
  uint64_t state = 0;
  std::optional<tRecordRec> record{};
};
