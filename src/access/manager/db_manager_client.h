// A connection to a server's database manager, and the source of the proxies of its catalogs and other managers. Safe
// to call from any thread; a call waits for the server with no lock held.
#pragma once

#include "access/database/installed_selectors.h"
#include "access/database/remote/database_client.h"
#include "access/manager/requests.h"
#include "access/notify/general_update_source.h"
#include "interfaces/database/server_databases.h"
#include "interfaces/notify/update_source.h"
#include "platform/com/shared_ref.h"

struct UserRights;

class CDBManagerClient final
    : public ComObject<IServerDatabases, IServerDatabases2, IServerDatabases3, IServerDatabases4, IServerDatabases5,
                       IServerDatabases6, IServerDatabases7, IServerInfo, IServerInfo2, IDBSuperCollection,
                       IMessageClient, IMessageSink, IUpdateSource, IServerUser>,
      public CClientTargetList {
 public:
  CDBManagerClient();

  /// Also reads the list of the server's catalogs.
  HRESULT attachTarget(ITarget* target) override;
  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override;
  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }
  HRESULT addListener(const IID& iid, IUnknown* listener) override;
  HRESULT removeListener(IUnknown* listener) override;

  // ---- The server's catalogs. The list is kept until this connection changes it.
  HRESULT countDatabases(int32_t* count) override;
  HRESULT getIndDatabaseInfo(int32_t index, int32_t* id, bool* damaged, CXString* name, bool* shared,
                             bool* webShared) override;
  HRESULT getDatabaseByID(int32_t id, IDatabase** database) override;
  HRESULT closeServerDBs() override;
  HRESULT getSharing(int32_t id, bool* shared) override;
  HRESULT setSharing(int32_t id, bool shared) override;
  HRESULT getWebSharing(int32_t id, bool* published) override;
  HRESULT setWebSharing(int32_t id, bool published) override;
  HRESULT getIDofDatabaseLocation(const CXString& location, int32_t* id) override;
  HRESULT getDatabaseIDByPack(IPack* location, int32_t* id, DatabaseLookup* outcome) override;

  // ---- New ones: client_new_catalogs.cpp
  HRESULT addNew(int32_t* id) override;
  HRESULT addExisting(int32_t* id) override;
  HRESULT addFromBackup(int32_t* id) override;
  HRESULT addCopy(int32_t sourceID, int32_t* id) override;
  HRESULT copyDatabase(int32_t sourceID, IProgress* progress) override;
  HRESULT addNew_silent(const CXString& engine, const CXString& templateName, const CXString& location,
                        int32_t* id) override;
  HRESULT addExisting_silent(const CXString& engine, const CXString& location, int32_t* id) override;
  HRESULT addFromBackup_silent(const CXString& engine, const CXString& backup, const CXString& location,
                               int32_t* id) override;
  HRESULT addCopy_silent(int32_t sourceID, const CXString& engine, const CXString& location, int32_t* id) override;
  HRESULT copyDatabase_silent(int32_t sourceID, const CXString& engine, const CXString& location) override;
  HRESULT countEngines(int32_t* count) override;
  HRESULT getEngineAt(int32_t index, CXString* name, CLSID* engine) override;

  // ---- The server and its user
  HRESULT isAlive() override;
  HRESULT wasCutOff(bool* cutOff) override;
  HRESULT getServerVersion(int32_t* version, int32_t* protocolVersion) override;
  HRESULT getWebURL(IPack** urls) override;
  HRESULT connectedAsAdmin(bool* administrator) override;
  HRESULT setUserInfo(IUserInfo* user) override;
  HRESULT connectAgain(IServerDatabases** connection) override;
  HRESULT changePassword(const CXString& oldPassword, const CXString& newPassword) override;
  HRESULT sendPlugInMessage(const CXString& plugIn, const void* data, uint32_t length, void** reply) override;
  /// It answers by the user's rights at the time of each question.
  HRESULT getUserContext(IUserContext** user) override;
  void rightsHaveChanged() override;
  std::optional<RemoteCatalogAccess> accessTo(int32_t catalogID) override;
  bool mayMissRecordsOf(const CXString& catalog) override;

  // ---- Its other managers
  HRESULT getOptions(int32_t catalogID, IOptions** options) override;
  HRESULT getAssetStoreMgr(IAssetStoreMgr** manager) override;
  HRESULT getFilterMgr(IFilterMgr** manager) override;
  HRESULT getOptionsMgr(IOptionsMgr** manager) override;
  HRESULT getAuthenticationManager(IAuthenticationManager** manager) override;
  HRESULT getRemoteFileManager(IRemoteFileManager** manager) override;
  HRESULT newSuperCollection(ISuperCollection** collection) override;

 private:
  /// The dialogs that ask for a place on the server, and the engine that they belong to.
  struct Chooser {
    CLSID engine;
    CXString engineName;
    CInterfacePtr<IDBSelectorDialogs> dialogs;
    CInterfacePtr<IDBSelectorDialogs2> browsing;  ///< Null when the server's disks cannot be browsed.
    CInterfacePtr<IRemoteFileManager> files;
  };

  bool loadDatabases();
  /// Loaded when there is none. Empty on failure.
  CInterfacePtr<IPack> databases();
  /// Asks the server when they may have changed. Null when it has never answered.
  std::shared_ptr<const UserRights> userRights();
  template <class T>
  HRESULT fetch(int32_t code, IPack* request, FourCC key, T* value) const;
  template <class Manager>
  HRESULT openManager(int32_t code, IPack* request, const CLSID& proxyClass, Manager** manager) const;

  std::optional<Chooser> chooserFor(const CLSID& engine);
  std::optional<CLSID> chooseEngine();
  template <auto plain, auto browsing>
  std::optional<CXString> askForPath(const Chooser& chooser, CXString path = {}) const;
  /// Empty when the server does not tell.
  CXString locationOf(int32_t id);
  /// Adds the new catalog to what this object knows.
  HRESULT add(int32_t code, IPack* request, const remote::Sending& sending, int32_t* id);
  HRESULT copy(int32_t sourceID, IPack* request, IProgress* progress);

  CInstalledSelectors selectors_;
  CGeneralUpdateSource listeners_;
  SharedRef<IPack> databases_;
  SharedRef<IUserInfo> user_;
  std::mutex rightsLock_;
  std::shared_ptr<const UserRights> rights_;
  std::atomic<bool> rightsAreOld_ = true;
};
