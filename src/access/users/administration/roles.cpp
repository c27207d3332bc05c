/*
 * Reads and changes the roles of a server, each of which is a category in the users' catalog that
 * a user has when his record is linked to it. Reads go through RoleSource, which gathers the
 * catalog, the fields and the tree once and turns a role into a pack; that pack goes to the client
 * and into knownRoles_ as the state the client has seen. saveRole compares what comes back with
 * that state: RoleChange handles the grants, changeUsers the members. Changes hold the
 * authenticator's changeLock from the first check to the announcement, which comes after storing.
 */
#include "access/users/administration/names.h"
#include "access/users/administration/role_change.h"
#include "access/users/administration/user_administration.h"
#include "access/users/administration/user_packs.h"
#include "access/users/as_server.h"
#include "access/users/user_error.h"
#include "access/users/user_keys.h"
#include "access/users/user_rights.h"
#include "base/text/case_folding.h"
#include "base/values/pack_access.h"

using namespace role_pack_key;
using user_packs::loginNameOf;

namespace {

/// Visits the role's users with their login names and categories.
bool forEachUserOf(const UserFields& fields, int32_t role, const std::function<bool(IRecord*)>& visit) {
  // The link condition narrows the records to those in the role's category. A missing login name
  // field, a query that cannot be built and a visitor that answers false all give false, so false
  // may also mean that some users were visited.
  const auto name = fields.idOf(user_field_uid::kLoginName);
  const auto query = newQuery(table_name::kAssetRecords);
  return name && query &&
         SUCCEEDED(query->addLinkCondition(Combination::kAnd, nullptr, table_name::kCategories,
                                           table_name::kRecordCategoryRelations, QueryOperator::kEqual, role, nullptr,
                                           0)) &&
         user_packs::forEachUser(fields, query, {*name}, visit);
}

/// What roles are read from.
struct RoleSource {
  static std::optional<RoleSource> open(CAuthenticator& authenticator) {
    RoleSource source{.users = authenticator.users(), .userFields = authenticator.fields()};
    // Each step runs only if the one before gave something, so the single test of the role fields
    // below also covers missing user fields and a missing tree.
    source.tree = source.userFields ? authenticator.tree() : nullptr;
    const auto fields = source.tree ? RoleFields::load(source.users) : std::nullopt;
    if (!fields) return std::nullopt;
    source.fields = *fields;
    return source;
  }

  // Reports an unknown name itself, so callers just pass on the empty answer.
  std::optional<int32_t> find(const CXString& name) const {
    const auto role = tree->findRole(name);
    if (!role) fail(UserError::kRoleNotFound, name);
    return role;
  }

  bool load(int32_t role, CRoleProperties* properties) const {
    return properties->load(*tree, fields, role, users, false);
  }

  // One part that fails drops the whole pack. A half-filled one would be remembered as what the
  // client has read, and the next save would compare against it.
  std::optional<Pack> pack(int32_t role) const {
    CRoleProperties properties;
    Pack pack = Pack::record();
    if (!load(role, &properties) || !pack.putString(kName, tree->nameOf(role)) || !putCatalogs(properties, pack) ||
        !putGrants(properties, pack)) {
      return std::nullopt;
    }
    const auto names = listRoleUserNames(role);
    return names && pack.putPack(kUserNames, *names) ? std::optional(std::move(pack)) : std::nullopt;
  }

  std::optional<Pack> listRoleUserNames(int32_t role) const {
    Pack names = Pack::list();
    const bool listed = forEachUserOf(*userFields, role, [&](IRecord* user) {
      const auto name = loginNameOf(*userFields, user);
      return name && names.appendString(*name);
    });
    return listed ? std::optional(std::move(names)) : std::nullopt;
  }

  CInterfacePtr<IDatabase> users;
  std::shared_ptr<const UserFields> userFields;
  std::shared_ptr<const PermissionTree> tree;
  RoleFields fields;

 private:
  // A role without catalogs gets no list at all rather than an empty one, and that counts as
  // success.
  static bool putCatalogs(const CRoleProperties& role, Pack& pack) {
    Pack names = Pack::list();
    return role.catalogs().empty() ||
           (std::ranges::all_of(role.catalogs(), [&](const CXString& name) { return names.appendString(name); }) &&
            pack.putPack(kCatalogs, names));
  }

  static bool putGrants(const CRoleProperties& role, Pack& pack) {
    // The bytes stay locked until putPack has returned, because the temporary lives to the end of
    // the full expression. A null value fails.
    const auto put = [&](FourCC key, IPack* value) {
      return value && pack.putPack(key, packs::LockedBytes(value).view());
    };
    return std::ranges::all_of(grant::kKinds,
                               [&](const grant::Kind& kind) {
                                 const CNamedStringIDList& list = role.grants.at(kind.key);
                                 CInterfacePtr<IPack> granted;
                                 return CCachedProperties::buildProperties(list.names(), &list.globalIDs(),
                                                                           kind.perCatalog ? &list.catalogs() : nullptr,
                                                                           granted.out()) &&
                                        put(kind.key, granted);
                               }) &&
           put(user_context_key::kLiveQueries, role.liveQueries.toPack());
  }
};

/// Gives the role to exactly the named users. Names that nobody has are passed over. Of those that the client has read,
/// if it has, the ones that it names again stay as they are, and so do those that it has never seen there.
bool changeUsers(CAuthenticator& authenticator, int32_t role, std::vector<CXString> wanted,
                 const std::optional<std::vector<CXString>>& known) {
  // Suppose the client has read A and B, sends A and C, and the role is now held by B and D. B
  // loses it, D keeps it as the client has never seen him there, A stays without it because
  // somebody has taken it from him since, and C gets it. Without `known`, whoever is not wanted
  // loses the role and all who are wanted get it.
  const auto fields = authenticator.fields();
  if (!fields) return false;
  std::vector<CXString> changed;
  // Updates the record with its categories alone, and writes nothing when the user already stands
  // as asked, so that he is not announced either.
  const auto store = [&](IRecord* user, const CXString& name, bool hasRole) {
    auto categories = CAuthenticator::getRecordCategories(user);
    const auto change = newRecord();
    int32_t id = 0;
    if (!categories || !change || FAILED(user->getRecordID(&id))) return false;
    if (hasRole == (std::ranges::count(*categories, role) != 0)) return true;
    hasRole ? categories->push_back(role) : static_cast<void>(std::erase(*categories, role));
    changed.push_back(name);
    return CAuthenticator::writeRecordCategories(change, *categories) &&
           SUCCEEDED(fields->table().table->updateRecord(id, change));
  };
  const bool taken = forEachUserOf(*fields, role, [&](IRecord* user) {
    const auto name = loginNameOf(*fields, user);
    if (!name) return false;
    const auto isHis = [&](const CXString& other) { return other.equals(*name, kCompareIgnoreCase); };
    // The erase comes first for its effect: it strikes the names that already have the role, so
    // that `wanted` ends up with those who lack it. A user who was not on the list keeps the role
    // if the client never saw him there, and loses it otherwise.
    return std::erase_if(wanted, isHis) != 0 || (known && std::ranges::none_of(*known, isHis)) ||
           store(user, *name, false);
  });
  if (known) {
    // A name that is still on the list although the client has read it there lost the role
    // afterwards. Giving it back would undo what somebody else has done.
    std::erase_if(wanted, [&](const CXString& name) {
      return std::ranges::any_of(*known, [&](const CXString& other) { return other.equals(name, kCompareIgnoreCase); });
    });
  }
  const bool given = taken && std::ranges::all_of(wanted, [&](const CXString& name) {
                       const auto user = authenticator.findUserRecord(name);
                       // An empty answer is a failure and ends the loop, while a null record means
                       // that nobody has the name.
                       return user && (!*user || store(*user, name, true));
                     });
  // Runs after a failure too, since the users written before it stay changed.
  for (const CXString& name : changed) authenticator.announceUserUpdated(name);
  return given;
}

std::optional<std::vector<CXString>> readNames(PackView list) {
  std::vector<CXString> names;
  for (const PackItem& item : list) {
    const auto name = item.value.asString();
    // A single entry that is no text refuses the whole list. Skipping it would make the list look
    // shorter, and changeUsers would take the role from the user it stood for.
    if (!name) return fail(AccessError::kBadArgument), std::nullopt;
    names.emplace_back(*name);
  }
  return names;
}

/// Whether no other role has the name or one that differs only in case or accents, which the permissions of records do
/// not tell apart.
bool checkFree(const PermissionTree& tree, const CXString& name, std::optional<int32_t> ownRole = std::nullopt) {
  // With a role called editors, neither Editors nor éditors is free. A rename passes the role's
  // own ID, which lets editors become Editors; for a new role `ownRole` is empty and equals no ID,
  // so every role counts.
  const auto alike = std::ranges::find_if(tree.roles(), [&](int32_t role) {
    return role != ownRole && text::compareStripUpper(tree.nameOf(role), name) == 0;
  });
  return alike == tree.roles().end() || reportError(UserError::kRoleExists, tree.nameOf(*alike));
}

/// What the key of a new role names: another role may have had the name once, and keeps its records.
CXString freeKeyName(const PermissionTree& tree, const CXString& name) {
  CXString key = name;
  // Tries the plain name first, then for instance Editors 2 and Editors 3, until neither a present
  // role nor a former one has the key.
  for (int32_t number = 2; tree.findRoleByKeyName(key) || tree.isFormer(role_node::kFormerRoles, key); ++number) {
    key = name + u" " + CXString::fromNumber(number);
  }
  return key;
}

bool storeKeyName(RoleTree& tree, int32_t role, const CXString& name) {
  // The key is itself the name of a node, which sits below a key node of the role.
  const auto key = tree.ensure(role, role_node::kKey);
  return key && tree.ensure(*key, name);
}

HRESULT handOut(const std::optional<Pack>& pack, IPack** result) {
  return pack ? newPack(pack->bytes()).handOut(result) : E_FAIL;
}

}  // namespace

HRESULT UserAdministration::getRoleNamesPack(IPack** names) {
  const AsServer server;
  const auto tree = authenticator_->tree();
  Pack list = Pack::list();
  const bool listed =
      tree && std::ranges::all_of(tree->roles(), [&](int32_t role) { return list.appendString(tree->nameOf(role)); });
  return listed ? handOut(std::move(list), names) : E_FAIL;
}

HRESULT UserAdministration::getRolesPack(IPack** roles) {
  const AsServer server;
  const auto source = RoleSource::open(*authenticator_);
  Pack list = Pack::list();
  const bool listed = source && std::ranges::all_of(source->tree->roles(), [&](int32_t role) {
                        const auto pack = source->pack(role);
                        // Kept under the role's name, where saveRole looks for what this client
                        // has read.
                        if (pack) knownRoles_.put(source->tree->nameOf(role), *pack);
                        return pack && list.appendPack(*pack);
                      });
  return listed ? handOut(std::move(list), roles) : E_FAIL;
}

HRESULT UserAdministration::getRolePack(const CXString& roleName, IPack** role) {
  const AsServer server;
  const auto source = RoleSource::open(*authenticator_);
  const auto found = source ? source->find(roleName) : std::nullopt;
  const auto pack = found ? source->pack(*found) : std::nullopt;
  if (!pack) return E_FAIL;
  knownRoles_.put(roleName, *pack);
  return newPack(pack->bytes()).handOut(role);
}

HRESULT UserAdministration::createRole(const CXString& roleName, IPack** role) {
  const AsServer server;
  const std::scoped_lock guard(authenticator_->changeLock());
  const auto known = authenticator_->tree();
  // Checked before anything is written. The lock is held already, so no other change can take the
  // name between this check and the new category.
  if (!known || !checkName(roleName) || !checkFree(*known, roleName)) return E_FAIL;
  auto tree = RoleTree::load(authenticator_->users());
  const auto roles = tree ? tree->ensure(kTopLevelCategory, role_node::kRoles) : std::nullopt;
  const CXString key = freeKeyName(*known, roleName);
  const auto created = roles ? tree->ensure(*roles, roleName) : std::nullopt;
  // A key is written only where it differs from the name. Otherwise the role goes by its name
  // until renameRole writes the key down.
  if (!created || (key != roleName && !storeKeyName(*tree, *created, key))) return E_FAIL;
  authenticator_->announceRoleAdded(roleName);
  // The client may still have read an earlier role of this name. Left in place, that pack would
  // pass for the state of the new role, and saveRole would take its grants for stored ones.
  knownRoles_.forget(roleName);
  return role ? getRolePack(roleName, role) : S_OK;
}

HRESULT UserAdministration::saveRole(const CXString& roleName, IPack* role) {
  const AsServer server;
  const std::scoped_lock guard(authenticator_->changeLock());
  const auto source = RoleSource::open(*authenticator_);
  const auto found = source ? source->find(roleName) : std::nullopt;
  CRoleProperties stored;
  CRoleProperties wanted;
  const packs::LockedBytes sent(role);
  const auto userNames = readNames(sent.view()[kUserNames]);
  if (!found || !userNames || !wanted.readFromPack(role)) return E_FAIL;
  // What others have changed since the client has read the role stays.
  const auto known = knownRoles_.find(roleName);
  const auto knownNames = known ? readNames(known->view()[kUserNames]) : std::nullopt;
  // The base of the comparison is the pack that this client has read or last saved. If there is
  // none, it is the catalog's present state, and the save then replaces what the role has.
  if (known ? !stored.readFromPack(newPack(known->bytes())) : !source->load(*found, &stored)) return E_FAIL;

  auto tree = RoleTree::load(source->users);
  if (!tree) return E_FAIL;
  RoleChange change(*tree, *source->tree, source->fields, *found, stored, wanted);
  // The check looks at the whole change before the first entry is stored, so a refusal leaves the
  // role as it was. If applying the grants fails, the users are not touched.
  if (!change.check(findCatalog_)) return E_FAIL;
  const bool changed = change.apply() && changeUsers(*authenticator_, *found, *userNames, knownNames);
  // What was stored before a failure holds.
  authenticator_->announceRoleUpdated(roleName);
  // What was sent is the base of the next save, so a client can save twice without reading in
  // between. After a failure the old base stays.
  if (changed) knownRoles_.put(roleName, sent.view());
  return toResult(changed);
}

HRESULT UserAdministration::deleteRole(const CXString& roleName) {
  const AsServer server;
  const std::scoped_lock guard(authenticator_->changeLock());
  const auto source = RoleSource::open(*authenticator_);
  const auto role = source ? source->find(roleName) : std::nullopt;
  const auto categories = role ? source->users.as<IDBCategories>() : nullptr;
  // A role that is made again under its name gets its records back, but no other one that gets its first name.
  const CXString key = role ? source->tree->keyNameOf(*role) : CXString();
  // The former key is noted before the category goes, so a failure to note it leaves the role in
  // place. For a role made as Editors and renamed to Writers, Editors is noted, and freeKeyName
  // then gives a new role called Editors the key Editors 2. Where key and name agree, nothing is
  // noted.
  auto tree = categories && key != roleName ? RoleTree::load(source->users) : std::nullopt;
  if (!categories || (key != roleName && !(tree && tree->noteFormer(role_node::kFormerRoles, key))) ||
      FAILED(categories->deleteCategory(*role))) {
    return E_FAIL;
  }
  authenticator_->announceRoleDeleted(roleName, makeRoleKey(key));
  return S_OK;
}

HRESULT UserAdministration::renameRole(const CXString& roleName, const CXString& newName) {
  const AsServer server;
  const std::scoped_lock guard(authenticator_->changeLock());
  const auto source = RoleSource::open(*authenticator_);
  const auto role = source ? source->find(roleName) : std::nullopt;
  if (!role || !checkName(newName) || !checkFree(*source->tree, newName, role)) return E_FAIL;
  const auto categories = source->users.as<IDBCategories>();
  auto tree = RoleTree::load(source->users);
  // The records that the role may see go by its key.
  const bool hasKey = !source->tree->kidsOf(*role, role_node::kKey).empty();
  if (!categories || !tree || (!hasKey && !storeKeyName(*tree, *role, roleName)) ||
      FAILED(categories->renameCategory(*role, newName))) {
    return E_FAIL;
  }
  authenticator_->announceRoleRenamed(roleName, newName);
  return S_OK;
}

HRESULT UserAdministration::duplicateRole(const CXString& sourceName, const CXString& newName, IPack** role) {
  const AsServer server;
  // createRole and saveRole take the same lock again on this thread, so it has to be a recursive
  // one.
  const std::scoped_lock guard(authenticator_->changeLock());
  CInterfacePtr<IPack> pack;
  // createRole forgets what the client knew under the new name, so saveRole compares with the
  // catalog, where the role is still empty. It therefore stores all the grants of the source and
  // adds the new role to the source's users.
  if (FAILED(getRolePack(sourceName, pack.out())) || FAILED(createRole(newName, nullptr)) ||
      FAILED(saveRole(newName, pack))) {
    return E_FAIL;
  }
  return role ? getRolePack(newName, role) : S_OK;
}
