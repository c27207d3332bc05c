// A server's database manager: it opens the catalogs of its list, and serves them to whoever may see them. Clients
// connect to it, so it also decides their log-on. Safe to call from any thread; no lock is held while a catalog, a stub
// or the authenticator is called.
//
//   db_manager_server.cpp  its life, and the open catalogs
//   manager_requests.cpp   the requests of clients, with the right that each needs
//   new_catalogs.cpp       those that open, create and copy catalogs
//   manager_log_on.cpp     who may log on, and what the server's other objects ask about users
//   module_requests.cpp    messages to the server's modules
#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <span>

#include "access/database/installed_selectors.h"
#include "access/manager/notify_item.h"
#include "access/manager/waiting_catalog.h"
#include "access/remote/server_target_list.h"
#include "access/remote/stub.h"
#include "access/server_modules/server_plug_ins.h"
#include "interfaces/assets/asset_host.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/database/db_manager_server.h"
#include "interfaces/network/connection_manager.h"
#include "interfaces/network/user_info.h"
#include "interfaces/options/options_mgr.h"
#include "platform/com/shared_ref.h"

class CAuthenticator;
struct IObjectPermissions;

class CDBManagerServer final
    : public ComObject<IMessageSink, IDBManagerServer, IDBManagerServer2, IDBManagerServer3, IDBManagerServer4,
                       IDBManagerServer5, IDBManagerServer7, IWebPublishedDatabases, ILoginGuard, IUserAuthentication,
                       IUserAuthentication2, IUserAuthentication3, INotifyIdle, IAssetHost, IOptionsHost> {
 public:
  using Item = CInterfacePtr<CDBNotifyItem>;

  CDBManagerServer();

  /// The process's manager; null outside a server.
  static CInterfacePtr<CDBManagerServer> getCurrent();

  HRESULT start() override;
  HRESULT stop(ServerStop mode) override { return stop2(mode, false); }
  HRESULT stop2(ServerStop mode, bool restarts) override;
  HRESULT setEnvironment(IOptions* options, IAssetStoreMgr* stores, IFilterMgr* filters) override {
    return setEnvironment2(options, stores, filters, nullptr);
  }
  HRESULT setEnvironment2(IOptions* options, IAssetStoreMgr* stores, IFilterMgr* filters,
                          IOptionsMgr* optionsMgr) override;
  HRESULT setConnectionManager(IUnknown* manager) override;
  HRESULT onIdle(bool* moreWork) override;

  // ---- The open catalogs
  HRESULT getDatabaseCount(int32_t* count) override;
  HRESULT getDatabase(int32_t catalogID, IDatabase** database) override;
  HRESULT getDatabaseAt(int32_t index, IDatabase** database) override;
  HRESULT isShared(int32_t catalogID, bool* shared) override;
  HRESULT setShared(int32_t catalogID, bool shared) override;
  HRESULT isWebShared(int32_t catalogID, bool* shared) override;
  HRESULT setWebShared(int32_t catalogID, bool shared) override;
  HRESULT addToCatalogList(const CXString& location, const CLSID& engine, CXString* takenName) override;
  HRESULT getWebPublishedIDs(int32_t* ids, int32_t* count) override;
  HRESULT getWebPublishedDatabase(int32_t catalogID, IDatabase** database) override;
  /// A list of texts.
  CInterfacePtr<IPack> listCatalogNames();
  /// The open and shared catalog of that name, or null.
  CInterfacePtr<IDatabase> findShared(const CXString& name) const;
  /// From the catalog itself. Unless the server is stopping, the catalog then leaves the list too.
  bool catalogClosed(int32_t catalogID);

  // ---- Users
  HRESULT mayLogIn(IUserInfo* user, bool* allowed) override;
  HRESULT logIn(const CXString& userName, const CXString& password, bool* administrator) override;
  HRESULT changePassword(const CXString& userName, const CXString& oldPassword, const CXString& newPassword) override;
  HRESULT setUserContext(const CXString& userName, IUserInfo* user) override;
  HRESULT getUserPackByKey(const CXString& key, IPack** pack) override;
  HRESULT getRecordFilter(int32_t catalogID, IUserInfo* user, LayoutKind kind, IQuery** filter) override;
  HRESULT getPermission(const CXString& userName, IDatabase* database, const CXString& permission,
                        bool* granted) override;
  HRESULT checkCatalogName(int32_t catalogID, const CXString& oldName, const CXString& newName) override;
  HRESULT findCatalogAt(const CXString& location, int32_t* catalogID) override;
  HRESULT renameCatalog(int32_t catalogID, const CXString& oldName, const CXString& newName) override;
  HRESULT followCategory(int32_t catalogID, const CategoryRename& rename) override;
  HRESULT keepFilterNames(int32_t catalogID) override;
  HRESULT checkCategoryDeletion(int32_t catalogID, int32_t categoryID) override;
  HRESULT getUserFieldString(const CXString& userName, const GUID& field, bool* exists, CXString* value) override;
  HRESULT getUserFieldLong(const CXString& userName, const GUID& field, bool* exists, int32_t* value) override;
  /// Null while no users catalog is open. It stays usable for as long as it is held.
  std::shared_ptr<CAuthenticator> authenticator() const;

  HRESULT isUserConnected(const CXString& userKey, bool* connected) override;
  HRESULT renameSettingsSetName(FourCC kind, const CXString& oldName, const CXString& newName) override;
  HRESULT removeSettingsSetName(FourCC kind, const CXString& name) override;

  HRESULT IsLoggedOn(IUserInfo* user, bool* loggedOn) override;
  HRESULT MayUseAsset(IUserInfo* user, IAsset* asset, AssetUse use, bool* allowed) override;
  HRESULT MayReachFile(IUserInfo* user, const CXString& path, AssetUse use, bool* allowed) override;
  HRESULT HasPermission(const CXString& userName, const CXString& permission, const CXString& catalog,
                        bool* granted) override;

  // ---- Modules
  CInterfacePtr<IOptionsMgr> optionsMgr() const { return optionsMgr_.get(); }
  std::vector<tServerModuleDesc> getServerPlugInModules(const IID& iid) const;
  HRESULT sendTriggerMessage(const void* message, uint32_t length, void** reply) override;

  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override;
  /// All that a client can ask.
  static std::vector<int32_t> messageCodes();

 private:
  using Takes = remote::Takes;

  enum class Right {
    kEverybody,
    kAdministrator,
    kSeesCatalog,      ///< The one that the request names, if it is open.
    kChangesSettings,  ///< The same, and its settings.
  };

  struct Request {
    IUserInfo* user;
    IPack* pack;  ///< Never null for a message that takes one.
    ITarget* sender;
    IPack** reply;
    IMessageSink** newSink;
  };

  struct Message {
    int32_t code;
    HRESULT (CDBManagerServer::*handle)(const Request& request);
    Takes takes = Takes::kNothing;
    Right right = Right::kEverybody;
    bool endsWithServer = false;  ///< Refused once the server is stopping.
  };

  struct Engine {
    CInterfacePtr<IDBCmdsSilentSpecific> commands;
    CLSID id;
  };

  ~CDBManagerServer() override;
  void finalRelease() override;

  // ---- The open catalogs
  std::vector<Item> items() const;
  /// Null when there is none of that ID, which is no error.
  Item findItem(int32_t catalogID) const;
  /// Reports that.
  Item requireItem(int32_t catalogID) const;
  Item publishDatabase(IDatabase* database, const ListedCatalog& origin);
  bool prepare(IDatabase* database, const ListedCatalog& origin, CXString* quotedName);
  CInterfacePtr<IDatabase> open(const ListedCatalog& entry);
  /// For the time when the catalog is not open.
  void noteName(const CDBNotifyItem& item);
  void warnOfSameName(const CDBNotifyItem& item, const CXString& name) const;
  /// For a catalog that is added: if the file of a listed one of that name has left the server's own folder, this is
  /// where it is now, and the entry follows it. Other files may only lie on a disk that comes later.
  void takeEntryAlong(const CXString& name, const CXString& location);
  /// Nothing once it is served, else the reason.
  std::optional<CXString> openListedCatalog(const ListedCatalog& entry);
  /// For one that is to be tried again if need be. False when it still waits.
  bool openWaitingCatalog(WaitingCatalog& waiting);
  /// For a file that has taken the place of that catalog, as a backup from before it was renamed: whoever was to see
  /// the one sees the other.
  void letRolesFollow(const ListedCatalog& former);
  void reopenBrokenOffCatalogs();
  void openWaitingCatalogs();
  /// Opens the catalog only for that. Nothing on failure.
  std::optional<CXString> readName(const ListedCatalog& entry);
  static bool isUsersCatalogName(const CXString& name);
  /// Makes the users catalog of a new server. Once it is listed, none takes its place while its disk is away. Earlier
  /// versions did not list it, or as an ordinary catalog, and then nobody could log on.
  bool listUsersAsSuch();
  bool changeSharing(int32_t catalogID, std::atomic<bool> CDBNotifyItem::*flag, bool value);
  void closeCatalogs(const std::vector<Item>& catalogs, ServerStop mode, bool restarts);
  void releaseServices();

  // ---- Requests
  static std::span<const Message> messages();
  bool mayUse(Right right, const Request& request) const;
  bool mayChangeSettings(IUserInfo* user, const CDBNotifyItem& item) const;
  /// Nothing on failure; null for a user who may not see the catalog.
  std::optional<CInterfacePtr<IPack>> buildCatalogInfo(const CDBNotifyItem& item, IUserInfo* user) const;
  bool hasAccess(const CDBNotifyItem& item, IUserInfo* user) const;
  enum class Others { kAll, kShared };
  /// Whether one at another location is open under that name.
  bool isOtherOpenAs(const CXString& name, const CXString& location, Others others) const;
  /// The same, or is listed under that name and cannot be opened at the moment. Nothing, with an error, when the list
  /// cannot be read.
  std::optional<bool> hasOtherCatalogNamed(const CXString& name, const CXString& location,
                                           Others others = Others::kAll) const;
  /// Not a backup that only the administrator sees, beside the catalog whose name it has.
  bool isMeantByRoles(const CDBNotifyItem& item) const;
  /// Reports a refusal.
  bool mayOpen(int32_t catalogID, IUserInfo* user) const;

  HRESULT confirm(const Request&) { return S_OK; }
  HRESULT listDatabases(const Request& request);
  HRESULT openDatabase(const Request& request);
  HRESULT getCommandsClass(const Request& request);
  HRESULT answerShared(const Request& request);
  HRESULT changeShared(const Request& request);
  HRESULT answerWebShared(const Request& request);
  HRESULT changeWebShared(const Request& request);
  HRESULT findLocation(const Request& request);
  HRESULT findPath(const Request& request);
  HRESULT openOptions(const Request& request);
  HRESULT openAssetStoreMgr(const Request& request);
  HRESULT openFilterMgr(const Request& request);
  HRESULT openOptionsMgr(const Request& request);
  HRESULT openAuthenticationMgr(const Request& request);
  HRESULT openFileManager(const Request& request);
  HRESULT newSuperCollection(const Request& request);
  HRESULT answerUserContext(const Request& request);
  HRESULT answerAdministrator(const Request& request);
  HRESULT changeOwnPassword(const Request& request);
  HRESULT answerWebURLs(const Request& request);
  HRESULT registerClient(const Request& request);

  // ---- New catalogs
  std::optional<Engine> selectEngine(IPack* request);
  template <class Make>
  HRESULT addCatalog(const Request& request, bool isNew, const Make& make);
  HRESULT addNew(const Request& request);
  HRESULT addExisting(const Request& request);
  HRESULT addFromBackup(const Request& request);
  HRESULT addCopy(const Request& request);
  HRESULT copyDatabase(const Request& request);
  HRESULT countEngines(const Request& request);
  HRESULT getEngine(const Request& request);
  std::vector<InstalledEngine> usableEngines();

  // ---- Users
  bool bindAuthenticator(IDatabase* users);
  CInterfacePtr<IPack> userContextPack(const CXString& userName, IUserInfo* user) const;

  // ---- Modules
  HRESULT sendToModule(const Request& request);
  bool askBuiltIn(const CXString& module, const Request& request, ByteSpan message, std::vector<uint8_t>* reply);
  bool askOptionsMgr(const Request& request, ByteSpan message, std::vector<uint8_t>* reply);
  bool askPlugIn(const CLSID& module, IUserInfo* user, ByteSpan message, std::vector<uint8_t>* reply);
  CInterfacePtr<IPack> askUserService(const Request& request, int32_t code, IPack* data);
  /// For the objects of a catalog that the user may see.
  CInterfacePtr<IObjectPermissions> openPermissions(IUserInfo* user, int32_t catalogID, int32_t source);
  /// Refuses a record or a category that the user's roles hide.
  bool checkShown(IUserInfo* user, int32_t catalogID, int32_t source, int32_t id);
  CInterfacePtr<IPack> readPermissions(IUserInfo* user, IPack* request);
  bool writePermissions(IUserInfo* user, IPack* request);

  const std::shared_ptr<CatalogList> list_ = std::make_shared<CatalogList>();
  CInstalledSelectors selectors_;
  /// Clients that hear how busy the server is.
  CServerTargetList clients_;
  std::atomic<bool> stopping_ = false;
  /// These two are for the thread of `onIdle`, once the server has started.
  std::vector<WaitingCatalog> waiting_;
  std::vector<ListedCatalog> listedAtStart_;

  SharedRef<IOptions> options_;
  SharedRef<IAssetStoreMgr> stores_;
  SharedRef<IFilterMgr> filters_;
  SharedRef<IOptionsMgr> optionsMgr_;
  SharedRef<IUnknown> services_;

  mutable std::mutex lock_;
  std::vector<Item> items_;  ///< In the order in which they were opened.
  int32_t nextID_;
  std::shared_ptr<CServerPlugIns> plugIns_;
  std::shared_ptr<CAuthenticator> authenticator_;
};
