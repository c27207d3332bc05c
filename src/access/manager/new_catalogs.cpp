// How clients have a server open, create and copy catalogs.
#include <algorithm>

#include "access/database/database_migration.h"
#include "access/manager/callers.h"
#include "access/manager/db_manager_server.h"
#include "access/manager/manager_error.h"
#include "access/manager/manager_protocol.h"
#include "access/manager/server_volumes.h"
#include "access/remote/progress_link.h"
#include "base/file/file_error.h"
#include "base/file/path.h"
#include "platform/system/file_system.h"
#include "services/databases/catalog_utilities.h"

using namespace manager_key;

namespace {

/// What is there may be a catalog that is just closed. Only a user who has been asked agrees to its replacement.
bool checkFree(IPack* request, const CXString& path) {
  if (packs::find<bool>(request, kMayReplace).value_or(false)) return true;
  if (platform::isMissing(nativePath(path), platform::Links::kKeep)) return true;
  return errno == EEXIST ? fail(ManagerError::kFileExists, path) : failFileOperation(Error::kFileError, path);
}

/// Whether the user may have a catalog written there: not over another kind of file, and only the administrator outside
/// the volumes of the server, or over a catalog that it lists, which may just be closed.
bool checkTarget(IUserInfo* user, IPack* request, const CXString& path) {
  if (!checkFree(request, path)) return false;
  const std::string native = nativePath(path);
  if (!callers::describe(user).isAdministrator && !server_volumes::mayHoldCopies(path)) {
    return fail(AccessError::kNotAllowed, path);
  }
  return platform::isMissing(native) || server_volumes::isCatalogFile(native) ||
         fail(ManagerError::kFileIsNoCatalog, path);
}

}  // namespace

std::optional<CDBManagerServer::Engine> CDBManagerServer::selectEngine(IPack* request) {
  Engine engine;
  if (const auto id = packs::find<GUID>(request, kEngineClass)) {
    CXString name;
    if (!selectors_.getNameByCLSID(*id, &name)) return std::nullopt;
    engine.id = *id;
    engine.commands = selectors_.getDBCommandsByCLSID(*id).as<IDBCmdsSilentSpecific>();
  } else if (const auto name = packs::find<CXString>(request, kEngineName)) {
    engine.commands = selectors_.createSelectorByName(*name, &engine.id);
  } else {
    engine.commands = selectors_.createDefaultSelector(&engine.id);
  }
  return engine.commands ? std::optional(engine) : std::nullopt;
}

template <class Make>
HRESULT CDBManagerServer::addCatalog(const Request& request, bool isNew, const Make& make) {
  const auto location = packs::get<CXString>(request.pack, kLocation);
  const auto engine = location && checkListable(*location) ? selectEngine(request.pack) : std::nullopt;
  CInterfacePtr<IDatabase> database;
  if (!engine || FAILED(make(engine->commands.get(), database.out())) || !database) return E_FAIL;

  // One whose file could not be opened when the server started is still what it was for its users.
  CXString name;
  duGetNonEmptyCatalogName(database, &name, false);
  if (!isNew) takeEntryAlong(name, *location);
  const auto listed = isNew ? std::nullopt : list_->find(*location);
  ListedCatalog entry = listed.value_or(ListedCatalog{.engine = engine->id, .location = catalogLocation(*location)});
  const auto open = items();
  entry.holdsUsers = (entry.holdsUsers || (!isNew && isUsersCatalogName(name))) &&
                     std::ranges::none_of(open, [](const Item& item) { return item->holdsUsers; });

  const bool ready = !isNew || initializeNewCatalog(database);
  const auto item = ready ? publishDatabase(database, entry) : nullptr;
  if (!item) {
    const ErrorSilencer quiet;
    database->closeCatalog();
    return E_FAIL;
  }
  entry.name = name;
  const bool bound = !entry.holdsUsers || bindAuthenticator(database);
  if (listed) letRolesFollow(*listed);
  return bound && (listed || list_->put(entry)) ? packs::record(kDatabaseID, item->id).handOut(request.reply) : E_FAIL;
}

HRESULT CDBManagerServer::addNew(const Request& request) {
  const CXString path = catalogPath(packs::get<CXString>(request.pack, kLocation).value_or(u""));
  const CXString pattern = packs::find<CXString>(request.pack, kTemplate).value_or(u"");
  if (!checkTarget(request.user, request.pack, path)) return E_FAIL;
  // It takes its name from the file. Whoever has rights in the other one would have them here too.
  const CXString name = nameOfNewCatalog(path);
  const auto taken = hasOtherCatalogNamed(name, path);
  if (!taken) return E_FAIL;
  if (*taken) return fail(ManagerError::kCatalogNameTaken, name);
  return addCatalog(request, true, [&](IDBCmdsSilentSpecific* engine, IDatabase** database) {
    return engine->newCatalogSilent(pattern.isEmpty() ? pattern : catalogPath(pattern), path, database);
  });
}

HRESULT CDBManagerServer::addExisting(const Request& request) {
  const CXString path = catalogPath(packs::get<CXString>(request.pack, kLocation).value_or(u""));
  return addCatalog(request, false, [&](IDBCmdsSilentSpecific* engine, IDatabase** database) {
    return engine->openCatalogSilent(path, database);
  });
}

HRESULT CDBManagerServer::addFromBackup(const Request& request) {
  const CXString path = catalogPath(packs::get<CXString>(request.pack, kLocation).value_or(u""));
  const auto backup = packs::get<CXString>(request.pack, kBackup);
  if (!backup || !checkTarget(request.user, request.pack, path)) return E_FAIL;
  return addCatalog(request, false, [&](IDBCmdsSilentSpecific* engine, IDatabase** database) {
    return engine->convertCatalogSilent(catalogPath(*backup), path, database);
  });
}

HRESULT CDBManagerServer::addCopy(const Request& request) {
  const CXString path = catalogPath(packs::get<CXString>(request.pack, kLocation).value_or(u""));
  const auto source = requireItem(packs::get<int32_t>(request.pack, kDatabaseID).value_or(-1));
  if (!source || !checkTarget(request.user, request.pack, path)) return E_FAIL;
  return addCatalog(request, !source->holdsUsers, [&](IDBCmdsSilentSpecific* engine, IDatabase** database) {
    return engine->cloneCatalogSilent(source->database, path, database);
  });
}

HRESULT CDBManagerServer::copyDatabase(const Request& request) {
  const auto location = packs::get<CXString>(request.pack, kLocation);
  const auto source = requireItem(packs::get<int32_t>(request.pack, kDatabaseID).value_or(-1));
  const auto engine = location && source ? selectEngine(request.pack) : std::nullopt;
  CInterfacePtr<IProgress> progress;
  if (!engine || !checkTarget(request.user, request.pack, catalogPath(*location)) ||
      !remote::createProgressServer(request.sender, &progress)) {
    return E_FAIL;
  }
  return engine->commands->copyCatalogSilent(source->database, catalogPath(*location), progress);
}

// ---- Engines

std::vector<InstalledEngine> CDBManagerServer::usableEngines() {
  const auto* installed = selectors_.engines();
  std::vector<InstalledEngine> usable;
  if (!installed) return usable;
  const ErrorSilencer quiet;
  std::ranges::copy_if(*installed, std::back_inserter(usable), [&](const InstalledEngine& engine) {
    return selectors_.getDBCommandsByCLSID(engine.id).as<IDBCmdsSilentSpecific>() != nullptr;
  });
  return usable;
}

HRESULT CDBManagerServer::countEngines(const Request& request) {
  return packs::record(kEngineCount, static_cast<int32_t>(usableEngines().size())).handOut(request.reply);
}

HRESULT CDBManagerServer::getEngine(const Request& request) {
  const auto engines = usableEngines();
  const auto index = remote::readNumber(request.pack, kEngineIndex, 0, static_cast<int32_t>(engines.size()) - 1);
  if (!index) return E_FAIL;
  return packs::record(kEngineName, engines[*index].name, kEngineClass, engines[*index].id).handOut(request.reply);
}
