#include <future>

#include "engine/catalog/catalog_test_support.h"
#include "platform/system/file_system.h"
#include "services/mirroring/db_mirror_manager.h"

namespace catalog_test {
namespace {

constexpr GUID kMode = "11111111-2222-3333-4444-555555555555"_guid;

/// Mirrors a catalog into another one of the same process.
class LocalMirror final : public CDBMirrorHandler {
 public:
  explicit LocalMirror(IDatabase* target) : copy_(engineOf(target)) {}

  CXString password;
  bool breaksOff = false;
  bool refuses = false;
  int64_t queued = 0;
  int64_t sentPerQuestion = 0;

  bool getClassName(const GUID&, CXString*) override { return false; }
  bool getClassData(const GUID&, const CXString&, IPack**) override { return false; }
  bool getMirrors(IPack**) override { return false; }
  bool getMirrorInfo(const GUID&, IPack** info) override {
    queued -= sentPerQuestion;
    return SUCCEEDED((queued == 0 ? newRecordPack() : packs::record(kMirrorQueueSizeKey, queued)).handOut(info));
  }
  bool initialCopyDone(const GUID&, bool) override { return SUCCEEDED(copy_.endMirrorReload()); }
  bool stopMirroring(const GUID&, bool) override { return true; }

  bool startMirroring(const GUID&, const GUID&, IPack* configuration, bool fullCopyFollows) override {
    return packs::read(configuration, mirror_key::kPassword, &password) &&
           (!fullCopyFollows || SUCCEEDED(copy_.beginMirrorReload()));
  }
  bool itemAdded(const GUID&, const MirrorItem& item, IPack* content) override {
    if (refuses) return fail(CatalogError::kMirrorTimeout);
    return SUCCEEDED(item.kind == MirrorItemKind::kRecord ? copy_.applyAddedRecord(item.name, item.recordID, content)
                                                          : copy_.applySettings(kindOf(item), item.name, content));
  }
  bool itemChanged(const GUID&, const MirrorItem& item, IPack* content) override {
    if (refuses) return fail(CatalogError::kMirrorTimeout);
    return SUCCEEDED(item.kind == MirrorItemKind::kRecord
                         ? copy_.applyChangedRecord(item.name, item.recordID, content)
                         : copy_.applyStructureChange(kindOf(item), item.name, content));
  }
  bool itemDeleted(const GUID&, const MirrorItem& item) override {
    if (refuses) return fail(CatalogError::kMirrorTimeout);
    return SUCCEEDED(item.kind == MirrorItemKind::kRecord ? copy_.applyDeletedRecord(item.name, item.recordID)
                                                          : copy_.applyTableDeletion(kindOf(item), item.name));
  }

  bool restartMirroring(const MirroringData&, IPack*, IDatabase* database) override {
    const auto target = queryInterface<IDBRebuild>(database);
    return std::async(std::launch::async,
                      [&] {
                        sendEntries(target, MirrorEntryKind::kTableDefinition);
                        sendEntries(target, MirrorEntryKind::kSettings);
                        if (breaksOff) return false;
                        sendRecords(target, table_name::kCategories);
                        sendRecords(target, table_name::kAssetRecords);
                        return true;
                      })
        .get();
  }

 private:
  static MirrorEntryKind kindOf(const MirrorItem& item) { return static_cast<MirrorEntryKind>(item.kind); }

  void sendEntries(IDBRebuild* target, MirrorEntryKind kind) {
    int32_t count = 0;
    ASSERT_OK(copy_.getSettingsCount(kind, &count));
    ASSERT_OK(target->beginRebuildPhase(kind, {}, count));
    for (int32_t index = 0; index < count; ++index) {
      CInterfacePtr<IPack> entry;
      ASSERT_OK(copy_.readSettingsAt(kind, index, entry.out()));
      ASSERT_OK(target->putRebuildData(packs::get<CXString>(entry, "RcNm"_fcc).value(), entry));
    }
    ASSERT_OK(target->endRebuildPhase());
  }

  void sendRecords(IDBRebuild* target, const CXString& table) {
    int32_t count = 0;
    ASSERT_OK(copy_.getRecordCount(table, &count));
    ASSERT_OK(target->beginRebuildPhase(MirrorEntryKind::kRecord, table, count));
    for (int32_t position = 0; position < count; ++position) {
      int32_t id = 0;
      CInterfacePtr<IPack> data;
      ASSERT_OK(copy_.readRecordAt(table, position, &id, data.out()));
      ASSERT_OK(target->addRebuildRecord(id, data));
    }
    ASSERT_OK(target->endRebuildPhase());
  }

  CCommonDatabase& copy_;
};

class Mirroring : public testing::Test {
 protected:
  void SetUp() override {
    CDBMirrorManager::getInstance()->setHandler(mirror);
    catalog.addCategory(u"before", catalog.addCategory(u"early"));
    catalog.addRecord(u"early 7");
    const auto configuration = packs::record(mirror_key::kPassword, CXString(u"swordfish"));
    const auto settings = packs::record(mirror_key::kWanted, 1, mirror_key::kMode, kMode, mirror_key::kConfiguration,
                                        configuration.get());
    ASSERT_OK(catalog->setCatalogProperties(packs::record(catalog_property::kMirroring, settings.get())));
    fill(catalog);
  }

  void TearDown() override {
    catalog->closeCatalog();
    CDBMirrorManager::getInstance()->removeHandler(mirror);
  }

  TestCatalog copy;
  TestCatalog catalog;
  LocalMirror* const mirror = new LocalMirror(copy.get());
  const std::string sideFile = catalog.folder() / "Test.kcm";
};

TEST_F(Mirroring, TheCopyFollowsEveryChangeAndIsReadOnlyUntilReset) {
  catalog.reopen();
  const int32_t category = catalog.addCategory(u"late");
  ASSERT_OK(catalog.as<IDBCategories>()->moveCategory(1, category));
  ASSERT_OK(catalog.as<IDBCategories>()->renameCategory(category, u"later"));
  ASSERT_OK(catalog.as<IDBCategories>()->deleteCategory(2));
  ASSERT_OK(catalog.table()->removeField(record_field_id::kSoftware));
  ASSERT_OK(catalog->deleteTable(table_name::kLabel));
  const auto record = newRecord();
  record->setUndefined(record_field_id::kRecordName);
  record->putLong(record_field_id::kDataSize, 5);
  ASSERT_OK(catalog.table()->updateRecord(1, record));
  EXPECT_EQ(dumpOf(copy.get()), dumpOf(catalog.get()));

  ASSERT_OK(catalog->closeCatalog());
  copy.reopen();
  EXPECT_FAILS(copy->setCatalogName(u"mine"), CatalogError::kNotWritable);
  ASSERT_OK(copy.as<IDBMirroring2>()->resetMirrorSettings());
  copy.reopen();
  EXPECT_OK(copy->setCatalogName(u"mine"));
}

TEST_F(Mirroring, OnlyTheHandlerSeesThePassword) {
  mirror->password.clear();
  catalog.reopen();
  EXPECT_EQ(mirror->password, u"swordfish");
  const ByteSpan wide = bytesOf(std::u16string_view(u"swordfish"));
  EXPECT_THAT(readTestFile(catalog.path()), testing::Not(testing::HasSubstr(std::string(wide.begin(), wide.end()))));
  EXPECT_THAT(readTestFile(sideFile), testing::HasSubstr("CUID"));
  EXPECT_THAT(readTestFile(sideFile), testing::Not(testing::ContainsRegex("swordfish|ActM")));
}

TEST_F(Mirroring, RepairRebuildsFromTheMirrorOrKeepsWhatThereIs) {
  const Dump original = dumpOf(catalog.get());
  mirror->breaksOff = true;
  EXPECT_EQ(catalog->repairCatalog(nullptr), E_FAIL);
  EXPECT_EQ(dumpOf(catalog.get()), original);

  mirror->breaksOff = false;
  ASSERT_OK(copy.as<IDBMirroring2>()->applyDeletedRecord(table_name::kAssetRecords, 1));
  ASSERT_OK(catalog->repairCatalog(nullptr));
  EXPECT_NE(dumpOf(catalog.get()), original);
  catalog.addRecord(u"after the rebuild");
  catalog.reopen();
  EXPECT_FALSE(isDamaged(catalog.get()));
  EXPECT_EQ(dumpOf(catalog.get()), dumpOf(copy.get()));
}

TEST_F(Mirroring, AChangeThatTheMirrorRefusesIsNotMade) {
  ASSERT_OK(catalog.table()->setRecordRecovery(true));
  ASSERT_OK(catalog.table()->deleteRecord(catalog.addRecord(u"deleted")));
  const Dump before = dumpOf(catalog.get());
  const auto record = newRecord();
  record->putString(record_field_id::kRecordName, u"changed");
  const std::function<HRESULT()> changes[] = {
      [&] { return catalog.table()->addRecord(record, nullptr); },
      [&] { return catalog.table()->updateRecord(1, record); },
      [&] { return catalog.table()->deleteRecord(1); },
      [&] { return catalog.table()->recoverDeletedRecords(nullptr); },
      [&] { return catalog.table()->removeField(record_field_id::kSoftware); },
      [&] { return catalog->deleteTable(table_name::kLabel); },
      [&] { return catalog->setCatalogName(u"changed"); },
  };
  mirror->refuses = true;
  for (const auto& change : changes) {
    SCOPED_TRACE(&change - changes);
    EXPECT_FAILS(change(), CatalogError::kMirrorTimeout);
    EXPECT_FALSE(isDamaged(catalog.get()));
    EXPECT_EQ(dumpOf(catalog.get()), before);
  }
  mirror->refuses = false;
  ASSERT_OK(catalog.table()->recoverDeletedRecords(nullptr));
  catalog.reopen();
  EXPECT_FALSE(isDamaged(catalog.get()));
  EXPECT_EQ(dumpOf(copy.get()), dumpOf(catalog.get()));
}

TEST_F(Mirroring, WithoutAHandlerTheFirstChangeEndsIt) {
  const auto isStoredAsOn = [&] {
    return MirrorSettings::read(engineOf(catalog.get()).miscTable().getCatalogProperties())->isOriginal();
  };
  const CRefPtr<CDBMirrorHandler> kept = mirror;
  ASSERT_OK(catalog->closeCatalog());
  CDBMirrorManager::getInstance()->removeHandler(mirror);
  const std::string mirrored = readTestFile(catalog.path());
  const std::function<HRESULT()> changes[] = {
      [&] { return catalog.table()->deleteRecord(1); },
      [&] { return catalog->setCatalogName(u"alone"); },
      [&] {
        CInterfacePtr<IPack> properties;
        catalog->getCatalogProperties(properties.out());
        return catalog->setCatalogProperties(properties);
      },
      [&] { return catalog->repairCatalog(nullptr); },
  };
  for (const auto& change : changes) {
    SCOPED_TRACE(&change - changes);
    writeTestFile(catalog.path(), mirrored);
    catalog.reopen();
    EXPECT_TRUE(isStoredAsOn());
    EXPECT_OK(change());
    EXPECT_FALSE(isStoredAsOn());
    catalog.reopen();
    EXPECT_FALSE(isDamaged(catalog.get()));
    EXPECT_FALSE(isStoredAsOn());
    ASSERT_OK(catalog->closeCatalog());
  }
}

TEST_F(Mirroring, ATransferThatBreaksOffLeavesTheOldCopy) {
  CInterfacePtr<IPack> definition;
  ASSERT_OK(catalog.as<IDBMirroring2>()->readSettingsAt(MirrorEntryKind::kTableDefinition, 0, definition.out()));
  const auto name = packs::get<CXString>(definition, "RcNm"_fcc).value();
  ASSERT_OK(catalog->closeCatalog());
  const Dump before = dumpOf(copy.get());
  const auto target = copy.as<IDBMirroring2>();
  ASSERT_OK(target->beginMirrorReload());
  ASSERT_OK(target->applySettings(MirrorEntryKind::kTableDefinition, name, definition));
  ASSERT_OK(copy.as<IQorDB>()->commitForShutdown());
  copy.reopen();
  EXPECT_FALSE(isDamaged(copy.get()));
  EXPECT_EQ(dumpOf(copy.get()), before);
}

TEST_F(Mirroring, TheQueueIsAwaitedOnlyWhileItMoves) {
  const auto await = [&] { return toResult(CatalogMirroring::awaitEmptyQueue(GUID{}, std::chrono::milliseconds(30))); };
  mirror->queued = 100;
  EXPECT_FAILS(await(), CatalogError::kMirrorTimeout);
  mirror->sentPerQuestion = 1;
  EXPECT_OK(await());
  EXPECT_EQ(mirror->queued, 0);
}

TEST_F(Mirroring, AttachingKeepsTheIDAndSendsNothingUntilTheNextOpening) {
  const Dump before = dumpOf(copy.get());
  const auto properties = engineOf(catalog.get()).miscTable().getCatalogProperties();
  const auto settings = packs::findPack(properties, catalog_property::kMirroring);
  const GUID id = MirrorSettings::read(properties)->catalogID;
  ASSERT_TRUE(packs::put(settings, mirror_key::kAttach, 1));
  ASSERT_TRUE(packs::put(properties, catalog_property::kMirroring, settings.get()));
  ASSERT_OK(catalog->setCatalogProperties(properties));
  catalog.addRecord(u"not sent");
  EXPECT_EQ(dumpOf(copy.get()), before);

  catalog.reopen();
  EXPECT_TRUE(engineOf(catalog.get()).isMirrored());
  EXPECT_EQ(MirrorSettings::read(engineOf(catalog.get()).miscTable().getCatalogProperties())->catalogID, id);
}

TEST_F(Mirroring, ALocalRepairSwitchesItOff) {
  ASSERT_OK(catalog->repairCatalogLocally(nullptr));
  EXPECT_FALSE(platform::exists(sideFile));
  catalog.reopen();
  EXPECT_FALSE(engineOf(catalog.get()).isMirrored());
}

}  // namespace
}  // namespace catalog_test
