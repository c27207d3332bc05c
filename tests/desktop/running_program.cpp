/*
 * Starts the program as a child process, feeds it keys through xdotool and watches it from
 * outside: by the title and id of the active window, the thread names under /proc, the bytes of
 * the catalog on disk and waitpid. Waiting goes through waitUntil, which polls and throws once its
 * patience is over; keys that a busy program may drop go through enterUntil, which sends them
 * again. Keys reach whatever window has the focus, so a caller first brings the right one to the
 * front.
 */
#include "tests/desktop/running_program.h"

#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <fstream>
#include <sstream>
#include <stdexcept>
#include <thread>

#include "platform/system/file.h"
#include "platform/system/file_system.h"
#include "platform/system/folders.h"
#include "tests/support/x_display.h"

namespace {

constexpr std::chrono::milliseconds kLookingPause{50};
/// Messages that open by themselves take no keys at first.
constexpr std::chrono::milliseconds kDeafTime{1100};
/// The keyboard follows a moment after the window.
#ifdef __SANITIZE_ADDRESS__
constexpr std::chrono::milliseconds kSettlingTime{1500};
#else
constexpr std::chrono::milliseconds kSettlingTime{200};
#endif

// Gives an empty string when the command fails or prints nothing. A line that fits keeps its
// newline, which does no harm as callers only search the result or compare it with another one.
std::string firstLineOf(const char* command) {
  char line[512] = "";
  if (FILE* output = popen(command, "r")) {
    if (!std::fgets(line, sizeof line, output)) line[0] = '\0';
    pclose(output);
  }
  return line;
}

std::string activeTitle() { return firstLineOf("xdotool getactivewindow getwindowname 2>/dev/null"); }
std::string activeWindow() { return firstLineOf("xdotool getactivewindow 2>/dev/null"); }
/// Between two windows there is none.
bool isOtherThan(const std::string& window) {
  const std::string active = activeWindow();
  return !active.empty() && active != window;
}

/// A program that is still at work passes over keys.
void enterUntil(const std::string& what, const std::function<void()>& enter, const std::function<bool()>& happened) {
  // Each attempt enters once, before the first look, and then watches for 15 seconds. With the
  // default patience of one minute that makes about four attempts, so the input must bear
  // repetition.
  constexpr std::chrono::seconds kAnswerTime{15};
  waitUntil(what, [&] {
    enter();
    const auto limit = std::chrono::steady_clock::now() + kAnswerTime;
    while (std::chrono::steady_clock::now() < limit) {
      if (happened()) return true;
      std::this_thread::sleep_for(kLookingPause);
    }
    return false;
  });
}

void pressUntil(const std::string& what, const std::string& keys, const std::function<bool()>& happened) {
  enterUntil(
      what, [&] { press(keys); }, happened);
}

}  // namespace

void waitUntil(const std::string& what, const std::function<bool()>& happened, std::chrono::seconds patience) {
  const auto limit = std::chrono::steady_clock::now() + patience;
  while (!happened()) {
    if (std::chrono::steady_clock::now() > limit) {
      throw std::runtime_error("Waited in vain for " + what + ". In front: " + activeTitle());
    }
    std::this_thread::sleep_for(kLookingPause);
  }
}

bool holdsRecordOf(const std::string& file, const std::string& catalog) {
  std::string bytes = platform::readFile(catalog + "-journal").value_or("") + platform::readFile(catalog).value_or("");
  // A name stored with two bytes a character, as 'a' 0 'b' 0, is found as "ab" once the zeros are
  // gone.
  std::erase(bytes, '\0');
  return bytes.find(file) != std::string::npos;
}

RunningProgram::RunningProgram(std::vector<std::string> arguments) {
  arguments.insert(arguments.begin(), platform::parentPath(platform::executablePath()) + "/Folionix");
  std::vector<char*> pointers;
  // The pointers lead into the strings of arguments, which must not change from here until execv.
  for (std::string& argument : arguments) pointers.push_back(argument.data());
  pointers.push_back(nullptr);
  id_ = fork();
  if (id_ != 0) return;
  // The destructor does not run if the test process dies; the kernel then kills the program
  // instead. The setting outlasts execv.
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  execv(pointers[0], pointers.data());
  // Reached only if execv fails. Unlike exit, it does not run the exit handlers or flush the
  // buffers copied from the test process.
  _exit(EXIT_FAILURE);
}

RunningProgram::~RunningProgram() {
  // After hasEnded has reaped the child, id_ is -1, which kill would take for every process it may
  // signal.
  if (id_ > 0 && kill(id_, SIGKILL) == 0) waitpid(id_, nullptr, 0);
}

void RunningProgram::signal(int number) const { kill(id_, number); }

// Linux cuts thread names to 15 characters, so a longer name never matches. A thread that ends
// between listing and reading is just passed over.
bool RunningProgram::hasThread(const std::string& name) const {
  const std::string folder = "/proc/" + std::to_string(id_) + "/task/";
  for (const std::string& thread : platform::listFolder(folder).value_or(std::vector<std::string>())) {
    if (std::string line; std::getline(std::ifstream(folder + thread + "/comm"), line) && line == name) return true;
  }
  return false;
}

void RunningProgram::waitUntilCataloged(const std::string& lastFile, const std::string& catalog) const {
  // The record alone may show while the thread still works, and a missing thread alone may mean
  // that it has not started yet.
  waitUntil("the last record", [&] { return holdsRecordOf(lastFile, catalog) && !hasThread("Cataloging"); });
}

bool RunningProgram::hasEnded() {
  // A child can be reaped only once, so id_ turns to -1 to remember the end, and status_ keeps the
  // result as waitpid stores it: 0 for exit code 0, but 256 for exit code 1.
  if (id_ > 0 && waitpid(id_, &status_, WNOHANG) == id_) id_ = -1;
  return id_ == -1;
}

int RunningProgram::waitForEnd() {
  // Its extensions may have much to do before.
  waitUntil(
      "the program's end", [&] { return hasEnded(); }, std::chrono::minutes(10));
  return status_;
}

int RunningProgram::quit() {
  pressUntil("the program's end", "ctrl+q", [&] { return hasEnded(); });
  return status_;
}

bool isInFront(const std::string& title) { return activeTitle().find(title) != std::string::npos; }

void waitForWindow(const std::string& title) {
  waitUntil("the window " + title, [&] { return isInFront(title); });
  std::this_thread::sleep_for(kSettlingTime);
}

void press(const std::string& keys) {
  std::vector<std::string> arguments{"key"};
  std::istringstream all(keys);
  for (std::string key; all >> key;) arguments.push_back(key);
  xdotool(arguments);
}

void type(const std::string& text) { xdotool({"type", "--delay", "3", text}); }

void endMessage(const std::string& title, const std::string& keys) {
  waitForWindow(title);
  // The id tells this message from a following one with the same title.
  const std::string message = activeWindow();
  std::this_thread::sleep_for(kDeafTime);
  pressUntil("the end of " + title, keys, [&] { return isOtherThan(message); });
}

void openWindow(const std::string& keys, const std::string& title) {
  pressUntil("the window " + title, keys, [&] { return isInFront(title); });
  std::this_thread::sleep_for(kSettlingTime);
}

void chooseFile(const std::string& keys, const std::string& title, const std::string& path) {
  openWindow(keys, title);
  enterText(title, path);
}

void enterText(const std::string& title, const std::string& text, const std::string& end) {
  waitForWindow(title);
  const std::string dialog = activeWindow();
  const auto enter = [&] {
    // Selecting everything first lets a repeated attempt replace the text of the last one instead
    // of adding to it.
    press("ctrl+a");
    type(text);
    press(end);
  };
  enterUntil("the end of " + title, enter, [&] { return isOtherThan(dialog); });
}
