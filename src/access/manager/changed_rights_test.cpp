#include "access/database/remote/protocol.h"
#include "access/manager/manager_error.h"
#include "access/manager/manager_test_support.h"
#include "access/remote/registration.h"
#include "access/users/administration/user_administration.h"
#include "access/users/grants.h"
#include "access/users/role_properties.h"
#include "access/users/role_tree.h"
#include "access/users/user_rights.h"
#include "interfaces/database/database_properties.h"
#include "interfaces/users/permission_names.h"
#include "interfaces/users/users_catalog.h"

namespace {

/// The way to a program that stays connected.
class Connected final : public ComObject<ITarget> {
 public:
  HRESULT sendAndWait(int32_t, IPack*, IMessageSink*, IPack**, ITarget**, uint32_t) override { return S_OK; }
  HRESULT sendLongTask(int32_t, IPack*, IMessageSink*, IPack**, ITarget**, uint32_t) override { return S_OK; }
  HRESULT post(int32_t, IPack*, IMessageSink*) override { return S_OK; }
  HRESULT closeConnection() override { return S_OK; }
  HRESULT isConnected(bool* connected) override {
    *connected = true;
    return S_OK;
  }
};

/// The rights of the connected Ann change while she has a catalog open.
class ChangedRights : public ServerWithCatalog {
 protected:
  ChangedRights() {
    EXPECT_OK(users->createUser(u"ann", nullptr));
    setRole(u"Managers");
    EXPECT_OK(server->setUserContext(u"ann", ann));
    catalog = openCatalog(ann);
  }

  void setRole(const char16_t* name) const {
    Pack roles = Pack::list();
    EXPECT_TRUE(roles.appendString(name));
    EXPECT_OK(users->saveUser(u"ann", packs::record(user_pack_key::kFieldValues, newListPack().get(),
                                                    user_context_key::kRoleNames, newPack(roles.bytes()).get())));
  }

  /// One of the same name, as a backup is.
  int32_t shareCopy() const {
    const auto added =
        ask(admin, server, manager_message::kAddCopy,
            packs::record(manager_key::kDatabaseID, catalogID, manager_key::kLocation, CXString(u"Copy.kcf")));
    const int32_t id = packs::get<int32_t>(added.first, manager_key::kDatabaseID).value();
    EXPECT_OK(server->setShared(id, true));
    CInterfacePtr<IDatabase> copy;
    EXPECT_OK(server->getDatabase(id, copy.out()));
    EXPECT_OK(copy->setCatalogName(catalogName));
    return id;
  }

  const CInterfacePtr<UserAdministration> users = makeObject<UserAdministration>(server->authenticator(), nullptr);
  const CInterfacePtr<IUserInfo> ann = newUser(u"ann", u"");
  CInterfacePtr<IMessageSink> catalog;
};

TEST_F(ChangedRights, ACatalogThatIsNoLongerSharedCloses) {
  ask(ann, catalog, database_message::kGetName);
  const auto setShared = [&](bool shared) {
    ask(admin, server, manager_message::kSetShared,
        packs::record(manager_key::kDatabaseID, catalogID, manager_key::kShared, shared));
  };
  setShared(false);
  CInterfacePtr<IPack> reply;
  CInterfacePtr<IMessageSink> none;
  EXPECT_FAILS(catalog->handleMessage(ann, database_message::kGetName, nullptr, nullptr, reply.out(), none.out()),
               ManagerError::kNoAccess);
  ask(admin, openCatalog(admin), database_message::kGetName);
  setShared(true);
  ask(ann, catalog, database_message::kGetName);
}

TEST_F(ChangedRights, WhoIsGivenTimeToFinishKeepsItWhenACatalogIsNoLongerShared) {
  CInterfacePtr<IPack> reply;
  CInterfacePtr<IMessageSink> none;
  const auto target = makeObject<Connected>();
  ASSERT_OK(catalog->handleMessage(ann, database_message::kRegistration,
                                   packs::record(remote::registration::kCommand, remote::registration::kRegister),
                                   target, reply.out(), none.out()));
  const int32_t id = packs::get<int32_t>(reply, remote::registration::kID).value();
  ask(admin, catalog, database_message::kDisconnectAll, packs::record(database_key::kDelay, 3600));
  ask(admin, server, manager_message::kSetShared,
      packs::record(manager_key::kDatabaseID, catalogID, manager_key::kShared, false));
  ask(ann, catalog, database_message::kGetName);

  const auto second = newUser(u"ann", u"");
  ASSERT_OK(server->setUserContext(u"ann", second));
  const auto isRefused = [&](IUserInfo* user) {
    EXPECT_FAILS(catalog->handleMessage(user, database_message::kGetName, nullptr, nullptr, reply.out(), none.out()),
                 ManagerError::kNoAccess);
  };
  isRefused(second);
  ask(ann, catalog, database_message::kRegistration,
      packs::record(remote::registration::kCommand, remote::registration::kUnregister, remote::registration::kID, id));
  isRefused(ann);
}

TEST_F(ChangedRights, NobodyLocksHimselfOutByNoLongerSharingACatalog) {
  const auto settings = ask(ann, catalog, database_message::kGetSettings).first;
  ASSERT_TRUE(packs::put(settings, settings_key::kShared, 0));
  const auto unshare = packs::record(manager_key::kDatabaseID, catalogID, manager_key::kShared, false);
  CInterfacePtr<IPack> reply;
  CInterfacePtr<IMessageSink> none;
  EXPECT_FAILS(catalog->handleMessage(ann, database_message::kSetSettings, settings, nullptr, reply.out(), none.out()),
               AccessError::kNotAllowed);
  EXPECT_FAILS(server->handleMessage(ann, manager_message::kSetShared, unshare, nullptr, reply.out(), none.out()),
               AccessError::kNotAllowed);
  ask(ann, catalog, database_message::kGetName);
  ASSERT_TRUE(packs::put(settings, settings_key::kShared, 1));
  ask(ann, catalog, database_message::kSetSettings, settings);
  ask(ann, server, manager_message::kSetShared,
      packs::record(manager_key::kDatabaseID, catalogID, manager_key::kShared, true));
}

TEST_F(ChangedRights, ACopyClosesToTheUsersOfItsOriginalWhenItGetsAnotherName) {
  auto tree = RoleTree::load(server->authenticator()->users());
  int32_t node = tree->find(kTopLevelCategory, role_node::kRoles).value();
  for (const CXString& part :
       {CXString(u"Press"), CXString(role_node::kCatalogs), catalogName,
        CXString(grant::findKind(grant::kPermissions)->node), CXString(permission::kOpenCatalog)}) {
    node = tree->ensure(node, part).value();
  }
  setRole(u"Press");
  const int32_t copyID = shareCopy();
  const auto open = [&](IUserInfo* user) {
    return ask(user, server, manager_message::kOpenDatabase, packs::record(manager_key::kDatabaseID, copyID)).second;
  };
  const auto ofAnn = open(ann);
  const auto ofAdmin = open(admin);
  const auto setName = [&](const CXString& name) {
    ask(admin, ofAdmin, database_message::kSetName, packs::record(database_key::kName, name));
  };
  ASSERT_TRUE(ofAnn && ofAdmin);
  ask(ann, ofAnn, database_message::kGetName);
  setName(u"Last year");
  CInterfacePtr<IPack> reply;
  CInterfacePtr<IMessageSink> none;
  EXPECT_FAILS(ofAnn->handleMessage(ann, database_message::kGetName, nullptr, nullptr, reply.out(), none.out()),
               ManagerError::kNoAccess);
  ask(ann, catalog, database_message::kGetName);
}

TEST_F(ChangedRights, ACopyWithAnotherNameHidesWhatItsOriginalHides) {
  const auto database = server->authenticator()->users();
  auto tree = RoleTree::load(database);
  int32_t node = tree->find(kTopLevelCategory, role_node::kRoles).value();
  for (const CXString& part : {CXString(u"Managers"), CXString(role_node::kCatalogs), catalogName}) {
    node = tree->ensure(node, part).value();
  }
  ASSERT_TRUE(RoleFields::load(database)->storeQuery(
      node, {.flags = live_filtering_flag::kHasRecordQuery, .recordQuery = u"ID == 0"}));
  const int32_t copyID = shareCopy();
  const auto expectFilters = [&] {
    for (const int32_t id : {catalogID, copyID}) {
      CInterfacePtr<IQuery> filter;
      EXPECT_OK(server->getRecordFilter(id, ann, LayoutKind::kRecords, filter.out()));
      EXPECT_TRUE(filter) << (id == copyID ? "the copy" : "the original");
    }
  };
  expectFilters();
  CInterfacePtr<IDatabase> copy;
  ASSERT_OK(server->getDatabase(copyID, copy.out()));
  for (const auto* name : {u"Last year", u"Older"}) {
    ASSERT_OK(copy->setCatalogName(name));
    expectFilters();
  }
}

TEST_F(ChangedRights, CatalogPropertiesKeepWhatOthersHaveChanged) {
  constexpr FourCC kOfAnn = "TstA"_fcc;
  constexpr FourCC kOfOthers = "TstO"_fcc;
  const auto read = [&](IUserInfo* user) { return ask(user, catalog, database_message::kGetStoredProperties).first; };
  const auto readByAnn = read(ann);
  const auto readByAdmin = read(admin);
  server->authenticator()->rightsHaveChanged();
  ASSERT_TRUE(packs::put(readByAdmin, kOfOthers, 1));
  ask(admin, catalog, database_message::kSetStoredProperties, readByAdmin);
  ASSERT_TRUE(packs::put(readByAnn, kOfAnn, 2));
  ask(ann, catalog, database_message::kSetStoredProperties, readByAnn);
  const auto stored = read(admin);
  EXPECT_EQ(packs::find<int32_t>(stored, kOfOthers), 1);
  EXPECT_EQ(packs::find<int32_t>(stored, kOfAnn), 2);
}

}  // namespace
