/*
 * Starts the X server first and the window manager on its display second, each as a child whose
 * first numeric output line says that it is ready. Later children, xdotool among them, find the
 * display through the environment.
 */
#include "tests/support/x_display.h"

#include <sys/prctl.h>
#include <unistd.h>

#include <cctype>
#include <csignal>
#include <cstdio>
#include <cstdlib>

#include "platform/system/process.h"

namespace {

/// Starts a program that dies with this process, and answers the first number that it writes on a line.
std::string startAndReadNumber(std::vector<const char*> arguments) {
  arguments.push_back(nullptr);
  int ends[2];
  if (pipe(ends) != 0) return "";
  if (fork() == 0) {
    // Otherwise the server would outlive a test that crashes.
    prctl(PR_SET_PDEATHSIG, SIGTERM);
    dup2(ends[1], STDOUT_FILENO);
    if (std::freopen("/dev/null", "w", stderr)) execvp(arguments[0], const_cast<char**>(arguments.data()));
    _exit(EXIT_FAILURE);
  }
  // With this end still open here, the loop below would wait forever for a child that ends without
  // a number.
  close(ends[1]);
  std::string line;
  for (char character; read(ends[0], &character, 1) == 1;) {
    if (character != '\n') {
      line += character;
    } else if (!line.empty() && std::isdigit(static_cast<unsigned char>(line[0]))) {
      return line;
    } else {
      line.clear();
    }
  }
  return "";
}

}  // namespace

bool startXDisplay() {
  const std::string number =
      startAndReadNumber({"Xvfb", "-displayfd", "1", "-screen", "0", "1280x800x24", "-nolisten", "tcp", "-noreset"});
  if (number.empty()) return false;
  // Number 99 gives `:99`.
  setenv("DISPLAY", (":" + number).c_str(), 1);
  setenv("QT_QPA_PLATFORM", "xcb", 1);
  // The echo runs once openbox has started, so its `1` means that windows are managed from now on.
  return startAndReadNumber({"openbox", "--sm-disable", "--startup", "echo 1"}) == "1";
}

bool xdotool(std::vector<std::string> arguments) {
  arguments.insert(arguments.begin(), "xdotool");
  return platform::runProgram(arguments) == 0;
}
