// CLogger writes a trace file, filtered by a mask of levels. Several threads may share one. When
// the file cannot be written, the messages are lost without a report.
#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <string>
#include <string_view>

class CLogger {
 public:
  /// Empties the file. A relative name lies in the installation folder.
  void initialize(uint32_t mode, uint32_t levelMask, std::string_view fileName);

  /// The mode is the caller's own value; the logger only keeps it.
  uint32_t mode() const { return mode_; }
  void setMode(uint32_t mode) { savedMode_ = mode_.exchange(mode); }
  void resetMode() { mode_ = savedMode_.load(); }

  /// At most 255 bytes; no line end is added.
  [[gnu::format(printf, 3, 4)]] void trace(uint32_t level, const char* format, ...);
  void dump(uint32_t level, const char* data, size_t length);

  /// Keeps several writes together: `std::scoped_lock guard(logger);`
  void lock() { mutex_.lock(); }
  void unlock() { mutex_.unlock(); }

 private:
  std::recursive_mutex mutex_;
  std::string path_;
  std::atomic<uint32_t> levelMask_ = 0;
  std::atomic<uint32_t> mode_ = 0;
  std::atomic<uint32_t> savedMode_ = 0;
};
