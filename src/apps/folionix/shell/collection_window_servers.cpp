// What a collection window does otherwise with the catalogs of a server.
#include <algorithm>

#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/catalog_files.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/commands.h"
#include "apps/folionix/shell/served_catalogs.h"
#include "apps/folionix/shell/texts.h"
#include "base/com/registry.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "interfaces/database/database.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/database/server_databases.h"
#include "interfaces/values/progress.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/server/server.h"
#include "ui/dialogs/generic_dialogs.h"

// Null for local catalogs and while there is no collection, so callers have to check.
CRefPtr<CServer> CCollectionWindow::GetServer() const {
  CRefPtr<CServer> server;
  if (collection_ && collection_->isRemote()) collection_->getServer(server.out());
  return server;
}

bool CCollectionWindow::HasLostCatalogs() const {
  const ErrorSilencer silence;
  if (collection_ && collection_->hasClosedCatalogs()) return true;
  const auto server = GetServer();
  bool administrator = false;
  // The question is asked for its success and not for its answer: a call that fails shows that the
  // server can't be reached.
  return server && !server->connectedAsAdmin(&administrator);
}

// Catalogs without a number on a server are left out, so a position here need not be the index of
// the catalog in the window.
std::vector<int32_t> CCollectionWindow::GetServedIDs() const {
  std::vector<int32_t> ids;
  for (int32_t index = 0; index < CountCatalogs(); ++index) {
    const auto remote = shell::databaseOf(GetCatalogAt(index)).as<IRemoteDatabase>();
    if (int32_t id = 0; remote && SUCCEEDED(remote->getDatabaseID(&id))) ids.push_back(id);
  }
  return ids;
}

// Needs the same login, not just the same catalog numbers, which mean nothing on another server.
// With no numbers given, it is true for a window with that login.
bool CCollectionWindow::ShowsServedCatalogs(CServer& server, const std::vector<int32_t>& ids) const {
  const auto own = GetServer();
  if (!own || IsSavedCollection() || !(shell::loginOf(*own.get()) == shell::loginOf(server))) return false;
  const auto shown = GetServedIDs();
  return std::ranges::all_of(ids, [&](int32_t id) { return std::ranges::find(shown, id) != shown.end(); });
}

void CCollectionWindow::AddServedCatalogs() {
  const auto server = GetServer();
  if (!server) return;
  // Makes the server fetch its list again, so that the choice includes catalogs added since.
  server->forgetListOfCatalogs();
  for (const int32_t id : shell::chooseServedCatalogs(*server.get(), GetServedIDs())) {
    CRefPtr<CCatalogCollection> catalog;
    // One that can't be opened is passed over, and the rest are still tried.
    if (!server->openCatalogByID(id, nullptr, catalog.out())) continue;
    if (AddCatalogCollection(catalog)) {
      // The catalog just added is the last one in the window.
      CApplication::Instance()->NoteRecentFile(shell::documentOf(GetCatalogAt(CountCatalogs() - 1)));
    } else {
      catalog->reset();
    }
  }
}

// Backs the catalog up on the server, copies it, or, for any other command, adds a copy as a
// further catalog there. Does nothing for a catalog that isn't on a server.
void CCollectionWindow::CopyServedCatalog(int32_t command, CCatalog* catalog) {
  const auto remote = shell::databaseOf(catalog).as<IRemoteDatabase>();
  CInterfacePtr<IServerDatabases> databases;
  int32_t id = 0;
  if (!remote || FAILED(remote->getServer(databases.out())) || FAILED(remote->getDatabaseID(&id))) return;
  const auto progress = createInstance<IProgress>(CLSID_ProgressDialog);
  if (command == kCmd_BackupCatalog) {
    remote->backupOnServer({}, {}, progress);
  } else if (command == kCmd_CopyCatalog) {
    databases->copyDatabase(id, progress);
  } else if (int32_t copy = 0; SUCCEEDED(databases->addCopy(id, &copy))) {
    bool administers = false;
    // The rights to the original decide what follows: an administrator gets the copy opened, and
    // others get a message instead.
    remote->getUserRights(nullptr, &administers, nullptr);
    if (administers) {
      CApplication::Instance()->OpenServedCatalogs(*GetServer().get(), {copy});
    } else {
      dlgShowDialog(kDlgIconNone, moduleString(shell::Text::kCopyNotShared), kDlgOK);
    }
  }
}
