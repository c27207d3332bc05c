#include <cstdlib>
#include <iostream>

#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/command_line.h"
#include "apps/folionix/shell/single_instance.h"
#include "base/config/common_preferences.h"
#include "base/product/product_codes.h"
#include "base/product/product_info.h"
#include "base/runtime/runtime.h"
#include "framework/app/environment.h"
#include "framework/app/startup.h"
#include "model/session/pictara.h"
#include "platform/gui/application.h"

namespace {

constexpr char kProductName[] = "Folionix";

bool hasDisplay() { return std::getenv("DISPLAY") || std::getenv("QT_QPA_PLATFORM"); }

void describeProduct() {
  ProductInfo info;
  info.setName(kProductName);
  info.productCode = kClientProductCode;
  info.hasUI = true;
  updSetInfo(info);
  ZT_Environment::fsAppName = kProductName;
}

void runApplication(std::vector<std::string> paths, shell::SingleInstance& instance) {
  const ZT_Startup startup(kProductName, {}, gui::WindowState::kNormal, true);
  CApplication application(std::move(paths), &instance);
  application.Run();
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
  if (argc == 4 && argv[1] == std::string_view("--call")) return callPlugIn(argv[2], argv[3]);
  if (!hasDisplay()) {
    std::cerr << "Folionix needs a display, and DISPLAY is not set.\n";
    return EXIT_FAILURE;
  }
  std::vector<std::string> paths = shell::pathsOfArguments({argv + 1, argv + argc});
  shell::SingleInstance instance;
  if (instance.handOver(paths)) return EXIT_SUCCESS;

  describeProduct();
  const Runtime runtime;
  if (runtime.started()) CCommonPreferences::load();
  if (!runtime.started() || !CPictara::initModule()) {
    std::cerr << "Folionix could not load its components. Please install it again.\n";
    return EXIT_FAILURE;
  }
  runApplication(std::move(paths), instance);
  CPictara::exitModule();
  gui::endApplication();
  return EXIT_SUCCESS;
}
