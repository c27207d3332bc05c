// The messages between the proxy of a collection and its stub. Changes of categories, which the proxy of a catalog
// sends too, are in access/remote/category_protocol.h.
#pragma once

#include <cstdint>

#include "platform/com/four_cc.h"

namespace collection_message {

/// Of the proxy and the stub in this folder.
inline constexpr int32_t kProtocolVersion = 0x603;

/// Registers for notices; see access/remote/registration.h.
inline constexpr int32_t kRegistration = "TrgL"_fcc;
inline constexpr int32_t kGetVersion = "GVER"_fcc;
inline constexpr int32_t kClone = "CLON"_fcc;
inline constexpr int32_t kClose = "CLOS"_fcc;

inline constexpr int32_t kFindAll = "FDAL"_fcc;
inline constexpr int32_t kFind = "QRYN"_fcc;
inline constexpr int32_t kNarrow = "QRYI"_fcc;
inline constexpr int32_t kExtend = "QRYE"_fcc;
inline constexpr int32_t kFindCategories = "FCID"_fcc;
inline constexpr int32_t kCount = "GCNT"_fcc;

inline constexpr int32_t kEnableSorting = "EnSr"_fcc;
inline constexpr int32_t kDisableSorting = "DiSr"_fcc;
inline constexpr int32_t kGetSortingFields = "GSrS"_fcc;
inline constexpr int32_t kSortByField = "SSRT"_fcc;
inline constexpr int32_t kSetDirection = "SrDr"_fcc;
inline constexpr int32_t kUnsort = "SUnS"_fcc;
inline constexpr int32_t kFreezeOrder = "SFrS"_fcc;
inline constexpr int32_t kGetSorting = "GSRT"_fcc;

inline constexpr int32_t kGetTableName = "GPTN"_fcc;
inline constexpr int32_t kGetPosition = "GCPO"_fcc;
inline constexpr int32_t kSetPosition = "SCPO"_fcc;
inline constexpr int32_t kGetRecord = "GRID"_fcc;
inline constexpr int32_t kGetCurrentRecord = "GCRC"_fcc;
inline constexpr int32_t kGetNextRecord = "GNRC"_fcc;
inline constexpr int32_t kGetPreviousRecord = "GPRC"_fcc;
inline constexpr int32_t kContains = "!Rec"_fcc;
inline constexpr int32_t kGetRecordPosition = "GRPo"_fcc;
inline constexpr int32_t kGetIDs = "GIDS"_fcc;
inline constexpr int32_t kGetIDRange = "IDPF"_fcc;
inline constexpr int32_t kPrefetch = "RCPF"_fcc;

inline constexpr int32_t kAddRecord = "ARID"_fcc;
inline constexpr int32_t kAddRecords = "ARcs"_fcc;
inline constexpr int32_t kRemoveRecords = "RRID"_fcc;
inline constexpr int32_t kRemoveRange = "RMRC"_fcc;
inline constexpr int32_t kMove = "MVRC"_fcc;
inline constexpr int32_t kMoveByID = "MVRi"_fcc;

}  // namespace collection_message

namespace collection_notice {

inline constexpr int32_t kRecordAdded = "!RAd"_fcc;
inline constexpr int32_t kRecordUpdated = "!RUp"_fcc;
inline constexpr int32_t kRecordDeleted = "!RDe"_fcc;
inline constexpr int32_t kChanged = "!CCh"_fcc;
inline constexpr int32_t kFieldsSorted = "!Sor"_fcc;
inline constexpr int32_t kFieldsUnsorted = "!Uns"_fcc;
inline constexpr int32_t kClosed = "!Clo"_fcc;

}  // namespace collection_notice

namespace collection_key {

inline constexpr FourCC kVersion = "VERS"_fcc;
inline constexpr FourCC kAnnounces = "603+"_fcc;  ///< Present when the client wants to hear of a find that it makes.
inline constexpr FourCC kMasterCategory = "MaCa"_fcc;
inline constexpr FourCC kFlags = "SFlg"_fcc;
inline constexpr FourCC kFiltered = "AAKd"_fcc;
inline constexpr FourCC kCategoryIDs = "CTID"_fcc;

inline constexpr FourCC kCount = "CONT"_fcc;
inline constexpr FourCC kRecordID = "TCID"_fcc;
inline constexpr FourCC kRecordIDs = "TIDL"_fcc;
inline constexpr FourCC kIndex = "TIDX"_fcc;
inline constexpr FourCC kPosition = "POSN"_fcc;
inline constexpr FourCC kTargetPosition = "TPOS"_fcc;
inline constexpr FourCC kEarlierPosition = "OPos"_fcc;
inline constexpr FourCC kFound = "!Rec"_fcc;
inline constexpr FourCC kHoldsRecord = "IDVl"_fcc;
inline constexpr FourCC kFirst = "IpSI"_fcc;
inline constexpr FourCC kLast = "IpEI"_fcc;
inline constexpr FourCC kTableName = "TBNM"_fcc;

inline constexpr FourCC kFields = "FIDL"_fcc;
inline constexpr FourCC kField = "FDID"_fcc;
inline constexpr FourCC kExclusive = "Excl"_fcc;
inline constexpr FourCC kSortMode = "STyp"_fcc;
inline constexpr FourCC kDirection = "SDir"_fcc;
/// In a request the room for these fields, or -1 for their number alone; in the answer their number.
inline constexpr FourCC kEnabledCount = "#ena"_fcc;
inline constexpr FourCC kSortedCount = "#sor"_fcc;
inline constexpr FourCC kEnabled = "EnFL"_fcc;
inline constexpr FourCC kSorted = "SrFL"_fcc;

// Of notices
inline constexpr FourCC kOldIndex = "OIDX"_fcc;
inline constexpr FourCC kNewIndex = "NIDX"_fcc;
inline constexpr FourCC kMoved = "MvdO"_fcc;

}  // namespace collection_key
