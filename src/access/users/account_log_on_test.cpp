// Users who log on as accounts of the machine, by rules that belong to the test.
#include <dlfcn.h>
#include <security/pam_appl.h>
#include <sys/stat.h>

#include <future>
#include <thread>

#include "access/users/user_error.h"
#include "access/users/users_test_support.h"
#include "interfaces/users/permission_names.h"
#include "platform/system/file_system.h"

using namespace user_field_uid;

namespace {

std::string& rulesInForce() {
  static std::string folder;
  return folder;
}

}  // namespace

/// Found before the library's own, which reads the rules of the machine.
extern "C" __attribute__((visibility("default"))) int pam_start_confdir(const char* service, const char* user,
                                                                        const pam_conv* conversation, const char*,
                                                                        pam_handle_t** session) {
  static const auto start = reinterpret_cast<decltype(&pam_start_confdir)>(::dlsym(RTLD_NEXT, "pam_start_confdir"));
  return start(service, user, conversation, rulesInForce().c_str(), session);
}

namespace {

class AccountLogOn : public testing::Test, public UsersCatalog {
 protected:
  AccountLogOn() {
    rulesInForce() = rules.path();
    // Accepts anybody with this password. "slow" waits until the test lets it go.
    const std::string check = rules.write("check",
                                          "#!/bin/sh\nPATH=/usr/bin:/bin\npassword=$(tr -d '\\0')\n"
                                          "if [ \"$PAM_USER\" = slow ]; then touch " +
                                              rules.path() + "/asked; while [ ! -e " + rules.path() +
                                              "/go ]; do sleep 0.05; done; fi\n[ \"$password\" = secret ]\n");
    ::chmod(check.c_str(), S_IRWXU);
    rules.write("folionix",
                "auth required pam_exec.so quiet expose_authtok " + check + "\naccount required pam_permit.so\n");
    const auto ofAccount = [&](IRecord* user) { put(user, kProvider, kSystemAccountProvider.valueID); };
    addUser(u"ann", u"own", {u"Viewers"}, ofAccount);
    addUser(u"slow", u"own", {u"Viewers"}, ofAccount);
    addUser(u"mark", u"", {}, [&](IRecord* user) { put(user, kPassword, CXString(kUseSystemAccount)); });
    addUser(u"off", u"own", {}, [&](IRecord* user) {
      ofAccount(user);
      put(user, kActive, false);
    });
    addUser(u"bob", u"own", {u"Viewers"});
  }

  const TempFolder rules;
};

TEST_F(AccountLogOn, NeedsARecordThatSaysSo) {
  constexpr int32_t kNo = static_cast<int32_t>(UserError::kLogOnRefused);
  constexpr int32_t kInactive = static_cast<int32_t>(UserError::kAccountInactive);
  struct Case {
    const char16_t* name;
    const char16_t* password;
    int32_t error;
  };
  for (const auto& [name, password, error] : std::initializer_list<Case>{{u"ann", u"secret", 0},
                                                                         {u"ann", u"own", kNo},
                                                                         {u"mark", u"secret", 0},
                                                                         {u"mark", u"", kNo},
                                                                         {u"off", u"secret", kInactive},
                                                                         {u"bob", u"secret", kNo},
                                                                         {u"bob", u"own", 0},
                                                                         {u"root", u"secret", kNo}}) {
    EXPECT_EQ(logOn(name, password), error) << CXString(name).toUtf8() << " " << CXString(password).toUtf8();
  }
  bool administrator = true;
  EXPECT_TRUE(authenticator->checkLogin(u"ann", u"secret", &administrator));
  EXPECT_FALSE(administrator);
}

TEST_F(AccountLogOn, ThatTakesLongDelaysNobodyElse) {
  auto slow = std::async(std::launch::async, [&] { return logOn(u"slow", u"secret"); });
  while (!platform::exists(rules / "asked")) std::this_thread::yield();
  EXPECT_EQ(logOn(u"bob", u"own"), 0);
  EXPECT_EQ(logOn(u"ann", u"secret"), 0);
  EXPECT_TRUE(may(connect(u"bob"), permission::kOpenCatalog));
  EXPECT_TRUE(authenticator->changePassword(u"bob", u"own", u"new"));
  EXPECT_EQ(slow.wait_for(std::chrono::seconds(0)), std::future_status::timeout);
  rules.write("go", "");
  EXPECT_EQ(slow.get(), 0);
}

}  // namespace
