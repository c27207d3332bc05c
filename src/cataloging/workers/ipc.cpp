#include "cataloging/workers/ipc.h"

#include <fcntl.h>
#include <linux/futex.h>
#include <pthread.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <climits>
#include <csignal>
#include <thread>

namespace {

using namespace std::chrono_literals;

timespec toTimespec(std::chrono::nanoseconds time) { return {.tv_sec = time / 1s, .tv_nsec = (time % 1s).count()}; }

}  // namespace

bool CIPCMemory::initialize(size_t size) {
  const int key = memfd_create("PcMem", MFD_CLOEXEC);
  if (key < 0) return false;
  if (ftruncate(key, static_cast<off_t>(size)) == 0) return initialize(key, size);
  ::close(key);
  return false;
}

bool CIPCMemory::initialize(int32_t key, size_t size) {
  close();
  struct stat status {};
  // Only a block of memory has seals, so a wrong key can never lead to a file being written.
  if (fcntl(key, F_GET_SEALS) < 0 || fstat(key, &status) != 0 || status.st_size != static_cast<off_t>(size))
    return false;
  key_ = key;
  fcntl(key, F_SETFD, FD_CLOEXEC);
  void* const view = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, key, 0);
  if (view == MAP_FAILED) return false;
  view_ = view;
  size_ = size;
  return true;
}

void CIPCMemory::close() {
  if (view_) munmap(view_, size_);
  if (key_ >= 0) ::close(key_);
  view_ = nullptr;
  key_ = -1;
}

struct CIPCMutex::Shared {
  pthread_mutex_t mutex;
  std::atomic<uint32_t> changes;
};

bool CIPCMutex::initialize() {
  if (!memory_.initialize(sizeof(Shared))) return false;
  pthread_mutexattr_t attributes;
  pthread_mutexattr_init(&attributes);
  pthread_mutexattr_setpshared(&attributes, PTHREAD_PROCESS_SHARED);
  pthread_mutexattr_setrobust(&attributes, PTHREAD_MUTEX_ROBUST);
  const bool made = pthread_mutex_init(&shared()->mutex, &attributes) == 0;
  pthread_mutexattr_destroy(&attributes);
  return made;
}

bool CIPCMutex::initialize(int32_t key) { return memory_.initialize(key, sizeof(Shared)); }

bool CIPCMutex::lock(std::chrono::milliseconds timeout) {
  const timespec deadline = toTimespec(std::chrono::system_clock::now().time_since_epoch() + timeout);
  const int result = pthread_mutex_timedlock(&shared()->mutex, &deadline);
  if (result == EOWNERDEAD) unlock();
  return result == 0;
}

void CIPCMutex::unlock() { pthread_mutex_unlock(&shared()->mutex); }

uint32_t CIPCMutex::changeCount() const { return shared()->changes; }

void CIPCMutex::announceChange() {
  ++shared()->changes;
  syscall(SYS_futex, &shared()->changes, FUTEX_WAKE, INT_MAX, nullptr, nullptr, 0);
}

void CIPCMutex::waitForChange(uint32_t seenCount, std::chrono::milliseconds timeout) {
  const timespec span = toTimespec(timeout);
  syscall(SYS_futex, &shared()->changes, FUTEX_WAIT, seenCount, &span, nullptr, 0);
}

bool CIPCProcess::start(const std::vector<std::string>& arguments, std::span<const int32_t> inheritedKeys) {
  terminate();
  std::vector<char*> pointers;
  for (const auto& argument : arguments) pointers.push_back(const_cast<char*>(argument.c_str()));
  pointers.push_back(nullptr);

  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  // Duplicating a descriptor onto itself keeps it open in this one child.
  for (const int32_t key : inheritedKeys) posix_spawn_file_actions_adddup2(&actions, key, key);
  const bool started = posix_spawn(&id_, pointers[0], &actions, nullptr, pointers.data(), environ) == 0;
  posix_spawn_file_actions_destroy(&actions);
  if (!started) id_ = 0;
  return started;
}

bool CIPCProcess::isAlive() {
  if (id_ != 0 && waitpid(id_, nullptr, WNOHANG) != 0) id_ = 0;
  return id_ != 0;
}

void CIPCProcess::terminate(std::chrono::milliseconds grace) {
  const auto deadline = std::chrono::steady_clock::now() + grace;
  while (isAlive() && std::chrono::steady_clock::now() < deadline) std::this_thread::sleep_for(2ms);
  if (id_ == 0) return;
  kill(id_, SIGKILL);
  TEMP_FAILURE_RETRY(waitpid(id_, nullptr, 0));
  id_ = 0;
}
