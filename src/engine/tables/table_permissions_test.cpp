// Who may do what with a record, and what the view keys, the trigger lists and the mirror get of it.
#include "base/security/thread_context.h"
#include "engine/tables/table_test_support.h"
#include "interfaces/users/permission_names.h"
#include "services/mirroring/db_mirror_manager.h"
#include "services/permissions/permissions.h"
#include "services/triggers/trigger_manager.h"
#include "tests/support/test_catalog.h"
#include "tests/support/test_user.h"

namespace table_testing {
namespace {

using namespace permission;

/// A permission list that gives one permission to the holders.
CInterfacePtr<IPack> grant(const CXString& right, const std::vector<CXString>& holders) {
  const auto names = packs::record(0, CXString(u"P:") + right);
  IDs numbers;
  for (const CXString& holder : holders) {
    numbers.push_back(packs::count(names));
    packs::put(names, numbers.back(), holder);
  }
  return packs::record(permission_key::kNames, names, permission_key::kGrants, packs::record(0, numbers));
}

CInterfacePtr<IRecord> withList(int32_t pseudoField, IPack* list) {
  const auto made = record();
  EXPECT_TRUE(writeStoredList(made, pseudoField, list));
  return made;
}

CInterfacePtr<IPack> triggerOf(const TestUser& owner) {
  return packs::record(trigger_key::kInfo, packs::record(trigger_key::kOwner, owner.id));
}

class TableRights : public ::testing::Test {
 protected:
  void SetUp() override { catalog_.addAssetFields(); }
  void TearDown() override { logOff(); }
  CQorTable& assets() { return catalog_.assets(); }

  static CInterfacePtr<IUserInfo> logOn(TestUser& user) {
    const auto connection = user.connection();
    connection.as<IUserInfo5>()->setClientVersion(kFirstUTCClientVersion, 0);
    uscSetCurrentUserInfo(connection);
    return connection;
  }
  static void logOff() { uscSetCurrentUserInfo(nullptr); }

  IDs viewableBy(const CXString& key) {
    int32_t first = 0;
    int32_t end = 0;
    EXPECT_OK(assets().viewKeys().index()->findPrefix(key, &first, &end));
    const IDs all = idsOf(assets().viewKeys().index());
    return {all.begin() + first, all.begin() + end};
  }

  BareCatalog catalog_;
  const CInterfacePtr<TestUser> ann_ = makeObject<TestUser>(u"ann");
  const CInterfacePtr<TestUser> bob_ = makeObject<TestUser>(u"bob");
};

TEST_F(TableRights, EachWriteNeedsItsRightFromTheCatalogOrTheRecord) {
  struct Write {
    const char16_t* right;
    std::function<HRESULT(int32_t id)> run;
  };
  CPermissions newList(grant(kViewRecords, {bob_->id}));
  const auto newPermissions = withList(pseudo_field::kPermissions, newList.peekIPermissionsPack());
  const auto newTriggers = withList(pseudo_field::kTriggers, packs::record(1, triggerOf(*ann_)));
  const Write writes[] = {
      {kCreateRecords, [&](int32_t) { return assets().addRecord(record(), nullptr); }},
      {kModifyRecords, [&](int32_t id) { return assets().updateRecord(id, load(assets(), id)); }},
      {kDeleteRecords, [&](int32_t id) { return assets().deleteRecord(id); }},
      {kModifyRecordPermissions, [&](int32_t id) { return assets().setObjectPermissions(id, &newList); }},
      {kModifyRecordPermissions, [&](int32_t id) { return assets().updateRecord(id, newPermissions); }},
      {kModifyRecordPermissions,
       [&](int32_t id) { return assets().updateRecord(id, without(pseudo_field::kPermissions)); }},
      {kManageRecordTriggers,
       [&](int32_t id) { return assets().installTrigger(nullptr, id, triggerOf(*ann_), nullptr); }},
      {kManageRecordTriggers, [&](int32_t id) { return assets().updateRecord(id, newTriggers); }},
  };
  const CXString role = u"R:{1}:editors";
  ann_->roles = {role};
  for (const auto& [right, run] : writes) {
    for (const CXString& holder : {bob_->id, ann_->id, role, CXString(u"catalog")}) {
      SCOPED_TRACE(CXString(right).toUtf8() + " held by " + holder.toUtf8());
      logOff();
      const int32_t id = add(assets(), withList(pseudo_field::kPermissions, grant(right, {holder})));
      ann_->permissions = {kCreateRecords, kModifyRecords, kDeleteRecords, kModifyRecordPermissions,
                           kManageRecordTriggers};
      if (holder != u"catalog") ann_->permissions.erase(right);
      logOn(*ann_);
      if (holder == u"catalog" || (holder != bob_->id && CXString(right) != kCreateRecords)) {
        EXPECT_OK(run(id));
      } else {
        EXPECT_FAILS(run(id), TableError::kPermissionDenied);
      }
    }
  }
  EXPECT_FALSE(catalog_.damaged);
}

TEST_F(TableRights, AnAdministratorMayWriteUnlessTheConnectionIsReadOnly) {
  const auto connection = logOn(*ann_);
  connection->setAdministrator(true);
  EXPECT_OK(assets().addRecord(record(), nullptr));
  connection.as<IUserInfo3>()->setCapabilities(kAllUserCapabilities & ~kUserMayModify);
  EXPECT_FAILS(assets().addRecord(record(), nullptr), TableError::kPermissionDenied);
}

TEST_F(TableRights, ADamagedRecordIsDeletedOnlyWithTheRightForTheWholeCatalog) {
  const CXString marker = u"find me in the file";
  const int32_t id = add(assets(), record(kNotes, marker));
  catalog_.reopen([&](std::string& bytes) {
    const size_t place = bytes.find(reinterpret_cast<const char*>(marker.data()), 0, marker.length() * 2);
    bytes.at(place) ^= 1;
  });
  logOn(*ann_);
  EXPECT_FAILS(assets().deleteRecord(id), TableError::kPermissionDenied);
  ann_->permissions = {kDeleteRecords};
  EXPECT_OK(assets().deleteRecord(id));
  EXPECT_THAT(allIDs(assets()), IsEmpty());
}

TEST_F(TableRights, ViewKeysFollowThePermissionList) {
  ASSERT_OK(assets().setRecordRecovery(true));
  const CXString user = u"U:{7}:eve";
  const CXString role = u"R:{1}:editors";
  const int32_t id = add(assets(), withList(pseudo_field::kPermissions, grant(kViewRecords, {user, role})));
  EXPECT_THAT(viewableBy(u"U:eve:{7}"), ElementsAre(id));
  ASSERT_OK(assets().viewKeys().index()->addValue(user, id));  // the form of old catalogs

  ASSERT_OK(assets().updateRecord(id, withList(pseudo_field::kPermissions, grant(kViewRecords, {role}))));
  EXPECT_THAT(viewableBy(u"U:"), IsEmpty());
  ASSERT_OK(assets().deleteRecord(id));
  EXPECT_THAT(viewableBy(u"R:"), IsEmpty());
  ASSERT_OK(assets().recoverDeletedRecords(nullptr));
  EXPECT_THAT(viewableBy(u"R:editors:{1}"), ElementsAre(id));

  CPermissions none;
  EXPECT_FAILS(assets().setObjectPermissions(id, &none), TableError::kNoCurrentUser);
  ann_->permissions = {kModifyRecordPermissions};
  logOn(*ann_);
  ASSERT_OK(assets().setObjectPermissions(id, &none));
  EXPECT_THAT(viewableBy(u"R:"), IsEmpty());
}

TEST_F(TableRights, OnlyATriggerAdministratorSeesAndChangesForeignTriggers) {
  const int32_t id = add(assets(), record());
  const auto visibleTriggers = [&] {
    CInterfacePtr<IPack> triggers;
    EXPECT_OK(assets().getTriggers(nullptr, id, triggers.out()));
    return packs::count(triggers);
  };
  ann_->permissions = bob_->permissions = {kManageRecordTriggers};
  logOn(*ann_);
  int32_t key = 0;
  ASSERT_OK(assets().installTrigger(nullptr, id, triggerOf(*ann_), &key));

  logOn(*bob_);
  EXPECT_EQ(visibleTriggers(), 0);
  EXPECT_FAILS(assets().saveTrigger(nullptr, id, key, triggerOf(*bob_)), TableError::kPermissionDenied);
  ASSERT_OK(assets().removeTriggerByKey(nullptr, id, key));
  bob_->permissions = {kTriggerAdmin};
  EXPECT_EQ(visibleTriggers(), 1);
  ASSERT_OK(assets().removeTrigger(nullptr, id, triggerOf(*ann_)));
  EXPECT_FALSE(valueOf<std::vector<uint8_t>>(load(assets(), id), pseudo_field::kTriggers));
}

class ActionLog final : public CTriggerActionHandler {
 public:
  bool runAction(IPack*, TriggerEvent event, IPack*, const GUID&, IPack*, IPack*) override {
    events.push_back(event);
    return true;
  }
  bool listActions(TriggerEvent, IPack**) override { return false; }
  bool getClassName(const GUID&, CXString*) override { return false; }
  bool getClassData(const GUID&, const CXString&, IPack**) override { return false; }

  std::vector<TriggerEvent> events;
};

TEST_F(TableRights, TheTriggersOfARecordRunWhenItIsChangedOrDeleted) {
  CTriggerList list(newRecordPack(), ann_->id, false);
  uint32_t key = 0;
  for (const TriggerEvent event : {TriggerEvent::kFieldValueChanged, TriggerEvent::kRecordDeleted}) {
    ASSERT_TRUE(list.installTrigger(packs::record(trigger_key::kOwner, ann_->id), event,
                                    packs::record(trigger_key::kAnyField, true), GUID::generate(), nullptr, &key));
  }
  CInterfacePtr<IPack> triggers;
  ASSERT_TRUE(list.getTriggerList(triggers.out()));
  const TestCatalog catalog;
  const auto table = catalog.table();
  int32_t id = 0;
  ASSERT_OK(table->addRecord(withList(pseudo_field::kTriggers, triggers), &id));
  int32_t field = 0;
  ASSERT_OK(table->newFieldID(&field));
  ASSERT_OK(table->addField(field, u"Number", {BaseType::kInteger, {}}));
  ASSERT_OK(table.as<IFieldProperties>()->setFieldGUID(field, GUID::generate()));

  const CRefPtr<ActionLog> actions = new ActionLog;
  CTriggerManager::getInstance()->setHandler(actions);
  EXPECT_OK(table->updateRecord(id, record(field, 1)));
  EXPECT_OK(table->deleteRecord(id));
  EXPECT_OK(table->deleteRecord(id));
  CTriggerManager::getInstance()->removeHandler(actions);
  EXPECT_THAT(actions->events, ElementsAre(TriggerEvent::kFieldValueChanged, TriggerEvent::kRecordDeleted));
}

/// Keeps a copy of the size of every record.
class SizeMirror final : public CDBMirrorHandler {
 public:
  bool itemAdded(const GUID&, const MirrorItem& item, IPack* content) override {
    return sizes.emplace(item.recordID, *packs::get<int32_t>(content, kSize)).second;
  }
  bool itemChanged(const GUID&, const MirrorItem& item, IPack* content) override {
    return packs::read(content, kSize, &sizes.at(item.recordID));
  }
  bool itemDeleted(const GUID&, const MirrorItem& item) override { return sizes.erase(item.recordID) == 1; }

  bool getClassName(const GUID&, CXString*) override { return false; }
  bool getClassData(const GUID&, const CXString&, IPack**) override { return false; }
  bool getMirrors(IPack**) override { return false; }
  bool getMirrorInfo(const GUID&, IPack**) override { return false; }
  bool startMirroring(const GUID&, const GUID&, IPack*, bool) override { return false; }
  bool initialCopyDone(const GUID&, bool) override { return false; }
  bool stopMirroring(const GUID&, bool) override { return false; }
  bool restartMirroring(const MirroringData&, IPack*, IDatabase*) override { return false; }

  std::map<int32_t, int32_t> sizes;
};

TEST_F(TableRights, TheMirrorHearsOfEveryWriteOrNothingIsWritten) {
  ASSERT_OK(assets().setRecordRecovery(true));
  const int32_t first = add(assets(), record(kSize, 1));
  const CRefPtr<SizeMirror> mirror = new SizeMirror;
  CDBMirrorManager::getInstance()->setHandler(mirror);
  catalog_.mirroringID = GUID::generate();
  EXPECT_OK(assets().mirrorTable());
  const int32_t second = add(assets(), record(kSize, 2));
  EXPECT_OK(assets().updateRecord(first, record(kSize, 3)));
  EXPECT_OK(assets().updateRecord(first, record(kFlag, true)));
  EXPECT_OK(assets().deleteRecord(second));
  EXPECT_OK(assets().recoverDeletedRecords(nullptr));
  EXPECT_THAT(mirror->sizes, ElementsAre(std::pair(first, 3), std::pair(second, 2)));

  CDBMirrorManager::getInstance()->removeHandler(mirror);
  EXPECT_EQ(assets().deleteRecord(first), E_FAIL);
  EXPECT_FALSE(catalog_.damaged);
  EXPECT_THAT(allIDs(assets()), ElementsAre(first, second));
}

}  // namespace
}  // namespace table_testing
