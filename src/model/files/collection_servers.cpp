/*
 * Logs on to the servers of a collection file ahead of its loading. The constructor makes one
 * entry per address and user name and completes the passwords, `logOn` opens a database on each
 * server in a thread of its own, and `find` hands out the servers or brings back the error of an
 * entry without one. `logOn` must have returned before `find` is asked, as its threads write to
 * the entries that `find` reads.
 */
#include "model/files/collection_servers.h"

#include <functional>
#include <list>
#include <stop_token>

#include "base/error/error.h"
#include "base/thread/thread.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "interfaces/database/database.h"
#include "interfaces/database/db_persistence_mgr.h"
#include "model/files/collection_file_reader.h"
#include "model/server/connect_to_server_dialog.h"
#include "model/session/pictara.h"

namespace {

std::optional<collection_file::Contents> read(const CXString& path) {
  const ErrorSilencer toldWhenTheFileIsLoaded;
  const auto stream = openFileStream(path);
  const auto bytes = stream ? streams::readAll(stream) : std::nullopt;
  return bytes ? collection_file::parse(*bytes) : std::nullopt;
}

/// False when the user cancels.
bool askForPassword(IPack* catalog) {
  const auto manager = CPictara::g_pIDBPersistenceMgr.as<IDBPersistenceMgr2>();
  CXString address;
  CXString userName;
  CXString password;
  if (!manager || FAILED(manager->getConnectParams(catalog, &address, &userName, &password))) return false;
  // The dialog's answers go back into the catalog's pack, with which `openDatabase` later logs on
  // without asking.
  return CConnectToServerDialog::CompleteLoginOfFile(&address, &userName, &password) &&
         SUCCEEDED(manager->setConnectParams(catalog, address, userName, password));
}

/// Waits for one server, while others are waited for.
class LogOnThread final : private CZthThread {
 public:
  explicit LogOnThread(std::function<void()> logOn) : CZthThread("Log-on"), logOn_(std::move(logOn)) {
    // If no thread can be started, the log-on runs right here and the constructor returns after
    // it.
    if (!start()) run();
  }

  ~LogOnThread() override { stop(); }

  using CZthThread::join;
  using CZthThread::requestStop;

 private:
  void run() override {
    const ErrorKeeper toldWhenTheFileIsLoaded;
    logOn_();
  }

  const std::function<void()> logOn_;
};

}  // namespace

CollectionServers::Login CollectionServers::loginOf(IPack* catalog) {
  return {packs::find<CXString>(catalog, persist_key::kAddress),
          packs::find<CXString>(catalog, persist_key::kUserName)};
}

CollectionServers::CollectionServers(const CXString& path) {
  const auto contents = read(path);
  if (!contents) return;
  for (const auto& catalog : contents->catalogs) {
    const Login login = catalog ? loginOf(catalog) : Login();
    if (!login.first || knows(login)) continue;
    // The entry is made before the question, so a cancelled login counts as known and is not asked
    // about again.
    Entry& entry = entries_[login];
    if (askForPassword(catalog)) entry.catalog = catalog;
    entry.error = SavedError::take();
  }
}

void CollectionServers::logOn() {
  const auto manager = CPictara::g_pIDBPersistenceMgr.as<IDBPersistenceMgr3>();
  if (!manager) return;
  // A list, because its elements stay in place while their threads run.
  std::list<LogOnThread> threads;
  for (auto& [login, entry] : entries_) {
    if (!entry.catalog) continue;
    threads.emplace_back([&manager, &entry] {
      CInterfacePtr<IDatabase> opened;
      manager->openDatabase(entry.catalog, opened.out(), entry.server.out(), /*askLogin=*/false);
      entry.error = SavedError::take();
    });
  }
  // Declared after `threads`, so it is gone before they are destroyed. A stop that was requested
  // earlier takes effect at once.
  const std::stop_callback giveUp(CZthThread::currentStopToken(), [&] {
    for (LogOnThread& thread : threads) thread.requestStop();
  });
  for (LogOnThread& thread : threads) thread.join();
}

CRefPtr<CServer> CollectionServers::find(const Login& login) const {
  const auto known = entries_.find(login);
  if (known == entries_.end()) return nullptr;
  if (!known->second.server) known->second.error.restore();
  return known->second.server;
}
