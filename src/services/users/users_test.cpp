/*
 * Tests user entries, groups, the user context, the property cache and the permission helper. The
 * fixture opens a real catalog, gives it a list with just the guest, and creates the groups and
 * users on it. Tests change entries through these objects and read the outcome back from the
 * catalog with CPctUserPerms, so that they see what was stored and not what an object remembers. A
 * TestUser plays the server's part, and the cache test does without the fixture.
 */
#include "base/com/registry.h"
#include "interfaces/catalog/asset_tag.h"
#include "model/catalog/catalog.h"
#include "services/permissions/permission_helper.h"
#include "services/preferences/base_prefs.h"
#include "services/preferences/preferences_test_support.h"
#include "services/users/groups.h"
#include "services/users/property_cache.h"
#include "services/users/user_context.h"
#include "services/users/user_permissions.h"
#include "tests/support/managed_catalog.h"
#include "tests/support/test_user.h"

namespace {

class CatalogUsers : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_EQ(open->initialize(file.get(), nullptr, nullptr, nullptr), S_OK);
    // The guest must be there before a user is added, since addUserPermission refuses an empty
    // list. The rights of 1 let the guest open the catalog and no more than the unset prohibition
    // bits leave free.
    ASSERT_EQ(open->setUserPermissions(
                  listOf({packs::record(user_entry_key::kName, CXString(), user_entry_key::kRights, 1)})),
              S_OK);
    ASSERT_TRUE(CCatalog::createCatalog(nullptr, local.session, open, false, catalog.out()));
    ASSERT_TRUE(prefs::create(groups.out(), local.session, catalog));
    ASSERT_TRUE(prefs::create(users.out(), local.session, catalog));
  }

  CRefPtr<CUserPermission> addUser(const CXString& name) {
    return made<CUserPermission>(users, &CUserPermissions::addUserPermission, name);
  }
  CRefPtr<CGroup> addGroup(const CXString& name) { return made<CGroup>(groups, &CGroups::addGroup, name); }

  // Members are destroyed from the last to the first, so users and groups go before the catalog,
  // and the session goes last.
  PreferencesSession local;
  ManagedCatalog file;
  CInterfacePtr<ICatalog> open = createInstance<ICatalog>(CLSID_Catalog);
  CRefPtr<CCatalog> catalog;
  CRefPtr<CGroups> groups;
  CRefPtr<CUserPermissions> users;
};

TEST_F(CatalogUsers, AnEntryChangesOnlyItself) {
  const auto ann = addUser(u"Ann");
  const auto bob = addUser(u"Bob");
  // Ann is found despite the case. Bob moves from index 1 + 1 to 1 and Cy is appended at 2, so an
  // object that had kept its index would now change Cy.
  ASSERT_TRUE(users->removeUserPermission(CXString(u"ANN")));
  addUser(u"Cy");
  ASSERT_TRUE(bob->setCanDeleteRecords(false));
  // Ann's object outlives her entry and must not fall back to another one.
  EXPECT_REFUSED(ann->setCanOpenCatalog(true), ClassesError::kNameNotFound);
  // Differs from Cy by case alone and still counts as taken.
  EXPECT_REFUSED(bob->setName(u"cy"), ClassesError::kUserEntryExists);
  EXPECT_REFUSED(users->removeUserPermission(guestEntryName()), ClassesError::kGuestEntryIsFixed);

  CPctUserPerms stored;
  ASSERT_TRUE(stored.readFromCatalog(open));
  // The guest, Bob and Cy.
  ASSERT_EQ(stored.entries().size(), 3u);
  EXPECT_EQ(stored.entries()[1].userName, u"Bob");
  // A new user's 0x8003 with the bit 0x10 that forbids deleting. Cy, added later, keeps 0x8003.
  EXPECT_EQ(stored.entries()[1].permissions, 0x8013);
  EXPECT_EQ(stored.entries()[2].permissions, 0x8003);

  ASSERT_EQ(open->close(), S_OK);
  // Starts as true to prove that the failed call writes false: no rights could be read, and
  // opening needs a set bit.
  bool may = true;
  EXPECT_REFUSED(bob->getCanOpenCatalog(&may), ClassesError::kNotOpen);
  EXPECT_FALSE(may);
}

TEST_F(CatalogUsers, AFilterIsStoredOnlyWhenItParses) {
  const auto ann = addUser(u"Ann");
  // Index 1 is Ann, after the guest. The pack is read from the catalog, as CUserPermission has no
  // getter for it.
  const auto storedQuery = [&] {
    CPctUserPerms stored;
    return stored.readFromCatalog(open) ? stored.entries()[1].recordQueryPack : nullptr;
  };
  const CXString filter = u"Record Name\tcontains\tbird";
  ASSERT_TRUE(ann->setRecordFilter(filter));
  // Has the form of a query but names an unknown field, so the filter set before must survive,
  // both text and pack.
  EXPECT_FALSE(ann->setRecordFilter(u"No Such Field\tcontains\tbird"));
  uerIgnoreError();
  CXString text;
  EXPECT_TRUE(ann->getRecordFilter(&text) && storedQuery());
  EXPECT_EQ(text, filter);
  // The empty text takes the query away as well, which the next check confirms.
  ASSERT_TRUE(ann->setRecordFilter({}));
  EXPECT_FALSE(storedQuery());
}

TEST_F(CatalogUsers, RemovingAGroupMovesItsUsersAndKeepsOtherChanges) {
  const auto editors = addGroup(u"Editors");
  addGroup(u"Interns");
  const auto ann = addUser(u"Ann");
  // The two groups have the IDs 1 and 2, so 3 is the first unknown one.
  EXPECT_REFUSED(ann->setGroupID(3), ClassesError::kGroupNotFound);
  ASSERT_TRUE(ann->setGroupID(2));
  // Renamed before the other group is removed, to show that the removal does not bring back an
  // older list of groups.
  ASSERT_TRUE(editors->setName(u"Writers"));
  ASSERT_TRUE(groups->removeGroup(CXString(u"INTERNS")));

  // Starts at -1, so that the 0 expected below must have been written: Ann was in the removed
  // group.
  int32_t id = -1;
  CXString name;
  CRefPtr<CGroup> group;
  EXPECT_TRUE(ann->getGroupID(&id) && editors->getName(&name));
  EXPECT_EQ(id, 0);
  EXPECT_EQ(name, u"Writers");
  EXPECT_REFUSED(groups->getGroup(2, group.out()), ClassesError::kBadIndex);

  // With a list whose users cannot be moved, the group stays.
  ASSERT_EQ(open->setUserPermissions(listOf({packs::record(user_entry_key::kGroup, 1)})), S_OK);
  // The item stored above has a group but no rights, and CPctUserPerms cannot read such a list.
  EXPECT_FALSE(groups->removeGroupByID(1));
  uerIgnoreError();
  EXPECT_TRUE(groups->getGroupByID(1, group.out()));
}

TEST_F(CatalogUsers, TheUserContextAsksTheServerButNeverAllowsWritingToAReadOnlyCatalog) {
  const auto serverUser = makeObject<TestUser>(u"ann");
  // The only permission granted, so deleting is refused to the remote user, while the local
  // context without a server allows it.
  serverUser->permissions = {u"$ModifyRecords"};
  const auto remote = makeObject<CUserContext>();
  remote->initialize(nullptr, false, serverUser);
  CUserContext* const own = local.session->peekUserContext();
  EXPECT_TRUE(remote->hasPermission(u"$ModifyRecords", open));
  EXPECT_FALSE(remote->hasPermission(u"$DeleteRecords", open));
  EXPECT_TRUE(own->hasPermission(u"$DeleteRecords", open));
  int32_t roles = 0;
  EXPECT_REFUSED(own->countRoles(&roles), ClassesError::kNoUserContext);

  CInterfacePtr<IAssetTag> record;
  ASSERT_EQ(open->newAssetTag(record.out()), S_OK);
  // From here on the server's grant no longer helps, and the local context refuses changes too.
  // Viewing stays allowed.
  ASSERT_EQ(file.as<IQorDB>()->setReadOnly(), S_OK);
  EXPECT_FALSE(remote->hasPermission(u"$ModifyRecords", open));
  EXPECT_FALSE(own->hasPermission(u"$DeleteRecords", record));
  EXPECT_TRUE(own->hasPermission(u"$ViewRecords", record));
}

TEST(PropertyCache, AnswersFromThePackThatAServerBuilds) {
  const CCachedProperties::IDs global = {1};
  // The numbers refer to the IDs given with the names below: 1 holds everywhere, 2 only for
  // Photos. Empty is a known catalog with nothing of its own.
  const CCachedProperties::CatalogMap catalogs = {{u"Photos", {2}}, {u"Empty", {}}};
  prefs::PackPtr permissions;
  prefs::PackPtr conversions;
  ASSERT_TRUE(
      CCachedProperties::buildProperties({{u"$View", 1}, {u"$Edit", 2}}, &global, &catalogs, permissions.out()));
  ASSERT_TRUE(CCachedProperties::buildProperties({{u"a\tb", 1}, {u"Web\tJPEG\tq\t80", 2}}, &global, &catalogs,
                                                 conversions.out()));
  CPropertyCache cache;
  ASSERT_TRUE(cache.initialize(packs::record("Perm"_fcc, permissions, "Conv"_fcc, conversions)));

  // Catalog and permission names are matched without case. A known catalog also gets the global
  // permissions, but an unknown one gets none, not even $View.
  EXPECT_TRUE(cache.hasCatalogPermission(u"photos", u"$edit"));
  EXPECT_TRUE(cache.hasCatalogPermission(u"Empty", u"$View"));
  EXPECT_FALSE(cache.hasCatalogPermission(u"Empty", u"$Edit"));
  EXPECT_FALSE(cache.hasCatalogPermission(u"Unknown", u"$View"));
  cache.deleteGlobalPermission(u"$View");
  EXPECT_FALSE(cache.hasGlobalPermission(u"$View"));

  const CXString photos = u"Photos";
  std::array<CXString, 3> parts;
  // The text is split at its first two tabs, so the third part keeps the tab between q and 80. The
  // global text has two parts only, and without a catalog index 0 finds nothing.
  EXPECT_TRUE(cache.getIndConversion(0, &parts[0], &parts[1], &parts[2], &photos));
  EXPECT_EQ(parts, (std::array<CXString, 3>{u"Web", u"JPEG", u"q\t80"}));
  EXPECT_FALSE(cache.getIndConversion(0, nullptr, nullptr, nullptr, nullptr));
}

TEST_F(CatalogUsers, ALocalCatalogAllowsAllButNothingIsAllowedOnWhatIsMissing) {
  using Helper = CPermissionHelper;
  // No such permission exists; without a server any name is allowed.
  EXPECT_TRUE(Helper::checkPermission(local.session, open.get(), u"$Unheard"));
  EXPECT_TRUE(Helper::isAllowedSet(set_kind::kAssetHandling, local.session, open.get(), u"unheard"));
  // The cast picks the overload for records. A missing record is an error even where everything is
  // allowed.
  EXPECT_REFUSED(Helper::checkPermission(local.session, static_cast<IAssetTag*>(nullptr), u"$Unheard"),
                 ClassesError::kBadArgument);
  CListOf<CXString> names;
  EXPECT_TRUE(Helper::getAllowedSets(set_kind::kAssetHandling, local.session, open.get(), &names));
  EXPECT_GT(names.count(), 0);
  // The list still holds the names from the call before, so a count of 0 shows that it was
  // emptied.
  EXPECT_TRUE(Helper::getAllowedSets(set_kind::kAssetHandling, nullptr, open.get(), &names));
  EXPECT_EQ(names.count(), 0);
}

}  // namespace
