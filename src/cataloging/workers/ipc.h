// What two processes of one machine share. The objects have no names: a key is a descriptor that the starting process
// hands down to the one it starts, so nobody else can reach them and nothing outlives the two. Failures report nothing.
#pragma once

#include <sys/types.h>

#include <chrono>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

class CIPCMemory {
 public:
  CIPCMemory() = default;
  CIPCMemory(const CIPCMemory&) = delete;
  CIPCMemory& operator=(const CIPCMemory&) = delete;
  ~CIPCMemory() { close(); }

  /// A new block of zeros.
  bool initialize(size_t size);
  /// Takes over the key.
  bool initialize(int32_t key, size_t size);
  void close();

  int32_t getKey() const { return key_; }
  void* view() const { return view_; }

 private:
  int32_t key_ = -1;
  void* view_ = nullptr;
  size_t size_ = 0;
};

/// A mutex, and a signal on which to wait for a change of what it guards.
class CIPCMutex {
 public:
  bool initialize();
  bool initialize(int32_t key);
  void close() { memory_.close(); }
  int32_t getKey() const { return memory_.getKey(); }

  /// Fails also when the mutex's holder has died.
  bool lock(std::chrono::milliseconds timeout);
  void unlock();

  /// Read the count before looking at the data: `waitForChange` returns at once if it has moved on since.
  uint32_t changeCount() const;
  void announceChange();
  void waitForChange(uint32_t seenCount, std::chrono::milliseconds timeout);

 private:
  struct Shared;
  Shared* shared() const { return static_cast<Shared*>(memory_.view()); }

  CIPCMemory memory_;
};

/// A child process, which does not outlive the object. One thread uses it at a time.
class CIPCProcess {
 public:
  CIPCProcess() = default;
  CIPCProcess(const CIPCProcess&) = delete;
  CIPCProcess& operator=(const CIPCProcess&) = delete;
  ~CIPCProcess() { terminate(); }

  /// The first argument is the program's path.
  bool start(const std::vector<std::string>& arguments, std::span<const int32_t> inheritedKeys);
  bool isAlive();
  /// Kills the process unless it ends by itself within `grace`.
  void terminate(std::chrono::milliseconds grace = {});
  pid_t getKey() const { return id_; }

 private:
  pid_t id_ = 0;
};
