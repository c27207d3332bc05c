// Operations on a catalog as a whole.
#include <algorithm>
#include <functional>
#include <map>

#include "base/com/registry.h"
#include "base/error/error_state.h"
#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "base/time/time_value.h"
#include "base/util/scope_guard.h"
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/database/database.h"
#include "interfaces/database/qor_db.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/database/server_databases.h"
#include "interfaces/database/table.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/users/permission_names.h"
#include "interfaces/values/progress.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/catalog/catalog_opening.h"
#include "model/session/pictara_session.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/saving/record_finder.h"
#include "operations/saving/related_records.h"
#include "platform/system/file_system.h"
#include "services/classes_error.h"
#include "services/databases/repair_copy.h"
#include "services/utilities/utils.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

constexpr uint32_t kRepairQuestion = 46044;
constexpr uint32_t kRepairWithoutCopyQuestion = 46045;
constexpr uint32_t kRepairOutcome = 46046;
constexpr uint32_t kDamagedFileKept = 46047;
constexpr uint32_t kNothingDropped = 46048;
constexpr uint32_t kRecordsDropped = 46060;
constexpr char16_t kFullBackup[] = u"full";

bool mayRepair(IDatabase* database, const CXString& name) {
  bool possible = false;
  if (FAILED(database->canRepair(&possible)) || !possible) return false;
  const auto remote = queryInterface<IRemoteDatabase>(database);
  bool administrator = true;
  if (remote && FAILED(remote->getUserRights(nullptr, &administrator, nullptr))) return false;
  return administrator || reportError(ClassesError::kRepairNeedsAdministrator, name);
}

bool agreesTo(uint32_t question, const CXString& name) {
  const CXString text = CXString::formatted(moduleString(question), name);
  return dlgShowDialog(kDlgIconQuestion, text, kDlgOK, kDlgCancel) == DialogLabel(kDlgOK);
}

/// Says nothing after a cancelled repair, which leaves the catalog damaged.
void tellOutcome(IDatabase* database, const CXString& name, const CatalogContents& before, const CXString& keptFile) {
  const ErrorSilencer quiet;
  bool damaged = true;
  CInterfacePtr<ITable> records;
  int32_t count = 0;
  if (FAILED(database->queryDamaged(&damaged)) || damaged ||
      FAILED(database->getTable(table_name::kAssetRecords, records.out())) || FAILED(records->getRecordCount(&count))) {
    return;
  }
  if (CatalogContents(database).hasAllOf(before)) {
    if (!keptFile.isEmpty()) platform::removeFile(keptFile.toUtf8());
    dlgShowDialog(kDlgIconNone, CXString::formatted(moduleString(kNothingDropped), name), kDlgOK);
    return;
  }
  const auto former = before.counts.find(table_name::kAssetRecords);
  const int32_t dropped = before.isKnown && former != before.counts.end() ? former->second - count : 0;
  CXString text = dropped > 0 ? CXString::formatted(moduleString(kRecordsDropped), name, count, dropped)
                              : CXString::formatted(moduleString(kRepairOutcome), name, count);
  if (!keptFile.isEmpty()) text += CXString::formatted(moduleString(kDamagedFileKept), keptFile);
  dlgShowDialog(kDlgIconWarning, text, kDlgOK);
}

/// The repair works in place, and overwrites what it cannot read. So a copy of the file stays, unless it is good for
/// nothing. `work` is the repair itself.
bool repairWithCopy(IDatabase* database, const CXString& name, const std::function<bool()>& work) {
  const bool isLocal = !queryInterface<IRemoteDatabase>(database);
  const CatalogContents before(database);
  const CXString keptFile = isLocal ? duKeepDamagedFile(database) : CXString();
  if ((isLocal && keptFile.isEmpty() && !agreesTo(kRepairWithoutCopyQuestion, name)) || !work()) return false;
  tellOutcome(database, name, before, keptFile);
  return true;
}

bool repair(IDatabase* database) {
  CXString name;
  duGetNonEmptyCatalogName(database, &name, false);
  if (!mayRepair(database, name)) return false;
  if (!updGetProductHasUI()) {
    return SUCCEEDED(duRepairKeepingCopy(database, [&] { return database->repairCatalog(nullptr); }));
  }
  return agreesTo(kRepairQuestion, name) && repairWithCopy(database, name, [&] {
           const auto progress = createInstance<IProgress>(CLSID_ProgressDialog);
           return progress && SUCCEEDED(database->repairCatalog(progress));
         });
}

/// The connection of a served catalog; empty for a local one.
CInterfacePtr<IServerDatabases> serverOf(IDatabase* database, int32_t* id) {
  const auto remote = queryInterface<IRemoteDatabase>(database);
  CInterfacePtr<IServerDatabases> server;
  return remote && SUCCEEDED(remote->getDatabaseID(id)) && SUCCEEDED(remote->getServer(server.out())) ? server
                                                                                                      : nullptr;
}

/// In ascending order.
std::optional<std::vector<int32_t>> recordIDs(ICatalog* catalog) {
  CInterfacePtr<IAssetTagCollection> records;
  if (!duCreateAssetTagCollection(catalog, records.out())) return std::nullopt;
  const ScopeGuard close([&] { records->close(); });
  int32_t count = 0;
  CInterfacePtr<IUnsortedIDList> list;
  if (FAILED(records->countRecords(&count))) return std::nullopt;
  if (count == 0) return std::vector<int32_t>();
  auto ids = SUCCEEDED(records->getRecordIDs(0, count, list.out())) ? id_lists::read(list) : std::nullopt;
  if (ids) std::ranges::sort(*ids);
  return ids;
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
  std::vector<int32_t> recovered;
  return recoverRecords(&recovered);
}

bool CCatalog::recoverRecords(std::vector<int32_t>* recovered) {
  recovered->clear();
  bool possible = false;
  if (!checkConsistency(Access::kModify) || FAILED(catalog_->canRecoverDeletedRecords(&possible)) || !possible) {
    return false;
  }
  const uint32_t start = oiuCurrentTime();
  int32_t deleted = 0;
  if (FAILED(catalog_->getRecordsDeleted(&deleted))) return false;
  const auto before = recordIDs(catalog_);
  const bool succeeded = SUCCEEDED(catalog_->recoverDeletedRecords(nullptr));
  const auto after = before ? recordIDs(catalog_) : std::nullopt;
  if (!after) return false;
  std::ranges::set_difference(*after, *before, std::back_inserter(*recovered));
  // Others may have added records meanwhile. These have higher IDs than all that were ever deleted.
  recovered->resize(std::min<size_t>(recovered->size(), std::max(deleted, 0)));

  const auto session = session_.get();
  CAppEnv* env = nullptr;
  if (!session || !session->getDefaultAppEnvByICatalog(catalog_, &env)) return false;
  RecordFinder records(catalog_);
  // In place of a deleted one that nobody can bring back, there may still be one of them.
  std::erase_if(*recovered, [&](int32_t id) {
    const ErrorSilencer isNoneOfThem;
    const auto values = records.find(id).as<IAssetInformation>();
    uint32_t created = 0;
    return !values || (SUCCEEDED(values->getDate(record_field_uid::kRecordCreated, &created)) && created > start);
  });
  return std::ranges::all_of(*recovered,
                             [&](int32_t id) {
                               const auto record = records.find(id);
                               return !record || restoreBackReferences(env, catalog_, record);
                             }) &&
         succeeded;
}

bool CCatalog::rebuild() {
  bool possible = false;
  if (!checkConsistency(Access::kModify) || FAILED(catalog_->canRepair(&possible)) || !possible ||
      !getCanModifyPrefs()) {
    return false;
  }
  const auto work = [this] { return CUtils::rebuildCatalog(session_.get(), catalog_); };
  const auto source = database(Access::kModify);
  if (!updGetProductHasUI()) {
    return source && SUCCEEDED(duRepairKeepingCopy(source, [&] { return toResult(work()); }));
  }
  CXString name;
  duGetNonEmptyCatalogName(source, &name, false);
  return source && repairWithCopy(source, name, work);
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
