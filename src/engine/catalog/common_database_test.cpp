#include <future>
#include <stdexcept>

#include "base/security/password_hash.h"
#include "base/security/thread_context.h"
#include "base/util/scope_guard.h"
#include "engine/catalog/catalog_test_support.h"
#include "engine/storage/io/storage_error.h"
#include "engine/tables/table_error.h"
#include "interfaces/database/id_pair_table.h"
#include "interfaces/database/table_notifications.h"
#include "interfaces/fields/built_in_layout.h"
#include "interfaces/users/permission_names.h"
#include "platform/system/file_system.h"
#include "services/permissions/permissions.h"
#include "services/triggers/trigger_list.h"
#include "tests/support/second_process.h"
#include "tests/support/test_user.h"

namespace catalog_test {
namespace {

const ProcessStep kCheckNewCatalog("checkNewCatalog", [](const StepArguments& arguments) {
  const auto catalog = openTestCatalog(arguments[0]);
  EXPECT_FALSE(isDamaged(catalog));
  CXString text;
  EXPECT_OK(catalog->getCatalogName(&text));
  EXPECT_EQ(text, u"Holiday");

  const CTableList& tables = engineOf(catalog).tables();
  EXPECT_EQ(tables.getTableCount(), 8);
  const auto check = [&](const CXString& table, std::span<const built_in::Field> rows) {
    for (const built_in::Field& row : rows) {
      FieldDescription field;
      ASSERT_OK(tables.tableAs<IFieldProperties2>(table)->getFieldDescriptionByGUID(row.uid, 1, &field));
      EXPECT_EQ(std::tie(field.id, field.type.type, field.indexKind), std::tie(row.id, row.type, row.indexKind));
      EXPECT_EQ(field.displayName, row.displayName);
      EXPECT_EQ(packs::find<int32_t>(field.properties, field_property::kFlags), row.flags());
    }
  };
  check(table_name::kAssetRecords, built_in::kRecordFields);
  check(table_name::kCategories, built_in::kCategoryFields);
  for (const built_in::ListEntry& row : built_in::kListEntries) {
    ASSERT_OK(tables.tableAs<IStringListTable>(row.list)->getStringByID(row.id, 2, &text, nullptr));
    EXPECT_EQ(text, row.text);
  }
});

TEST(Catalog, NewOneReopensInAnotherProcessWithTheBuiltInLayout) {
  const TempFolder folder;
  ASSERT_OK(createTestCatalog(folder / "Holiday.kcf")->closeCatalog());
  EXPECT_TRUE(kCheckNewCatalog.run({folder / "Holiday.kcf"}));
  EXPECT_EQ(platform::listFolder(folder.path()), std::vector<std::string>{"Holiday.kcf"});
}

TEST(Catalog, AnExceptionGivesTheLocksBack) {
  struct Thrower final : ComObject<INotifyTableLayout> {
    HRESULT fieldAdded(int32_t) override { throw std::runtime_error("a listener's"); }
    HRESULT fieldUpdated(int32_t) override { return S_OK; }
    HRESULT fieldDeleted(int32_t) override { return S_OK; }
  };
  const TestCatalog catalog;
  CCommonDatabase& engine = engineOf(catalog.get());
  const auto thrower = makeObject<Thrower>();
  ASSERT_OK(catalog.table().as<IUpdateSource>()->addListener(INotifyTableLayout::kIID, thrower.get()));
  const auto throwing = []() -> bool { throw std::runtime_error("a change's"); };
  EXPECT_THROW(engine.reading(throwing), std::runtime_error);
  EXPECT_THROW(engine.writing(throwing), std::runtime_error);
  EXPECT_THROW(catalog.table()->addField(9999, u"Field", {BaseType::kInteger, {}}), std::runtime_error);
  EXPECT_TRUE(std::async(std::launch::async, [&] { return engine.tryLockShared() && engine.unlockShared(); }).get());
}

// A backup program reads the file while it is being written, and its journal at another moment.
TEST(Catalog, ACopyOfTwoMomentsIsToldFromAWholeOne) {
  TestCatalog catalog;
  // Else a slow machine saves some of the changes earlier, which fills other pages.
  const auto inOneWrite = [&](const auto& change) {
    CPhysicalFile& file = *engineOf(catalog.get()).container();
    EXPECT_OK(file.beginWrite());
    change();
    EXPECT_OK(file.endWrite());
  };
  inOneWrite([&] { fill(catalog, 200); });
  const auto closedState = [&] {
    catalog.reopen();
    const Dump dump = dumpOf(catalog.get());
    EXPECT_OK(catalog->closeCatalog());
    return std::pair(readTestFile(catalog.path()), dump);
  };
  const auto [early, earlyDump] = closedState();
  catalog.reopen();
  inOneWrite([&] {
    for (int32_t number = 0; number < 20; ++number) catalog.addRecord(u"late 7");
    EXPECT_OK(catalog.as<IQorDB>()->commitForShutdown());
  });
  const std::string journal = readTestFile(catalog.path() + "-journal");
  const auto [late, lateDump] = closedState();

  const std::string path = catalog.folder() / "Copy.kcf";
  const auto open = [&](const std::string& content) {
    platform::removeFile(path + "-journal-unused");
    writeTestFile(path, content);
    writeTestFile(path + "-journal", journal);
    auto copy = openTestCatalog(path);
    EXPECT_EQ(readTestFile(path + "-journal-unused"), journal);
    return copy;
  };
  EXPECT_FALSE(isDamaged(open(late)));
  constexpr size_t kStep = 5 * storage::kPageSize;
  for (size_t split = storage::kPageSize; split < std::min(early.size(), late.size()); split += kStep) {
    SCOPED_TRACE(split);
    const auto copy = open(late.substr(0, split) + early.substr(split));
    if (isDamaged(copy)) continue;
    const Dump dump = dumpOf(copy);
    EXPECT_TRUE(dump == earlyDump || dump == lateDump);
  }
}

TEST(Catalog, ForeignFilesAndOpenCatalogsAreLeftAlone) {
  const TestCatalog catalog;
  catalog.addRecord(u"keep me");
  const std::string content(100000, 'x');
  const auto text = newFileRef(catalog.folder().write("letter.kcf", content));
  EXPECT_FAILS(makeObject<CCommonDatabase>()->open(text), storage::Fault::kNotACatalog);
  EXPECT_EQ(catalog.folder().read("letter.kcf"), content);

  CatalogFileKind kind{};
  EXPECT_OK(makeObject<CCommonDatabase>()->getFileKind(text, &kind));
  EXPECT_EQ(kind, CatalogFileKind::kOther);
  const auto own = newFileRef(catalog.path());
  EXPECT_OK(makeObject<CCommonDatabase>()->getFileKind(own, &kind));
  EXPECT_EQ(kind, CatalogFileKind::kCatalog);

  EXPECT_FAILS(makeObject<CCommonDatabase>()->createWithLayout(nullptr, own), storage::Fault::kFileInUse);
  EXPECT_FAILS(makeObject<CCommonDatabase>()->copyFrom(catalog.get(), own, nullptr, nullptr),
               storage::Fault::kFileInUse);
  EXPECT_FAILS(catalog->backupTo(catalog.path(), nullptr, nullptr), storage::Fault::kFileInUse);
  EXPECT_EQ(findByName(catalog.get(), QueryOperator::kEqual, u"keep me").size(), 1u);
}

TEST(Catalog, SettingsAreAnnouncedAndKeptAndClosingEndsEverything) {
  TestCatalog catalog;
  const auto listener = makeObject<Listener>(catalog.get());
  ASSERT_OK(catalog->setCatalogName(u"Archive"));
  ASSERT_OK(catalog->setWriteAccessPassword(u"open sesame"));
  ASSERT_OK(catalog->setCatalogProperties(packs::record("Note"_fcc, 7, catalog_property::kStatistics, 1)));
  ASSERT_OK(catalog.as<IQorDBSettings>()->setSaveMode(true));
  CInterfacePtr<IPack> location;
  ASSERT_OK(catalog.as<IPersistence>()->saveLocation(location.out()));
  ASSERT_OK(catalog->closeCatalog());
  EXPECT_EQ(listener->take(), "name Archive, password, properties, closed");

  CInterfacePtr<ITable> table;
  EXPECT_FAILS(catalog->getTable(table_name::kAssetRecords, table.out()), CatalogError::kClosed);
  EXPECT_FAILS(catalog->setCatalogName(u"late"), CatalogError::kClosed);
  EXPECT_OK(catalog->closeCatalog());

  const auto again = makeObject<CCommonDatabase>();
  ASSERT_OK(again->loadLocation(location));
  EXPECT_EQ(again->name(), u"Archive");
  EXPECT_EQ(describe(again->miscTable().getCatalogProperties()), describe(packs::record("Note"_fcc, 7)));
  EXPECT_EQ(again->miscTable().getCatalogFlag(), SaveMode::kAtOnce);
  CXString stored;
  ASSERT_OK(again->getWriteAccessPassword(&stored));
  EXPECT_FALSE(stored.contains(u"sesame"));
  EXPECT_TRUE(passwordMatches(stored, u"open sesame"));
  EXPECT_FALSE(passwordMatches(stored, stored));

  again->setReadOnly();
  int32_t id = 0;
  EXPECT_FAILS(again->setCatalogName(u"other"), CatalogError::kNotWritable);
  EXPECT_FAILS(again->createCategory(kTopLevelCategory, u"new", &id), CatalogError::kNotWritable);
}

TEST(Catalog, TablesAndRelationsComeAndGo) {
  TestCatalog catalog;
  CInterfacePtr<IIDPairTable> pairs;
  CInterfacePtr<IStringListTable> list;
  ASSERT_OK(catalog->createIDPairTable(u"Links", pairs.out()));
  ASSERT_OK(
      catalog.as<IDatabasePrivate>()->createRelation(u"Links", table_name::kAssetRecords, table_name::kCategories));
  EXPECT_FAILS(catalog->createStringListTable(u"Links", list.out()), TableError::kTableExists);
  EXPECT_FAILS(catalog->getStringListTable(u"Links", list.out()), TableError::kMissingInterface);
  EXPECT_FAILS(catalog.as<IDatabasePrivate>()->createRelation(u"None", u"a", u"b"), TableError::kNoSuchTable);

  catalog.reopen();
  int32_t count = 0;
  ASSERT_OK(catalog.as<IDatabasePrivate>()->countRelations(&count));
  EXPECT_EQ(count, 1);
  ASSERT_OK(catalog->deleteTable(u"Links"));
  EXPECT_FAILS(catalog->deleteTable(u"Links"), TableError::kNoSuchTable);
  ASSERT_OK(catalog.as<IMasterTable>()->getTableCount(&count));
  EXPECT_EQ(count, 8);
  EXPECT_FALSE(isDamaged(catalog.get()));
}

TEST(Catalog, RightsGuardCategoriesPermissionsAndTriggers) {
  const TestCatalog catalog;
  const auto triggers = catalog.as<IDatabaseTriggers>();
  const auto ann = makeObject<TestUser>(u"ann");
  const auto bob = makeObject<TestUser>(u"bob");
  const ScopeGuard logOff([] { uscSetCurrentUserInfo(nullptr); });
  const auto trigger = packs::record(trigger_key::kInfo, packs::record(trigger_key::kOwner, ann->id).get());
  constexpr auto kKind = CatalogTriggerKind::kCatalog;

  uscSetCurrentUserInfo(ann->connection());
  int32_t key = 0;
  CPermissions permissions(newRecordPack());
  EXPECT_FAILS(catalog.as<IDBCategories>()->createCategory(0, u"mine", &key), CatalogError::kPermissionDenied);
  EXPECT_FAILS(catalog.as<IObjectPermissions>()->setObjectPermissions(1, &permissions),
               CatalogError::kPermissionDenied);
  EXPECT_FAILS(triggers->installTrigger(kKind, trigger, &key), CatalogError::kPermissionDenied);
  ann->permissions = bob->permissions = {permission::kCreateCategories, permission::kManageCatalogTriggers};
  catalog.addCategory(u"mine");
  ASSERT_OK(triggers->installTrigger(kKind, trigger, &key));

  uscSetCurrentUserInfo(bob->connection());
  CInterfacePtr<IPack> list;
  EXPECT_FAILS(triggers->saveTrigger(kKind, key, trigger), CatalogError::kPermissionDenied);
  EXPECT_OK(triggers->removeTriggerByKey(kKind, key));
  ASSERT_OK(triggers->getTriggers(kKind, list.out()));
  EXPECT_EQ(packs::count(list), 0);
  ASSERT_OK(triggers->getAllTriggers(kKind, list.out()));
  EXPECT_EQ(packs::count(list), 1);

  bob->permissions.insert(permission::kTriggerAdmin);
  EXPECT_OK(triggers->removeTriggerByKey(kKind, key));
  ASSERT_OK(triggers->getAllTriggers(kKind, list.out()));
  EXPECT_EQ(packs::count(list), 0);
}

}  // namespace
}  // namespace catalog_test
