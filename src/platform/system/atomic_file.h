// The one way to replace a file: write a temporary file beside it, sync, rename. Until `commit`
// succeeds the old file is untouched, whatever fails and whenever the process dies.
//
// An existing file keeps its permissions, access list and user attributes, and a symbolic link keeps pointing
// at it. A write-protected file, or one that somebody holds locked, is not replaced. Failures
// leave their reason in `errno`. An AtomicFile belongs to one thread.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/system/copy_draft.h"
#include "platform/system/file.h"

namespace platform {

struct FileStatus;

/// Who may read the file. `kOwnerOnly` also takes the rights of others from a file that existed before.
enum class FilePrivacy { kByUmask, kOwnerOnly };

class AtomicFile {
 public:
  /// The content goes to `draft`, or else to a file with a name that nobody can foresee.
  explicit AtomicFile(const std::string& path, FilePrivacy privacy = FilePrivacy::kByUmask, CopyDraft draft = {});
  AtomicFile(const AtomicFile&) = delete;
  AtomicFile& operator=(const AtomicFile&) = delete;
  /// Discards what was not committed.
  ~AtomicFile();

  /// False once opening or a `write` has failed; `commit` then fails too.
  explicit operator bool() const { return error_ == 0; }
  bool write(const void* bytes, size_t count);
  bool write(std::string_view bytes) { return write(bytes.data(), bytes.size()); }
  /// For writers that seek or need a descriptor or a path. They check their own results.
  File& file() { return draft_ ? draft_.file() : file_; }
  const std::string& temporaryPath() const { return temporaryPath_; }

  bool commit();
  /// As `commit`, but fails with EEXIST when the path is taken.
  bool commitAsNew();
  /// As `commit`, but fails with ESTALE when the old file has changed since it had the state `known`, or when a program
  /// has it open for writing.
  bool commitOver(const FileStatus& known);

 private:
  bool finish(bool mayReplace, const FileStatus* known = nullptr);
  bool fail();

  std::string path_;
  CopyDraft draft_;
  std::string temporaryPath_;
  File file_;
  int error_ = 0;
};

/// Where the file lies, or is to lie. A link that leads nowhere is no place: its disk may come back.
std::optional<std::string> placeOf(const std::string& path);

bool replaceFile(const std::string& path, std::string_view content, FilePrivacy privacy = FilePrivacy::kByUmask);

}  // namespace platform
