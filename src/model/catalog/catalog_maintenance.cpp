// Operations on a catalog as a whole.
#include <cerrno>
#include <filesystem>

#include "base/com/registry.h"
#include "base/error/error_state.h"
#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "interfaces/database/database.h"
#include "interfaces/database/qor_db.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/database/server_databases.h"
#include "interfaces/database/table.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/users/permission_names.h"
#include "interfaces/values/progress.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/catalog/catalog_opening.h"
#include "model/session/pictara_session.h"
#include "operations/catalogs/catalog_helpers.h"
#include "platform/system/file_system.h"
#include "services/classes_error.h"
#include "services/utilities/utils.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

constexpr uint32_t kRepairQuestion = 46044;
constexpr uint32_t kRepairWithoutCopyQuestion = 46045;
constexpr uint32_t kRepairOutcome = 46046;
constexpr uint32_t kDamagedFileKept = 46047;
constexpr char16_t kFullBackup[] = u"full";

bool mayRepair(IDatabase* database, const CXString& name) {
  bool possible = false;
  if (FAILED(database->canRepair(&possible)) || !possible) return false;
  const auto remote = queryInterface<IRemoteDatabase>(database);
  bool administrator = true;
  if (remote && FAILED(remote->getUserRights(nullptr, &administrator, nullptr))) return false;
  return administrator || reportError(ClassesError::kRepairNeedsAdministrator, name);
}

/// Copies "Name.kcf" to "Name (damaged).kcf", or a numbered name beside it. Answers that path; empty on failure.
CXString keepDamagedFile(IDatabase* database) {
  const ErrorSilencer quiet;
  CXString path;
  if (FAILED(database->getFilePath(&path))) return {};
  const std::filesystem::path source = path.toUtf8();
  for (int number = 1;; ++number) {
    const std::string mark = number == 1 ? " (damaged)" : " (damaged " + std::to_string(number) + ")";
    const std::string copy = source.parent_path() / (source.stem().string() + mark + source.extension().string());
    if (platform::copyFile(source, copy, platform::Existing::kKeep)) return CXString(copy);
    if (errno != EEXIST) return {};
  }
}

/// Says nothing after a cancelled repair.
void tellOutcome(IDatabase* database, const CXString& name, const CXString& keptFile) {
  const ErrorSilencer quiet;
  bool damaged = true;
  CInterfacePtr<ITable> records;
  int32_t count = 0;
  if (FAILED(database->queryDamaged(&damaged)) || damaged ||
      FAILED(database->getTable(table_name::kAssetRecords, records.out())) || FAILED(records->getRecordCount(&count))) {
    return;
  }
  CXString text = CXString::formatted(moduleString(kRepairOutcome), name, count);
  if (!keptFile.isEmpty()) text += CXString::formatted(moduleString(kDamagedFileKept), keptFile);
  dlgShowDialog(kDlgIconWarning, text, kDlgOK);
}

bool repair(IDatabase* database) {
  CXString name;
  duGetNonEmptyCatalogName(database, &name, false);
  if (!mayRepair(database, name)) return false;
  if (!updGetProductHasUI()) return SUCCEEDED(database->repairCatalog(nullptr));

  const auto agrees = [&](uint32_t question) {
    const CXString text = CXString::formatted(moduleString(question), name);
    return dlgShowDialog(kDlgIconQuestion, text, kDlgOK, kDlgCancel) == DialogLabel(kDlgOK);
  };
  if (!agrees(kRepairQuestion)) return false;
  // The repair works in place, and overwrites what it cannot read.
  const bool isLocal = !queryInterface<IRemoteDatabase>(database);
  const CXString keptFile = isLocal ? keepDamagedFile(database) : CXString();
  if (isLocal && keptFile.isEmpty() && !agrees(kRepairWithoutCopyQuestion)) return false;

  auto progress = createInstance<IProgress>(CLSID_ProgressDialog);
  if (!progress || FAILED(database->repairCatalog(progress))) return false;
  progress.release();
  tellOutcome(database, name, keptFile);
  return true;
}

/// The connection of a served catalog; empty for a local one.
CInterfacePtr<IServerDatabases> serverOf(IDatabase* database, int32_t* id) {
  const auto remote = queryInterface<IRemoteDatabase>(database);
  CInterfacePtr<IServerDatabases> server;
  return remote && SUCCEEDED(remote->getDatabaseID(id)) && SUCCEEDED(remote->getServer(server.out())) ? server
                                                                                                      : nullptr;
}

bool checkServed(IDatabase* database) {
  return database && (queryInterface<IRemoteDatabase>(database) || reportError(ClassesError::kNotOnServer));
}

}  // namespace

bool CCatalog::checkAndRepairDatabase(IDatabase* database) {
  bool damaged = false;
  if (!database || FAILED(database->queryDamaged(&damaged)) || (damaged && !repair(database))) return false;
  duGetNonEmptyCatalogName(database, nullptr, true);
  return true;
}

bool CCatalog::recoverDeletedRecords() {
  bool possible = false;
  return checkConsistency(Access::kModify) && SUCCEEDED(catalog_->canRecoverDeletedRecords(&possible)) && possible &&
         SUCCEEDED(catalog_->recoverDeletedRecords(nullptr));
}

bool CCatalog::rebuild() {
  bool possible = false;
  return checkConsistency(Access::kModify) && SUCCEEDED(catalog_->canRepair(&possible)) && possible &&
         getCanModifyPrefs() && CUtils::rebuildCatalog(session_.get(), catalog_);
}

bool CCatalog::compress() {
  bool possible = false;
  return checkConsistency(Access::kModify) && SUCCEEDED(catalog_->canCompact(&possible)) && possible &&
         CUtils::compressCatalog(session_.get(), catalog_);
}

bool CCatalog::setAsDefault() {
  const auto source = database(Access::kModify);
  return source && SUCCEEDED(source->storeAsDefaultLayout());
}

bool CCatalog::backup(const CXString& path) {
  const auto source = database(Access::kOpen);
  bool possible = false;
  if (!source || !checkPermission(permission::kBackupAdmin) || FAILED(catalog_->canBackup(&possible))) return false;
  if (!possible) return fail(ClassesError::kCannotBackUp);
  const auto remote = source.as<IRemoteDatabase>();
  return remote && SUCCEEDED(remote->backupOnServer(path, kFullBackup, nullptr));
}

bool CCatalog::newEmptyCopy(const CXString& name, CCatalogCollection** copy) {
  return newEmptyCopy(name, CLSID_DBSelector, copy);
}

bool CCatalog::newEmptyCopy(const CXString& name, const GUID& engine, CCatalogCollection** copy) {
  const auto session = session_.get();
  int32_t id = 0;
  const auto server = serverOf(database(Access::kModify), &id);
  CInterfacePtr<IServerDatabases> connection;
  int32_t newID = 0;
  CInterfacePtr<IDatabase> created;
  if (!session || !server || FAILED(server->connectAgain(connection.out())) ||
      FAILED(connection->addCopy_silent(id, engine.toString(), name, &newID)) ||
      FAILED(connection->getDatabaseByID(newID, created.out()))) {
    return false;
  }
  const auto catalog = catalog_opening::newCatalogObject(session, created, session->peekIUserInfo());
  if (catalog) return giveRef(catalog_opening::newOwningCollection(parent_.get(), session, catalog, true), copy);
  created->closeCatalog();
  return false;
}

bool CCatalog::convertTo(const CXString& name, const GUID& engine) {
  int32_t id = 0;
  const auto server = serverOf(database(Access::kModify), &id);
  return server && SUCCEEDED(server->copyDatabase_silent(id, engine.toString(), name));
}

bool CCatalog::sendMessage(const CXString& className, const CXString& message, const CXString& parameters,
                           CXString* result) {
  const auto served = database(Access::kModify);
  const auto modules = served.as<IServerModuleMessages>();
  return checkServed(served) && modules &&
         SUCCEEDED(modules->sendServerModuleMessage(className, message, parameters, result));
}

bool CCatalog::sendMessage(const CXString& className, const void* data, uint32_t length, void** reply) {
  const auto served = database(Access::kOpen);
  const auto modules = served.as<IEnterpriseDatabase2>();
  return checkServed(served) && modules && SUCCEEDED(modules->sendServerModuleData(className, data, length, reply));
}
