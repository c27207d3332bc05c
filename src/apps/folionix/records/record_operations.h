// The commands that work on the selected records of a collection. They ask their questions and show their errors
// themselves. Main thread only.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

class CCollectionData;
class ZT_Window;
struct tRecordRec;

namespace record_operations {

/// Nothing for a command that is none of these.
std::optional<bool> isAvailable(int32_t command, const CCollectionData& data);
/// `owner`, over which dialogs open, may be null.
void run(int32_t command, const CCollectionData& data, ZT_Window* owner);

/// For other records than the selected ones, and the commands that need no more than the records.
void runOn(std::vector<tRecordRec> records, int32_t command, const CCollectionData& data);

}  // namespace record_operations
