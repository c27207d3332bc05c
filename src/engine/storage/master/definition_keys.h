// The keys of a table's definition record.
#pragma once

#include "platform/com/four_cc.h"

namespace definition_key {

inline constexpr FourCC kRecordName = "RcNm"_fcc;
inline constexpr FourCC kTableKind = "TbTp"_fcc;
inline constexpr FourCC kFiles = "RcFl"_fcc;
/// In the list of files: the table's record file.
inline constexpr FourCC kRecordFile = "StdR"_fcc;
inline constexpr FourCC kRecordRecovery = "RRcv"_fcc;
inline constexpr FourCC kTableProperties = "GPro"_fcc;
inline constexpr FourCC kStringList = "StrL"_fcc;
inline constexpr FourCC kStringListCounter = "SLMx"_fcc;
inline constexpr FourCC kLeftTable = "LefR"_fcc;
inline constexpr FourCC kRightTable = "RigR"_fcc;

inline constexpr FourCC kFields = "Flis"_fcc;
inline constexpr FourCC kUsedFieldIDs = "UsdF"_fcc;
inline constexpr FourCC kFieldID = "FiID"_fcc;
inline constexpr FourCC kInternalName = "FINm"_fcc;
inline constexpr FourCC kBaseType = "BasT"_fcc;
inline constexpr FourCC kStringListTable = "SENm"_fcc;
inline constexpr FourCC kGlobalID = "GlID"_fcc;
inline constexpr FourCC kDisplayNames = "FENm"_fcc;
inline constexpr FourCC kLanguage = "LaID"_fcc;
inline constexpr FourCC kDisplayName = "ExNm"_fcc;
inline constexpr FourCC kFieldProperties = "FPro"_fcc;

inline constexpr FourCC kIndexes = "Ilis"_fcc;
inline constexpr FourCC kIndexKind = "IxKd"_fcc;
inline constexpr FourCC kSortList = "SorL"_fcc;

/// Of the has-value list of an index kind, and of the index of one language.
constexpr FourCC indexFile(int32_t kind) { return "HVF0"_fcc | static_cast<FourCC>(kind); }
constexpr FourCC indexPart(uint8_t part) { return (FourCC{part} << 16) + 1; }

}  // namespace definition_key
