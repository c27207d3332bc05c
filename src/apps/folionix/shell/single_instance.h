// Keeps the program to one process for each user and display: a later start hands its paths to the first and ends.
//
// The first process owns a socket without a file, so a crash leaves nothing behind. Both ends talk only to processes
// of their own user. For one thread.
#pragma once

#include <functional>
#include <string>
#include <thread>
#include <vector>

#include "platform/system/file.h"

namespace shell {

class SingleInstance {
 public:
  using Receiver = std::function<void(std::vector<std::string> paths)>;

  ~SingleInstance() { stopListening(); }

  /// True when a running instance has taken the paths. Otherwise this process is the one to run.
  bool handOver(const std::vector<std::string>& paths);
  /// Until this is called, later starts wait. `receiver` runs on a thread of its own.
  void listen(Receiver receiver);
  /// The next start will run by itself.
  void stopListening();

 private:
  platform::File socket_;
  std::jthread listener_;
};

}  // namespace shell
