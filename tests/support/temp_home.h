// Keeps tests away from the user's own files and screen.
#pragma once

#include "tests/support/temp_folder.h"

/// Points HOME, TMPDIR and the XDG variables into a temporary folder, for this process and those that it starts.
/// Make it before any other thread runs.
class TempHome {
 public:
  TempHome();

  /// Removes what a test has left behind.
  void empty() const;

 private:
  TempFolder folder_;
};
