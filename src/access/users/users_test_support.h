// A new server's users catalog and its authenticator, for tests.
#pragma once

#include <gtest/gtest.h>

#include "access/catalog/record_values.h"
#include "access/users/authenticator.h"
#include "access/users/role_tree.h"
#include "base/com/registry.h"
#include "base/config/config_keys.h"
#include "base/security/passwords.h"
#include "base/settings/prefs.h"
#include "base/values/pack_access.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/network/user_info.h"
#include "interfaces/users/user_context.h"
#include "tests/support/results.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_catalog.h"

class UsersCatalog {
 public:
  explicit UsersCatalog(IOptionsMgr* options = nullptr)
      : authenticator(std::make_shared<CAuthenticator>(plugIns, options)) {
    EXPECT_OK(createInstance<IUsersCatalogSetup>(CLSID_UsersCatalogSetup)->createUsersCatalog(path()));
    users = openTestCatalog(path());
    EXPECT_TRUE(authenticator->openUsersCatalog(users)) << "error " << pendingErrorCode();
  }
  ~UsersCatalog() { users->closeCatalog(); }

  std::string path() const { return folder_ / "Users.kcf"; }

  /// A record with the values that `fill` adds. An empty password is stored as no digest.
  int32_t addUser(
      const CXString& name, const CXString& password, std::initializer_list<const char16_t*> roles = {},
      const std::function<void(IRecord*)>& fill = [](IRecord*) {}) {
    const auto record = newRecord();
    CXString digest;
    EXPECT_TRUE(uscHashString(password, kHashGuard, &digest));
    put(record, user_field_uid::kLoginName, name);
    put(record, user_field_uid::kUserID, name);
    if (!password.isEmpty()) put(record, user_field_uid::kPassword, digest);
    std::vector<int32_t> categories;
    for (const char16_t* role : roles) categories.push_back(authenticator->tree()->findRole(role).value());
    EXPECT_TRUE(CAuthenticator::writeRecordCategories(record, categories));
    fill(record);
    int32_t id = 0;
    EXPECT_OK(table()->addRecord(record, &id));
    return id;
  }

  void put(IRecord* record, const GUID& field, const CXString& value) const {
    EXPECT_OK(record->putString(idOf(field), value));
  }
  void put(IRecord* record, const GUID& field, int32_t value) const { EXPECT_OK(record->putLong(idOf(field), value)); }
  void put(IRecord* record, const GUID& field, bool value) const { EXPECT_OK(record->putBool(idOf(field), value)); }
  int32_t idOf(const GUID& field) const { return authenticator->fields()->idOf(field).value(); }

  void change(int32_t user, const std::function<void(IRecord*)>& fill) const {
    const auto record = newRecord();
    fill(record);
    EXPECT_OK(table()->updateRecord(user, record));
  }

  CInterfacePtr<ITable> table() const {
    CInterfacePtr<ITable> records;
    EXPECT_OK(users->getTable(table_name::kAssetRecords, records.out()));
    return records;
  }

  /// "$Roles/a/b", whose missing part is created.
  int32_t grant(std::initializer_list<const char16_t*> path) const {
    auto tree = RoleTree::load(users);
    int32_t node = tree->find(kTopLevelCategory, role_node::kRoles).value();
    for (const char16_t* name : path) node = tree->ensure(node, name).value();
    return node;
  }

  /// The error of a refused log-on; 0 for one that is accepted.
  int32_t logOn(const CXString& name, const CXString& password) const {
    bool administrator = false;
    const bool accepted = authenticator->checkLogin(name, password, &administrator);
    const int32_t error = accepted ? 0 : pendingErrorCode();
    uerIgnoreError();
    return error;
  }

  /// The user information of a connection that has logged on.
  CInterfacePtr<IUserInfo> connect(const CXString& name) const {
    auto connection = createInstance<IUserInfo>(CLSID_UserInfo);
    connection->setUserName(name);
    EXPECT_TRUE(authenticator->setUserContext(name, connection)) << "error " << pendingErrorCode();
    return connection;
  }

  CServerPlugIns plugIns;
  CInterfacePtr<IDatabase> users;
  std::shared_ptr<CAuthenticator> authenticator;

 private:
  TempFolder folder_;
};

inline bool may(const CInterfacePtr<IUserInfo>& connection, const CXString& permission,
                const CXString& catalog = u"Photos") {
  bool granted = false;
  const auto context = connection.as<IUserContext>();
  EXPECT_TRUE(context);
  EXPECT_OK(context->hasCatalogPermission(permission, catalog, &granted));
  return granted;
}
