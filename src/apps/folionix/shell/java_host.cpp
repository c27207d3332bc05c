#include "apps/folionix/shell/java_host.h"

namespace {

JavaHost* gInstalled = nullptr;

}  // namespace

JavaHost& JavaHost::current() {
  static JavaHost withoutExtensions;
  return gInstalled ? *gInstalled : withoutExtensions;
}

void JavaHost::install(JavaHost* host) { gInstalled = host; }
