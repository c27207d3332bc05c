/*
 * Starts the program, or answers a request from the command line and ends. Requests that need no
 * window come first, then an instance that is already running may take over the paths, and only
 * after that are the display, the runtime and the session module started. The application runs
 * until its loop ends, and the module is closed after it.
 */
#include <algorithm>
#include <cstdlib>
#include <iostream>

#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/command_line.h"
#include "apps/folionix/shell/single_instance.h"
#include "base/config/common_preferences.h"
#include "base/product/product_codes.h"
#include "base/product/product_info.h"
#include "base/runtime/runtime.h"
#include "base/system/version.h"
#include "base/thread/thread_action.h"
#include "framework/app/environment.h"
#include "framework/app/startup.h"
#include "model/session/pictara.h"
#include "platform/gui/application.h"
#include "platform/system/stop_signals.h"

namespace {

constexpr char kProductName[] = "Folionix";

void describeProduct() {
  ProductInfo info;
  info.setName(kProductName);
  info.productCode = kClientProductCode;
  info.hasUI = true;
  updSetInfo(info);
  ZT_Environment::fsAppName = kProductName;
}

// The startup object is declared first and so destroyed last, which keeps it alive for as long as
// the application exists. The instance is only pointed to and must outlive this call.
void runApplication(std::vector<std::string> paths, shell::SingleInstance& instance) {
  const ZT_Startup startup(kProductName, {}, gui::WindowState::kNormal, true);
  CApplication application(std::move(paths), &instance);
  application.Run();
}

int printHelp() {
  const std::string program = program_invocation_short_name;
  std::cout << "Usage: " << program << " [FILE-OR-FOLDER...]\n"
            << "       " << program << " --call CLASS COMMAND\n"
            << "       " << program << " --help\n"
            << "       " << program << " --version\n"
            << "Opens catalogs and what was exported from them, and catalogs the files in other folders.\n";
  return EXIT_SUCCESS;
}

int printVersion() {
  CXString version;
  secGetVersionString2(&version, true);
  std::cout << kProductName << ' ' << version.toUtf8() << '\n';
  return EXIT_SUCCESS;
}

// The application is looked up when the posted task runs, not when it is posted, so a stop request
// that finds no application does nothing.
void endSession() {
  postToMainThread([] {
    if (CApplication* application = CApplication::Instance()) application->EndSession();
  });
}

// Works at once in the caller's thread instead of posting as endSession() does.
void saveAtOnce() {
  if (CApplication* application = CApplication::Instance()) application->SaveAtOnce();
}

/// `Folionix --call CLASS COMMAND` prints what a plug-in of the running program answers.
int callPlugIn(const char* plugInClass, const char* command) {
  const auto answer = shell::SingleInstance::call(plugInClass, command);
  if (!answer) {
    std::cerr << "Folionix is not running, or has no answer.\n";
    return EXIT_FAILURE;
  }
  std::cout << *answer;
  return EXIT_SUCCESS;
}

}  // namespace

int main(int argc, char** argv) {
  // Checked before the other options, so that in `--call CLASS --help` the last word is still the
  // command. With any other number of arguments, --call is not treated as a request.
  if (argc == 4 && argv[1] == std::string_view("--call")) return callPlugIn(argv[2], argv[3]);
  const std::span<const char* const> arguments(argv + 1, argv + argc);
  describeProduct();
  // The option counts wherever it stands, even among paths, and --help wins over --version.
  if (std::ranges::count(arguments, std::string_view("--help")) > 0) return printHelp();
  if (std::ranges::count(arguments, std::string_view("--version")) > 0) return printVersion();

  std::vector<std::string> paths = shell::pathsOfArguments(arguments);
  shell::SingleInstance instance;
  // Comes before the display is opened, so a second start whose paths are taken over ends
  // successfully without one.
  if (instance.handOver(paths)) return EXIT_SUCCESS;
  if (!gui::startForWindows()) {
    std::cerr << "Folionix reaches no display. DISPLAY or WAYLAND_DISPLAY must name one that works.\n";
    return EXIT_FAILURE;
  }

  const Runtime runtime;
  const platform::StopSignals stopSignals(endSession);
  gui::onDisplayLost(saveAtOnce);
  // Preferences are loaded only with a started runtime, and before the module is initialised. If
  // the runtime has failed, the next test ends the program without calling initModule().
  if (runtime.started()) CCommonPreferences::load();
  if (!runtime.started() || !CPictara::initModule()) {
    std::cerr << "Folionix could not load its components. Please install it again.\n";
    return EXIT_FAILURE;
  }
  runApplication(std::move(paths), instance);
  // By now runApplication() has destroyed the application, while the runtime lives on until main
  // returns.
  CPictara::exitModule();
  gui::endApplication();
  return EXIT_SUCCESS;
}
