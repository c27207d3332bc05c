#include "model/server/log_on_attempt.h"

#include "base/com/registry.h"
#include "base/resources/module_resources.h"
#include "base/thread/main_thread.h"
#include "interfaces/database/server_databases.h"
#include "interfaces/network/user_info.h"
#include "interfaces/values/progress.h"
#include "model/session/pictara.h"
#include "services/classes_error.h"

namespace {

constexpr uint32_t kConnectingTitle = 51030;
constexpr uint32_t kConnectingText = 51031;
constexpr uint32_t kTurnMs = 20;

/// What the user has given up may still wait for an answer. It ends by itself, or with the program.
void abandon(std::unique_ptr<LogOnAttempt> attempt) {
  static std::vector<std::unique_ptr<LogOnAttempt>> abandoned;
  abandoned.push_back(std::move(attempt));
}

}  // namespace

CInterfacePtr<IUnknown> openServerConnection(const CXString& address, IUserInfo* user,
                                             std::optional<std::chrono::milliseconds> limit) {
  const auto connections = CPictara::g_pIConnectionManager.as<IConnectionManager3>();
  const auto timed = limit ? connections.as<IConnectionManager5>() : nullptr;
  CInterfacePtr<IUnknown> client;
  if (!connections) {
    reportError(ClassesError::kNotStarted);
  } else if (FAILED(timed ? timed->connectWithin(CLSID_DBManagerClient, CLSID_DBManagerServer, address, user,
                                                 static_cast<uint32_t>(limit->count()), client.out())
                          : connections->createRemoteObject(CLSID_DBManagerClient, CLSID_DBManagerServer, address, user,
                                                            client.out()))) {
    client.release();
  }
  return client;
}

LogOnAttempt::LogOnAttempt(const CXString& address, IUserInfo* user)
    : CZthThread("Log-on"), address_(address), user_(user) {}

CInterfacePtr<IUnknown> LogOnAttempt::connect(const CXString& address, IUserInfo* user) {
  auto attempt = std::make_unique<LogOnAttempt>(address, user);
  if (!attempt->start()) return openServerConnection(address, user);
  if (!attempt->waitForEnd()) {
    attempt->requestStop();
    abandon(std::move(attempt));
    fail(Error::kUserCancel);
    return nullptr;
  }
  attempt->error_.restore();
  return attempt->client_;
}

bool LogOnAttempt::waitForEnd() {
  const CXString title = moduleString(kConnectingTitle);
  const auto progress = createInstance<IProgress>(CLSID_ProgressDialog);
  if (progress) {
    progress->init(&title, /*interruptible=*/true, /*withBar=*/false);
    progress->setText(CXString::formatted(moduleString(kConnectingText), address_));
  }
  for (bool cancelled = false; !join(0); waitAndRunMainThreadActions(kTurnMs)) {
    if (!progress) continue;
    progress->setValue(0);
    progress->isCancelled(&cancelled);
    if (cancelled) return false;
  }
  return true;
}

void LogOnAttempt::run() {
  const ErrorKeeper shownByTheMainThread;
  client_ = openServerConnection(address_, user_);
  error_ = SavedError::take();
  if (stopRequested()) client_.release();  // Nobody will take it.
}
