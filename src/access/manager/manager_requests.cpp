// What the clients of a server ask its database manager, and who may.
#include <algorithm>
#include <map>

#include "access/collections/remote/super_collection_server.h"
#include "access/database/remote/database_server.h"
#include "access/manager/callers.h"
#include "access/manager/db_manager_server.h"
#include "access/manager/manager_error.h"
#include "access/manager/manager_protocol.h"
#include "access/manager/remote_file_manager_server.h"
#include "access/options/options_mgr_server.h"
#include "access/options/remote/options_server.h"
#include "access/remote/rights.h"
#include "access/users/administration/user_administration.h"
#include "access/users/authenticator.h"
#include "base/com/registry.h"
#include "base/config/config_keys.h"
#include "base/file/path.h"
#include "base/security/passwords.h"
#include "base/settings/prefs.h"
#include "base/util/scope_guard.h"
#include "interfaces/assets/remote_module.h"
#include "interfaces/database/persistence.h"
#include "interfaces/database/remote_classes.h"
#include "interfaces/options/catalog_options.h"
#include "interfaces/users/permission_names.h"
#include "platform/system/file_system.h"

using namespace manager_key;

namespace message = manager_message;
using callers::Caller;

namespace {

/// What a client reads of its rights. The authenticator answers the bits of a user.
constexpr uint32_t kAdministratorRights = 0x8007;
constexpr int32_t kNoCatalog = -1;
constexpr uint32_t kNoRights = catalog_access::kNoTransfer | catalog_access::kNoDeleting;

/// The object that another module makes for a manager of this process.
HRESULT openStub(const CLSID& stubClass, IUnknown* served, IMessageSink** sink) {
  const auto stub = served ? createInstance<ISetBaseObject>(stubClass) : nullptr;
  if (!stub) return fail(ManagerError::kNoRequest);
  return SUCCEEDED(stub->setBaseObject(served)) ? stub.as<IMessageSink>().handOut(sink) : E_FAIL;
}

}  // namespace

std::span<const CDBManagerServer::Message> CDBManagerServer::messages() {
  using Self = CDBManagerServer;
  constexpr auto kPack = Takes::kPack;
  constexpr auto kNone = Takes::kNothing;
  static constexpr Message kMessages[] = {
      {kMessagePeerGone, &Self::confirm},
      {message::kIsAlive, &Self::confirm},
      {message::kListDatabases, &Self::listDatabases, kNone, Right::kEverybody, true},
      {message::kOpenDatabase, &Self::openDatabase, kPack, Right::kEverybody, true},
      {message::kGetCommandsClass, &Self::getCommandsClass, kPack, Right::kSeesCatalog},
      {message::kGetShared, &Self::answerShared, kPack, Right::kSeesCatalog},
      {message::kSetShared, &Self::changeShared, kPack, Right::kChangesSettings},
      {message::kGetWebShared, &Self::answerWebShared, kPack, Right::kSeesCatalog},
      {message::kSetWebShared, &Self::changeWebShared, kPack, Right::kChangesSettings},
      {message::kFindLocation, &Self::findLocation, kPack},
      {message::kFindPath, &Self::findPath, kPack},

      {message::kAddNew, &Self::addNew, kPack, Right::kAdministrator, true},
      {message::kAddExisting, &Self::addExisting, kPack, Right::kAdministrator, true},
      {message::kAddFromBackup, &Self::addFromBackup, kPack, Right::kAdministrator, true},
      {message::kAddCopy, &Self::addCopy, kPack, Right::kChangesSettings, true},
      {message::kCopy, &Self::copyDatabase, kPack, Right::kChangesSettings, true},
      {message::kCountEngines, &Self::countEngines},
      {message::kGetEngine, &Self::getEngine, kPack},

      {message::kOpenOptions, &Self::openOptions, kPack, Right::kSeesCatalog},
      {message::kOpenAssetStoreMgr, &Self::openAssetStoreMgr},
      {message::kOpenFilterMgr, &Self::openFilterMgr},
      {message::kOpenOptionsMgr, &Self::openOptionsMgr},
      {message::kOpenAuthenticationMgr, &Self::openAuthenticationMgr},
      {message::kOpenFileManager, &Self::openFileManager},
      {message::kNewSuperCollection, &Self::newSuperCollection},

      {message::kGetUserContext, &Self::answerUserContext},
      {message::kIsAdministrator, &Self::answerAdministrator},
      {message::kChangePassword, &Self::changeOwnPassword, kPack},
      {message::kGetWebURLs, &Self::answerWebURLs},
      {message::kSendToModule, &Self::sendToModule, kPack},
      {message::kRegistration, &Self::registerClient, kPack},
  };
  return kMessages;
}

std::vector<int32_t> CDBManagerServer::messageCodes() {
  std::vector<int32_t> codes;
  for (const Message& message : messages()) codes.push_back(message.code);
  return codes;
}

HRESULT CDBManagerServer::handleMessage(IUserInfo* user, int32_t code, IPack* pack, ITarget* sender, IPack** reply,
                                        IMessageSink** newSink) {
  const auto known = messages();
  const auto message = std::ranges::find(known, code, &Message::code);
  if (message == known.end()) return fail(AccessError::kUnknownMessage);
  if (message->endsWithServer && stopping_) return fail(ManagerError::kStopping);
  if (message->takes == Takes::kPack && !pack) return fail(ManagerError::kNoRequest);
  const Request request{user, pack, sender, reply, newSink};
  return mayUse(message->right, request) ? (this->*message->handle)(request) : E_FAIL;
}

// ---- Rights

bool CDBManagerServer::mayUse(Right right, const Request& request) const {
  if (right == Right::kEverybody) return true;
  if (right == Right::kAdministrator) return remote::checkAdministrator(request.user);
  const auto id = packs::get<int32_t>(request.pack, kDatabaseID);
  const auto item = id ? findItem(*id) : nullptr;
  // An ID that nothing has is the handler's business.
  if (!item) return id.has_value();
  if (!hasAccess(*item, request.user)) return fail(ManagerError::kNoAccess);
  return right == Right::kSeesCatalog || mayChangeSettings(request.user, *item);
}

bool CDBManagerServer::mayChangeSettings(IUserInfo* user, const CDBNotifyItem& item) const {
  return remote::checkCatalogPermission(user, item.database, permission::kModifyCatalogSettings);
}

std::optional<CInterfacePtr<IPack>> CDBManagerServer::buildCatalogInfo(const CDBNotifyItem& item,
                                                                       IUserInfo* user) const {
  const Caller caller = callers::describe(user);
  CXString name;
  if (FAILED(item.database->getCatalogName(&name))) return std::nullopt;

  uint32_t rights = caller.isAdministrator ? kAdministratorRights : kNoRights;
  bool damaged = false;
  const auto users = authenticator();
  // Who has been given time to finish keeps it.
  const auto* const stub = dynamic_cast<const CDatabaseServer*>(item.sink.get());
  const bool isOpen = item.shared || (stub && stub->hasTimeToLeave(user));
  if (!caller.isAdministrator && users && isOpen) {
    bool mayAdministerUsers = false;
    if (!users->getCatalogAccess(user, name, &rights, &mayAdministerUsers)) return std::nullopt;
  }
  if (!(rights & catalog_access::kOpen)) return nullptr;
  if (FAILED(item.database->queryDamaged(&damaged))) return std::nullopt;
  if (damaged && !caller.isAdministrator) return nullptr;

  auto info = packs::record(kDatabaseID, item.id, kName, name, kDamaged, damaged, kUserRights, rights, kIsAdministrator,
                            caller.isAdministrator, kIsGuest, caller.isGuest, kShared, item.shared.load(), kWebShared,
                            item.webShared.load());
  return info ? std::optional(std::move(info)) : std::nullopt;
}

bool CDBManagerServer::hasAccess(const CDBNotifyItem& item, IUserInfo* user) const {
  const ErrorSilencer quiet;
  const auto info = buildCatalogInfo(item, user);
  return info && *info;
}

bool CDBManagerServer::mayOpen(int32_t catalogID, IUserInfo* user) const {
  const auto item = requireItem(catalogID);
  return item && (hasAccess(*item, user) || reportError(ManagerError::kNoAccess));
}

// ---- The open catalogs

HRESULT CDBManagerServer::listDatabases(const Request& request) {
  const auto list = newListPack();
  if (!list) return E_FAIL;
  for (const Item& item : items()) {
    // One that fails hides no other.
    const ErrorSilencer quiet;
    bool accessible = false;
    if (FAILED(item->database->queryWritable(&accessible)) || !accessible) continue;
    if (const auto info = buildCatalogInfo(*item, request.user); info && *info) list->listAppendPack(*info);
  }
  return packs::record(kDatabases, static_cast<IPack*>(list)).handOut(request.reply);
}

HRESULT CDBManagerServer::openDatabase(const Request& request) {
  const auto id = packs::get<int32_t>(request.pack, kDatabaseID);
  const auto item = id ? findItem(*id) : nullptr;
  if (!item) return id ? fail(ManagerError::kNotServed) : E_FAIL;
  const auto info = buildCatalogInfo(*item, request.user);
  if (!info || !*info) return info ? fail(ManagerError::kNoAccess) : E_FAIL;
  return SUCCEEDED(info->handOut(request.reply)) ? item->sink.handOut(request.newSink) : E_FAIL;
}

HRESULT CDBManagerServer::getCommandsClass(const Request& request) {
  const auto item = requireItem(packs::get<int32_t>(request.pack, kDatabaseID).value_or(-1));
  if (!item) return E_FAIL;
  const auto structure = item->database.as<IDatabasePrivate>();
  CLSID engine;
  if (!structure) return fail(ManagerError::kMissingInterface);
  return SUCCEEDED(structure->getCommandsClassID(&engine)) ? packs::record(kEngineClass, engine).handOut(request.reply)
                                                           : E_FAIL;
}

HRESULT CDBManagerServer::answerShared(const Request& request) {
  bool shared = false;
  isShared(packs::get<int32_t>(request.pack, kDatabaseID).value_or(-1), &shared);
  return packs::record(kShared, shared).handOut(request.reply);
}

HRESULT CDBManagerServer::answerWebShared(const Request& request) {
  bool shared = false;
  isWebShared(packs::get<int32_t>(request.pack, kDatabaseID).value_or(-1), &shared);
  return packs::record(kWebShared, shared).handOut(request.reply);
}

HRESULT CDBManagerServer::changeShared(const Request& request) {
  int32_t id = 0;
  bool shared = false;
  if (!packs::read(request.pack, kDatabaseID, &id, kShared, &shared)) return E_FAIL;
  bool isSharedNow = false;
  isShared(id, &isSharedNow);
  // Nobody else could take it back, as nobody else sees a catalog that is not shared. Who has compacted or repaired one
  // only says that it still is.
  return isSharedNow == shared || remote::checkAdministrator(request.user) ? setShared(id, shared) : E_FAIL;
}

HRESULT CDBManagerServer::changeWebShared(const Request& request) {
  int32_t id = 0;
  bool shared = false;
  return packs::read(request.pack, kDatabaseID, &id, kWebShared, &shared) ? setWebShared(id, shared) : E_FAIL;
}

HRESULT CDBManagerServer::findLocation(const Request& request) {
  const auto wanted = packs::get<CXString>(request.pack, IPersistence::kLocationKey);
  int32_t id = kNoCatalog;
  return wanted && SUCCEEDED(findCatalogAt(*wanted, &id)) ? packs::record(kDatabaseID, id).handOut(request.reply)
                                                          : E_FAIL;
}

HRESULT CDBManagerServer::findCatalogAt(const CXString& wanted, int32_t* catalogID) {
  const auto answer = [&](int32_t id) {
    *catalogID = id;
    return S_OK;
  };
  std::map<CXString, int32_t> likely;  // By how they are listed.
  for (const Item& item : items()) {
    CXString path;
    if (FAILED(item->database->getFilePath(&path))) return E_FAIL;
    if (path == wanted) return answer(item->id);
    if (mayHaveMoved(wanted, path)) likely[catalogLocation(item->location)] = item->id;
  }
  // One that cannot be opened at the moment may be meant as well.
  const auto listed = list_->load();
  if (!listed) return E_FAIL;
  for (const ListedCatalog& entry : *listed) {
    const CXString path = catalogPath(entry.location);
    if (path == wanted) return answer(kNoCatalog);
    if (mayHaveMoved(wanted, path)) likely.try_emplace(catalogLocation(entry.location), kNoCatalog);
  }
  for (const Item& item : items()) {
    const auto entry = std::ranges::find(*listed, item->location, &ListedCatalog::location);
    if (entry == listed->end() || entry->formerLocation.isEmpty()) continue;
    if (entry->formerLocation == catalogLocation(wanted)) return answer(item->id);
  }
  // What is missing in the server's own folder has not moved with it.
  const bool isElsewhere = catalogLocation(wanted) == wanted;
  return answer(isElsewhere && likely.size() == 1 ? likely.begin()->second : kNoCatalog);
}

HRESULT CDBManagerServer::findPath(const Request& request) {
  const auto path = packs::get<CXString>(request.pack, kPath);
  if (!path) return E_FAIL;
  if (const auto wanted = platform::realPath(nativePath(catalogPath(*path)))) {
    const ErrorSilencer quiet;
    for (const Item& item : items()) {
      CXString open;
      if (SUCCEEDED(item->database->getFilePath(&open)) && platform::realPath(nativePath(open)) == wanted) {
        return packs::record(kDatabaseID, item->id).handOut(request.reply);
      }
    }
  }
  int32_t moved = kNoCatalog;
  if (FAILED(findCatalogAt(catalogPath(*path), &moved))) return E_FAIL;
  return moved == kNoCatalog ? fail(ManagerError::kNotAtLocation, *path)
                             : packs::record(kDatabaseID, moved).handOut(request.reply);
}

// ---- The server's other managers

HRESULT CDBManagerServer::openOptions(const Request& request) {
  const int32_t id = packs::get<int32_t>(request.pack, kDatabaseID).value_or(-1);
  const auto options = options_.get();
  if (!options) return fail(ManagerError::kNoRequest);
  const auto item = id >= 0 ? requireItem(id) : nullptr;
  if (id >= 0 && !item) return E_FAIL;

  const auto stub = makeObject<COptionsServer>();
  const auto tied = options.as<IOptions2>();
  if (tied) tied->bindCatalog(item ? item->database.get() : nullptr);
  const ScopeGuard untie([&] {
    if (tied) tied->releaseCatalog();
  });
  return SUCCEEDED(stub->setBaseObject(options)) ? stub.handOut(request.newSink) : E_FAIL;
}

HRESULT CDBManagerServer::openAssetStoreMgr(const Request& request) {
  return openStub(CLSID_AssetStoreMgrServer, stores_.get(), request.newSink);
}

HRESULT CDBManagerServer::openFilterMgr(const Request& request) {
  return openStub(CLSID_FilterMgrServer, filters_.get(), request.newSink);
}

HRESULT CDBManagerServer::openOptionsMgr(const Request& request) {
  const auto options = optionsMgr_.get();
  const auto stub = makeObject<COptionsMgrServer>();
  if (!options) return fail(ManagerError::kNoRequest);
  return SUCCEEDED(stub->setBaseObject(options)) ? stub.handOut(request.newSink) : E_FAIL;
}

HRESULT CDBManagerServer::openAuthenticationMgr(const Request& request) {
  const auto users = authenticator();
  if (!users) return fail(ManagerError::kNoUsersCatalog);
  const auto catalogNames = [] {
    const auto server = getCurrent();
    return server ? server->listCatalogNames() : nullptr;
  };
  const auto findCatalog = [](const CXString& name) {
    const auto server = getCurrent();
    return server ? server->findShared(name) : nullptr;
  };
  const auto administration = makeObject<UserAdministration>(users, catalogNames, findCatalog);
  return openStub(CLSID_AuthenticationManagerServer, administration->unknown(), request.newSink);
}

HRESULT CDBManagerServer::openFileManager(const Request& request) {
  return makeObject<CRemoteFileManagerServer>().handOut(request.newSink);
}

HRESULT CDBManagerServer::newSuperCollection(const Request& request) {
  const auto mayOpen = [manager = CInterfacePtr(this)](IUserInfo* user, int32_t catalogID) {
    return manager->mayOpen(catalogID, user);
  };
  return CInterfacePtr<IMessageSink>(CSuperCollectionServer::create(this, mayOpen)).handOut(request.newSink);
}

// ---- The user

HRESULT CDBManagerServer::answerUserContext(const Request& request) {
  return userContextPack(callers::describe(request.user).name, request.user).handOut(request.reply);
}

HRESULT CDBManagerServer::answerAdministrator(const Request& request) {
  const Caller caller = callers::describe(request.user);
  if (!caller.isValid) return fail(ManagerError::kNotLoggedOn);
  return packs::record(kIsAdministrator, caller.isAdministrator).handOut(request.reply);
}

HRESULT CDBManagerServer::changeOwnPassword(const Request& request) {
  CXString oldPassword;
  CXString newPassword;
  if (!request.user || !uscGetDecryptedPassword(request.pack, kOldPassword, &oldPassword) ||
      !uscGetDecryptedPassword(request.pack, kNewPassword, &newPassword)) {
    return E_FAIL;
  }
  return changePassword(callers::describe(request.user).name, oldPassword, newPassword);
}

HRESULT CDBManagerServer::answerWebURLs(const Request& request) {
  return toResult(CPrefs().getPrefPack(config::kBaseWebURLs.preference, request.reply));
}

HRESULT CDBManagerServer::registerClient(const Request& request) {
  return clients_.handleRegistration(request.pack, request.user, request.sender, request.reply);
}
