/*
 * Starts the runtime once per process, inside a temporary home, and aborts when a step fails.
 */
#include "tests/support/test_runtime.h"

#include "base/com/orvid_com.h"
#include "base/language/language.h"
#include "base/runtime/runtime.h"
#include "tests/support/temp_home.h"

void startTestRuntime() {
  // Stands before `started`, so that the start already sees the temporary folders.
  static const TempHome home;
  static const bool started = updSetInfo(testProductInfo()) && libInit() && comInit() && comregRegisterModules();
  if (!started) std::abort();
  uiuGetModuleDefaultLanguage();  // loads the configuration now, as a program does
}

ProductInfo testProductInfo() {
  ProductInfo info;
  info.setName("Folionix");
  return info;
}
