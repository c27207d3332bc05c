// What travels to a client about its user, and what the client makes of it.
#include "access/users/grants.h"
#include "access/users/role_properties.h"
#include "access/users/user_context_wrapper.h"
#include "base/values/pack_access.h"
#include "interfaces/users/permission_names.h"
#include "interfaces/users/users_catalog.h"
#include "tests/support/results.h"
#include "tests/support/test_catalog.h"

using namespace user_context_key;

namespace {

const CXString kPhotos = u"Photos";
const CXString kMusic = u"Music";

/// A role that has the catalog Photos, with the permission to view there and to change the asset's record everywhere.
CUserProperties role() {
  CUserProperties role;
  CNamedStringIDList& permissions = role.grants[grant::kPermissions];
  permissions.addName(permission::kViewRecords, 7, &kPhotos);
  permissions.addName(permission::kModifyRecords, 8);
  role.grants[grant::kConversions].addName(u"Web\tJpeg\t", 9, &kPhotos);
  role.grants[grant::kServerPermissions].addName(u"$ModifySharedRecordQuery", 10);
  role.grants[grant::kServerPermissions].addName(u"$SetDefaultSharedRecordQuery", 11);
  role.grants[set_kind::kRecordQuery].addName(u"recent", 12, &kPhotos);
  role.liveQueries.addQuery(kPhotos, {.flags = live_filtering_flag::kHasRecordQuery, .roleID = u"R:one"});
  role.rolesPermissions.emplace_back(u"R:one", permissions);
  return role;
}

Pack contextPack(uint32_t flags = 0) {
  CUserProperties all;
  all.merge(role());
  Pack pack = Pack::record();
  EXPECT_TRUE(all.putInto(pack) && pack.putString(kLoginName, u"ann") && pack.putLong(kFlags, flags));
  return pack;
}

CInterfacePtr<CUserContextWrapper> contextOf(const Pack& pack) {
  auto context = makeObject<CUserContextWrapper>();
  EXPECT_TRUE(context->initialize(newPack(pack.bytes())));
  return context;
}

TEST(UserContext, GrantsWhatTheRolesDo) {
  for (const bool administrator : {false, true}) {
    const auto user = contextOf(contextPack(administrator ? kUserIsAdministrator : 0));
    const auto may = [&](const CXString& permission, const CXString& catalog) {
      bool granted = false;
      EXPECT_OK(user->hasCatalogPermission(permission, catalog, &granted));
      return granted;
    };
    EXPECT_TRUE(may(permission::kViewRecords, u"photos"));
    EXPECT_TRUE(may(permission::kModifyRecords, kPhotos)) << "everywhere, in a catalog that the role has";
    EXPECT_EQ(may(permission::kModifyRecords, kMusic), administrator);
    EXPECT_EQ(may(permission::kDeleteRecords, kPhotos), administrator);

    const auto mayDo = [&](const CXString& set, SetOperation operation) {
      bool allowed = false;
      EXPECT_OK(user->checkSetOperation(set_kind::kRecordQuery, set, operation, &allowed));
      return allowed;
    };
    EXPECT_TRUE(mayDo(u"recent", SetOperation::kView));
    EXPECT_TRUE(mayDo(u"recent", SetOperation::kModifyShared));
    EXPECT_EQ(mayDo(u"recent", SetOperation::kSetDefault), administrator) << "queries have no default";
    EXPECT_EQ(mayDo(u"other", SetOperation::kModifyShared), administrator);
    EXPECT_EQ(mayDo(u"mine", SetOperation::kManageOwn), administrator);

    bool restricted = false;
    EXPECT_OK(user->hasRecordPreselection(&kPhotos, &restricted));
    EXPECT_EQ(restricted, !administrator);
    EXPECT_OK(user->hasCategoryPreselection(&kPhotos, &restricted));
    EXPECT_FALSE(restricted);
  }
}

TEST(UserContext, ListsWhatItGrants) {
  CUserProperties own = role();
  const CXString all = permission::kAllCatalogs;
  own.grants[grant::kPermissions].addName(permission::kDeleteRecords, 13, &all);
  CUserProperties everywhere;
  everywhere.merge(own);
  Pack pack = Pack::record();
  ASSERT_TRUE(everywhere.putInto(pack) && pack.putString(kLoginName, u"ann") && pack.putLong(kFlags, 0));
  const auto user = contextOf(pack);
  for (const CXString& catalog : {kPhotos, kMusic}) {
    CInterfacePtr<IPack> names;
    ASSERT_OK(user->getAllPermissions(catalog, names.out()));
    size_t listed = 0;
    for (const PackItem& name : packs::LockedBytes(names).view()) {
      bool granted = false;
      EXPECT_OK(user->hasCatalogPermission(name.value.asString().value(), catalog, &granted));
      listed += granted;
    }
    EXPECT_EQ(listed, catalog == kPhotos ? 3u : 2u);
  }
}

TEST(UserContext, SplitsConversionsAndRefusesDamagedPacks) {
  const Pack pack = contextPack();
  const auto user = contextOf(pack);
  CXString name;
  CXString module;
  CXString parameters;
  int32_t count = 0;
  ASSERT_OK(user->countConversions(&count, &kPhotos));
  ASSERT_EQ(count, 1);
  EXPECT_OK(user->getIndConversion(0, &name, &module, &parameters, &kPhotos));
  EXPECT_EQ(name + u"|" + module + u"|" + parameters, u"Web|Jpeg|");
  EXPECT_EQ(user->getIndConversion(1, &name, &module, &parameters, &kPhotos), E_FAIL);

  for (const FourCC key : {grant::kPermissions, kLiveQueries, kRolesPermissions, kFieldDefinitions}) {
    Pack damaged = Pack::copyOf(pack);
    ASSERT_TRUE(damaged.putBytes(key, ByteSpan()));
    EXPECT_FALSE(makeObject<CUserContextWrapper>()->initialize(newPack(damaged.bytes()))) << key;
    uerIgnoreError();
  }
}

TEST(LiveQueries, RestrictOnlyTheRolesThatHaveOne) {
  CLiveQueries queries;
  queries.addQuery(kPhotos, {.flags = live_filtering_flag::kHasRecordQuery, .roleID = u"one"});
  queries.addQuery(u"photos", {.flags = live_filtering_flag::kHasCategoryQuery, .roleID = u"two"});
  CLiveQueries copy;
  ASSERT_TRUE(copy.readFromPack(queries.toPack(), true));
  const CXString one = u"one";
  const CXString two = u"two";
  const CXString three = u"three";
  EXPECT_TRUE(copy.isRestricted(&kPhotos, LayoutKind::kRecords, &one));
  EXPECT_FALSE(copy.isRestricted(&kPhotos, LayoutKind::kRecords, &two));
  EXPECT_FALSE(copy.isRestricted(&kPhotos, LayoutKind::kRecords, &three));
  EXPECT_FALSE(copy.isRestricted(&kPhotos, LayoutKind::kRecords));
  EXPECT_FALSE(copy.isRestricted(&kMusic, LayoutKind::kRecords, &one));
}

/// The records of the categories that the query finds.
TEST(LiveQueries, MakeARecordQueryFromTheCategoryQuery) {
  const TestCatalog photos;
  CCatalogLiveQuery query{.flags = live_filtering_flag::kHasRecordQuery | live_filtering_flag::kRecordsByCategory};
  for (const char16_t* text : {u"", u"\"Category Name\" == Rome"}) {
    query.categoryQuery = text;
    CInterfacePtr<IQuery> made;
    EXPECT_TRUE(query.getQuery(photos.get(), LayoutKind::kRecords, made.out())) << pendingErrorCode();
    EXPECT_TRUE(made);
    EXPECT_TRUE(query.getQuery(photos.get(), LayoutKind::kCategories, made.out()));
    EXPECT_FALSE(made) << "it is not in force";
  }
}

TEST(LiveQueries, ThatCountFromTodayMeanSomethingElseTomorrow) {
  constexpr uint32_t kDay = 86'400;
  constexpr uint32_t kHalfPastNine = 20'000 * kDay + 21 * 3600 + 30 * 60;
  CLiveQueries queries;
  queries.addQuery(u"Photos", {.recordQuery = u"Date > 2020-01-01"});
  EXPECT_EQ(queries.secondsUnchanged(kHalfPastNine), std::nullopt);
  queries.addQuery(u"Photos", {.recordQuery = u"Date <= $Today-7"});
  EXPECT_EQ(queries.secondsUnchanged(kHalfPastNine), 2u * 3600 + 30 * 60);
  queries.addQuery(u"Films", {.categoryQuery = u"Date > $now"});
  EXPECT_EQ(queries.secondsUnchanged(kHalfPastNine), 30u * 60);
}

}  // namespace
