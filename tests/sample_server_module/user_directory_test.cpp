// A server whose users come from the users catalog and from a module.
#include <future>

#include "access/users/user_error.h"
#include "access/users/users_migration.h"
#include "access/users/users_test_support.h"
#include "interfaces/users/permission_names.h"
#include "tests/sample_server_module/sample_server_module.h"

using namespace user_field_uid;

namespace {

class UserDirectory : public testing::Test, public UsersCatalog {
 protected:
  UserDirectory() {
    EXPECT_TRUE(comregRegisterModule(SAMPLE_SERVER_MODULE));
    plugIns.initialize(nullptr);
    EXPECT_TRUE(migrateUsersCatalog(users, plugIns));
  }
};

TEST_F(UserDirectory, ChecksItsUsersAndGivesThemRolesAndValues) {
  EXPECT_EQ(logOn(u"dora", u"pw"), 0);
  EXPECT_EQ(logOn(u"dora", u"x"), static_cast<int32_t>(UserError::kLogOnRefused));
  const auto connection = connect(u"dora");
  EXPECT_TRUE(may(connection, permission::kModifyRecords)) << "through the group Editors";
  CXString key;
  int32_t floor = 0;
  bool exists = false;
  EXPECT_OK(connection.as<IUserContext2>()->getUniqueUserID(&key));
  EXPECT_EQ(key, u"U:{3b6e0c84-9a1d-4f57-b2c3-8d40e7a5f604}:17");
  EXPECT_TRUE(authenticator->getUserFieldLong(u"dora", kSampleFloor, &exists, &floor) && exists && floor == 3);
  EXPECT_TRUE(authenticator->getDisplayNameForKey(key, &key) && key == u"Dora");

  int32_t count = 0;
  EXPECT_OK(connection.as<IUserContext2>()->countRoles(&count));
  EXPECT_EQ(count, 1) << "the name of the other group is spelled otherwise";
}

TEST_F(UserDirectory, LetsItsUsersInHoweverOldThePasswordIsThatTheyHadHere) {
  ASSERT_TRUE(authenticator->openUsersCatalog(users));  // with the provider that has come
  int32_t provider = 0;
  while (provider < 100 && authenticator->fields()->providerOf(provider) != CLSID_SampleDirectory) ++provider;
  addUser(u"dora", u"old", {}, [&](IRecord* user) {
    put(user, kProvider, provider);
    put(user, kPasswordChanged, 1'000'000'000);
  });
  CPrefs().setPrefInteger(config::kPasswordsExpire.preference, 30);
  EXPECT_EQ(logOn(u"dora", u"old"), static_cast<int32_t>(UserError::kLogOnRefused));
  EXPECT_EQ(logOn(u"dora", u"pw"), 0);
}

/// A log-on that waits must hold up neither others nor changes.
TEST_F(UserDirectory, ASlowDirectoryDelaysNobodyElse) {
  const int32_t ann = addUser(u"ann", u"pw", {u"Viewers"});
  std::promise<void> asked;
  std::promise<void> answer;
  const auto modules = plugIns.getModulesOffering(IAuthenticator::kIID);
  modules.at(0).module.as<ISampleDirectory>()->whileChecking([&] {
    asked.set_value();
    answer.get_future().wait();
  });
  auto slow = std::async(std::launch::async, [&] { return logOn(u"dora", u"pw"); });
  asked.get_future().wait();
  EXPECT_EQ(logOn(u"ann", u"pw"), 0);
  EXPECT_TRUE(may(connect(u"ann"), permission::kOpenCatalog));
  change(ann, [&](IRecord* user) { put(user, kActive, false); });
  EXPECT_NE(logOn(u"ann", u"pw"), 0);
  answer.set_value();
  EXPECT_EQ(slow.get(), 0);
  modules.at(0).module.as<ISampleDirectory>()->whileChecking(nullptr);
}

}  // namespace
