/*
 * Tests the log-on, the event log, the folders, the local addresses, the trace file, and the
 * browser and mail calls. Product information, preferences, server folder and environment belong
 * to the whole process, so fixtures and guards put back what later tests rely on. The desktop
 * tests replace the real programs by scripts that report their arguments through a pipe.
 */
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>

#include "base/config/config_keys.h"
#include "base/error/error.h"
#include "base/security/password_hash.h"
#include "base/settings/prefs.h"
#include "base/system/desktop.h"
#include "base/system/event_log.h"
#include "base/system/host.h"
#include "base/system/log_on.h"
#include "base/system/logger.h"
#include "base/system/system_paths.h"
#include "base/util/scope_guard.h"
#include "base/xml/xml_files.h"
#include "platform/system/settings_place.h"
#include "tests/support/printers.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_runtime.h"

namespace {

class ServerApplication : public testing::Test {
 protected:
  ServerApplication() {
    product_.isServer = true;
    product_.isServerApplication = true;
    updSetInfo(product_);
  }
  // The product information is global, so the next test must find the usual one.
  ~ServerApplication() override { updSetInfo(testProductInfo()); }

  ProductInfo product_ = testProductInfo();
};

TEST_F(ServerApplication, AdmitsItsAdministratorOnly) {
  bool isAdministrator = false;
  EXPECT_FALSE(secCheckPassword("pictara", "", &isAdministrator));
  EXPECT_TRUE(isPendingError(Error::kLogOnRefused));

  // An older version has stored the digest. It is no password, and is replaced once the password has come.
  const CXString digest = "900150983cd24fb0d6963f7d28e17f72";
  const auto stored = [] { return config::kAdministratorPassword.text(); };
  CPrefs().setPrefString(config::kAdministratorPassword.preference, digest);
  // Somebody who has read the preferences must not get in with the digest itself, and a refusal
  // must leave it in place.
  EXPECT_FALSE(secCheckPassword("pictara", digest, nullptr));
  EXPECT_EQ(stored(), digest);
  // The first pass matches the digest and stores a hash; the second has to match that hash. The
  // name in capitals shows that case does not count.
  for (int i = 0; i < 2; ++i) {
    EXPECT_TRUE(secCheckPassword("PICTARA", "abc", &isAdministrator) && isAdministrator);
    EXPECT_TRUE(isPasswordHash(stored()));
  }
  // The stored hash is no password either.
  EXPECT_FALSE(secCheckPassword("pictara", stored(), nullptr));
  EXPECT_FALSE(secCheckPassword("pictara", "abd", nullptr));
  EXPECT_FALSE(secCheckPassword({}, {}, nullptr));
  // The flag is still true from the loop above, so this also shows that a refused call sets it
  // anew.
  EXPECT_FALSE(secCheckPassword("root", "abc", &isAdministrator) || isAdministrator);

  // The same name and password are worth nothing once the product is no longer set up as a server.
  updSetInfo(testProductInfo());
  EXPECT_FALSE(secCheckPassword("pictara", "abc", nullptr));
}

TEST_F(ServerApplication, KeepsFifteenErrorsForDisplay) {
  oslInit();
  // Information is not kept for display, so this event must not turn up among the messages below.
  oslReportEvent(EventKind::kInformation, EventNumber::kServerStarted);
  // One more than there is room for. The "%s" is an event text and must come out unchanged, not be
  // taken as a placeholder.
  for (int i = 0; i < 16; ++i) oslReportEvent(EventKind::kError, EventNumber::kBackupFailed, CXString(i), "%s");
  CXString message;
  // Numbers 0 to 14 come out, oldest first: when the store is full, the sixteenth is dropped and
  // not the first.
  for (int i = 0; i < 15; ++i) {
    ASSERT_TRUE(oslGetPendingMessage(&message));
    EXPECT_EQ(message, "Error: Backup of catalog " + CXString(i) + " failed: %s\r\n\n");
  }
  EXPECT_FALSE(oslGetPendingMessage(&message));
}

TEST_F(ServerApplication, KeepsAllInOneFolder) {
  ospSetServerFolder(u"/srv/a");
  // The order matters: ospSetServerFolder chooses a settings file itself, so the settings file has
  // to be reset after it.
  const ScopeGuard restore([] {
    ospSetServerFolder({});
    platform::useSettingsFile({});
  });
  EXPECT_EQ(ospGetCatalogsDir(), u"/srv/a/catalogs");
  EXPECT_EQ(configFilePath(ConfigFolder::kCommon, u"server.xml"), u"/srv/a/conf/server.xml");
  // The server folder is still set, but must no longer count once the product is no server.
  product_.isServer = false;
  product_.setName("Name 7,extra");
  updSetInfo(product_);
  EXPECT_EQ(ospGetUserConfDir(), CXString(std::getenv("XDG_DATA_HOME")) + "/Orvid/Name 7/conf");
}

TEST(Host, KnowsItsAddresses) {
  // Mixes the separators on purpose: comma with blank, and semicolon.
  CPrefs().setPrefString(config::kLocalAddresses.preference, "one, two;three");
  // The port is cut off before the look-up, so "three:1" is looked up as "three".
  for (const char* host : {"127.0.0.1:9287", "two", "three:1"}) EXPECT_TRUE(oneIsLocalAddress(host)) << host;
  // Names must match in full and in case, and an empty host is not local.
  for (const char* host : {"localhost", "Two", "thr", ""}) EXPECT_FALSE(oneIsLocalAddress(host)) << host;
}

TEST(Logger, FiltersByMaskAndCutsMessages) {
  const TempFolder folder;
  CLogger logger;
  // Mask 3 lets levels 1 and 2 through and stops 4. The "old" text must be gone afterwards.
  logger.initialize(0, 3, folder.write("log", "old"));
  logger.trace(4, "hidden");
  // Makes 300 blanks, of which 255 fit beside the closing zero.
  logger.trace(2, "%300s", "");
  // dump() goes by the length, so the zero byte in the middle is written too.
  logger.dump(1, "a\0b", 3);
  EXPECT_EQ(folder.read("log"), std::string(255, ' ') + std::string("a\0b", 3));
}

/// Puts programs into PATH that write their arguments into a pipe.
class Desktop : public testing::Test {
 protected:
  Desktop() {
    // Reading a pipe waits for the writer, so the tests need no delay before they look at the
    // arguments.
    mkfifo((folder_ / "pipe").c_str(), S_IRWXU);
    for (const char* name : {"x-www-browser", "xdg-email"}) {
      // printf repeats its format for each argument, so brackets show where each one begins and
      // ends. It runs in the background because opening the pipe blocks until the test reads; the
      // script itself ends at once.
      chmod(folder_.write(name, "#!/bin/sh\nprintf '[%s]' \"$@\" > '" + folder_ / "pipe" + "' &\n").c_str(), S_IRWXU);
    }
    // Only the scripts can be found now, not the programs of the machine.
    setenv("PATH", folder_.path().c_str(), 1);
    unsetenv("BROWSER");
  }
  ~Desktop() override { setenv("PATH", searchPath_.c_str(), 1); }

  std::string received() const { return folder_.read("pipe"); }

  const TempFolder folder_;
  // Initialized before the constructor's body replaces PATH, so this is the former value.
  const std::string searchPath_ = std::getenv("PATH");
};

TEST_F(Desktop, AnAddressIsOneArgumentAndNoOption) {
  ASSERT_TRUE(CInternetBrowser().openURL("--new \"a b\"; $(x)"));
  // The "./" keeps the leading dashes from being read as an option. Quotes, semicolon and $(x)
  // arrive unchanged, so no shell has interpreted them.
  EXPECT_EQ(received(), "[./--new \"a b\"; $(x)]");
  ASSERT_TRUE(CApplicationMgr().ShowHelp("a b"));
  EXPECT_THAT(received(), testing::EndsWith("/Help/en/Output/index.htm?context=Folionix&topic=a%20b]"));

  // On a busy machine the failure may come too late to be the answer.
  chmod(folder_.write("x-www-browser", "#!/bin/sh\nexit 1\n").c_str(), S_IRWXU);
  bool opens = true;
  for (int attempt = 0; attempt < 20 && opens; ++attempt) opens = CInternetBrowser().openURL("http://a");
  EXPECT_FALSE(opens);
  EXPECT_TRUE(isPendingError(Error::kNoBrowser));

  // Here no browser can be found at all, whereas above one was found and failed.
  setenv("PATH", "/nowhere", 1);
  EXPECT_FALSE(CInternetBrowser().openURL("http://a"));
  EXPECT_TRUE(isPendingError(Error::kNoBrowser));
}

TEST_F(Desktop, MailForgetsItsAttachments) {
  const std::string file = folder_.write("a b.jpg", "");
  CInternetMail mail;
  ASSERT_TRUE(mail.init() && mail.attachFile(file));
  mail.setSubject("Hi there");
  ASSERT_TRUE(mail.send());
  EXPECT_EQ(received(), "[--utf8][--subject][Hi there][--attach][" + file + "]");
  // The second mail keeps the subject but not the attachment.
  ASSERT_TRUE(mail.send());
  EXPECT_EQ(received(), "[--utf8][--subject][Hi there]");
}

/// Thunderbird would take each for the end of a path.
TEST_F(Desktop, NoPathOfAnAttachmentHasCommas) {
  CInternetMail mail;
  // Both the folder and the file have a comma, so renaming the file alone would not do.
  ASSERT_TRUE(mail.init() && mail.attachFile(folder_.write("Rome, 2019/Anna, Tom.jpg", "photo")) && mail.send());
  const std::string sent = received();
  const std::string start = "[--utf8][--attach][";
  ASSERT_THAT(sent, testing::StartsWith(start));
  EXPECT_THAT(sent, testing::EndsWith("/Anna_ Tom.jpg]"));
  EXPECT_THAT(sent, testing::Not(testing::HasSubstr(",")));
  // Cuts off the start and the closing bracket, which leaves the path of the copy.
  const std::string copy = sent.substr(start.size(), sent.size() - start.size() - 1);
  EXPECT_EQ(readTestFile(copy), "photo");
  std::filesystem::remove_all(std::filesystem::path(copy).parent_path());
}

}  // namespace
