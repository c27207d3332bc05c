// The messages between the proxy of a served record table and its stub. The keys of a field's description are in
// access/remote/field_protocol.h.
#pragma once

#include <cstdint>

#include "access/remote/field_protocol.h"

namespace table_message {

inline constexpr int32_t kSetRecordRecovery = 0;
inline constexpr int32_t kGetRecordRecovery = 1;
inline constexpr int32_t kAddRecord = 2;  ///< The request is the record itself.
inline constexpr int32_t kUpdateRecord = 3;
inline constexpr int32_t kUpdateByQuery = 4;
inline constexpr int32_t kDeleteRecord = 5;
inline constexpr int32_t kDeleteByQuery = 6;  ///< The request is the query itself.
inline constexpr int32_t kCountRecords = 7;
inline constexpr int32_t kSetIndexKind = 8;
inline constexpr int32_t kGetIndexKind = 9;
inline constexpr int32_t kBuildIndex = 10;
inline constexpr int32_t kAddField = 11;
inline constexpr int32_t kDeleteField = 12;
inline constexpr int32_t kCountFields = 13;
inline constexpr int32_t kGetFieldAt = 14;
inline constexpr int32_t kNewFieldID = 15;
inline constexpr int32_t kHasFieldProperties = 16;
inline constexpr int32_t kSetDisplayName = 17;
inline constexpr int32_t kGetDisplayName = 18;
inline constexpr int32_t kSetFieldGUID = 19;
inline constexpr int32_t kGetFieldGUID = 20;
inline constexpr int32_t kFindFieldByGUID = 21;
inline constexpr int32_t kSetFieldProperties = 22;
inline constexpr int32_t kSetTableProperties = 23;  ///< The request is the properties themselves.
inline constexpr int32_t kGetTableProperties = 24;  ///< So is the answer.
inline constexpr int32_t kDescribeFields = 25;
/// Registers for notices; see access/remote/registration.h.
inline constexpr int32_t kRegistration = 26;
inline constexpr int32_t kCountRecoverable = 27;
inline constexpr int32_t kCanRecover = 28;
inline constexpr int32_t kRecoverRecords = 29;

}  // namespace table_message

namespace table_key {

inline constexpr FourCC kFlag = 30;
inline constexpr FourCC kRecordID = 31;  ///< In answers and notices.
inline constexpr FourCC kCount = 32;
inline constexpr FourCC kFieldCount = 38;
inline constexpr FourCC kFieldPosition = 39;
inline constexpr FourCC kHasFieldProperties = 40;
inline constexpr FourCC kNameFound = 43;
inline constexpr FourCC kFound = 45;
inline constexpr FourCC kValues = 47;
inline constexpr FourCC kQuery = 48;
inline constexpr FourCC kChangedRecordID = 49;
/// Beside `kHasFieldProperties`: the server knows `pseudo_field::kValuesBefore`.
inline constexpr FourCC kTakesFormerValues = 50;
/// Says that the client takes the names of all languages.
inline constexpr FourCC kTakesAllNames = "V6>>"_fcc;

}  // namespace table_key
