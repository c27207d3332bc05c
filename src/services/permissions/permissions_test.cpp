/*
 * Checks permission lookup, the path from a template to a stored pack, and what a new child
 * category receives. The tests share one small template, in which a user, a role and the
 * placeholder hold permissions by number.
 */
#include "services/permissions/permissions.h"

#include "base/values/pack_access.h"
#include "tests/support/results.h"
#include "tests/support/test_user.h"

using namespace permission_key;

namespace {

using Keys = std::vector<int32_t>;

CInterfacePtr<IPack> sampleTemplate() {
  // Numbers 1 and 2 are permissions, 3 to 5 their possible holders. Number 4 is listed twice for
  // "$Edit" so that the tests cover duplicates.
  const auto names = packs::record(1, u"P:$Edit", 2, u"P:$View", 3, u"ann", 4, u"editors", 5, kCurrentUserPlaceholder);
  return packs::record(kNames, names, kGrants, packs::record(1, Keys{5, 4, 3, 4}, 2, Keys{3}), kTemplateGrants,
                       packs::record(1, Keys{3}));
}

TEST(Permissions, AreHeldDirectlyOrThroughAnyRole) {
  const CPermissions permissions(sampleTemplate());
  const auto bob = makeObject<TestUser>(u"bob");
  EXPECT_FALSE(permissions.hasPermission(bob.get(), u"$Edit"));
  // The first role is unknown to the pack, so the search has to go on to the second.
  bob->roles = {u"not listed", u"editors"};
  EXPECT_TRUE(permissions.hasPermission(bob.get(), u"$Edit"));
  EXPECT_FALSE(permissions.hasPermission(bob.get(), u"$View"));
  EXPECT_FALSE(permissions.hasPermission(bob->id, u"$Edit"));
  EXPECT_FALSE(permissions.hasPermission(CXString(u"ann"), u"$edit"));
  EXPECT_FALSE(CPermissions().hasPermission(bob.get(), u"$Edit"));
}

TEST(Permissions, ATemplateMergesThePlaceholderWithItsUser) {
  CInterfacePtr<IPack> replaced;
  CInterfacePtr<IPack> applied;
  ASSERT_TRUE(CPermissions(sampleTemplate()).replaceCurrentUserPlaceholder(u"ann", replaced.out()));
  ASSERT_TRUE(CPermissions(replaced).applyTemplateToPermissions(nullptr, applied.out()));
  EXPECT_FALSE(packs::has(applied, kTemplateGrants));
  // Five names become four: "ann" takes over number 5 and her old number 3 disappears.
  EXPECT_EQ(packs::count(packs::getPack(applied, kNames)), 4);
  EXPECT_EQ(packs::get<Keys>(packs::getPack(applied, kGrants), 2), Keys{5});

  CListOf<CXString> holders;
  ASSERT_TRUE(CPermissions(applied).getPermissionUsersAndRoles(u"$Edit", &holders));
  // The merge sorts {5, 4, 3, 4} and drops 3, which leaves {4, 4, 5}: "editors" once, then "ann".
  EXPECT_EQ(holders, (CListOf<CXString>{u"editors", u"ann"}));
}

TEST(Permissions, ChildrenInheritUnlessTheyHaveTheirOwn) {
  const auto pack = sampleTemplate();
  bool has = false;
  CInterfacePtr<IPack> child;
  ASSERT_TRUE(CPermissions(pack).getInitialChildCategoryPermissions(&has, child.out()) && has);
  EXPECT_TRUE(CPermissions(child).hasPermission(CXString(u"ann"), u"$View"));
  // The switch now asks for child tables that the sample lacks, so the call succeeds but reports
  // no permissions.
  packs::put(pack, kUseChildPermissions, 1);
  EXPECT_TRUE(CPermissions(pack).getInitialChildCategoryPermissions(&has, child.out()) && !has);
}

}  // namespace
