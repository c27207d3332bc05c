#include "access/database/database_error.h"
#include "access/notify/listening.h"
#include "access/users/administration/names.h"
#include "access/users/administration/user_administration.h"
#include "access/users/grants.h"
#include "access/users/user_error.h"
#include "access/users/user_keys.h"
#include "access/users/user_rights.h"
#include "access/users/users_test_support.h"
#include "base/language/language.h"
#include "base/memory/handle.h"
#include "base/security/scrambler.h"
#include "interfaces/database/table_notifications.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/options/options_mgr.h"
#include "interfaces/users/permission_names.h"
#include "operations/operations_error.h"

using namespace testing;
using namespace user_pack_key;

namespace {

constexpr int32_t kRefused = static_cast<int32_t>(UserError::kLogOnRefused);
constexpr int32_t kItemMissing = static_cast<int32_t>(Error::kBadArgument);
constexpr FourCC kPermissions = grant::kPermissions;
constexpr FourCC kConversions = grant::kConversions;
constexpr GUID kOfficeField = "0FF1CE00-0000-4000-8000-000000000001"_guid;

std::vector<std::string> texts(PackView list) {
  std::vector<std::string> found;
  for (const PackItem& item : list) found.push_back(CXString(item.value.asString().value_or(u"?")).toUtf8());
  return found;
}

class Administration : public testing::Test, public UsersCatalog {
 protected:
  static Pack item(
      const GUID& field, const std::function<void(Pack&)>& putValue = [](Pack&) {}) {
    Pack value = Pack::record();
    value.putGUID(kField, field);
    putValue(value);
    return value;
  }
  static Pack text(const GUID& field, const CXString& value) {
    return item(field, [&](Pack& pack) { pack.putString(kValue, value); });
  }
  /// As a client sends it.
  static Pack password(const CXString& password) {
    const std::string plain = password.toUtf8();
    const OwnedHandle scrambled = OwnedHandle::create();
    uscEncryptText(uscPasswordKey(), plain.data(), static_cast<int32_t>(plain.size()), scrambled);
    return item(kUserPasswordField, [&](Pack& pack) { pack.putBytes(kValue, scrambled.bytes()); });
  }
  static CInterfacePtr<IPack> user(std::initializer_list<PackView> values,
                                   std::initializer_list<const char16_t*> roles = {}) {
    Pack list = Pack::list();
    for (const PackView value : values) list.appendPack(value);
    Pack names = Pack::list();
    for (const char16_t* role : roles) names.appendString(role);
    Pack user = Pack::record();
    user.putPack(kFieldValues, list);
    user.putPack(user_context_key::kRoleNames, names);
    return newPack(user.bytes());
  }

  std::vector<std::string> names(HRESULT (IAuthenticationManager::*ask)(IPack**)) {
    CInterfacePtr<IPack> pack;
    EXPECT_OK((manager.get()->*ask)(pack.out()));
    return texts(packs::LockedBytes(pack).view());
  }
  CInterfacePtr<IPack> ask(const CXString& name) {
    CInterfacePtr<IPack> pack;
    EXPECT_OK(manager->getUserPack(name, pack.out()));
    return pack;
  }
  CXString storedText(const CXString& name, const GUID& field) {
    const auto record = authenticator->findUserRecord(name).value();
    CXString text;
    if (record_values::has(record, idOf(field))) record->getString(idOf(field), &text);
    return text;
  }

  using Offices = std::initializer_list<std::pair<FourCC, const char16_t*>>;

  /// A field with these values.
  static CInterfacePtr<IPack> fieldOf(Offices offices) {
    using namespace user_context_key;
    Pack names = Pack::record();
    names.putString(0, u"Office");
    Pack values = Pack::record();
    for (const auto& [id, name] : offices) {
      Pack value = Pack::record();
      value.putString(0, name);
      values.putPack(id, value);
    }
    Pack pack = Pack::record();
    pack.putLong(kFieldType, static_cast<int32_t>(BaseType::kStringList));
    pack.putPack(kFieldNames, names);
    pack.putPack(kFieldValueNames, values);
    return newPack(pack.bytes());
  }
  static std::vector<std::string> officesFrom(IAuthenticationManager* source) {
    CInterfacePtr<IPack> definition;
    EXPECT_OK(source->getFieldDefinitionPack(kOfficeField, definition.out()));
    std::vector<std::string> found;
    const packs::LockedBytes stored(definition);
    for (const PackItem& value : stored.view()[user_context_key::kFieldValueNames]) {
      found.push_back(std::to_string(value.key) + CXString(value.value.getString(0).value_or(u"")).toUtf8());
    }
    return found;
  }

  const CInterfacePtr<IAuthenticationManager> manager = makeObject<UserAdministration>(authenticator, [] {
    Pack names = Pack::list();
    names.appendString(u"Photos");
    return newPack(names.bytes());
  });
};

TEST_F(Administration, ANewUserLogsOnOnceAPasswordIsSet) {
  CInterfacePtr<IPack> created;
  ASSERT_OK(manager->createUser(u"ann", created.out()));
  EXPECT_TRUE(packs::has(created, kFieldValues));
  for (const char16_t* alike : {u"ANN", u"\u00E4nn"}) {
    EXPECT_FAILS(manager->createUser(alike, created.out()), UserError::kUserExists);
  }
  EXPECT_FAILS(manager->createUser(u"", created.out()), AccessError::kBadArgument);
  EXPECT_EQ(logOn(u"ann", u""), kRefused);
  EXPECT_EQ(logOn(u"ann", u"$NO_PASSWORD$"), kRefused);

  ASSERT_OK(manager->saveUser(u"ann", user({password(u"s\u00E9cret")}, {u"Viewers", u"no role"})));
  EXPECT_EQ(logOn(u"ann", u"s\u00E9cret"), 0);
  EXPECT_EQ(storedText(u"ann", kUserPasswordField), u"e6a0d5dd68c8cad86d2b5deffcf914de") << "as md5sum says";
  ASSERT_OK(manager->saveUser(u"ann", user({password(u"")})));
  EXPECT_EQ(logOn(u"ann", u""), 0);
}

TEST_F(Administration, APackReplacesAllValuesButThoseThatALogOnNeeds) {
  const GUID firstName = user_field_uid::kNameParts[0];
  addUser(u"bob", u"pw");
  addUser(u"ann", u"pw", {u"Viewers"}, [&](IRecord* record) { put(record, firstName, CXString(u"Ann")); });
  ASSERT_OK(manager->saveUser(u"ann", user({item(kUserPasswordField)}, {u"Editors"})));
  EXPECT_EQ(storedText(u"ann", firstName), u"");
  EXPECT_EQ(logOn(u"ann", u"pw"), 0);
  EXPECT_TRUE(may(connect(u"ann"), permission::kDeleteRecords));

  const Pack noPack = Pack::record();
  const auto before = std::pair(packs::bytes(ask(u"ann")), packs::bytes(ask(u"bob")));
  const std::pair<CInterfacePtr<IPack>, int32_t> refused[] = {
      {newPack(noPack.bytes()), kItemMissing},
      {user({text(firstName, u"New"), text(user_field_uid::kLoginName, u"BOB")}), 111},
      {user({text(firstName, u"New"), text(user_field_uid::kUserID, u"bob")}), 111},
      {user({text(firstName, u"New"), text(user_field_uid::kLoginName, u"")}), 6},
      {user({text(firstName, u"New"), text(user_field_uid::kActive, u"yes")}), 6},
      {user({text(firstName, u"New"), text(kOfficeField, u"1")}), 10},
  };
  for (const auto& [pack, error] : refused) EXPECT_FAILS(manager->saveUser(u"ann", pack), error);
  EXPECT_FAILS(manager->saveUser(u"eve", user({})), UserError::kUserNotFound);
  EXPECT_EQ(std::pair(packs::bytes(ask(u"ann")), packs::bytes(ask(u"bob"))), before);
}

TEST_F(Administration, ANewUserNeverGetsTheOptionsAndRecordsOfOneWhoHadTheNameOnce) {
  addUser(u"ann", u"pw");
  ASSERT_OK(manager->saveUser(u"ann", user({text(user_field_uid::kLoginName, u"anna")})));
  ASSERT_OK(manager->createUser(u"ann", CInterfacePtr<IPack>().out()));
  EXPECT_EQ(storedText(u"anna", user_field_uid::kUserID), u"ann");
  EXPECT_EQ(storedText(u"ann", user_field_uid::kUserID), u"ann 2");
  CXString name;
  EXPECT_TRUE(authenticator->getDisplayNameForKey(makeUserKey(kBuiltInProvider.classID, u"ann"), &name));
  EXPECT_EQ(name, u"anna") << "the key goes by the ID";

  ASSERT_OK(manager->duplicateUser(u"anna", u"copy", CInterfacePtr<IPack>().out()));
  EXPECT_EQ(logOn(u"copy", u"pw"), 0);
  EXPECT_EQ(storedText(u"copy", user_field_uid::kUserID), u"copy");
  ASSERT_OK(manager->deleteUser(u"anna"));
  EXPECT_FAILS(manager->deleteUser(u"anna"), UserError::kUserNotFound);
  EXPECT_THAT(names(&IAuthenticationManager::getUserNamesPack), UnorderedElementsAre("ann", "copy"));

  // Records may still be shown to who has gone.
  ASSERT_OK(manager->deleteUser(u"copy"));
  ASSERT_OK(manager->createUser(u"Copy", CInterfacePtr<IPack>().out()));
  EXPECT_EQ(storedText(u"Copy", user_field_uid::kUserID), u"Copy 2");

  // In a window of the catalog.
  int32_t record = 0;
  ASSERT_OK(authenticator->findUserRecord(u"ann").value()->getRecordID(&record));
  ASSERT_OK(authenticator->fields()->table().table->deleteRecord(record));
  ASSERT_OK(manager->createUser(u"ann", CInterfacePtr<IPack>().out()));
  EXPECT_EQ(storedText(u"ann", user_field_uid::kUserID), u"ann 3");
}

TEST_F(Administration, OldUsersWhoseNamesAreMuchAlikeStayAsTheyAre) {
  addUser(u"muller", u"pw");
  addUser(u"m\u00FCller", u"pw");
  const auto unchanged = user(
      {text(user_field_uid::kLoginName, u"m\u00FCller"), text(user_field_uid::kUserID, u"m\u00FCller")}, {u"Viewers"});
  EXPECT_OK(manager->saveUser(u"m\u00FCller", unchanged));
  EXPECT_FAILS(manager->saveUser(u"m\u00FCller", user({text(user_field_uid::kLoginName, u"M\u00DCLLER")})),
               UserError::kUserExists);
}

TEST_F(Administration, ListsUsersWithTheFieldsAskedFor) {
  addUser(u"ann", u"pw", {u"Viewers"});
  Pack wanted = Pack::list();
  for (const GUID& field : {kUserPasswordField, user_field_uid::kUserID, kOfficeField}) wanted.appendGUID(field);
  CInterfacePtr<IPack> users;
  ASSERT_OK(manager->getUsersFieldValuesPack(newPack(wanted.bytes()), users.out()));
  const packs::LockedBytes locked(users);
  ASSERT_EQ(locked.view().count(), 1);
  const PackView ann = (*locked.view().begin()).value;
  EXPECT_EQ(ann.getString(user_context_key::kLoginName), u"ann");
  ASSERT_EQ(ann[kFieldValues].count(), 1);
  EXPECT_EQ((*ann[kFieldValues].begin()).value.getGUID(kField), user_field_uid::kUserID);
  EXPECT_FAILS(manager->getUsersFieldValuesPack(newRecordPack(), users.out()), AccessError::kBadArgument);
}

// ---- Roles

class RoleAdministration : public Administration {
 protected:
  CInterfacePtr<IPack> role(const CXString& name) {
    CInterfacePtr<IPack> pack;
    EXPECT_OK(manager->getRolePack(name, pack.out()));
    return pack;
  }
  /// What the role grants of a kind, everywhere or in one catalog.
  std::vector<std::string> granted(const CXString& name, FourCC kind, const CXString* catalog = nullptr) {
    CNamedStringIDList list;
    EXPECT_TRUE(list.readFromCachedPack(packs::getPack(role(name), kind)));
    std::vector<std::string> found;
    for (const auto& [entry, id] : list.names()) {
      if (list.findName(entry, catalog)) found.push_back(entry.toUtf8());
    }
    return found;
  }
  static bool put(IPack* role, FourCC kind, const CNamedStringIDList& list) {
    CInterfacePtr<IPack> pack;
    return CCachedProperties::buildProperties(list.names(), &list.globalIDs(), &list.catalogs(), pack.out()) &&
           packs::put(role, kind, pack.get());
  }
  static CInterfacePtr<IPack> listOf(std::initializer_list<const char16_t*> texts) {
    Pack list = Pack::list();
    for (const char16_t* text : texts) list.appendString(text);
    return newPack(list.bytes());
  }

  using Manager = CInterfacePtr<IAuthenticationManager>;

  static CInterfacePtr<IPack> open(const Manager& from) {
    CInterfacePtr<IPack> pack;
    EXPECT_OK(from->getRolePack(u"Editors", pack.out()));
    return pack;
  }
  static HRESULT save(const Manager& to, IPack* role, const char16_t* filter) {
    return save(to, role, {.flags = live_filtering_flag::kHasRecordQuery, .recordQuery = filter});
  }
  static HRESULT save(const Manager& to, IPack* role, const CCatalogLiveQuery& filter) {
    CLiveQueries queries;
    queries.addQuery(u"Photos", filter);
    EXPECT_TRUE(packs::put(role, user_context_key::kLiveQueries, queries.toPack().get()));
    return to->saveRole(u"Editors", role);
  }
};

TEST_F(RoleAdministration, ARoleBecomesWhatItsPackSays) {
  const CXString photos = u"Photos";
  addUser(u"ann", u"pw");
  addUser(u"bob", u"pw", {u"Viewers"});
  ASSERT_OK(manager->createRole(u"Press", CInterfacePtr<IPack>().out()));
  EXPECT_FAILS(manager->createRole(u"Press", CInterfacePtr<IPack>().out()), UserError::kRoleExists);

  const auto pack = role(u"Press");
  CNamedStringIDList permissions;
  permissions.addName(permission::kBrowseUsers, 1);
  permissions.addName(permission::kOpenCatalog, 2, &photos);
  CNamedStringIDList conversions;
  conversions.addName(u"Web\tPixel\tsmall", 1);
  CLiveQueries queries;
  queries.addQuery(photos, {.flags = 2, .recordQuery = u"Rating = 5"});
  ASSERT_TRUE(put(pack, kPermissions, permissions) && put(pack, kConversions, conversions));
  ASSERT_TRUE(packs::put(pack, user_context_key::kLiveQueries, queries.toPack().get()));
  ASSERT_TRUE(packs::put(pack, role_pack_key::kCatalogs, listOf({u"Photos"}).get()));
  ASSERT_TRUE(packs::put(pack, role_pack_key::kUserNames, listOf({u"ANN", u"nobody"}).get()));
  ASSERT_OK(manager->saveRole(u"Press", pack));
  EXPECT_THAT(granted(u"Press", kPermissions), ElementsAre("$BrowseUsers"));
  EXPECT_THAT(granted(u"Press", kPermissions, &photos), ElementsAre("$OpenCatalog"));
  EXPECT_THAT(granted(u"Press", kConversions), ElementsAre("Web\tPixel\tsmall"));
  EXPECT_TRUE(may(connect(u"ann"), permission::kOpenCatalog, photos));

  const auto stored = role(u"Press");
  CLiveQueries found;
  ASSERT_TRUE(found.readFromPack(packs::getPack(stored, user_context_key::kLiveQueries), false));
  EXPECT_EQ(found.findCatalog(photos)->all().front().recordQuery, u"Rating = 5");
  ASSERT_OK(manager->saveRole(u"Press", stored));
  EXPECT_EQ(packs::bytes(role(u"Press")), packs::bytes(stored)) << "saving what was read changes nothing";

  // A conversion that changes keeps its name; one without its parts is refused before anything changes.
  CNamedStringIDList changed;
  changed.addName(u"Web\tPixel\tlarge", 1);
  ASSERT_TRUE(put(stored, kConversions, changed));
  ASSERT_OK(manager->saveRole(u"Press", stored));
  EXPECT_THAT(granted(u"Press", kConversions), ElementsAre("Web\tPixel\tlarge"));
  changed.addName(u"Web\tPixel", 2);
  ASSERT_TRUE(put(stored, kConversions, changed) && put(stored, kPermissions, CNamedStringIDList()));
  EXPECT_FAILS(manager->saveRole(u"Press", stored), AccessError::kBadArgument);
  EXPECT_THAT(granted(u"Press", kPermissions), ElementsAre("$BrowseUsers"));

  ASSERT_OK(manager->duplicateRole(u"Press", u"Copy", CInterfacePtr<IPack>().out()));
  EXPECT_THAT(granted(u"Copy", kPermissions, &photos), ElementsAre("$OpenCatalog"));
  for (const char16_t* taken : {u"Copy", u"C\u00F6py"}) {
    EXPECT_FAILS(manager->renameRole(u"Press", taken), UserError::kRoleExists);
  }
  EXPECT_OK(manager->renameRole(u"Press", u"PRESS"));
  EXPECT_OK(manager->renameRole(u"PRESS", u"Press"));
  ASSERT_OK(manager->renameRole(u"Press", u"News"));
  EXPECT_THAT(names(&IAuthenticationManager::getRoleNamesPack),
              ElementsAre("Copy", "Editors", "Managers", "News", "Viewers"));

  // Without its catalogs and users
  const auto bare = role(u"News");
  ASSERT_TRUE(put(bare, kPermissions, CNamedStringIDList()));
  ASSERT_TRUE(packs::put(bare, user_context_key::kLiveQueries, CLiveQueries().toPack().get()));
  ASSERT_OK(bare->recDeleteItem(role_pack_key::kCatalogs));
  ASSERT_OK(bare->recDeleteItem(role_pack_key::kUserNames));
  ASSERT_OK(manager->saveRole(u"News", bare));
  ASSERT_OK(manager->deleteRole(u"Copy"));
  EXPECT_FALSE(packs::has(role(u"News"), role_pack_key::kCatalogs));
  EXPECT_FALSE(may(connect(u"ann"), permission::kOpenCatalog, photos));
  EXPECT_TRUE(may(connect(u"bob"), permission::kOpenCatalog, photos));
  EXPECT_FAILS(manager->deleteRole(u"Copy"), UserError::kRoleNotFound);
}

TEST_F(RoleAdministration, AFilterReplacesNoneThatSomebodyElseHasChanged) {
  const CInterfacePtr<IAuthenticationManager> other =
      makeObject<UserAdministration>(authenticator, [] { return newListPack(); });
  grant({u"Editors", u"$Catalogs", u"Photos"});
  ASSERT_OK(save(manager, open(manager), u"Categories != Secret"));
  const auto opened = open(other);
  ASSERT_OK(save(manager, open(manager), u"Categories != Confidential"));
  EXPECT_FAILS(save(other, opened, u"Categories != Secret && Rating > 1"), UserError::kFilterChanged);
  EXPECT_OK(save(other, opened, u"Categories != Secret")) << "as it was read";
  EXPECT_OK(save(other, open(other), u"Categories != Confidential && Rating > 1"));
}

/// Looks after each step of a change whether the editors may open a catalog without its filter.
class FilterWatch final : public ComObject<INotifyTableRecords> {
 public:
  explicit FilterWatch(IDatabase* users) : users_(users) {}

  HRESULT recordAdded(int32_t) override { return look(); }
  HRESULT recordUpdated(int32_t) override { return look(); }
  HRESULT recordDeleted(int32_t) override { return look(); }

  bool wasOpen = false;

 private:
  HRESULT look() {
    const auto tree = RoleTree::load(users_);
    const int32_t editors = tree->find(*tree->find(kTopLevelCategory, role_node::kRoles), u"Editors").value();
    for (const int32_t catalog : tree->catalogsOf(editors)) {
      CCatalogLiveQuery filter;
      const ErrorSilencer itMayHaveJustGone;
      if (RoleFields::load(users_)->readQuery(catalog, &filter) && !filter.isInForce(LayoutKind::kRecords)) {
        wasOpen = true;
      }
    }
    return S_OK;
  }

  IDatabase* const users_;
};

TEST_F(RoleAdministration, ACatalogIsAtNoTimeOpenWithoutItsFilter) {
  CInterfacePtr<ITable> roles;
  ASSERT_OK(users->getTable(table_name::kCategories, roles.out()));
  const auto watch = makeObject<FilterWatch>(users);
  ASSERT_TRUE(listening::start<INotifyTableRecords>(roles, watch.get()));
  const CXString photos = u"Photos";
  const auto given = open(manager);
  CNamedStringIDList permissions;
  permissions.addName(permission::kOpenCatalog, 1);
  permissions.addName(permission::kTransferAssets, 2, &photos);
  ASSERT_TRUE(put(given, kPermissions, permissions));
  ASSERT_TRUE(packs::put(given, role_pack_key::kCatalogs, listOf({u"Photos"}).get()));
  EXPECT_OK(save(manager, given, u"Categories != Secret"));
  const auto taken = open(manager);
  ASSERT_OK(taken->recDeleteItem(role_pack_key::kCatalogs));
  EXPECT_OK(save(manager, taken, CCatalogLiveQuery()));
  EXPECT_FALSE(packs::has(open(manager), role_pack_key::kCatalogs));
  EXPECT_FALSE(watch->wasOpen);
  listening::stop<INotifyTableRecords>(roles, watch.get());
}

TEST_F(RoleAdministration, AFilterThatItsCatalogCannotReadIsRefused) {
  const TestCatalog photos;
  const Manager atWork = makeObject<UserAdministration>(
      authenticator, [] { return newListPack(); },
      [&](const CXString& name) { return name == u"Photos" ? CInterfacePtr<IDatabase>(photos.get()) : nullptr; });
  EXPECT_FAILS(save(atWork, open(atWork), u"Caption != none"), DataError::kBadComparison);
  EXPECT_FAILS(save(atWork, open(atWork), u"ID >"), DataError::kQuerySyntax);
  photos.addCategory(u"Secret");
  EXPECT_EQ(save(atWork, open(atWork),
                 {.flags = live_filtering_flag::kHasCategoryQuery, .categoryQuery = u"Categories != :b:Secret"}),
            E_FAIL);
  uerIgnoreError();
  CLiveQueries stored;
  ASSERT_TRUE(stored.readFromPack(packs::getPack(open(atWork), user_context_key::kLiveQueries), false));
  EXPECT_TRUE(stored.all().empty());
  EXPECT_OK(save(atWork, open(atWork), u"ID > 0 && Categories != Places:Later"));
}

TEST_F(RoleAdministration, TwoAdministratorsDoNotTakeBackEachOthersChanges) {
  const auto read = [](const CInterfacePtr<IAuthenticationManager>& from, auto get, const CXString& name) {
    CInterfacePtr<IPack> pack;
    EXPECT_OK((from.get()->*get)(name, pack.out()));
    return pack;
  };
  constexpr auto kGetUser = &IAuthenticationManager::getUserPack;
  constexpr auto kGetRole = &IAuthenticationManager::getRolePack;
  const CInterfacePtr<IAuthenticationManager> other =
      makeObject<UserAdministration>(authenticator, [] { return newListPack(); });
  addUser(u"ann", u"pw", {u"Editors", u"Viewers"});
  addUser(u"bob", u"pw", {u"Viewers"});

  // One takes a role and its catalog from a user, while the other has both open and changes something else.
  const CXString photos = u"Photos";
  grant({u"Editors", u"$Catalogs", u"Photos"});
  const auto openUser = read(other, kGetUser, u"ann");
  const auto openRole = read(other, kGetRole, u"Editors");
  ASSERT_OK(manager->saveUser(u"ann", user({text(user_field_uid::kNameParts[0], u"Ann")}, {u"Viewers"})));
  const auto changed = read(manager, kGetRole, u"Editors");
  ASSERT_OK(changed->recDeleteItem(role_pack_key::kCatalogs));
  ASSERT_TRUE(packs::put(changed, role_pack_key::kUserNames, listOf({u"bob"}).get()));
  ASSERT_OK(manager->saveRole(u"Editors", changed));

  const auto values = packs::getPack(openUser, kFieldValues);
  ASSERT_OK(values->listAppendPack(newPack(text(user_field_uid::kNameParts[2], u"Bell").bytes())));
  ASSERT_TRUE(packs::put(openUser, kFieldValues, values.get()));
  ASSERT_OK(other->saveUser(u"ann", openUser));
  CNamedStringIDList permissions;
  permissions.addName(permission::kBrowseUsers, 1);
  ASSERT_TRUE(put(openRole, kPermissions, permissions));
  ASSERT_OK(other->saveRole(u"Editors", openRole));

  EXPECT_EQ(storedText(u"ann", user_field_uid::kNameParts[0]), u"Ann");
  EXPECT_EQ(storedText(u"ann", user_field_uid::kNameParts[2]), u"Bell");
  EXPECT_THAT(texts(packs::LockedBytes(ask(u"ann")).view()[user_context_key::kRoleNames]), ElementsAre("Viewers"));
  const auto stored = role(u"Editors");
  EXPECT_THAT(granted(u"Editors", kPermissions), Contains("$BrowseUsers"));
  EXPECT_FALSE(packs::has(stored, role_pack_key::kCatalogs));
  EXPECT_THAT(texts(packs::LockedBytes(stored).view()[role_pack_key::kUserNames]), ElementsAre("bob"));
}

TEST_F(RoleAdministration, InSimpleModeEachUserHasARole) {
  auto tree = RoleTree::load(users);
  const auto configuration = tree->find(kTopLevelCategory, role_node::kConfiguration);
  ASSERT_TRUE(tree->ensure(*configuration, u"$SimpleMode"));
  bool simple = false;
  EXPECT_OK(manager->isSimpleMode(&simple));
  EXPECT_TRUE(simple);
  EXPECT_FAILS(manager->createUser(u"Viewers", CInterfacePtr<IPack>().out()), UserError::kUserExists);

  ASSERT_OK(manager->createUser(u"ann", CInterfacePtr<IPack>().out()));
  const auto pack = role(u"ann");
  CNamedStringIDList permissions;
  permissions.addName(permission::kBrowseUsers, 1);
  ASSERT_TRUE(put(pack, kPermissions, permissions));
  ASSERT_OK(manager->saveRole(u"ann", pack));
  ASSERT_OK(manager->duplicateUser(u"ann", u"bob", CInterfacePtr<IPack>().out()));
  EXPECT_THAT(granted(u"bob", kPermissions), ElementsAre("$BrowseUsers"));
  EXPECT_THAT(texts(packs::LockedBytes(role(u"bob")).view()[role_pack_key::kUserNames]), ElementsAre("bob"));
  ASSERT_OK(manager->deleteUser(u"ann"));
  EXPECT_THAT(names(&IAuthenticationManager::getRoleNamesPack), ElementsAre("bob", "Editors", "Managers", "Viewers"));

  EXPECT_OK(manager->setAdvancedMode());
  EXPECT_OK(manager->setAdvancedMode());
  EXPECT_OK(manager->isSimpleMode(&simple));
  EXPECT_FALSE(simple);
}

TEST_F(RoleAdministration, ARenamedRoleKeepsTheRecordsThatAreShownToIt) {
  const auto create = [&](const CXString& name) { ASSERT_OK(manager->createRole(name, CInterfacePtr<IPack>().out())); };
  const auto keyFor = [&](const CXString& user) {
    CXString key;
    EXPECT_OK(connect(user).as<IUserContext2>()->getIndRoleUniqueID(0, &key));
    return key;
  };
  create(u"Press");
  addUser(u"ann", u"pw", {u"Press"});
  const CXString key = keyFor(u"ann");
  ASSERT_OK(manager->renameRole(u"Press", u"News"));
  ASSERT_OK(manager->renameRole(u"News", u"Media"));
  EXPECT_EQ(keyFor(u"ann"), key);
  CXString name;
  EXPECT_TRUE(authenticator->getDisplayNameForKey(key, &name));
  EXPECT_EQ(name, u"Media");

  create(u"Press");
  addUser(u"bob", u"pw", {u"Press"});
  EXPECT_NE(keyFor(u"bob"), key);
  EXPECT_TRUE(authenticator->getDisplayNameForKey(keyFor(u"bob"), &name));
  EXPECT_EQ(name, u"Press");

  for (const char16_t* role : {u"Media", u"Press"}) ASSERT_OK(manager->deleteRole(role));
  create(u"Press");
  addUser(u"cat", u"pw", {u"Press"});
  EXPECT_NE(keyFor(u"cat"), key) << "These records were shown to Media alone.";
}

// ---- Fields and the overview

TEST_F(Administration, FieldsComeAndGoButNotThoseOfALogOn) {
  using namespace user_context_key;
  CInterfacePtr<IPack> definition;
  ASSERT_OK(manager->createFieldDefinition(kOfficeField, u"Office", static_cast<uint32_t>(BaseType::kStringList),
                                           definition.out()));
  EXPECT_FAILS(manager->createFieldDefinition(kOfficeField, u"Office", 0, definition.out()),
               DatabaseError::kFieldExists);
  for (const uint32_t type : {5u, 6u, 8u, 10u, ~0u}) {
    EXPECT_FAILS(manager->createFieldDefinition(GUID::generate(), u"Odd", type, definition.out()),
                 AccessError::kBadArgument);
  }
  EXPECT_FAILS(manager->getFieldDefinitionPack(record_field_uid::kThumbnail, definition.out()),
               AccessError::kFieldNotFound);

  const auto save = [&](Offices offices) {
    EXPECT_OK(manager->saveFieldDefinition(kOfficeField, fieldOf(offices)));
    return officesFrom(manager);
  };
  EXPECT_THAT(save({{1, u"Rome"}, {7, u"Oslo"}}), ElementsAre("1Rome", "7Oslo"));
  EXPECT_THAT(save({{7, u"Bergen"}, {8, u"Bonn"}}), ElementsAre("7Oslo", "8Bonn"));
  addUser(u"ann", u"pw", {}, [&](IRecord* record) { put(record, kOfficeField, 7); });
  CXString office;
  EXPECT_OK(connect(u"ann").as<IUserContext>()->getFieldStringValue(kOfficeField, kLanguageEnglish, &office));
  EXPECT_EQ(office, u"Oslo");
  EXPECT_FAILS(manager->saveFieldDefinition(kOfficeField, newRecordPack()), AccessError::kBadArgument);

  ASSERT_OK(manager->deleteFieldDefinition(kOfficeField));
  EXPECT_FAILS(manager->deleteFieldDefinition(kOfficeField), AccessError::kFieldNotFound);
  EXPECT_FAILS(manager->deleteFieldDefinition(kUserPasswordField), AccessError::kNotAllowed);
  EXPECT_FAILS(manager->deleteFieldDefinition(user_field_uid::kProvider), AccessError::kNotAllowed);
  CInterfacePtr<IPack> guids;
  ASSERT_OK(manager->getFieldDefinitionGUIDsPack(guids.out()));
  EXPECT_EQ(packs::count(guids), 11);
}

TEST_F(Administration, TwoAdministratorsKeepEachOthersValuesOfAField) {
  const auto newColleague = [&] { return makeObject<UserAdministration>(authenticator, nullptr); };
  CInterfacePtr<IPack> definition;
  ASSERT_OK(manager->createFieldDefinition(kOfficeField, u"Office", static_cast<uint32_t>(BaseType::kStringList),
                                           definition.out()));
  const auto colleague = newColleague();
  ASSERT_OK(colleague->getFieldDefinitionsPack(definition.out()));
  ASSERT_OK(manager->saveFieldDefinition(kOfficeField, fieldOf({{1, u"Rome"}, {2, u"Oslo"}})));
  // Else whoever is put into Bonn would be in Rome.
  EXPECT_FAILS(colleague->saveFieldDefinition(kOfficeField, fieldOf({{1, u"Bonn"}})),
               DatabaseError::kSettingsChangedMeanwhile);
  ASSERT_OK(colleague->saveFieldDefinition(kOfficeField, fieldOf({{3, u"Bonn"}})));
  EXPECT_THAT(officesFrom(newColleague().get()), ElementsAre("1Rome", "2Oslo", "3Bonn"));
  ASSERT_OK(manager->saveFieldDefinition(kOfficeField, fieldOf({{2, u"Oslo"}})));
  ASSERT_OK(colleague->saveFieldDefinition(kOfficeField, fieldOf({{3, u"Bonn"}, {4, u"Lyon"}})));
  EXPECT_THAT(officesFrom(newColleague().get()), ElementsAre("2Oslo", "3Bonn", "4Lyon"));
}

TEST_F(Administration, TheOverviewHasAllThatRolesCanBeGiven) {
  const auto options = createInstance<IOptionsMgr>(CLSID_OptionsMgr);
  uint32_t counter = 0;
  ASSERT_OK(options->getOptions({}, CInterfacePtr<IPack>().out(), &counter));
  ASSERT_OK(options->newSet({}, set_kind::kPrint, u"Contact sheet", true, newRecordPack()));
  grant({u"Viewers", u"$Catalogs", u"Old", u"$Permissions", u"$Own"});
  const auto withOptions = std::make_shared<CAuthenticator>(plugIns, options);
  ASSERT_TRUE(withOptions->openUsersCatalog(users));
  const auto catalogs = [] { return newPack(Pack::list().bytes()); };
  CInterfacePtr<IPack> settings;
  ASSERT_OK(makeObject<UserAdministration>(withOptions, catalogs)->getServerSettingsPack(settings.out()));
  const packs::LockedBytes locked(settings);
  EXPECT_THAT(texts(locked.view()["CNms"_fcc]), ElementsAre("Old"));
  EXPECT_THAT(texts(locked.view()["PrtS"_fcc]), ElementsAre("Contact sheet"));
  EXPECT_TRUE(locked.view()["RQry"_fcc].isList());
  EXPECT_THAT(texts(locked.view()["PNms"_fcc]), Contains("$Own"));
  EXPECT_EQ(locked.view().getBool("SiMo"_fcc), false);

  ASSERT_OK(manager->getServerSettingsPack(settings.out()));
  EXPECT_FALSE(packs::has(settings, "PrtS"_fcc)) << "a server without options";
}

}  // namespace
