// The messages between the proxy of a multi-catalog collection and its stub.
#pragma once

#include <cstdint>

#include "platform/com/four_cc.h"

namespace super_message {

/// Registers for notices; see access/remote/registration.h.
inline constexpr int32_t kRegistration = "STrL"_fcc;

inline constexpr int32_t kAddCatalog = "SCad"_fcc;
inline constexpr int32_t kRemoveCatalog = "SCrm"_fcc;
inline constexpr int32_t kRemoveAllCatalogs = "SCcl"_fcc;
inline constexpr int32_t kClone = "SCLO"_fcc;
inline constexpr int32_t kProbe = "SCI3"_fcc;

inline constexpr int32_t kGetItems = "SCgr"_fcc;
inline constexpr int32_t kCountItems = "SCgc"_fcc;
inline constexpr int32_t kCountRecords = "SCtc"_fcc;
inline constexpr int32_t kGetPosition = "SCgp"_fcc;
inline constexpr int32_t kGetRows = "SCgw"_fcc;
inline constexpr int32_t kAddItem = "SCai"_fcc;
inline constexpr int32_t kAddItems = "SATI"_fcc;
inline constexpr int32_t kRemoveItem = "SDAT"_fcc;
inline constexpr int32_t kRemoveItems = "SDAI"_fcc;
inline constexpr int32_t kMoveItem = "SCma"_fcc;
inline constexpr int32_t kMoveItems = "SCmb"_fcc;  ///< Beside the one under `kCatalog` and `kRecord`.

inline constexpr int32_t kGetDirection = "SCgd"_fcc;
inline constexpr int32_t kSetDirection = "SCsd"_fcc;
inline constexpr int32_t kGetSortField = "SCgi"_fcc;
inline constexpr int32_t kSort = "SCsi"_fcc;
inline constexpr int32_t kSortWithProgress = "SCsl"_fcc;
inline constexpr int32_t kFreezeOrder = "SCsu"_fcc;
inline constexpr int32_t kGetSorting = "SCgs"_fcc;
inline constexpr int32_t kCanSort = "SCis"_fcc;
inline constexpr int32_t kBeginMerge = "SCMi"_fcc;
inline constexpr int32_t kMergeStep = "SCMw"_fcc;
inline constexpr int32_t kEndMerge = "SCMe"_fcc;

inline constexpr int32_t kHasField = "SCmf"_fcc;
inline constexpr int32_t kGetFieldType = "SCft"_fcc;
inline constexpr int32_t kIsSortIndexed = "SCs2"_fcc;
inline constexpr int32_t kIsSearchIndexed = "SCc2"_fcc;
inline constexpr int32_t kMoveField = "SCMF"_fcc;
inline constexpr int32_t kCountFields = "SCCF"_fcc;
inline constexpr int32_t kGetFieldAt = "SCIF"_fcc;
inline constexpr int32_t kGetFieldName = "SCFN"_fcc;
inline constexpr int32_t kGetFieldProperty = "SCMS"_fcc;
inline constexpr int32_t kDescribeFields = "SCFD"_fcc;

inline constexpr int32_t kFind = "SQYN"_fcc;
inline constexpr int32_t kFindAll = "SFAL"_fcc;
inline constexpr int32_t kFindCategories = "SQYC"_fcc;
inline constexpr int32_t kFindAllCategories = "SFAC"_fcc;

inline constexpr int32_t kGetFieldValues = "GRVl"_fcc;
inline constexpr int32_t kGetRecordValues = "FVls"_fcc;
inline constexpr int32_t kCountByDay = "daly"_fcc;

inline constexpr int32_t kFillFromSet = "FfSt"_fcc;
inline constexpr int32_t kSaveToFolder = "CSSF"_fcc;
inline constexpr int32_t kDeleteFile = "DSSF"_fcc;

}  // namespace super_message

/// Each carries the catalog that it is about.
namespace super_notice {

inline constexpr int32_t kItemAdded = "!SRA"_fcc;
inline constexpr int32_t kItemUpdated = "!SRU"_fcc;
inline constexpr int32_t kItemDeleted = "!SRD"_fcc;
inline constexpr int32_t kItemsChanged = "!SCC"_fcc;

inline constexpr int32_t kCatalogClosed = "!SCl"_fcc;
inline constexpr int32_t kNameChanged = "!SNC"_fcc;
inline constexpr int32_t kPasswordChanged = "!SWC"_fcc;
inline constexpr int32_t kPropertiesChanged = "!SPC"_fcc;
inline constexpr int32_t kIsDamaged = "!SID"_fcc;
inline constexpr int32_t kUserPermissionsChanged = "!SUC"_fcc;
inline constexpr int32_t kAccessibleChanged = "!SAC"_fcc;

inline constexpr int32_t kRecordAdded = "!STA"_fcc;
inline constexpr int32_t kRecordUpdated = "!STU"_fcc;
inline constexpr int32_t kRecordDeleted = "!STD"_fcc;

inline constexpr int32_t kFieldAdded = "!SFA"_fcc;
inline constexpr int32_t kFieldUpdated = "!SFU"_fcc;
inline constexpr int32_t kFieldDeleted = "!SFD"_fcc;

}  // namespace super_notice

namespace super_key {

inline constexpr FourCC kCatalog = "Kcid"_fcc;
inline constexpr FourCC kRecord = "Krid"_fcc;  ///< With several records, pairs of catalog and record.
inline constexpr FourCC kIndex = "Kidx"_fcc;
inline constexpr FourCC kCount = "Kcnt"_fcc;

inline constexpr FourCC kServerCatalog = "DBID"_fcc;
/// Names the stub of a collection that the client has open.
inline constexpr FourCC kCollectionTarget = "TgID"_fcc;
inline constexpr int32_t kNoTarget = -1;
inline constexpr FourCC kTakesWrappedQueries = ">602"_fcc;

/// A row is a place in one state of the items. Answers and notices that tell rows also tell their state, and those that
/// tell the number of items, the last steps that have led there: pairs of rows. Older servers send neither.
inline constexpr FourCC kState = "Ksta"_fcc;
inline constexpr FourCC kSteps = "Kstp"_fcc;
/// Pairs of a first row and a count. Asked for with their state, which needs not be the present one.
inline constexpr FourCC kRows = "Krws"_fcc;

inline constexpr FourCC kItems = "Krcs"_fcc;  ///< Bytes: the numbers are big-endian.
inline constexpr FourCC kItemList = "Kidl"_fcc;
inline constexpr FourCC kFrom = "MVFP"_fcc;
inline constexpr FourCC kTo = "MVTP"_fcc;

inline constexpr FourCC kDirection = "Kdir"_fcc;
inline constexpr FourCC kSortMode = "Ktyp"_fcc;
inline constexpr FourCC kCanSort = "Tisd"_fcc;
inline constexpr FourCC kHasMore = "Kcte"_fcc;
inline constexpr FourCC kCancelled = "Canc"_fcc;
inline constexpr FourCC kApply = "Kapl"_fcc;

inline constexpr FourCC kField = "Kfid"_fcc;
inline constexpr FourCC kFieldName = "Kfnm"_fcc;
inline constexpr FourCC kLanguage = "LaID"_fcc;
inline constexpr FourCC kHasField = "Khas"_fcc;
inline constexpr FourCC kFieldType = "KbTy"_fcc;
inline constexpr FourCC kIsIndexed = "Tisi"_fcc;
inline constexpr FourCC kSourceField = "MFiS"_fcc;
inline constexpr FourCC kTargetField = "MFiD"_fcc;
inline constexpr FourCC kHasName = "FHsN"_fcc;
inline constexpr FourCC kFieldProperty = "FSID"_fcc;

/// A list with one record for each field.
inline constexpr FourCC kDescriptions = "FDAT"_fcc;
inline constexpr FourCC kDescribedField = "FDId"_fcc;
inline constexpr FourCC kDescribedName = "FDNm"_fcc;
inline constexpr FourCC kDescribedIndex = "FDSi"_fcc;
inline constexpr FourCC kDescribedInAll = "FDHP"_fcc;
/// The base type, and the `index_bits` that the field has in every catalog. Older servers send neither.
inline constexpr FourCC kDescribedType = "FDTy"_fcc;
inline constexpr FourCC kDescribedKinds = "FDIx"_fcc;

inline constexpr FourCC kCombination = "Comb"_fcc;
/// A list: each query is wrapped under `kQuery` beside its catalog, or a plain query's pack that also has the catalog.
inline constexpr FourCC kQueries = "QryL"_fcc;
inline constexpr FourCC kQuery = "Qury"_fcc;

inline constexpr FourCC kFields = "FIDs"_fcc;    ///< GUIDs.
inline constexpr FourCC kFieldIDs = "WFId"_fcc;  ///< A saved list of IDs.
inline constexpr FourCC kDateField = "FUid"_fcc;
inline constexpr FourCC kFirstDay = "strt"_fcc;
inline constexpr FourCC kDays = "days"_fcc;
inline constexpr FourCC kCounts = "stat"_fcc;

inline constexpr FourCC kSetName = "StNa"_fcc;
inline constexpr FourCC kFillMode = "FlCo"_fcc;
inline constexpr FourCC kNamePattern = "StAc"_fcc;
inline constexpr FourCC kWantedFile = "FnSg"_fcc;
inline constexpr FourCC kFolder = "StSh"_fcc;
inline constexpr FourCC kFile = "CFna"_fcc;

// Of notices
inline constexpr FourCC kNoticeRecord = "TCID"_fcc;
inline constexpr FourCC kNoticeIndex = "TIDX"_fcc;
inline constexpr FourCC kOldIndex = "OIDX"_fcc;
inline constexpr FourCC kNewIndex = "NIDX"_fcc;
inline constexpr FourCC kMoved = "MvdO"_fcc;
inline constexpr FourCC kName = "Kcnm"_fcc;
inline constexpr FourCC kAccessible = "Kcac"_fcc;
inline constexpr FourCC kNoticeField = 34;

}  // namespace super_key
