// Work on a served catalog that its other clients must know of or make room for.
#include <thread>

#include "access/database/database_dialogs.h"
#include "access/database/database_error.h"
#include "access/database/remote/database_client.h"
#include "access/database/remote/protocol.h"
#include "base/com/registry.h"
#include "base/resources/module_resources.h"
#include "base/time/time_value.h"
#include "base/values/pack_access.h"
#include "interfaces/database/db_commands.h"
#include "interfaces/database/remote_file_manager.h"
#include "interfaces/network/connection_manager.h"
#include "interfaces/values/progress.h"

namespace message = database_message;
namespace key = database_key;

namespace {

using namespace std::chrono_literals;

constexpr uint32_t kOneDay = 24 * 60 * 60 * 1000;
constexpr uint32_t kThreeDays = 3 * kOneDay;
constexpr int32_t kSecondsPerMinute = 60;

constexpr auto kPause = 200ms;
/// How long after their notice clients may still be leaving.
constexpr int32_t kExtraSeconds = 5;
constexpr auto kAdministratorLimit = 10s;

constexpr char16_t kMinimalBackup[] = u"minimal";

CInterfacePtr<IPack> disconnectRequest(int32_t delay, const CXString& message) {
  return packs::record(key::kDelay, delay, key::kNotice, message);
}

/// What the others are told, and how long they get. Asks the user when there is no message.
struct Notice {
  bool complete(const CXString* message) {
    if (message) {
      text = *message;
      return true;
    }
    int32_t minutes = 0;
    if (!askDisconnectParams(&minutes, &text)) return false;
    delay = minutes * kSecondsPerMinute;
    return true;
  }

  int32_t delay;
  CXString text;
};

}  // namespace

// ---- The catalog's clients

std::optional<CDatabaseClient::ClientCounts> CDatabaseClient::countAllClients() const {
  const Answer answer = ask(message::kCountClients);
  ClientCounts counts;
  if (!answer ||
      !packs::read(answer.pack, key::kClientCount, &counts.total, key::kAdministratorCount, &counts.administrators)) {
    return std::nullopt;
  }
  // An older server counts the user among them.
  counts.others = packs::find<int32_t>(answer.pack, key::kOtherCount).value_or(counts.total - counts.administrators);
  return counts;
}

HRESULT CDatabaseClient::countClients(int32_t* total, int32_t* administrators) {
  if (!total || !administrators) return fail(AccessError::kNullResult);
  const auto counts = countAllClients();
  if (!counts) return E_FAIL;
  *total = counts->total;
  *administrators = counts->administrators;
  return S_OK;
}

HRESULT CDatabaseClient::getClientInfo(int32_t index, CXString* userName, CXString* host, bool* administrator,
                                       int32_t* clientID) {
  if (!userName || !host || !administrator || !clientID) return fail(AccessError::kNullResult);
  const auto request = packs::record(key::kClientIndex, index);
  const Answer answer = request ? ask(message::kGetClient, request) : Answer();
  if (!answer || !packs::read(answer.pack, key::kUserName, userName, key::kHost, host, key::kIsAdministrator,
                              administrator, key::kClientID, clientID)) {
    return E_FAIL;
  }
  const ErrorSilencer aNumberWillDo;
  const auto services = getTarget().as<IConnectionManager>().as<IConnectionMgrServices>();
  CXString named;
  if (services && SUCCEEDED(services->addressToName(*host, &named))) *host = named;
  return S_OK;
}

HRESULT CDatabaseClient::getAdministratorID(int32_t* clientID, bool* held) {
  if (!clientID) return fail(AccessError::kNullResult);
  const Answer answer = ask(message::kFindAdministrator);
  return toResult(answer && packs::read(answer.pack, key::kAdministratorID, clientID) &&
                  (!held || packs::read(answer.pack, key::kIsAdministrator, held)));
}

HRESULT CDatabaseClient::disconnectAllClients(int32_t delay, const CXString* message) {
  const auto counts = countAllClients();
  if (!counts) return E_FAIL;
  if (counts->others == 0) return S_OK;
  Notice notice{delay};
  return notice.complete(message) ? tell(message::kDisconnectAll, disconnectRequest(notice.delay, notice.text))
                                  : E_FAIL;
}

HRESULT CDatabaseClient::disconnectClient(int32_t clientID, int32_t delay, const CXString* message) {
  Notice notice{delay};
  if (!getTarget()) return fail(AccessError::kNotConnected);
  if (!notice.complete(message)) return E_FAIL;
  return tell(message::kDisconnectClient,
              packs::record(key::kClientID, clientID, key::kDelay, notice.delay, key::kNotice, notice.text));
}

HRESULT CDatabaseClient::disconnectUser(const CXString& userName, int32_t delay, const CXString* message) {
  Notice notice{delay};
  if (!getTarget()) return fail(AccessError::kNotConnected);
  if (!notice.complete(message)) return E_FAIL;
  return tell(message::kDisconnectUser,
              packs::record(key::kUserName, userName, key::kDelay, notice.delay, key::kNotice, notice.text));
}

HRESULT CDatabaseClient::closeOnServer(int32_t delay, const CXString* message) {
  const auto counts = countAllClients();
  Notice notice{delay};
  if (!counts || ((message || counts->total > 0) && !notice.complete(message))) return E_FAIL;
  const bool wasClosing = closing_.exchange(true);
  if (FAILED(tell(message::kClose, disconnectRequest(notice.delay, notice.text)))) {
    closing_ = wasClosing;
    return E_FAIL;
  }
  forgetCatalogList();
  return notice.delay > 0 ? S_OK : closeLocally();
}

HRESULT CDatabaseClient::closeWithDisconnect(int32_t clientID) {
  if (!getTarget()) return fail(AccessError::kNotConnected);
  if (clientID != kNoClient) {
    {
      const ErrorSilencer itMayHaveLeft;
      const CXString message = moduleString(DatabaseText::kAdministratorIsReplaced);
      disconnectClient(clientID, 0, &message);
    }
    const auto limit = std::chrono::steady_clock::now() + kAdministratorLimit;
    for (;;) {
      const auto counts = countAllClients();
      if (!counts) return E_FAIL;
      if (counts->administrators == 0) break;
      if (std::chrono::steady_clock::now() >= limit) return fail(DatabaseError::kAdministratorStays);
      std::this_thread::sleep_for(kPause);
    }
  }
  return closeCatalog();
}

void CDatabaseClient::forgetCatalogList() const {
  if (const auto databases = server().as<IServerDatabases>()) databases->closeServerDBs();
}

// ---- Making room

HRESULT CDatabaseClient::prepareExclusiveAccess() {
  const auto counts = countAllClients();
  if (!counts) return E_FAIL;
  if (counts->others == 0) return S_OK;
  int32_t minutes = 0;
  CXString notice;
  if (!askDisconnectParams(&minutes, &notice)) return E_FAIL;
  const int32_t delay = minutes * kSecondsPerMinute;
  return toResult(SUCCEEDED(tell(message::kDisconnectAll, disconnectRequest(delay, notice))) &&
                  waitForOthersToLeave(delay));
}

/// After the limit the server sends them away, so then it succeeds too.
bool CDatabaseClient::waitForOthersToLeave(int32_t delay) {
  const int32_t limit = delay + kExtraSeconds;
  const auto progress = createInstance<IProgress>(CLSID_ProgressDialog);
  const CXString title = moduleString(DatabaseText::kWaitingForClients);
  if (!progress || FAILED(progress->init(&title, true, true)) || FAILED(progress->setMaximum(limit))) return false;

  for (const double start = oiuCurrentPreciseTime();;) {
    const auto counts = countAllClients();
    const auto elapsed = static_cast<int32_t>(oiuCurrentPreciseTime() - start);
    bool cancelled = false;
    if (!counts || FAILED(progress->setValue(elapsed)) || FAILED(progress->isCancelled(&cancelled))) return false;
    if (cancelled) return fail(Error::kUserCancel);
    if (counts->others == 0 || elapsed >= limit) return true;
    std::this_thread::sleep_for(kPause);
  }
}

// ---- Maintenance

HRESULT CDatabaseClient::canCompact(bool* possible) {
  return fetch(message::kCanCompact, message::kCanCompact, possible);
}

HRESULT CDatabaseClient::canRepair(bool* possible) { return fetch(message::kCanRepair, key::kCanRepair, possible); }

HRESULT CDatabaseClient::canRebuild(bool* possible) {
  return fetch(message::kCanRebuild, message::kCanRebuild, possible);
}

HRESULT CDatabaseClient::canBackup(bool* possible) { return fetch(message::kCanBackup, message::kCanBackup, possible); }

HRESULT CDatabaseClient::compact(IProgress* progress) {
  if (FAILED(prepareExclusiveAccess())) return E_FAIL;
  return work(message::kCompact, newRecordPack(), progress, kOneDay);
}

HRESULT CDatabaseClient::repairOnServer(int32_t code, IProgress* progress) {
  if (FAILED(prepareExclusiveAccess())) return E_FAIL;
  const HRESULT result = work(code, newRecordPack(), progress, kThreeDays);
  change([](Cache& cache) { cache.damaged.reset(); });
  if (SUCCEEDED(result)) forgetCatalogList();
  return result;
}

HRESULT CDatabaseClient::repairCatalog(IProgress* progress) { return repairOnServer(message::kRepair, progress); }

HRESULT CDatabaseClient::repairCatalogLocally(IProgress* progress) {
  return repairOnServer(message::kRebuild, progress);
}

HRESULT CDatabaseClient::backupTo(const CXString& path, IPack*, IProgress* progress) {
  return backupOnServer(path, u"full", progress);
}

HRESULT CDatabaseClient::backupOnServer(const CXString& path, const CXString& options, IProgress* progress) {
  if (!getTarget()) return fail(AccessError::kNotConnected);
  CXString target = path;
  CXString wanted = options;
  bool exclusive = options.equals(kMinimalBackup, kCompareIgnoreCase);
  if ((path.isEmpty() || options.isEmpty()) && !askForBackupPath(&target, &wanted, &exclusive)) return E_FAIL;
  if (exclusive && FAILED(prepareExclusiveAccess())) return E_FAIL;
  return work(message::kBackup, packs::record(key::kBackupPath, target, key::kBackupOptions, wanted), progress,
              kOneDay);
}

bool CDatabaseClient::askForBackupPath(CXString* path, CXString* options, bool* exclusive) {
  CLSID commandsClass;
  if (FAILED(fetch(message::kGetCommandsClass, key::kCommandsClass, &commandsClass))) return false;
  const auto dialogs = createInstance<IDBSelectorDialogs2>(commandsClass);
  const auto databases = server().as<IServerDatabases5>();
  if (!dialogs || !databases) return fail(DatabaseError::kMissingInterface);
  CInterfacePtr<IRemoteFileManager> files;
  return SUCCEEDED(databases->getRemoteFileManager(files.out())) && SUCCEEDED(getFilePath(path)) &&
         SUCCEEDED(dialogs->askBackupPath(files, path, options, exclusive));
}
