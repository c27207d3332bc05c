// The messages that read and change a catalog's categories, which proxies of catalogs and of collections send alike,
// and the notices of such changes.
#pragma once

#include <cstdint>

#include "platform/com/four_cc.h"

namespace category_message {

inline constexpr int32_t kExport = "GCTG"_fcc;
inline constexpr int32_t kAdd = "ADDC"_fcc;         ///< Also a notice.
inline constexpr int32_t kAddRelated = "ADRC"_fcc;  ///< Also a notice.
inline constexpr int32_t kAddNumbered = "AMDR"_fcc;
inline constexpr int32_t kAddFolder = "AWDR"_fcc;
inline constexpr int32_t kAddURI = "AUDR"_fcc;
inline constexpr int32_t kDelete = "DELC"_fcc;  ///< Also a notice.
inline constexpr int32_t kCheckDeletion = "CDEL"_fcc;
inline constexpr int32_t kMove = "SPTC"_fcc;  ///< Also a notice.
inline constexpr int32_t kMakeOrdinary = "SCNM"_fcc;
inline constexpr int32_t kMakeRelated = "SCRL"_fcc;  ///< Also a notice.
inline constexpr int32_t kMakeNumbered = "SMDR"_fcc;
inline constexpr int32_t kMakeFolder = "SWDR"_fcc;
inline constexpr int32_t kMakeURI = "SUDR"_fcc;
inline constexpr int32_t kMakeMaster = "SCMA"_fcc;
inline constexpr int32_t kRename = "CTMV"_fcc;  ///< Also a notice.

inline constexpr int32_t kTypeChanged = "SCTY"_fcc;  ///< A notice.
inline constexpr int32_t kTreeReset = "CTRs"_fcc;    ///< A notice.

}  // namespace category_message

namespace category_key {

inline constexpr FourCC kID = "CTID"_fcc;
inline constexpr FourCC kParentID = "CPID"_fcc;
inline constexpr FourCC kOriginalID = "COID"_fcc;
inline constexpr FourCC kName = "CTNM"_fcc;
inline constexpr FourCC kType = "CTYP"_fcc;
inline constexpr FourCC kVolumeID = "MDVO"_fcc;
inline constexpr FourCC kDirectoryID = "MDIR"_fcc;
inline constexpr FourCC kPath = "WDIR"_fcc;
inline constexpr FourCC kURI = "UDIR"_fcc;
/// In `kAdd` and `kAddFolder`: an existing category will do. In its answer: that is one.
inline constexpr FourCC kExisting = "CTEX"_fcc;

}  // namespace category_key
