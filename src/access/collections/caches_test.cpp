#include <atomic>
#include <random>
#include <thread>

#include "access/collections/collection_local.h"
#include "access/collections/collections_folder.h"
#include "access/collections/collections_test_support.h"
#include "access/collections/prefetch_request.h"
#include "access/collections/record_id_cache.h"
#include "access/collections/remote/read_ahead.h"
#include "access/remote/gdb_object.h"
#include "access/remote/remote_error.h"
#include "base/containers/interface_list.h"
#include "base/settings/registry.h"
#include "interfaces/database/cached_collection.h"
#include "interfaces/database/record_cache.h"
#include "interfaces/database/table_notifications.h"
#include "platform/system/file_system.h"

using namespace collections_testing;

namespace {

template <class... Values>
CInterfacePtr<IRecord> numbered(int32_t id, const Values&... values) {
  const auto made = record(values...);
  made->setRecordID(id);
  return made;
}

TEST(ItemList, AgreesWithAVector) {
  ItemList list;
  Items model;
  std::mt19937 random(3);
  for (int32_t step = 0; step < 12'000; ++step) {
    const bool growing = step < 6000;
    const auto position = static_cast<int32_t>(random() % (model.size() + 1));
    if (position == std::ssize(model) || random() % 8 < (growing ? 7u : 1u)) {
      ASSERT_EQ(list.insert(position, {step % 3, step}), position);
      model.insert(model.begin() + position, {step % 3, step});
    } else {
      ASSERT_EQ(list.at(position), model[position]);
      ASSERT_EQ(list.remove(model[position]), position);
      model.erase(model.begin() + position);
    }
  }
  EXPECT_EQ(list.all(), model);
}

TEST(ItemList, FollowsChangesAtBothEndsOfALongListThatIsNew) {
  Items model;
  for (int32_t id = 0; id < 200'000; ++id) model.push_back({id % 2, id / 2});
  ItemList list;
  list.edit([&](Items& items, uint64_t) { items = model; });
  const auto last = static_cast<int32_t>(model.size() - 1);
  // Moving searches nothing, and splits and empties blocks.
  for (const auto& [from, to] : {std::pair{last, 0}, {0, last}, {0, last}, {last, 0}}) {
    for (int32_t step = 0; step < 600; ++step) ASSERT_TRUE(list.move(from, to));
    std::ranges::rotate(model, from == 0 ? model.begin() + 600 : model.end() - 600);
    for (const int32_t position : {0, 599, 600, 5000, last - 300, last})
      EXPECT_EQ(list.find(model[position]), position);
  }
  for (int32_t position = 0; position <= last; position += 97) ASSERT_EQ(list.find(model[position]), position);
}

TEST(ItemList, FindsTheFirstOfRepeatedItems) {
  ItemList list;
  list.edit([](Items& items, uint64_t) {
    for (int32_t index = 0; index < 1200; ++index) items.push_back({1, index % 600});
  });
  EXPECT_EQ(list.remove({1, 7}), 7);
  EXPECT_EQ(list.remove({1, 7}), 606);
  EXPECT_EQ(list.find({1, 7}), ItemList::kNotFound);
}

TEST(ItemList, ItemsThatStayInTheirPlaceHaveChangedToo) {
  ItemList list;
  for (int32_t id = 0; id < 3; ++id) list.insert(id, {1, id});
  const ItemList::Reading reading(list);
  const uint64_t placing = list.placing();
  EXPECT_EQ(list.place({1, 1}, 1, placing)->to, 1);
  EXPECT_FALSE(list.place({1, 7}, 1, placing));
  EXPECT_THAT(list.load(reading, 1, IDs{1, 0, 2}), ElementsAre(tRecordRec{1, 1}));
}

TEST(RecordIDCache, PagesAtItsBordersAndCentresElsewhere) {
  const std::pair<int32_t, CRecordIDCache::Range> cases[] = {
      {300, {300, 100}}, {199, {100, 100}}, {1000, {951, 100}}, {5, {0, 100}}, {5000, {1950, 50}}};
  CRecordIDCache cache;
  cache.setTotalCount(2000);
  cache.storeWindow(200, IDs(150));
  for (const auto& [position, range] : cases) {
    cache.setRequestedIndex(position);
    EXPECT_EQ(cache.chooseWindow(), range) << position;
  }
  EXPECT_FAILS(cache.lookupID(2000, nullptr), RemoteError::kPastTheEnd);
}

TEST(CollectionLocal, AnswersAsTheEngineDoesThroughChanges) {
  Member catalog;
  for (int32_t i = 0; i < 250; ++i) catalog.add(kRank, i * 37 % 101);
  CInterfacePtr<ICollection> engine;
  ASSERT_OK(catalog->createCollection(newQuery(table_name::kAssetRecords), engine.out()));
  const auto cached = createInstance<ICollection>(CLSID_CollectionLocal);
  EXPECT_FAILS(cached->findAll(), AccessError::kNoTarget);
  ASSERT_OK(cached.as<ISetBaseObject>()->setBaseObject(engine));

  const auto idsOf = [](ICollection* collection, int32_t start, int32_t count) {
    CInterfacePtr<IUnsortedIDList> ids;
    EXPECT_OK(collection->getRecordIDs(start, count, ids.out()));
    return id_lists::read(ids).value();
  };
  const auto expectSame = [&] {
    for (const auto& [start, count] : {std::pair{90, 30}, {0, 1000}, {240, 50}, {95, 10}}) {
      EXPECT_EQ(idsOf(cached, start, count), idsOf(engine, start, count));
    }
  };
  expectSame();
  ASSERT_OK(cached->sortByField(kRank));
  expectSame();
  catalog.add(kRank, -1);
  expectSame();
  ASSERT_OK(catalog.table()->deleteRecord(7));
  expectSame();

  CInterfacePtr<IRecord> read;
  int32_t id = 0;
  ASSERT_OK(cached->setPosition(248));
  ASSERT_OK(cached->nextRecord(newIDList(), read.out()));
  read->getRecordID(&id);
  EXPECT_THAT(idsOf(engine, 249, 1), ElementsAre(id));
  EXPECT_FAILS(cached->nextRecord(newIDList(), read.out()), RemoteError::kPastTheEnd);
  EXPECT_OK(cached->close());
}

TEST(CollectionLocal, AnswersWithRecordsOfOneMomentWhileOthersAddSomeInFront) {
  Member catalog;
  IDs there;
  for (int32_t rank = 0; rank < 60; ++rank) there.push_back(catalog.add(kRank, rank));
  CInterfacePtr<ICollection> engine;
  ASSERT_OK(catalog->createCollection(newQuery(table_name::kAssetRecords), engine.out()));
  const auto cached = createInstance<ICollection>(CLSID_CollectionLocal);
  ASSERT_OK(cached.as<ISetBaseObject>()->setBaseObject(engine));
  ASSERT_OK(cached->sortByField(kRank));

  std::atomic<bool> isRead = false;
  std::thread colleague([&] {
    while (!isRead) EXPECT_OK(catalog.table()->deleteRecord(catalog.add(kRank, -1)));
  });
  for (int32_t round = 0; round < 20'000 && !testing::Test::HasFailure(); ++round) {
    CInterfacePtr<IUnsortedIDList> list;
    EXPECT_OK(cached->getRecordIDs(0, 80, list.out()));
    IDs ids = id_lists::read(list).value();
    if (ids.size() > there.size()) ids.erase(ids.begin());
    EXPECT_EQ(ids, there) << "in round " << round;
  }
  isRead = true;
  colleague.join();
  EXPECT_OK(cached->close());
}

TEST(CollectionLocal, PrefetchesFromTheEngineAndRefusesWrongListeners) {
  Member catalog;
  const IDs ids{catalog.add(kRank, 4), catalog.add(kRank, 5), catalog.add(kRank, 6)};
  CInterfacePtr<ICollection> engine;
  ASSERT_OK(catalog->createCollection(newQuery(table_name::kAssetRecords), engine.out()));
  const auto cached = makeObject<CCollectionLocal>();
  ASSERT_OK(cached->setBaseObject(engine));

  CPrefetchRequest request;
  for (const int32_t id : {ids[0], ids[2]}) ASSERT_OK(request.addRecord(numbered(id), newIDList(IDs{kRank}), false));
  CInterfaceList records;
  ASSERT_OK(cached->doPrefetchRecords(request, &records));
  IDs ranks;
  for (const auto& fetched : records) fetched.as<IRecord>()->getLong(kRank, &ranks.emplace_back());
  EXPECT_THAT(ranks, ElementsAre(4, 6));

  EXPECT_FAILS(cached->addListener(INotifyTableLayout::kIID, engine), RemoteError::kUnknownNotification);
  EXPECT_FAILS(cached->addListener(INotifyClosing::kIID, newRecord()), RemoteError::kNotAListener);
  EXPECT_OK(cached->close());
}

TEST(ReadAhead, KeepsAllButWhatHasChangedWhileItWasFetched) {
  ReadAhead ahead;
  const auto holds = [&](int32_t id) { return ahead.find(id, newIDList(IDs{kRank})) != nullptr; };
  const uint64_t asked = ahead.changes();
  ahead.forget(2);
  for (const int32_t id : {1, 2}) ahead.store(numbered(id, kRank, 5), asked);
  EXPECT_TRUE(holds(1));
  EXPECT_FALSE(holds(2));

  constexpr int32_t kMany = 10'000;
  for (int32_t id = 2; id < kMany; ++id) ahead.forget(id);
  for (int32_t id = 2; id < kMany; ++id) ahead.store(numbered(id, kRank, 5), asked);
  for (int32_t id = 2; id < kMany; ++id) ASSERT_FALSE(holds(id));
  ahead.forgetAll();
  ahead.store(numbered(1, kRank, 5), asked);
  EXPECT_FALSE(holds(1));
}

TEST(RecordCache, MergesEvictsAndAsksOnlyForWhatItLacks) {
  const auto cache = createInstance<IRecordCache>(CLSID_RecordCache);
  const auto keys = cache.as<IRecordCacheKeyGen>();
  int64_t key = -1;
  ASSERT_OK(keys->acquireKey(cache.get(), u"Table", &key));
  const auto holds = [&](int32_t id, const IDs& fields) {
    CInterfacePtr<IRecord> found;
    EXPECT_OK(cache->lookupRecord(id, key, newIDList(fields), found.out()));
    return found != nullptr;
  };
  ASSERT_OK(cache->storeRecord(numbered(1, 1, 10), key));
  ASSERT_OK(cache->storeRecord(numbered(2, 2, 20), key));
  EXPECT_FALSE(holds(1, {1, 2}));

  // The second record brings a field that sorts before the first one's.
  CPrefetchRequest sent;
  CPrefetchRequest received;
  CInterfacePtr<IPack> pack;
  ASSERT_OK(cache->fillPrefetchRequest(key, newIDList(IDs{1, 2, 3}), 1, newIDList(IDs{1, 2}), &sent));
  ASSERT_OK(sent.writeToPack(pack.out()));
  ASSERT_OK(received.readFromPack(pack));
  for (const auto& [id, lacking] : {std::pair{1, IDs{2}}, {2, {1}}, {3, {1, 2}}}) {
    CInterfacePtr<IIDList> fields;
    bool mustSend = false;
    ASSERT_OK(received.getRecordRequest(id, fields.out(), &mustSend));
    EXPECT_EQ(id_lists::read(fields), lacking);
    EXPECT_EQ(mustSend, id == 2);
  }
  packs::put(pack, "prMW"_fcc, 1 << 16, "prMH"_fcc, 1 << 16);
  EXPECT_FAILS(received.readFromPack(pack), AccessError::kBadArgument);
  EXPECT_EQ(received.getRecordCount(), 0);

  ASSERT_OK(cache->storeRecord(numbered(1, 2, 11), key));
  EXPECT_TRUE(holds(1, {1, 2}));
  uint32_t used = 0;
  cache->getMemoryInUse(&used);
  cache->setCapacity(used - 1);
  EXPECT_FALSE(holds(1, {1}));
  EXPECT_TRUE(holds(2, {2}));
  ASSERT_OK(keys->releaseKey(key));
  cache->getMemoryInUse(&used);
  EXPECT_EQ(used, 0u);
  EXPECT_FAILS(keys->releaseKey(key), AccessError::kBadArgument);
}

TEST(CollectionsFolder, NumbersNewFilesAndStaysInsideItself) {
  const TempFolder root;
  ASSERT_TRUE(platform::createFolder(root / "Collections"));
  const CollectionsFolder folder(root / "Collections");
  const auto content = packs::record(1, 2);
  EXPECT_EQ(folder.saveAsNew('A', content), CXString("A0"));
  EXPECT_EQ(folder.saveAsNew('A', content), CXString("A1"));
  EXPECT_TRUE(folder.save("A0", content) && folder.remove("A0") && folder.remove("A0"));
  for (const char* name : {"../escaped", "..", ".", ""}) {
    EXPECT_FAILS(toResult(folder.save(name, content)), AccessError::kBadArgument);
    EXPECT_FAILS(toResult(folder.remove(name)), AccessError::kBadArgument);
  }
}

TEST(GDBObject, TakesTheTimeoutOfItsKindBeforeTheDefault) {
  EXPECT_EQ(CGDBObject("TableClient").timeout(), CGDBObject::kDefaultTimeout);
  CRegistry().setValue(HKEY_CURRENT_USER, CGDBObject::kTimeoutsKey, "DEFAULT", 5000u);
  CRegistry().setValue(HKEY_CURRENT_USER, CGDBObject::kTimeoutsKey, "TableClient", 60'000u);
  EXPECT_EQ(CGDBObject("TableClient").timeout(), 60'000u);
  EXPECT_EQ(CGDBObject("OptionsClient").timeout(), 5000u);
}

}  // namespace
