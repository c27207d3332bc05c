/*
 * Wraps open files and shared mappings so that a failure ends up as a pending library error. The
 * system calls leave their reason in `errno`, and the `ofi` functions report it before another
 * call can overwrite it. `FileMapping` itself leaves failures in `errno`, and its `ofi` wrappers
 * do the reporting. A mapping is opened first, then used through the addresses that `map` gave
 * out, and closing it ends whatever views remain.
 */
#include "base/file/file_io.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include "base/file/file_error.h"
#include "base/file/volumes.h"
#include "platform/system/errno_keeper.h"

using platform::failWith;
using platform::File;
using platform::FileAccess;

namespace {

bool checkHandleOperation(bool succeeded) { return succeeded || failFileOperation(Error::kFileError); }

// On failure `result` keeps its old value.
bool handOut(std::optional<uint64_t> value, uint64_t* result) {
  if (value) *result = *value;
  return checkHandleOperation(value.has_value());
}

}  // namespace

bool ofiOpenFile(const CXString& path, FileAccess access, File* file) {
  // Held in a local until the lock is settled, so a refused file closes here and `file` stays as
  // it was.
  File opened = File::open(nativeLocalPath(path), access);
  const auto lock = access == FileAccess::kRead ? platform::FileLock::kShared : platform::FileLock::kExclusive;
  // A file system without locks is no reason to refuse.
  if (!opened || (!opened.tryLock(lock) && errno == EWOULDBLOCK))
    return failFileOperation(Error::kFileAccessDenied, path);
  *file = std::move(opened);
  return true;
}

bool ofiClose(File& file) { return checkHandleOperation(file.close()); }

bool ofiRead(File& file, size_t count, void* buffer, size_t* bytesRead) {
  const auto done = file.read(buffer, count);
  if (bytesRead) *bytesRead = done.value_or(0);
  // `done` holds a value even when 0 bytes were left to read, so the end of the file is no
  // failure.
  return done || failFileOperation(Error::kReadWriteFailed);
}

bool ofiWrite(File& file, size_t count, const void* bytes) {
  return file.write(bytes, count) || failFileOperation(Error::kReadWriteFailed);
}

bool ofiGetPos(const File& file, uint64_t* position) { return handOut(file.position(), position); }

bool ofiSetPos(File& file, uint64_t position) { return checkHandleOperation(file.seek(position)); }

bool ofiGetEOF(const File& file, uint64_t* size) { return handOut(file.size(), size); }

bool ofiEnlargeFile(File& file, uint64_t newSize) {
  uint64_t size = 0;
  if (!ofiGetEOF(file, &size)) return false;
  if (newSize < size) return fail(Error::kFileBadParameter);
  // posix_fallocate refuses a length of 0, so equal sizes must end here.
  if (newSize == size) return true;
  // The call returns its error instead of setting `errno`. Growing a file from 3 to 10000 bytes
  // reserves 9997 bytes from offset 3.
  errno = ::posix_fallocate(file.descriptor(), static_cast<off_t>(size), static_cast<off_t>(newSize - size));
  return errno == 0 || failFileOperation(Error::kReadWriteFailed);
}

bool ofiReduceFile(File& file, uint64_t newSize) {
  uint64_t size = 0;
  return ofiGetEOF(file, &size) && (size <= newSize || checkHandleOperation(file.resize(newSize)));
}

bool ofiFlushFile(File& file) { return file.sync() || failFileOperation(Error::kReadWriteFailed); }

bool FileMapping::open(const File& file, bool writable) {
  close();
  // With a descriptor of its own, the mapping stays usable after the caller closes `file`.
  file_ = File(::fcntl(file.descriptor(), F_DUPFD_CLOEXEC, 0));
  writable_ = writable;
  return static_cast<bool>(file_);
}

void* FileMapping::map(uint64_t offset, size_t count, bool writable) {
  // An unreadable size counts as 0, which refuses every offset below.
  const uint64_t fileSize = file_.size().value_or(0);
  // Touching a page beyond the file's end would kill the process.
  if (offset >= fileSize || count > fileSize - offset || (writable && !writable_)) {
    errno = EINVAL;
    return nullptr;
  }
  // mmap takes only offsets on a page boundary. With pages of 4096 bytes, offset 5000 gives a lead
  // of 904: the pages start at 4096, and the caller gets the address 904 bytes into them.
  const size_t lead = offset % static_cast<size_t>(::getpagesize());
  const size_t size = lead + (count != 0 ? count : fileSize - offset);
  void* pages = ::mmap(nullptr, size, PROT_READ | (writable ? PROT_WRITE : 0), MAP_SHARED, file_.descriptor(),
                       static_cast<off_t>(offset - lead));
  if (pages == MAP_FAILED) return nullptr;
  return views_.emplace(static_cast<char*>(pages) + lead, View{pages, size}).first->first;
}

bool FileMapping::sync(void* address, size_t count) {
  // Finds the first view that starts after the address; the one before it is the only candidate to
  // hold it.
  auto view = views_.upper_bound(static_cast<char*>(address));
  if (view == views_.begin()) return failWith(EINVAL);
  const auto [pages, size] = (--view)->second;
  const size_t start = static_cast<char*>(address) - static_cast<char*>(pages);
  if (start >= size) return failWith(EINVAL);
  // msync needs a page boundary too, so the range begins at the view's first page. A count of 0
  // reaches to the end of the view.
  return ::msync(pages, count != 0 ? std::min(start + count, size) : size, MS_SYNC) == 0;
}

bool FileMapping::unmap(void* address) {
  // The entry goes even if munmap fails, so the loop in `close` always comes to an end.
  const auto view = views_.extract(static_cast<char*>(address));
  return view ? ::munmap(view.mapped().pages, view.mapped().size) == 0 : failWith(EINVAL);
}

bool FileMapping::close() {
  while (!views_.empty()) unmap(views_.begin()->first);
  return file_ ? file_.close() : failWith(EBADF);
}

bool ofiCreateMemMapping(const File& file, bool writable, FileMapping* mapping) {
  return checkHandleOperation(mapping->open(file, writable));
}

bool ofiMemMap(FileMapping& mapping, uint64_t offset, size_t count, bool writable, void** address) {
  void* view = mapping.map(offset, count, writable);
  if (view) *address = view;
  return checkHandleOperation(view != nullptr);
}

bool ofiSyncMapping(FileMapping& mapping, void* address, size_t count) {
  return checkHandleOperation(mapping.sync(address, count));
}

bool ofiMemUnmap(FileMapping& mapping, void* address) { return checkHandleOperation(mapping.unmap(address)); }

bool ofiCloseMemMapping(FileMapping& mapping) { return checkHandleOperation(mapping.close()); }
