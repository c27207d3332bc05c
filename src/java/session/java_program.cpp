#include "java/session/java_program.h"

#include <future>

#include "base/error/error.h"
#include "base/java/java_actions.h"
#include "base/java/native_call.h"
#include "base/java/peer_table.h"
#include "base/product/product_codes.h"
#include "base/product/product_info.h"
#include "base/runtime/runtime.h"
#include "base/thread/main_thread.h"
#include "base/thread/thread_action.h"
#include "model/session/pictara.h"

namespace {

std::mutex programLock;
std::thread mainThread;  ///< Guarded by the lock.
std::atomic<bool> stopAsked = false;

/// Its listeners may hang, so nobody waits for it.
void startEvents() {
  static std::once_flag started;
  std::call_once(started, [] { std::thread([] { javaEvents().run(); }).detach(); });
}

void runSystem(std::promise<bool>& started) {
  ProductInfo product;
  product.setName("Folionix");
  product.productCode = kClientProductCode;
  updSetInfo(product);
  auto runtime = std::make_unique<Runtime>();
  const bool ready = runtime->started() && CPictara::initModule();
  started.set_value(ready);
  if (!ready) return;

  constexpr uint32_t kPause = 100;
  while (!stopAsked) waitAndRunMainThreadActions(kPause);

  constexpr uint32_t kPatience = 30'000;
  const ErrorSilencer silence;
  if (!stopNativeCalls(kPatience)) {
    static_cast<void>(runtime.release());  // what a native still uses stays as it is
    return;
  }
  dropAllPeers();
  CPictara::exitModule();
}

}  // namespace

bool startForJavaProgram() {
  const std::scoped_lock guard(programLock);
  if (CPictara::g_bInited) return true;
  stopAsked = false;
  allowNativeCalls();
  std::promise<bool> started;
  auto ready = started.get_future();
  mainThread = std::thread([&started] { runSystem(started); });
  if (ready.get()) {
    startEvents();
    return true;
  }
  mainThread.join();
  return false;
}

void stopForJavaProgram() {
  const std::scoped_lock guard(programLock);
  if (!mainThread.joinable()) return;
  stopAsked = true;
  postToMainThread([] {});  // so that it looks at once
  mainThread.join();
}
