// The requests that an options manager serves for remote clients, and the keys of their packs.
#pragma once

#include <algorithm>

#include "interfaces/options/option_keys.h"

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

/// What the stub of a connection sees to itself, and what it posts to the proxy.
namespace options_message {
inline constexpr int32_t kRegister = "OpTL"_fcc;
inline constexpr int32_t kAddListener = "APrL"_fcc;
inline constexpr int32_t kRemoveListener = "RPrL"_fcc;
inline constexpr int32_t kSetLanguage = "SLan"_fcc;
inline constexpr int32_t kOptionChanged = "FPrC"_fcc;
}  // namespace options_message

/// Of the requests that carry a version.
inline constexpr int32_t kOptionsProxyVersion = 0x00070100;

/// The kinds of set that travel as their position here. The others travel as their code.
inline constexpr FourCC kNumberedSetKinds[] = {set_kind::kRecordView, set_kind::kCategoryView,
                                               set_kind::kAssetHandling};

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
/// Sent, and never read: the server knows whose connection it is.
inline constexpr FourCC kUserName = "UsrN"_fcc;
inline constexpr FourCC kVersion = "PctV"_fcc;
inline constexpr FourCC kListenerPath = "LPth"_fcc;
inline constexpr FourCC kLanguage = "Lang"_fcc;
}  // namespace options_request_key
