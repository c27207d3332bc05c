// A disk that fails while one file is read or written, as a network drive that sleeps or a cable that is loose.
#pragma once

#include <atomic>
#include <cerrno>
#include <string>

/// One at a time. Only files that this process has open are concerned, whatever their threads.
class FailingDisk {
 public:
  enum class Fails { kReading, kWriting };

  /// All calls fail from the one with that number on, or just that one.
  explicit FailingDisk(std::string path, Fails what = Fails::kReading, int from = 1, bool onlyOne = false,
                       int reason = EIO);
  FailingDisk(const FailingDisk&) = delete;
  FailingDisk& operator=(const FailingDisk&) = delete;
  ~FailingDisk();

  int calls() const { return calls_; }

  /// For the functions that stand in for the system's.
  static bool fails(int descriptor, Fails what);

 private:
  const std::string path_;
  const Fails what_;
  const int from_;
  const bool onlyOne_;
  const int reason_;
  std::atomic<int> calls_ = 0;
};
