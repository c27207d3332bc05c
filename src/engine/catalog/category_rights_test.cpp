// What happens to categories and their records when the user who deletes a category may not do everything.
#include "base/security/thread_context.h"
#include "base/util/scope_guard.h"
#include "engine/catalog/catalog_test_support.h"
#include "engine/values/stored_lists.h"
#include "interfaces/users/permission_names.h"
#include "services/permissions/permissions.h"
#include "tests/support/test_user.h"

namespace catalog_test {
namespace {

// Ann starts with nothing but kOpenCatalog. A test grants more either for one category with
// letDelete or for the whole catalog by adding to user->permissions. Calls made outside asUser
// prepare and inspect the catalog without her being the current user.
class CategoryRights : public testing::Test {
 protected:
  CategoryRights() { user->permissions = {permission::kOpenCatalog}; }

  /// Runs `work` for the user.
  template <class Work>
  void asUser(Work work) const {
    const auto connection = user->connection();
    connection.as<IUserInfo5>()->setClientVersion(kFirstUTCClientVersion, 0);
    uscSetCurrentUserInfo(connection);
    // Clears the user on each way out of `work`, so that later setup and checks don't run with her
    // rights.
    const ScopeGuard logOff([] { uscSetCurrentUserInfo(nullptr); });
    work();
  }

  void letDelete(int32_t category) const {
    const auto names = packs::record(0, CXString(u"P:") + permission::kDeleteCategories, 1, user->id);
    const auto list = packs::record(permission_key::kNames, names, permission_key::kGrants,
                                    packs::record(0, std::vector<int32_t>{1}));
    const auto record = newRecord();
    // A failed ASSERT leaves only this helper. The calling test goes on without the grant.
    ASSERT_TRUE(writeStoredList(record, pseudo_field::kPermissions, list));
    ASSERT_OK(catalog.table(table_name::kCategories)->updateRecord(category, record));
  }

  HRESULT remove(int32_t category) const { return catalog.as<IDBCategories>()->deleteCategory(category); }

  TestCatalog catalog;
  const CInterfacePtr<TestUser> user = makeObject<TestUser>(u"ann");
};

TEST_F(CategoryRights, ADeletionThatIsRefusedBelowTakesNothing) {
  const int32_t places = catalog.addCategory(u"places");
  const int32_t rome = catalog.addCategory(u"rome", places);
  const int32_t paris = catalog.addCategory(u"paris", places);
  // Rome, the kid between two deletable categories, is left out on purpose. One refused kid must
  // stop the deletion of places and also save paris, which could have gone by itself.
  for (const int32_t category : {places, paris}) letDelete(category);
  const std::string before = treeOf(catalog.get());
  asUser([&] { EXPECT_FAILS(remove(places), CatalogError::kPermissionDenied); });
  EXPECT_EQ(treeOf(catalog.get()), before);
  letDelete(rome);
  asUser([&] { EXPECT_OK(remove(places)); });
  EXPECT_EQ(treeOf(catalog.get()), "");
}

TEST_F(CategoryRights, RecordsStayWithTheOriginalWhoeverDeletesARelatedCategory) {
  const int32_t anna = catalog.addCategory(u"Anna");
  const int32_t ann = catalog.addCategory(u"Ann");
  const auto photo = newRecord();
  int32_t id = 0;
  ASSERT_TRUE(WriteRecordIDListField(photo, std::array{ann}));
  ASSERT_OK(catalog.table()->addRecord(photo, &id));
  ASSERT_OK(catalog.as<IDBCategories>()->makeRelatedCategory(ann, anna));
  user->permissions.insert(permission::kDeleteCategories);
  asUser([&] { EXPECT_OK(remove(ann)); });

  CInterfacePtr<IRecord> stored;
  ASSERT_OK(catalog.table().as<ITableBrowsing>()->getRecord(id, nullptr, stored.out()));
  // The record was stored with Ann alone and must now hold Anna alone. The user has no right
  // beyond opening the catalog and deleting categories, so this change must not depend on a right
  // to edit records.
  EXPECT_THAT(ReadRecordIDListField(stored).value(), testing::ElementsAre(anna));
}

}  // namespace
}  // namespace catalog_test
