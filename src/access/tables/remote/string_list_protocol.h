// The messages between the proxy of a served string list and its stub.
#pragma once

#include <cstdint>

#include "platform/com/four_cc.h"

namespace string_list_message {

inline constexpr int32_t kCount = 0;
inline constexpr int32_t kGetAt = 1;
inline constexpr int32_t kGet = 2;
inline constexpr int32_t kAppend = 3;
inline constexpr int32_t kInsertAt = 4;
inline constexpr int32_t kInsertBeside = 5;
inline constexpr int32_t kAppendWithID = 6;
inline constexpr int32_t kInsertAtWithID = 7;
inline constexpr int32_t kInsertBesideWithID = 8;
inline constexpr int32_t kSetText = 9;
inline constexpr int32_t kRemoveAt = 10;
inline constexpr int32_t kRemove = 11;
inline constexpr int32_t kGetName = 12;
/// Registers for notices; see access/remote/registration.h.
inline constexpr int32_t kRegistration = 13;
/// Answers the whole list, in the form of `IStringListTable2`.
inline constexpr int32_t kGetAll = "GAll"_fcc;

}  // namespace string_list_message

namespace string_list_key {

inline constexpr FourCC kCount = 14;
inline constexpr FourCC kPosition = 15;
inline constexpr FourCC kID = 16;
inline constexpr FourCC kText = 17;
inline constexpr FourCC kPlacement = 18;
inline constexpr FourCC kNeighbourID = 19;
inline constexpr FourCC kLanguage = 20;
inline constexpr FourCC kExact = 21;

}  // namespace string_list_key
