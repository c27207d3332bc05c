#include <random>
#include <thread>

#include "access/access_error.h"
#include "access/collections/remote/served_collections_test_support.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/catalog/selected_rows.h"

using namespace collections_testing;

namespace {

/// What a row meant in an earlier state, found by comparing whole lists.
Items meant(const Items& earlier, std::span<const RowRange> rows, const Items& present) {
  Items found;
  for (const tRecordRec& item : present) {
    const auto row = std::ranges::find(earlier, item) - earlier.begin();
    if (std::ranges::any_of(rows,
                            [&](RowRange range) { return row >= range.first && row < range.first + range.count; }))
      found.push_back(item);
  }
  return found;
}

TEST(ItemRows, AreFoundAgainWhateverHasHappenedToTheList) {
  std::mt19937 random(7);
  const auto below = [&](size_t limit) { return static_cast<int32_t>(random() % std::max<size_t>(limit, 1)); };
  ItemList list;
  Items first;
  for (int32_t id = 1; id <= 600; ++id) first.push_back({1, id});
  list.appendNew(first);

  int32_t lastID = 600;
  for (int32_t round = 0; round < 200; ++round) {
    const uint64_t version = list.version();
    const Items earlier = list.all();
    const std::vector<RowRange> rows{{below(50), 3}, {100 + below(50), 1}, {200, below(200)}};
    for (int32_t step = below(40); step > 0; --step) {
      const Items now = list.all();
      const tRecordRec item = now[below(now.size())];
      switch (random() % 4) {
        case 0:
          list.remove(item);
          break;
        case 1:
          list.move(below(now.size()), below(now.size()));
          break;
        case 2:
          list.place(item, below(now.size()), std::nullopt);
          break;
        default:
          list.insert(below(now.size()), {1, ++lastID});
      }
    }
    // Few differences of a list that is read anew are steps, too.
    Items read = list.all();
    std::swap(read[below(read.size())], read[below(read.size())]);
    read.erase(read.begin() + below(read.size()));
    read.insert(read.begin() + below(read.size()), {1, ++lastID});
    IDs ids;
    for (const tRecordRec& item : read) ids.push_back(item.recordID);
    std::optional<std::vector<ItemList::Step>> steps;
    list.load(ItemList::Reading(list), 1, ids, &steps);
    ASSERT_TRUE(steps);
    ASSERT_EQ(list.all(), read);
    ASSERT_EQ(list.itemsOf(version, rows), meant(earlier, rows, read));
  }

  // Many are not, but the records are still known.
  const uint64_t before = list.version();
  const Items earlier = list.all();
  const std::vector<RowRange> rows{{3, 30}, {200, 200}};
  list.remove(earlier[5]);
  Items read = list.all();
  std::ranges::shuffle(read, random);
  read.resize(read.size() / 2);
  IDs ids;
  for (const tRecordRec& item : read) ids.push_back(item.recordID);
  std::optional<std::vector<ItemList::Step>> steps;
  list.load(ItemList::Reading(list), 1, ids, &steps);
  EXPECT_FALSE(steps);
  EXPECT_EQ(list.itemsOf(before, rows), meant(earlier, rows, read));
  EXPECT_EQ(list.itemsOf(before + 1, std::vector<RowRange>{{-5, 2}, {INT32_MAX, INT32_MAX}}), Items());
  list.forgetFormerRows();
  EXPECT_EQ(list.itemsOf(before, rows), std::nullopt);

  const uint64_t version = list.version();
  list.edit([](Items& items, uint64_t) { std::ranges::reverse(items); });
  EXPECT_EQ(list.itemsOf(version, std::vector<RowRange>{{0, 1}}), std::nullopt);
}

/// One catalog on a server, as a window of one of its clients shows it.
class ServedRows : public ::testing::Test {
 protected:
  ServedRows() {
    const auto catalog = createInstance<ICatalog>(CLSID_Catalog);
    EXPECT_OK(catalog->initialize(service.openCatalog(connection, member().id), nullptr, nullptr, nullptr));
    EXPECT_OK(catalog->newAssetTagCollection(newQuery(table_name::kAssetRecords), tags.out()));
    int32_t id = 0;
    EXPECT_OK(served->addCatalog(catalog, tags, nullptr, member().id, &id));
    EXPECT_OK(shown->initialize(nullptr, served));
  }
  ~ServedRows() override { EXPECT_OK(shown->reset()); }

  Member& member() { return library.members.front(); }
  tRecordRec add(int32_t rank) { return {member().id, member().add(kRank, rank)}; }
  Items selected() {
    Items records;
    EXPECT_OK(shown.as<ISelectedRecords>()->getSelectedRecords(INT32_MAX, &records));
    return records;
  }
  void sort() {
    bool cancelled = false;
    EXPECT_OK(shown->setSortingByID(kRankUID, nullptr, &cancelled));
  }

  Library library{1};
  Service service{library};
  const CInterfacePtr<ITarget> connection = service.logOn();
  CInterfacePtr<IAssetTagCollection> tags;
  const CInterfacePtr<CSuperCollectionClient> served =
      service.open<CSuperCollectionClient>(connection, Desk::kNewSuperCollection, 0);
  const CInterfacePtr<IAssetTagSuperCollection> shown =
      createInstance<IAssetTagSuperCollection>(CLSID_AssetTagSuperCollection);
};

TEST_F(ServedRows, MeanTheRecordsThatTheClientSaw) {
  Items records;
  for (int32_t rank = 100; rank < 200; ++rank) records.push_back(add(rank));
  sort();
  RowChanges seen;
  ASSERT_OK(served->getRowChanges(0, &seen));
  ASSERT_EQ(seen.count, 100);

  // The notices of these may still be on their way when the client asks.
  for (int32_t rank = 0; rank < 90; ++rank) add(rank);
  ASSERT_OK(member().table()->deleteRecord(records[61].recordID));
  Items found;
  ASSERT_OK(served->getItemsOfRows(seen.state, {{10, 2}, {60, 3}}, &found));
  EXPECT_EQ(found, (Items{records[10], records[11], records[60], records[62]}));

  sort();
  ASSERT_OK(served->setSortDirection(SortDirection::kDescending));
  EXPECT_FAILS(served->getItemsOfRows(seen.state, {{10, 2}, {99, 1}}, &found), AccessError::kRowsReplaced);
}

TEST_F(ServedRows, AreSelectedAsTheyWereInTheListThatIsStillShown) {
  Items records;
  for (int32_t rank = 100; rank < 110; ++rank) records.push_back(add(rank));
  sort();
  RowChanges seen;
  ASSERT_OK(shown.as<ISelectedRecords>()->getSelectionChanges(0, &seen));

  const auto rows = shown.as<ISelectedRows>();
  const auto selectedRows = [&](uint64_t state) {
    std::vector<int32_t> found;
    bool isSelected = false;
    for (int32_t row = -1; SUCCEEDED(rows->getNextSelectedRow(state, &row, &isSelected)) && isSelected;) {
      found.push_back(row);
      EXPECT_OK(rows->isRowSelected(state, row, &isSelected));
      EXPECT_TRUE(isSelected);
    }
    return found;
  };
  ASSERT_OK(rows->selectRowsOf(seen.state, true, {2, 2}));
  for (int32_t rank = 0; rank < 5; ++rank) add(rank);
  ASSERT_OK(member().table()->deleteRecord(records[6].recordID));
  RowChanges now;
  while (now.state != seen.state + 6) {  // Until all notices have come.
    ASSERT_OK(shown.as<ISelectedRecords>()->getSelectionChanges(seen.state, &now));
    std::this_thread::yield();
  }
  ASSERT_OK(rows->selectRowsOf(seen.state, true, {5, 3}));
  ASSERT_OK(rows->selectRowsOf(seen.state, false, {2, 1}));
  EXPECT_EQ(selected(), (Items{records[3], records[5], records[7]}));
  EXPECT_EQ(selectedRows(seen.state), (std::vector{3, 5, 7}));
  EXPECT_EQ(selectedRows(now.state), (std::vector{8, 10, 11}));

  ASSERT_OK(shown->setSortDirection(SortDirection::kDescending));
  ASSERT_OK(rows->selectRowsOf(seen.state, true, {0, 10}));
  EXPECT_EQ(selected(), (Items{records[7], records[5], records[3]}));
  EXPECT_EQ(selectedRows(seen.state), std::vector<int32_t>());
}

TEST_F(ServedRows, AreMovedByHandBesideTheRecordThatWasMeant) {
  const auto selection = shown.as<ISelectedRecords>();
  Items records;
  for (int32_t rank = 100; rank < 105; ++rank) records.push_back(add(rank));
  sort();
  ASSERT_OK(selection->selectRecords({records[4]}));
  const auto order = [&] {
    RowChanges seen;
    Items items;
    EXPECT_OK(served->getRowChanges(0, &seen));
    EXPECT_OK(served->getItemsOfRows(seen.state, {{0, seen.count}}, &items));
    return items;
  };
  ASSERT_EQ(order(), records);
  const tRecordRec others = add(0);

  ASSERT_OK(selection->moveRecords({records[4], others, records[2]}, records[1]));
  EXPECT_EQ(order(), (Items{records[0], records[4], others, records[2], records[1], records[3]}));
  EXPECT_EQ(selected(), Items{records[4]});
  ASSERT_OK(member().table()->deleteRecord(others.recordID));
  ASSERT_OK(selection->moveRecords({records[0], others}, records[1]));
  EXPECT_EQ(order(), (Items{records[4], records[2], records[1], records[0], records[3]}));
  EXPECT_FAILS(selection->moveRecords({records[0]}, others), AccessError::kRowsReplaced);
}

TEST_F(ServedRows, StaySelectedWhenSomethingElseReplacesTheListAndNotAfterAnOwnSearch) {
  Items chosen;
  for (int32_t rank = 0; rank < 300; ++rank) {
    const tRecordRec record = add(rank);
    if (rank % 3 == 0) chosen.push_back(record);
  }
  sort();
  ASSERT_OK(shown.as<ISelectedRecords>()->selectRecords(chosen));
  ASSERT_OK(tags->findByQuery(where(kRank, kGreater, 99)));
  chosen.erase(chosen.begin(), chosen.begin() + 34);
  EXPECT_EQ(selected(), chosen);
  EXPECT_OK(shown->findAllRecords());
  EXPECT_EQ(selected(), Items());
}

TEST_F(ServedRows, TheSameRecordsStaySelectedWhileOthersCatalogAndTheListIsSorted) {
  Items chosen;
  for (int32_t rank = 0; rank < 300; ++rank) {
    const tRecordRec record = add(1000 - rank);
    if (rank % 3 == 0) chosen.push_back(record);
  }
  const auto sorted = [](Items items) {
    std::ranges::sort(items, {}, &tRecordRec::recordID);
    return items;
  };
  ASSERT_OK(shown.as<ISelectedRecords>()->selectRecords(chosen));
  EXPECT_EQ(sorted(selected()), chosen);

  std::atomic<bool> done = false;
  std::thread colleague([&] {
    for (int32_t rank = 0; !done; ++rank) {
      const tRecordRec record = add(rank % 2000);
      if (rank % 2 == 0) {
        EXPECT_OK(member().table()->deleteRecord(record.recordID));
      }
    }
  });
  for (int32_t round = 0; round < 20; ++round) {
    EXPECT_EQ(sorted(selected()), chosen);
    if (round % 5 == 0) sort();
    if (round % 5 == 2) {
      EXPECT_OK(shown->setSortDirection(static_cast<SortDirection>(round % 2)));
    }
  }
  done = true;
  colleague.join();
  EXPECT_EQ(sorted(selected()), chosen);
}

}  // namespace
