/*
 * Starts a program with posix_spawn, feeds its standard input through one pipe and gathers its
 * output and errors from a second. nextLine() reads blocks into a buffer and cuts lines from it,
 * and lines() repeats that to the end. waitForEnd() collects the exit status and clears the
 * process id, which tells the destructor that nothing is left to kill.
 */
#include "tests/support/program.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <csignal>
#include <stdexcept>
#include <utility>

namespace {

struct Pipe {
  Pipe() {
    // The child keeps only the copies made with dup2, which lose the close-on-exec flag. If it
    // inherited the write end of its own input, it would never see that input end.
    if (::pipe2(ends.data(), O_CLOEXEC) != 0) throw std::runtime_error("no pipe");
  }

  std::array<int, 2> ends;
};

}  // namespace

Program::Program(Words words, const std::string& input, Input afterwards) {
  std::vector<char*> arguments;
  for (std::string& word : words) arguments.push_back(word.data());
  arguments.push_back(nullptr);

  const Pipe in;
  const Pipe out;
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_adddup2(&actions, in.ends[0], STDIN_FILENO);
  posix_spawn_file_actions_adddup2(&actions, out.ends[1], STDOUT_FILENO);
  posix_spawn_file_actions_adddup2(&actions, out.ends[1], STDERR_FILENO);
  const int error = ::posix_spawn(&process_, arguments[0], &actions, nullptr, arguments.data(), environ);
  posix_spawn_file_actions_destroy(&actions);
  ::close(in.ends[0]);
  ::close(out.ends[1]);
  input_ = platform::File(in.ends[1]);
  output_ = platform::File(out.ends[0]);
  if (error != 0) throw std::runtime_error("cannot start " + words[0]);
  if (!input_.write(input)) throw std::runtime_error("no input for " + words[0]);
  if (afterwards == Input::kEnds) endInput();
}

Program::~Program() {
  if (process_ == 0) return;
  signal(SIGKILL);
  waitForEnd();
}

void Program::signal(int number) const { ::kill(process_, number); }

void Program::halt() const {
  signal(SIGSTOP);
  ::waitpid(process_, nullptr, WUNTRACED);
}

std::optional<std::string> Program::nextLine() {
  size_t end = read_.find('\n');
  for (char buffer[4096]; end == std::string::npos; end = read_.find('\n')) {
    const ssize_t count = ::read(output_.descriptor(), buffer, sizeof buffer);
    // A last line without a newline still counts: "ab\ncd" gives "ab", then "cd", and the next
    // call finds the buffer empty and answers nothing.
    if (count <= 0) return read_.empty() ? std::nullopt : std::optional(std::exchange(read_, {}));
    read_.append(buffer, count);
  }
  std::string line = read_.substr(0, end);
  read_.erase(0, end + 1);
  return line;
}

Program::Words Program::lines() {
  Words lines;
  while (auto line = nextLine()) lines.push_back(std::move(*line));
  return lines;
}

int Program::waitForEnd() {
  int status = 0;
  ::waitpid(std::exchange(process_, 0), &status, 0);
  return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}
