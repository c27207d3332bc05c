// The calls of the earliest catalog interface, which has been retired. They take any arguments, do
// nothing, and always give the same answer.
#pragma once

#include <cstdint>

namespace retired {

// A function object whose answer is part of its type. The call returns the type of the template
// argument: bool for `true`, int32_t for `int32_t{0}`.
template <auto kAnswer>
struct Answers {
  // Arguments are still evaluated at the call, but they are bound as const and never looked at, so
  // out arguments keep what the caller put there.
  constexpr auto operator()(const auto&...) const { return kAnswer; }
};

struct DoesNothing {
  constexpr void operator()(const auto&...) const {}
};

}  // namespace retired

// These names are objects, not functions. They need no initializer because the type has no data
// members.
inline constexpr retired::Answers<true> caInit, sInit;

// A caller takes its failure path here, but no error is recorded for it.
inline constexpr retired::Answers<false> caNewSessionCache, caRepairDatabaseIfDamaged, caSetSessionCacheRange,
    caSetSorting, caSetSortDirection, caRecoverRecords, caFindAllRecords, caFind, caFindRecordIDs, caIndex2Recid,
    caRecid2Index, caGetInfo, caGetIndInfo, caGetInfos, caGetDataIDs, caGetData, caGetIndData, caGetThumbnail,
    caGetIndThumbnail, caGetMediaRef, caUpdateData, caMoveAlias, caAddData, caDeleteData, caGetKWListHdl,
    caPutKWListHdl, caKWExists, caGetKWString, caGetKWID, caGetKeyword, caAddKW, caCheckKW, caMakeAliasKW, caAddDirKW,
    caAddPathDirKW, caDeleteKW, caRenameKW, caMoveKW, caSetAliasKW, caSetKWToNormal, caSetDirKW, caSetPathDirKW,
    caGetStatusCount, caGetStatusID, caGetStatusIndex, caGetStatusString, caInsertStatus, caChangeStatusString,
    caDeleteStatus, caGetPrefs, caSetPrefs, caGetLog, caGetLogEntry, caGetUserLogEntry, caGetSessionNumUsers,
    caGetAllUsers, caCompressDatabase, caGetStatRefCount, caCollapse, caExpand;

// The braces fix the answer's type as int32_t.
inline constexpr retired::Answers<int32_t{0}> caGetDBName, caGetClientName, caGetLogLength, caGetUserLogLength;

inline constexpr retired::DoesNothing caExit, caDisposeSessionCache, caDisposeLog, caGetGuestName, caCollapseAll,
    caExpandAll, sExit;
