/*
 * Opens, creates and identifies catalog files, and wraps an opened database in a collection of all
 * its records. Opening runs through a chain of checks, each of which ends it with its own error:
 * the file must be readable, be recognised as a catalog and lie on the expected disk. A file that
 * is already held takes a shorter way through the persistence manager. The remembered disk of a
 * path is what links one opening to the next.
 */
#include "apps/folionix/shell/catalog_files.h"

#include "apps/folionix/shell/remembered.h"
#include "apps/folionix/shell/texts.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "base/system/system_paths.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "interfaces/database/database.h"
#include "interfaces/database/persistence.h"
#include "interfaces/database/qor_db.h"
#include "interfaces/database/remote_database.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/fields/plug_in_fields.h"
#include "model/session/pictara.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/catalogs/catalog_names.h"
#include "platform/system/file.h"
#include "platform/system/file_system.h"
#include "platform/system/mounts.h"
#include "platform/system/read_faults.h"
#include "ui/dialogs/generic_dialogs.h"

namespace shell {
namespace {

// Null for a null database, so callers can pass on the result of a failed or canceled opening
// without a test of their own.
CRefPtr<CCatalogCollection> allRecordsOf(IDatabase* database) {
  CRefPtr<CCatalogCollection> records;
  if (database) CCatalogCollection::createFromLocalDatabase(database, records.out());
  return records;
}

bool checkIsCatalog(IFileRef* file, const CXString& path) {
  bool recognised = false;
  // Must exist before the check starts, as it gathers the read errors that happen meanwhile. With
  // them a failing disk is told apart from a file of another kind, which the silenced check itself
  // doesn't report.
  const platform::ReadFaults faults;
  {
    const ErrorSilencer silence;
    CPictara::g_pILocalDBMgrCommands->checkCatalogFile(file, &recognised);
  }
  if (recognised) return true;
  if (const int reason = faults.first()) return fail(ShellError::kCannotBeRead, path, SystemError{reason});
  return fail(ShellError::kNotACatalog, path);
}

/// Empty for one that has no number, and for a file elsewhere.
CXString removableDiskOf(const CXString& path) {
  // Links are followed first, so that a link on the internal disk counts as lying on the disk it
  // leads to. A path that can't be resolved is looked up as it stands.
  const auto mount = platform::mountOf(platform::realPath(path.toUtf8()).value_or(path.toUtf8()));
  return mount && mount->isRemovable() ? CXString(mount->uuid()) : CXString();
}

/// The catalog, if this process has it open already.
CInterfacePtr<IDatabase> shareHeldCatalog(const CXString& path) {
  CInterfacePtr<IDatabase> database;
  {
    const ErrorSilencer silence;
    CPictara::g_pIDBPersistenceMgr.as<IDBPersistenceMgr3>()->openLocalDatabase(path, CLSID_QorDatabase, database.out());
  }
  if (!database) reportError(ShellError::kCatalogInUse, path);
  return database;
}

}  // namespace

bool checkReadable(const CXString& path) {
  if (platform::File::open(path.toUtf8(), platform::FileAccess::kRead)) return true;
  // Taken at once, because later calls may change errno.
  const SystemError cause{errno};
  if (platform::meansMissing(cause.number)) return fail(ShellError::kFileMissing, path, cause);
  const bool isOfOtherKind = cause.number == EISDIR || cause.number == EINVAL || cause.number == ENXIO;
  if (isOfOtherKind) return fail(ShellError::kNotACatalog, path, cause);
  return fail(cause.number == EACCES ? ShellError::kFileUnreadable : ShellError::kCannotBeRead, path, cause);
}

bool isOnOtherDisk(const CXString& path) {
  const CXString disk = removableDiskOf(path);
  const CXString former = disk.isEmpty() ? CXString() : rememberedDisk(path);
  // Two known, different disks are needed for a yes. If no disk was remembered, or the present one
  // has no number, the answer is no and nobody is asked.
  return !former.isEmpty() && disk != former;
}

bool confirmDisk(const CXString& path) {
  if (isOnOtherDisk(path)) {
    const CXString open = moduleString(Text::kOpenAnyway);
    const CXString name(platform::fileName(path.toUtf8()));
    const auto question = CXString::formatted(moduleString(Text::kAskOpenOnOtherDisk), name);
    // The answer is the address of the chosen label, so it is compared with `&open` and not by its
    // text.
    if (dlgShowDialog2(kDlgIconQuestion, question, &open, kDlgCancel, {}, {}, kDlgCancel) != &open) return false;
  }
  // Reached without a question or after consent. If A was remembered and the user accepts B, B is
  // stored and the next opening from B asks nothing. A refusal leaves A in place.
  noteDisk(path);
  return true;
}

void noteDisk(const CXString& path) {
  const CXString disk = removableDiskOf(path);
  // A disk without a number doesn't overwrite a remembered one, and an unchanged one isn't written
  // again.
  if (!disk.isEmpty() && disk != rememberedDisk(path)) rememberDisk(path, disk);
}

CRefPtr<CCatalogCollection> openCatalogFile(const CXString& path) {
  if (!checkReadable(path)) return nullptr;
  if (platform::isFileHeld(path.toUtf8())) return allRecordsOf(shareHeldCatalog(path));
  const auto file = newFileRef(path);
  CInterfacePtr<IDatabase> database;
  // The order matters: the question about the disk comes last, so the user isn't asked about a
  // file that is no catalog. A refusal leaves `database` null.
  if (file && checkIsCatalog(file, path) && confirmDisk(path))
    CPictara::g_pILocalDBMgrCommands->openCatalogFile(file, database.out());
  return allRecordsOf(database);
}

CRefPtr<CCatalogCollection> askAndCreateCatalog(const CCatalog* pattern) {
  CInterfacePtr<IDatabase> database;
  if (pattern) {
    // A clone has the fields of its pattern, so the plug-in fields are not added here.
    CPictara::g_pILocalDBMgrCommands->cloneCatalog(databaseOf(pattern), database.out());
    return allRecordsOf(database);
  }
  CPictara::g_pILocalDBMgrCommands->newCatalog(database.out());
  auto records = allRecordsOf(database);
  // Without all of these fields the catalog is as good as any older one.
  if (records) addPlugInFields(records->peekICatalog());
  return records;
}

CXString defaultCatalogPath() { return ospGetAppDataDir() + '/' + moduleString(Text::kDefaultCatalogName) + ".kcf"; }

// True means that something has the name, not that it can be opened. A new catalog gets its
// plug-in fields before it is let go.
bool createDefaultCatalogIfMissing() {
  const CXString path = defaultCatalogPath();
  // Whatever has the name stays, even a link to a disk that is away. Opening it tells what is wrong.
  if (!platform::isMissing(path.toUtf8(), platform::Links::kKeep)) return true;
  CInterfacePtr<IDatabase> database;
  const auto commands = CPictara::g_pILocalDBMgrCommands.as<IDBCommandsSilent>();
  if (FAILED(commands->newCatalogSilent({}, {}, path, database.out()))) return false;
  const auto records = allRecordsOf(database);
  if (!records) return false;
  addPlugInFields(records->peekICatalog());
  records->reset();
  return true;
}

CInterfacePtr<IDatabase> databaseOf(const CCatalog* catalog) {
  CInterfacePtr<IDatabase> database;
  if (ICatalog* object = catalog ? catalog->peekICatalog() : nullptr) object->getDatabase(database.out());
  return database;
}

bool isServed(const CCatalog* catalog) { return databaseOf(catalog).as<IRemoteDatabase>() != nullptr; }

// The database itself compares the locations, as comparing path strings would miss a renamed file.
// Any failure counts as no, and leaves no error.
bool isFileOf(const CCatalog* catalog, const CXString& path) {
  const ErrorSilencer silence;
  const auto persistence = databaseOf(catalog).as<IPersistence>();
  bool same = false;
  return persistence &&
         SUCCEEDED(persistence->isSameLocation(
             packs::record(IPersistence::kClassKey, CLSID_QorDatabase, IPersistence::kLocationKey, path), &same)) &&
         same;
}

CXString pathOf(const CCatalog* catalog) { return catalogPathOf(catalog ? catalog->peekICatalog() : nullptr); }

Document documentOf(const CCatalog* catalog) {
  const ErrorSilencer silence;
  // A null catalog has no database and so isn't served, which keeps peekICatalog() from being
  // called on null. A local catalog gets an empty reference.
  const auto reference = isServed(catalog) ? catalogReferenceOf(catalog->peekICatalog()) : std::nullopt;
  return {pathOf(catalog), reference.value_or(std::vector<uint8_t>())};
}

}  // namespace shell
