// What the file store shares with every object that it makes.
#pragma once

#include <cerrno>
#include <optional>
#include <utility>

#include "base/error/error.h"
#include "interfaces/assets/medium_reference.h"
#include "interfaces/options/option_ids.h"
#include "interfaces/options/options.h"
#include "platform/com/interface_ptr.h"
#include "platform/system/file_system.h"

enum class FileStoreError : int32_t {
  kNotFound = 5,
  kCannotDelete = 6,
  kCannotCreate = 7,
  kEmptyReference = 8,
  kUnreadable = 10,
  kCannotCopy = 11,
  kCannotPlace = 12,  ///< Making something in a folder, or renaming.
  kCannotReveal = 13,
  // Why copying fails, where the user can do something about it.
  kDiskFull = 14,
  kMayNotCopy = 15,
  kTooLarge = 16,
  kReadingFailed = 17,
  kNoPath = 203,
  kDiskAway = kDiskAwayError,
  kOutOfReach = kOutOfReachError,
  kAssetMissing = static_cast<int32_t>(Error::kFileNotFound),  ///< With a message that tells of a way out.
};

enum FileStoreString : int32_t {
  kStringFileFilter = 200,
  kStringInsertLabelled = 201,
  kStringInsertMedium = 202,
  kStringCopying = 204,
  kStringSelectFolder = 208,
};

namespace file_option {

inline constexpr GUID kCDROMLabelCheck = "BAB89DD1-E595-11D6-B6C8-0050BAEBA6C7"_guid;

/// An option that is missing or cannot be read is off.
inline bool isOn(IOptions* options, const GUID& option) {
  const ErrorSilencer quiet;
  int32_t value = 0;
  return options && SUCCEEDED(options->getOptionIntegerValue(option, &value)) && value != 0;
}

}  // namespace file_option

/// Reports the reason that `errno` holds.
inline Failure failOnPath(ErrorCode code, std::string_view path) {
  const SystemError cause{errno};
  return fail(code, path, cause);
}

/// Nothing for a time that records cannot hold, such as one before 1970.
inline std::optional<uint32_t> toDate(const platform::Timestamp& time) {
  return std::in_range<uint32_t>(time.seconds) ? std::optional(static_cast<uint32_t>(time.seconds)) : std::nullopt;
}
