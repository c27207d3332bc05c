#include "access/database/db_manager_local.h"

#include "access/collections/new_super_collection.h"
#include "access/database/database_dialogs.h"
#include "access/database/database_direct.h"
#include "access/database/database_error.h"
#include "interfaces/database/super_collection.h"

std::optional<CLSID> CDBManagerLocal::chooseEngine() {
  const auto* installed = selectors_.engines();
  if (!installed) return std::nullopt;
  std::vector<InstalledEngine> usable;
  for (const InstalledEngine& engine : *installed) {
    const ErrorSilencer silence;
    if (selectors_.getDBCommandsByCLSID(engine.id)) usable.push_back(engine);
  }
  if (usable.empty()) {
    reportError(DatabaseError::kNoEngine);
    return std::nullopt;
  }
  const auto chosen = usable.size() == 1 ? usable.front().id : askForEngine(usable);
  if (!chosen) reportError(Error::kUserCancel);
  return chosen;
}

bool CDBManagerLocal::findEngineFor(IFileRef* file, std::optional<CLSID>* engine) {
  const auto* installed = selectors_.engines();
  if (!installed) return false;
  for (const InstalledEngine& candidate : *installed) {
    const auto commands = selectors_.getDBCommandsByCLSID(candidate.id);
    bool recognised = false;
    if (!commands || FAILED(commands->checkCatalogFile(file, &recognised))) return false;
    if (!recognised) continue;
    *engine = candidate.id;
    break;
  }
  return true;
}

template <class Commands>
CInterfacePtr<Commands> CDBManagerLocal::commandsOf(std::optional<CLSID> engine) {
  const auto basic = engine ? selectors_.getDBCommandsByCLSID(*engine) : nullptr;
  auto commands = basic.as<Commands>();
  if (basic && !commands) reportError(DatabaseError::kMissingInterface);
  return commands;
}

CInterfacePtr<IDBCmdsSilentSpecific> CDBManagerLocal::silentCommands(const CXString& engine, CLSID* id) {
  return engine.isEmpty() ? selectors_.createDefaultSelector(id) : selectors_.createSelectorByName(engine, id);
}

void CDBManagerLocal::rememberFailedEngine(const CLSID& engine) {
  const std::scoped_lock guard(lock_);
  failedEngine_ = engine;
}

template <class Commands>
HRESULT CDBManagerLocal::obtainCatalog(std::optional<CLSID> engine, Outcome outcome, IDatabase** catalog,
                                       Command<Commands> command) {
  *catalog = nullptr;
  const auto commands = commandsOf<Commands>(engine);
  if (!commands) return E_FAIL;
  CInterfacePtr<IDatabase> plain;
  const bool obtained = SUCCEEDED(command(commands, plain.out())) && (plain || reportError(Error::kUserCancel));
  if (outcome == Outcome::kNewCatalog) {
    return obtained ? wrapNewCatalog(plain).handOut(catalog) : E_FAIL;
  }
  if (obtained && SUCCEEDED(wrapOpenedCatalog(plain).handOut(catalog))) return S_OK;
  rememberFailedEngine(*engine);
  return E_FAIL;
}

HRESULT CDBManagerLocal::newCatalog(IDatabase** catalog) {
  return obtainCatalog<IDBCommands>(chooseEngine(), Outcome::kNewCatalog, catalog, &IDBCommands::newCatalog);
}

HRESULT CDBManagerLocal::openCatalog(IDatabase** catalog) {
  return obtainCatalog<IDBCommands>(chooseEngine(), Outcome::kOpenedCatalog, catalog, &IDBCommands::openCatalog);
}

HRESULT CDBManagerLocal::restoreCatalog(IDatabase** catalog) {
  return obtainCatalog<IDBCommands>(chooseEngine(), Outcome::kOpenedCatalog, catalog, &IDBCommands::restoreCatalog);
}

HRESULT CDBManagerLocal::cloneCatalog(IDatabase* source, IDatabase** catalog) {
  return obtainCatalog<IDBCommands>(chooseEngine(), Outcome::kNewCatalog, catalog,
                                    [&](auto* engine, auto** out) { return engine->cloneCatalog(source, out); });
}

HRESULT CDBManagerLocal::newCatalog(IDatabase** catalog, WindowChoice* window) {
  return obtainCatalog<IDBCommands2>(chooseEngine(), Outcome::kNewCatalog, catalog,
                                     [&](auto* engine, auto** out) { return engine->newCatalog(out, window); });
}

HRESULT CDBManagerLocal::openCatalog(IDatabase** catalog, WindowChoice* window) {
  return obtainCatalog<IDBCommands2>(chooseEngine(), Outcome::kOpenedCatalog, catalog,
                                     [&](auto* engine, auto** out) { return engine->openCatalog(out, window); });
}

HRESULT CDBManagerLocal::openCatalogFile(IFileRef* file, IDatabase** catalog) {
  std::optional<CLSID> found;
  if (findEngineFor(file, &found) && !found) reportError(DatabaseError::kUnknownFileKind);
  return obtainCatalog<IDBCommands>(found, Outcome::kOpenedCatalog, catalog,
                                    [&](auto* engine, auto** out) { return engine->openCatalogFile(file, out); });
}

HRESULT CDBManagerLocal::checkCatalogFile(IFileRef* file, bool* canOpen) {
  std::optional<CLSID> engine;
  const bool checked = findEngineFor(file, &engine);
  *canOpen = engine.has_value();
  return toResult(checked);
}

HRESULT CDBManagerLocal::backupCatalog(IDatabase* source) {
  const auto structure = queryInterface<IDatabasePrivate>(source);
  if (!structure) return fail(DatabaseError::kMissingInterface);
  CLSID engine;
  const auto commands = SUCCEEDED(structure->getCommandsClassID(&engine)) ? commandsOf<IDBCommands>(engine) : nullptr;
  return commands ? commands->backupCatalog(source) : E_FAIL;
}

HRESULT CDBManagerLocal::copyCatalog(IDatabase* source) {
  const auto commands = commandsOf<IDBCommands>(chooseEngine());
  return commands ? commands->copyCatalog(source) : E_FAIL;
}

HRESULT CDBManagerLocal::reopenFailedCatalog(IDatabase** catalog) {
  *catalog = nullptr;
  std::unique_lock guard(lock_);
  const CLSID engine = failedEngine_;
  guard.unlock();
  const auto commands = commandsOf<IDBCommands3>(engine);
  return commands ? commands->reopenFailedCatalog(catalog) : E_FAIL;
}

HRESULT CDBManagerLocal::newCatalogSilent(const CXString& engine, const CXString& templatePath, const CXString& path,
                                          IDatabase** catalog) {
  *catalog = nullptr;
  const auto commands = silentCommands(engine);
  return commands ? commands->newCatalogSilent(templatePath, path, catalog) : E_FAIL;
}

HRESULT CDBManagerLocal::openCatalogSilent(const CXString& engine, const CXString& path, IDatabase** catalog) {
  *catalog = nullptr;
  CLSID id;
  const auto commands = silentCommands(engine, &id);
  if (!commands) return E_FAIL;
  const HRESULT result = commands->openCatalogSilent(path, catalog);
  if (FAILED(result)) rememberFailedEngine(id);
  return result;
}

HRESULT CDBManagerLocal::convertCatalogSilent(const CXString& engine, const CXString& sourcePath, const CXString& path,
                                              IDatabase** catalog) {
  *catalog = nullptr;
  const auto commands = silentCommands(engine);
  return commands ? commands->convertCatalogSilent(sourcePath, path, catalog) : E_FAIL;
}

HRESULT CDBManagerLocal::cloneCatalogSilent(const CXString& engine, IDatabase* source, const CXString& path,
                                            IDatabase** catalog) {
  *catalog = nullptr;
  const auto commands = silentCommands(engine);
  return commands ? commands->cloneCatalogSilent(source, path, catalog) : E_FAIL;
}

HRESULT CDBManagerLocal::backupCatalogSilent(const CXString& engine, IDatabase* source, const CXString& path,
                                             const CXString& options) {
  const auto commands = silentCommands(engine);
  return commands ? commands->backupCatalogSilent(source, path, options) : E_FAIL;
}

HRESULT CDBManagerLocal::copyCatalogSilent(const CXString& engine, IDatabase* source, const CXString& path) {
  const auto commands = silentCommands(engine);
  return commands ? commands->copyCatalogSilent(source, path, nullptr) : E_FAIL;
}

HRESULT CDBManagerLocal::getSelectorName(const CLSID& engine, CXString* name) {
  return toResult(selectors_.getNameByCLSID(engine, name));
}

HRESULT CDBManagerLocal::resetDefaultLayout() {
  const auto selector = selectors_.createDefaultSelector(nullptr).as<IDBSelector>();
  return selector ? selector->resetDefaultLayout() : E_FAIL;
}

HRESULT CDBManagerLocal::isDefaultLayoutUserDefined(bool* userDefined) {
  const auto selector = selectors_.createDefaultSelector(nullptr).as<IDBSelector>();
  return selector ? selector->isDefaultLayoutUserDefined(userDefined) : E_FAIL;
}

HRESULT CDBManagerLocal::newSuperCollection(ISuperCollection** collection) {
  return newLocalSuperCollection().handOut(collection);
}
