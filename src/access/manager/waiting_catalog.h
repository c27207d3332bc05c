// A catalog of a server's list whose file could not be opened, and whether it is time for another attempt.
#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <utility>

#include "access/manager/catalog_list.h"
#include "platform/system/file_system.h"

class WaitingCatalog {
 public:
  enum class Was {
    kServed,       ///< Until now.
    kOverwritten,  ///< While it was served. The new content may still be on its way.
    kNotYetOpen,   ///< Since the server has started.
  };

  WaitingCatalog(const ListedCatalog& entry, Was was);

  const ListedCatalog& entry() const { return entry_; }

  /// Whether the file is there and whole, as far as that can be told. A file that somebody puts where none was may
  /// still be written, or lack its journal. So it counts only when it has come with its disk.
  bool isReady();

  /// False for the reason of the last attempt, which the log has already.
  bool isNews(const CXString& reason) { return std::exchange(reason_, reason) != reason; }

 private:
  using Clock = std::chrono::steady_clock;

  static constexpr std::chrono::seconds kFirstPause{3};
  static constexpr std::chrono::seconds kLongestPause{30};

  ListedCatalog entry_;
  std::string path_;
  std::optional<platform::FileStatus> seen_;
  std::optional<uint64_t> emptyDisk_;  ///< Where the file would have to be put.
  CXString reason_;
  std::chrono::seconds pause_ = kFirstPause;
  Clock::time_point next_;
};
