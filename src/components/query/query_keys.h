// The keys of a query's pack form. They are stored and sent, so they never change.
#pragma once

#include "platform/com/four_cc.h"

namespace query_key {

// The query.
inline constexpr FourCC kConditions = "CnLi"_fcc;
inline constexpr FourCC kPrimaryTable = "PTbN"_fcc;
inline constexpr FourCC kQueryType = "Type"_fcc;

// Every condition. The table is written only where it differs from that of the condition before.
inline constexpr FourCC kKind = "Type"_fcc;
inline constexpr FourCC kCombination = "BlOp"_fcc;
inline constexpr FourCC kOperator = "FiOp"_fcc;
inline constexpr FourCC kFlags = "Flag"_fcc;
inline constexpr FourCC kTable = "TbNm"_fcc;

// Field conditions.
inline constexpr FourCC kField = "FlID"_fcc;
inline constexpr FourCC kValue = "CnVl"_fcc;

// Link conditions.
inline constexpr FourCC kLinkedTable = "CtTN"_fcc;
inline constexpr FourCC kRelationTable = "ReTN"_fcc;
inline constexpr FourCC kEntryID = "CtID"_fcc;
inline constexpr FourCC kEntryText = "CtSt"_fcc;
inline constexpr FourCC kSubQuery = "Qury"_fcc;

// Paired conditions.
inline constexpr FourCC kMeanField = "MnID"_fcc;
inline constexpr FourCC kDeviationField = "SDID"_fcc;
inline constexpr FourCC kMean = "MnVl"_fcc;
inline constexpr FourCC kDeviation = "SDVl"_fcc;
inline constexpr FourCC kMeanRange = "MnRn"_fcc;
inline constexpr FourCC kDeviationRange = "SDRn"_fcc;
inline constexpr FourCC kReferenceID = "RfID"_fcc;
inline constexpr FourCC kNameField = "RNID"_fcc;
inline constexpr FourCC kReferenceName = "RNam"_fcc;

}  // namespace query_key
