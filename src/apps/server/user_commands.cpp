#include "apps/server/user_commands.h"

#include <iostream>

#include "apps/server/password_input.h"
#include "apps/server/server_error.h"
#include "base/com/registry.h"
#include "base/config/config_keys.h"
#include "base/pack/pack.h"
#include "base/system/log_on.h"
#include "base/values/pack_access.h"
#include "interfaces/database/server_databases.h"
#include "interfaces/network/connection_manager.h"
#include "interfaces/network/server_identity.h"
#include "interfaces/network/user_info.h"
#include "services/users/authentication_manager.h"

namespace {

constexpr uint32_t kLastFramesMs = 5000;
constexpr FourCC kLoginName = "LNam"_fcc;
constexpr FourCC kRoles = "Rols"_fcc;

/// The connection lasts as long as the object.
class Administrator {
 public:
  Administrator() = default;
  Administrator(const Administrator&) = delete;
  Administrator& operator=(const Administrator&) = delete;
  ~Administrator() {
    users_.release();
    if (connections_) connections_->shutdown(kLastFramesMs);
  }

  bool logOn() {
    const CXString name = config::kAdministrator.text();
    const auto user = createInstance<IUserInfo>(CLSID_UserInfo);
    const auto network = createInstance<IConnectionManager2>(CLSID_ConnectionManager);
    if (!user || !network) return fail(ServerError::kCannotStart);
    user->setUserName(name);
    user->setPassword(readPassword("Password of the administrator"));
    if (FAILED(network->start(CLSID_NetworkProtoTCP, false, true, true, kCurrentProtocolVersion))) return false;
    connections_ = network.as<IConnectionManager>();
    const auto identity = network.as<IServerIdentity>();

    CInterfacePtr<IUnknown> server;
    CInterfacePtr<IAuthenticationManager> authenticator;
    if (!identity ||
        FAILED(identity->connectToOwnServer(CLSID_DBManagerClient, CLSID_DBManagerServer, user, server.out())) ||
        FAILED(server.as<IServerDatabases5>()->getAuthenticationManager(authenticator.out()))) {
      return false;
    }
    return users_->initialize(nullptr, authenticator, name, true);
  }

  CAuthenticationManager* operator->() const { return users_; }

 private:
  CInterfacePtr<IConnectionManager> connections_;
  CRefPtr<CAuthenticationManager> users_ = makeObject<CAuthenticationManager>();
};

/// Nothing, with an error, when one of them does not exist.
CInterfacePtr<IPack> findRoles(Administrator& server, const std::vector<std::string>& names) {
  CInterfacePtr<IPack> known;
  if (!server->getRoleNamesPack(known.out())) return nullptr;
  const packs::LockedBytes locked(known);
  Pack roles = Pack::list();
  for (const std::string& name : names) {
    const CXString wanted = name;
    bool exists = false;
    for (const PackItem& role : locked.view()) exists |= role.value.asString() == std::u16string(wanted.view());
    if (!exists) return fail(ServerError::kNoSuchRole, wanted), nullptr;
    if (!roles.appendString(wanted)) return nullptr;
  }
  return newPack(roles.bytes());
}

/// As the user is called there; empty when nobody is.
std::optional<CXString> findUserName(Administrator& server, const CXString& name) {
  CInterfacePtr<IPack> names;
  if (!server->getUserNamesPack(names.out())) return std::nullopt;
  const packs::LockedBytes locked(names);
  for (const PackItem& user : locked.view()) {
    CXString known = user.value.asString().value_or(u"");
    if (name.equals(known, kCompareIgnoreCase)) return known;
  }
  return CXString();
}

}  // namespace

namespace user_commands {

bool saveUser(const std::string& name, const std::vector<std::string>& roleNames) {
  // No user's record changes how he logs on.
  if (secIsAdministratorName(name)) return fail(ServerError::kIsAdministrator, CXString(name));
  Administrator server;
  const auto known = server.logOn() ? findUserName(server, name) : std::nullopt;
  if (!known) return false;
  const bool exists = !known->isEmpty();
  const auto roles = findRoles(server, roleNames);
  // Two people may go by one name, and the first would lose his password and his roles to the second.
  const std::string prompt =
      exists ? "New password of \"" + known->toUtf8() + "\", who is a user already" : "Password of the new user";
  const CXString password = readPassword(prompt.c_str());
  if (!roles) return false;
  if (password.isEmpty()) return fail(ServerError::kNoPassword);

  CInterfacePtr<IPack> user;
  if (!(exists ? server->getUserPack(name, user.out()) : server->createUser(name, user.out()))) return false;
  const auto values = packs::getPack(user, user_pack_key::kFieldValues);
  const auto value = packs::record(user_pack_key::kField, kUserPasswordField, user_pack_key::kValue, password);
  return values && value && SUCCEEDED(values->listAppendPack(value)) &&
         packs::put(user, user_pack_key::kFieldValues, values) &&
         (roleNames.empty() || packs::put(user, kRoles, roles)) && server->saveUser(name, user);
}

bool removeUser(const std::string& name) {
  Administrator server;
  return server.logOn() && server->deleteUser(name);
}

bool listUsers() {
  Administrator server;
  CInterfacePtr<IPack> users;
  if (!server.logOn() || !server->getUsersPack(users.out())) return false;
  const auto utf8 = [](const std::optional<std::u16string>& text) { return CXString(text.value_or(u"")).toUtf8(); };
  const packs::LockedBytes locked(users);
  for (const PackItem& user : locked.view()) {
    std::cout << utf8(user.value.getString(kLoginName));
    for (const PackItem& role : user.value[kRoles]) std::cout << '\t' << utf8(role.value.asString());
    std::cout << '\n';
  }
  return true;
}

}  // namespace user_commands
