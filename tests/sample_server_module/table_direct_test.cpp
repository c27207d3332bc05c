#include "access/database/table_direct.h"

#include <thread>

#include "access/access_error.h"
#include "access/database/database_direct.h"
#include "access/database/database_settings.h"
#include "access/server_modules/table_views.h"
#include "base/language/language.h"
#include "base/settings/prefs.h"
#include "base/text/system_string.h"
#include "base/values/pack_access.h"
#include "interfaces/database/db_categories.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/database/table_browsing.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/pixmap/pixmap.h"
#include "tests/sample_server_module/follower.h"
#include "tests/sample_server_module/sample_server_module.h"
#include "tests/support/printers.h"
#include "tests/support/results.h"
#include "tests/support/test_catalog.h"
#include "tests/support/test_pictures.h"
#include "tests/support/test_user.h"

namespace {

using record_field_id::kRating;
using record_field_id::kRecordName;

class TableDirect : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(comregRegisterModule(SAMPLE_SERVER_MODULE));
    plugIns->initialize(nullptr);
    const auto watchers = plugIns->getModulesOffering(ISampleWatcher::kIID);
    ASSERT_EQ(watchers.size(), 2u) << "the one that does not start is left out";
    ASSERT_EQ(pendingErrorCode(), 0);
    watcher = watchers[0].module.as<ISampleWatcher>();
    watcher->followWith(first);
    watchers[1].module.as<ISampleWatcher>()->followWith(second);
    table = open(table_name::kAssetRecords);
  }

  CInterfacePtr<ITable> open(const CXString& name) {
    CInterfacePtr<ITable> opened;
    const auto user = makeObject<TestUser>(u"ann")->connection();
    EXPECT_OK(makeObject<CDatabaseDirect>(catalog.get(), plugIns)->getTable(name, user, opened.out()));
    return opened;
  }
  FieldTable engineTable(const CXString& name = table_name::kAssetRecords) {
    return FieldTable::open(catalog.get(), name).value();
  }
  int32_t count() {
    int32_t records = -1;
    EXPECT_OK(table->getRecordCount(&records));
    return records;
  }

  TestCatalog catalog;
  const std::shared_ptr<CServerPlugIns> plugIns = std::make_shared<CServerPlugIns>();
  const CInterfacePtr<Follower> first = makeObject<Follower>();
  const CInterfacePtr<Follower> second = makeObject<Follower>();
  CInterfacePtr<ISampleWatcher> watcher;
  CInterfacePtr<ITable> table;
};

TEST_F(TableDirect, EachChangeIsMadeAndToldOnlyOnceTheModulesAgree) {
  const auto properties = table.as<IFieldProperties>();
  const int32_t field = engineTable().newFieldID().value();
  const int32_t id = catalog.addRecord(u"a");
  const std::string number = std::to_string(id);
  const struct {
    std::function<HRESULT()> change;
    std::string question;
    std::string notice;
  } cases[] = {
      {[&] { return table->addRecord(named(u"b"), nullptr); }, "add b? ", "added b. "},
      {[&] { return table->updateRecord(id, named(u"c")); }, "update " + number + " c? ", "a became c. "},
      {[&] { return table->deleteRecord(id); }, "delete " + number + "? ", "deleted c. "},
      {[&] {
         return table->addField(field, u"Year", {BaseType::kInteger, {}});
       },
       "add field Year 2? ", "field added. "},
      {[&] { return properties->setFieldGUID(field, GUID::generate()); }, "modify field? ", "field updated. "},
      {[&] { return properties->setExternalName(field, u"Jahr", kLanguageGerman); }, "modify field? ",
       "field updated. "},
      {[&] { return properties->setFieldProperties(field, packs::record(1, 2)); }, "modify field? ", "field updated. "},
      {[&] { return table->setFieldIndexKind(field, index_bits::kWholeValue); }, "modify field? ", "field updated. "},
      {[&] { return table->removeField(field); }, "delete field? ", "field deleted. "},
  };
  const auto state = [&] {
    CInterfacePtr<IPack> fields;
    EXPECT_OK(table.as<IFieldProperties4>()->getFieldList(fields.out()));
    return std::pair(count(), packs::bytes(fields));
  };
  for (const auto& [change, question, notice] : cases) {
    SCOPED_TRACE(question);
    const auto before = state();
    first->answer = E_FAIL;
    EXPECT_FAILS(change(), AccessError::kChangeRefused);
    EXPECT_EQ(second->take(), "");
    first->answer = E_NOTIMPL;
    second->answer = S_FALSE;
    EXPECT_FAILS(change(), AccessError::kChangeRefused);
    EXPECT_EQ(state(), before);

    second->answer = S_OK;
    EXPECT_OK(change());
    EXPECT_EQ(first->take(), question + question + question + notice);
    EXPECT_EQ(second->take(), question + question + notice);
  }
}

TEST_F(TableDirect, QueriesAndOtherTablesPassUnaskedButARebuildIsTold) {
  ASSERT_OK(table->addRecord(named(u"a"), nullptr));
  EXPECT_EQ(table->updateRecord(999, named(u"missing")), E_FAIL);
  uerIgnoreError();
  first->take();
  first->answer = E_FAIL;

  ASSERT_OK(table->updateRecordsByQuery(newQuery(table_name::kAssetRecords), named(u"b")));
  ASSERT_OK(table.as<ITableBrowsing>()->rebuildIndexes(nullptr, nullptr));
  ASSERT_OK(table->deleteRecordsByQuery(newQuery(table_name::kAssetRecords)));
  EXPECT_EQ(count(), 0);
  EXPECT_EQ(first->take(), "rebuilding. b. rebuilt. ");
  EXPECT_EQ(second->take(), "add a? added a. update 999 missing? rebuilding. b. rebuilt. ");

  CInterfacePtr<ITable> notes;
  ASSERT_OK(catalog->createTableKind1(u"Notes", notes.out()));
  EXPECT_EQ(open(u"Notes").get(), notes.get());
  EXPECT_EQ(table.as<IUpdateSource>().get(), catalog.table().as<IUpdateSource>().get());
  EXPECT_EQ(open(table_name::kCategories)->deleteRecord(1), E_FAIL);
}

TEST_F(TableDirect, AnApprovalHoldsForOneThreadAndOutlastsAChangeWithinIt) {
  first->onNotice = [&] {
    std::thread([&] { catalog.addRecord(u"somebody else's"); }).join();
    EXPECT_OK(table->addRecord(named(u"inner"), nullptr));
    catalog.addRecord(u"consequence");
  };
  ASSERT_OK(table->addRecord(named(u"outer"), nullptr));
  catalog.addRecord(u"later");
  EXPECT_EQ(first->take(), "add outer? added outer. add inner? added inner. added consequence. ");
  EXPECT_EQ(count(), 5);
}

TEST_F(TableDirect, LetsGoOfTheModulesAlsoAfterItsCatalogHasClosed) {
  const auto references = [&] { return first->AddRef(), first->Release(); };
  const uint32_t whileOpen = references();
  ASSERT_OK(catalog->closeCatalog());
  EXPECT_FAILS(table->addRecord(named(u"a"), nullptr), 8026);
  table = nullptr;
  EXPECT_EQ(references(), whileOpen - 1);
  EXPECT_EQ(pendingErrorCode(), 0);
}

TEST_F(TableDirect, AModuleThatDeclinesTheTableIsNotAsked) {
  watcher->followWith(nullptr);
  first->answer = E_FAIL;
  EXPECT_OK(open(table_name::kAssetRecords)->addRecord(named(u"a"), nullptr));
  EXPECT_EQ(pendingErrorCode(), 0);
  EXPECT_EQ(first->take(), "");
  EXPECT_EQ(second->take(), "add a? added a. ");
}

TEST_F(TableDirect, AModuleMayChangeWhatIsStored) {
  const auto jpeg = makePicture(quadrantArguments(32, 16), "jpg");
  CInterfacePtr<IPixmap> picture;
  ASSERT_OK(componentsFactory()->newPixmapFromJPEG(jpeg.data(), std::ssize(jpeg), picture.out()));
  first->onQuestion = [&](ITableRecord* record) {
    EXPECT_OK(record->setString(kRecordName, u"checked"));
    EXPECT_OK(record->setPixmap(record_field_id::kThumbnail, picture));
  };
  int32_t id = 0;
  ASSERT_OK(table->addRecord(named(u"a"), &id));
  EXPECT_EQ(second->take(), "add checked? added checked. ");
  first->onQuestion = [](ITableRecord* values) { EXPECT_OK(values->removeValue(kRecordName)); };
  ASSERT_OK(table->updateRecord(id, named(u"b")));

  catalog.reopen();
  CInterfacePtr<IRecord> stored;
  ASSERT_OK(catalog.table().as<ITableRecordAccess>()->getRecord(id, nullptr, stored.out()));
  const auto view = makeObject<CTableRecord>(stored);
  EXPECT_EQ(view.as<IRecord>().get(), stored.get());
  EXPECT_EQ(textOf(view), "-");
  ASSERT_OK(view->getPixmap(record_field_id::kThumbnail, picture.out()));
  uint32_t depth = 0;
  uint32_t width = 0;
  uint32_t height = 0;
  ASSERT_OK(picture->getDimensions(&depth, &width, &height));
  EXPECT_EQ(std::pair(width, height), std::pair(32u, 16u));
}

TEST_F(TableDirect, AModuleSeesTheFieldsTheCatalogTheClientAndItsOptions) {
  const WatchedTable seen = watcher->lastTable();
  const auto& fields = seen.fields;
  table = nullptr;
  int32_t field = 0;
  BaseType type{};
  ASSERT_OK(fields->findFieldByGUID(record_field_uid::kRating, &field, &type));
  EXPECT_EQ(std::pair(field, type), std::pair(kRating, BaseType::kStringList));
  EXPECT_FAILS(fields->findFieldByGUID(GUID::generate(), &field, &type), 0);

  CInterfacePtr<IStringListTable> ratings;
  int32_t count = 0;
  int32_t id = 0;
  bool found = false;
  ASSERT_OK(catalog->getStringListTable(table_name::kRating, ratings.out()));
  ASSERT_OK(ratings->setString(2, kLanguageDutch, u"twee"));
  ASSERT_OK(fields->getStringListCount(kRating, &count));
  EXPECT_EQ(count, 5);
  const auto entry = [&](int32_t position) {
    return textFrom(
        [&](auto text) { return fields->getStringListEntry(kRating, position, &id, kLanguageDutch, &found, text); });
  };
  EXPECT_EQ(entry(0), "-");
  EXPECT_EQ(entry(1), "twee");
  EXPECT_EQ(std::pair(id, found), std::pair(2, true));
  EXPECT_FAILS(fields->getStringListCount(kRecordName, &count), 0);

  const int32_t bare = engineTable().newFieldID().value();
  ASSERT_OK(catalog.table()->addField(bare, u"Bare", {BaseType::kReal, {}}));
  ASSERT_OK(engineTable().properties->setExternalName(bare, u"Kaal", kLanguageDutch));
  const auto nameIn = [&](uint8_t language) {
    return textFrom([&](auto name) { return fields->getLocalizedName(bare, language, &found, name); });
  };
  EXPECT_EQ(nameIn(kLanguageDutch) + nameIn(kLanguageGreek), "Kaal-");
  GUID guid;
  ASSERT_OK(fields->getFieldCount(&count));
  EXPECT_OK(fields->getFieldAt(count - 1, &field, nullptr, &type));
  EXPECT_EQ(std::pair(field, type), std::pair(bare, BaseType::kReal));
  EXPECT_FAILS(fields->getFieldAt(count - 1, &field, &guid, &type), 0);

  ASSERT_OK(catalog->setCatalogName(u"Holidays"));
  EXPECT_EQ(textFrom([&](auto name) { return seen.catalog->getCatalogName(name); }), "Holidays");
  EXPECT_EQ(textFrom([&](auto name) { return seen.client->getUserName(name); }), "ann");
  ASSERT_OK(seen.catalog->getConnectDataSize(&count));
  std::vector<uint8_t> connectData(count);
  ASSERT_OK(seen.catalog->getConnectData(connectData.data(), count));
  const auto location = newPack(connectData);
  ASSERT_OK(location->swapByteOrder(false));
  EXPECT_EQ(packs::find<CXString>(location, "LocS"_fcc), CXString(catalog.path()));

  const GUID option = GUID::generate();
  std::string value = "..";
  uint32_t size = 9;
  ASSERT_OK(watcher->options()->getOptionBinaryValue(option, value.data(), 2, &size));
  EXPECT_EQ(size, 0u);
  ASSERT_OK(watcher->options()->setOptionBinaryValue(option, "abc", 3));
  ASSERT_OK(watcher->options()->getOptionBinaryValue(option, value.data(), 2, &size));
  EXPECT_EQ(std::pair(value, size), std::pair(std::string("ab"), 2u));
}

TEST_F(TableDirect, OnlyTheNumbersThatModulesUseMostAreKept) {
  IOptions* const options = watcher->options();
  std::vector<GUID> numbers(11);
  std::ranges::generate(numbers, &GUID::generate);
  const auto read = [&](const GUID& option) {
    int32_t value = 0;
    EXPECT_OK(options->getOptionIntegerValue(option, &value));
    return value;
  };
  for (const GUID& option : numbers) EXPECT_EQ(read(option), 0);
  // The last one took the place of the first.
  EXPECT_OK(options->setOptionIntegerValue(numbers.back(), 7));
  for (const GUID& option : numbers) CPrefs().setPrefInteger(option.toString(), 5);
  EXPECT_EQ(read(numbers.back()), 7);
  EXPECT_EQ(read(numbers[1]), 0);
  EXPECT_EQ(read(numbers.front()), 5);
  plugIns->initialize(nullptr);
  EXPECT_EQ(read(numbers.back()), 5);
}

TEST_F(TableDirect, CategoryOperationsAreShownAsRecordsWithJustTheirValues) {
  const FieldTable categories = engineTable(table_name::kCategories);
  const auto all = categories.describeAll().value();
  const auto checks = plugIns->createTableTransactions(catalog.get(), nullptr, categories.name, categories.table);
  std::string shown;
  first->onQuestion = [&](ITableRecord* record) {
    using namespace category_field_uid;
    for (const GUID& guid : {kName, kCategoryType, kParentID, kOriginalID, kMacintoshVolumeID, kMacintoshDirectoryID,
                             kWindowsFolderPath, kURLFolderPath}) {
      shown += textOf(record, std::ranges::find(all, guid, &FieldDescription::guid)->id);
    }
  };
  const auto seen = [&](HRESULT result) { return SUCCEEDED(result) ? std::exchange(shown, {}) : "refused"; };
  EXPECT_EQ(seen(checks->addCategory(u"n", 7)), "n07-----");
  EXPECT_EQ(seen(checks->addRelatedCategory(u"n", 7, 9)), "n479----");
  EXPECT_EQ(seen(checks->addMacOSDirectoryCategory(u"n", 7, 1, 2)), "n87-12--");
  EXPECT_EQ(seen(checks->addWindowsDirectoryCategory(u"n", 7, u"p")), "n247---p-");
  EXPECT_EQ(seen(checks->addURLDirectoryCategory(u"n", 7, u"u")), "n407----u");
  first->take();
  EXPECT_EQ(seen(checks->setCategoryParent(3, 7)), "--7-----");
  EXPECT_EQ(first->take(), "update 3 -? ");
  EXPECT_EQ(seen(checks->makeNormalCategory(3)), "-0------");
  EXPECT_EQ(seen(checks->makeRelatedCategory(3, 9)), "-4-9----");
  EXPECT_EQ(seen(checks->setMacOSDirectory(3, 1, 2)), "-8--12--");
  EXPECT_EQ(seen(checks->setWindowsDirectory(3, u"p")), "-24----p-");
  EXPECT_EQ(seen(checks->setURLDirectory(3, u"u")), "-40-----u");
  EXPECT_EQ(seen(checks->renameCategory(3, u"n")), "n-------");
  checks->close();
}

TEST_F(TableDirect, AModuleMayRefuseTheFieldsOfTheCatalogSettings) {
  using namespace description_key;
  const FieldTable records = engineTable();
  const auto checks = plugIns->createTableTransactions(catalog.get(), nullptr, records.name, records.table);
  const GUID year = GUID::generate();
  const auto descriptions = describeTableFields(records);
  descriptions->listAppendPack(packs::record(kGUID, year, kIsModified, 1, kType, BaseType::kInteger, kNames,
                                             packs::record(kLanguageEnglish, CXString(u"Year"))));
  for (const bool agrees : {false, true}) {
    second->answer = toResult(agrees);
    EXPECT_EQ(applyCatalogProperties(packs::record(settings_key::kRecordFields, descriptions), catalog.get(),
                                     {.hasPermission = {}, .recordFields = checks}),
              agrees);
    std::optional<FieldDescription> field;
    EXPECT_TRUE(records.describe(year, &field));
    EXPECT_EQ(field.has_value(), agrees);
  }
  EXPECT_THAT(first->take(), testing::StartsWith("add field Year 2? add field Year 2? field added. "));
  catalog.addRecord(u"after the approval");
  EXPECT_EQ(first->take(), "");
  checks->close();
}

}  // namespace
