// A catalog that is open on a server. Safe to call from any thread.
//
// What it caches is kept only while the server tells it of changes, so filling a cache registers for notices.
#pragma once

#include <atomic>
#include <mutex>
#include <optional>

#include "access/access_error.h"
#include "access/database/remote/client_update_source.h"
#include "access/database/remote/part_cache.h"
#include "access/remote/category_proxy.h"
#include "access/remote/client_target_list.h"
#include "base/values/pack_access.h"
#include "interfaces/database/category_deletion.h"
#include "interfaces/database/database.h"
#include "interfaces/database/database_properties.h"
#include "interfaces/database/hidden_assets.h"
#include "interfaces/database/persistence.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/database/server_databases.h"

/// Who has opened the catalog, and with which rights.
struct RemoteCatalogAccess {
  int32_t databaseID = 0;
  int32_t permissions = 0;
  bool isAdministrator = false;
  bool isGuest = false;
};

/// What the connection to a server's database manager knows of its user.
struct IServerUser : IUnknown {
  static constexpr IID kIID = "52D8C5A1-0E7B-4C39-9B6F-7A3E41D09C28"_guid;

  /// Asks nothing: what the server has said before is dropped.
  virtual void rightsHaveChanged() = 0;
  /// Nothing when the user may not open the catalog, or the server does not answer.
  virtual std::optional<RemoteCatalogAccess> accessTo(int32_t catalogID) = 0;
  virtual bool mayMissRecordsOf(const CXString& catalog) = 0;
};

class CDatabaseClient final
    : public ComObject<IDatabase, remote::CategoryProxy, IDBCategories2, IPersistence, IMessageClient, IMessageSink,
                       IRemoteDatabase, IUpdateSource, IGroups, IEnterpriseDatabase, IServerModuleMessages,
                       IEnterpriseDatabase2, IDatabaseProperties, ICategoryDeletion, IHiddenAssets>,
      public CClientTargetList {
 public:
  /// `server` is the proxy of the server's database manager, which stays connected while the catalog is open.
  explicit CDatabaseClient(IUnknown* server = nullptr, const RemoteCatalogAccess& access = {});

  HRESULT attachTarget(ITarget* target) override;
  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override;
  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }

  HRESULT addListener(const IID& iid, IUnknown* listener) override;
  HRESULT removeListener(IUnknown* listener) override;

  // ---- State and identity
  HRESULT isReadOnly(bool* readOnly) override;
  HRESULT queryDamaged(bool* damaged) override;
  HRESULT getContainerMark(bool* marked) override;
  HRESULT hasWriteAccessPassword(bool* present) override;
  HRESULT getWriteAccessPassword(CXString* stored) override;
  HRESULT setWriteAccessPassword(const CXString& password) override;
  HRESULT removeWriteAccessPassword() override;
  HRESULT getCatalogName(CXString* name) override;
  HRESULT setCatalogName(const CXString& name) override;
  HRESULT getFilePath(CXString* path) override;
  HRESULT getFileRef(IFileRef** file, bool* known) override;
  HRESULT getCatalogProperties(IPack** properties) override;
  HRESULT setCatalogProperties(IPack* properties) override;
  HRESULT getUserPermissions(IPack** permissions) override;
  HRESULT setUserPermissions(IPack* permissions) override;
  HRESULT getGroups(IPack** groups) override;
  HRESULT setGroups(IPack* groups) override;
  HRESULT getProperties(IPack** properties) override;
  /// The pack must come from `getProperties`: changes that others have made since then refuse it.
  HRESULT setProperties(IPack* properties) override;
  HRESULT storeAsDefaultLayout() override;
  HRESULT reloadDefaultLayout() override;
  HRESULT processIdle(bool* moreWork) override;
  HRESULT queryWritable(bool* accessible) override;
  HRESULT closeCatalog() override;

  // The stored category tree is the server's private business.
  HRESULT getCategoryCacheRecord(IPack**) override { return E_FAIL; }
  HRESULT putCategoryCacheRecord(IPack*) override { return E_FAIL; }

  HRESULT getClassID(CLSID* id) override;
  HRESULT saveLocation(IPack** location) override;
  HRESULT loadLocation(IPack* location) override;
  HRESULT isSameLocation(IPack* location, bool* same) override;

  HRESULT sendServerModuleMessage(const CXString& module, const CXString& message, const CXString& parameters,
                                  CXString* reply) override;
  HRESULT sendServerModuleData(const CXString& module, const void* data, uint32_t length, void** reply) override;

  // ---- Parts
  HRESULT hasPropertiesDialog(bool* present) override;
  HRESULT showPropertiesDialog(intptr_t owner) override;
  HRESULT createRecordBrowser(IQuery* query, IIDList* fieldIDs, IRecordBrowser** browser) override;
  HRESULT createCollection(IQuery* query, ICollection** collection) override;
  /// The server alone decides what the user may see.
  HRESULT createCollection(IQuery* query, bool unfiltered, IQuery*, ICollection** collection) override;
  HRESULT exportCollectionCategories(ICollection* collection, IPack** tree) override;
  HRESULT getTable(const CXString& name, ITable** table) override;
  HRESULT getStringListTable(const CXString& name, IStringListTable** table) override;
  HRESULT getIDPairTable(const CXString& name, IIDPairTable** table) override;
  HRESULT createTable(const CXString& name, ITable** table) override;
  HRESULT createTableKind1(const CXString& name, ITable** table) override;
  HRESULT createStringListTable(const CXString& name, IStringListTable** table) override;
  HRESULT createIDPairTable(const CXString& name, IIDPairTable** table) override;
  HRESULT deleteTable(const CXString& name) override;
  HRESULT makeUniqueTableName(const CXString& wanted, CXString* name) override;
  HRESULT makeMasterCategory(int32_t id) override;
  HRESULT checkCategoryDeletion(int32_t id) override;
  HRESULT findHidden(IPack* assets, std::vector<int32_t>* hidden) override;
  HRESULT hasHiddenRecord(IPack* asset, bool* hidden) override;

  // ---- Maintenance
  HRESULT canCompact(bool* possible) override;
  HRESULT compact(IProgress* progress) override;
  HRESULT canRepair(bool* possible) override;
  HRESULT canRebuild(bool* possible) override;
  HRESULT repairCatalog(IProgress* progress) override;
  HRESULT repairCatalogLocally(IProgress* progress) override;
  HRESULT canBackup(bool* possible) override;
  HRESULT backupTo(const CXString& path, IPack* options, IProgress* progress) override;

  // ---- The server's side of the catalog
  HRESULT countClients(int32_t* total, int32_t* administrators) override;
  HRESULT getClientInfo(int32_t index, CXString* userName, CXString* host, bool* administrator,
                        int32_t* clientID) override;
  /// Without a message these ask the user for it and for the delay.
  HRESULT disconnectAllClients(int32_t delay, const CXString* message) override;
  HRESULT disconnectClient(int32_t clientID, int32_t delay, const CXString* message) override;
  HRESULT disconnectUser(const CXString& userName, int32_t delay, const CXString* message) override;
  HRESULT closeOnServer(int32_t delay, const CXString* message) override;
  HRESULT getDatabaseID(int32_t* id) override;
  HRESULT getServer(IServerDatabases** server) override;
  HRESULT getUserRights(int32_t* permissions, bool* administrator, bool* guest) override;
  HRESULT getServerActivity(double* activity) override;
  HRESULT makeDefaultLayout() override { return storeAsDefaultLayout(); }
  HRESULT resetDefaultLayout() override { return reloadDefaultLayout(); }
  HRESULT getAdministratorID(int32_t* clientID, bool* held) override;
  HRESULT closeWithDisconnect(int32_t clientID) override;
  HRESULT prepareExclusiveAccess() override;
  /// Without a path or options the user chooses them.
  HRESULT backupOnServer(const CXString& path, const CXString& options, IProgress* progress) override;

 private:
  struct Answer {
    explicit operator bool() const { return succeeded; }

    bool succeeded = false;
    CInterfacePtr<IPack> pack;
    CInterfacePtr<ITarget> target;
  };

  /// What the catalog's notices keep true.
  struct Cache {
    std::optional<bool> damaged;
    std::optional<bool> accessible;
    std::optional<CXString> name;
    /// To be copied under the lock.
    std::optional<CInterfacePtr<IPack>> storedProperties;
  };

  struct ClientCounts {
    int32_t total = 0;
    int32_t administrators = 0;
    int32_t others = 0;  ///< Neither administrators nor clients of this user.
  };

  HRESULT forwardQuery(const IID& iid, void** object) override;
  HRESULT askForCategories(int32_t code, IPack* request, IPack** reply) override;

  Answer ask(int32_t code, IPack* request = nullptr) const;
  HRESULT tell(int32_t code, IPack* request) const;
  /// Sent as a long task; a null `request` is a failure of whoever built it.
  HRESULT work(int32_t code, IPack* request, IProgress* progress, uint32_t timeoutMs) const;
  template <class Ask>
  static HRESULT askForHidden(const Ask& ask);
  template <class T>
  HRESULT fetch(int32_t code, FourCC key, T* value, IPack* request = nullptr) const;
  HRESULT fetchPack(int32_t code, IPack** pack) const;
  template <class T, class Ask>
  HRESULT cached(std::optional<T> Cache::*member, T* value, const Ask& ask);
  template <class T>
  HRESULT fetchCached(std::optional<T> Cache::*member, int32_t code, FourCC key, T* value);
  /// Notes a change of what may be cached, so that no earlier answer is kept.
  template <class Change>
  void change(const Change& change);

  template <class Part>
  HRESULT openPart(int32_t code, const CLSID& proxyClass, const CXString& name, Part** part);
  template <class Part>
  HRESULT createPart(int32_t code, const CLSID& proxyClass, const CXString& name, Part** part);

  std::optional<ClientCounts> countAllClients() const;
  bool waitForOthersToLeave(int32_t delay);
  HRESULT repairOnServer(int32_t code, IProgress* progress);
  bool askForBackupPath(CXString* path, CXString* options, bool* exclusive);
  void forgetCatalogList() const;
  /// Unless it is registered already.
  HRESULT registerForNotices();
  /// What the server has said of the user's rights may be true no more.
  void dropRights();
  /// As the user's rights are now.
  RemoteCatalogAccess access();
  CInterfacePtr<IUnknown> server() const;

  bool isClosed() const;
  /// Whether the line has broken, which is known before this object hears of it.
  bool wasCutOff() const;
  std::shared_ptr<CDBClientUpdateSource> listeners() const;
  template <class Interface, class... Parameters, class... Arguments>
  HRESULT relay(HRESULT (Interface::*event)(Parameters...), const Arguments&... arguments) const;
  HRESULT closeLocally();
  void showDisconnectNotice(IPack* notice);
  void announceServerClose();
  CXString knownName() const;

  const int32_t databaseID_;
  std::atomic<bool> accessIsOld_ = false;
  const std::shared_ptr<PartCache> parts_ = std::make_shared<PartCache>();
  std::atomic<bool> closing_ = false;  ///< By this side, so that the server's notices of it are no news.

  mutable std::mutex lock_;
  RemoteCatalogAccess access_;
  CInterfacePtr<IUnknown> server_;
  std::shared_ptr<CDBClientUpdateSource> listeners_ = std::make_shared<CDBClientUpdateSource>();  ///< Null when closed.
  uint32_t changes_ = 0;
  Cache cache_;
  CXString lastName_;  ///< For messages to the user.
  std::optional<bool> readOnly_;
  std::optional<CXString> location_;
};

template <class T>
HRESULT CDatabaseClient::fetch(int32_t code, FourCC key, T* value, IPack* request) const {
  const Answer answer = ask(code, request);
  if (!answer) return E_FAIL;
  return answer.pack && value ? toResult(packs::read(answer.pack, key, value)) : fail(AccessError::kNullResult);
}

template <class Change>
void CDatabaseClient::change(const Change& change) {
  const std::scoped_lock guard(lock_);
  ++changes_;
  change(cache_);
}
