// A program that a test runs as a process of its own. Its output and its errors come as one text.
#pragma once

#include <sys/types.h>

#include <optional>
#include <string>
#include <vector>

#include "platform/system/file.h"

class Program {
 public:
  using Words = std::vector<std::string>;

  enum class Input { kEnds, kStaysOpen };

  /// `words` begin with the program's path. Throws when it cannot be started.
  explicit Program(Words words, const std::string& input = {}, Input afterwards = Input::kEnds);
  /// Kills it if it still runs.
  ~Program();
  Program(const Program&) = delete;
  Program& operator=(const Program&) = delete;

  void signal(int number) const;
  /// Stops it until it gets SIGCONT, and waits until it stands still.
  void halt() const;
  void endInput() { input_ = {}; }
  /// Nothing at the end of the output.
  std::optional<std::string> nextLine();
  /// The rest of the output.
  Words lines();
  /// The exit code; -1 after a crash.
  int waitForEnd();

 private:
  pid_t process_ = 0;
  platform::File input_;
  platform::File output_;
  std::string read_;
};
