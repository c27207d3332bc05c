/*
 * Puts its own pread and pwrite, with their 64-bit variants, in front of the system's, so that
 * chosen calls on one file can fail. Each call first asks FailingDisk::fails(), which compares it
 * with the one current object; it then either returns -1 with errno set or goes on to the real
 * function. Without a living FailingDisk, everything passes through.
 */
#include "tests/support/failing_disk.h"

#include <dlfcn.h>
#include <unistd.h>

#include <array>
#include <shared_mutex>

namespace {

// Reads and writes on many threads share it. The constructor and destructor take it alone, so no
// call can still be using an object that is going away.
std::shared_mutex lock;
FailingDisk* current = nullptr;

template <typename Function>
Function* systems(const char* name) {
  // RTLD_NEXT skips the definitions below; an ordinary lookup could find them again and recurse
  // without end.
  return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

ssize_t readAt(int descriptor, void* buffer, size_t size, off_t offset) {
  static const auto read = systems<ssize_t(int, void*, size_t, off_t)>("pread64");
  return FailingDisk::fails(descriptor, FailingDisk::Fails::kReading) ? -1 : read(descriptor, buffer, size, offset);
}

ssize_t writeAt(int descriptor, const void* buffer, size_t size, off_t offset) {
  static const auto write = systems<ssize_t(int, const void*, size_t, off_t)>("pwrite64");
  return FailingDisk::fails(descriptor, FailingDisk::Fails::kWriting) ? -1 : write(descriptor, buffer, size, offset);
}

}  // namespace

extern "C" {
ssize_t pread(int descriptor, void* buffer, size_t size, off_t offset) {
  return readAt(descriptor, buffer, size, offset);
}
ssize_t pread64(int descriptor, void* buffer, size_t size, off64_t offset) {
  return readAt(descriptor, buffer, size, offset);
}
ssize_t pwrite(int descriptor, const void* buffer, size_t size, off_t offset) {
  return writeAt(descriptor, buffer, size, offset);
}
ssize_t pwrite64(int descriptor, const void* buffer, size_t size, off64_t offset) {
  return writeAt(descriptor, buffer, size, offset);
}
}

FailingDisk::FailingDisk(std::string path, Fails what, int from, bool onlyOne, int reason)
    : path_(std::move(path)), what_(what), from_(from), onlyOne_(onlyOne), reason_(reason) {
  const std::scoped_lock guard(lock);
  current = this;
}

FailingDisk::~FailingDisk() {
  const std::scoped_lock guard(lock);
  current = nullptr;
}

bool FailingDisk::fails(int descriptor, Fails what) {
  const std::shared_lock guard(lock);
  // Calls of the other kind leave here and are not counted.
  if (!current || current->what_ != what) return false;
  std::array<char, 4096> target{};
  const std::string link = "/proc/self/fd/" + std::to_string(descriptor);
  const ssize_t length = readlink(link.c_str(), target.data(), target.size());
  // readlink adds no terminating zero, hence the explicit length. The path has to be spelled as
  // the kernel reports it: absolute and with symbolic links resolved.
  if (length < 0 || std::string_view(target.data(), length) != current->path_) return false;
  const int call = ++current->calls_;
  // With from_ at 3, calls 1 and 2 pass; after that either call 3 alone fails, or 3 and all later
  // ones.
  if (current->onlyOne_ ? call != current->from_ : call < current->from_) return false;
  errno = current->reason_;
  return true;
}
