// The messages of a remote file manager. Replies are what IRemoteFileManager hands out.
#pragma once

#include "platform/com/four_cc.h"

namespace file_message {

inline constexpr int32_t kGetPlatform = "Fgpl"_fcc;
inline constexpr int32_t kListFolder = "Flfo"_fcc;
inline constexpr int32_t kListVolumes = "Flvo"_fcc;
inline constexpr int32_t kGetCurrentFolder = "Fgcf"_fcc;
inline constexpr int32_t kCreateFolder = "Fcfi"_fcc;
inline constexpr int32_t kDeleteFolder = "Fdfi"_fcc;
inline constexpr int32_t kRenameFolder = "Frfi"_fcc;
inline constexpr int32_t kGetFileInfo = "Fgfi"_fcc;

}  // namespace file_message

namespace file_key {

inline constexpr FourCC kPlatform = "FPla"_fcc;
inline constexpr FourCC kPath = "FiNa"_fcc;
inline constexpr FourCC kNewPath = "FiNw"_fcc;
inline constexpr FourCC kFields = "FiFd"_fcc;
inline constexpr FourCC kFlags = "FiFl"_fcc;  ///< Also the kinds to list.
inline constexpr FourCC kFilter = "FiFt"_fcc;
inline constexpr FourCC kKind = "FTyp"_fcc;

}  // namespace file_key
