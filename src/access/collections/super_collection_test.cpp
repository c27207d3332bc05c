#include <map>
#include <random>
#include <thread>

#include "access/access_error.h"
#include "access/collections/collections_test_support.h"
#include "base/language/language.h"
#include "engine/collection/collection_test_support.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/database/table_notifications.h"
#include "interfaces/notify/super_collection_events.h"
#include "interfaces/notify/update_source.h"
#include "interfaces/values/progress.h"
#include "platform/com/com_object.h"
#include "tests/support/silent_progress.h"

using namespace collections_testing;
using ::testing::UnorderedElementsAreArray;

namespace {

constexpr GUID kSharedUID = "00000003-1111-2222-3333-444444444444"_guid;

/// Keeps a copy of the items from the notifications alone.
class Follower : public ComObject<INotifySuperCollectionRecords, INotifyTableLayoutSC> {
 public:
  explicit Follower(Library& library) : items(library.items()), library_(library) {
    const auto source = library.collection.as<IUpdateSource>();
    source->addListener(INotifySuperCollectionRecords::kIID, static_cast<INotifySuperCollectionRecords*>(this));
    source->addListener(INotifyTableLayoutSC::kIID, static_cast<INotifyTableLayoutSC*>(this));
  }

  HRESULT recordAdded(int32_t catalogID, int32_t recordID, int32_t position) override {
    items.insert(items.begin() + position, {catalogID, recordID});
    return S_OK;
  }
  HRESULT recordUpdated(int32_t catalogID, int32_t recordID, int32_t from, int32_t to, bool) override {
    recordDeleted(catalogID, recordID, from);
    return recordAdded(catalogID, recordID, to);
  }
  HRESULT recordDeleted(int32_t, int32_t, int32_t position) override {
    items.erase(items.begin() + position);
    return S_OK;
  }
  HRESULT collectionChanged(int32_t, int32_t) override {
    items = library_.items();
    return S_OK;
  }
  HRESULT fieldAdded(int32_t, int32_t) override { return note('a'); }
  HRESULT fieldUpdated(int32_t, int32_t) override { return note('u'); }
  HRESULT fieldDeleted(int32_t, int32_t) override { return note('d'); }

  Items items;
  std::string fieldEvents;

 private:
  HRESULT note(char event) {
    fieldEvents += event;
    return S_OK;
  }

  Library& library_;
};

/// Three catalogs whose ranks tie often and are sometimes missing.
class SuperCollection : public ::testing::Test {
 protected:
  static constexpr int32_t kNoRank = 1000;

  void fill(int32_t recordsEach) {
    library.join();
    for (Member& member : library.members) {
      for (int32_t i = 0; i < recordsEach; ++i) add(member);
    }
  }

  void add(Member& member) {
    const int32_t rank = random() % 7 == 0 ? kNoRank : static_cast<int32_t>(random() % 40) - 20;
    ranks[{member.id, rank == kNoRank ? member.add() : member.add(kRank, rank)}] = rank;
  }

  IDs ranksOf(const Items& items) {
    IDs found;
    for (const tRecordRec& item : items) found.push_back(ranks.at(item));
    return found;
  }

  Library library{3};
  const CInterfacePtr<ISuperCollection> collection = library.collection;
  std::unordered_map<tRecordRec, int32_t> ranks;
  std::mt19937 random{7};
};

TEST_F(SuperCollection, MergesLikeAStableSortAndACancelLeavesEveryItem) {
  fill(250);
  Items expected = library.items();
  EXPECT_FALSE(library.sort(kRankUID, cancelledProgress()));
  EXPECT_EQ(library.items(), expected);

  ASSERT_TRUE(library.sort(kRankUID));
  std::ranges::stable_sort(expected, {}, [&](const tRecordRec& item) { return ranks.at(item); });
  EXPECT_EQ(library.items(), expected);

  ASSERT_OK(collection->setSortDirection(SortDirection::kDescending));
  std::ranges::reverse(expected);
  EXPECT_EQ(library.items(), expected);
  ASSERT_TRUE(library.sort(kRankUID));
  EXPECT_EQ(ranksOf(library.items()), ranksOf(expected));
}

TEST_F(SuperCollection, MergesTextsWithoutCaseOrAccents) {
  fill(0);
  auto& members = library.members;
  const tRecordRec zebra{members[0].id, members[0].add(kWord, CXString(u"Zebra"))};
  const tRecordRec eclair{members[1].id, members[1].add(kWord, CXString(u"éclair"))};
  const tRecordRec apple{members[2].id, members[2].add(kWord, CXString(u"apple"))};
  ASSERT_TRUE(library.sort(kWordUID));
  EXPECT_THAT(library.items(), ElementsAre(apple, eclair, zebra));
}

TEST_F(SuperCollection, MergesAsOneCatalogSorts) {
  constexpr int32_t kTaken = 22;
  const std::u16string_view alphabet = u"aAäÄzZ éßøÆ-_.19~ıİσςЖж中";
  Library whole(1);
  whole.members[0].addField(kTaken, BaseType::kDate, kSharedUID);
  std::map<std::pair<size_t, int32_t>, int32_t> numberOf;
  for (size_t catalog = 0; catalog < library.members.size(); ++catalog) {
    library.members[catalog].addField(kTaken, BaseType::kDate, kSharedUID);
    for (int32_t i = 0; i < 150; ++i) {
      std::u16string word(i % 5 == 0 ? 47 : 0, u'x');
      for (uint32_t letters = random() % 4; letters > 0; --letters) word += alphabet[random() % alphabet.size()];
      const auto date = static_cast<int32_t>(random());
      const int32_t id = library.members[catalog].add(kWord, CXString(word), kTaken, date);
      numberOf[{catalog, id}] = whole.members[0].add(kWord, CXString(word), kTaken, date);
    }
  }
  // A member that sorts by the index of a language must fit in as well.
  Member& localized = library.members[0];
  ASSERT_OK(localized.as<IMasterTable>()->setSortList(table_name::kAssetRecords, kWord,
                                                      std::array{uint8_t{kLanguageEnglish}}));
  ASSERT_OK(localized.table()->buildFieldIndexNoFlag(kWord, nullptr, false));
  library.join();
  whole.join();

  for (const GUID& field : {kWordUID, kSharedUID}) {
    ASSERT_TRUE(library.sort(field) && whole.sort(field));
    Items merged;
    for (const tRecordRec& item : library.items()) {
      const size_t catalog = std::ranges::find(library.members, item.catalogID, &Member::id) - library.members.begin();
      merged.push_back({whole.members[0].id, numberOf.at({catalog, item.recordID})});
    }
    EXPECT_TRUE(merged == whole.items()) << (field == kWordUID ? "texts" : "dates");
  }
}

TEST_F(SuperCollection, ARequestedCancelStopsASortAndAResortKeepsTheOrder) {
  fill(10);
  const Items before = library.items();
  const auto sorter = collection.as<ISuperCollection3>();
  sorter->requestCancel(true);
  EXPECT_FALSE(library.sort(kRankUID));
  EXPECT_EQ(library.items(), before);
  sorter->requestCancel(false);
  ASSERT_TRUE(library.sort(kRankUID));

  const tRecordRec item = library.items()[3];
  int32_t from = -1;
  int32_t to = -1;
  ASSERT_OK(collection->resortAssetTag(item.catalogID, item.recordID, &from, &to));
  EXPECT_EQ(from, 3);
  EXPECT_EQ(library.items().at(to), item);
  EXPECT_TRUE(std::ranges::is_sorted(ranksOf(library.items())));
}

TEST_F(SuperCollection, ACategoryFindEmptiesTheCatalogsThatItDoesNotName) {
  fill(0);
  std::vector<CInterfacePtr<ICategories>> trees(library.members.size());
  for (int32_t index = 0; index < std::ssize(trees); ++index) {
    library.members[index].addCategory("Rome");
    ASSERT_OK(collection->getIndCatalog(index, nullptr, nullptr, nullptr, trees[index].out()));
  }
  const auto showsRome = [&](size_t index) {
    bool exists = false;
    EXPECT_OK(trees[index]->categoryNameExists("Rome", &exists));
    return exists;
  };
  ASSERT_OK(collection->findCategories({{library.members[1].id, newQuery(table_name::kCategories)}},
                                       tQueryCombine::kReplace));
  EXPECT_FALSE(showsRome(0));
  EXPECT_TRUE(showsRome(1));
  ASSERT_OK(collection->findAllCategories());
  EXPECT_TRUE(showsRome(0));
}

TEST_F(SuperCollection, ChangesAndFindsRaceWithAClose) {
  fill(20);
  ASSERT_TRUE(library.sort(kRankUID));
  const auto repeat = [](auto work) {
    return std::jthread([work] {
      const ErrorSilencer silencer;
      for (int32_t round = 0; round < 60; ++round) work(round);
    });
  };
  {
    const auto table = library.members[0].table();
    const std::jthread threads[] = {
        repeat([&](int32_t round) { table->addRecord(record(kRank, round), &round); }),
        repeat([&](int32_t) { collection->findAllRecords(); }),
        repeat(
            [&](int32_t) { collection.as<ISuperCollection3>()->sortByFieldCancellable(kRankUID, nullptr, nullptr); }),
        repeat([&](int32_t round) {
          collection->getIndAssetTag(round, nullptr, CInterfacePtr<IAssetTag>().out(), nullptr);
        }),
    };
    for (int32_t field = 30; field < 35; ++field)
      library.members[1].addField(field, BaseType::kInteger, GUID::generate());
    EXPECT_OK(collection->removeCatalog(library.members[2].id));
  }
  ASSERT_OK(collection->findAllRecords());
  EXPECT_EQ(library.items().size(), 100u);
}

TEST_F(SuperCollection, StaysSortedAndAnnouncesEveryChange) {
  fill(30);
  ASSERT_TRUE(library.sort(kRankUID));
  const auto follower = makeObject<Follower>(library);
  for (int step = 0; step < 300; ++step) {
    Member& member = library.members[random() % 3];
    const auto own = std::ranges::find(follower->items, member.id, &tRecordRec::catalogID);
    if (step % 3 == 0 || own == follower->items.end()) {
      add(member);
    } else if (const tRecordRec item = *own; step % 3 == 1) {
      ranks[item] = static_cast<int32_t>(random() % 40) - 20;
      ASSERT_OK(member.table()->updateRecord(item.recordID, record(kRank, ranks[item])));
    } else {
      ASSERT_OK(member.table()->deleteRecord(item.recordID));
      ranks.erase(item);
    }
    ASSERT_EQ(library.items(), follower->items);
    ASSERT_EQ(follower->items.size(), ranks.size());
    ASSERT_TRUE(std::ranges::is_sorted(ranksOf(follower->items))) << step;
  }
}

TEST_F(SuperCollection, KeepsARecordAmongItsEqualsWhenAnotherFieldChanges) {
  library.join();
  for (int32_t i = 0; i < 4; ++i) {
    for (Member& member : library.members) i % 2 ? member.add(kRank, 5) : member.add(kWord, "unranked");
  }
  ASSERT_TRUE(library.sort(kRankUID));
  for (const SortDirection direction : {SortDirection::kDescending, SortDirection::kAscending}) {
    ASSERT_OK(library.collection->setSortDirection(direction));
    const Items sorted = library.items();
    for (const auto& [catalogID, recordID] : sorted) {
      const auto member = std::ranges::find(library.members, catalogID, &Member::id);
      ASSERT_OK(member->table()->updateRecord(recordID, record(kWord, "captioned")));
      ASSERT_EQ(library.items(), sorted);
    }
  }
}

TEST_F(SuperCollection, StaysSortedWhenAChangedRecordIsDeletedBeforeItsChangeIsTold) {
  constexpr int32_t kOthers = 200;
  auto& members = library.members;
  tRecordRec added;
  const auto table = members[0].table();
  const auto listener = makeObject<EarlyListener>([&](int32_t id) {
    added = {members[1].id, members[1].add(kRank, 15)};
    EXPECT_OK(table->deleteRecord(id));
    for (int32_t other = 2; other <= kOthers; other += 2) EXPECT_OK(members[2].table()->deleteRecord(other));
  });
  ASSERT_OK(table.as<IUpdateSource>()->addListener(INotifyTableRecords::kIID, listener));
  fill(0);
  for (int32_t other = 0; other < kOthers; ++other) members[2].add(kRank, 30 + other);
  const tRecordRec first{members[0].id, members[0].add(kRank, 1)};
  const int32_t changed = members[0].add(kRank, 5);
  const tRecordRec last{members[2].id, members[2].add(kRank, 9)};
  ASSERT_TRUE(library.sort(kRankUID));
  const auto follower = makeObject<Follower>(library);
  ASSERT_OK(table->updateRecord(changed, record(kRank, 20)));
  Items items = library.items();
  EXPECT_EQ(follower->items, items);
  items.resize(3);
  EXPECT_THAT(items, ElementsAre(first, last, added));
}

TEST_F(SuperCollection, StaysSortedWhileItsCatalogsChangeAtOnce) {
  constexpr int32_t kRecords = 40;
  constexpr int32_t kChanges = 400;
  fill(kRecords);
  ASSERT_TRUE(library.sort(kRankUID));
  {
    std::vector<std::jthread> threads;
    for (Member& member : library.members) {
      threads.emplace_back([&] {
        std::minstd_rand values(member.id + 1);
        const auto table = member.table();
        for (int32_t change = 0; change < kChanges; ++change) {
          const auto id = static_cast<int32_t>(values() % kRecords) + 1;
          const auto rank = static_cast<int32_t>(values() % kNoRank);
          ranks.at({member.id, id}) = rank;
          EXPECT_OK(table->updateRecord(id, record(kRank, rank)));
        }
      });
    }
  }
  EXPECT_EQ(library.items().size(), ranks.size());
  EXPECT_TRUE(std::ranges::is_sorted(ranksOf(library.items())));
}

/// Their changes are told in another order than they were made.
TEST(SuperCollectionOfOneCatalog, StaysSortedWhileSeveralWrite) {
  Library library(1);
  Member& member = library.members.front();
  library.join();
  IDs ids;
  for (int32_t i = 0; i < 60; ++i) ids.push_back(member.add(kRank, i));
  for (int32_t round = 0; round < 3; ++round) {
    ASSERT_TRUE(library.sort(kRankUID));
    std::vector<std::jthread> threads;
    for (int32_t writer = 0; writer < 3; ++writer) {
      threads.emplace_back([&, random = std::minstd_rand(10 * round + writer + 1)]() mutable {
        for (int32_t change = 0; change < 100; ++change) {
          const auto rank = static_cast<int32_t>(random() % 50);
          EXPECT_OK(member.table()->updateRecord(ids[random() % ids.size()], record(kRank, rank)));
          const int32_t own = member.add(kRank, rank);
          if (change % 3) member.table()->deleteRecord(own);
        }
      });
    }
    threads.clear();
    const auto expected = collectionOf(member, table_name::kAssetRecords);
    EXPECT_OK(expected->sortByField(kRank));
    IDs order;
    for (const tRecordRec& item : library.items()) order.push_back(item.recordID);
    ASSERT_EQ(order, orderOf(expected)) << round;
  }
}

TEST_F(SuperCollection, KeepsChangesThatComeDuringAMerge) {
  fill(5);
  ASSERT_OK(collection->sortByField(kRankUID));
  ASSERT_OK(collection->beginMerge(nullptr));
  ASSERT_OK(collection->mergeStep(nullptr, nullptr));
  ASSERT_OK(library.members[0].table()->deleteRecord(library.items().front().recordID));
  add(library.members[1]);
  const Items before = library.items();
  ASSERT_OK(collection->endMerge(true));
  EXPECT_THAT(library.items(), UnorderedElementsAreArray(before));
}

TEST_F(SuperCollection, ARecordThatIsDeletedDuringAMergeIsLeftOut) {
  fill(30);
  ASSERT_OK(collection->sortByField(kRankUID));
  ASSERT_OK(collection->beginMerge(nullptr));
  Items expected = library.items();
  for (const int32_t index : {45, 44, 0}) {
    const tRecordRec item = expected[index];
    ASSERT_OK(std::ranges::find(library.members, item.catalogID, &Member::id)->table()->deleteRecord(item.recordID));
    expected.erase(expected.begin() + index);
  }
  bool more = true;
  while (more) ASSERT_OK(collection->mergeStep(nullptr, &more));
  ASSERT_OK(collection->endMerge(true));
  EXPECT_THAT(library.items(), UnorderedElementsAreArray(expected));
  EXPECT_TRUE(std::ranges::is_sorted(ranksOf(library.items())));
}

TEST_F(SuperCollection, KeepsWhatComesAndGoesWhileACatalogIsRead) {
  ItemList list;
  list.insert(0, {1, 1});
  list.insert(1, {2, 1});
  std::optional<ItemList::Reading> older(std::in_place, list);
  const ItemList::Reading reading(list);
  list.insert(2, {1, 3});
  list.insert(3, {1, 4});
  list.remove({1, 1});
  // The reading was too early for record 4, and too late to miss record 1.
  EXPECT_THAT(list.load(reading, 1, IDs{1, 2, 3}), ElementsAre(tRecordRec{1, 4}));
  EXPECT_THAT(list.load(*older, 1, IDs{1}), ::testing::IsEmpty());
  EXPECT_THAT(list.all(), ElementsAre(tRecordRec{2, 1}, tRecordRec{1, 2}, tRecordRec{1, 3}));
}

TEST_F(SuperCollection, HoldsWhatItDidWhenOneCatalogCannotBeSearched) {
  fill(3);
  Member& first = library.members[0];
  const tRecordRec hidden{first.id, first.add(kRank, 99)};
  const CListOf<tQueryRec> queries{{first.id, where(kRank, kEqual, 99)},
                                   {library.members[1].id, where(kRank, kEqual, true)}};
  ASSERT_OK(collection->removeAssetTagByID(hidden.catalogID, hidden.recordID, nullptr));
  for (const size_t held : {9, 0}) {
    const Items before = library.items();
    ASSERT_EQ(before.size(), held);
    EXPECT_TRUE(FAILED(collection->findRecords(queries, tQueryCombine::kReplace)));
    EXPECT_EQ(library.items(), before);
    ASSERT_OK(collection->findRecords({}, tQueryCombine::kReplace));
  }
}

TEST_F(SuperCollection, StaysAsItIsWhileACatalogIsCompacted) {
  fill(3);
  ASSERT_TRUE(library.sort(kRankUID));
  ASSERT_OK(collection->moveAssetTag(8, 0));
  const Items before = library.items();
  const CListOf<tQueryRec> queries{{kAllCatalogs, where(kRank, kEqual, 1000)}};
  for (Member& member : library.members) {
    int refused = 0;
    const auto progress = makeObject<SilentProgress>([&] {
      const std::jthread somebodyElse([&] {
        for (const tQueryCombine mode : {tQueryCombine::kReplace, tQueryCombine::kNarrow}) {
          refused += FAILED(collection->findRecords(queries, mode));
        }
        refused += FAILED(collection->findAllRecords());
      });
      return false;
    });
    ASSERT_OK(member->compact(progress));
    EXPECT_GE(refused, 3);
    EXPECT_EQ(refused % 3, 0);
    EXPECT_EQ(library.items(), before);
  }
  for (const tRecordRec& item : before) {
    CInterfacePtr<IAssetTag> tag;
    EXPECT_OK(collection->getAssetTag(item.catalogID, item.recordID, nullptr, tag.out()));
  }
}

TEST_F(SuperCollection, FindsAddsAndRemovesItems) {
  fill(4);
  const Items all = library.items();
  const int32_t first = library.members[0].id;
  ASSERT_OK(collection->findRecords({{first, newQuery(table_name::kAssetRecords)}}, tQueryCombine::kReplace));
  EXPECT_EQ(library.items(), Items(all.begin(), all.begin() + 4));

  // Present, repeated, of no member, and not in the catalog.
  const Items offered{all[9], all[0], all[5], all[9], {-7, 1}, {first, 9999}, all[8]};
  int32_t added = 0;
  ASSERT_OK(collection->addAssetTagsByID(offered.data(), std::ssize(offered), &added));
  EXPECT_EQ(added, 3);
  ASSERT_OK(collection.as<ISuperCollection4>()->removeAssetTagsByID(&all[1], 2));
  ASSERT_OK(collection->moveAssetTag(0, 2));
  EXPECT_THAT(library.items(), ElementsAre(all[3], all[9], all[0], all[5], all[8]));

  CInterfacePtr<IUnsortedIDList> ids;
  ASSERT_OK(collection->getCatalogRecordIDs(1, 2, ids.out()));
  EXPECT_EQ(id_lists::read(ids), (IDs{all[3].recordID, all[9].catalogID}));
  // Records may go between the count and the reading.
  for (const auto& [from, given] : {std::pair(8, 2), std::pair(9, 1), std::pair(40, 0)}) {
    ASSERT_OK(collection->getCatalogRecordIDs(from, 6, ids.out()));
    EXPECT_EQ(id_lists::read(ids)->size(), static_cast<size_t>(given));
  }

  CInterfacePtr<ISuperCollection> copy;
  int32_t count = 0;
  ASSERT_OK(collection->clone(copy.out()));
  copy->getCount(&count);
  EXPECT_EQ(count, 5);
  copy->removeAllCatalogs();

  ASSERT_OK(collection->findAllRecords());
  ASSERT_OK(collection->removeCatalogAt(0));
  EXPECT_EQ(library.items(), Items(all.begin() + 4, all.end()));
  ASSERT_OK(collection->removeAllCatalogs());
  collection->countMasterFields(&count);
  EXPECT_EQ(count, 0);
  // The catalog outlived the copy, and has closed with its last use.
  bool open = true;
  library.members[0]->queryWritable(&open);
  EXPECT_FALSE(open);
}

TEST_F(SuperCollection, AddedRecordsTakeTheirPlacesInASortedList) {
  fill(60);
  Library one(1);
  one.join();
  for (int32_t i = 0; i < 60; ++i) one.members[0].add(kRank, -i);
  for (Library* filled : {&library, &one}) {
    ASSERT_TRUE(filled->sort(kRankUID));
    const Items sorted = filled->items();
    const auto follower = makeObject<Follower>(*filled);
    for (const int32_t count : {1, 5, 50}) {
      Items some = sorted;
      std::ranges::shuffle(some, random);
      some.resize(count);
      ASSERT_OK(filled->collection.as<ISuperCollection4>()->removeAssetTagsByID(some.data(), count));
      follower->items = filled->items();
      int32_t added = 0;
      ASSERT_OK(filled->collection->addAssetTagsByID(some.data(), count, &added));
      EXPECT_EQ(added, count);
      if (filled == &one) {
        EXPECT_EQ(filled->items(), sorted);
      } else {
        EXPECT_TRUE(std::ranges::is_sorted(ranksOf(filled->items())));
      }
      EXPECT_EQ(follower->items, filled->items());
    }
  }
}

TEST_F(SuperCollection, FollowsTheFieldsOfItsCatalogs) {
  fill(0);
  const auto follower = makeObject<Follower>(library);
  bool answer = false;
  ASSERT_OK(collection->getSortIndexed(kRankUID, &answer));
  EXPECT_TRUE(answer);

  const GUID extra = GUID::generate();
  CInterfacePtr<ITableLayout> layout;
  ASSERT_OK(library.members[1].catalog->getRecordLayout(layout.out()));
  ASSERT_OK(layout->createField(extra, u"Extra", {BaseType::kReal, {}}));
  ASSERT_OK(layout->setFieldName(extra, 0, u"Weight"));
  EXPECT_THAT(follower->fieldEvents, ::testing::StartsWith("a"));

  std::vector<CSuperLayoutFieldData> fields;
  ASSERT_OK(collection->getFieldDefinitions(&fields));
  EXPECT_EQ(fields.front().name, u"Categories");
  EXPECT_EQ(fields.back().fieldUID, extra);
  EXPECT_EQ(fields.back().name, u"Weight");
  EXPECT_FALSE(fields.back().sortIndexed);

  ASSERT_OK(layout->deleteField(extra));
  ASSERT_OK(collection->hasMasterField(extra, nullptr, &answer));
  EXPECT_FALSE(answer);
}

TEST_F(SuperCollection, SortsByAFieldThatStandsForAnother) {
  const GUID other = GUID::generate();
  constexpr int32_t kOther = 22;
  Library two(2);
  two.members[1].addField(kOther, BaseType::kInteger, other);
  two.members[0].addField(kOther, BaseType::kInteger, kSharedUID);
  two.join();
  ASSERT_OK(two.collection->moveMasterField(other, kSharedUID));
  const auto add = [&](int catalog, int32_t value) {
    return tRecordRec{two.members[catalog].id, two.members[catalog].add(kOther, value)};
  };
  const tRecordRec high = add(0, 9);
  const tRecordRec low = add(1, 1);
  ASSERT_TRUE(two.sort(kSharedUID));
  const tRecordRec middle = add(1, 5);
  EXPECT_THAT(two.items(), ElementsAre(low, middle, high));
}

TEST_F(SuperCollection, SumsTheRecordsOfEachDay) {
  constexpr int32_t kTaken = 22;
  constexpr int32_t kDay = 86'400;
  for (const int catalog : {0, 2}) {
    library.members[catalog].addField(kTaken, BaseType::kDate, kSharedUID);
    library.members[catalog].add(kTaken, 10 * kDay + 5);
  }
  library.members[2].add(kTaken, 12 * kDay);
  fill(0);
  IDs counts(3, -1);
  ASSERT_OK(collection.as<ISuperCollection7>()->getDailyStatistics(kSharedUID, 10 * kDay, counts.data(), 3));
  EXPECT_THAT(counts, ElementsAre(2, 0, 1));
}

TEST_F(SuperCollection, PacksOnlyTheValuesThatExist) {
  fill(0);
  library.members[0].add(kRank, 5);
  library.members[2].add(kWord, CXString(u"five"));
  const GUID wanted[] = {kRankUID, GUID::generate(), kWordUID};
  CInterfacePtr<IPack> values;
  ASSERT_OK(collection.as<ISuperCollection4>()->getRecordFieldValues(wanted, 3, values.out()));

  using namespace field_values_key;
  const auto listIn = [](IPack* pack) { return packs::listPacks(packs::getPack(pack, kList)).value(); };
  const auto records = listIn(values);
  ASSERT_EQ(records.size(), 2u);
  ASSERT_EQ(listIn(records[0]).size(), 1u);
  EXPECT_EQ(packs::get<int32_t>(listIn(records[0])[0], kValue), 5);
  EXPECT_EQ(packs::get<int32_t>(records[1], kCatalogID), library.members[2].id);
  EXPECT_EQ(packs::get<CXString>(listIn(records[1])[0], kValue), CXString(u"five"));

  // Texts alone are read in another way.
  ASSERT_OK(collection.as<ISuperCollection4>()->getRecordFieldValues(&kWordUID, 1, values.out()));
  const auto texts = listIn(values);
  ASSERT_EQ(texts.size(), 2u);
  EXPECT_TRUE(listIn(texts[0]).empty());
  EXPECT_EQ(packs::get<CXString>(listIn(texts[1])[0], kValue), CXString(u"five"));
}

TEST_F(SuperCollection, ReadsTextsAcrossCatalogsPastADeletedRecord) {
  fill(0);
  std::vector<tRecordRec> wanted;
  for (const char16_t* text : {u"a", u"b", u"c", u"d"}) {
    for (Member& member : library.members) wanted.push_back({member.id, member.add(kWord, CXString(text))});
  }
  // Two catalogs in turns, and then the third alone.
  Member& last = library.members.back();
  std::ranges::stable_partition(wanted, [&](const tRecordRec& item) { return item.catalogID != last.id; });
  ASSERT_OK(last.table()->deleteRecord(wanted[wanted.size() - 2].recordID));

  CInterfacePtr<IPack> values;
  ASSERT_OK(collection.as<ISuperCollection5>()->getRecordFieldValuesOfFields(wanted.data(), std::ssize(wanted),
                                                                             &kWordUID, 1, values.out()));
  std::u16string found;
  using namespace field_values_key;
  const packs::LockedBytes reply(values);
  for (const PackItem& item : reply.view()[kList]) {
    found += item.value[kList].begin()->value.getString(kValue).value_or(u"?");
  }
  EXPECT_EQ(found, u"aabbccddabd");
}

TEST_F(SuperCollection, LosesNoRecordWhileCatalogsAreFilledEmptiedAndSearchedAtOnce) {
  fill(3);
  ASSERT_TRUE(library.sort(kRankUID));
  std::vector<std::jthread> threads;
  for (Member& member : library.members) {
    threads.emplace_back([&member] {
      for (int32_t i = 0; i < 100; ++i) {
        const int32_t id = member.add(kRank, i % 17);
        if (i % 4 == 0) {
          EXPECT_OK(member.table()->deleteRecord(id));
        }
      }
    });
  }
  threads.emplace_back([&] {
    for (int32_t round = 0; round < 30; ++round) EXPECT_OK(collection->findAllRecords());
  });
  threads.clear();
  const Items items = library.items();
  EXPECT_EQ(items.size(), 234u);
  ASSERT_OK(collection->findAllRecords());
  EXPECT_THAT(items, UnorderedElementsAreArray(library.items()));
}

}  // namespace
