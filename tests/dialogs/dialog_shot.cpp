// Saves a picture of a dialog as its description builds it.
#include <cstdio>
#include <filesystem>

#include "tests/support/gui.h"
#include "tests/support/test_runtime.h"
#include "ui/dialogs/dialog.h"

// Builds the named dialog from the module's description without a parent, shows it, lets events
// settle so that it has been drawn, then saves its shell. It exits with 2 on wrong usage and 1 on
// a failed build or picture.
int main(int argc, char** argv) {
  if (argc != 4) {
    std::fputs("usage: dialog-shot MODULE DIALOG PICTURE.png\n", stderr);
    return 2;
  }
  startTestRuntime();
  const TestProgram program;
  const osFileSpec module(std::filesystem::absolute(argv[1]).string());
  CUI_Dialog dialog(nullptr, argv[2], &module);
  if (!dialog.IsBuilt()) {
    std::fprintf(stderr, "\"%s.xml\" is missing or damaged\n", argv[2]);
    return 1;
  }
  dialog.GetWindow()->Show();
  settleEvents();
  return saveScreenshot(*dialog.GetWindow()->GetShell(), argv[3]) ? 0 : 1;
}
