#include "access/users/authenticator.h"

#include "access/catalog/record_values.h"
#include "access/notify/listening.h"
#include "access/users/as_server.h"
#include "access/users/role_tree.h"
#include "access/users/user_error.h"
#include "access/users/user_keys.h"
#include "base/text/case_folding.h"
#include "base/values/value_objects.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/database/record_browser.h"
#include "platform/com/com_object.h"

// ---- What the users catalog tells. The watches never keep the authenticator alive.

class CAuthenticator::CatalogWatch final : public ComObject<INotifyClosing> {
 public:
  explicit CatalogWatch(std::weak_ptr<CAuthenticator> owner) : owner_(std::move(owner)) {}

  HRESULT hasClosed() override {
    if (const auto owner = owner_.lock()) owner->close();
    return S_OK;
  }

 private:
  const std::weak_ptr<CAuthenticator> owner_;
};

class CAuthenticator::TableWatch final : public ComObject<INotifyTableLayout, INotifyTableRecords> {
 public:
  TableWatch(std::weak_ptr<CAuthenticator> owner, bool holdsUsers)
      : owner_(std::move(owner)), holdsUsers_(holdsUsers) {}

  HRESULT fieldAdded(int32_t) override { return layoutChanged(); }
  HRESULT fieldUpdated(int32_t) override { return layoutChanged(); }
  HRESULT fieldDeleted(int32_t) override { return layoutChanged(); }
  HRESULT recordAdded(int32_t id) override { return recordChanged(id); }
  HRESULT recordUpdated(int32_t id) override { return recordChanged(id); }
  HRESULT recordDeleted(int32_t id) override { return recordChanged(id); }

 private:
  HRESULT layoutChanged() {
    if (const auto owner = owner_.lock()) holdsUsers_ ? owner->invalidateFieldCache() : owner->dropRoles();
    return S_OK;
  }

  HRESULT recordChanged(int32_t id) {
    if (const auto owner = owner_.lock()) holdsUsers_ ? owner->known_.dropRecord(id) : owner->rolesChanged();
    return S_OK;
  }

  const std::weak_ptr<CAuthenticator> owner_;
  const bool holdsUsers_;
};

/// A connection lasts as long as its password, whichever way an administrator replaces that.
class CAuthenticator::PasswordWatch final : public ComObject<INotifyTableRecordsInternal> {
 public:
  PasswordWatch(std::weak_ptr<CAuthenticator> owner, std::optional<int32_t> field)
      : owner_(std::move(owner)), field_(field) {}

  HRESULT recordAdded(int32_t, IRecord*, IPack*) override { return S_OK; }
  HRESULT recordUpdated(int32_t id, IRecord* before, IRecord* after, IPack*) override {
    const auto owner = owner_.lock();
    if (owner && textIn(before) != textIn(after)) owner->passwordChanged(id);
    return S_OK;
  }
  HRESULT recordDeleted(int32_t, IRecord*, IPack*) override { return S_OK; }

 private:
  CXString textIn(IRecord* user) const {
    const ErrorSilencer theChangeIsStored;
    CXString text;
    if (field_ && record_values::has(user, *field_)) user->getString(*field_, &text);
    return text;
  }

  const std::weak_ptr<CAuthenticator> owner_;
  const std::optional<int32_t> field_;
};

// ---- Binding

CAuthenticator::CAuthenticator(const CServerPlugIns& plugIns, IOptionsMgr* options)
    : plugIns_(plugIns), options_(options) {}

CAuthenticator::~CAuthenticator() { close(); }

bool CAuthenticator::openUsersCatalog(IDatabase* users) {
  const AsServer server;
  close();
  if (!users) return fail(AccessError::kBadArgument);
  users_.set(users);
  if (fields() && tree() && createRoleFolders() && listen(users)) {
    isAwaited_ = false;
    return true;
  }
  close();
  return false;
}

void CAuthenticator::close() {
  const auto users = users_.set(nullptr);
  CInterfacePtr<CatalogWatch> catalogWatch;
  CInterfacePtr<TableWatch> userWatch;
  CInterfacePtr<TableWatch> roleWatch;
  CInterfacePtr<PasswordWatch> passwordWatch;
  {
    const std::scoped_lock guard(bindingLock_);
    std::swap(catalogWatch, catalogWatch_);
    std::swap(userWatch, userWatch_);
    std::swap(roleWatch, roleWatch_);
    std::swap(passwordWatch, passwordWatch_);
  }
  if (users && catalogWatch) {
    const ErrorSilencer closedTablesNeedNoGoodbye;
    listening::stop<INotifyClosing>(users, catalogWatch.get());
    for (const auto& [name, watch] :
         {std::pair(table_name::kAssetRecords, userWatch.get()), std::pair(table_name::kCategories, roleWatch.get())}) {
      CInterfacePtr<ITable> table;
      if (SUCCEEDED(users->getTable(name, table.out()))) {
        listening::stop<INotifyTableLayout, INotifyTableRecords>(table, watch);
        if (watch == userWatch.get()) listening::stop<INotifyTableRecordsInternal>(table, passwordWatch.get());
      }
    }
  }
  invalidateFieldCache();
  dropRoles();
}

bool CAuthenticator::listen(IDatabase* users) {
  const auto known = fields();
  if (!known) return false;
  const std::scoped_lock guard(bindingLock_);
  catalogWatch_ = makeObject<CatalogWatch>(weak_from_this());
  userWatch_ = makeObject<TableWatch>(weak_from_this(), true);
  roleWatch_ = makeObject<TableWatch>(weak_from_this(), false);
  passwordWatch_ = makeObject<PasswordWatch>(weak_from_this(), known->idOf(user_field_uid::kPassword));
  CInterfacePtr<ITable> records;
  CInterfacePtr<ITable> categories;
  return SUCCEEDED(users->getTable(table_name::kAssetRecords, records.out())) &&
         SUCCEEDED(users->getTable(table_name::kCategories, categories.out())) &&
         listening::start<INotifyClosing>(users, catalogWatch_.get()) &&
         listening::start<INotifyTableLayout, INotifyTableRecords>(records, userWatch_.get()) &&
         listening::start<INotifyTableRecordsInternal>(records, passwordWatch_.get()) &&
         listening::start<INotifyTableLayout, INotifyTableRecords>(categories, roleWatch_.get());
}

bool CAuthenticator::createRoleFolders() {
  const auto folders = options_.as<IOptionsMgr5>();
  const auto roles = tree();
  return !folders || std::ranges::all_of(roles->roles(), [&](int32_t role) {
    return SUCCEEDED(folders->createRoleFolder(makeRoleKey(roles->keyNameOf(role))));
  });
}

void CAuthenticator::invalidateFieldCache() {
  fields_.drop();
  known_.clear();
}

void CAuthenticator::rolesChanged() {
  if (changesTogether_ == 0) dropRoles();
}

void CAuthenticator::dropRoles() {
  roles_.drop();
  known_.clear();
}

// ---- The catalog's content

CInterfacePtr<IDatabase> CAuthenticator::users() const {
  auto users = users_.get();
  if (!users) fail(AccessError::kNoTarget);
  return users;
}

std::shared_ptr<const UserFields> CAuthenticator::fields() {
  return fields_.get([&] {
    const auto catalog = users();
    return catalog ? UserFields::load(catalog) : nullptr;
  });
}

std::shared_ptr<const RoleBook> CAuthenticator::roles() {
  return roles_.get([&] {
    const auto catalog = users();
    return catalog ? RoleBook::load(catalog) : nullptr;
  });
}

std::shared_ptr<const PermissionTree> CAuthenticator::tree() {
  const auto book = roles();
  return book ? book->tree() : nullptr;
}

CAuthenticator::UserRecord CAuthenticator::findUserRecord(const CXString& loginName) {
  return findRecord(user_field_uid::kLoginName, loginName);
}

CAuthenticator::UserRecord CAuthenticator::findUserRecordByID(const CXString& userID) {
  return findRecord(user_field_uid::kUserID, userID);
}

bool CAuthenticator::forEachAlike(const UserFields& known, int32_t fieldID, const CXString& value,
                                  const std::function<void(int32_t id, const CXString& found)>& visit) {
  const auto query = newQuery(table_name::kAssetRecords);
  const auto read = [&](IRecord* user) {
    CXString found;
    int32_t id = 0;
    if (FAILED(user->getString(fieldID, &found)) || FAILED(user->getRecordID(&id))) return false;
    visit(id, found);
    return true;
  };
  return query &&
         SUCCEEDED(query->addFieldCondition(Combination::kAnd, fieldID, nullptr, QueryOperator::kEqual,
                                            pack_type::kUnicode, value.data(),
                                            static_cast<int32_t>(value.length() * sizeof(char16_t)))) &&
         forEachRecord(known.table().browse(query, {fieldID}), read);
}

std::optional<CXString> CAuthenticator::findAlike(const GUID& field, const CXString& value,
                                                  std::optional<int32_t> ownRecord) {
  const auto known = fields();
  const auto fieldID = known ? known->idOf(field) : std::nullopt;
  if (!known) return std::nullopt;
  CXString other;
  const auto compare = [&](int32_t id, const CXString& found) {
    if (id != ownRecord && text::compareStripUpper(found, value) == 0) other = found;
  };
  return !fieldID || forEachAlike(*known, *fieldID, value, compare) ? std::optional(other) : std::nullopt;
}

CAuthenticator::UserRecord CAuthenticator::findRecord(const GUID& field, const CXString& value) {
  const auto known = fields();
  if (!known) return std::nullopt;
  const auto fieldID = known->idOf(field);
  if (!fieldID || value.isEmpty()) return nullptr;

  std::optional<int32_t> id;
  const auto choose = [&](int32_t candidate, const CXString& found) {
    if (found == value || (!id && found.equals(value, kCompareIgnoreCase))) id = candidate;
  };
  if (!forEachAlike(*known, *fieldID, value, choose)) return std::nullopt;
  if (!id) return nullptr;

  const auto reader = known->table().table.as<ITableRecordAccess>();
  CInterfacePtr<IRecord> record;
  if (!reader || FAILED(reader->getRecord(*id, newIDList(known->exposedIDs()), record.out()))) return std::nullopt;
  return record;
}

std::optional<std::vector<int32_t>> CAuthenticator::getRecordCategories(IRecord* user) {
  if (!record_values::has(user, pseudo_field::kCategories)) return std::vector<int32_t>();
  const auto stored = record_values::bytes(user, pseudo_field::kCategories);
  if (!stored) return std::nullopt;
  std::vector<int32_t> roles(stored->size() / sizeof(int32_t));
  for (size_t i = 0; i < roles.size(); ++i) {
    roles[i] = loadValue<int32_t>(stored->data() + i * sizeof(int32_t), ByteOrder::kBig);
  }
  return roles;
}

bool CAuthenticator::writeRecordCategories(IRecord* user, std::vector<int32_t> categories) {
  for (int32_t& category : categories) storeValue(&category, category, ByteOrder::kBig);
  return SUCCEEDED(user->putBytes(pseudo_field::kCategories, categories.data(),
                                  static_cast<int32_t>(categories.size() * sizeof(int32_t))));
}

std::optional<CXString> CAuthenticator::userKeyOf(IRecord* user) {
  const auto known = fields();
  if (!known) return std::nullopt;
  const auto field = known->idOf(user_field_uid::kUserID);
  CXString id;
  if (field && record_values::has(user, *field) && FAILED(user->getString(*field, &id))) return std::nullopt;
  return id.isEmpty() ? id : makeUserKey(kBuiltInProvider.classID, id);
}

// ---- Announcements

void CAuthenticator::announceFieldAdded(const GUID& field) {
  invalidateFieldCache();
  listeners_.notify(&INotifyAuthenticator::fieldAdded, field);
}

void CAuthenticator::announceFieldUpdated(const GUID& field) {
  invalidateFieldCache();
  listeners_.notify(&INotifyAuthenticator::fieldUpdated, field);
}

void CAuthenticator::announceFieldDeleted(const GUID& field) {
  invalidateFieldCache();
  listeners_.notify(&INotifyAuthenticator::fieldDeleted, field);
}

void CAuthenticator::announceUserAdded(const CXString& loginName) {
  known_.drop(loginName);
  listeners_.notify(&INotifyAuthenticator::userAdded, loginName);
}

void CAuthenticator::announceUserUpdated(const CXString& loginName) {
  known_.drop(loginName);
  listeners_.notify(&INotifyAuthenticator::userUpdated, loginName);
}

void CAuthenticator::announceUserDeleted(const CXString& loginName, const CXString& userKey) {
  known_.drop(loginName);
  listeners_.notify(&INotifyAuthenticator::userDeleted, loginName);
  // Who gets the same name later is somebody else.
  const auto user = userKey.isEmpty() ? std::nullopt : parsePrincipalKey(userKey);
  if (options_ && user) options_->removeUser(user->id);
}

void CAuthenticator::announceRoleAdded(const CXString& role) {
  dropRoles();
  listeners_.notify(&INotifyAuthenticator::roleAdded, role);
  const auto roles = tree();
  const auto added = roles ? roles->findRole(role) : std::nullopt;
  const auto folders = options_.as<IOptionsMgr5>();
  if (added && folders) folders->createRoleFolder(makeRoleKey(roles->keyNameOf(*added)));
}

void CAuthenticator::announceRoleUpdated(const CXString& role) {
  dropRoles();
  listeners_.notify(&INotifyAuthenticator::roleUpdated, role);
}

void CAuthenticator::announceRoleDeleted(const CXString& role, const CXString& roleKey) {
  dropRoles();
  listeners_.notify(&INotifyAuthenticator::roleDeleted, role);
  if (const auto folders = options_.as<IOptionsMgr5>()) folders->deleteRoleFolder(roleKey);
}

void CAuthenticator::announceRoleRenamed(const CXString& role, const CXString& newName) {
  dropRoles();
  listeners_.notify(&INotifyAuthenticator::roleRenamed, role, newName);
}
