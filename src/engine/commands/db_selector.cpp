// The commands that need no user.
#include "engine/commands/db_selector.h"

#include <mutex>

#include "base/resources/module_resources.h"
#include "base/values/pack_access.h"
#include "engine/catalog/common_database.h"
#include "engine/commands/commands_error.h"
#include "services/databases/process_databases.h"

namespace {

/// Where the last open failed; empty when it succeeded. Command objects are made for each use, so the process keeps it.
class FailedOpen {
 public:
  void set(const CXString& path) {
    const std::scoped_lock guard(lock_);
    path_ = path;
  }
  CXString path() const {
    const std::scoped_lock guard(lock_);
    return path_;
  }

 private:
  mutable std::mutex lock_;
  CXString path_;
};

FailedOpen gFailedOpen;

CInterfacePtr<IQorDB> newEngineCatalog() { return makeObject<CQorDatabase>().as<IQorDB>(); }

bool checkGiven(const void* argument) { return argument || reportError(CatalogError::kNullPointer); }

template <class Interface>
CInterfacePtr<Interface> require(IDatabase* catalog) {
  auto found = queryInterface<Interface>(catalog);
  if (!found) reportError(CatalogError::kMissingInterface);
  return found;
}

HRESULT createWithLayout(IDatabasePrivate* layout, IFileRef* file, IDatabase** catalog) {
  const auto engine = newEngineCatalog();
  if (!checkGiven(file) || FAILED(engine->createWithLayout(layout, file))) return E_FAIL;
  return engine.as<IDatabase>().handOut(catalog);
}

}  // namespace

HRESULT CDBSelector::getSelectorCLSID(CLSID* id) {
  *id = CLSID_DBSelector;
  return S_OK;
}

HRESULT CDBSelector::getSelectorName(CXString* name) {
  *name = moduleString(CommandText::kEngineName);
  return S_OK;
}

HRESULT CDBSelector::checkCatalogFile(IFileRef* file, bool* canOpen) {
  auto kind = CatalogFileKind::kOther;
  const bool checked = checkGiven(file) && SUCCEEDED(newEngineCatalog()->getFileKind(file, &kind));
  *canOpen = checked && (kind == CatalogFileKind::kCatalog || kind == CatalogFileKind::kBackup);
  return toResult(checked);
}

HRESULT CDBSelector::openCatalogFile(IFileRef* file, IDatabase** catalog) {
  *catalog = nullptr;
  auto kind = CatalogFileKind::kOther;
  if (!checkGiven(file) || FAILED(newEngineCatalog()->getFileKind(file, &kind))) return E_FAIL;
  if (kind == CatalogFileKind::kCatalog) return openCatalogRef(file, catalog);
  if (kind == CatalogFileKind::kBackup) return offerConversion(file, catalog);
  return fail(CommandError::kNotACatalog);
}

HRESULT CDBSelector::openCatalogRef(IFileRef* file, IDatabase** catalog) {
  *catalog = nullptr;
  gFailedOpen.set({});
  if (!checkGiven(file)) return E_FAIL;
  const auto engine = newEngineCatalog();
  if (SUCCEEDED(engine->open(file))) return engine.as<IDatabase>().handOut(catalog);
  if (CXString path; SUCCEEDED(file->getPath(&path))) gFailedOpen.set(path);
  return E_FAIL;
}

HRESULT CDBSelector::reopenFailedCatalog(IDatabase** catalog) {
  *catalog = nullptr;
  const CXString path = gFailedOpen.path();
  const auto manager = persistenceManager().as<IDBPersistenceMgr3>();
  return manager && !path.isEmpty() ? manager->openLocalDatabase(path, CLSID_QorDatabase, catalog) : E_FAIL;
}

HRESULT CDBSelector::createCatalog(IFileRef* templateFile, IFileRef* file, IDatabase** catalog) {
  *catalog = nullptr;
  if (!templateFile) return createWithLayout(nullptr, file, catalog);

  CInterfacePtr<IDatabase> source;
  if (FAILED(openCatalogRef(templateFile, source.out()))) return E_FAIL;
  CInterfacePtr<IDatabase> created;
  const HRESULT result = cloneCatalogRef(source, file, created.out());
  if (SUCCEEDED(source->closeCatalog()) && SUCCEEDED(result)) return created.handOut(catalog);
  if (created) created->closeCatalog();
  return E_FAIL;
}

HRESULT CDBSelector::cloneCatalogRef(IDatabase* source, IFileRef* file, IDatabase** catalog) {
  *catalog = nullptr;
  const auto layout = require<IDatabasePrivate>(source);
  return layout ? createWithLayout(layout, file, catalog) : E_FAIL;
}

HRESULT CDBSelector::convertCatalog(IFileRef* source, IFileRef* file, IProgress* progress, IDatabase** catalog) {
  *catalog = nullptr;
  const auto engine = newEngineCatalog();
  bool cancelled = false;
  if (!checkGiven(source) || !checkGiven(file) || FAILED(engine->convert(source, file, progress, &cancelled))) {
    return E_FAIL;
  }
  return cancelled ? S_OK : engine.as<IDatabase>().handOut(catalog);
}

HRESULT CDBSelector::minimalBackup(IDatabase* source, IFileRef* file, IProgress* progress) {
  const auto engine = require<IQorDB>(source);
  return engine && checkGiven(file) ? engine->writeMinimalBackup(file, progress) : E_FAIL;
}

HRESULT CDBSelector::fullBackup(IDatabase* source, IFileRef* file, IProgress* progress) {
  const auto engine = require<IQorDB>(source);
  return engine && checkGiven(file) ? engine->writeFullBackup(file, progress) : E_FAIL;
}

HRESULT CDBSelector::copyCatalogRef(IDatabase* source, IFileRef* file, IProgress* progress) {
  const auto engine = newEngineCatalog();
  if (!checkGiven(source) || !checkGiven(file) || FAILED(engine->copyFrom(source, file, progress, nullptr))) {
    return E_FAIL;
  }
  return engine.as<IDatabase>()->closeCatalog();
}

HRESULT CDBSelector::newCatalogSilent(const CXString& templatePath, const CXString& path, IDatabase** catalog) {
  *catalog = nullptr;
  if (templatePath.isEmpty()) return createCatalog(nullptr, newFileRef(path), catalog);
  const auto templateFile = newFileRef(templatePath);
  return templateFile ? createCatalog(templateFile, newFileRef(path), catalog) : E_FAIL;
}

HRESULT CDBSelector::openCatalogSilent(const CXString& path, IDatabase** catalog) {
  return openCatalogRef(newFileRef(path), catalog);
}

HRESULT CDBSelector::convertCatalogSilent(const CXString& sourcePath, const CXString& path, IDatabase** catalog) {
  return convertCatalog(newFileRef(sourcePath), newFileRef(path), nullptr, catalog);
}

HRESULT CDBSelector::cloneCatalogSilent(IDatabase* source, const CXString& path, IDatabase** catalog) {
  return cloneCatalogRef(source, newFileRef(path), catalog);
}

HRESULT CDBSelector::backupCatalogSilent(IDatabase* source, const CXString& path, const CXString& options) {
  CXString words = options;
  words.toUpper();
  if (words.isEmpty() || words.contains(u"MINIMAL")) return minimalBackup(source, newFileRef(path), nullptr);
  if (words.contains(u"FULL")) return fullBackup(source, newFileRef(path), nullptr);
  return fail(CommandError::kUnknownBackupKind, options);
}

HRESULT CDBSelector::copyCatalogSilent(IDatabase* source, const CXString& path, IProgress* progress) {
  return copyCatalogRef(source, newFileRef(path), progress);
}
