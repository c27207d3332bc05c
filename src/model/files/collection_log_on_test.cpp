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

constexpr uint32_t kShared = 0644;

class CollectionLogOn : public SessionTest {
 protected:
  // With the preference on, a password missing from the file is the work of FileWriter and not of
  // the user's settings.
  CollectionLogOn() { CPrefs().setPrefBool(CConnectToServerDialog::kRememberPasswordPreference, true); }

  /// Saves the two catalogs of a server as somebody who has logged on there. Earlier versions kept his password.
  void saveAs(const CXString& user, const CXString& password, bool withPassword = false) const {
    const auto manager = CPictara::g_pIDBPersistenceMgr.as<IDBPersistenceMgr2>();
    const auto content = newRecordPack();
    // Created before anything is written, because its constructor reads the log-ons of the file
    // that is about to be replaced.
    FileWriter writer(path_);
    std::vector<std::vector<uint8_t>> descriptions;
    for (int32_t number = 0; number < 2; ++number) {
      // The number makes the two locations differ, so they are two catalogs on one server.
      const auto description = packs::record(persist_key::kLocation, packs::record(kRecords, number));
      ASSERT_OK(manager->setConnectParams(description, u"server", user, password));
      // With a password admit() is skipped, so the description keeps both the password and the
      // user who saves.
      ASSERT_TRUE(withPassword || writer.admit(description));
      descriptions.push_back(packs::bytes(description));
    }
    ASSERT_TRUE(putCatalogs(content, descriptions) && packs::put(content, kPasswordRemembered, int32_t{withPassword}) &&
                writer.write(kMagic, content));
  }

  /// Of each catalog.
  std::vector<std::string> logOns() const {
    const auto manager = CPictara::g_pIDBPersistenceMgr.as<IDBPersistenceMgr2>();
    const auto contents = parse(streams::readAll(openFileStream(path_)).value()).value();
    std::vector<std::string> found;
    for (const auto& catalog : contents.catalogs) {
      CXString address;
      CXString user;
      CXString password;
      EXPECT_OK(manager->getConnectParams(catalog, &address, &user, &password));
      // The item itself is looked for, so even an empty password would show up, as "ann:".
      found.push_back(user.toUtf8() + (packs::has(catalog, persist_key::kPassword) ? ":" + password.toUtf8() : ""));
    }
    return found;
  }

  // Keeps the nine bits for owner, group and others.
  uint32_t permissions() const { return platform::fileStatus(path_.toUtf8())->permissions & 0777; }

  const CXString path_ = folder_ / "Saved.kfe";
};

TEST_F(CollectionLogOn, StaysAndGetsNoPasswordThatWouldGoAlongWithTheFile) {
  saveAs(u"ann", u"a");
  EXPECT_THAT(logOns(), ElementsAre("ann", "ann"));
  // Set by hand after the first save, so the check below shows that replacing the file keeps its
  // rights.
  ASSERT_TRUE(platform::setPermissions(path_.toUtf8(), kShared));
  saveAs(u"bob", u"b");
  EXPECT_THAT(logOns(), ElementsAre("ann", "ann"));
  EXPECT_EQ(permissions(), kShared);

  // Ann's login equals the one in the file, so nothing is copied, while bob's is replaced by hers.
  // Both ways must drop the new password as well as the old one.
  for (const auto* user : {u"ann", u"bob"}) {
    saveAs(u"ann", u"old", /*withPassword=*/true);
    ASSERT_THAT(logOns(), ElementsAre("ann:old", "ann:old"));
    saveAs(user, u"new");
    EXPECT_THAT(logOns(), ElementsAre("ann", "ann"));
  }
}

TEST_F(CollectionLogOn, StaysWhenTheFileCannotBeReadForAMoment) {
  saveAs(u"ann", u"a");
  std::optional<UnreadableFile> unreadable(path_.toUtf8());
  const FileWriter writer(path_);
  // The file can be read again before write() is called. The refusal therefore comes from what the
  // constructor noted, and not from the state of the file at that moment.
  unreadable.reset();
  // The pack is empty, so a successful write would have wiped out both log-ons that are checked
  // next.
  EXPECT_FALSE(writer.write(kMagic, newRecordPack()));
  EXPECT_THAT(logOns(), ElementsAre("ann", "ann"));
}

}  // namespace
