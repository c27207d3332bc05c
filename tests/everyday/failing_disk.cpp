// A library to preload: a disk that fails for a moment, as a full one, or a network drive that sleeps. Only catalogs,
// their backups and their journals are concerned. The file that FAILING_DISK names holds a `Plan`; failing_disk.py
// writes it.
#include <dlfcn.h>
#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdint>
#include <cstdlib>
#include <string>
#include <string_view>

namespace {

// Lies in memory shared through the file, so the order and size of the fields must match what the
// script writes.
struct Plan {
  std::atomic<int32_t> error;  ///< 0 while the disk works.
  // Other than 0 if writes are to fail, 0 if reads are.
  std::atomic<int32_t> writes;
  std::atomic<int32_t> first;         ///< The number of the first call that fails.
  std::atomic<int32_t> milliseconds;  ///< So long the others fail, too.
  // Counts only calls of the failing kind on files of a catalog, while an error is set.
  std::atomic<int32_t> calls;
};

int64_t now() {
  return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now().time_since_epoch())
      .count();
}

Plan* openPlan() {
  const char* const path = std::getenv("FAILING_DISK");
  const int file = path ? ::open(path, O_RDWR | O_CLOEXEC) : -1;
  if (file < 0) return nullptr;
  // Shared, so a plan changed in the file takes effect in the running program. The mapping
  // outlives the descriptor.
  void* const shared = ::mmap(nullptr, sizeof(Plan), PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
  ::close(file);
  return shared == MAP_FAILED ? nullptr : static_cast<Plan*>(shared);
}

bool isOfCatalog(int descriptor) {
  std::array<char, 4096> target{};
  const std::string link = "/proc/self/fd/" + std::to_string(descriptor);
  const ssize_t length = ::readlink(link.c_str(), target.data(), target.size());
  // readlink() writes no closing zero and gives -1 on failure, which becomes an empty name and so
  // no catalog.
  const std::string_view file(target.data(), std::max<ssize_t>(length, 0));
  return file.find(".kcf") != std::string_view::npos || file.find(".bak") != std::string_view::npos;
}

bool fails(int descriptor, bool writes) {
  static Plan* const plan = openPlan();
  static std::atomic<int64_t> until = 0;
  const int32_t error = plan ? plan->error.load() : 0;
  if (error == 0 || (plan->writes != 0) != writes || !isOfCatalog(descriptor)) return false;
  const int32_t call = ++plan->calls;
  if (call < plan->first) return false;
  // With 3 as the first and 500 milliseconds, calls 1 and 2 pass, the third fails and starts the
  // clock, and later ones fail until 500 ms have gone by.
  if (call == plan->first) until = now() + plan->milliseconds;
  if (call > plan->first && now() >= until) return false;
  errno = error;
  return true;
}

template <typename Function>
Function* systems(const char* name) {
  // RTLD_NEXT skips this library, whose own function would otherwise be found and call itself.
  return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

ssize_t readAt(int descriptor, void* buffer, size_t size, off_t offset) {
  static const auto read = systems<ssize_t(int, void*, size_t, off_t)>("pread64");
  // Fails as the system does, with -1 and the errno that fails() has set.
  return fails(descriptor, false) ? -1 : read(descriptor, buffer, size, offset);
}

ssize_t writeAt(int descriptor, const void* buffer, size_t size, off_t offset) {
  static const auto write = systems<ssize_t(int, const void*, size_t, off_t)>("pwrite64");
  return fails(descriptor, true) ? -1 : write(descriptor, buffer, size, offset);
}

}  // namespace

extern "C" {
// C linkage gives these the names of the C library, so the preloaded ones are found first. Both
// spellings are replaced, as a program may call either.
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
