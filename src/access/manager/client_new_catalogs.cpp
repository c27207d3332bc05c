// How a client has its server open, create and copy catalogs. Where the caller names no place, the user chooses one on
// the server's disks.
#include "access/database/database_dialogs.h"
#include "access/database/database_error.h"
#include "access/manager/db_manager_client.h"
#include "access/manager/manager_error.h"
#include "access/manager/manager_protocol.h"
#include "access/remote/progress_link.h"
#include "base/com/registry.h"
#include "interfaces/database/database.h"
#include "interfaces/database/qor_db.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/database/remote_file_manager.h"

using namespace manager_key;
using remote::ask;

namespace message = manager_message;

namespace {

constexpr uint32_t kHour = 60 * 60 * 1000;
constexpr uint32_t kRestoring = 72 * kHour;
constexpr uint32_t kCopying = 24 * kHour;

/// Null, with an error, without a location.
CInterfacePtr<IPack> newRequest(const CXString& location, const std::optional<CLSID>& engine, const CXString& name) {
  if (location.isEmpty()) {
    fail(AccessError::kBadArgument);
    return nullptr;
  }
  const auto request = packs::record(kLocation, location);
  const bool complete = request && (!engine || packs::put(request, kEngineClass, *engine)) &&
                        (name.isEmpty() || packs::put(request, kEngineName, name));
  return complete ? request : nullptr;
}

/// `engine` is the text of a class id, or a display name.
CInterfacePtr<IPack> newRequest(const CXString& location, const CXString& engine) {
  return newRequest(location, GUID::parse(engine.toUtf8()), engine);
}

}  // namespace

HRESULT CDBManagerClient::add(int32_t code, IPack* request, const remote::Sending& sending, int32_t* id) {
  if (!request) return E_FAIL;
  const auto answer = ask(*this, code, request, sending);
  return toResult((id ? answer.read(kDatabaseID, id) : answer.succeeded) && loadDatabases());
}

// ---- Without the user

HRESULT CDBManagerClient::addNew_silent(const CXString& engine, const CXString& templateName, const CXString& location,
                                        int32_t* id) {
  const auto request = newRequest(location, engine);
  if (!request || (!templateName.isEmpty() && !packs::put(request, kTemplate, templateName))) return E_FAIL;
  return add(message::kAddNew, request, {.longTask = true}, id);
}

HRESULT CDBManagerClient::addExisting_silent(const CXString& engine, const CXString& location, int32_t* id) {
  return add(message::kAddExisting, newRequest(location, engine), {}, id);
}

HRESULT CDBManagerClient::addFromBackup_silent(const CXString& engine, const CXString& backup, const CXString& location,
                                               int32_t* id) {
  if (backup.isEmpty()) return fail(AccessError::kBadArgument);
  const auto request = newRequest(location, engine);
  if (!request || !packs::put(request, kBackup, backup)) return E_FAIL;
  return add(message::kAddFromBackup, request, {.longTask = true, .timeoutMs = kRestoring}, id);
}

HRESULT CDBManagerClient::addCopy_silent(int32_t sourceID, const CXString& engine, const CXString& location,
                                         int32_t* id) {
  const auto request = newRequest(location, engine);
  if (!request || !packs::put(request, kDatabaseID, sourceID)) return E_FAIL;
  return add(message::kAddCopy, request, {.longTask = true}, id);
}

HRESULT CDBManagerClient::copyDatabase_silent(int32_t sourceID, const CXString& engine, const CXString& location) {
  return copy(sourceID, newRequest(location, engine), nullptr);
}

HRESULT CDBManagerClient::copy(int32_t sourceID, IPack* request, IProgress* progress) {
  CInterfacePtr<IDatabase> source;
  CInterfacePtr<IMessageSink> reports;
  if (!request || !packs::put(request, kDatabaseID, sourceID) || FAILED(getDatabaseByID(sourceID, source.out()))) {
    return E_FAIL;
  }
  const auto served = source.as<IRemoteDatabase>();
  if (!served || FAILED(served->prepareExclusiveAccess()) || !remote::createProgressClient(progress, &reports)) {
    return E_FAIL;
  }
  const remote::Sending sending{.longTask = true, .timeoutMs = kCopying, .caller = reports};
  return toResult(ask(*this, message::kCopy, request, sending).succeeded);
}

// ---- With the user

std::optional<CLSID> CDBManagerClient::chooseEngine() {
  const auto* installed = selectors_.engines();
  int32_t count = 0;
  if (!installed || FAILED(countEngines(&count))) return std::nullopt;
  std::vector<InstalledEngine> common;
  for (int32_t index = 0; index < count; ++index) {
    InstalledEngine engine;
    if (FAILED(getEngineAt(index, &engine.name, &engine.id))) return std::nullopt;
    if (std::ranges::find(*installed, engine.id, &InstalledEngine::id) != installed->end()) common.push_back(engine);
  }
  if (common.empty()) {
    fail(DatabaseError::kNoEngineOfThatName);
    return std::nullopt;
  }
  const auto chosen = common.size() == 1 ? common.front().id : askForEngine(common);
  if (!chosen) reportError(Error::kUserCancel);
  return chosen;
}

std::optional<CDBManagerClient::Chooser> CDBManagerClient::chooserFor(const CLSID& engine) {
  Chooser chooser{.engine = engine};
  if (!getTarget()) {
    fail(AccessError::kNotConnected);
    return std::nullopt;
  }
  if (!selectors_.getNameByCLSID(engine, &chooser.engineName)) return std::nullopt;
  chooser.dialogs = createInstance<IDBSelectorDialogs>(engine);
  if (!chooser.dialogs) {
    fail(AccessError::kCannotCreate);
    return std::nullopt;
  }
  chooser.browsing = chooser.dialogs.as<IDBSelectorDialogs2>();
  if (chooser.browsing && FAILED(getRemoteFileManager(chooser.files.out()))) return std::nullopt;
  return chooser;
}

template <auto plain, auto browsing>
std::optional<CXString> CDBManagerClient::askForPath(const Chooser& chooser, CXString path) const {
  const HRESULT chosen = chooser.browsing ? (chooser.browsing.get()->*browsing)(chooser.files, &path)
                                          : (chooser.dialogs.get()->*plain)(&path);
  return SUCCEEDED(chosen) ? std::optional(path) : std::nullopt;
}

CXString CDBManagerClient::locationOf(int32_t id) {
  const ErrorSilencer theCopyWillTell;
  CInterfacePtr<IDatabase> catalog;
  CXString location;
  if (SUCCEEDED(getDatabaseByID(id, catalog.out()))) catalog->getFilePath(&location);
  return location;
}

HRESULT CDBManagerClient::addNew(int32_t* id) {
  const auto chooser = chooserFor(CLSID_DBSelector);
  const auto path =
      chooser ? askForPath<&IDBSelectorDialogs::askNewPath, &IDBSelectorDialogs2::askNewPath>(*chooser) : std::nullopt;
  if (!path) return E_FAIL;
  return add(message::kAddNew, newRequest(*path, chooser->engine, chooser->engineName), {.longTask = true}, id);
}

HRESULT CDBManagerClient::addExisting(int32_t* id) {
  if (!getTarget()) return fail(AccessError::kNotConnected);
  const auto engine = chooseEngine();
  const auto chooser = engine ? chooserFor(*engine) : std::nullopt;
  const auto path = chooser ? askForPath<&IDBSelectorDialogs::askOpenPath, &IDBSelectorDialogs2::askOpenPath>(*chooser)
                            : std::nullopt;
  if (!path) return E_FAIL;
  return add(message::kAddExisting, newRequest(*path, chooser->engine, chooser->engineName), {}, id);
}

HRESULT CDBManagerClient::addFromBackup(int32_t* id) {
  const auto chooser = chooserFor(CLSID_DBSelector);
  CXString backup;
  CXString path;
  if (!chooser || FAILED(chooser->dialogs->askRestorePaths(&backup, &path))) return E_FAIL;
  const auto request = newRequest(path, chooser->engine, chooser->engineName);
  if (!request || !packs::put(request, kBackup, backup)) return E_FAIL;
  return add(message::kAddFromBackup, request, {.longTask = true, .timeoutMs = kRestoring}, id);
}

HRESULT CDBManagerClient::addCopy(int32_t sourceID, int32_t* id) {
  const auto chooser = chooserFor(CLSID_DBSelector);
  const auto path = chooser ? askForPath<&IDBSelectorDialogs::askClonePath, &IDBSelectorDialogs2::askClonePath>(
                                  *chooser, locationOf(sourceID))
                            : std::nullopt;
  const auto request = path ? newRequest(*path, chooser->engine, chooser->engineName) : nullptr;
  // The dialog has asked whether a file may be replaced.
  if (!request || !packs::put(request, kDatabaseID, sourceID, kMayReplace, true)) return E_FAIL;
  return add(message::kAddCopy, request, {.longTask = true}, id);
}

HRESULT CDBManagerClient::copyDatabase(int32_t sourceID, IProgress* progress) {
  const auto chooser = chooserFor(CLSID_DBSelector);
  const auto path = chooser ? askForPath<&IDBSelectorDialogs::askCopyPath, &IDBSelectorDialogs2::askCopyPath>(
                                  *chooser, locationOf(sourceID))
                            : std::nullopt;
  const auto request = path ? newRequest(*path, chooser->engine, chooser->engineName) : nullptr;
  // The dialog has asked whether a file may be replaced.
  return request && packs::put(request, kMayReplace, true) ? copy(sourceID, request, progress) : E_FAIL;
}

// ---- Engines

HRESULT CDBManagerClient::countEngines(int32_t* count) {
  if (!count) return fail(AccessError::kBadArgument);
  return toResult(ask(*this, message::kCountEngines).read(kEngineCount, count));
}

HRESULT CDBManagerClient::getEngineAt(int32_t index, CXString* name, CLSID* engine) {
  const auto answer = ask(*this, message::kGetEngine, packs::record(kEngineIndex, index));
  return toResult(answer && (!name || answer.read(kEngineName, name)) &&
                  (!engine || answer.read(kEngineClass, engine)));
}
