#include "access/users/remote/authentication_manager_client.h"

#include "access/access_error.h"
#include "access/users/remote/authentication_protocol.h"
#include "base/values/pack_access.h"
#include "interfaces/notify/server_events.h"

using namespace authentication_key;

HRESULT CAuthenticationManagerClient::attachTarget(ITarget* target) {
  if (!target) return fail(RemoteError::kAlreadyRegistered);
  if (FAILED(setTarget(target, authentication_message::kRegister)) || FAILED(registerWithServer(this))) return E_FAIL;
  listeners_.declareNotification(INotifyAuthenticator::kIID);
  return S_OK;
}

HRESULT CAuthenticationManagerClient::addListener(const IID& iid, IUnknown* listener) {
  return toResult(listeners_.addListener(iid, listener));
}

HRESULT CAuthenticationManagerClient::removeListener(IUnknown* listener) {
  return toResult(listeners_.removeListener(listener));
}

HRESULT CAuthenticationManagerClient::handleMessage(IUserInfo*, int32_t code, IPack* notice, ITarget*, IPack**,
                                                    IMessageSink**) {
  using namespace authentication_message;
  using Events = INotifyAuthenticator;
  const auto relay = [&]<class Value>(FourCC key, HRESULT (Events::*event)(const Value&)) -> HRESULT {
    const auto value = packs::get<Value>(notice, key);
    return value ? listeners_.relay(event, *value) : E_FAIL;
  };
  switch (code) {
    case kFieldAdded:
      return relay(kField, &Events::fieldAdded);
    case kFieldUpdated:
      return relay(kField, &Events::fieldUpdated);
    case kFieldDeleted:
      return relay(kField, &Events::fieldDeleted);
    case kUserAdded:
      return relay(kUserName, &Events::userAdded);
    case kUserUpdated:
      return relay(kUserName, &Events::userUpdated);
    case kUserDeleted:
      return relay(kUserName, &Events::userDeleted);
    case kRoleAdded:
      return relay(kRoleName, &Events::roleAdded);
    case kRoleUpdated:
      return relay(kRoleName, &Events::roleUpdated);
    case kRoleDeleted:
      return relay(kRoleName, &Events::roleDeleted);
    case kRoleRenamed: {
      CXString name;
      CXString newName;
      return packs::read(notice, kRoleName, &name, kNewRoleName, &newName)
                 ? listeners_.relay(&Events::roleRenamed, name, newName)
                 : E_FAIL;
    }
    default:
      return S_OK;
  }
}

// ---- Requests

HRESULT CAuthenticationManagerClient::send(int32_t code, IPack* request, IPack** reply) {
  const auto target = getTarget();
  return target ? target->sendAndWait(code, request, nullptr, reply, nullptr, timeout())
                : fail(AccessError::kNotConnected);
}

HRESULT CAuthenticationManagerClient::ask(int32_t code, IPack* request, IPack** reply) {
  if (!reply) return fail(AccessError::kNullResult);
  CInterfacePtr<IPack> answer;
  return FAILED(send(code, request, answer.out())) || !answer ? E_FAIL : answer.handOut(reply);
}

HRESULT CAuthenticationManagerClient::askWhether(int32_t code, IPack* request, FourCC key, bool* answer) {
  if (!answer) return fail(AccessError::kNullResult);
  CInterfacePtr<IPack> reply;
  int32_t number = 0;
  if (FAILED(send(code, request, reply.out())) || !packs::read(reply, key, &number)) return E_FAIL;
  *answer = number != 0;
  return S_OK;
}

HRESULT CAuthenticationManagerClient::getUsersFieldValuesPack(IPack* request, IPack** values) {
  return ask(authentication_message::kGetUsersFieldValues, request, values);
}

HRESULT CAuthenticationManagerClient::getFieldDefinitionGUIDsPack(IPack** fields) {
  return ask(authentication_message::kGetFieldDefinitionGUIDs, newRecordPack(), fields);
}

HRESULT CAuthenticationManagerClient::getFieldDefinitionPack(const GUID& field, IPack** definition) {
  return ask(authentication_message::kGetFieldDefinition, packs::record(kField, field), definition);
}

HRESULT CAuthenticationManagerClient::getFieldDefinitionsPack(IPack** definitions) {
  return ask(authentication_message::kGetFieldDefinitions, newRecordPack(), definitions);
}

HRESULT CAuthenticationManagerClient::getUserNamesPack(IPack** names) {
  return ask(authentication_message::kGetUserNames, nullptr, names);
}

HRESULT CAuthenticationManagerClient::getRoleNamesPack(IPack** names) {
  return ask(authentication_message::kGetRoleNames, nullptr, names);
}

HRESULT CAuthenticationManagerClient::getServerSettingsPack(IPack** settings) {
  return ask(authentication_message::kGetServerSettings, nullptr, settings);
}

HRESULT CAuthenticationManagerClient::getUsersPack(IPack** users) {
  return ask(authentication_message::kGetUsers, nullptr, users);
}

HRESULT CAuthenticationManagerClient::getUserPack(const CXString& loginName, IPack** user) {
  return ask(authentication_message::kGetUser, packs::record(kUserName, loginName), user);
}

HRESULT CAuthenticationManagerClient::getRolesPack(IPack** roles) {
  return ask(authentication_message::kGetRoles, nullptr, roles);
}

HRESULT CAuthenticationManagerClient::getRolePack(const CXString& roleName, IPack** role) {
  return ask(authentication_message::kGetRole, packs::record(kRoleName, roleName), role);
}

HRESULT CAuthenticationManagerClient::createFieldDefinition(const GUID& field, const CXString& name, uint32_t type,
                                                            IPack** definition) {
  return ask(authentication_message::kCreateFieldDefinition,
             packs::record(kField, field, kFieldName, name, kFieldType, type), definition);
}

HRESULT CAuthenticationManagerClient::saveFieldDefinition(const GUID& field, IPack* definition) {
  return send(authentication_message::kSaveFieldDefinition, packs::record(kField, field, kFieldDefinition, definition));
}

HRESULT CAuthenticationManagerClient::deleteFieldDefinition(const GUID& field) {
  return send(authentication_message::kDeleteFieldDefinition, packs::record(kField, field));
}

HRESULT CAuthenticationManagerClient::createUser(const CXString& loginName, IPack** user) {
  return ask(authentication_message::kCreateUser, packs::record(kUserName, loginName), user);
}

HRESULT CAuthenticationManagerClient::saveUser(const CXString& loginName, IPack* user) {
  return send(authentication_message::kSaveUser, packs::record(kUserName, loginName, kUser, user));
}

HRESULT CAuthenticationManagerClient::deleteUser(const CXString& loginName) {
  return send(authentication_message::kDeleteUser, packs::record(kUserName, loginName));
}

HRESULT CAuthenticationManagerClient::duplicateUser(const CXString& sourceName, const CXString& newName, IPack** user) {
  return ask(authentication_message::kDuplicateUser, packs::record(kUserName, sourceName, kNewUserName, newName), user);
}

HRESULT CAuthenticationManagerClient::createRole(const CXString& roleName, IPack** role) {
  return ask(authentication_message::kCreateRole, packs::record(kRoleName, roleName), role);
}

HRESULT CAuthenticationManagerClient::saveRole(const CXString& roleName, IPack* role) {
  return send(authentication_message::kSaveRole, packs::record(kRoleName, roleName, kRole, role));
}

HRESULT CAuthenticationManagerClient::renameRole(const CXString& roleName, const CXString& newName) {
  return send(authentication_message::kRenameRole, packs::record(kRoleName, roleName, kNewRoleName, newName));
}

HRESULT CAuthenticationManagerClient::deleteRole(const CXString& roleName) {
  return send(authentication_message::kDeleteRole, packs::record(kRoleName, roleName));
}

HRESULT CAuthenticationManagerClient::duplicateRole(const CXString& sourceName, const CXString& newName, IPack** role) {
  return ask(authentication_message::kDuplicateRole, packs::record(kRoleName, sourceName, kNewRoleName, newName), role);
}

HRESULT CAuthenticationManagerClient::isSimpleMode(bool* simple) {
  return askWhether(authentication_message::kIsSimpleMode, nullptr, kIsSimple, simple);
}

HRESULT CAuthenticationManagerClient::isUserAdmin(const CXString& loginName, bool* administrator) {
  return askWhether(authentication_message::kIsUserAdmin, packs::record(kUserName, loginName), kIsAdministrator,
                    administrator);
}

HRESULT CAuthenticationManagerClient::hasPermission(const CXString& loginName, const CXString* catalog,
                                                    const CXString& permission, bool* granted) {
  return askWhether(
      authentication_message::kHasPermission,
      packs::record(kUserName, loginName, kCatalogName, catalog ? *catalog : CXString(), kPermissionName, permission),
      kHasPermission, granted);
}

HRESULT CAuthenticationManagerClient::setAdvancedMode() {
  return send(authentication_message::kSetAdvancedMode, nullptr);
}
