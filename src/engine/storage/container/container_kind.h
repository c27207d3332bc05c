// What a container file is for, and the choices made when one is created.
#pragma once

#include <cstdint>

enum class ContainerKind { kCatalog = 0, kBackup = 1, kTemporary = 3 };

inline constexpr uint16_t kCurrentFormatVersion = 12;
inline constexpr uint16_t kOldFormatVersion = 11;
inline constexpr uint16_t kBackupFormatVersion = 5;

struct ContainerFormat {
  bool foreignByteOrder = false;
  uint16_t version = kCurrentFormatVersion;  ///< A backup container always gets kBackupFormatVersion.
};

/// When the end of a write access reaches the disk.
enum class SaveMode : int32_t {
  kLater = 0,   ///< Within about a second, together with its neighbours.
  kAtOnce = 1,  ///< Before the write access ends.
};
