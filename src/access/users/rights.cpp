#include "access/remote/rights.h"
#include "access/catalog/record_values.h"
#include "access/users/as_server.h"
#include "access/users/authenticator.h"
#include "access/users/user_build.h"
#include "access/users/user_error.h"
#include "access/users/user_keys.h"
#include "base/config/config_keys.h"
#include "base/time/time_value.h"
#include "base/values/pack_access.h"
#include "interfaces/network/user_info.h"
#include "interfaces/users/permission_names.h"
#include "interfaces/users/user_context.h"

using namespace user_context_key;

namespace {

/// In simple mode a user has the role of the same name, if that is assigned, and no other.
bool applySimpleModeRole(const PermissionTree& tree, const CXString& loginName, std::vector<int32_t>* roles) {
  if (!tree.isSimpleMode()) return true;
  const auto own = tree.findRole(loginName, kCompareIgnoreCase);
  if (!own) return fail(UserError::kLogOnRefused);
  std::erase_if(*roles, [&](int32_t role) { return role != *own; });
  return true;
}

/// Also those of the user's categories that are no roles.
bool addUserRoles(const PermissionTree& tree, std::span<const int32_t> roles, Pack& pack) {
  Pack names = Pack::record();
  Pack keys = Pack::record();
  const bool packed = std::ranges::all_of(roles, [&](int32_t role) {
    const CXString& name = tree.nameOf(role);
    return !tree.contains(role) ||
           (names.putString(role, name) && keys.putString(role, makeRoleKey(tree.keyNameOf(role))));
  });
  return packed && pack.putPack(kRoleNames, names) && pack.putPack(kRoleKeys, keys);
}

/// What is left of the administrator without a users catalog.
LoginCache::Pointer administratorAlone(const CXString& name) {
  const auto user = std::make_shared<KnownUser>();
  user->rights = UserRights::fromPack(packs::record(kLoginName, name, kFlags, kUserIsAdministrator, kUserKey,
                                                    makeUserKey(kBuiltInProvider.classID, name)));
  return user->rights ? user : nullptr;
}

}  // namespace

// ---- Looking a user up

CAuthenticator::KnownUserPtr CAuthenticator::findUser(const CXString& name) {
  if (!isBound() && isAdministratorName(name)) return administratorAlone(name);
  auto user = known_.findByName(name);
  return user ? user : buildUser(name);
}

std::shared_ptr<const UserRights> CAuthenticator::rightsOf(IUserInfo* connection) {
  if (auto present = remote::presentRights(connection)) return present;
  CXString name;
  const auto user = connection && SUCCEEDED(connection->getUserName(&name)) ? findUser(loginNameFor(name)) : nullptr;
  return user ? user->rights : nullptr;
}

CAuthenticator::KnownUserPtr CAuthenticator::findUserByKey(const CXString& key) {
  if (auto user = known_.findByKey(key)) return user;
  const auto parsed = parsePrincipalKey(key);
  if (!parsed) return nullptr;
  if (parsed->isRole) return fail(AccessError::kBadArgument), nullptr;
  if (parsed->provider != kBuiltInProvider.classID) {
    const auto name = users::directoryLoginName(plugIns_, parsed->provider, parsed->id);
    return name ? findUser(*name) : (fail(UserError::kNoUserForKey), nullptr);
  }
  auto record = findUserRecordByID(parsed->id);
  if (record && !*record) record = findUserRecord(parsed->id);
  if (!record) return nullptr;
  const auto known = fields();
  const auto nameField = known ? known->idOf(user_field_uid::kLoginName) : std::nullopt;
  CXString name = parsed->id;
  if (*record ? !nameField || FAILED((*record)->getString(*nameField, &name)) : !isAdministratorName(name)) {
    return fail(UserError::kNoUserForKey), nullptr;
  }
  return findUser(name);
}

bool CAuthenticator::readRecord(const UserFields& known, IRecord* record, users::UserBuild* user) {
  const auto values = getUserFieldValuesByDefinition(known, record, known.definitionRecord());
  auto roles = getRecordCategories(record);
  const auto key = userKeyOf(record);
  const auto nameField = known.idOf(user_field_uid::kLoginName);
  user->provider = providerOf(known, record);
  user->account = accountStateOf(known, record);
  if (!values || !roles || !key || !user->provider || FAILED(record->getRecordID(&user->recordID)) ||
      (nameField && FAILED(record->getString(*nameField, &user->loginName)))) {
    return false;
  }
  user->values = Pack::copyOf(*values);
  user->roles = std::move(*roles);
  user->userKey = *key;
  return applySimpleModeRole(*user->tree, user->loginName, &user->roles);
}

CAuthenticator::KnownUserPtr CAuthenticator::buildUser(const CXString& name) {
  const uint64_t changes = known_.changes();
  const auto known = fields();
  const auto book = known ? roles() : nullptr;
  const auto record = book ? findUserRecord(name) : std::nullopt;
  if (!record) return nullptr;

  users::UserBuild user{
      .loginName = name, .tree = book->tree(), .definitions = Pack::copyOf(known->definitionRecord())};
  if ((*record && !readRecord(*known, *record, &user)) || !users::loadDirectoryUser(plugIns_, &user)) return nullptr;

  uint32_t flags = isGuestName(name) ? kUserIsGuest : 0;
  if (isAdministratorName(user.loginName)) {
    flags |= kUserIsAdministrator;
    if (user.userKey.isEmpty()) user.userKey = makeUserKey(kBuiltInProvider.classID, user.loginName);
  }
  const auto granted = book->grantsOf(user.roles);
  Pack pack = Pack::record();
  if (!granted || !pack.putPack(kFieldDefinitions, user.definitions) || !pack.putPack(kFieldValues, user.values) ||
      !pack.putString(kLoginName, user.loginName) || !pack.putLong(kFlags, flags) ||
      !pack.putString(kUserKey, user.userKey) || !addUserRoles(*book->tree(), user.roles, pack)) {
    return nullptr;
  }
  const auto found = std::make_shared<KnownUser>();
  found->rights = UserRights::fromPack(newPack(pack.bytes()), granted);
  found->recordID = user.recordID;
  found->account = user.account;
  const auto expireIn = [&](uint32_t seconds) {
    found->goodUntil = std::min(found->goodUntil, KnownUser::Clock::now() + std::chrono::seconds(seconds));
  };
  if (const int32_t seconds = config::kClientInfoCacheTimeout.integer(); user.fromDirectory && seconds != 0) {
    expireIn(seconds);
  }
  uint32_t localTime = 0;
  oiuConvertDateToLocal(oiuCurrentTime(), &localTime);
  if (const auto seconds = granted->liveQueries.secondsUnchanged(localTime)) expireIn(*seconds);
  if (!found->rights) return nullptr;
  // Endless unknown names would fill the memory.
  if (!user.userKey.isEmpty()) known_.put(name, found, changes);
  return found;
}

CInterfacePtr<IPack> CAuthenticator::getUserContextPack(const CXString& name) {
  const AsServer server;
  const auto user = findUser(loginNameFor(name));
  return user ? newPack(user->rights->toPack().bytes()) : nullptr;
}

// ---- Permissions

bool CAuthenticator::hasPermission(const CXString& name, const CXString* catalog, const CXString& permission,
                                   bool* granted) {
  const CXString loginName = loginNameFor(name);
  *granted = isAdministratorName(loginName);
  if (*granted) return true;
  const AsServer server;
  const auto user = findUser(loginName);
  if (!user) return false;
  *granted = catalog ? user->rights->hasCatalogPermission(permission, *catalog)
                     : user->rights->hasServerPermission(permission);
  return true;
}

bool CAuthenticator::mayModifyCatalogSettings(const CXString& name, const CXString& catalog, bool* granted) {
  return hasPermission(name, &catalog, permission::kModifyCatalogSettings, granted);
}

bool CAuthenticator::getCatalogAccess(IUserInfo* connection, const CXString& catalog, uint32_t* access,
                                      bool* userAdministrator) {
  using namespace catalog_access;
  using namespace permission;
  const AsServer server;
  const auto user = rightsOf(connection);
  // No other catalog of a server gets a name that begins so.
  bool holdsUsers = catalog.startsWith(u"$");
  if (!user) return false;
  if (!isAwaited()) {
    const auto usersCatalog = users();
    CXString usersName;
    if (!usersCatalog || FAILED(usersCatalog->getCatalogName(&usersName))) return false;
    holdsUsers = catalog.equals(usersName, kCompareIgnoreCase);
  }

  const auto may = [&](std::initializer_list<const char16_t*> permissions) {
    return std::ranges::all_of(permissions, [&](auto name) { return user->hasCatalogPermission(name, catalog); });
  };
  *userAdministrator = user->hasServerPermission(kUserAdmin);
  // It holds everybody's password digest, so a role for all catalogs does not open it.
  const bool mayOpen = holdsUsers ? *userAdministrator : may({kOpenCatalog});
  *access = (mayOpen ? kOpen : 0) | (may({kCreateRecords, kModifyRecords}) ? kChangeRecords : 0) |
            (may({kCreateCategories, kModifyCategories, kDeleteCategories}) ? kChangeCategories : 0) |
            (may({kTransferAssets}) ? 0 : kNoTransfer) | (may({kDeleteRecords}) ? 0 : kNoDeleting);
  return true;
}

bool CAuthenticator::getUserFieldString(const CXString& name, const GUID& field, bool* exists, CXString* value) {
  return readUserField(name, field, exists, [&](PackView stored) {
    const auto text = stored.asString();
    if (text) *value = *text;
    return text.has_value();
  });
}

bool CAuthenticator::getUserFieldLong(const CXString& name, const GUID& field, bool* exists, int32_t* value) {
  return readUserField(name, field, exists, [&](PackView stored) {
    const auto number = stored.isRecord() ? stored.getLong(0) : stored.as<int32_t>();
    if (number) *value = *number;
    return number.has_value();
  });
}

bool CAuthenticator::readUserField(const CXString& name, const GUID& field, bool* exists,
                                   const std::function<bool(PackView)>& read) {
  const AsServer server;
  const auto user = findUser(loginNameFor(name));
  *exists = false;
  if (!user) return false;
  for (const PackItem& definition : user->rights->definitions()) {
    if (definition.value.getGUID(kFieldGUID) != field) continue;
    const PackView value = user->rights->values()[definition.key];
    *exists = static_cast<bool>(value);
    return !*exists || read(value) || reportError(AccessError::kBadArgument);
  }
  return true;
}
