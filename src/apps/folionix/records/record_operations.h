// The commands that work on the selected records of a collection. They ask their questions and show their errors
// themselves. Main thread only.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "interfaces/catalog/super_collection_types.h"

class CCollectionData;
struct tRecordRec;

namespace record_operations {

/// Nothing for a command that is none of these. `only` stands in for the selection.
std::optional<bool> isAvailable(int32_t command, const CCollectionData& data,
                                const std::optional<tRecordRec>& only = {});
void run(int32_t command, const CCollectionData& data, const std::optional<tRecordRec>& only = {});

/// For other records than the selected ones, and the commands that need no more than the records.
void runOn(std::vector<tRecordRec> records, int32_t command, const CCollectionData& data);

}  // namespace record_operations
