// The commands that work on the selected records of a collection. They ask their questions and show their errors
// themselves. Main thread only.
//
// Updating takes as long as cataloging did, so it is left to the collection window, which does it in the background.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "interfaces/catalog/super_collection_types.h"

class CCollectionData;
struct tRecordRec;

/// How records are brought up to date with their assets.
struct RecordUpdate {
  /// Also for what lies inside the assets.
  bool recatalog = false;
  /// Also for assets that have not changed.
  bool always = false;
};

namespace record_operations {

/// Nothing for a command that is none of these. `only` stands in for the selection.
std::optional<bool> isAvailable(int32_t command, const CCollectionData& data,
                                const std::optional<tRecordRec>& only = {});
/// Nothing for the commands that do not update records.
std::optional<RecordUpdate> updateOf(int32_t command);
/// For all others.
void run(int32_t command, const CCollectionData& data, const std::optional<tRecordRec>& only = {});

/// For other records than the selected ones, and the commands that need no more than the records.
void runOn(std::vector<tRecordRec> records, int32_t command, const CCollectionData& data);

}  // namespace record_operations
