/*
 * Checks a super collection that is merged on a server against one merged locally from the same
 * three catalogs. The fixture opens the client over a connection to an in-process service and adds
 * each member's catalog under its own ID, so that the items of both sides compare directly. Tests
 * change the members' tables behind the client's back, and the item helper first makes a round
 * trip so that pending notices have arrived before anything is compared. Some tests also count
 * requests, log on as a limited user or send raw messages to the server object.
 */
#include <random>
#include <thread>

#include "access/collections/merge_driver.h"
#include "access/collections/remote/served_collections_test_support.h"
#include "access/collections/remote/super_collection_protocol.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "tests/support/silent_progress.h"

using namespace collections_testing;
namespace message = super_message;

namespace {

/// Three catalogs, merged on the server for a client and here for comparison.
class ServedSuperCollectionTest : public ::testing::Test {
 protected:
  ServedSuperCollectionTest() { addCatalogs(*served, connection); }
  ~ServedSuperCollectionTest() override { served->removeAllCatalogs(); }

  // Opens every member over the given connection and adds it. The base object of each tag
  // collection is kept in proxies, in the order of the members, so that tests can look at a
  // catalog's own records apart from the merge. A second call, for another client, appends behind
  // the first three.
  void addCatalogs(CSuperCollectionClient& collection, ITarget* connection) {
    for (Member& member : library.members) {
      const auto catalog = createInstance<ICatalog>(CLSID_Catalog);
      EXPECT_OK(catalog->initialize(service.openCatalog(connection, member.id), nullptr, nullptr, nullptr));
      CInterfacePtr<IAssetTagCollection> tags;
      CInterfacePtr<IUnknown> records;
      EXPECT_OK(catalog->newAssetTagCollection(newQuery(table_name::kAssetRecords), tags.out()));
      int32_t id = 0;
      // The member's ID is asked for and must be granted, or the pairs of catalog and record ID
      // would not match those of the library.
      EXPECT_OK(collection.addCatalog(catalog, tags, nullptr, member.id, &id));
      EXPECT_EQ(id, member.id);
      EXPECT_OK(tags.as<IGetBaseObject>()->getBaseObject(records.out()));
      proxies.push_back(records.as<ICollection>());
    }
  }

  // Adds to every member, so fill(100) makes 300 items. The generator has a fixed seed, which
  // gives the same numbers in each run, and the word holds the same number as the rank.
  void fill(int32_t recordsEach) {
    for (int32_t i = 0; i < recordsEach; ++i) {
      for (Member& member : library.members) {
        const int32_t number = static_cast<int32_t>(random() % 100'000);
        member.add(kRank, number, kWord, CXString::formatted("word %d", number));
      }
    }
  }

  /// The catalog's records stay open, for the caller to close.
  CInterfacePtr<IAssetTagCollection> take(int32_t catalogID) {
    CInterfacePtr<IAssetTagCollection> records;
    // Fetched while the catalog is still a member, since it is looked up by its ID.
    EXPECT_OK(served->getCatalogByID(catalogID, nullptr, records.out(), nullptr));
    EXPECT_OK(served->removeCatalog(catalogID));
    return records;
  }

  Items items() { return itemsOf(*served); }
  static Items itemsOf(CSuperCollectionClient& collection) {
    // A reply comes after all that was told before it.
    EXPECT_OK(collection.probeInterface3());
    int32_t count = 0;
    CInterfacePtr<IUnsortedIDList> list;
    EXPECT_OK(collection.getCount(&count));
    // An empty collection is answered without asking for a list.
    if (count == 0) return {};
    EXPECT_OK(collection.getCatalogRecordIDs(0, 2 * count, list.out()));
    // Catalog and record IDs alternate in the list, so 3 items come as 6 entries and the loop
    // steps by two.
    const IDs entries = id_lists::read(list).value();
    Items pairs;
    for (size_t i = 0; i < entries.size(); i += 2) pairs.push_back({entries[i], entries[i + 1]});
    return pairs;
  }

  // The order of these fields matters: the service needs the library, the connection needs the
  // service, and the client needs both. They are destroyed the other way round.
  Library library{3};
  Service service{library};
  const CInterfacePtr<ITarget> connection = service.logOn();
  const CInterfacePtr<CSuperCollectionClient> served =
      service.open<CSuperCollectionClient>(connection, Desk::kNewSuperCollection, 0);
  std::vector<CInterfacePtr<ICollection>> proxies;
  std::mt19937 random{3};
};

// Covers two ways to sort in both directions. Words are sorted by one call that returns when done;
// ranks are sorted by starting the sort and then driving the merge from here.
TEST_F(ServedSuperCollectionTest, SortsAsTheLocalOneDoes) {
  fill(100);
  for (const GUID& field : {kWordUID, kRankUID}) {
    for (const SortDirection direction : {SortDirection::kAscending, SortDirection::kDescending}) {
      ASSERT_TRUE(library.sort(field));
      ASSERT_OK(library.collection->setSortDirection(direction));
      // Starts as true, so that a call that never sets it fails the check below.
      bool cancelled = true;
      if (field == kWordUID) {
        ASSERT_OK(served->sortByFieldCancellable(field, nullptr, &cancelled));
      } else {
        ASSERT_OK(served->sortByField(field));
        ASSERT_TRUE(driveSuperCollectionMerge(nullptr, served, &cancelled));
      }
      EXPECT_FALSE(cancelled);
      // Set after the sort, so the change of direction itself must reorder the items.
      ASSERT_OK(served->setSortDirection(direction));
      EXPECT_EQ(items(), library.items());
    }
  }
}

// Whether a cancel arrives in time is a race, so up to 50 sorts are tried until one is cancelled.
// That one must leave the old order as it was, and a full sort afterwards must still work.
TEST_F(ServedSuperCollectionTest, TheUserCancelsASort) {
  fill(600);
  bool cancelled = false;
  // The server may be done before it hears of the cancel.
  for (int32_t round = 0; round < 50 && !cancelled; ++round) {
    const Items before = items();
    // Even rounds sort by rank and odd ones by word, so that a sort that did finish is not
    // followed by the same one.
    ASSERT_OK(served->sortByFieldCancellable(round % 2 == 0 ? kRankUID : kWordUID, cancelledProgress(), &cancelled));
    if (cancelled) {
      EXPECT_EQ(items(), before);
    }
  }
  EXPECT_TRUE(cancelled);
  ASSERT_TRUE(library.sort(kRankUID));
  ASSERT_OK(served->sortByFieldCancellable(kRankUID, nullptr, &cancelled));
  EXPECT_FALSE(cancelled);
  EXPECT_EQ(items(), library.items());
}

TEST_F(ServedSuperCollectionTest, WalkingTakesFewRequests) {
  // 334 records in each of three catalogs make 1002 items, just enough for the 1000 steps below.
  fill(334);
  ASSERT_TRUE(library.sort(kRankUID));
  ASSERT_OK(served->sortByFieldCancellable(kRankUID, nullptr, nullptr));
  auto& counts = service.counts;
  // Cleared after filling and sorting, so that the limits below apply to the walk alone.
  counts.clear();
  const auto expected = library.items();
  const auto fields = newIDList(IDs{kRank});
  for (int32_t i = 0; i < 1000; ++i) {
    CInterfacePtr<IAssetTag> tag;
    int32_t catalogID = 0;
    int32_t recordID = 0;
    ASSERT_OK(served->getIndAssetTag(i, fields, tag.out(), &catalogID));
    ASSERT_OK(tag->getRecordID(&recordID));
    ASSERT_EQ((tRecordRec{catalogID, recordID}), expected[i]);
  }
  // At 20 requests for 1000 items, each must bring 50 on average. The limit of 150 for records,
  // prefetches included, asks for nearly 7 records per request.
  EXPECT_LE(counts[message::kGetItems], 20);
  EXPECT_LE(counts[collection_message::kGetRecord] + counts[collection_message::kPrefetch], 150);
}

TEST_F(ServedSuperCollectionTest, FollowsChangesAndLeavesCollectionsOpen) {
  fill(20);
  EXPECT_EQ(items().size(), 60u);
  Member& first = library.members.front();
  const int32_t id = first.add(kRank, 5);
  // The record was added to the member's table, not through the client, so the 61st item can only
  // have come by a notice. The catalog's own proxy follows too, from 20 to 21.
  EXPECT_EQ(items().size(), 61u);
  EXPECT_EQ(idsOf(proxies[0]).size(), 21u);
  int32_t index = 0;
  EXPECT_OK(served->getAssetTagPosition(first.id, id, &index));
  EXPECT_EQ(items().at(index), (tRecordRec{first.id, id}));

  CListOf<tQueryRec> queries;
  queries.append({kAllCatalogs, where(kRank, kEqual, 5)});
  EXPECT_OK(served->findRecords(queries, tQueryCombine::kReplace));
  // Looks for the one item rather than an exact list, since a random rank may also be 5.
  EXPECT_THAT(items(), ::testing::Contains(tRecordRec{first.id, id}));
  EXPECT_OK(served->findAllRecords());

  const auto removed = take(first.id);
  // The first catalog had 20 records and the added one, so 61 less 21 leaves 40. Its proxy still
  // has all 21, which shows that removing a catalog does not close its records.
  EXPECT_EQ(items().size(), 40u);
  EXPECT_EQ(idsOf(proxies[0]).size(), 21u);
  bool accessible = false;
  EXPECT_OK(first->queryWritable(&accessible));
  EXPECT_TRUE(accessible) << "the server keeps the catalog open";
  // The catalog has already left, so a second removal must fail.
  EXPECT_EQ(served->removeCatalog(first.id), E_FAIL);
  uerIgnoreError();
  EXPECT_OK(removed->close());
}

TEST_F(ServedSuperCollectionTest, SearchesEachCatalogByWhatItsUserMaySeeThere) {
  for (Member& member : library.members) {
    // Overwritten in each round, so the desk ends up with the category of the last member.
    service.desk->visibleCategory = member.addCategory("Seen");
    int32_t category = member.addCategory("Sea");
    // Turns the ID into big-endian bytes in place, the form in which the record stores it. From
    // here on the variable serves as a byte buffer and no longer as a number.
    storeValue(&category, category, ByteOrder::kBig);
    const auto* bytes = reinterpret_cast<const uint8_t*>(&category);
    member.add(pseudo_field::kCategories, std::vector<uint8_t>(bytes, bytes + sizeof category));
  }
  // The limit holds in the first catalog alone. Each of the three catalogs has one record in the
  // category, and the count of 2 expected below leaves one out.
  service.desk->onlyLimitedIn = library.members.front().id;
  // Hides the fixture's connection, so that this client and its catalogs all use the limited
  // log-on.
  const auto connection = service.logOn("limited");
  const auto limited = service.open<CSuperCollectionClient>(connection, Desk::kNewSuperCollection, 0);
  addCatalogs(*limited, connection);

  const auto query = newQuery(table_name::kAssetRecords);
  const CXString name = u"Sea";
  ASSERT_OK(query->addLinkCondition(kOr, nullptr, table_name::kCategories, table_name::kRecordCategoryRelations, kEqual,
                                    -1, &name, 0));
  int32_t found = 0;
  EXPECT_OK(limited->findRecords({tQueryRec{kAllCatalogs, query}}, tQueryCombine::kReplace));
  EXPECT_OK(limited->getCount(&found));
  EXPECT_EQ(found, 2);
  // The fixture's destructor empties only its own client, so this one is emptied here.
  limited->removeAllCatalogs();
}

// Each catalog is edited by a thread of its own while the server merges all three. Afterwards the
// client must hold just what freshly opened collections hold.
TEST_F(ServedSuperCollectionTest, FollowsCatalogsThatChangeAtTheSameTime) {
  fill(50);
  ASSERT_OK(served->sortByFieldCancellable(kRankUID, nullptr, nullptr));
  // A local collection laid over the served one, to see that notices also get through to a further
  // layer.
  const auto shown = createInstance<IAssetTagSuperCollection>(CLSID_AssetTagSuperCollection);
  ASSERT_OK(shown->initialize(nullptr, served));
  std::vector<std::thread> editors;
  for (Member& member : library.members) {
    // The seed comes from the catalog ID, so each thread makes its own repeatable series of edits.
    // Only the timing between threads varies.
    editors.emplace_back([&, seed = member.id] {
      std::mt19937 choice(seed);
      IDs ids;
      for (int32_t step = 0; step < 200; ++step) {
        const int32_t rank = static_cast<int32_t>(choice() % 100);
        // About two steps in three add a record; the rest are split between updating a random one
        // and deleting the newest. With no records left, a step always adds.
        if (ids.empty() || choice() % 3) {
          ids.push_back(member.add(kRank, rank));
        } else if (choice() % 2) {
          EXPECT_OK(member.table()->updateRecord(ids[choice() % ids.size()], record(kRank, rank)));
        } else {
          EXPECT_OK(member.table()->deleteRecord(ids.back()));
          ids.pop_back();
        }
      }
    });
  }
  for (std::thread& editor : editors) editor.join();

  const Items followed = items();
  int32_t count = 0;
  // Checked before reset, so the count must have come from the notices. The call to items above
  // has already waited for them.
  EXPECT_OK(shown->getCount(&count));
  EXPECT_EQ(count, std::ssize(followed));
  EXPECT_OK(shown->reset());
  Items expected;
  for (Member& member : library.members) {
    const auto fresh = openCollection(service.openCatalog(connection, member.id));
    for (const int32_t id : idsOf(fresh)) expected.push_back({member.id, id});
  }
  // Order is left out, since the expected list goes catalog by catalog while the client sorts by
  // rank.
  EXPECT_THAT(followed, ::testing::UnorderedElementsAreArray(expected));
}

// The limited user sees ranks below 60. The records start as 1, 2, 5 and 9; the change then takes
// 5 to 70 and out of sight, while the listener moves 2 to 15 in the middle of it.
TEST_F(ServedSuperCollectionTest, StaysSortedWhenAChangeHidesARecordBesideWhichAnotherWasPlaced) {
  auto& members = library.members;
  service.desk->recordFilter = where(kRank, kLess, 60);
  const tRecordRec first{members[0].id, members[0].add(kRank, 1)};
  const int32_t hidden = members[0].add(kRank, 5);
  const tRecordRec moved{members[1].id, members[1].add(kRank, 2)};
  const tRecordRec last{members[2].id, members[2].add(kRank, 9)};
  const auto source = members[0].table().as<IUpdateSource>();
  const auto listener = makeObject<EarlyListener>(
      [&](int32_t) { EXPECT_OK(members[1].table()->updateRecord(moved.recordID, record(kRank, 15))); });
  // Added before the limited client opens its collections. It changes the second catalog from
  // within the first one's notice, so the two changes overlap.
  ASSERT_OK(source->addListener(INotifyTableRecords::kIID, listener));

  const auto connection = service.logOn("limited");
  const auto limited = service.open<CSuperCollectionClient>(connection, Desk::kNewSuperCollection, 0);
  addCatalogs(*limited, connection);
  ASSERT_OK(limited->sortByFieldCancellable(kRankUID, nullptr, nullptr));
  ASSERT_EQ(itemsOf(*limited).size(), 4u);
  ASSERT_OK(members[0].table()->updateRecord(hidden, record(kRank, 70)));
  // The remaining ranks are 1, 9 and 15, in that order; the record that now has 70 is gone.
  EXPECT_THAT(itemsOf(*limited), ElementsAre(first, last, moved));
  // The listener refers to local variables, so it must be removed before the test returns.
  EXPECT_OK(source->removeListener(listener));
  limited->removeAllCatalogs();
}

TEST_F(ServedSuperCollectionTest, LosesACatalogThatCloses) {
  fill(5);
  // Closed at its source, not through the client. Of 15 items, the 5 of this catalog must go.
  library.members.back()->closeCatalog();
  EXPECT_EQ(items().size(), 10u);
  int32_t count = 0;
  EXPECT_OK(served->countCatalogs(&count));
  EXPECT_EQ(count, 2);
  // A new search must not bring back the records of the closed catalog.
  EXPECT_OK(served->findAllRecords());
  EXPECT_EQ(items().size(), 10u);
}

TEST_F(ServedSuperCollectionTest, CopiesItself) {
  fill(2);
  CInterfacePtr<ISuperCollection> copy;
  ASSERT_OK(served->clone(copy.out()));
  int32_t count = 0;
  EXPECT_OK(copy->getCount(&count));
  EXPECT_EQ(count, 6);
  // Emptying the copy must leave the original with its six items, so the two may not share their
  // members.
  EXPECT_OK(copy->removeAllCatalogs());
  EXPECT_EQ(items().size(), 6u);
}

TEST_F(ServedSuperCollectionTest, DescribesFieldsAndValuesAsTheLocalOneDoes) {
  fill(3);
  std::vector<CSuperLayoutFieldData> ours;
  std::vector<CSuperLayoutFieldData> theirs;
  ASSERT_OK(library.collection->getFieldDefinitions(&ours));
  ASSERT_OK(served->getFieldDefinitions(&theirs));
  ASSERT_EQ(ours.size(), theirs.size());
  for (size_t i = 0; i < ours.size(); ++i) {
    EXPECT_EQ(ours[i].name, theirs[i].name);
    EXPECT_EQ(ours[i].sortIndexed, theirs[i].sortIndexed);
  }
  CInterfacePtr<IPack> ourValues;
  CInterfacePtr<IPack> theirValues;
  const GUID fields[] = {kRankUID, kWordUID};
  ASSERT_OK(library.collection.as<ISuperCollection4>()->getRecordFieldValues(fields, 2, ourValues.out()));
  ASSERT_OK(served->getRecordFieldValues(fields, 2, theirValues.out()));
  // Compared as bytes, so both sides must also encode the values alike.
  EXPECT_EQ(packs::bytes(ourValues), packs::bytes(theirValues));
}

TEST_F(ServedSuperCollectionTest, AsksForAllFieldsAtOnceUntilTheyChange) {
  // Puts the answers of several field calls into strings, the number of fields first, so that two
  // collections can be compared in one step.
  const auto describe = [](ISuperCollection* collection) {
    int32_t count = 0;
    EXPECT_OK(collection->countMasterFields(&count));
    std::vector<std::string> fields{std::to_string(count)};
    for (const GUID& uid : {kRankUID, kWordUID}) {
      CXString name;
      bool found = false;
      bool has = false;
      bool byValue = false;
      bool bySuffix = false;
      int32_t type = 0;
      EXPECT_OK(collection->getFieldName(uid, &name, &found));
      EXPECT_OK(collection->getBasicFieldType(uid, &type));
      EXPECT_OK(collection->hasMasterField(uid, nullptr, &has));
      EXPECT_OK(collection->getSortIndexed(uid, &byValue));
      EXPECT_OK(queryInterface<ISuperCollection4>(collection)->getSortIndexed2(uid, &bySuffix));
      fields.push_back(CXString::formatted("%s %d %d%d%d%d", name, type, found, has, byValue, bySuffix).toUtf8());
    }
    return fields;
  };
  const auto layoutOf = [](const Member& member) {
    CInterfacePtr<ITableLayout> layout;
    EXPECT_OK(member.catalog->getRecordLayout(layout.out()));
    return layout;
  };
  for (Member& member : library.members) {
    for (const GUID& uid : {kRankUID, kWordUID}) ASSERT_OK(layoutOf(member)->setFieldName(uid, 0, u"Named"));
  }
  std::vector<std::string> before;
  // The second round adds a field to one catalog. Its notice must make the client drop the
  // descriptions that it kept from the first round.
  for (const bool isChanged : {false, true}) {
    if (isChanged) {
      const GUID extra = GUID::generate();
      const auto layout = layoutOf(library.members[1]);
      ASSERT_OK(layout->createField(extra, u"Extra", {BaseType::kReal, {}}));
      ASSERT_OK(layout->setFieldName(extra, 0, u"Weight"));
    }
    EXPECT_OK(served->probeInterface3());  // A reply comes after all that was told before it.
    service.counts.clear();
    const auto fields = describe(served.get());
    EXPECT_EQ(fields, describe(library.collection.get()));
    EXPECT_EQ(fields, describe(served.get()));
    // The client was described twice, with many calls each time, yet a single request was sent and
    // no other kind. In the second round the counts were cleared, so that one request is a new
    // one.
    EXPECT_THAT(service.counts, ::testing::ElementsAre(std::pair(message::kDescribeFields, 1)));
    // Holds trivially in the first round. In the second, the new field shows in the count, since
    // the descriptions cover just rank and word.
    EXPECT_NE(fields, before);
    before = fields;
  }
}

TEST_F(ServedSuperCollectionTest, CannotGrowBeyondWhatItsConnectionMayHold) {
  fill(2);
  // Six items count three times, and the members' six records once.
  EXPECT_OK(connection->sendAndWait(Desk::kLeaveRoom, packs::record(1, 23), nullptr, nullptr, nullptr, 60'000));
  // Six items at three each and six records make 24, one more than the 23 allowed.
  EXPECT_FAILS(served->findAllRecords(), NetworkError::kTooManyObjects);
  // The failure must not leave a part behind: both the merged items and the members' own records
  // are empty.
  EXPECT_TRUE(items().empty());
  for (const auto& proxy : proxies) EXPECT_TRUE(idsOf(proxy).empty());

  // With one catalog gone, four items and four records need 4 * 3 + 4 = 16, which fits again.
  EXPECT_OK(take(library.members[0].id)->close());
  EXPECT_OK(served->findAllRecords());
  EXPECT_EQ(items().size(), 4u);
}

TEST_F(ServedSuperCollectionTest, RefusesBadRequestsAndGoesOn) {
  fill(1);
  const auto target = served->getTarget();
  // Sends straight to the server object, past the client's methods, so that requests can be
  // malformed at will.
  const auto send = [&](int32_t code, IPack* request) {
    CInterfacePtr<IPack> reply;
    const HRESULT result = target->sendAndWait(code, request, nullptr, reply.out(), nullptr, 60'000);
    uerIgnoreError();
    return result;
  };
  using namespace super_key;
  // Each code is tried without a pack and with an empty one.
  for (const int32_t code : {message::kAddCatalog, message::kGetItems, message::kAddItems, message::kFind,
                             message::kSort, message::kGetFieldValues, message::kCountByDay, message::kSaveToFolder}) {
    EXPECT_EQ(send(code, nullptr), E_FAIL) << code;
    EXPECT_EQ(send(code, newRecordPack()), E_FAIL) << code;
  }
  // A negative start is refused, but a count far beyond the end is not an error.
  EXPECT_EQ(send(message::kGetItems, packs::record(kIndex, -5, kCount, 10)), E_FAIL);
  EXPECT_EQ(send(message::kGetItems, packs::record(kIndex, 0, kCount, INT32_MAX)), S_OK);
  EXPECT_EQ(send(message::kCountByDay, packs::record(kDateField, kRankUID, kFirstDay, 0, kDays, -1)), E_FAIL);
  EXPECT_EQ(send(message::kDeleteFile, packs::record(kFile, CXString("../x"), kFolder, true)), E_FAIL);
  // A catalog without the target of its records is incomplete and refused.
  EXPECT_EQ(send(message::kAddCatalog, packs::record(kServerCatalog, library.members[0].id)), E_FAIL);
  CInterfacePtr<IUnknown> other;
  int32_t targetID = 0;
  EXPECT_OK(proxies[1].as<IGetBaseObject>()->getBaseObject(other.out()));
  EXPECT_OK(other.as<ITarget2>()->getTargetID(&targetID));
  // Here the target exists but belongs to the second catalog's records, while the request names
  // the first catalog.
  EXPECT_EQ(
      send(message::kAddCatalog, packs::record(kServerCatalog, library.members[0].id, kCollectionTarget, targetID)),
      E_FAIL);
  // After all the refusals, the three items are still there and the connection still answers.
  EXPECT_EQ(items().size(), 3u);

  // The files of shared collections take a right of their own.
  const auto limited = service.open<CSuperCollectionClient>(service.logOn("limited"), Desk::kNewSuperCollection, 0);
  CXString written;
  // The right is checked for saving and deleting alike, and the result must be kNotAllowed rather
  // than a general failure.
  EXPECT_FAILS(limited->saveToCollectionsFolder({}, 0, u"C0", 1, 0, nullptr, &written), AccessError::kNotAllowed);
  EXPECT_FAILS(limited->deleteCollectionFile(u"C0", 1, nullptr), AccessError::kNotAllowed);
}

}  // namespace
