#include <dirent.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdlib>

#include "base/memory/handle.h"
#include "base/util/scope_guard.h"
#include "engine/storage/io/disk_patience.h"
#include "engine/storage/io/file_system.h"
#include "engine/storage/io/storage_error.h"
#include "platform/system/file.h"
#include "platform/system/file_system.h"
#include "platform/system/mounts.h"

namespace storage {
namespace {

constexpr mode_t kNewFileMode = 0666, kGroupMode = 0060;

StorageError systemError(int number, Fault otherwise, const std::string& path) {
  switch (number) {
    case ENOSPC:
    case EDQUOT:
      return StorageError(Fault::kDiskFull, path);
    case EFBIG:
      return StorageError(Fault::kFileTooLarge, path);
    case ENOENT:
    case ENOTDIR:
      return StorageError(Fault::kFileNotFound, path);
    case EWOULDBLOCK:
      return StorageError(Fault::kFileInUse, path);
    case EACCES:
    case EPERM:
    case EROFS:
      return StorageError(Fault::kReadOnly, path);
    default:
      return StorageError(otherwise, path);
  }
}

/// Runs a system call until it is not interrupted, and throws when it fails.
template <typename Call>
auto checked(Fault fault, const std::string& path, Call call) {
  for (;;) {
    const auto result = call();
    if (result >= 0) return result;
    if (errno != EINTR) throw systemError(errno, fault, path);
  }
}

std::string folderOf(const std::string& path) {
  const size_t slash = path.rfind('/');
  return slash == std::string::npos ? "./" : path.substr(0, slash + 1);
}

/// Best effort, since some file systems cannot sync a folder.
void syncFolderOf(const std::string& path) {
  const int folder = ::open(folderOf(path).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (folder < 0) return;
  ::fsync(folder);
  ::close(folder);
}

/// Of which the rest of the system needs its share.
uint64_t spareMemory() { return ommFreeMem() / 2; }

int newFileInMemory(const std::string& path) {
  return checked(Fault::kWriteFailed, path, [&] { return ::memfd_create("scratch", MFD_CLOEXEC); });
}

class PosixFile final : public File {
 public:
  enum class Use { kPeek, kRead, kWrite, kScratch };

  PosixFile(int descriptor, std::string path, Use use, bool isInMemory = false)
      : descriptor_(descriptor), path_(std::move(path)), use_(use), isInMemory_(isInMemory) {}
  ~PosixFile() override { ::close(descriptor_); }

  void lock() {
    const int kind = isWritable() ? LOCK_EX : LOCK_SH;
    checked(Fault::kFileInUse, path_, [&] {
      const int result = ::flock(descriptor_, kind | LOCK_NB);
      if (result == 0 || errno == EINTR) return result;
      // Some network drives know no locks. What another computer does there shows at the next commit.
      if (!platform::meansLocked(errno)) return 0;
      errno = EWOULDBLOCK;
      return result;
    });
  }

  /// Whether the path names this file.
  bool isAt(const std::string& path) const {
    struct stat own {};
    struct stat named {};
    return ::fstat(descriptor_, &own) == 0 && ::stat(path.c_str(), &named) == 0 && own.st_dev == named.st_dev &&
           own.st_ino == named.st_ino;
  }

  /// Gives the file to the same people, whatever rights new files get here. Best effort, as some disks have no rights.
  void shareLike(const struct stat& original) const {
    const bool hasItsGroup = status().st_gid == original.st_gid || ::fchown(descriptor_, -1, original.st_gid) == 0;
    const mode_t shared = hasItsGroup ? kNewFileMode : kNewFileMode & ~kGroupMode;
    [[maybe_unused]] const int result = ::fchmod(descriptor_, (original.st_mode & shared) | S_IWUSR);
  }

  bool isWritable() const override { return use_ == Use::kWrite || use_ == Use::kScratch; }

  uint64_t size() override { return status().st_size; }

  void read(uint64_t offset, MutableBytes bytes) override {
    while (!bytes.empty()) {
      const ssize_t got = checked(Fault::kReadFailed, path_, [&] {
        const ssize_t result = ::pread(descriptor_, bytes.data(), bytes.size(), offset);
        // Only a file without a lock of its own can be locked by others. Else a refusal, as of a server that checks the
        // rights anew, says no more of the content than any other failure.
        if (result < 0 && errno != EINTR && use_ != Use::kPeek) errno = EIO;
        return result;
      });
      if (got == 0) break;
      offset += got;
      bytes = bytes.subspan(got);
    }
    std::ranges::fill(bytes, 0);
  }

  void write(uint64_t offset, Bytes bytes) override {
    while (!bytes.empty()) {
      const ssize_t done = checked(Fault::kWriteFailed, path_, [&] {
        const ssize_t result = ::pwrite(descriptor_, bytes.data(), bytes.size(), offset);
        const int reason = errno;
        if (result < 0 && isOutOfRoom(reason) && moveToMemory()) return ssize_t{0};
        errno = reason;
        return result;
      });
      offset += done;
      bytes = bytes.subspan(done);
    }
  }

  void resize(uint64_t newSize) override {
    const uint64_t oldSize = size();
    if (use_ == Use::kWrite && newSize > oldSize) {
      checked(Fault::kWriteFailed, path_, [&] {
        const int result = ::fallocate(descriptor_, FALLOC_FL_KEEP_SIZE, oldSize, newSize - oldSize);
        return result < 0 && errno == EOPNOTSUPP ? 0 : result;
      });
    }
    if (isInMemory_ && newSize > oldSize + spareMemory()) throw StorageError(Fault::kDiskFull, path_);
    checked(Fault::kWriteFailed, path_, [&] { return ::ftruncate(descriptor_, newSize); });
  }

  void sync() override {
    checked(Fault::kWriteFailed, path_, [&] { return ::fdatasync(descriptor_); });
  }

  // File systems give the number of a deleted file to the next new one. Those that don't know when a file was made
  // often don't keep its number either.
  uint64_t identity() override {
    struct statx found {};
    constexpr unsigned kWanted = STATX_INO | STATX_BTIME;
    DiskPatience::read([&] {
      if (::statx(descriptor_, "", AT_EMPTY_PATH, kWanted, &found) == 0) return;
      const bool isRefusedBySystem = errno == ENOSYS || errno == EPERM || errno == EINVAL;
      if (!isRefusedBySystem) throw StorageError(Fault::kReadFailed, path_);
    });
    if ((found.stx_mask & kWanted) != kWanted) return 0;
    std::array<uint8_t, sizeof(int64_t) + sizeof(uint32_t)> birth;
    store(&birth[0], found.stx_btime.tv_sec);
    store(&birth[sizeof(int64_t)], found.stx_btime.tv_nsec);
    return uint64_t{checksum(birth)} << 32 | static_cast<uint32_t>(found.stx_ino);
  }

  std::string path() override {
    std::array<char, PATH_MAX> buffer;
    const std::string link = "/proc/self/fd/" + std::to_string(descriptor_);
    const ssize_t length = ::readlink(link.c_str(), buffer.data(), buffer.size());
    if (std::string now(buffer.data(), std::max<ssize_t>(length, 0)); isAt(now)) return isKeptForUs(now) ? "" : now;
    // The link of a file with several may have gone. On a network drive, another computer has renamed or replaced the
    // file.
    const auto mount = platform::mountOf(path_);
    const bool isGone = status().st_nlink == 0 || (mount && mount->isNetwork() && !isAt(path_));
    return isGone ? "" : path_;
  }

  uint64_t freeSpace() override { return use_ == Use::kScratch ? std::max(freeOnDisk(), spareMemory()) : freeOnDisk(); }

  /// For a scratch file: no disk has room for it, so that it goes on in memory. False when there is none either.
  bool moveToMemory() {
    if (use_ != Use::kScratch || isInMemory_ || size() > spareMemory()) return false;
    const int memory = newFileInMemory(path_);
    const ScopeGuard close([&] { ::close(memory); });
    std::vector<uint8_t> buffer(uint64_t{1} << 20);
    for (uint64_t offset = 0; offset < size(); offset += buffer.size()) {
      const size_t length = std::min<uint64_t>(buffer.size(), size() - offset);
      read(offset, MutableBytes(buffer).first(length));
      if (::pwrite(memory, buffer.data(), length, offset) != static_cast<ssize_t>(length)) return false;
    }
    // Readers go on with the old file or begin with the new one.
    isInMemory_ = ::dup3(memory, descriptor_, O_CLOEXEC) >= 0;
    return isInMemory_;
  }

 private:
  /// Clients of network drives rename a deleted file while it is open.
  static bool isKeptForUs(std::string_view path) {
    const std::string_view name = path.substr(path.rfind('/') + 1);
    return std::ranges::any_of(std::array<std::string_view, 2>{".nfs", ".fuse_hidden"}, [&](std::string_view prefix) {
      return name.starts_with(prefix) && name.size() > prefix.size() &&
             name.find_first_not_of("0123456789abcdef", prefix.size()) == name.npos;
    });
  }

  static bool isOutOfRoom(int reason) { return reason == ENOSPC || reason == EDQUOT || reason == EFBIG; }

  uint64_t freeOnDisk() {
    if (isInMemory_) return 0;
    struct statvfs volume {};
    checked(Fault::kReadFailed, path_, [&] { return ::fstatvfs(descriptor_, &volume); });
    const uint64_t room = uint64_t{volume.f_bavail} * volume.f_frsize;
    rlimit limit{};
    if (::getrlimit(RLIMIT_FSIZE, &limit) != 0 || limit.rlim_cur == RLIM_INFINITY) return room;
    return std::min<uint64_t>(room, limit.rlim_cur - std::min<uint64_t>(limit.rlim_cur, size()));
  }

  struct stat status() const {
    struct stat status {};
    checked(Fault::kReadFailed, path_, [&] { return ::fstat(descriptor_, &status); });
    return status;
  }

  int descriptor_;
  std::string path_;
  Use use_;
  std::atomic<bool> isInMemory_ = false;
};

class PosixFileSystem final : public FileSystem {
 public:
  std::unique_ptr<File> open(const std::string& path, OpenMode mode) override {
    return openWith(path, mode, kNewFileMode);
  }

  std::unique_ptr<File> createLike(const std::string& path, const std::string& original) override {
    struct stat status {};
    if (::stat(original.c_str(), &status) != 0) return openWith(path, OpenMode::kCreate, kNewFileMode);
    std::unique_ptr<PosixFile> file =
        openWith(path, OpenMode::kCreate, (status.st_mode & kNewFileMode & ~kGroupMode) | S_IWUSR);
    file->shareLike(status);
    return file;
  }

  // Until the lock is held another process may replace the file, and a lock on the old one would keep nobody out.
  static std::unique_ptr<PosixFile> openWith(const std::string& path, OpenMode mode, mode_t permissions) {
    for (;;) {
      std::unique_ptr<PosixFile> file = openAndLock(path, mode, permissions);
      if (!file->isAt(path)) continue;
      if (mode == OpenMode::kCreate) {
        file->resize(0);  // only now that the lock shows that nobody has it open
        syncFolderOf(path);
      }
      return file;
    }
  }

  static std::unique_ptr<PosixFile> openAndLock(const std::string& path, OpenMode mode, mode_t permissions) {
    const bool create = mode == OpenMode::kCreate;
    // Writing needs the folder too: the journal lies beside the file.
    bool writable = create || (mayWrite(path) && mayWrite(folderOf(path)));
    const int flags = (create ? O_CREAT : 0) | O_CLOEXEC | O_NONBLOCK;
    const int descriptor = checked(Fault::kReadFailed, path, [&] {
      const int opened = ::open(path.c_str(), (writable ? O_RDWR : O_RDONLY) | flags, permissions);
      if (opened >= 0 || create || !writable || (errno != EACCES && errno != EPERM && errno != EROFS)) return opened;
      writable = false;  // so says the server of the drive
      return ::open(path.c_str(), O_RDONLY | flags);
    });
    auto file =
        std::make_unique<PosixFile>(descriptor, path, writable ? PosixFile::Use::kWrite : PosixFile::Use::kRead);
    file->lock();
    return file;
  }

  std::unique_ptr<File> peek(const std::string& path) override {
    const int descriptor =
        checked(Fault::kReadFailed, path, [&] { return ::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK); });
    return std::make_unique<PosixFile>(descriptor, path, PosixFile::Use::kPeek);
  }

  std::unique_ptr<File> createTemporary(std::string& path) override {
    // People open a catalog also to see what could go from a full disk.
    const int onDisk = ::mkostemp(path.data(), O_CLOEXEC);
    if (onDisk >= 0) ::unlink(path.c_str());
    const bool isInMemory = onDisk < 0;
    return std::make_unique<PosixFile>(isInMemory ? newFileInMemory(path) : onDisk, path, PosixFile::Use::kScratch,
                                       isInMemory);
  }

  bool exists(const std::string& path) override {
    if (::access(path.c_str(), F_OK) == 0) return true;
    if (!platform::meansMissing(errno)) throw systemError(errno, Fault::kReadFailed, path);
    return false;
  }

  bool canReplaceOpenFile(const std::string& path) override {
    const auto mount = platform::mountOf(resolve(path));
    return !mount || !mount->isSmb();
  }

  void remove(const std::string& path) override {
    checked(Fault::kWriteFailed, path, [&] { return ::unlink(path.c_str()); });
    syncFolderOf(path);
  }

  void rename(const std::string& from, const std::string& to) override {
    checked(Fault::kWriteFailed, to, [&] { return ::rename(from.c_str(), to.c_str()); });
    syncFolderOf(to);
  }

  std::string resolve(const std::string& path) override {
    const std::unique_ptr<char, decltype(&std::free)> real(::realpath(path.c_str(), nullptr), &std::free);
    if (!real && !platform::meansMissing(errno)) throw systemError(errno, Fault::kReadFailed, path);
    return real ? real.get() : path;
  }

  std::vector<Entry> listFolderOf(const std::string& path) override {
    const std::string folder = folderOf(path);
    std::vector<Entry> entries;
    DIR* const listing = ::opendir(folder.c_str());
    if (!listing && (errno == EACCES || errno == EPERM || platform::meansMissing(errno))) return entries;
    if (!listing) throw systemError(errno, Fault::kReadFailed, folder);
    const ScopeGuard close([&] { ::closedir(listing); });
    for (errno = 0; const dirent* entry = ::readdir(listing); errno = 0) {
      entries.push_back({folder + entry->d_name, static_cast<uint32_t>(entry->d_ino)});
    }
    if (errno != 0) throw systemError(errno, Fault::kReadFailed, folder);
    return entries;
  }

 private:
  static bool mayWrite(const std::string& path) { return ::faccessat(AT_FDCWD, path.c_str(), W_OK, AT_EACCESS) == 0; }
};

}  // namespace

FileSystem& posixFileSystem() {
  static auto* const system = new PosixFileSystem;  // containers may close during static destruction
  return *system;
}

}  // namespace storage
