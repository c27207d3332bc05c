// The main program on a real display (see x_display.h), worked with the keyboard as a user would. Whatever does not
// happen in time throws, which fails the test.
#pragma once

#include <sys/types.h>

#include <chrono>
#include <functional>
#include <string>
#include <vector>

void waitUntil(const std::string& what, const std::function<bool()>& happened,
               std::chrono::seconds patience = std::chrono::minutes(1));

/// Whether the catalog has been saved with the file's name. Somebody else may be using it.
bool holdsRecordOf(const std::string& file, const std::string& catalog);

class RunningProgram {
 public:
  explicit RunningProgram(std::vector<std::string> arguments = {});
  /// Kills the program if it still runs.
  ~RunningProgram();
  RunningProgram(const RunningProgram&) = delete;
  RunningProgram& operator=(const RunningProgram&) = delete;

  void signal(int number) const;
  bool hasThread(const std::string& name) const;
  /// Until the catalog has the last file of a run. Without the keyboard, which a progress dialog may take at any moment
  /// until then.
  void waitUntilCataloged(const std::string& lastFile, const std::string& catalog) const;
  /// Answers the exit status.
  int waitForEnd();
  /// With the shortcut for it. Answers the exit status.
  int quit();

 private:
  bool hasEnded();

  pid_t id_;
  int status_ = 0;
};

/// Whether the window with the keyboard has that text in its title.
bool isInFront(const std::string& title);
void waitForWindow(const std::string& title);
/// One key or several, as in "alt+f Return".
void press(const std::string& keys);
void type(const std::string& text);
/// Presses the key until the message has gone. One that has opened by itself takes keys only after a while.
void endMessage(const std::string& title, const std::string& keys = "Return");
/// Opens a window with a shortcut.
void openWindow(const std::string& keys, const std::string& title);
/// Answers a dialog that asks for a text, or for a file, once it shows, and ends it with those keys.
void enterText(const std::string& title, const std::string& text, const std::string& end = "Return");
void chooseFile(const std::string& keys, const std::string& title, const std::string& path);
