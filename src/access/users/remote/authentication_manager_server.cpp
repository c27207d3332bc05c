#include "access/users/remote/authentication_manager_server.h"

#include "access/users/remote/authentication_protocol.h"
#include "interfaces/network/user_info.h"
#include "interfaces/users/permission_names.h"
#include "interfaces/users/user_context.h"

using namespace authentication_key;

namespace {

using Request = remote::Request<IAuthenticationManager>;

/// Takes the whole request in place of an item.
constexpr FourCC kWholeRequest = 0;

// ---- The parameters of the manager's methods: how each is read from a request, passed, and put into the reply.

template <class Parameter>
struct Argument {
  bool read(const Request& request, FourCC key) { return packs::read(request.pack, key, &value); }
  Parameter get(const Request&) { return value; }
  HRESULT reply(const Request&) const { return S_OK; }

  std::remove_cvref_t<Parameter> value{};
};

template <>
struct Argument<IPack*> {
  bool read(const Request& request, FourCC key) {
    value = key == kWholeRequest ? CInterfacePtr(request.pack) : packs::getPack(request.pack, key);
    return value != nullptr;
  }
  IPack* get(const Request&) const { return value; }
  HRESULT reply(const Request&) const { return S_OK; }

  CInterfacePtr<IPack> value;
};

/// A catalog, or none for an empty name.
template <>
struct Argument<const CXString*> : Argument<const CXString&> {
  const CXString* get(const Request&) const { return value.isEmpty() ? nullptr : &value; }
};

template <>
struct Argument<IPack**> {
  bool read(const Request& request, FourCC) { return request.reply || reportError(AccessError::kBadArgument); }
  IPack** get(const Request& request) const { return request.reply; }
  HRESULT reply(const Request&) const { return S_OK; }
};

template <>
struct Argument<bool*> {
  bool read(const Request& request, FourCC replyKey) {
    key = replyKey;
    return request.reply || reportError(AccessError::kBadArgument);
  }
  bool* get(const Request&) { return &value; }
  HRESULT reply(const Request& request) const { return packs::record(key, int32_t{value}).handOut(request.reply); }

  FourCC key = 0;
  bool value = false;
};

template <class... Parameters>
HRESULT call(const Request& request, HRESULT (IAuthenticationManager::*method)(Parameters...),
             const std::array<FourCC, sizeof...(Parameters)>& keys) {
  std::tuple<Argument<Parameters>...> arguments;
  return std::apply(
      [&](auto&... argument) {
        [[maybe_unused]] auto key = keys.begin();
        return (argument.read(request, *key++) && ...) &&
                       SUCCEEDED((request.object.get()->*method)(argument.get(request)...)) &&
                       (SUCCEEDED(argument.reply(request)) && ...)
                   ? S_OK
                   : E_FAIL;
      },
      arguments);
}

}  // namespace

template <auto kMethod, FourCC... kKeys>
HRESULT CAuthenticationManagerServer::serve(const Request& request) {
  return call(request, kMethod, {kKeys...});
}

std::span<const CAuthenticationManagerServer::Message> CAuthenticationManagerServer::messages() const {
  using namespace authentication_message;
  using Self = CAuthenticationManagerServer;
  using Manager = IAuthenticationManager;
  constexpr Right kAdministration = Right::kFirstOwn;
  static constexpr Message kMessages[] = {
      {kRegister, &Self::registerClient, Takes::kPack},
      {kGetUsersFieldValues, &Self::serve<&Manager::getUsersFieldValuesPack, kWholeRequest>, Takes::kPack},
      {kGetFieldDefinitionGUIDs, &Self::serve<&Manager::getFieldDefinitionGUIDsPack>},
      {kGetFieldDefinition, &Self::serve<&Manager::getFieldDefinitionPack, kField>, Takes::kPack},
      {kGetFieldDefinitions, &Self::serve<&Manager::getFieldDefinitionsPack>},
      {kGetUserNames, &Self::serve<&Manager::getUserNamesPack>},
      {kGetRoleNames, &Self::serve<&Manager::getRoleNamesPack>},
      {kGetServerSettings, &Self::serve<&Manager::getServerSettingsPack>},
      {kGetUsers, &Self::serve<&Manager::getUsersPack>},
      {kGetUser, &Self::serve<&Manager::getUserPack, kUserName>, Takes::kPack},
      {kGetRoles, &Self::serve<&Manager::getRolesPack>},
      {kGetRole, &Self::serve<&Manager::getRolePack, kRoleName>, Takes::kPack},
      {kIsSimpleMode, &Self::serve<&Manager::isSimpleMode, kIsSimple>},
      {kIsUserAdmin, &Self::serve<&Manager::isUserAdmin, kUserName, kIsAdministrator>, Takes::kPack},
      {authentication_message::kHasPermission,
       &Self::serve<&Manager::hasPermission, kUserName, kCatalogName, kPermissionName,
                    authentication_key::kHasPermission>,
       Takes::kPack},

      {kCreateFieldDefinition, &Self::serve<&Manager::createFieldDefinition, kField, kFieldName, kFieldType>,
       Takes::kPack, kAdministration},
      {kSaveFieldDefinition, &Self::serve<&Manager::saveFieldDefinition, kField, kFieldDefinition>, Takes::kPack,
       kAdministration},
      {kDeleteFieldDefinition, &Self::serve<&Manager::deleteFieldDefinition, kField>, Takes::kPack, kAdministration},
      {kCreateUser, &Self::serve<&Manager::createUser, kUserName>, Takes::kPack, kAdministration},
      {kSaveUser, &Self::serve<&Manager::saveUser, kUserName, kUser>, Takes::kPack, kAdministration},
      {kDeleteUser, &Self::serve<&Manager::deleteUser, kUserName>, Takes::kPack, kAdministration},
      {kDuplicateUser, &Self::serve<&Manager::duplicateUser, kUserName, kNewUserName>, Takes::kPack, kAdministration},
      {kCreateRole, &Self::serve<&Manager::createRole, kRoleName>, Takes::kPack, kAdministration},
      {kSaveRole, &Self::serve<&Manager::saveRole, kRoleName, kRole>, Takes::kPack, kAdministration},
      {kRenameRole, &Self::serve<&Manager::renameRole, kRoleName, kNewRoleName>, Takes::kPack, kAdministration},
      {kDeleteRole, &Self::serve<&Manager::deleteRole, kRoleName>, Takes::kPack, kAdministration},
      {kDuplicateRole, &Self::serve<&Manager::duplicateRole, kRoleName, kNewRoleName>, Takes::kPack, kAdministration},
      {kSetAdvancedMode, &Self::serve<&Manager::setAdvancedMode>, Takes::kNothing, kAdministration},
  };
  return kMessages;
}

/// The context of the connection follows each change at once: who has been removed or disabled is nobody there.
bool CAuthenticationManagerServer::mayUse(Right right, const Request& request) {
  bool isAdministrator = false;
  if (request.user && SUCCEEDED(request.user->getAdministrator(nullptr, &isAdministrator)) && isAdministrator) {
    return true;
  }
  const auto context = queryInterface<IUserContext>(request.user);
  const auto identity = queryInterface<IUserContext2>(request.user);
  CXString key;
  bool granted = context && identity && SUCCEEDED(identity->getUniqueUserID(&key)) && !key.isEmpty();
  if (granted && right != Right::kEverybody && FAILED(context->hasServerPermission(permission::kUserAdmin, &granted))) {
    return false;
  }
  return granted || reportError(AccessError::kNotAllowed, permission::kUserAdmin);
}

// ---- Notices

HRESULT CAuthenticationManagerServer::registerClient(const Request& request) {
  const auto source = request.object.as<IUpdateSource>();
  INotifyAuthenticator* const listener = this;
  if (source && !isListening_.exchange(true)) {
    if (FAILED(source->addListener(INotifyAuthenticator::kIID, listener))) return E_FAIL;
    // The client may have gone meanwhile.
    if (!served()) source->removeListener(listener);
  }
  return clients_.handleRegistration(request.pack, request.user, request.sender, request.reply);
}

void CAuthenticationManagerServer::closed(IAuthenticationManager* served) {
  const auto source = queryInterface<IUpdateSource>(served);
  if (source && isListening_) source->removeListener(static_cast<INotifyAuthenticator*>(this));
}

HRESULT CAuthenticationManagerServer::post(int32_t code, IPack* notice) {
  if (!notice) return E_FAIL;
  clients_.broadcast(code, notice);
  return S_OK;
}

HRESULT CAuthenticationManagerServer::fieldAdded(const GUID& field) {
  return post(authentication_message::kFieldAdded, packs::record(kField, field));
}

HRESULT CAuthenticationManagerServer::fieldUpdated(const GUID& field) {
  return post(authentication_message::kFieldUpdated, packs::record(kField, field));
}

HRESULT CAuthenticationManagerServer::fieldDeleted(const GUID& field) {
  return post(authentication_message::kFieldDeleted, packs::record(kField, field));
}

HRESULT CAuthenticationManagerServer::userAdded(const CXString& user) {
  return post(authentication_message::kUserAdded, packs::record(kUserName, user));
}

HRESULT CAuthenticationManagerServer::userUpdated(const CXString& user) {
  return post(authentication_message::kUserUpdated, packs::record(kUserName, user));
}

HRESULT CAuthenticationManagerServer::userDeleted(const CXString& user) {
  return post(authentication_message::kUserDeleted, packs::record(kUserName, user));
}

HRESULT CAuthenticationManagerServer::roleAdded(const CXString& role) {
  return post(authentication_message::kRoleAdded, packs::record(kRoleName, role));
}

HRESULT CAuthenticationManagerServer::roleUpdated(const CXString& role) {
  return post(authentication_message::kRoleUpdated, packs::record(kRoleName, role));
}

HRESULT CAuthenticationManagerServer::roleDeleted(const CXString& role) {
  return post(authentication_message::kRoleDeleted, packs::record(kRoleName, role));
}

HRESULT CAuthenticationManagerServer::roleRenamed(const CXString& role, const CXString& newName) {
  return post(authentication_message::kRoleRenamed, packs::record(kRoleName, role, kNewRoleName, newName));
}
