// The catalog server: it opens the catalogs of its list, and serves them until it is told to stop.
#include <atomic>
#include <iostream>

#include "apps/server/catalog_server.h"
#include "apps/server/command_line.h"
#include "apps/server/password_input.h"
#include "apps/server/server_error.h"
#include "apps/server/server_folder.h"
#include "apps/server/user_commands.h"
#include "base/com/registry.h"
#include "base/config/common_preferences.h"
#include "base/error/error_state.h"
#include "base/file/path.h"
#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "base/runtime/runtime.h"
#include "base/system/log_on.h"
#include "base/system/system_paths.h"
#include "base/thread/event.h"
#include "base/thread/main_thread.h"
#include "base/thread/thread_action.h"
#include "interfaces/database/qor_db.h"
#include "platform/system/file_system.h"
#include "platform/system/stop_signals.h"

namespace {

constexpr uint32_t kClosingCheckMs = 100;
constexpr uint32_t kPasswordCheckMs = 1000;

bool serve() {
  const auto lock = lockServerFolder();
  if (!lock || !completeConfiguration()) return false;
  std::atomic<int> signals = 0;
  const platform::StopSignals stopSignals([&signals] {
    ++signals;
    postToMainThread([] { /* This ends the main thread's wait. */ });
  });
  CatalogServer server;
  if (!server.start()) return false;
  std::cout << "Listening on port " << CCommonPreferences::getServerPort() << std::endl;

  while (signals == 0) {
    waitAndRunMainThreadActions(kPasswordCheckMs);
    server.followAdministratorsPassword();
  }
  server.stop(ServerStop::kWithNotice);
  // A second signal means that the clients have had their time.
  while (signals < 2 && server.hasOpenCatalogs()) waitAndRunMainThreadActions(kClosingCheckMs);
  return true;
}

bool addCatalog(const std::string& path) {
  const auto lock = lockServerFolder();
  if (!lock || !completeConfiguration()) return false;
  // A file that can't be asked for a moment is the one that is meant all the same.
  const bool isThere = !platform::isMissing(path);
  const CXString location = isThere ? CXString(platform::absolutePath(path)) : CXString(path);
  const std::string served = platform::joinPath(nativePath(ospGetCatalogsDir()), path);
  const bool isServed = !path.starts_with('/') && !platform::isMissing(served);
  if (!isThere && !isServed) return fail(ServerError::kNoSuchCatalog, location);
  // Whoever has just copied a catalog to the server means the copy, but everybody would go on working on the original.
  if (isThere && isServed && platform::realPath(path) != platform::realPath(served)) {
    return fail(ServerError::kTwoCatalogs, CXString::formatted(moduleString(ServerText::kTwoPaths), location, served));
  }
  const auto list = createInstance<IDBManagerServer7>(CLSID_DBManagerServer);
  CXString takenName;
  if (!list) return fail(ServerError::kCannotStart);
  if (FAILED(list->addToCatalogList(location, CLSID_DBSelector, &takenName))) return false;
  if (!takenName.isEmpty()) {
    std::cout << CXString::formatted(moduleString(ServerText::kListedUnshared), takenName).toUtf8() << '\n';
  }
  return true;
}

bool setPassword() {
  // Without its folder, somebody would give a new server a password, and leave the one that he means its old one.
  const std::string prompt = "New password of the administrator of the server in " + serverFolder();
  const std::string password = readPassword(prompt.c_str());
  if (password.empty()) return fail(ServerError::kNoPassword);
  // A running server reads the preferences at each log-on, and the file when it starts.
  return completeConfiguration() && CCommonPreferences::load() && secSetAdministratorPassword(password)
             ? true
             : fail(ServerError::kCannotStorePassword);
}

bool run(const CommandLine& line) {
  if (!checkSettings()) return false;
  CCommonPreferences::load();
  CCommonPreferences::setServerPort(line.port);
  switch (line.task) {
    case CommandLine::Task::kAddCatalog:
      return addCatalog(line.catalog);
    case CommandLine::Task::kSetPassword:
      return setPassword();
    case CommandLine::Task::kSaveUser:
      return user_commands::saveUser(line.user, line.roles);
    case CommandLine::Task::kRemoveUser:
      return user_commands::removeUser(line.user);
    case CommandLine::Task::kListUsers:
      return user_commands::listUsers();
    case CommandLine::Task::kServe:
      return serve();
  }
  return false;
}

/// Under the name by which it was called, since the installed one differs.
void printUsage() {
  const std::string program = std::string(program_invocation_short_name) + " [--folder FOLDER] ";
  std::cerr << "Usage: " << program << "[--port NUMBER]\n"
            << "       " << program << "--add CATALOG\n"
            << "       " << program << "--set-password\n"
            << "       " << program << "[--port NUMBER] --user NAME [ROLE...]\n"
            << "       " << program << "[--port NUMBER] --remove-user NAME\n"
            << "       " << program << "[--port NUMBER] --users\n";
}

void printError() {
  const std::string text = takePendingErrorText().toUtf8();
  std::cerr << program_invocation_short_name << ": " << (text.empty() ? "The server could not be started." : text)
            << '\n';
}

}  // namespace

int main(int argc, char** argv) {
  const auto line = CommandLine::parse({argv + 1, argv + argc});
  if (!line) {
    printUsage();
    return EXIT_FAILURE;
  }

  ProductInfo product;
  product.setName("FolionixServer");
  product.productCode = ProductInfo::kCatalogServerCodes[0];
  product.isServer = true;
  updSetInfo(product);
  const ErrorKeeper keepErrors;
  const bool hasFolder = useServerFolder(line->folder);
  const Runtime runtime;
  if (hasFolder && runtime.started() && run(*line)) return EXIT_SUCCESS;
  printError();
  return EXIT_FAILURE;
}
