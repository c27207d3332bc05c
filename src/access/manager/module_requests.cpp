// Clients' messages to a server's modules: those that every server has, its plug-ins, and those of its other managers.
#include <map>

#include "access/assets/common/manager_link.h"
#include "access/assets/remote/served_files.h"
#include "access/catalog/record_values.h"
#include "access/manager/db_manager_server.h"
#include "access/manager/manager_error.h"
#include "access/manager/manager_protocol.h"
#include "access/remote/served_catalog.h"
#include "access/users/authenticator.h"
#include "base/memory/handle.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/database/object_permissions.h"
#include "interfaces/plugins/plug_in_module.h"
#include "services/mirroring/db_mirror_manager.h"
#include "services/permissions/permissions.h"
#include "services/scheduler/scheduler_manager.h"
#include "services/triggers/trigger_manager.h"

namespace {

constexpr char16_t kTriggerManager[] = u"{EFA034AD-126F-401F-A007-6D8D110DFC55}";
constexpr char16_t kUserService[] = u"{EFA034AE-126F-401F-A007-6D8D110DFC55}";
constexpr char16_t kMirrorManager[] = u"{11C4C434-B854-416d-8A35-C3C5C817C9A0}";
constexpr char16_t kScheduler[] = u"{0076195E-2BC9-4e31-95FC-5687494EBD90}";

constexpr FourCC kCommand = "Mess"_fcc;
constexpr FourCC kData = "Data"_fcc;

// The commands that the managers share
constexpr int32_t kClassName = "CLNm"_fcc;
constexpr int32_t kClassData = "CLGD"_fcc;
constexpr int32_t kListActions = "Acts"_fcc;
constexpr int32_t kListActivities = "Acti"_fcc;
constexpr int32_t kListMirrors = "Mirr"_fcc;
constexpr int32_t kMirrorInfo = "MiIn"_fcc;
constexpr FourCC kCatalogUID = "CUID"_fcc;

// Those of the user service
constexpr int32_t kDisplayName = "GetN"_fcc;
constexpr int32_t kGetPermissions = "GetP"_fcc;
constexpr int32_t kGetRoles = "GetR"_fcc;
constexpr int32_t kFindUsers = "GetU"_fcc;
constexpr int32_t kIsAdvancedMode = "IsAM"_fcc;
constexpr int32_t kSetPermissions = "SetP"_fcc;
constexpr int32_t kFindLogin = "UsLN"_fcc;

constexpr FourCC kPattern = "Mtch"_fcc;
constexpr FourCC kUserList = "ULst"_fcc;
constexpr FourCC kHasMore = "More"_fcc;
constexpr FourCC kUser = "User"_fcc;
constexpr FourCC kRoleList = "RLst"_fcc;
constexpr FourCC kSource = "Srce"_fcc;
constexpr FourCC kObjectID = "ID  "_fcc;
constexpr FourCC kCatalogID = "ctID"_fcc;

constexpr int32_t kOfCatalog = 3;
constexpr int32_t kOfCategories = 2;

/// The requests that a manager answers, by command.
template <class Manager>
using Commands = std::map<int32_t, bool (Manager::*)(IPack* request, IPack** reply)>;

template <class Manager, class E>
CInterfacePtr<IPack> askManager(const Commands<Manager>& commands, int32_t command, IPack* request, E unknown) {
  const auto found = commands.find(command);
  CInterfacePtr<IPack> reply;
  if (found == commands.end()) {
    fail(unknown);
  } else if (!(Manager::getInstance()->*found->second)(request, reply.out())) {
    reply.release();
  }
  return reply;
}

CInterfacePtr<IPack> askTriggerManager(int32_t command, IPack* request) {
  static const Commands<CTriggerManager> kCommands{{kListActions, &CTriggerManager::listActions},
                                                   {kClassName, &CTriggerManager::getActionClassName},
                                                   {kClassData, &CTriggerManager::getActionClassData}};
  return askManager(kCommands, command, request, ManagerError::kUnknownTriggerRequest);
}

CInterfacePtr<IPack> askScheduler(int32_t command, IPack* request) {
  static const Commands<CSchedulerManager> kCommands{{kListActivities, &CSchedulerManager::listActivities},
                                                     {kClassName, &CSchedulerManager::getActivityClassName},
                                                     {kClassData, &CSchedulerManager::getActivityClassData}};
  return askManager(kCommands, command, request, ManagerError::kNoRequest);
}

CInterfacePtr<IPack> askMirrorManager(int32_t command, IPack* request) {
  static const Commands<CDBMirrorManager> kCommands{{kListMirrors, &CDBMirrorManager::getMirrors},
                                                    {kClassName, &CDBMirrorManager::getCatalogName},
                                                    {kClassData, &CDBMirrorManager::getCatalogData}};
  if (command != kMirrorInfo) return askManager(kCommands, command, request, ManagerError::kNoRequest);
  const auto catalog = packs::find<GUID>(request, kCatalogUID);
  if (!catalog) return newRecordPack();
  CInterfacePtr<IPack> reply;
  return CDBMirrorManager::getInstance()->getMirrorInfo(*catalog, reply.out()) ? reply : nullptr;
}

/// A message's bytes, which come from a client, as a pack. Empty, with an error, unless they are one.
CInterfacePtr<IPack> packOf(ByteSpan message) {
  const Pack pack = Pack::fromBytes(message);
  return pack ? newPack(pack.bytes()) : nullptr;
}

bool storeReply(IPack* answer, std::vector<uint8_t>* reply) {
  auto bytes = answer ? record_values::storedForm(answer) : std::nullopt;
  if (bytes) *reply = std::move(*bytes);
  return bytes.has_value();
}

CXString tableOf(int32_t source) {
  return source == kOfCategories ? table_name::kCategories : table_name::kAssetRecords;
}

/// Those of the catalog's own parts, of its categories or of its records.
CInterfacePtr<IObjectPermissions> permissionsOf(IDatabase* database, int32_t source) {
  CInterfacePtr<IObjectPermissions> permissions;
  CInterfacePtr<ITable> table;
  if (source == kOfCatalog) {
    permissions = queryInterface<IObjectPermissions>(database);
  } else if (SUCCEEDED(database->getTable(tableOf(source), table.out()))) {
    permissions = table.as<IObjectPermissions>();
  }
  if (!permissions) fail(ManagerError::kMissingInterface);
  return permissions;
}

}  // namespace

// ---- Finding the module

HRESULT CDBManagerServer::sendToModule(const Request& request) {
  CXString module;
  std::vector<uint8_t> message;
  std::vector<uint8_t> reply;
  std::unique_lock guard(lock_);
  const auto plugIns = plugIns_;
  guard.unlock();
  if (!plugIns) return fail(AccessError::kNullResult);
  if (!packs::read(request.pack, manager_key::kModule, &module, manager_key::kModuleData, &message)) return E_FAIL;

  const bool isBuiltIn =
      module == kTriggerManager || module == kUserService || module == kMirrorManager || module == kScheduler;
  bool answered = isBuiltIn && askBuiltIn(module, request, message, &reply);
  if (!isBuiltIn) {
    answered = plugIns->sendDataMessage(request.user, module, message, &reply);
    const auto id = GUID::parse(module.toUtf8());
    if (!answered && id && isPendingError(AccessError::kNoSuchModule)) {
      uerIgnoreError();
      answered = *id == CLSID_OptionsMgr ? askOptionsMgr(request, message, &reply)
                                         : askPlugIn(*id, request.user, message, &reply);
    }
  }
  return answered ? packs::record(manager_key::kModuleData, reply).handOut(request.reply) : E_FAIL;
}

bool CDBManagerServer::askBuiltIn(const CXString& module, const Request& request, ByteSpan message,
                                  std::vector<uint8_t>* reply) {
  const auto pack = packOf(message);
  const auto command = pack ? packs::get<int32_t>(pack, kCommand) : std::nullopt;
  if (!command) return false;
  if (module == kTriggerManager) return storeReply(askTriggerManager(*command, pack), reply);
  if (module == kMirrorManager) return storeReply(askMirrorManager(*command, pack), reply);
  if (module == kScheduler) return storeReply(askScheduler(*command, pack), reply);
  return storeReply(askUserService(request, *command, pack), reply);
}

bool CDBManagerServer::askOptionsMgr(const Request& request, ByteSpan message, std::vector<uint8_t>* reply) {
  const auto options = optionsMgr_.get().as<IMessageSink>();
  if (!options) return fail(ManagerError::kNoOptionsManager);
  const auto pack = packOf(message);
  const auto command = pack ? packs::get<int32_t>(pack, kCommand) : std::nullopt;
  CInterfacePtr<IPack> answer;
  CInterfacePtr<IMessageSink> none;
  if (!command || FAILED(options->handleMessage(request.user, *command, pack, nullptr, answer.out(), none.out()))) {
    return false;
  }
  return storeReply(answer ? answer : newRecordPack(), reply);
}

bool CDBManagerServer::askPlugIn(const CLSID& id, IUserInfo* user, ByteSpan message, std::vector<uint8_t>* reply) {
  CInterfacePtr<IPlugInModule> module;
  const auto stores = stores_.get();
  const auto filters = filters_.get();
  const auto rights = stores.as<IManagerLink>();
  if (rights && !rights->checkNamedAsset(user, message)) return false;
  const ServedFiles files(rights, user, AssetUse::kTransfer);
  const ErrorSilencer eitherMayHaveIt;
  if ((!stores || FAILED(stores->GetModule(id, module.out()))) &&
      (!filters || FAILED(filters->GetModule(id, module.out())))) {
    return false;
  }
  const auto handler = module.as<IRemoteHandler>();
  const auto input = newMemoryStream(message);
  const auto output = newMemoryStream();
  if (!handler || !input || !output || FAILED(handler->HandleRemoteRequest(id, {}, input, output))) return false;
  auto answer = streams::readAll(output);
  if (answer) *reply = std::move(*answer);
  return answer.has_value();
}

HRESULT CDBManagerServer::sendTriggerMessage(const void* message, uint32_t length, void** reply) {
  *reply = nullptr;
  const auto pack = packOf(ByteSpan(static_cast<const uint8_t*>(message), length));
  const auto command = pack ? packs::get<int32_t>(pack, kCommand) : std::nullopt;
  std::vector<uint8_t> bytes;
  if (!command || !storeReply(askTriggerManager(*command, pack), &bytes) ||
      !ommNewPtr(static_cast<int32_t>(bytes.size()), reply)) {
    return E_FAIL;
  }
  std::ranges::copy(bytes, static_cast<uint8_t*>(*reply));
  return S_OK;
}

// ---- Users and permissions

CInterfacePtr<IPack> CDBManagerServer::askUserService(const Request& request, int32_t command, IPack* message) {
  const auto users = authenticator();
  if (command == kIsAdvancedMode) {
    const auto tree = users && users->isBound() ? users->tree() : nullptr;
    return packs::record(kData, !tree || !tree->isSimpleMode());
  }
  if (command == kGetRoles) {
    return packs::record(kRoleList, static_cast<IPack*>(users ? users->listRoleEntries() : newListPack()));
  }

  const auto data = packs::getPack(message, kData);
  if (!data) return nullptr;
  switch (command) {
    case kDisplayName: {
      auto name = packs::get<CXString>(data, kData);
      if (!name || (users && !users->getDisplayNameForKey(*name, &*name))) return nullptr;
      return packs::record(kData, *name);
    }
    case kFindUsers: {
      const auto pattern = packs::get<CXString>(data, kPattern);
      auto found = newListPack();
      bool more = false;
      if (!pattern || (users && !users->browseUsers(*pattern, found.out(), &more))) return nullptr;
      return packs::record(kUserList, static_cast<IPack*>(found), kHasMore, more);
    }
    case kFindLogin: {
      const auto name = packs::get<CXString>(data, kPattern);
      if (!name) return nullptr;
      uerIgnoreError();
      const auto user = users ? users->getUserEntry(*name) : nullptr;
      if (user) return packs::record(kUser, static_cast<IPack*>(user));
      return pendingErrorCode() == 0 ? newRecordPack() : nullptr;
    }
    case kGetPermissions:
      return readPermissions(request.user, data);
    case kSetPermissions:
      return writePermissions(request.user, data) ? newRecordPack() : nullptr;
  }
  fail(ManagerError::kNoRequest);
  return nullptr;
}

CInterfacePtr<IObjectPermissions> CDBManagerServer::openPermissions(IUserInfo* user, int32_t catalogID,
                                                                    int32_t source) {
  const auto item = requireItem(catalogID);
  if (!item) return nullptr;
  if (!hasAccess(*item, user)) {
    fail(ManagerError::kNoAccess);
    return nullptr;
  }
  return permissionsOf(item->database, source);
}

bool CDBManagerServer::checkShown(IUserInfo* user, int32_t catalogID, int32_t source, int32_t id) {
  if (source == kOfCatalog) return true;
  const auto item = requireItem(catalogID);
  const auto stub = item ? item->sink.as<IServedCatalog>() : nullptr;
  return stub && SUCCEEDED(stub->checkChangeable(user, tableOf(source), id));
}

CInterfacePtr<IPack> CDBManagerServer::readPermissions(IUserInfo* user, IPack* request) {
  int32_t source = 0;
  std::vector<int32_t> pairs;
  const auto list = newListPack();
  if (!list || !packs::read(request, kSource, &source, kObjectID, &pairs)) return nullptr;

  // The answer has the objects of one catalog together, in the order in which their catalogs were first named.
  std::vector<std::pair<int32_t, std::vector<int32_t>>> catalogs;
  for (size_t index = 0; index + 1 < pairs.size(); index += 2) {
    if (pairs[index] == -1) continue;
    auto known = std::ranges::find(catalogs, pairs[index], [](const auto& entry) { return entry.first; });
    if (known == catalogs.end()) known = catalogs.insert(known, {pairs[index], {}});
    known->second.push_back(pairs[index + 1]);
  }
  for (const auto& [catalog, objects] : catalogs) {
    const auto permissions = openPermissions(user, catalog, source);
    if (!permissions) return nullptr;
    for (const int32_t object : objects) {
      if (!checkShown(user, catalog, source, object)) return nullptr;
      CPermissions found;
      if (FAILED(permissions->getObjectPermissions(object, &found))) return nullptr;
      const auto stored = packs::clone(found.peekIPermissionsPack());
      const auto entry = stored && packs::kind(stored) ? stored : newRecordPack();
      if (!entry || !packs::put(entry, kCatalogID, catalog, kObjectID, object) || FAILED(list->listAppendPack(entry))) {
        return nullptr;
      }
    }
  }
  return list;
}

bool CDBManagerServer::writePermissions(IUserInfo* user, IPack* request) {
  const auto source = packs::get<int32_t>(request, kSource);
  const auto entries = source ? packs::listPacks(packs::getPack(request, kData)) : std::nullopt;
  if (!entries) return false;
  for (IPack* entry : *entries) {
    int32_t catalog = 0;
    int32_t object = 0;
    if (!packs::read(entry, kCatalogID, &catalog, kObjectID, &object)) return false;
    const auto permissions = openPermissions(user, catalog, *source);
    if (!permissions || !checkShown(user, catalog, *source, object) || FAILED(entry->recDeleteItem(kCatalogID)) ||
        FAILED(entry->recDeleteItem(kObjectID))) {
      return false;
    }
    CPermissions changed(entry);
    if (FAILED(permissions->setObjectPermissions(object, &changed))) return false;
  }
  return true;
}
