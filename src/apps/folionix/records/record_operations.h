// The commands that work on the selected records of a collection. They ask their questions and show their errors
// themselves. Main thread only.
#pragma once

#include <cstdint>
#include <optional>

class CCollectionData;
class ZT_Window;

namespace record_operations {

/// Nothing for a command that is none of these.
std::optional<bool> isAvailable(int32_t command, const CCollectionData& data);
/// `owner`, over which dialogs open, may be null.
void run(int32_t command, const CCollectionData& data, ZT_Window* owner);

}  // namespace record_operations
