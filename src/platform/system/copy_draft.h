// Where a file's new content is written before it gets its name: a hidden file beside the target, named after it and
// locked while its owner lives. So the next copy to that name recognises what a process that died has left there, and
// takes its place. Failures leave their reason in `errno`.
#pragma once

#include <optional>
#include <string>
#include <utility>

#include "platform/system/file.h"

namespace platform {

class CopyDraft {
 public:
  CopyDraft() = default;
  /// Beside the file that a link leads to. Empty when somebody else is copying to the same name, or the folder does not
  /// take such a file.
  explicit CopyDraft(const std::string& target);
  CopyDraft(CopyDraft&& other) noexcept
      : path_(std::exchange(other.path_, {})),
        file_(std::move(other.file_)),
        hadLeftover_(other.hadLeftover_),
        isInUse_(other.isInUse_) {}
  CopyDraft& operator=(CopyDraft&& other) noexcept;
  ~CopyDraft();

  /// Makes an empty file, so that nobody else takes the name before the copy is there. Fails with EEXIST when the name
  /// is taken by more than the leftover of an earlier copy, and with EBUSY when somebody else is about to take it. The
  /// draft may be empty all the same.
  static std::optional<CopyDraft> reserve(const std::string& target);

  explicit operator bool() const { return !path_.empty(); }
  const std::string& path() const { return path_; }
  /// Where to write: on SMB drives the lock keeps out every other descriptor, even those of this program.
  File& file() { return file_; }
  /// For the file that has been renamed to its target.
  void release();

 private:
  static std::string pathFor(const std::string& target);

  std::string path_;
  File file_;
  bool hadLeftover_ = false;
  bool isInUse_ = false;  ///< By another copy to the same name.
};

}  // namespace platform
