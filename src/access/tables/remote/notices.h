// What the stubs of tables and lists tell the clients that have registered.
#pragma once

#include <cstdint>

#include "platform/com/four_cc.h"

namespace remote::notice {

inline constexpr int32_t kClosed = "!Clo"_fcc;

inline constexpr int32_t kFieldAdded = "!FAd"_fcc;
inline constexpr int32_t kFieldUpdated = "!FUp"_fcc;
inline constexpr int32_t kFieldDeleted = "!FDe"_fcc;
inline constexpr int32_t kRecordAdded = "!RAd"_fcc;
inline constexpr int32_t kRecordUpdated = "!RUp"_fcc;
inline constexpr int32_t kRecordDeleted = "!RDe"_fcc;

inline constexpr int32_t kEntryAdded = "!EAd"_fcc;
inline constexpr int32_t kEntryUpdated = "!EUp"_fcc;
inline constexpr int32_t kEntryDeleted = "!EDe"_fcc;

}  // namespace remote::notice
