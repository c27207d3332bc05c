// Serves one open catalog to the clients of this server. All of them share the stub; `remote/protocol.h` lists what
// they ask. Messages come on several threads at once, and hold the catalog until they are answered.
//
// The catalog closes with the stub, and the stub with its catalog. Its clients then lose their proxies of the catalog,
// and keep their connections.
#pragma once

#include <atomic>
#include <functional>
#include <shared_mutex>

#include "access/database/database_settings.h"
#include "access/database/remote/field_descriptions.h"
#include "access/database/remote/open_records.h"
#include "access/database/remote/user_views.h"
#include "access/remote/served_catalog.h"
#include "access/remote/server_target_list.h"
#include "access/remote/stub.h"
#include "interfaces/database/database.h"
#include "interfaces/database/database_server.h"
#include "interfaces/database/db_manager_server.h"
#include "interfaces/database/db_notifications.h"
#include "interfaces/notify/update_source.h"

class CDatabaseServer final : public remote::Stub<CDatabaseServer, IDatabase, IServedCatalog, INotifyClosing,
                                                  INotifyDBProperties, INotifyIdle, IDatabaseServer, IDatabaseServer2> {
 public:
  /// Whether the user may open the catalog; a refusal is reported.
  using Admission = std::function<bool(IUserInfo* user)>;

  /// Without a manager the catalog counts as not shared, and every user sees all of it. Without `mayOpen` nobody who
  /// has the stub loses it.
  explicit CDatabaseServer(std::shared_ptr<const CServerPlugIns> plugIns = nullptr, IUnknown* manager = nullptr,
                           int32_t catalogID = 0, Admission mayOpen = nullptr);

  HRESULT setBaseObject(IUnknown* object) override;
  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override;
  HRESULT setConnectionManager(IUnknown* manager) override;

  HRESULT isAdministratorConnected(bool* connected) override;
  HRESULT isUserConnected(const CXString& userKey, bool* connected) override;

  // ---- For the stubs of the catalog's parts
  HRESULT getDatabase(IDatabase** database) override;
  HRESULT admit(IUserInfo* user) override;
  HRESULT getUserFilter(IUserInfo* user, const CXString& tableName, IQuery** filter) override;
  const CServerPlugIns* tablePlugIns() override;
  HRESULT getFieldDescriptions(ITable* table, const CXString& tableName, int32_t language, IPack** list) override;
  void clearFieldDescriptions(const CXString& tableName) override { fieldDescriptions_.clear(tableName); }
  HRESULT filterVisibleCategories(IUserInfo* user, IRecord* record) override;
  HRESULT limitQuery(IUserInfo* user, IQuery* query) override;
  HRESULT findVisibleRecords(IUserInfo* user, IQuery* query, IUnsortedIDList** ids) override;
  HRESULT keepHiddenCategories(IUserInfo* user, ITable* table, int32_t recordID, IRecord* changed) override;
  HRESULT changeCategory(int32_t id, const CXString& newName, const std::function<HRESULT()>& change) override;
  HRESULT keepFilterNames() override;
  HRESULT checkCategoryDeletion(IUserInfo* user, int32_t id) override;
  HRESULT checkChangeable(IUserInfo* user, const CXString& tableName, int32_t id) override;
  void noteAdded(IUserInfo* user, const CXString& tableName, int32_t id) override {
    openRecords_.addOwn(user, tableName, id);
  }
  UpdateSrc<INotifyIdle>& idleParts() override { return idleParts_; }
  HRESULT changeCategories(int32_t code, IUserInfo* user, IPack* request, bool approved, IPack** reply) override;

  // ---- What the catalog tells
  HRESULT hasClosed() override;
  HRESULT nameChanged(const CXString& name) override;
  HRESULT writeAccessPasswordChanged() override;
  HRESULT catalogPropertiesChanged() override;
  HRESULT isDamaged() override;
  HRESULT userPermsChanged() override;
  HRESULT accessibleHasChanged(bool accessible) override;

  /// Whether the user has been asked to leave the catalog, and has time until then.
  bool hasTimeToLeave(IUserInfo* user) const { return clients_.hasTimeToLeave(user); }

  /// Lets the catalog work, and sends clients away whose time is up.
  HRESULT onIdle(bool* moreWork) override;
  /// To be called before the catalog closes with its server, or only to be opened anew. Then its clients are cut off,
  /// and wait for it with what their users have entered.
  void keepClientsWaiting() { clientsWait_ = true; }

 private:
  // Beside those that the stubs share.
  static constexpr Right kChangeSettings = static_cast<Right>(16);
  static constexpr Right kBackUp = static_cast<Right>(17);
  static constexpr Right kMirror = static_cast<Right>(18);

  /// A question that the catalog answers through one of its getters.
  template <auto getter, FourCC key>
  HRESULT answerWith(const Request& request);
  template <auto getter>
  HRESULT answerWithPack(const Request& request);
  template <auto change>
  HRESULT order(const Request& request);
  template <auto change>
  HRESULT orderWithPack(const Request& request);
  template <auto opener, const CLSID& stubClass>
  HRESULT openPart(const Request& request);
  HRESULT openIDPairs(const Request& request);
  template <auto work>
  HRESULT maintain(const Request& request);
  template <auto work>
  HRESULT repair(const Request& request);

  std::span<const Message> messages() const override;
  bool admits(IUserInfo* user) override { return SUCCEEDED(admit(user)); }
  bool mayUse(Right right, const Request& request) override;
  void closed(IDatabase* database) override;
  void finalRelease() override { stopIdling(); }
  void stopIdling();

  // State and identity
  HRESULT answerName(const Request& request);
  HRESULT answerFileRef(const Request& request);
  HRESULT answerPassword(const Request& request);
  HRESULT setPassword(const Request& request);
  HRESULT setName(const Request& request);
  /// Whether the catalog may get the name on this server.
  bool checkName(IDatabase* database, const CXString& name);
  HRESULT getStoredProperties(const Request& request);
  HRESULT setStoredProperties(const Request& request);
  HRESULT getSettings(const Request& request);
  HRESULT setSettings(const Request& request);
  HRESULT getGroups(const Request& request);
  HRESULT setGroups(const Request& request);
  HRESULT makeTableName(const Request& request);
  HRESULT getCommandsClass(const Request& request);
  HRESULT getActivity(const Request& request);
  HRESULT backUp(const Request& request);

  // Parts
  HRESULT deleteTable(const Request& request);
  /// Without its records or its categories a catalog never opens again.
  static bool checkDeletable(const CXString& table);
  HRESULT newRecordBrowser(const Request& request);
  HRESULT newCollection(const Request& request);
  /// Tells only that somebody needs a file that the client knows.
  HRESULT findHiddenAssets(const Request& request);
  HRESULT hasHiddenRecord(const Request& request);
  /// Whether the record that the query has found shows the asset.
  using Comparison = bool(IEnterpriseTable* records, int32_t id, IPack* asset);
  /// Nothing, with an error, when that can't be told. `user` is null where what he has added himself counts too.
  std::optional<bool> isShownByHidden(IDatabase* catalog, IQuery* filter, IUserInfo* user, IPack* asset, IQuery* query,
                                      Comparison* shows);
  HRESULT openDialog(const Request& request);
  HRESULT handOutStub(const CLSID& stubClass, IUnknown* served, const PartContext& context, IMessageSink** newSink);

  // Clients
  HRESULT countClients(const Request& request);
  HRESULT findAdministrator(const Request& request);
  HRESULT getClient(const Request& request);
  HRESULT disconnectAll(const Request& request);
  HRESULT disconnectClient(const Request& request);
  HRESULT disconnectUser(const Request& request);
  HRESULT closeOnRequest(const Request& request);
  HRESULT disconnect(const Request& request, const CServerTargetList::Selector& selector);
  void closeNow();
  /// For those who may no longer open the catalog. They would hear of its changes otherwise.
  void closeForRefused();
  /// Tells the programs of a user, which offer only what that user may do, when this has changed since the last call.
  void tellOfNewRights(IUserInfo* user);

  // Categories
  HRESULT exportCategories(const Request& request);
  HRESULT checkDeletion(const Request& request);
  template <int32_t code>
  HRESULT changeCategoriesBy(const Request& request) {
    return changeCategories(code, request.user, request.pack, false, request.reply);
  }
  /// Whether the user's roles show a record of the catalog; nothing on failure.
  std::optional<bool> showsRecord(IUserInfo* user, int32_t id);
  /// Null on failure.
  UserViewPtr viewOf(IUserInfo* user, IDatabase* database);
  UserViewPtr makeView(IUserInfo* user, IDatabase* database);

  // Server modules
  HRESULT sendToModule(const Request& request);
  CInterfacePtr<IPack> askBuiltInModule(const Request& request, const CXString& module, IPack* message);
  HRESULT beginMirrorReload(const Request& request);
  HRESULT endMirrorReload(const Request& request);
  HRESULT addMirrorEntry(const Request& request);
  HRESULT updateMirrorEntry(const Request& request);
  HRESULT deleteMirrorEntry(const Request& request);
  HRESULT countMirrorEntries(const Request& request);
  HRESULT getMirrorEntry(const Request& request);
  HRESULT commitForShutdown(const Request& request);
  HRESULT ping(const Request&) { return S_OK; }

  HRESULT tellClients(int32_t code, IPack* pack);

  const std::shared_ptr<const CServerPlugIns> plugIns_;
  const int32_t catalogID_;
  const Admission mayOpen_;
  CServerTargetList clients_{true};
  PerUser<UserViewPtr> views_;
  PerUser<bool> admitted_;
  OpenRecords openRecords_;
  PerUser<bool> toldOfRights_;
  PerUser<CInterfacePtr<IPack>> knownProperties_;  ///< As the user's program has last read or written them.
  UpdateSrc<INotifyIdle> idleParts_;
  FieldDescriptions fieldDescriptions_;
  std::atomic<bool> closingPending_ = false;
  std::atomic<bool> clientsWait_ = false;

  /// Held while the settings are read or changed.
  std::shared_mutex settingsLock_;
  SettingsVersion settingsVersion_;

  SharedRef<IDBManagerServer3> manager_;
  SharedRef<IUnknown> connections_;
  std::mutex nameLock_;
  CXString name_;
};
