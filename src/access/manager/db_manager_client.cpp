#include "access/manager/db_manager_client.h"

#include "access/database/database_error.h"
#include "access/database/remote/database_client.h"
#include "access/manager/manager_error.h"
#include "access/manager/manager_protocol.h"
#include "access/users/user_context_wrapper.h"
#include "base/com/registry.h"
#include "base/memory/handle.h"
#include "base/security/passwords.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/database/remote_classes.h"
#include "interfaces/database/remote_file_manager.h"
#include "interfaces/database/super_collection.h"
#include "interfaces/network/connection_manager.h"
#include "interfaces/network/user_info.h"
#include "interfaces/notify/activity.h"
#include "interfaces/options/options.h"
#include "interfaces/options/options_mgr.h"
#include "interfaces/users/authentication_manager.h"

using namespace manager_key;
using remote::ask;

namespace message = manager_message;

namespace {

constexpr uint32_t kPatienceForASignOfLife = 2000;
/// A program's version is its protocol version times this.
constexpr int32_t kVersionFactor = 0x100;

bool readAccess(IPack* catalog, RemoteCatalogAccess* access) {
  return packs::read(catalog, kDatabaseID, &access->databaseID, kUserRights, &access->permissions, kIsAdministrator,
                     &access->isAdministrator, kIsGuest, &access->isGuest);
}

}  // namespace

CDBManagerClient::CDBManagerClient() : CGDBObject("DBManagerClient") {
  listeners_.declareNotification(INotifyActivity::kIID);
}

HRESULT CDBManagerClient::attachTarget(ITarget* target) {
  if (!target) return fail(AccessError::kNotConnected);
  return toResult(SUCCEEDED(setTarget(target, message::kRegistration)) && loadDatabases());
}

template <class T>
HRESULT CDBManagerClient::fetch(int32_t code, IPack* request, FourCC key, T* value) const {
  return toResult(ask(*this, code, request).read(key, value));
}

// ---- Notices

HRESULT CDBManagerClient::handleMessage(IUserInfo*, int32_t code, IPack* request, ITarget*, IPack**, IMessageSink**) {
  if (code != message::kActivity) return S_OK;
  const auto activity = packs::get<double>(request, kActivity);
  return activity ? listeners_.relay(&INotifyActivity::activityChanged, *activity) : E_FAIL;
}

HRESULT CDBManagerClient::addListener(const IID& iid, IUnknown* listener) {
  if (!listeners_.addListener(iid, listener)) return E_FAIL;
  if (SUCCEEDED(ensureRegistered(this))) return S_OK;
  listeners_.removeListener(listener);
  return E_FAIL;
}

HRESULT CDBManagerClient::removeListener(IUnknown* listener) {
  const bool removed = listeners_.removeListener(listener);
  if (listeners_.getListenerCount() == 0) unregisterFromServer();
  return toResult(removed);
}

// ---- Catalogs

bool CDBManagerClient::loadDatabases() {
  databases_.set(nullptr);
  CInterfacePtr<IPack> list;
  if (!ask(*this, message::kListDatabases).read(kDatabases, &list)) return false;
  databases_.set(list);
  return true;
}

CInterfacePtr<IPack> CDBManagerClient::databases() {
  if (auto known = databases_.get()) return known;
  return loadDatabases() ? databases_.get() : nullptr;
}

HRESULT CDBManagerClient::closeServerDBs() {
  databases_.set(nullptr);
  return S_OK;
}

HRESULT CDBManagerClient::countDatabases(int32_t* count) {
  const auto list = databases();
  if (!list) return E_FAIL;
  *count = packs::count(list);
  return S_OK;
}

HRESULT CDBManagerClient::getIndDatabaseInfo(int32_t index, int32_t* id, bool* damaged, CXString* name, bool* shared,
                                             bool* webShared) {
  const auto list = packs::listPacks(databases());
  if (!list || index < 0 || index >= std::ssize(*list)) return E_FAIL;
  IPack* const entry = (*list)[index];
  const auto read = [&](FourCC key, auto* value) { return !value || packs::read(entry, key, value); };
  return toResult(read(kDatabaseID, id) && read(kDamaged, damaged) && read(kName, name) && read(kShared, shared) &&
                  read(kWebShared, webShared));
}

HRESULT CDBManagerClient::getDatabaseByID(int32_t id, IDatabase** database) {
  *database = nullptr;
  const auto answer = ask(*this, message::kOpenDatabase, packs::record(kDatabaseID, id));
  RemoteCatalogAccess access;
  if (!answer.succeeded || !readAccess(answer.pack, &access)) return E_FAIL;
  const auto proxy = makeObject<CDatabaseClient>(unknown(), access);
  if (!answer.target || FAILED(proxy->attachTarget(answer.target))) {
    return fail(DatabaseError::kComponentNotCreated, u"Database Client");
  }
  return proxy.handOut(database);
}

HRESULT CDBManagerClient::getSharing(int32_t id, bool* shared) {
  return fetch(message::kGetShared, packs::record(kDatabaseID, id), kShared, shared);
}

HRESULT CDBManagerClient::getWebSharing(int32_t id, bool* published) {
  return fetch(message::kGetWebShared, packs::record(kDatabaseID, id), kWebShared, published);
}

HRESULT CDBManagerClient::setSharing(int32_t id, bool shared) {
  const auto request = packs::record(kDatabaseID, id, kShared, shared);
  return toResult(ask(*this, message::kSetShared, request) && loadDatabases());
}

HRESULT CDBManagerClient::setWebSharing(int32_t id, bool published) {
  const auto request = packs::record(kDatabaseID, id, kWebShared, published);
  return toResult(ask(*this, message::kSetWebShared, request) && loadDatabases());
}

HRESULT CDBManagerClient::getIDofDatabaseLocation(const CXString& location, int32_t* id) {
  const auto answer = ask(*this, message::kFindPath, packs::record(kPath, location));
  return toResult(id ? answer.read(kDatabaseID, id) : answer.succeeded);
}

HRESULT CDBManagerClient::getDatabaseIDByPack(IPack* location, int32_t* id, DatabaseLookup* outcome) {
  const ErrorSilencer quiet;
  int32_t found = 0;
  const bool answered = ask(*this, message::kFindLocation, location).read(kDatabaseID, &found);
  *outcome = DatabaseLookup::kNoAnswer;
  if (answered) *outcome = found == -1 ? DatabaseLookup::kNotFound : DatabaseLookup::kFound;
  if (*outcome == DatabaseLookup::kFound) *id = found;
  return S_OK;
}

// ---- The server and its user

HRESULT CDBManagerClient::isAlive() {
  return toResult(ask(*this, message::kIsAlive, newRecordPack(), {.timeoutMs = kPatienceForASignOfLife}).succeeded);
}

HRESULT CDBManagerClient::wasCutOff(bool* cutOff) {
  const auto target = getTarget().as<ITarget5>();
  return target ? target->wasCutOff(cutOff) : fail(AccessError::kNotConnected);
}

HRESULT CDBManagerClient::getServerVersion(int32_t* version, int32_t* protocolVersion) {
  const auto target = getTarget().as<ITarget4>();
  int32_t protocol = 0;
  if (!target || FAILED(target->getPeerVersion(&protocol))) return fail(AccessError::kNotConnected);
  *version = protocol * kVersionFactor;
  if (protocolVersion) *protocolVersion = protocol;
  return S_OK;
}

HRESULT CDBManagerClient::getWebURL(IPack** urls) {
  const auto answer = ask(*this, message::kGetWebURLs);
  return answer ? answer.pack.handOut(urls) : E_FAIL;
}

HRESULT CDBManagerClient::connectedAsAdmin(bool* administrator) {
  return fetch(message::kIsAdministrator, nullptr, kIsAdministrator, administrator);
}

HRESULT CDBManagerClient::setUserInfo(IUserInfo* user) {
  user_.set(user);
  return S_OK;
}

HRESULT CDBManagerClient::connectAgain(IServerDatabases** connection) {
  const auto target = getTarget();
  const auto user = user_.get();
  if (!target) return fail(AccessError::kNotConnected);
  if (!connection || !user) return fail(AccessError::kBadArgument);
  *connection = nullptr;
  const auto connections = target.as<IConnectionManager>();
  CXString address;
  CInterfacePtr<IUnknown> client;
  if (!connections || FAILED(user->getServerName(&address)) ||
      FAILED(connections->connect(CLSID_DBManagerClient, CLSID_DBManagerServer, address, user, client.out()))) {
    return E_FAIL;
  }
  const auto second = client.as<IServerDatabases>();
  if (!second) return fail(RemoteError::kNotOffered);
  return SUCCEEDED(second->setUserInfo(user)) ? second.handOut(connection) : E_FAIL;
}

HRESULT CDBManagerClient::changePassword(const CXString& oldPassword, const CXString& newPassword) {
  const auto request = newRecordPack();
  return toResult(request && uscPutEncryptedPassword(request, kOldPassword, oldPassword) &&
                  uscPutEncryptedPassword(request, kNewPassword, newPassword) &&
                  ask(*this, message::kChangePassword, request));
}

HRESULT CDBManagerClient::sendPlugInMessage(const CXString& plugIn, const void* data, uint32_t length, void** reply) {
  *reply = nullptr;
  const ByteSpan bytes(static_cast<const uint8_t*>(data), length);
  std::vector<uint8_t> answer;
  if (!ask(*this, message::kSendToModule, packs::record(kModule, plugIn, kModuleData, bytes))
           .read(kModuleData, &answer) ||
      !ommNewPtr(static_cast<int32_t>(answer.size()), reply)) {
    return E_FAIL;
  }
  std::ranges::copy(answer, static_cast<uint8_t*>(*reply));
  return S_OK;
}

std::shared_ptr<const UserRights> CDBManagerClient::userRights() {
  std::shared_ptr<const UserRights> present;
  if (rightsAreOld_.exchange(false)) {
    if (const auto answer = ask(*this, message::kGetUserContext, newRecordPack())) {
      present = UserRights::fromPack(answer.pack);
    }
  }
  const std::scoped_lock guard(rightsLock_);
  if (present) rights_ = std::move(present);
  return rights_;
}

HRESULT CDBManagerClient::getUserContext(IUserContext** user) {
  *user = nullptr;
  if (!userRights()) return E_FAIL;
  const auto present = [self = CInterfacePtr<CDBManagerClient>(this)] {
    const ErrorSilencer aServerThatHasGoneChangesNoRights;
    return self->userRights();
  };
  return makeObject<CUserContextWrapper>(present).handOut(user);
}

void CDBManagerClient::rightsHaveChanged() {
  rightsAreOld_ = true;
  databases_.set(nullptr);
}

std::optional<RemoteCatalogAccess> CDBManagerClient::accessTo(int32_t catalogID) {
  RemoteCatalogAccess access;
  for (const auto& entry : packs::listPacks(databases()).value_or(std::vector<CInterfacePtr<IPack>>())) {
    if (readAccess(entry, &access) && access.databaseID == catalogID) return access;
  }
  return std::nullopt;
}

bool CDBManagerClient::mayMissRecordsOf(const CXString& catalog) {
  const auto rights = userRights();
  return !rights || (!rights->isAdministrator() && !rights->roles->showAll(catalog, LayoutKind::kRecords));
}

// ---- The server's other managers

template <class Manager>
HRESULT CDBManagerClient::openManager(int32_t code, IPack* request, const CLSID& proxyClass, Manager** manager) const {
  *manager = nullptr;
  const auto answer = ask(*this, code, request);
  if (!answer || !answer.target) return E_FAIL;
  const auto proxy = createInstance<IMessageClient>(proxyClass);
  if (!proxy) return fail(AccessError::kCannotCreate);
  return SUCCEEDED(proxy->attachTarget(answer.target)) ? proxy.as<Manager>().handOut(manager) : E_FAIL;
}

HRESULT CDBManagerClient::getOptions(int32_t catalogID, IOptions** options) {
  return openManager(message::kOpenOptions, packs::record(kDatabaseID, catalogID), CLSID_OptionsClient, options);
}

HRESULT CDBManagerClient::getAssetStoreMgr(IAssetStoreMgr** manager) {
  return openManager(message::kOpenAssetStoreMgr, newRecordPack(), CLSID_AssetStoreMgrClient, manager);
}

HRESULT CDBManagerClient::getFilterMgr(IFilterMgr** manager) {
  return openManager(message::kOpenFilterMgr, newRecordPack(), CLSID_FilterMgrClient, manager);
}

HRESULT CDBManagerClient::getOptionsMgr(IOptionsMgr** manager) {
  return openManager(message::kOpenOptionsMgr, newRecordPack(), CLSID_OptionsMgrClient, manager);
}

HRESULT CDBManagerClient::getAuthenticationManager(IAuthenticationManager** manager) {
  return openManager(message::kOpenAuthenticationMgr, newRecordPack(), CLSID_AuthenticationManagerClient, manager);
}

HRESULT CDBManagerClient::getRemoteFileManager(IRemoteFileManager** manager) {
  return openManager(message::kOpenFileManager, newRecordPack(), CLSID_RemoteFileManagerClient, manager);
}

HRESULT CDBManagerClient::newSuperCollection(ISuperCollection** collection) {
  return openManager(message::kNewSuperCollection, newRecordPack(), CLSID_SuperCollectionClient, collection);
}
