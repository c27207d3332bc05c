#include "base/runtime/runtime.h"

#include "base/com/orvid_com.h"
#include "base/error/debug.h"
#include "base/language/language.h"
#include "base/notify/updates.h"
#include "base/resources/resource_strings.h"
#include "base/settings/server_parameters.h"
#include "base/system/event_log.h"
#include "base/thread/main_thread.h"
#include "base/time/time_value.h"

namespace {

bool libraryStarted = false;

}  // namespace

bool libInit() {
  if (libraryStarted) return true;
  dbgInit();
  cthInit();
  oerInit();
  oslInit();
  uiuInitLanguages();
  libraryStarted = oiuInit() && umsInit() && rsrcInitStringListCache();
  return libraryStarted;
}

void libExit() {
  if (!std::exchange(libraryStarted, false)) return;
  cthExit();  // first, because the actions that are still queued may use the rest as they go
  rsrcDisposeStringListCache();
  oiuExit();
  umsExit();
  oprExit();
  oslExit();
  dbgExit();
}

const char* libGetModuleName() { return GetModuleName(); }

Runtime::Runtime() {
  const bool libraryReady = libInit();
  started_ = comInit() && libraryReady && comregRegisterModules();
  // The first question loads the configuration, which must not happen later over settings that the program has changed.
  uiuGetModuleDefaultLanguage();
}

Runtime::~Runtime() {
  libExit();
  comExit();
}
