/*
 * Opens regular files and reads, writes, resizes and locks them through an owned descriptor.
 * Opening checks the file's kind and the opening rule on the descriptor itself, and truncates only
 * after that. Reads and writes share one loop that carries on after short or interrupted calls,
 * and locks share one path that settles the differences between drives. Reading a whole file and
 * the two probes for other users of a file build on these parts.
 */
#include "platform/system/file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <csignal>

#include "platform/system/errno_keeper.h"
#include "platform/system/file_system.h"
#include "platform/system/mounts.h"
#include "platform/system/opening_rule.h"
#include "platform/system/path_at.h"
#include "platform/system/read_faults.h"

namespace platform {
namespace {

// The umask takes its bits away: with 022 a new file gets 0644.
constexpr mode_t kNewFilePermissions = 0666;

// O_TRUNC is left out on purpose, as `File::open` must look for locks before it empties a file.
// Reading needs no flag of its own, because O_RDONLY is 0.
int openFlags(FileAccess access, FileCreation creation) {
  // Not blocking keeps the opening of a pipe from hanging; regular files ignore the flag.
  int flags = O_CLOEXEC | O_NOCTTY | O_NONBLOCK;
  if (access == FileAccess::kWrite) flags |= O_WRONLY;
  if (access == FileAccess::kReadWrite) flags |= O_RDWR;
  if (creation != FileCreation::kOpenExisting) flags |= O_CREAT;
  // Together with O_CREAT this fails with EEXIST for any existing name, even a dangling link.
  if (creation == FileCreation::kCreateNew) flags |= O_EXCL;
  return flags;
}

/// On NFS drives, a shared lock takes the right to read, and an exclusive one that to write. Whoever lacks it gets the
/// other kind, which at least keeps out those with an exclusive one.
int lockWith(int descriptor, FileLock kind, int flags) {
  const auto lock = [&](int operation) {
    return retryInterrupted([&] { return ::flock(descriptor, operation | flags); });
  };
  const bool isShared = kind == FileLock::kShared;
  const int result = lock(isShared ? LOCK_SH : LOCK_EX);
  // A descriptor that is not open at all gets EBADF both times, so it still fails.
  return result != 0 && errno == EBADF ? lock(isShared ? LOCK_EX : LOCK_SH) : result;
}

// Asks the descriptor and not the path, so the file checked is the one that will be used.
bool isRegular(const File& file) {
  struct stat status {};
  if (::fstat(file.descriptor(), &status) != 0) return false;
  return S_ISREG(status.st_mode) || failWith(S_ISDIR(status.st_mode) ? EISDIR : EINVAL);
}

bool truncateUnlessHeld(File& file) {
  // A shared lock is refused only while somebody has an exclusive one. Any other failure means
  // that the drive has no locks, and truncation goes ahead.
  if (!file.tryLock(FileLock::kShared) && errno == EWOULDBLOCK) return failWith(EBUSY);
  if (!file.resize(0)) return false;
  ::flock(file.descriptor(), LOCK_UN);
  return true;
}

/// Calls `step(done)` until `count` bytes are through or it answers 0.
template <typename Step>
std::optional<size_t> transfer(size_t count, Step step) {
  // With `count` 10 and steps that move 6 and 4 bytes, `step` is called with 0 and then 6. An
  // error gives nothing, even when earlier steps have moved bytes.
  size_t done = 0;
  while (done < count) {
    const ssize_t moved = retryInterrupted([&] { return step(done); });
    if (moved < 0) return std::nullopt;
    if (moved == 0) break;
    done += static_cast<size_t>(moved);
  }
  return done;
}

/// Clients of network drives have no lease to give unless the server has given them one.
bool isOnNetwork(const std::string& path) {
  const auto mount = mountOf(realPath(path).value_or(path));
  return mount && mount->isNetwork();
}

}  // namespace

File& File::operator=(File&& other) noexcept {
  // `previous` closes the old descriptor on leaving. Assigning a File to itself is harmless:
  // `release` has emptied it before the exchange, which puts the same descriptor back.
  const File previous(std::exchange(descriptor_, other.release()));
  return *this;
}

// The result of closing is lost here; whoever needs it calls `close` first.
File::~File() {
  const ErrnoKeeper keeper;
  if (*this) close();
}

File File::open(const std::string& path, FileAccess access, FileCreation creation) {
  const PathAt at(path);
  File file(retryInterrupted(
      [&] { return ::openat(at.folder(), at.name(), openFlags(access, creation), kNewFilePermissions); }));
  if (!file && access == FileAccess::kRead) noteReadFault(errno);
  // A refused file is closed by its destructor, which keeps the `errno` that explains the refusal.
  if (!file || !isRegular(file) || !OpeningRule::allows(path, file)) return {};
  if (creation == FileCreation::kCreateOrTruncate && !truncateUnlessHeld(file)) return {};
  return file;
}

// The File gives up its descriptor even when closing fails. Linux has freed the number by then,
// and a second try could close somebody else's file.
bool File::close() { return ::close(release()) == 0; }

std::optional<size_t> File::read(void* buffer, size_t count) {
  auto* bytes = static_cast<char*>(buffer);
  const auto got = transfer(count, [&](size_t done) { return ::read(descriptor_, bytes + done, count - done); });
  if (!got) noteReadFault(errno);
  return got;
}

std::optional<size_t> File::readAt(uint64_t offset, void* buffer, size_t count) const {
  auto* bytes = static_cast<char*>(buffer);
  const auto got = transfer(count, [&](size_t done) {
    return ::pread(descriptor_, bytes + done, count - done, static_cast<off_t>(offset + done));
  });
  if (!got) noteReadFault(errno);
  return got;
}

bool File::write(const void* bytes, size_t count) {
  const auto* start = static_cast<const char*>(bytes);
  // An empty result never equals `count`, so errors and short writes both give false.
  return count == transfer(count, [&](size_t done) { return ::write(descriptor_, start + done, count - done); });
}

bool File::writeAt(uint64_t offset, const void* bytes, size_t count) {
  const auto* start = static_cast<const char*>(bytes);
  return count == transfer(count, [&](size_t done) {
           return ::pwrite(descriptor_, start + done, count - done, static_cast<off_t>(offset + done));
         });
}

std::optional<uint64_t> File::position() const {
  const off_t position = ::lseek(descriptor_, 0, SEEK_CUR);
  if (position < 0) return std::nullopt;
  return position;
}

bool File::seek(uint64_t position) { return ::lseek(descriptor_, static_cast<off_t>(position), SEEK_SET) >= 0; }

std::optional<uint64_t> File::size() const {
  struct stat status {};
  if (::fstat(descriptor_, &status) != 0) return std::nullopt;
  return status.st_size;
}

// Growing fills with zeros. The position stays, even when it is then beyond the end.
bool File::resize(uint64_t size) {
  return retryInterrupted([&] { return ::ftruncate(descriptor_, static_cast<off_t>(size)); }) == 0;
}

bool File::sync() {
  return retryInterrupted([&] { return ::fsync(descriptor_); }) == 0;
}

bool meansLocked(int reason) { return reason == EWOULDBLOCK || reason == EACCES; }

bool File::tryLock(FileLock kind) {
  if (lockWith(descriptor_, kind, LOCK_NB) == 0) return true;
  // Folds the reasons into one, so that callers need to compare only with EWOULDBLOCK.
  return failWith(meansLocked(errno) ? EWOULDBLOCK : errno);
}

// A drive without locks counts as success, unlike in `tryLock`.
bool File::lock(FileLock kind) { return lockWith(descriptor_, kind, 0) == 0 || !meansLocked(errno); }

std::optional<std::string> readFile(const std::string& path, size_t maxBytes) {
  // The stated size is only a hint: files grow, and those of /proc state none.
  constexpr size_t kStep = 4096;
  File file = File::open(path, FileAccess::kRead);
  if (!file) return std::nullopt;
  std::string content;
  size_t expected = file.size().value_or(0);
  // A file whose stated size is above the limit fails before a byte is read.
  while (expected <= maxBytes) {
    const size_t known = content.size();
    content.resize(expected + kStep);
    const auto count = file.read(content.data() + known, content.size() - known);
    if (!count) return std::nullopt;
    expected = known + *count;
    // Room left in the buffer proves the end of the file. A /proc file stating 0 gets 4096 bytes
    // of room; if it yields 100, that is all, while a full 4096 causes another round with 4096
    // more.
    if (expected < content.size() && expected <= maxBytes) {
      content.resize(expected);
      return content;
    }
  }
  errno = EFBIG;
  return std::nullopt;
}

// A file that cannot be opened counts as not held. The lock taken for the test goes when `file`
// closes.
bool isFileHeld(const std::string& path) {
  const ErrnoKeeper keeper;
  File file = File::open(path, FileAccess::kRead);
  return file && !file.tryLock(FileLock::kShared) && errno == EWOULDBLOCK;
}

bool isOpenForWriting(const std::string& path) {
  const ErrnoKeeper keeper;
  const File file = File::open(path, FileAccess::kRead);
  // Whoever opens the file during the lease has the system send a signal. The usual one would end the process, and
  // this one does nothing.
  if (!file || ::fcntl(file.descriptor(), F_SETSIG, SIGURG) != 0) return false;
  // The system refuses a read lease with EAGAIN while the file is open for writing. Other reasons,
  // such as EACCES for the file of another user, say nothing about writers.
  if (::fcntl(file.descriptor(), F_SETLEASE, F_RDLCK) != 0) return errno == EAGAIN && !isOnNetwork(path);
  ::fcntl(file.descriptor(), F_SETLEASE, F_UNLCK);
  return false;
}

}  // namespace platform
