// The tables and lists of a catalog that clients open over a connection on this machine.
#include <random>
#include <thread>

#include "access/catalog/record_values.h"
#include "access/database/remote/database_server.h"
#include "access/layout/field_table.h"
#include "access/options/remote/options_server.h"
#include "access/remote/remote_error.h"
#include "access/tables/remote/id_pair_table_server.h"
#include "access/tables/remote/record_browser_server.h"
#include "access/tables/remote/string_list_table_server.h"
#include "access/tables/remote/table_protocol.h"
#include "access/tables/remote/table_server.h"
#include "base/language/language.h"
#include "base/memory/handle.h"
#include "base/values/pack_access.h"
#include "interfaces/database/record_cache.h"
#include "interfaces/database/remote_classes.h"
#include "interfaces/database/remote_database.h"
#include "tests/sample_server_module/follower.h"
#include "tests/sample_server_module/sample_server_module.h"
#include "tests/support/loopback.h"
#include "tests/support/memory_options.h"
#include "tests/support/notice_log.h"
#include "tests/support/open_door.h"
#include "tests/support/printers.h"
#include "tests/support/results.h"
#include "tests/support/silent_progress.h"
#include "tests/support/test_catalog.h"

namespace {

using record_field_id::kRecordName;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr CLSID kServedCatalog = "5D0B7E64-21C9-4A38-9F5E-C7A3160D84B2"_guid;
constexpr CLSID kServedPart = "5D0B7E64-21C9-4A38-9F5E-C7A3160D84B3"_guid;

class Log final : public ComObject<INotifyClosing, INotifyTableRecords, INotifyTableLayout, INotifyStringListTable>,
                  public NoticeLog {
 public:
  template <class... Notices>
  void listenTo(IUnknown* source) {
    const auto updates = queryInterface<IUpdateSource>(source);
    for (const HRESULT result : {updates->addListener(Notices::kIID, static_cast<Notices*>(this))...}) {
      EXPECT_OK(result);
    }
  }

  HRESULT hasClosed() override { return note("closed"); }
  HRESULT recordAdded(int32_t id) override { return note("record +" + std::to_string(id)); }
  HRESULT recordUpdated(int32_t id) override { return note("record " + std::to_string(id)); }
  HRESULT recordDeleted(int32_t id) override { return note("record -" + std::to_string(id)); }
  HRESULT fieldAdded(int32_t id) override { return note("field +" + std::to_string(id)); }
  HRESULT fieldUpdated(int32_t id) override { return note("field " + std::to_string(id)); }
  HRESULT fieldDeleted(int32_t id) override { return note("field -" + std::to_string(id)); }
  HRESULT stringAdded(int32_t id, int32_t position) override {
    return note("string +" + std::to_string(id) + " at " + std::to_string(position));
  }
  HRESULT stringChanged(int32_t id) override { return note("string " + std::to_string(id)); }
  HRESULT stringRemoved(int32_t id) override { return note("string -" + std::to_string(id)); }
};

class ServedTables : public testing::Test {
 protected:
  void SetUp() override { serve(); }
  ~ServedTables() override { network->shutdown(0); }

  void serve() {
    stub = makeObject<CDatabaseServer>(plugIns);
    ASSERT_OK(stub->setBaseObject(local.get()));
    door = makeObject<OpenDoor>(stub);
    ASSERT_OK(network->registerServerObject(kServedCatalog, door));
  }
  CInterfacePtr<IDatabase> openAs(const CXString& userName) {
    CInterfacePtr<IUnknown> proxy;
    EXPECT_OK(network->connect(CLSID_DatabaseClient, kServedCatalog, address, newUser(userName, u""), proxy.out()));
    return proxy.as<IDatabase>();
  }
  CInterfacePtr<ITable> openTable(IDatabase* catalog, const CXString& name = table_name::kAssetRecords) {
    CInterfacePtr<ITable> table;
    EXPECT_OK(catalog->getTable(name, table.out()));
    return table;
  }
  std::string nameOf(int32_t id) {
    CInterfacePtr<IRecord> record;
    CXString name;
    EXPECT_OK(local.table().as<ITableRecordAccess>()->getRecord(id, nullptr, record.out()));
    EXPECT_OK(record->getString(kRecordName, &name));
    return name.toUtf8();
  }

  const CXString address = configureFreePort();
  const CInterfacePtr<IConnectionManager> network = startConnectionManager(true);
  TestCatalog local;
  const std::shared_ptr<CServerPlugIns> plugIns = std::make_shared<CServerPlugIns>();
  CInterfacePtr<CDatabaseServer> stub;
  CInterfacePtr<OpenDoor> door;
};

int32_t countOf(ITable* table) {
  int32_t count = -1;
  EXPECT_OK(table->getRecordCount(&count));
  return count;
}

/// Everything about the fields of a table, in its order.
std::vector<std::string> fieldsOf(IDatabase* catalog, const CXString& name) {
  std::vector<std::string> result;
  const auto fields = FieldTable::open(catalog, name);
  const auto all = fields->describeAll().value();
  for (const FieldDescription& field : all) {
    std::string text = std::to_string(field.id) + " " + field.guid.toString() + " " + field.internalName.toUtf8() +
                       " " + std::to_string(static_cast<int>(field.type.type)) + field.type.stringListTable.toUtf8() +
                       " " + std::to_string(field.indexKind) + " " + field.displayName.toUtf8() + " " +
                       std::to_string(field.language);
    for (const auto& pack : {field.names, field.properties}) {
      const auto bytes = packs::bytes(pack);
      text += " " + std::to_string(std::hash<std::string>()({bytes.begin(), bytes.end()}));
    }
    for (const uint8_t language : {kLanguageNone, kLanguageGerman}) {
      CXString display;
      bool found = false;
      EXPECT_OK(fields->properties->getExternalName(field.id, language, &display, &found));
      text += " " + display.toUtf8() + (found ? "!" : "?");
    }
    result.push_back(text);
  }
  return result;
}

TEST_F(ServedTables, FieldsAreThoseOfTheLocalTableAfterEveryChange) {
  const auto remote = openAs(u"admin");
  const auto reader = openAs(u"reader");
  const auto table = openTable(remote);
  const auto properties = table.as<IFieldProperties>();
  const auto fields = FieldTable::open(remote, table_name::kAssetRecords).value();
  const int32_t id = fields.newFieldID().value();
  const auto log = makeObject<Log>();
  log->listenTo<INotifyTableLayout>(openTable(reader));

  const std::function<HRESULT()> changes[] = {
      [] { return S_OK; },
      [&] {
        return toResult(fields.addField(id, GUID::generate(), u"Year", {BaseType::kInteger, {}}));
      },
      [&] { return properties->setExternalName(id, u"Jahr", kLanguageGerman); },
      [&] { return properties->setFieldProperties(id, packs::record(1, 2)); },
      [&] { return toResult(fields.setIndexes(id, index_bits::kWholeValue, true)); },
      [&] { return table->removeField(id); },
  };
  for (const auto& change : changes) {
    EXPECT_OK(change());
    for (const char16_t* name : {table_name::kAssetRecords, table_name::kCategories}) {
      const auto expected = fieldsOf(local.get(), name);
      EXPECT_EQ(fieldsOf(remote, name), expected);
    }
  }
  const std::string number = std::to_string(id);
  const auto told = log->take(6);
  EXPECT_EQ(told.front(), "field +" + number);
  EXPECT_EQ(told.back(), "field -" + number);
  EXPECT_EQ(std::ranges::count(told, told.front()), 1);
  EXPECT_EQ(fieldsOf(reader, table_name::kAssetRecords), fieldsOf(local.get(), table_name::kAssetRecords));
}

TEST_F(ServedTables, ChangesOfRecordsArriveOnceAndTheCountFollows) {
  const auto first = openTable(openAs(u"admin"));
  const auto second = openTable(openAs(u"admin"));
  EXPECT_EQ(countOf(first) + countOf(second), 0);
  const auto log = makeObject<Log>();
  log->listenTo<INotifyTableRecords>(second);

  const int32_t category = local.addCategory(u"Birds");
  int32_t id = 0;
  const auto record = named(u"a");
  ASSERT_OK(first->addRecord(record, &id));
  int32_t recordsOwn = 0;
  EXPECT_OK(record->getRecordID(&recordsOwn));
  EXPECT_EQ(recordsOwn, id);
  EXPECT_EQ(countOf(first), 1) << "after one's own change";
  ASSERT_OK(first->updateRecord(id, named(u"b")));
  EXPECT_EQ(nameOf(id), "b");
  ASSERT_OK(first->updateRecordsByQuery(newQuery(table_name::kAssetRecords), named(u"c")));
  EXPECT_EQ(nameOf(id), "c");
  const auto sorted = newRecord();
  const std::vector<uint8_t> categories{0, 0, 0, static_cast<uint8_t>(category)};
  ASSERT_OK(sorted->putBytes(pseudo_field::kCategories, categories.data(), 4));
  ASSERT_OK(first->updateRecordsByQuery(newQuery(table_name::kAssetRecords), sorted));
  CInterfacePtr<IRecord> stored;
  ASSERT_OK(local.table().as<ITableRecordAccess>()->getRecord(id, nullptr, stored.out()));
  EXPECT_THAT(record_values::bytes(stored, pseudo_field::kCategories), testing::Optional(categories));
  ASSERT_OK(first->deleteRecord(id));
  const std::string number = std::to_string(id);
  EXPECT_THAT(log->take(5), ElementsAre("record +" + number, "record " + number, "record " + number, "record " + number,
                                        "record -" + number));
  EXPECT_EQ(countOf(second), 0);
}

TEST_F(ServedTables, DeletedRecordsComeBackWithProgress) {
  const auto table = openTable(openAs(u"admin"));
  ASSERT_OK(table->setRecordRecovery(true));
  bool possible = false;
  ASSERT_OK(table->getRecordRecovery(&possible));
  EXPECT_TRUE(possible);
  const int32_t id = local.addRecord(u"a");
  ASSERT_OK(table->deleteRecord(id));
  int32_t count = 0;
  ASSERT_OK(table->getRecoverableCount(&count));
  ASSERT_OK(table->canRecoverRecords(&possible));
  EXPECT_TRUE(possible);
  EXPECT_EQ(count, 1);
  ASSERT_OK(table->recoverDeletedRecords(makeObject<SilentProgress>([] { return false; })));
  EXPECT_EQ(nameOf(id), "a");
}

TEST_F(ServedTables, AnAddedRecordStaysCachedUntilSomebodyChangesIt) {
  const auto remote = openAs(u"admin");
  const auto table = openTable(remote);
  const auto cache = createInstance<IRecordCache>(CLSID_RecordCache);
  const auto cached = [&](int32_t id) {
    int64_t key = 0;
    CInterfacePtr<IRecord> record;
    const auto keys = cache.as<IRecordCacheKeyGen>();
    const std::vector<int32_t> fields{kRecordName};
    EXPECT_OK(keys->acquireKey(remote.as<IUnknown>().get(), table_name::kAssetRecords, &key));
    EXPECT_OK(cache->lookupRecord(id, key, newIDList(fields), record.out()));
    EXPECT_OK(keys->releaseKey(key));
    return record != nullptr;
  };
  ASSERT_OK(table.as<ISetCache>()->setCache(remote, table_name::kAssetRecords, cache));
  for (const bool isDeleted : {false, true}) {
    int32_t id = 0;
    ASSERT_OK(table->addRecord(named(u"a"), &id));
    EXPECT_TRUE(cached(id));
    ASSERT_OK(isDeleted ? table->deleteRecord(id) : table->updateRecord(id, named(u"b")));
    EXPECT_FALSE(cached(id));
  }
}

TEST_F(ServedTables, WithoutNoticesNothingIsKept) {
  const auto user = newUser(u"admin", u"");
  const auto table = makeObject<CTableServer>();
  ASSERT_OK(table->initialize({.tableName = table_name::kAssetRecords, .catalog = stub, .user = user}));
  ASSERT_OK(table->setBaseObject(local.table()));
  ASSERT_OK(network->registerServerObject(kServedPart, makeObject<OpenDoor>(table)));
  CInterfacePtr<IUnknown> proxy;
  ASSERT_OK(network->connect(CLSID_TableClient, kServedPart, address, user, proxy.out()));
  const auto remote = proxy.as<ITable>();
  const auto log = makeObject<Log>();
  for (int round = 0; round < 3; ++round) {
    EXPECT_EQ(countOf(remote), round);
    log->listenTo<INotifyTableRecords>(remote);
    ASSERT_OK(remote.as<IUpdateSource>()->removeListener(static_cast<INotifyTableRecords*>(log.get())));
    local.addRecord(u"a");
  }
}

TEST_F(ServedTables, ManyClientsChangeATableAtOnce) {
  constexpr int kClients = 4;
  constexpr int kRecords = 50;
  std::vector<std::thread> clients;
  std::vector<CInterfacePtr<Log>> logs;
  std::vector<CInterfacePtr<ITable>> tables;
  for (int client = 0; client < kClients; ++client) {
    tables.push_back(openTable(openAs(u"admin")));
    logs.push_back(makeObject<Log>());
    logs.back()->listenTo<INotifyTableRecords>(tables.back());
  }
  for (const auto& table : tables) {
    clients.emplace_back([&table] {
      for (int i = 0; i < kRecords; ++i) {
        int32_t id = 0;
        EXPECT_OK(table->addRecord(named(u"x"), &id));
        EXPECT_GT(countOf(table), i);
      }
    });
  }
  for (auto& client : clients) client.join();
  for (int client = 0; client < kClients; ++client) {
    EXPECT_EQ(logs[client]->take(kClients * kRecords).size(), size_t{kClients * kRecords});
    EXPECT_EQ(countOf(tables[client]), kClients * kRecords);
  }
}

TEST_F(ServedTables, AStringListEqualsTheLocalOneAfterRandomChanges) {
  CInterfacePtr<IStringListTable> ours;
  CInterfacePtr<IStringListTable> theirs;
  CInterfacePtr<IStringListTable> readers;
  ASSERT_OK(local->getStringListTable(table_name::kStatus, ours.out()));
  ASSERT_OK(openAs(u"admin")->getStringListTable(table_name::kStatus, theirs.out()));
  ASSERT_OK(openAs(u"reader")->getStringListTable(table_name::kStatus, readers.out()));
  const auto contentOf = [](IStringListTable* list) {
    std::string content;
    int32_t count = 0;
    EXPECT_OK(list->countStrings(&count));
    for (int32_t position = 0; position < count; ++position) {
      for (const uint8_t language : {kLanguageNone, kLanguageGerman}) {
        int32_t id = 0;
        CXString text;
        CXString sameText;
        bool exact = false;
        EXPECT_OK(list->getStringAt(position, language, &id, &text, &exact));
        EXPECT_OK(list->getStringByID(id, language, &sameText, nullptr));
        EXPECT_EQ(sameText, text);
        content += std::to_string(id) + text.toUtf8() + (exact ? "! " : " ");
      }
    }
    return content;
  };

  std::mt19937 random(3);
  const auto log = makeObject<Log>();
  log->listenTo<INotifyStringListTable>(readers);
  int32_t known = 0;
  ASSERT_OK(theirs->appendString(kLanguageNone, CXString(std::u16string(1000, u'x')), &known));
  EXPECT_THAT(log->take(1), testing::SizeIs(1));
  for (int step = 0; step < 60; ++step) {
    int32_t count = 0;
    EXPECT_OK(ours->countStrings(&count));
    const auto position = static_cast<int32_t>(random() % (count + 1));
    const uint8_t language = random() % 2 ? kLanguageGerman : kLanguageNone;
    const CXString text = CXString::fromNumber(step);
    const auto placement = static_cast<StringPlacement>(random() % 2);
    HRESULT result = S_OK;
    switch (random() % 8) {
      case 0:
        result = theirs->appendString(language, text, nullptr);
        break;
      case 1:
        result = theirs->insertStringAt(language, text, position, nullptr);
        break;
      case 2:
        result = theirs->insertStringBeside(language, text, known, placement, nullptr);
        break;
      case 3:
        result = theirs->appendStringWithID(language, text, 1000 + step);
        break;
      case 4:
        result = theirs->insertStringAtWithID(language, text, position, 1000 + step);
        break;
      case 5:
        result = theirs->insertStringBesideWithID(language, text, known, placement, 1000 + step);
        break;
      case 6:
        result = theirs->setString(known, language, text);
        break;
      case 7:
        result = count > 3 && position == 0 ? theirs->removeStringAt(count - 1) : S_OK;
        break;
    }
    if (FAILED(result)) {  // The known string may have been the last one.
      uerIgnoreError();
      ASSERT_OK(theirs->appendString(language, text, &known));
    }
    ASSERT_EQ(contentOf(theirs), contentOf(ours)) << "step " << step;
  }
  ASSERT_OK(theirs->removeStringByID(known));
  for (auto told = log->take(1); !told.empty() && told.back() != "string -" + std::to_string(known);)
    told = log->take(1);
  EXPECT_EQ(contentOf(readers), contentOf(ours));
  CXString name;
  EXPECT_OK(theirs->getTableName(&name));
  EXPECT_EQ(name, table_name::kStatus);
  EXPECT_EQ(theirs->getStringAt(9999, kLanguageNone, nullptr, &name, nullptr), E_FAIL);
  uerIgnoreError();
}

TEST_F(ServedTables, RelationsAndRecordsAreRead) {
  const auto remote = openAs(u"admin");
  CInterfacePtr<IIDPairTable> pairs;
  ASSERT_OK(remote->createIDPairTable(u"Pairs", pairs.out()));
  const auto idsOf = [](IIDList* list) {
    int32_t count = 0;
    EXPECT_OK(list->getCount(&count));
    std::vector<int32_t> ids(count);
    EXPECT_OK(list->getIDs(0, count, ids.data(), &count));
    return ids;
  };
  ASSERT_OK(pairs->addPair(1, 2));
  ASSERT_OK(pairs->addRights(1, newIDList(std::vector<int32_t>{3, 4})));
  ASSERT_OK(pairs->addLefts(newIDList(std::vector<int32_t>{5, 6}), 2));
  ASSERT_OK(pairs->removePair(1, 3));
  CInterfacePtr<IIDList> found;
  ASSERT_OK(pairs->getRights(1, found.out()));
  EXPECT_THAT(idsOf(found), ElementsAre(2, 4));
  found.release();
  ASSERT_OK(pairs->getLefts(2, found.out()));
  EXPECT_THAT(idsOf(found), ElementsAre(1, 5, 6));
  ASSERT_OK(pairs->removeLeft(5));
  ASSERT_OK(pairs->removeRight(4));
  int32_t count = 0;
  ASSERT_OK(pairs->getPairCount(&count));
  EXPECT_EQ(count, 2);

  for (const char16_t* name : {u"a", u"b"}) local.addRecord(name);
  const auto browser =
      FieldTable::open(remote, table_name::kAssetRecords)->browse(newQuery(table_name::kAssetRecords), {kRecordName});
  ASSERT_TRUE(browser);
  ASSERT_OK(browser->browseCount(&count));
  EXPECT_EQ(count, 2);
  std::string names;
  CInterfacePtr<IRecord> record;
  for (HRESULT more = browser->browseFirst(record.out()); SUCCEEDED(more); more = browser->browseNext(record.out())) {
    int32_t id = 0;
    CXString name;
    EXPECT_OK(record->getRecordID(&id));
    EXPECT_OK(record->getString(kRecordName, &name));
    EXPECT_EQ(name.toUtf8(), nameOf(id));
    names += name.toUtf8();
    record.release();
  }
  uerIgnoreError();
  EXPECT_EQ(names, "ab");
}

TEST_F(ServedTables, EachChangeTakesItsRight) {
  using namespace permission;
  door->permissions[u"importer"] = {kModifyRecords};
  door->permissions[u"manager"] = {kModifyCatalogSettings};
  const int32_t record = local.addRecord(u"a");
  CInterfacePtr<IIDPairTable> pairs;
  ASSERT_OK(local->createIDPairTable(u"Pairs", pairs.out()));
  for (const char16_t* user : {u"reader", u"importer", u"manager"}) {
    SCOPED_TRACE(CXString(user).toUtf8());
    const auto catalog = openAs(user);
    const auto table = openTable(catalog);
    CInterfacePtr<IStringListTable> list;
    CInterfacePtr<IIDPairTable> relation;
    ASSERT_OK(catalog->getStringListTable(table_name::kStatus, list.out()));
    ASSERT_OK(catalog->getIDPairTable(u"Pairs", relation.out()));
    const bool isManager = CXString(user) == u"manager";
    const bool isImporter = CXString(user) == u"importer";
    const auto expect = [](bool allowed, HRESULT result) {
      EXPECT_EQ(SUCCEEDED(result), allowed);
      uerIgnoreError();
    };
    expect(isImporter, table->updateRecord(record, named(u"b")));
    expect(isManager, table.as<IFieldProperties>()->setExternalName(kRecordName, u"Titel", kLanguageGerman));
    expect(isManager, table->setRecordRecovery(true));
    expect(isManager || isImporter, list->appendString(kLanguageNone, u"New", nullptr));
    expect(isManager, list->removeStringAt(0));
    expect(isManager, relation->addPair(1, 2));
    expect(false, openTable(catalog, table_name::kCategories)->addRecord(named(u"c"), nullptr));
  }
}

TEST_F(ServedTables, PartsCloseWithTheirCatalog) {
  const auto remote = openAs(u"admin");
  const auto table = openTable(remote);
  CInterfacePtr<IStringListTable> list;
  ASSERT_OK(remote->getStringListTable(table_name::kStatus, list.out()));
  const auto log = makeObject<Log>();
  log->listenTo<INotifyClosing>(table);
  log->listenTo<INotifyClosing>(list);
  ASSERT_OK(local->closeCatalog());
  EXPECT_THAT(log->take(2), ElementsAre("closed", "closed"));
  int32_t count = 0;
  while (SUCCEEDED(table->getRecordCount(&count)) || SUCCEEDED(list->countStrings(&count))) {
  }
  uerIgnoreError();
  EXPECT_FAILS(table->getFieldCount(&count), AccessError::kNoTarget);
}

// Whatever a client sends, it gets an answer, and the next request is served.
template <class Stub>
void sendJunk(const CInterfacePtr<Stub>& stub, IUserInfo* user) {
  const auto junk = packs::record(30, -1, 31, -5, 34, -1, 39, -1, 41, 1000, 47, newRecordPack(), 48, newListPack(), 15,
                                  -5, 16, -1, 17, CXString(u"x"), 18, 9, 19, -1, 20, -1, "IDLT"_fcc, newRecordPack(),
                                  "idLE"_fcc, -1, "opID"_fcc, GUID_NULL, "COMC"_fcc, 1);
  for (const int32_t code : stub->messageCodes()) {
    for (IPack* request : {static_cast<IPack*>(nullptr), junk.get()}) {
      CInterfacePtr<IPack> reply;
      CInterfacePtr<IMessageSink> sink;
      const HRESULT result = stub->handleMessage(user, code, request, nullptr, reply.out(), sink.out());
      EXPECT_TRUE(result == S_OK || result == E_FAIL) << code << " " << result;
      uerIgnoreError();
    }
  }
  CInterfacePtr<IPack> reply;
  CInterfacePtr<IMessageSink> sink;
  const auto send = [&](int32_t code) {
    return stub->handleMessage(user, code, junk, nullptr, reply.out(), sink.out());
  };
  EXPECT_FAILS(send("????"_fcc), AccessError::kUnknownMessage);
  EXPECT_EQ(send(kMessagePeerGone), kSinkClosed);
  for (const int32_t code : stub->messageCodes()) EXPECT_EQ(send(code), kSinkClosed);
}

TEST_F(ServedTables, AnyMessageGetsAnAnswer) {
  const auto user = newUser(u"admin", u"");
  user->setAdministrator(true);
  const auto partStub = [&]<class Stub>(CInterfacePtr<Stub> part, IUnknown* served) {
    EXPECT_OK(part->initialize({.tableName = u"Junk", .catalog = stub, .user = user}));
    EXPECT_OK(part->setBaseObject(served));
    return part;
  };
  CInterfacePtr<ITable> table;
  CInterfacePtr<IStringListTable> list;
  CInterfacePtr<IIDPairTable> pairs;
  ASSERT_OK(local->createTableKind1(u"Junk", table.out()));
  ASSERT_OK(local->createStringListTable(u"List", list.out()));
  ASSERT_OK(local->createIDPairTable(u"Pairs", pairs.out()));
  local.addRecord(u"a");
  const auto browser = FieldTable::open(local.get(), table_name::kAssetRecords)
                           ->browse(newQuery(table_name::kAssetRecords), {kRecordName});
  sendJunk(partStub(makeObject<CTableServer>(), table), user);
  sendJunk(partStub(makeObject<CStringListTableServer>(), list), user);
  sendJunk(partStub(makeObject<CIDPairTableServer>(), pairs), user);
  sendJunk(partStub(makeObject<CRecordBrowserServer>(), browser), user);
  const auto options = makeObject<COptionsServer>();
  ASSERT_OK(options->setBaseObject(std::make_shared<MemoryOptions>()->wrapper()));
  sendJunk(options, user);
}

TEST_F(ServedTables, OlderClientsGetOnlyTheNamesInTheirLanguages) {
  const auto user = newUser(u"reader", u"");
  const auto table = makeObject<CTableServer>();
  ASSERT_OK(openTable(local.get()).as<IFieldProperties>()->setExternalName(kRecordName, u"Namma", kLanguageSami));
  ASSERT_OK(table->initialize({.tableName = table_name::kAssetRecords, .catalog = stub, .user = user}));
  ASSERT_OK(table->setBaseObject(local.table()));
  for (const int32_t version : {kFirstUTCClientVersion - 1, kFirstUTCClientVersion}) {
    ASSERT_OK(user.as<IUserInfo5>()->setClientVersion(version, 0));
    CInterfacePtr<IPack> fields;
    CInterfacePtr<IMessageSink> sink;
    ASSERT_OK(table->handleMessage(user, table_message::kDescribeFields, packs::record(field_key::kLanguage, 0),
                                   nullptr, fields.out(), sink.out()));
    const auto list = packs::listPacks(fields);
    EXPECT_EQ(
        std::ranges::any_of(
            *list, [](IPack* field) { return packs::has(packs::getPack(field, field_key::kNames), kLanguageSami); }),
        version == kFirstUTCClientVersion);
  }
}

TEST_F(ServedTables, OptionsOfTheServerAreReadAndChanged) {
  const auto source = std::make_shared<MemoryOptions>();
  const auto served = source->wrapper();
  const auto options = makeObject<COptionsServer>();
  ASSERT_OK(options->setBaseObject(served));
  ASSERT_OK(network->registerServerObject(kServedPart, makeObject<OpenDoor>(options)));
  const auto openAs = [&](const CXString& name) {
    CInterfacePtr<IUnknown> proxy;
    EXPECT_OK(network->connect(CLSID_OptionsClient, kServedPart, address, newUser(name, u""), proxy.out()));
    return proxy.as<IOptions>();
  };
  const auto remote = openAs(u"admin");
  const auto other = openAs(u"ann");

  const GUID option = GUID::generate();
  EXPECT_FAILS(other->setOptionIntegerValue(option, 7), AccessError::kNotAllowed);
  bool present = true;
  ASSERT_OK(remote->optionHasValue(option, &present));
  EXPECT_FALSE(present);
  int32_t number = 0;
  ASSERT_OK(remote->setOptionIntegerValue(option, 7));
  ASSERT_OK(remote->getOptionIntegerValue(option, &number));
  EXPECT_EQ(number, 7);
  ASSERT_OK(remote->setOptionStringValue(option, u"Täglich"));
  EXPECT_EQ(textFrom([&](char16_t** text) { return remote->getOptionStringValue(option, text); }), "Täglich");
  const std::vector<uint8_t> bytes{1, 2, 3};
  std::vector<uint8_t> start(2);
  uint32_t size = 0;
  ASSERT_OK(remote->setOptionBinaryValue(option, bytes.data(), 3));
  ASSERT_OK(remote->getOptionBinaryValue(option, start.data(), 2, &size));
  EXPECT_EQ(size, 3u);
  EXPECT_THAT(start, ElementsAre(1, 2));
  ASSERT_OK(served->optionHasValue(option, &present));
  EXPECT_TRUE(present);
}

TEST_F(ServedTables, AModuleOfTheServerDecidesAndAnswers) {
  ASSERT_TRUE(comregRegisterModule(SAMPLE_SERVER_MODULE));
  plugIns->initialize(nullptr);
  EXPECT_TRUE(plugIns->hasTableTransactionModules());
  const auto follower = makeObject<Follower>();
  const auto watcher = plugIns->getModulesOffering(ISampleWatcher::kIID).front();
  watcher.module.as<ISampleWatcher>()->followWith(follower);

  const auto remote = openAs(u"admin");
  const auto table = openTable(remote);
  follower->answer = E_FAIL;
  EXPECT_EQ(table->addRecord(named(u"a"), nullptr), E_FAIL);
  uerIgnoreError();
  EXPECT_EQ(countOf(table), 0);
  follower->answer = S_OK;
  ASSERT_OK(table->addRecord(named(u"b"), nullptr));
  local.addRecord(u"somebody else's");
  EXPECT_EQ(follower->take(), "add a? add b? added b. ");

  const auto messages = remote.as<IServerModuleMessages>();
  CXString answer;
  ASSERT_OK(messages->sendServerModuleMessage(u"WATCHER", u"hello", u"you", &answer));
  EXPECT_EQ(answer, u"admin: hello you");
  ASSERT_OK(messages->sendServerModuleMessage(watcher.classID.toString(), u"", u"", &answer));
  EXPECT_EQ(answer, u"");
  EXPECT_FAILS(messages->sendServerModuleMessage(u"Nobody", u"x", u"", &answer), AccessError::kNoSuchModule);

  void* reply = nullptr;
  ASSERT_OK(remote.as<IEnterpriseDatabase2>()->sendServerModuleData(u"Watcher", "abc", 3, &reply));
  EXPECT_EQ(std::string_view(static_cast<const char*>(reply), 3), "cba");
  ommDisposePtr(reply);

  // The search ends there, though the next module has the name.
  watcher.module.as<ISampleWatcher>()->forgetName();
  EXPECT_FAILS(messages->sendServerModuleMessage(u"Watcher", u"x", u"", &answer), 42);
}

}  // namespace
