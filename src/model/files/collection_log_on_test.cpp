// Whose log-on and rights a collection file has after somebody has saved it.
#include <gmock/gmock.h>

#include <optional>

#include "base/settings/prefs.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "interfaces/database/db_persistence_mgr.h"
#include "model/fields/fields_test_support.h"
#include "model/files/collection_file_reader.h"
#include "model/files/collection_file_writer.h"
#include "model/files/collection_keys.h"
#include "model/server/connect_to_server_dialog.h"
#include "model/session/pictara.h"
#include "platform/system/file_system.h"
#include "tests/support/unreadable_file.h"

using namespace collection_file;
using testing::ElementsAre;

namespace {

constexpr uint32_t kPrivate = 0600;
constexpr uint32_t kShared = 0644;

class CollectionLogOn : public SessionTest {
 protected:
  static void rememberPasswords(bool remember) {
    CPrefs().setPrefBool(CConnectToServerDialog::kRememberPasswordPreference, remember);
  }

  /// Saves the two catalogs of a server as somebody who has logged on there.
  void saveAs(const CXString& user, const CXString& password) const {
    const auto manager = CPictara::g_pIDBPersistenceMgr.as<IDBPersistenceMgr2>();
    const auto content = newRecordPack();
    FileWriter writer(path_);
    std::vector<std::vector<uint8_t>> descriptions;
    for (int32_t number = 0; number < 2; ++number) {
      const auto description = packs::record(persist_key::kLocation, packs::record(kRecords, number));
      ASSERT_OK(manager->setConnectParams(description, u"server", user, password));
      ASSERT_TRUE(writer.admit(description));
      descriptions.push_back(packs::bytes(description));
    }
    ASSERT_TRUE(putCatalogs(content, descriptions) &&
                packs::put(content, kPasswordRemembered, int32_t{writer.remembersPasswords()}) &&
                writer.write(kMagic, content));
  }

  /// How each catalog opens. A user without a password is asked for it.
  std::vector<std::string> logOns() const {
    const auto manager = CPictara::g_pIDBPersistenceMgr.as<IDBPersistenceMgr2>();
    const auto contents = parse(streams::readAll(openFileStream(path_)).value()).value();
    std::vector<std::string> found;
    for (const auto& catalog : contents.catalogs) {
      CXString address;
      CXString user;
      CXString password;
      EXPECT_OK(manager->getConnectParams(catalog, &address, &user, &password));
      found.push_back(user.toUtf8() + (contents.hasPassword(catalog) ? ":" + password.toUtf8() : ""));
    }
    return found;
  }

  uint32_t permissions() const { return platform::fileStatus(path_.toUtf8())->permissions & 0777; }

  const CXString path_ = folder_ / "Saved.kfe";
};

TEST_F(CollectionLogOn, StaysThatOfASharedFile) {
  rememberPasswords(false);
  saveAs(u"ann", u"a");
  EXPECT_THAT(logOns(), ElementsAre("ann", "ann"));
  ASSERT_TRUE(platform::setPermissions(path_.toUtf8(), kShared));
  rememberPasswords(true);
  saveAs(u"bob", u"b");
  EXPECT_THAT(logOns(), ElementsAre("ann", "ann"));
  saveAs(u"ann", u"a");
  EXPECT_THAT(logOns(), ElementsAre("ann", "ann"));
  EXPECT_EQ(permissions(), kShared);
}

TEST_F(CollectionLogOn, KeepsThePasswordThatItsOwnerShares) {
  rememberPasswords(true);
  saveAs(u"guest", u"g");
  EXPECT_EQ(permissions(), kPrivate);
  ASSERT_TRUE(platform::setPermissions(path_.toUtf8(), kShared));
  for (const bool remembers : {true, false}) {
    rememberPasswords(remembers);
    saveAs(u"bob", u"b");
    EXPECT_THAT(logOns(), ElementsAre("guest:g", "guest:g"));
    EXPECT_EQ(permissions(), kShared);
  }
}

TEST_F(CollectionLogOn, StaysWhenTheFileCannotBeReadForAMoment) {
  rememberPasswords(true);
  saveAs(u"guest", u"g");
  std::optional<UnreadableFile> unreadable(path_.toUtf8());
  const FileWriter writer(path_);
  unreadable.reset();
  EXPECT_FALSE(writer.write(kMagic, newRecordPack()));
  EXPECT_THAT(logOns(), ElementsAre("guest:g", "guest:g"));
}

TEST_F(CollectionLogOn, FollowsItsOwnerInAPrivateFile) {
  rememberPasswords(true);
  saveAs(u"ann", u"old");
  saveAs(u"ann", u"new");
  EXPECT_THAT(logOns(), ElementsAre("ann:new", "ann:new"));
  rememberPasswords(false);
  saveAs(u"ann", u"new");
  EXPECT_THAT(logOns(), ElementsAre("ann", "ann"));
  EXPECT_EQ(permissions(), kPrivate);
}

}  // namespace
