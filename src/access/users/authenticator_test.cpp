#include "access/users/authenticator.h"

#include <atomic>
#include <thread>

#include "access/users/role_permissions.h"
#include "access/users/user_error.h"
#include "access/users/user_keys.h"
#include "access/users/users_test_support.h"
#include "base/security/thread_context.h"
#include "base/time/time_value.h"
#include "interfaces/database/collection.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/notify/server_events.h"
#include "interfaces/users/permission_names.h"
#include "platform/com/com_object.h"
#include "services/permissions/permissions.h"
#include "services/utilities/identifiers.h"

using namespace permission;
using namespace user_field_uid;

namespace {

constexpr int32_t kNo = static_cast<int32_t>(UserError::kLogOnRefused);
constexpr int32_t kInactive = static_cast<int32_t>(UserError::kAccountInactive);
constexpr int32_t kExpired = static_cast<int32_t>(UserError::kPasswordMustChange);

class Authenticator : public testing::Test, public UsersCatalog {
 protected:
  void setText(const config::Key& key, const CXString& value) { CPrefs().setPrefString(key.preference, value); }
};

TEST_F(Authenticator, ANewServerHasThreeRolesForAllCatalogs) {
  struct Case {
    const char16_t* role;
    uint32_t access;
    bool administersUsers;
  };
  for (const auto& [role, access, administers] :
       {Case{u"Viewers", 25, false}, {u"Editors", 7, false}, {u"Managers", 7, true}}) {
    SCOPED_TRACE(CXString(role).toUtf8());
    addUser(role, u"pw", {role});
    uint32_t found = 0;
    bool administrator = false;
    ASSERT_TRUE(authenticator->getCatalogAccess(connect(role), u"Photos", &found, &administrator));
    EXPECT_EQ(found, access);
    EXPECT_EQ(administrator, administers);
    const auto mayOnServer = [&](const CXString& permission) {
      bool granted = false;
      EXPECT_OK(connect(role).as<IUserContext>()->hasServerPermission(permission, &granted));
      return granted;
    };
    EXPECT_TRUE(mayOnServer(u"$ManageUserRecordQueries")) << "queries of his own";
    EXPECT_TRUE(mayOnServer(u"$CanAccessAllCategoryViewSets")) << "the tabs of the categories";
    EXPECT_EQ(mayOnServer(u"$ModifySharedRecordQuery"), administers);
    ASSERT_TRUE(authenticator->getCatalogAccess(connect(role), u"$USERS", &found, &administrator));
    EXPECT_EQ(found & catalog_access::kOpen, administers) << "everybody's digests";
  }
  EXPECT_EQ(authenticator->fields()->exposedIDs().size(), 11u) << "no fields of assets";
}

TEST_F(Authenticator, AUserAdministratorSeesTheWholeUsersCatalog) {
  grant({u"Staff", u"$ServerPermissions", kUserAdmin});
  addUser(u"ann", u"pw", {u"Staff"});
  const auto connection = connect(u"ann");
  for (const LayoutKind kind : {LayoutKind::kRecords, LayoutKind::kCategories}) {
    CInterfacePtr<IQuery> filter;
    ASSERT_TRUE(authenticator->getCatalogFilterQuery(connection, users, kind, filter.out())) << pendingErrorCode();
    EXPECT_FALSE(filter);
  }
}

TEST(UsersCatalogSetup, ReplacesNoFileButItsOwnUnfinishedOne) {
  const TempFolder folder;
  const auto setup = createInstance<IUsersCatalogSetup>(CLSID_UsersCatalogSetup);
  writeTestFile(folder / "Damaged.kcf", "damaged");
  EXPECT_OK(setup->createUsersCatalog(folder / "Damaged.kcf"));
  EXPECT_EQ(readTestFile(folder / "Damaged.kcf"), "damaged");
  writeTestFile(folder / "Users.kcf.new", "unfinished");
  EXPECT_OK(setup->createUsersCatalog(folder / "Users.kcf"));
  EXPECT_OK(openTestCatalog(folder / "Users.kcf")->closeCatalog());
}

TEST_F(Authenticator, KeepsTheRightsOfThoseWhoAreConnectedWhileItsCatalogIsOpenedAnew) {
  addUser(u"ann", u"pass", {u"Editors"});
  const auto ann = connect(u"ann");
  const int32_t bobsRecord = addUser(u"bob", u"pass", {u"Editors"});
  const auto bob = connect(u"bob");
  ASSERT_OK(table()->deleteRecord(bobsRecord));
  EXPECT_FALSE(may(bob, permission::kOpenCatalog));
  const auto mayOpen = [&] {
    uint32_t access = 0;
    bool userAdministrator = false;
    return may(ann, permission::kOpenCatalog) &&
           authenticator->getCatalogAccess(ann, u"Photos", &access, &userAdministrator) &&
           (access & catalog_access::kOpen);
  };
  EXPECT_TRUE(mayOpen());
  authenticator->awaitUsersCatalog();
  ASSERT_OK(users->closeCatalog());
  EXPECT_TRUE(mayOpen());
  EXPECT_FALSE(may(bob, permission::kOpenCatalog)) << "who has been removed";

  users = openTestCatalog(path());
  ASSERT_TRUE(authenticator->openUsersCatalog(users));
  EXPECT_TRUE(mayOpen());
  EXPECT_EQ(logOn(u"ann", u"pass"), 0);
  authenticator->close();
  EXPECT_FALSE(mayOpen()) << "closed for good";
  uerIgnoreError();
}

TEST_F(Authenticator, ChecksTheAccountAtEveryLogOn) {
  const auto withOptions = [&](int32_t options, uint32_t daysAgo) {
    return [=, this](IRecord* user) {
      put(user, kPasswordOptions, options);
      put(user, kPasswordChanged, static_cast<int32_t>(oiuCurrentTime() - daysAgo * 86'400));
    };
  };
  CPrefs().setPrefInteger(config::kPasswordsExpire.preference, 30);
  const int32_t anna = addUser(u"anna", u"pass");
  addUser(u"Müller", u"pass");
  addUser(u"empty", u"");
  addUser(u"fresh", u"pass", {}, [&](IRecord* user) { put(user, kPassword, CXString(u"none yet")); });
  addUser(u"off", u"pass", {}, [&](IRecord* user) { put(user, kActive, false); });
  addUser(u"gone", u"pass", {}, [&](IRecord* user) { put(user, kExpiryDate, 1'000'000'000); });
  addUser(u"old", u"pass", {}, withOptions(0, 31));
  addUser(u"kept", u"pass", {}, withOptions(password_option::kNeverExpires, 31));
  addUser(u"first", u"pass", {}, withOptions(password_option::kMustChange, 0));
  addUser(u"nowhere", u"pass", {}, [&](IRecord* user) { put(user, kProvider, 99); });

  struct Case {
    const char16_t* name;
    const char16_t* password;
    int32_t error;
  };
  for (const auto& [name, password, error] :
       std::initializer_list<Case>{{u"anna", u"pass", 0},         {u"ANNA", u"pass", 0},
                                   {u"anna", u"Pass", kNo},       {u"anna", u"", kNo},
                                   {u"änna", u"pass", kNo},       {u"muller", u"pass", kNo},
                                   {u"müller", u"pass", 0},       {u"empty", u"", 0},
                                   {u"empty", u"x", kNo},         {u"fresh", u"", kNo},
                                   {u"fresh", u"none yet", kNo},  {u"off", u"pass", kInactive},
                                   {u"gone", u"pass", kInactive}, {u"gone", u"pass", kInactive},
                                   {u"old", u"pass", kExpired},   {u"kept", u"pass", 0},
                                   {u"first", u"pass", kExpired}, {u"nowhere", u"pass", kNo},
                                   {u"nobody", u"", kNo},         {u"", u"", kNo}}) {
    EXPECT_EQ(logOn(name, password), error) << CXString(name).toUtf8() << " " << CXString(password).toUtf8();
  }
  change(anna, [&](IRecord* user) { put(user, kActive, false); });
  EXPECT_EQ(logOn(u"anna", u"pass"), kInactive) << "although it has just been accepted";

  setText(config::kGuest, u"empty");
  EXPECT_EQ(logOn(u"", u"anything"), 0);
  bool changed = authenticator->changePassword(u"EMPTY", u"", u"new");
  EXPECT_FALSE(changed);
  uerIgnoreError();
}

/// It would let a second user have the name, and a directory check the password.
TEST_F(Authenticator, AFailedLookUpIsNoUnknownUser) {
  addUser(u"ann", u"pw");
  ASSERT_TRUE(FieldTable::open(users, table_name::kAssetRecords)->setIndexes(idOf(kLoginName), 0, false));
  EXPECT_FALSE(authenticator->findUserRecord(u"ann"));
  uerIgnoreError();
  EXPECT_NE(logOn(u"ann", u"pw"), kNo);
}

TEST_F(Authenticator, ChangesOnlyPasswordsOfItsOwnAndStoresTheDigest) {
  const CXString secret = u"geheim ñ€";
  addUser(u"ann", u"old", {}, [&](IRecord* user) { put(user, kPasswordOptions, password_option::kMustChange); });
  addUser(u"bob", u"old", {}, [&](IRecord* user) { put(user, kPasswordOptions, password_option::kMayNotChange); });
  addUser(u"sys", u"old", {}, [&](IRecord* user) { put(user, kProvider, kSystemAccountProvider.valueID); });
  addUser(u"mark", u"", {}, [&](IRecord* user) { put(user, kPassword, CXString(kUseSystemAccount)); });
  EXPECT_FAILS(toResult(authenticator->changePassword(u"ann", u"wrong", secret)), UserError::kLogOnRefused);
  EXPECT_FAILS(toResult(authenticator->changePassword(u"eve", u"", secret)), UserError::kLogOnRefused);
  for (const char16_t* name : {u"bob", u"sys", u"mark", u""}) {
    EXPECT_FAILS(toResult(authenticator->changePassword(name, u"old", secret)), AccessError::kNotAllowed);
  }
  ASSERT_TRUE(authenticator->changePassword(u"ann", u"old", secret));
  EXPECT_EQ(logOn(u"ann", secret), 0) << "and it need not be changed again";
  CXString digest;
  EXPECT_OK((*authenticator->findUserRecord(u"ann"))->getString(idOf(kPassword), &digest));
  EXPECT_EQ(digest, u"633b3a89c03e9d5c03c046b89715520d");
  EXPECT_NE(authenticator->getUserContextPack(u"ann"), nullptr);
}

TEST_F(Authenticator, AConnectionLosesItsRightsWithTheRoleTheAccountOrTheRecord) {
  const int32_t ann = addUser(u"ann", u"pw", {u"Editors"});
  const auto connection = connect(u"ann");
  EXPECT_TRUE(may(connection, kModifyRecords));
  EXPECT_FALSE(may(connection, kModifyCatalogSettings));

  change(ann, [](IRecord* user) { CAuthenticator::writeRecordCategories(user, {}); });
  EXPECT_FALSE(may(connection, kModifyRecords));
  change(ann, [&](IRecord* user) {
    CAuthenticator::writeRecordCategories(user, {*authenticator->tree()->findRole(u"Editors")});
  });
  EXPECT_TRUE(may(connection, kModifyRecords));
  grant({u"Editors", u"$Permissions", kModifyCatalogSettings});
  EXPECT_TRUE(may(connection, kModifyCatalogSettings)) << "the role has changed";

  change(ann, [&](IRecord* user) { put(user, kLoginName, CXString(u"anne")); });
  EXPECT_TRUE(may(connection, kModifyRecords)) << "the same user under another name";
  change(ann, [&](IRecord* user) { put(user, kActive, false); });
  EXPECT_FALSE(may(connection, kModifyRecords));
  change(ann, [&](IRecord* user) { put(user, kActive, true); });
  EXPECT_TRUE(may(connection, kModifyRecords));

  ASSERT_OK(table()->deleteRecord(ann));
  EXPECT_FALSE(may(connection, kModifyRecords));
  addUser(u"ann", u"pw", {u"Editors"});
  EXPECT_FALSE(may(connection, kModifyRecords)) << "somebody else of that name";
}

TEST_F(Authenticator, AConnectionEndsWithThePasswordThatAnAdministratorReplacesInTheCatalog) {
  const int32_t ann = addUser(u"ann", u"pw", {u"Editors"});
  const auto connection = connect(u"ann");
  ASSERT_TRUE(authenticator->changePassword(u"ann", u"pw", u"own"));
  EXPECT_TRUE(may(connection, kModifyRecords)) << "by the user";
  CXString digest;
  ASSERT_TRUE(uscHashString(u"new", kHashGuard, &digest));
  change(ann, [&](IRecord* user) { put(user, kPassword, digest); });
  EXPECT_FALSE(may(connection, kModifyRecords));
  EXPECT_TRUE(may(connect(u"ann"), kModifyRecords));
}

TEST_F(Authenticator, RolesFollowTheNamesOfCatalogsAndSets) {
  for (const char16_t* role : {u"Editors", u"Viewers"}) {
    grant({role, u"$Catalogs", u"Old"});
    grant({role, u"$RecordViewSets", u"Wide"});
    grant({role, u"$Catalogs", u"Old", u"$RecordViewSets", u"Wide"});
  }
  EXPECT_TRUE(authenticator->renameCatalog(u"Old", u"New"));
  EXPECT_TRUE(authenticator->renameSettingsSetName(set_kind::kRecordView, u"Wide", u"Wider"));
  const auto tree = authenticator->tree();
  for (const char16_t* role : {u"Editors", u"Viewers"}) {
    const int32_t node = *tree->findRole(role);
    const auto catalog = tree->find(*tree->find(node, u"$Catalogs"), u"New");
    ASSERT_TRUE(catalog);
    EXPECT_TRUE(tree->find(*tree->find(*catalog, u"$RecordViewSets"), u"Wider"));
    EXPECT_TRUE(tree->find(*tree->find(node, u"$RecordViewSets"), u"Wider"));
  }
  EXPECT_TRUE(authenticator->removeSettingsSetName(set_kind::kRecordView, u"Wider"));
  EXPECT_TRUE(authenticator->tree()->kidsOf(*tree->findRole(u"Viewers"), u"$RecordViewSets").empty());
  EXPECT_TRUE(authenticator->removeSettingsSetName("none"_fcc, u"Wider"));
}

TEST_F(Authenticator, ARenamedCatalogStaysOpenForTheUsersOfEachRole) {
  struct Watch final : ComObject<INotifyAuthenticator> {
    explicit Watch(std::function<void()> look) : look(std::move(look)) {}
    HRESULT fieldAdded(const GUID&) override { return S_OK; }
    HRESULT fieldUpdated(const GUID&) override { return S_OK; }
    HRESULT fieldDeleted(const GUID&) override { return S_OK; }
    HRESULT userAdded(const CXString&) override { return S_OK; }
    HRESULT userUpdated(const CXString&) override { return S_OK; }
    HRESULT userDeleted(const CXString&) override { return S_OK; }
    HRESULT roleAdded(const CXString&) override { return S_OK; }
    HRESULT roleUpdated(const CXString&) override { return look(), S_OK; }
    HRESULT roleDeleted(const CXString&) override { return S_OK; }
    HRESULT roleRenamed(const CXString&, const CXString&) override { return S_OK; }

    const std::function<void()> look;
  };
  std::vector<CInterfacePtr<IUserInfo>> connections;
  for (const char16_t* name : {u"East", u"West"}) {
    grant({name, u"$Catalogs", u"Old", u"$Permissions", kOpenCatalog});
    addUser(name, u"pw", {name});
    connections.push_back(connect(name));
  }
  int looks = 0;
  const auto watch = makeObject<Watch>([&] {
    ++looks;
    for (const auto& connection : connections) EXPECT_TRUE(may(connection, kOpenCatalog, u"New"));
  });
  ASSERT_OK(authenticator->listeners().addListener(watch));
  EXPECT_TRUE(authenticator->renameCatalog(u"Old", u"New"));
  EXPECT_EQ(looks, 2);
  authenticator->listeners().removeListener(watch);
}

TEST_F(Authenticator, FindsUsersForThoseWhoMayBrowse) {
  addUser(u"zoe", u"pw", {u"Managers"}, [&](IRecord* user) {
    put(user, kNameParts[0], CXString(u"Ann"));
    put(user, kNameParts[2], CXString(u"Zola"));
  });
  addUser(u"hannah", u"pw", {u"Viewers"});
  addUser(u"bob", u"pw");
  const auto browse = [&](const CXString& user, const CXString& text = u"ann") {
    uscSetCurrentUserInfo(connect(user));
    CInterfacePtr<IPack> entries;
    bool more = false;
    std::string names;
    if (!authenticator->browseUsers(text, entries.out(), &more)) names = "error";
    uscSetCurrentUserInfo(nullptr);
    uerIgnoreError();
    const auto found = packs::listPacks(entries);
    for (const auto& entry : *found) {
      names += packs::get<CXString>(entry, "DNam"_fcc)->toUtf8() + (more ? "+" : "|");
    }
    return names;
  };
  EXPECT_EQ(browse(u"zoe"), "Ann Zola|hannah|");
  EXPECT_EQ(browse(u"zoe", u""), "Ann Zola|bob|hannah|");
  CPrefs().setPrefInteger(config::kMaxUsersReturnedInList.preference, 1);
  EXPECT_THAT(browse(u"zoe"), testing::EndsWith("+"));
  EXPECT_EQ(browse(u"hannah"), "error");

  CXString name;
  EXPECT_TRUE(authenticator->getDisplayNameForKey(getUserUIDByName(u"zoe"), &name) && name == u"Ann Zola");
  EXPECT_TRUE(authenticator->getDisplayNameForKey(kCurrentUserPlaceholder, &name) && name == u"Current User");
  EXPECT_TRUE(authenticator->getDisplayNameForKey(makeRoleKey(u"Editors"), &name) && name == u"Editors");
  for (const char16_t* key : {u"", u"U:zoe", u"X:{98ca1422-0171-4d1d-8b84-8cdda4ab70ae}:zoe",
                              u"R:{98ca1423-0171-4d1d-8b84-8cdda4ab70ae}:Editors"}) {
    EXPECT_FAILS(toResult(authenticator->getDisplayNameForKey(key, &name)), AccessError::kBadArgument);
  }
  EXPECT_FALSE(authenticator->getUserEntry(u"nobody"));
  EXPECT_TRUE(authenticator->getUserPackByKey(getUserUIDByName(u"zoe")));
  EXPECT_FAILS(toResult(authenticator->getUserPackByKey(kCurrentUserPlaceholder) != nullptr), UserError::kNoUserForKey);
}

TEST_F(Authenticator, LogOnsQuestionsAndChangesGoOnAtOnce) {
  const int32_t ann = addUser(u"ann", u"pw", {u"Editors"});
  addUser(u"bob", u"pw", {u"Viewers"});
  const auto connection = connect(u"ann");
  std::atomic<bool> stop = false;
  std::vector<std::jthread> threads;
  for (const char16_t* name : {u"ann", u"bob", u"ann", u"bob"}) {
    threads.emplace_back([&, name] {
      while (!stop) {
        EXPECT_EQ(logOn(name, u"pw"), 0);
        EXPECT_TRUE(may(connect(name), kOpenCatalog));
        may(connection, kModifyRecords);
      }
    });
  }
  const int32_t editors = *authenticator->tree()->findRole(u"Editors");
  const int32_t viewers = *authenticator->tree()->findRole(u"Viewers");
  for (int32_t round = 0; round < 20; ++round) {
    const bool mayEdit = round % 2 != 0;
    change(ann, [&](IRecord* user) { CAuthenticator::writeRecordCategories(user, {mayEdit ? editors : viewers}); });
    EXPECT_EQ(may(connection, kModifyRecords), mayEdit) << "round " << round;
    grant({u"Viewers", u"$RecordViewSets", u"Wide"});
    EXPECT_TRUE(authenticator->removeSettingsSetName(set_kind::kRecordView, u"Wide"));
  }
  stop = true;
}

// ---- What users see

/// Ten records named 0 to 9. Those below 3 name the role "Half", 3 and 4 name "Narrow", and 9 names the user "ann".
class VisibleRecords : public Authenticator {
 protected:
  VisibleRecords() {
    photos->setCatalogName(u"Photos");
    for (int32_t i = 0; i < 10; ++i) {
      const int32_t id = photos.addRecord(CXString(i));
      const CXString holder = i < 5    ? makeRoleKey(i < 3 ? u"Half" : u"Narrow")
                              : i == 9 ? getUserUIDByName(u"ann")
                                       : CXString();
      if (!holder.isEmpty()) show(id, holder);
    }
    addLiveRole(u"Live", {kOpenCatalog, kViewRecords}, u"\"Record Name\" ^ 5 || \"Record Name\" ^ 6");
    addLiveRole(u"Narrow", {kOpenCatalog}, u"\"Record Name\" ^ 4 || \"Record Name\" ^ 5");
    grant({u"Half", u"$Permissions", kOpenCatalog});
    grant({u"Half", u"$Catalogs", u"Photos"});
    grant({u"Shut", u"$Permissions", kViewRecords});
    grant({u"Shut", u"$Catalogs", u"Photos"});
  }

  void show(int32_t record, const CXString& holder) {
    const auto list = packs::record(permission_key::kNames, packs::record(1, CXString(u"P:") + kViewRecords, 2, holder),
                                    permission_key::kGrants, packs::record(1, std::vector<int32_t>{2}));
    const auto change = newRecord();
    const auto stored = record_values::storedForm(list.get());
    EXPECT_OK(change->putBytes(pseudo_field::kPermissions, stored->data(), std::ssize(*stored)));
    EXPECT_OK(photos.table()->updateRecord(record, change));
  }

  void addLiveRole(const char16_t* role, std::initializer_list<const char16_t*> permissions, const CXString& query) {
    for (const char16_t* permission : permissions) grant({role, u"$Permissions", permission});
    const int32_t catalog = grant({role, u"$Catalogs", u"PHOTOS"});
    const auto fields = RoleFields::load(users);
    const auto change = newRecord();
    change->putLong(*fields->queryFlags, live_filtering_flag::kHasRecordQuery);
    change->putString(*fields->recordQuery, query);
    EXPECT_OK(fields->categories->updateRecord(catalog, change));
  }

  std::string visibleTo(const CXString& user) {
    CInterfacePtr<IQuery> filter;
    EXPECT_TRUE(authenticator->getCatalogFilterQuery(connect(user), photos.get(), LayoutKind::kRecords, filter.out()))
        << "error " << pendingErrorCode();
    if (!filter) return "0123456789";
    std::string names;
    const auto table = FieldTable::open(photos.get(), table_name::kAssetRecords);
    EXPECT_TRUE(forEachRecord(table->browse(filter, {record_field_id::kRecordName}), [&](IRecord* record) {
      CXString name;
      record->getString(record_field_id::kRecordName, &name);
      names += name.toUtf8();
      return true;
    }));
    std::ranges::sort(names);
    return names;
  }

  TestCatalog photos;
};

TEST_F(VisibleRecords, AreThoseThatAnyRoleShows) {
  const std::pair<const char16_t*, std::string> shownBy[] = {
      {u"Half", "012"}, {u"Live", "56"}, {u"Narrow", "4"}, {u"Shut", ""}, {u"Viewers", "0123456789"}};
  for (uint32_t chosen = 0; chosen < 1u << std::size(shownBy); ++chosen) {
    std::set<char> expected;
    std::vector<int32_t> roles;
    std::string names;
    for (size_t i = 0; i < std::size(shownBy); ++i) {
      const auto& [role, shown] = shownBy[i];
      if (!(chosen >> i & 1)) continue;
      roles.push_back(authenticator->tree()->findRole(role).value());
      expected.insert(shown.begin(), shown.end());
      names += CXString(role).toUtf8() + " ";
    }
    const CXString user = u"user " + CXString::fromNumber(chosen);
    addUser(user, u"pw", {}, [&](IRecord* record) { CAuthenticator::writeRecordCategories(record, roles); });
    EXPECT_EQ(visibleTo(user), std::string(expected.begin(), expected.end())) << names;
  }
  addUser(u"ann", u"pw", {u"Half"});
  EXPECT_EQ(visibleTo(u"ann"), "0129") << "one record names her";
}

}  // namespace
