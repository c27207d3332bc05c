#include "platform/gui/application.h"
#include "tests/gallery/gallery.h"
#include "tests/support/gui.h"
#include "tests/support/test_runtime.h"

int main(int argc, char** argv) {
  startTestRuntime();
  gui::ensureApplication();
  TestProgram program;
  Gallery gallery(&program.application);
  settleEvents();
  if (argc > 1) return saveScreenshot(*gallery.window->GetShell(), argv[1]) ? EXIT_SUCCESS : EXIT_FAILURE;
  const auto window = gallery.window->GetWeakPointer();
  while (!window.expired()) program.application.HandleNextEvent(true);
}
