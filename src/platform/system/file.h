// An open file, and whole-file reading and replacing.
//
// Paths here are native byte strings. Failures leave their reason in `errno`. Descriptors are
// closed on exec. A File belongs to one thread at a time, except for `readAt` and `writeAt`.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

namespace platform {

enum class FileAccess { kRead, kWrite, kReadWrite };
enum class FileCreation { kOpenExisting, kCreateNew, kOpenOrCreate, kCreateOrTruncate };
enum class FileLock { kShared, kExclusive };

class File {
 public:
  File() = default;
  /// Takes over the descriptor.
  explicit File(int descriptor) : descriptor_(descriptor) {}
  File(File&& other) noexcept : descriptor_(other.release()) {}
  File& operator=(File&& other) noexcept;
  ~File();

  /// Opens regular files only, so a pipe or a device can never block the caller. A file that
  /// somebody holds locked is not truncated.
  static File open(const std::string& path, FileAccess access, FileCreation creation = FileCreation::kOpenExisting);

  explicit operator bool() const { return descriptor_ >= 0; }
  /// Leads this process to the open file, even when its own path leads elsewhere by now.
  std::string lastingPath() const { return "/proc/self/fd/" + std::to_string(descriptor_); }
  int descriptor() const { return descriptor_; }
  int release() { return std::exchange(descriptor_, -1); }
  bool close();

  /// The bytes read, fewer than `count` only at the end of the file.
  std::optional<size_t> read(void* buffer, size_t count);
  std::optional<size_t> readAt(uint64_t offset, void* buffer, size_t count) const;
  /// Writes all bytes or fails.
  bool write(const void* bytes, size_t count);
  bool write(std::string_view bytes) { return write(bytes.data(), bytes.size()); }
  bool writeAt(uint64_t offset, const void* bytes, size_t count);

  std::optional<uint64_t> position() const;
  bool seek(uint64_t position);
  std::optional<uint64_t> size() const;
  bool resize(uint64_t size);
  bool sync();

  /// An advisory lock (flock), held until the file is closed. `tryLock` fails with EWOULDBLOCK when somebody else has
  /// one, and otherwise where the drive knows no locks.
  bool tryLock(FileLock kind);
  /// Waits for it. Where the drive knows no locks, nobody is kept out.
  bool lock(FileLock kind);

 private:
  int descriptor_ = -1;
};

/// Whether an `errno` value says that somebody else holds a lock. Any other means that the drive has none to give.
bool meansLocked(int reason);

/// The whole content; fails with EFBIG above `maxBytes`.
std::optional<std::string> readFile(const std::string& path, size_t maxBytes = size_t{1} << 30);

/// Whether somebody holds the file with an exclusive lock, as an open catalog is held.
bool isFileHeld(const std::string& path);

/// Whether any program has the file open for writing. False where that cannot be found out: for the files of others,
/// and on network volumes.
bool isOpenForWriting(const std::string& path);

}  // namespace platform
