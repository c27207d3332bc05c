// Keeps the program to one process for each user and display: a later start hands its paths to the first and ends.
//
// The first process owns a socket without a file, so a crash leaves nothing behind. Both ends talk only to processes
// of their own user. For one thread.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "platform/system/file.h"

namespace shell {

class SingleInstance {
 public:
  using Receiver = std::function<void(std::vector<std::string> paths)>;
  using Reply = std::function<void(std::optional<std::string> answer)>;
  /// Calls `reply` at any time, on any thread.
  using Responder = std::function<void(std::string plugInClass, std::string command, Reply reply)>;

  ~SingleInstance() { stopListening(); }

  /// True when a running instance has taken the paths. Otherwise this process is the one to run.
  bool handOver(const std::vector<std::string>& paths);
  /// What the running instance answers to a command for a plug-in. Nothing when none runs, or it cannot answer.
  static std::optional<std::string> call(const std::string& plugInClass, const std::string& command);
  /// Until this is called, later starts wait. Both functions run on a thread of its own.
  void listen(Receiver receiver, Responder responder);
  /// The next start will run by itself.
  void stopListening();

 private:
  platform::File socket_;
  std::jthread listener_;
};

}  // namespace shell
