/*
 * Logs in to catalog servers, lets the user pick catalogs there in a modal dialog, and finds a
 * served catalog again from the reference bytes kept in a Document. A ServerLogin carries address,
 * user and password between the steps: it is typed in, read from a reference or read from a live
 * server, and connectTo turns it into a server object. The dialog works on such a connected server
 * and hands back database IDs, not names. Functions that can fail or be cancelled return null, an
 * empty optional, false or an empty vector, so callers must test the result before they use it.
 */
#include "apps/folionix/shell/served_catalogs.h"

#include <algorithm>

#include "apps/folionix/shell/command_line.h"
#include "apps/folionix/shell/texts.h"
#include "base/error/error.h"
#include "base/pack/pack.h"
#include "base/resources/module_resources.h"
#include "base/values/pack_access.h"
#include "framework/windows/window.h"
#include "interfaces/database/database.h"
#include "interfaces/database/db_persistence_mgr.h"
#include "interfaces/database/server_databases.h"
#include "interfaces/network/target.h"
#include "interfaces/network/user_info.h"
#include "model/catalog/catalog_collection.h"
#include "model/fields/plug_in_fields.h"
#include "model/server/connect_to_server_dialog.h"
#include "model/server/server.h"
#include "model/session/pictara.h"
#include "platform/gui/typing_guard.h"
#include "platform/system/file_system.h"
#include "ui/dialogs/modal_dialog.h"
#include "ui/list/list_control.h"

namespace shell {
namespace {

// The stored bytes are checked as a pack before they are wrapped; bytes that fail the check give
// null, which loginFor tests for.
CInterfacePtr<IPack> referencePack(const Document& catalog) {
  const Pack checked = Pack::fromBytes(catalog.reference);
  return checked ? newPack(checked.bytes()) : nullptr;
}

class ServedCatalogsDialog final : public CUI_Dialog {
 public:
  ServedCatalogsDialog(CServer& server, const std::vector<int32_t>& hidden)
      : CUI_Dialog(nullptr, "Dlg Served Catalogs", &GetModuleRsrcFile()->module), server_(server), hidden_(hidden) {}

  // Returns false when the catalogs can't be read from the server. The comma expression makes the
  // result depend on fill() alone, not on what selecting the first row returns.
  bool InitDialog() override {
    server_.getIsAdministrator(&isAdministrator_);
    for (const Item item : {kNewButton, kAddButton}) ShowHideItem(item, isAdministrator_);
    SetItemText(kListLabel, CXString::formatted(moduleString(Text::kServedCatalogs), loginOf(server_).address));
    if (!hidden_.empty()) GetWindow()->SetTitle_Unicode(moduleString(Text::kAddCatalog));
    List().SetNonVirtual();
    // The rows arrive already ordered by Entry, so the list must not impose an order of its own.
    List().SetSorted(false);
    List().AddListener(this);
    return fill() && (List().SelectOne(0), true);
  }

  void EnableButtons() override { EnableItem(kDialogOK, List().CountSelected() > 0); }

  void ListenForMessage(ZT_Message& message) override {
    // A list click counts as OK once a row is selected; with no selection the message goes on to
    // the handling below.
    if (message.GetType() == kMessageType_ListClick && List().CountSelected() > 0) return EndDialog(kDialogOK);
    const int32_t item = clickedItem(message);
    if (item == kNewButton) return add(&IServerDatabases::addNew, /*isNew=*/true);
    if (item == kAddButton) return add(&IServerDatabases::addExisting, /*isNew=*/false);
    CUI_Dialog::ListenForMessage(message);
  }

  // Copies the selection out while the list still exists. When `ok` is false the loop never
  // starts, so `chosen` stays empty, which is how a cancel reaches the caller.
  void ExitDialog(bool ok) override {
    for (int32_t row = 0; ok && row < List().GetItemCount(); ++row) {
      if (List().IsSelected(row)) chosen.push_back(static_cast<int32_t>(List().GetItemData(row)));
    }
  }

  std::vector<int32_t> chosen;

 private:
  enum Item : int32_t { kListLabel = 10, kList = 11, kNewButton = 12, kAddButton = 13 };

  struct Entry {
    /// The server's own catalogs come last, where nobody opens them by mistake.
    bool operator<(const Entry& other) const {
      const bool isOwn = name.view().starts_with(u'$');
      const bool otherIsOwn = other.name.view().starts_with(u'$');
      // When just one of the two names starts with '$', that one sorts later: for "$a" against
      // "Zoo", isOwn is true and otherIsOwn false, so the result is false, and the reverse
      // comparison gives true. Otherwise the names are compared without regard to case.
      return isOwn != otherIsOwn ? otherIsOwn : name.compareTo(other.name, kCompareIgnoreCase) < 0;
    }

    CXString name;
    int32_t id = 0;
  };

  CUI_Listview& List() { return *GetItemPane<CUI_ListControl>(kList)->GetListview(); }

  // Reads everything into `entries` before it touches the list, so a failure halfway leaves the
  // old rows in place. It runs at the start and again after each successful add.
  bool fill() {
    int32_t count = 0;
    if (!server_.countDatabases(&count)) return false;
    std::vector<Entry> entries;
    for (int32_t index = 0; index < count; ++index) {
      Entry entry;
      if (!server_.getIndDatabaseInfo(index, &entry.id, nullptr, &entry.name, nullptr, nullptr)) return false;
      if (std::ranges::find(hidden_, entry.id) == hidden_.end()) entries.push_back(std::move(entry));
    }
    std::sort(entries.begin(), entries.end());
    // Must follow the sort, because namesakes are looked for only among neighbours.
    if (isAdministrator_) tellNamesakesApart(entries);
    List().DeleteAllItems();
    for (const Entry& entry : entries) {
      // The ID travels as item data, since sorting and hiding make the row number differ from the
      // server's index.
      List().SetItemData(List().InsertTextItem(entry.name, List().GetItemCount()), entry.id);
    }
    return true;
  }

  // Runs either command through the member pointer, which yields the ID of the database. If the
  // command fails, the list and its selection stay as they were.
  void add(HRESULT (IServerDatabases::*command)(int32_t*), bool isNew) {
    CInterfacePtr<IServerDatabases> databases;
    int32_t id = 0;
    server_.getServerDatabases(databases.out());
    if (!databases || FAILED((databases.get()->*command)(&id))) return;
    if (isNew) addFields(id);
    if (!fill()) return;
    for (int32_t row = 0; row < List().GetItemCount(); ++row) {
      // Rows were rebuilt by fill(), so the new catalog is found by its ID; its position depends
      // on its name.
      if (List().GetItemData(row) == id) List().SelectOne(row);
    }
    FocusItem(kList);  // Return opens the catalog, and does not press the button again.
  }

  // If the catalog can't be opened, the fields are left out, but add() still goes on to list it.
  void addFields(int32_t id) {
    CRefPtr<CCatalogCollection> catalog;
    if (!server_.openCatalogByID(id, nullptr, catalog.out())) return;
    addPlugInFields(catalog->peekICatalog());
    catalog->reset();
  }

  /// A backup that is listed beside its original has the same name.
  void tellNamesakesApart(std::vector<Entry>& entries) {
    const auto isNamesake = [](const Entry& a, const Entry& b) { return a.name.equals(b.name, kCompareIgnoreCase); };
    for (auto first = entries.begin(); first != entries.end();) {
      // Finds the end of the run of equal names before any is changed. With "A", "b", "B", "c" the
      // runs have lengths 1, 2 and 1, so only the middle two get their file added. The inner loop
      // leaves `first` at `last`, the start of the next run.
      const auto last =
          std::find_if_not(first, entries.end(), [&](const Entry& entry) { return isNamesake(*first, entry); });
      const bool isAlone = last - first == 1;
      for (; first != last; ++first) {
        if (!isAlone)
          first->name = CXString::formatted(moduleString(Text::kCatalogInFile), first->name, fileOf(first->id));
      }
    }
  }

  // Needs to open the database to learn its path, and closes it again. If that fails the path is
  // empty, and the error is silenced so that the list can still be shown.
  CXString fileOf(int32_t id) {
    const ErrorSilencer thenOnlyItsNameIsShown;
    CInterfacePtr<IDatabase> database;
    CXString path;
    if (!server_.getDatabaseByID(id, database.out()) || !database) return path;
    database->getFilePath(&path);
    database->closeCatalog();
    return path;
  }

  CServer& server_;
  // Only a reference, so the caller's vector must outlive the dialog; chooseServedCatalogs ensures
  // this by running the dialog to its end before it returns.
  const std::vector<int32_t>& hidden_;
  bool isAdministrator_ = false;
};

}  // namespace

std::optional<ServerLogin> askForServer() {
  ServerLogin login;
  const bool confirmed = CConnectToServerDialog::GetLoginParams(&login.address, &login.userName, &login.password);
  return confirmed ? std::optional(login) : std::nullopt;
}

std::optional<ServerLogin> loginFor(const Document& catalog) {
  ServerLogin login;
  const auto manager = CPictara::g_pIDBPersistenceMgr.as<IDBPersistenceMgr2>();
  const auto pack = referencePack(catalog);
  if (!pack || !manager || FAILED(manager->getConnectParams(pack, &login.address, &login.userName, &login.password))) {
    return std::nullopt;
  }
  return login;
}

// An empty user name needs no password and succeeds at once. A remembered password is used without
// a dialog, even if it is an empty string, because the test is whether a value exists. Otherwise
// the dialog opens with the password cleared, and may change the address and user too.
bool completeLogin(ServerLogin* login) {
  if (login->userName.isEmpty()) return true;
  const auto remembered = CConnectToServerDialog::GetRememberedPassword(login->address, login->userName);
  login->password = remembered.value_or(CXString());
  return remembered || CConnectToServerDialog::GetLoginParams(&login->address, &login->userName, &login->password);
}

ServerLogin loginOf(CServer& server) {
  ServerLogin login;
  CInterfacePtr<IUserInfo> user;
  if (server.getUserInfo(user.out()) && user) {
    user->getServerName(&login.address);
    user->getUserName(&login.userName);
  }
  return login;
}

CRefPtr<CServer> connectTo(const ServerLogin& login) {
  const ErrorKeeper shownByTheMainLoop;
  CRefPtr<CServer> server;
  CServer::connectToServer(login.address, login.userName, login.password, nullptr, server.out());
  if (!server && isPendingError(NetworkError::kTimeout)) {
    // The timeout is dropped first, so that the error naming the server's address takes its place.
    uerIgnoreError();
    reportError(ShellError::kServerDoesNotAnswer, login.address);
  }
  return server;
}

CRefPtr<CServer> connectWithNewPassword(CServer& lost) {
  ServerLogin login = loginOf(lost);
  bool isConfirmed = false;
  // Who was typing when the connection was lost has not typed a password.
  gui::runBeforeWaitingKeys(
      [&] { isConfirmed = CConnectToServerDialog::GetLoginParams(&login.address, &login.userName, &login.password); });
  // The dialog can also edit the address and user, so they are compared with those of the lost
  // connection. The comparison ignores the password, so a new one passes.
  return isConfirmed && login == loginOf(lost) ? connectTo(login) : nullptr;
}

std::vector<int32_t> chooseServedCatalogs(CServer& server, const std::vector<int32_t>& hidden) {
  ServedCatalogsDialog dialog(server, hidden);
  dialog.DoModalDialog();
  return dialog.chosen;
}

std::optional<int32_t> findServedCatalog(CServer& server, const Document& catalog) {
  int32_t id = 0;
  // Only the location is taken from the reference; the server translates it into its current ID.
  const auto location = packs::getPack(referencePack(catalog), persist_key::kLocation);
  if (location && server.lookUpLocation(location, &id) == DatabaseLookup::kFound) return id;
  reportError(ShellError::kNotServedAnyMore, describeServed(catalog));
  return std::nullopt;
}

CXString describeServed(const Document& catalog) {
  std::string name(platform::fileName(catalog.path.toUtf8()));
  // Cuts at the last dot, so earlier dots in the name survive. Names of other kinds stay whole.
  if (documentKindOf(name) == DocumentKind::kCatalog) name.resize(name.rfind('.'));
  const auto login = loginFor(catalog);
  // Without a readable login the bare name has to do, so this also works for a reference that is
  // damaged.
  return login ? CXString::formatted(moduleString(Text::kCatalogOnServer), CXString(name), login->address)
               : CXString(name);
}

}  // namespace shell
