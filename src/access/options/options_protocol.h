// The requests that an options manager serves for remote clients, and the keys of their packs.
#pragma once

#include "platform/com/four_cc.h"

enum class OptionsRequest : int32_t {
  kReadOptions = "RdUO"_fcc,
  kWriteOptions = "WrUO"_fcc,
  kWriteRecentValues = "WrLs"_fcc,
  kGetChangeCounter = "GUOT"_fcc,
  kGetAtPath = "LUOP"_fcc,
  kSetAtPath = "SUOP"_fcc,
  kCopySet = "CpyS"_fcc,
  kRenameSet = "RnmS"_fcc,
  kDeleteSet = "DelS"_fcc,
  kNewSet = "NSFP"_fcc,
  kImportSets = "MSSt"_fcc,
  kUnloadDisconnectedUsers = "UDCU"_fcc,
};

namespace options_request_key {
/// A kind's code, or 0 to 2 for record view, category view and asset handling sets.
inline constexpr FourCC kKind = "SetT"_fcc;
inline constexpr FourCC kShared = "ShSt"_fcc;
inline constexpr FourCC kOldName = "OldS"_fcc;
inline constexpr FourCC kNewName = "NewS"_fcc;
inline constexpr FourCC kName = "SetN"_fcc;
/// A new set; in a reply, the user's options.
inline constexpr FourCC kSet = "SetP"_fcc;
inline constexpr FourCC kOptions = "UsrO"_fcc;
inline constexpr FourCC kRecentValues = "LRUs"_fcc;
inline constexpr FourCC kPath = "PATH"_fcc;
inline constexpr FourCC kValue = "PPck"_fcc;
inline constexpr FourCC kMergeMode = "HDpM"_fcc;
inline constexpr FourCC kChangeCounter = "TIME"_fcc;
}  // namespace options_request_key
