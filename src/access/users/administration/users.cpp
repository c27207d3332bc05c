#include "access/catalog/record_values.h"
#include "access/users/administration/default_picture.h"
#include "access/users/administration/names.h"
#include "access/users/administration/user_administration.h"
#include "access/users/administration/user_packs.h"
#include "access/users/as_server.h"
#include "access/users/password_value.h"
#include "access/users/role_tree.h"
#include "access/users/user_error.h"
#include "access/users/user_keys.h"
#include "access/users/user_rights.h"
#include "base/security/passwords.h"
#include "base/time/time_value.h"
#include "base/values/pack_access.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/users/permission_names.h"

using namespace user_field_uid;
using namespace user_packs;

namespace {

bool noteUserID(IDatabase* users, const CXString& id) {
  auto tree = RoleTree::load(users);
  return tree && tree->noteFormer(role_node::kFormerUsers, id);
}

/// The first one free of "ann", "ann 2", "ann 3" and so on: another user may have had the name once.
std::optional<CXString> findFreeUserID(CAuthenticator& authenticator, const PermissionTree& tree,
                                       const CXString& name) {
  CXString id = name;
  for (int32_t number = 2;; ++number) {
    const auto taken = authenticator.findAlike(kUserID, id, std::nullopt);
    if (!taken) return std::nullopt;
    if (taken->isEmpty() && !tree.isFormer(role_node::kFormerUsers, id)) return id;
    id = name + u" " + CXString::fromNumber(number);
  }
}

bool putDefaultPicture(const UserFields& fields, IRecord* user) {
  const auto field = fields.idOf(record_field_uid::kThumbnail);
  if (!field) return true;
  CInterfacePtr<IPixmap> picture;
  if (FAILED(
          componentsFactory()->newPixmapFromJPEG(kDefaultUserPicture, std::size(kDefaultUserPicture), picture.out()))) {
    return false;
  }
  const auto stored = record_values::storedForm(picture);
  return stored && SUCCEEDED(user->putBytes(*field, stored->data(), static_cast<int32_t>(stored->size())));
}

bool putText(const UserFields& fields, IRecord* user, const GUID& guid, const CXString& text) {
  const auto field = fields.idOf(guid);
  return !field || SUCCEEDED(user->putString(*field, text));
}

enum class PasswordForm { kTyped, kStored };

/// The changes to one user's record that a pack asks for. They are checked before anything is stored.
class UserChange {
 public:
  /// `known` is the pack that has been changed, if that is known. What is the same in both stays as it is stored.
  UserChange(CAuthenticator& authenticator, const UserFields& fields, const PermissionTree& tree, IRecord* user,
             PackView known)
      : authenticator_(authenticator), fields_(fields), tree_(tree), user_(user), known_(known) {
    user->getRecordID(&id_);
  }

  bool read(PackView pack, PasswordForm passwords) {
    const PackView values = pack[user_pack_key::kFieldValues];
    const PackView roles = pack[user_context_key::kRoleNames];
    if (!change_ || !values.isList() || !roles.isList()) return fail(AccessError::kBadArgument);
    return saveUserFieldValues(values, passwords) && saveUserRoles(roles);
  }

  bool store() const { return SUCCEEDED(fields_.table().table->updateRecord(id_, change_)); }

  /// Those that the user has got or lost.
  const std::vector<CXString>& changedRoles() const { return changedRoles_; }

 private:
  /// These stay when the pack does not mention them: without them nobody, or anybody, could log on as the user.
  static bool staysUnlessReplaced(const GUID& field) {
    return field == kLoginName || field == kPassword || field == kUserID;
  }

  PackView knownValueOf(const GUID& field) const {
    for (const PackItem& item : known_[user_pack_key::kFieldValues]) {
      if (item.value.getGUID(user_pack_key::kField) == field) return item.value[user_pack_key::kValue];
    }
    return {};
  }

  bool isUnchanged(const GUID& field, PackView value) const {
    return known_ && std::ranges::equal(knownValueOf(field).bytes(), value.bytes());
  }

  bool saveUserFieldValues(PackView values, PasswordForm passwords) {
    for (const PackItem& item : values) {
      if (!readItem(item.value, passwords)) return false;
    }
    return clearOthers();
  }

  bool readItem(PackView item, PasswordForm passwords) {
    const auto guid = item.getGUID(user_pack_key::kField);
    const FieldDescription* field = guid ? fields_.find(*guid) : nullptr;
    if (!field || !UserFields::isExposed(*field)) return fail(AccessError::kFieldNotFound);
    const PackView value = item[user_pack_key::kValue];
    if (!value && staysUnlessReplaced(field->guid)) return true;
    mentioned_.push_back(field->id);
    if (isUnchanged(field->guid, value)) return true;
    if (!value) return SUCCEEDED(change_->setUndefined(field->id));
    if (field->guid == kPassword && passwords == PasswordForm::kTyped) return readPassword(value, field->id);
    if (field->guid == kPasswordChanged && hasNewPassword_) return true;
    return readValue(value, *field, change_) &&
           ((field->guid != kLoginName && field->guid != kUserID) || isFree(*field, value));
  }

  bool readPassword(PackView value, int32_t field) {
    const auto password = value.asString();
    const auto changed = fields_.idOf(kPasswordChanged);
    const auto name = loginNameOf(fields_, user_);
    // The server asks its settings for that one, not the user's record.
    if (name && isAdministratorName(*name)) return fail(UserError::kAdministratorsPassword, *name);
    CXString digest;
    hasNewPassword_ = true;
    if (changed) mentioned_.push_back(*changed);
    return password && uscHashString(*password, kHashGuard, &digest) && SUCCEEDED(change_->putString(field, digest)) &&
           (!changed || SUCCEEDED(change_->putLong(*changed, static_cast<int32_t>(oiuCurrentTime()))));
  }

  /// What the user has already may stay, also beside a name that is much like it.
  bool isFree(const FieldDescription& field, PackView value) {
    const CXString name = value.asString().value_or(u"");
    CXString present;
    if (!checkName(name)) return false;
    if (record_values::has(user_, field.id) && SUCCEEDED(user_->getString(field.id, &present)) && present == name) {
      return true;
    }
    const auto other = authenticator_.findAlike(field.guid, name, id_);
    return other && (other->isEmpty() || reportError(UserError::kUserExists, *other));
  }

  bool clearOthers() {
    return std::ranges::all_of(fields_.all(), [&](const FieldDescription& field) {
      return !UserFields::isExposed(field) || staysUnlessReplaced(field.guid) ||
             std::ranges::count(mentioned_, field.id) != 0 || !record_values::has(user_, field.id) ||
             isUnchanged(field.guid, {}) || SUCCEEDED(change_->setUndefined(field.id));
    });
  }

  /// Names that are no roles are passed over.
  std::optional<std::vector<int32_t>> rolesNamed(PackView names) const {
    std::vector<int32_t> roles;
    for (const PackItem& name : names) {
      const auto text = name.value.asString();
      if (!text) return fail(AccessError::kBadArgument), std::nullopt;
      const auto role = tree_.findRole(*text);
      if (role && std::ranges::count(roles, *role) == 0) roles.push_back(*role);
    }
    return roles;
  }

  bool saveUserRoles(PackView names) {
    const auto present = CAuthenticator::getRecordCategories(user_);
    const auto named = rolesNamed(names);
    const auto known = rolesNamed(known_[user_context_key::kRoleNames]);
    if (!present || !named || !known) return false;
    std::vector<int32_t> wanted = *named;
    if (known_) {
      const auto holds = [](const std::vector<int32_t>& roles, int32_t role) {
        return std::ranges::count(roles, role) != 0;
      };
      wanted = *present;
      std::erase_if(wanted, [&](int32_t role) { return holds(*known, role) && !holds(*named, role); });
      std::ranges::copy_if(*named, std::back_inserter(wanted),
                           [&](int32_t role) { return !holds(*known, role) && !holds(*present, role); });
    }
    const auto noteMissing = [&](const std::vector<int32_t>& from, const std::vector<int32_t>& in) {
      for (const int32_t role : from) {
        if (tree_.isRole(role) && std::ranges::count(in, role) == 0) changedRoles_.push_back(tree_.nameOf(role));
      }
    };
    noteMissing(*present, wanted);
    noteMissing(wanted, *present);
    return *present == wanted || CAuthenticator::writeRecordCategories(change_, wanted);
  }

  CAuthenticator& authenticator_;
  const UserFields& fields_;
  const PermissionTree& tree_;
  IRecord* const user_;
  const PackView known_;
  int32_t id_ = 0;
  const CInterfacePtr<IRecord> change_ = newRecord();
  std::vector<int32_t> mentioned_;
  std::vector<CXString> changedRoles_;
  bool hasNewPassword_ = false;
};

CInterfacePtr<IRecord> requireUser(CAuthenticator& authenticator, const CXString& name) {
  const auto user = authenticator.findUserRecord(name);
  if (user && !*user) fail(UserError::kUserNotFound, name);
  return user.value_or(nullptr);
}

bool storeUser(CAuthenticator& authenticator, const CXString& name, PackView pack, PasswordForm passwords,
               PackView known = {}) {
  const auto fields = authenticator.fields();
  const auto tree = authenticator.tree();
  const auto user = fields && tree ? requireUser(authenticator, name) : nullptr;
  if (!user) return false;
  UserChange change(authenticator, *fields, *tree, user, known);
  if (!change.read(pack, passwords) || !change.store()) return false;
  authenticator.announceUserUpdated(name);
  for (const CXString& role : change.changedRoles()) {
    authenticator.listeners().notify(&INotifyAuthenticator::roleUpdated, role);
  }
  return true;
}

/// Passwords are in no pack that a client reads.
std::optional<Pack> withoutPassword(PackView user) {
  Pack pack = Pack::copyOf(user);
  Pack values = Pack::list();
  for (const PackItem& item : user[user_pack_key::kFieldValues]) {
    if (item.value.getGUID(user_pack_key::kField) != kPassword && !values.appendPack(item.value)) return std::nullopt;
  }
  return pack.putPack(user_pack_key::kFieldValues, values) ? std::optional(std::move(pack)) : std::nullopt;
}

/// In simple mode a user and the role of that name come and go together, and the user is what fails.
template <class Change>
bool silently(const Change& change) {
  const ErrorSilencer theUserIsWhatFails;
  return SUCCEEDED(change());
}

HRESULT handOut(const std::optional<Pack>& pack, IPack** result) {
  return pack ? newPack(pack->bytes()).handOut(result) : E_FAIL;
}

}  // namespace

// ---- Questions

HRESULT UserAdministration::getUserNamesPack(IPack** names) {
  const AsServer server;
  const auto fields = authenticator_->fields();
  const auto field = fields ? fields->idOf(kLoginName) : std::nullopt;
  Pack list = Pack::list();
  const bool listed = field && forEachUser(*fields, everybody(), {*field}, [&](IRecord* user) {
                        const auto name = loginNameOf(*fields, user);
                        return name && list.appendString(*name);
                      });
  return listed ? handOut(std::move(list), names) : E_FAIL;
}

HRESULT UserAdministration::getUsersPack(IPack** users) {
  const AsServer server;
  const auto fields = authenticator_->fields();
  const auto tree = authenticator_->tree();
  Pack list = Pack::list();
  const bool listed = fields && tree && forEachUser(*fields, everybody(), fields->exposedIDs(), [&](IRecord* user) {
                        const auto name = loginNameOf(*fields, user);
                        const auto pack =
                            name ? packUser(*fields, *tree, user, *name, Passwords::kLeftOut) : std::nullopt;
                        if (pack) knownUsers_.put(*name, *pack);
                        return pack && list.appendPack(*pack);
                      });
  return listed ? handOut(std::move(list), users) : E_FAIL;
}

HRESULT UserAdministration::getUsersFieldValuesPack(IPack* request, IPack** values) {
  const AsServer server;
  const auto fields = authenticator_->fields();
  const packs::LockedBytes locked(request);
  if (!locked.view().isList()) return fail(AccessError::kBadArgument);
  if (!fields) return E_FAIL;
  std::vector<const FieldDescription*> wanted;
  std::vector<int32_t> ids;
  if (const auto name = fields->idOf(kLoginName)) ids.push_back(*name);
  for (const PackItem& item : locked.view()) {
    const auto guid = item.value.as<GUID>();
    if (!guid) return fail(AccessError::kBadArgument);
    const FieldDescription* field = fields->find(*guid);
    if (!field || !UserFields::isExposed(*field) || *guid == kPassword || std::ranges::count(wanted, field) != 0)
      continue;
    wanted.push_back(field);
    ids.push_back(field->id);
  }
  Pack list = Pack::list();
  const bool listed = forEachUser(*fields, everybody(), ids, [&](IRecord* user) {
    const auto name = loginNameOf(*fields, user);
    const auto found = getUserFieldValues(user, wanted);
    Pack pack = Pack::record();
    return name && found && pack.putString(user_context_key::kLoginName, *name) &&
           pack.putPack(user_pack_key::kFieldValues, *found) && list.appendPack(pack);
  });
  return listed ? handOut(std::move(list), values) : E_FAIL;
}

HRESULT UserAdministration::getUserPack(const CXString& loginName, IPack** user) {
  const AsServer server;
  const auto fields = authenticator_->fields();
  const auto tree = authenticator_->tree();
  const auto record = fields && tree ? requireUser(*authenticator_, loginName) : nullptr;
  const auto pack = record ? packUser(*fields, *tree, record, loginName, Passwords::kLeftOut) : std::nullopt;
  if (!pack) return E_FAIL;
  knownUsers_.put(loginName, *pack);
  return newPack(pack->bytes()).handOut(user);
}

HRESULT UserAdministration::isSimpleMode(bool* simple) {
  const AsServer server;
  const auto tree = authenticator_->tree();
  if (!tree) return E_FAIL;
  *simple = tree->isSimpleMode();
  return S_OK;
}

HRESULT UserAdministration::isUserAdmin(const CXString& loginName, bool* administrator) {
  return hasPermission(loginName, nullptr, permission::kUserAdmin, administrator);
}

HRESULT UserAdministration::hasPermission(const CXString& loginName, const CXString* catalog,
                                          const CXString& permission, bool* granted) {
  return toResult(authenticator_->hasPermission(loginName, catalog, permission, granted));
}

// ---- Changes

HRESULT UserAdministration::createUser(const CXString& loginName, IPack** user) {
  const AsServer server;
  const std::scoped_lock guard(authenticator_->changeLock());
  const auto fields = authenticator_->fields();
  const auto tree = authenticator_->tree();
  if (!fields || !tree || !checkName(loginName)) return E_FAIL;
  const auto existing = authenticator_->findAlike(kLoginName, loginName, std::nullopt);
  if (!existing) return E_FAIL;
  if (!existing->isEmpty()) return fail(UserError::kUserExists, *existing);
  const auto id = findFreeUserID(*authenticator_, *tree, loginName);
  const auto record = newRecord();
  if (!id || !record || !putText(*fields, record, kLoginName, loginName) ||
      !putText(*fields, record, kPassword, kNoPassword) || !putText(*fields, record, kUserID, *id) ||
      !putDefaultPicture(*fields, record)) {
    return E_FAIL;
  }

  if (tree->isSimpleMode()) {
    if (tree->findRole(loginName) || !silently([&] { return createRole(loginName, nullptr); })) {
      return fail(UserError::kUserExists, loginName);
    }
    const auto changed = authenticator_->tree();
    const auto role = changed ? changed->findRole(loginName) : std::nullopt;
    if (!role || !CAuthenticator::writeRecordCategories(record, {*role})) return E_FAIL;
  }
  int32_t recordID = 0;
  if (FAILED(fields->table().table->addRecord(record, &recordID))) return E_FAIL;
  {
    // Now, as administrators also delete users in the catalog itself.
    const ErrorSilencer theUserIsThere;
    noteUserID(authenticator_->users(), *id);
  }
  knownUsers_.forget(loginName);
  authenticator_->announceUserAdded(loginName);
  return user ? getUserPack(loginName, user) : S_OK;
}

HRESULT UserAdministration::saveUser(const CXString& loginName, IPack* user) {
  const AsServer server;
  const std::scoped_lock guard(authenticator_->changeLock());
  const auto plain = packs::clone(user);
  if (!plain || !unscramblePasswordValue(plain)) return E_FAIL;
  const packs::LockedBytes wanted(plain);
  const auto known = knownUsers_.find(loginName);
  if (!storeUser(*authenticator_, loginName, wanted.view(), PasswordForm::kTyped, known ? known->view() : PackView())) {
    return E_FAIL;
  }
  const auto saved = withoutPassword(wanted.view());
  saved ? knownUsers_.put(loginName, *saved) : knownUsers_.forget(loginName);
  return S_OK;
}

HRESULT UserAdministration::deleteUser(const CXString& loginName) {
  const AsServer server;
  const std::scoped_lock guard(authenticator_->changeLock());
  const auto fields = authenticator_->fields();
  const auto tree = authenticator_->tree();
  const auto user = fields && tree ? requireUser(*authenticator_, loginName) : nullptr;
  const auto key = user ? authenticator_->userKeyOf(user) : std::nullopt;
  int32_t id = 0;
  if (!key || FAILED(user->getRecordID(&id))) return E_FAIL;
  const auto principal = key->isEmpty() ? std::nullopt : parsePrincipalKey(*key);
  {
    const ErrorSilencer whoIsToGoMustGo;
    if (principal) noteUserID(authenticator_->users(), principal->id);
  }
  if (tree->isSimpleMode() && !silently([&] { return deleteRole(loginName); })) {
    return fail(UserError::kUserNotFound, loginName);
  }
  if (FAILED(fields->table().table->deleteRecord(id))) return E_FAIL;
  authenticator_->announceUserDeleted(loginName, *key);
  return S_OK;
}

HRESULT UserAdministration::duplicateUser(const CXString& sourceName, const CXString& newName, IPack** user) {
  const AsServer server;
  const std::scoped_lock guard(authenticator_->changeLock());
  const auto fields = authenticator_->fields();
  const auto tree = authenticator_->tree();
  const auto source = fields && tree ? requireUser(*authenticator_, sourceName) : nullptr;
  const auto sourceKey = source ? authenticator_->userKeyOf(source) : std::nullopt;
  if (!sourceKey) return E_FAIL;

  auto copied = administeredFields(*fields, Passwords::kAsDigests);
  std::erase_if(copied,
                [](const FieldDescription* field) { return field->guid == kLoginName || field->guid == kUserID; });
  const auto values = getUserFieldValues(source, copied);
  auto pack = packUser(*fields, *tree, source, newName, Passwords::kLeftOut);
  if (!values || !pack || !pack->putPack(user_pack_key::kFieldValues, *values)) return E_FAIL;

  CInterfacePtr<IPack> ownRole;
  const bool isSimple = tree->isSimpleMode();
  Pack ownRoleName = Pack::list();
  if (isSimple &&
      (FAILED(getRolePack(sourceName, ownRole.out())) || FAILED(ownRole->recDeleteItem(role_pack_key::kUserNames)) ||
       !ownRoleName.appendString(newName) || !pack->putPack(user_context_key::kRoleNames, ownRoleName))) {
    return E_FAIL;
  }
  if (FAILED(createUser(newName, nullptr)) || (isSimple && FAILED(saveRole(newName, ownRole))) ||
      !storeUser(*authenticator_, newName, *pack, PasswordForm::kStored)) {
    return E_FAIL;
  }
  const auto copy = requireUser(*authenticator_, newName);
  const auto newKey = copy ? authenticator_->userKeyOf(copy) : std::nullopt;
  const auto options = queryInterface<IOptionsMgr5>(authenticator_->options());
  if (!newKey || (options && !sourceKey->isEmpty() && FAILED(options->copyUserOptions(*sourceKey, *newKey)))) {
    return E_FAIL;
  }
  return user ? getUserPack(newName, user) : S_OK;
}

HRESULT UserAdministration::setAdvancedMode() {
  const AsServer server;
  const std::scoped_lock guard(authenticator_->changeLock());
  const auto tree = authenticator_->tree();
  if (!tree) return E_FAIL;
  const auto mark = tree->simpleModeMark();
  const auto categories = authenticator_->users().as<IDBCategories>();
  return !mark ? S_OK : categories ? categories->deleteCategory(*mark) : E_FAIL;
}

// ---- Listeners

HRESULT UserAdministration::addListener(const IID& iid, IUnknown* listener) {
  return addListenerTo(iid, listener, authenticator_->listeners());
}

HRESULT UserAdministration::removeListener(IUnknown* listener) {
  return authenticator_->listeners().removeListener(listener);
}
