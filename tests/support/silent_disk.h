// A disk that answers nothing, as a network share whose server has gone.
#pragma once

#include <string>

/// Lies over a folder. Only this thread sees it, with the threads and programs that it starts from then on.
class SilentDisk {
 public:
  explicit SilentDisk(std::string folder);
  ~SilentDisk() { remove(); }
  SilentDisk(const SilentDisk&) = delete;
  SilentDisk& operator=(const SilentDisk&) = delete;

  /// False where the process may not mount.
  bool isMounted() const { return mounted_; }
  /// Whoever waits for it then gets an error, and finds the folder as it was.
  void remove();

 private:
  const std::string folder_;
  int connection_;
  bool mounted_ = false;
};
