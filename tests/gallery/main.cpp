/*
 * Shows the gallery window until it is closed or, given a path as first argument, saves a picture
 * of it there and ends. The exit status tells whether that worked.
 */
#include "platform/gui/application.h"
#include "tests/gallery/gallery.h"
#include "tests/support/gui.h"
#include "tests/support/test_runtime.h"

namespace {

bool work(const char* screenshot) {
  TestProgram program;
  Gallery gallery(&program.application);
  settleEvents();
  if (screenshot) return saveScreenshot(*gallery.window->GetShell(), screenshot);
  // Handling an event may destroy the window, so the loop watches it through a weak pointer.
  const auto window = gallery.window->GetWeakPointer();
  while (!window.expired()) program.application.HandleNextEvent(true);
  return true;
}

}  // namespace

int main(int argc, char** argv) {
  startTestRuntime();
  gui::ensureApplication();
  const bool isDone = work(argc > 1 ? argv[1] : nullptr);
  gui::endApplication();  // At exit it would be too late for windows that are left.
  return isDone ? EXIT_SUCCESS : EXIT_FAILURE;
}
