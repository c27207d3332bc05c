// How the storage layer fails. Inside it a failure travels as a StorageError; its interfaces catch that and turn it
// into the thread's error state (see guarded.h), so no exception reaches a caller outside this folder.
#pragma once

#include <cstdint>
#include <exception>
#include <source_location>
#include <string>
#include <utility>

namespace storage {

/// The values are the error numbers that users see.
enum class Fault : int32_t {
  kAlreadyReported = 0,  ///< A lower layer has put its own error into the error state.
  kOutOfMemory = 1000,
  kBadSortMap = 2001,
  kReadOnly = 2006,
  kFileNotFound = 2008,
  kFileNotOpen = 2009,
  kFileInUse = 2010,
  kReadFailed = 2015,
  kWriteFailed = 2016,
  kDiskFull = 2017,
  kInconsistent = 8000,
  kDamaged = 8003,
  kContainerTooLarge = 8004,
  kNotFound = 8008,
  kBadArgument = 8010,
  kBadContainer = 8011,
  kBadCatalogVersion = 8012,
  kNotACatalog = 8013,
  kTooManyLogicalFiles = 8014,
  kMissingInterface = 8016,
  kUnusable = 8018,
  kNoLogicalFile = 8020,
  kTableExists = 8023,
  kFieldExists = 8027,
  kNoSuchField = 8028,
  kNoIndexEntry = 8030,
  kNotAnUnsortedList = 8031,
  kNotSupported = 8033,
  kFieldHasGUID = 8039,
  kNotAContainer = 8045,
  kNoFieldIDLeft = 8050,
  kBackupRunning = 8061,
  kBadBackupVersion = 8063,
  kIndexDamaged = 8067,
  kInterrupted = 8068,
  kNotAPhonemeIndex = 8070,
  kFileDeleted = 8073,  ///< While it was open, or another one has taken its place.
  kOverwritten = 8074,  ///< While it was open.
  kFileTooLarge = 8075,
};

/// Whether a file cannot grow any more, which keeps nothing from being saved that needs no room.
inline bool isLackOfRoom(Fault fault) {
  return fault == Fault::kDiskFull || fault == Fault::kFileTooLarge || fault == Fault::kContainerTooLarge;
}

class StorageError : public std::exception {
 public:
  explicit StorageError(Fault fault, std::string parameter = {},
                        std::source_location where = std::source_location::current())
      : fault_(fault), parameter_(std::move(parameter)), where_(where) {}

  const char* what() const noexcept override { return "catalog storage failure"; }
  Fault fault() const { return fault_; }
  /// UTF-8; usually the path of the file.
  const std::string& parameter() const { return parameter_; }
  const std::source_location& where() const { return where_; }

 private:
  Fault fault_;
  std::string parameter_;
  std::source_location where_;
};

inline void require(bool condition, Fault fault, std::source_location where = std::source_location::current()) {
  if (!condition) [[unlikely]] {
    throw StorageError(fault, {}, where);
  }
}

}  // namespace storage
