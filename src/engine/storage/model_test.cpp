// Random operations on indexes and record files, judged by standard containers, with a cache far smaller than the file.
#include <gtest/gtest.h>

#include <set>
#include <thread>

#include "base/pack/pack.h"
#include "base/values/value_objects.h"
#include "engine/storage/btree/btree.h"
#include "engine/storage/index/id_lists.h"
#include "engine/storage/index/number_index.h"
#include "engine/storage/index/string_index.h"
#include "engine/storage/records/record_file.h"
#include "engine/storage/storage_test_support.h"
#include "tests/support/temp_folder.h"

namespace storage::testing {
namespace {

constexpr char kPath[] = "catalog.kcf";

class Model : public ::testing::TestWithParam<ContainerFormat> {
 protected:
  void SetUp() override { ASSERT_EQ(file_->createPath(kPath, GetParam()), S_OK); }

  void compactAndReopen() {
    ASSERT_EQ(file_->compact(), S_OK);
    ASSERT_EQ(file_->close(false), S_OK);
    // The new object shares only the file system with the old one, so whatever the tests read
    // afterwards has really been through the file.
    file_ = newContainer(system_);
    bool damaged = false;
    ASSERT_EQ(file_->openPath(kPath, &damaged), S_OK);
    ASSERT_FALSE(damaged);
  }
  // Gives 0 to limit - 1. The limit must not be 0, which is why the callers look for an empty
  // model before they pick from it.
  int32_t below(uint32_t limit) { return static_cast<int32_t>(random_() % limit); }

  MemoryFileSystem system_;
  CInterfacePtr<CPhysicalFile> file_ = newContainer(system_);
  // The fixed seed repeats the same operations in each run, so a failing step can be reached
  // again.
  std::mt19937 random_{11};
};

TEST_P(Model, IntegerIndex) {
  // Sorted and without duplicates, so that the offset of a pair is the position which the index
  // has to report.
  std::vector<std::pair<int32_t, int32_t>> model;
  auto index = makeObject<CIntegerIndex>();
  int32_t number = 0;
  ASSERT_EQ(index->createIndex(file_, &number), S_OK);
  for (int step = 1; step <= 6000; ++step) {
    const bool removes = below(3) == 0 && !model.empty();
    // Keys run from -100 to 99 and values from 0 to 999. A pair can be drawn again while it is
    // present; adding it must then succeed, report the existing place and change nothing.
    const auto entry = removes ? model[below(model.size())] : std::pair(below(200) - 100, below(1000));
    // Found before the operation, this is both the place of a pair to remove and the place where a
    // new one goes.
    const auto place = std::ranges::lower_bound(model, entry);
    int32_t position = 0;
    ASSERT_EQ(removes ? index->removeValue(entry.first, entry.second, &position)
                      : index->addValue(entry.first, entry.second, &position),
              S_OK);
    ASSERT_EQ(position, place - model.begin());
    if (removes) model.erase(place);
    if (!removes && (place == model.end() || *place != entry)) model.insert(place, entry);
    if (step % 2000 != 0) continue;
    compactAndReopen();
    ASSERT_EQ((index = makeObject<CIntegerIndex>())->openIndex(file_, number), S_OK);
  }
  // The keys -101, 100 and 101 are never stored, so misses before the first and after the last
  // entry are tried too.
  for (int32_t key = -101; key <= 101; ++key) {
    const auto range = std::ranges::equal_range(model, key, {}, &std::pair<int32_t, int32_t>::first);
    int32_t first = 0;
    int32_t last = 0;
    bool exact = false;
    index->findFirst(key, &first, &exact);
    index->findLast(key, &last);
    // For a missing key the range is empty and the last position lies one before the first: key
    // -101 has to give first 0 and last -1.
    EXPECT_EQ(std::tuple(first, last + 1, exact),
              std::tuple(range.begin() - model.begin(), range.end() - model.begin(), !range.empty()));
  }
}

TEST_P(Model, Records) {
  using Records = std::map<int32_t, std::vector<int32_t>>;
  Records live;
  Records recoverable;
  auto records = makeObject<CRecordFile>();
  int32_t number = 0;
  ASSERT_EQ(records->create(file_, &number), S_OK);
  for (int step = 1; step <= 2400; ++step) {
    records->setRecordRecovery(1);
    // Each tenth step may write up to 4999 numbers, the others at most 59. All of them equal the
    // step, so a wrong record shows which step wrote it.
    const std::vector<int32_t> value(below(step % 10 == 0 ? 5000 : 60), step);
    Pack pack = Pack::record();
    pack.putLongs("Valu"_fcc, value);
    // The first live record at or after a random ID. When there is none, the step adds a record
    // whatever action is drawn.
    const auto some = live.lower_bound(below(step));
    int32_t id = 0;
    // Actions 0 to 3 add, 4 and 5 overwrite, 6 deletes recoverably and 7 deletes for good.
    if (const int32_t action = below(8); action < 4 || some == live.end()) {
      ASSERT_EQ(records->newRecordID(&id), S_OK);
      ASSERT_EQ(records->addRecord(id, pack.view()), S_OK);
      // Fails if the ID of a record that is still live was given out again.
      ASSERT_TRUE(live.emplace(id, value).second);
    } else if (action < 6) {
      ASSERT_EQ(records->writeRecord(some->first, pack.view()), S_OK);
      some->second = value;
    } else {
      // The list goes in with the deletion and must come back unchanged from takeBackRecord()
      // below.
      ASSERT_EQ(records->deleteRecord(some->first, action == 6, newIDList(std::array{-5, some->first})), S_OK);
      if (action == 6) recoverable.insert(*some);
      live.erase(some);
    }
    if (step % 400 != 0) continue;

    // Steps 1200 and 2400 compact, 800 and 1600 repair, and 400 and 2000 only reopen. Compacting
    // gives up the deleted records, so none may come back after it.
    if (step % 1200 == 0) {
      ASSERT_EQ(records->compact(nullptr), S_OK);
      recoverable.clear();
      int64_t reclaimable = -1;
      records->getReclaimableSize(&reclaimable);
      EXPECT_EQ(reclaimable, 0);
    } else if (step % 800 == 0) {
      ASSERT_EQ(records->checkAndRepair(nullptr), S_OK);
    }
    compactAndReopen();
    ASSERT_EQ((records = makeObject<CRecordFile>())->open(file_, number), S_OK);
    CInterfacePtr<IIDList> related;
    for (bool found = true; records->takeBackRecord(&found, &id, related.out()) == S_OK && found;) {
      EXPECT_EQ(readList(related.get()), (std::vector{-5, id}));
      // An ID that was not deleted recoverably extracts an empty node, whose insertion fails. The
      // record is live again from here on.
      ASSERT_TRUE(live.insert(recoverable.extract(id)).inserted);
    }
    EXPECT_TRUE(recoverable.empty());

    Records found;
    for (int32_t position = 0, got = 0; records->getRecordIDs(position, 1, &id, &got) == S_OK && got == 1; ++position) {
      ASSERT_EQ(records->readRecord(id, &pack), S_OK);
      found[id] = pack.view()["Valu"_fcc].asArray<int32_t>();
    }
    ASSERT_TRUE(found == live) << step;
  }
}

INSTANTIATE_TEST_SUITE_P(Formats, Model,
                         ::testing::Values(ContainerFormat{false, 12}, ContainerFormat{true, 12},
                                           ContainerFormat{false, 11}, ContainerFormat{true, 11}));

// Long keys with long shared prefixes make the tree deep and the splits uneven.
TEST(BTreeModel, GrowsAndShrinksThroughSeveralLevels) {
  MemoryFileSystem system;
  const auto file = newContainer(system);
  ASSERT_EQ(file->createPath(kPath), S_OK);
  const Container::Change change(file->container());
  const auto newTree = [&] { return BTree::create({file->container(), file->container().createFile()}); };
  BTree tree = newTree();
  std::mt19937 random(3);
  std::set<std::string> model;
  const auto bytesOf = [](const std::string& key) {
    return Bytes(reinterpret_cast<const uint8_t*>(key.data()), key.size());
  };
  const auto randomKey = [&] {
    // Only 300 beginnings, mostly followed by a hundred equal letters, so many keys differ only
    // after more than a hundred bytes.
    std::string key =
        std::to_string(random() % 300) + std::string(random() % 8 == 0 ? 0 : 100, 'x') + std::to_string(random());
    return key.append(random() % 40, 'y');
  };
  const auto expectSameKeys = [&](const BTree& tree) {
    std::vector<std::string> keys;
    tree.scan(0, UINT32_MAX, [&](Bytes key) { keys.emplace_back(key.begin(), key.end()); });
    ASSERT_TRUE(std::ranges::equal(keys, model));
    for (uint32_t i = 0; i < keys.size(); i += 7) ASSERT_EQ(tree.find(bytesOf(keys[i])).position, i);
  };

  for (int round = 0; round < 2; ++round) {
    for (int batch = 0; batch < 30; ++batch) {
      KeyList keys;
      // The bytes are taken from the string inside the set, which stays in place, and not from the
      // temporary key.
      for (int i = 0; i < 400; ++i) keys.add(bytesOf(*model.insert(randomKey()).first));
      // These hundred are met again by insertSorted(), which must not store them twice.
      for (int i = 0; i < 100; ++i) tree.insert(keys[i]);
      keys.sort();
      tree.insertSorted(keys);
    }
    expectSameKeys(tree);
    KeyList all;
    for (const std::string& key : model) all.add(bytesOf(key));
    BTree copy = newTree();
    copy.insertSorted(all);
    expectSameKeys(copy);

    std::vector<std::string> order(model.begin(), model.end());
    // The first round removes in random order, the second from the smallest key upwards.
    if (round == 0) std::ranges::shuffle(order, random);
    KeyList some;
    for (size_t i = 0; i < all.size(); ++i) {
      if (i % 100 < 90) some.add(all[i]);
      // No key contains a zero byte, so the lengthened key sorts directly after its original and
      // before the next one. That keeps the list sorted for removeSorted().
      if (i % 100 < 90) some.add(Key(all[i]).add(uint8_t{0}));  // missing
    }
    copy.removeSorted(some);
    // Half of the list names missing keys, which must not lower the count.
    EXPECT_EQ(copy.count(), all.size() - some.size() / 2);
    for (size_t i = 0; i < all.size(); ++i) ASSERT_EQ(copy.find(all[i]).found, i % 100 >= 90);
    for (const std::string& key : order) {
      ASSERT_TRUE(tree.remove(bytesOf(key)).found);
      model.erase(key);
      // Size 0 passes this test too, so the emptied tree is compared at the end of each round.
      if (model.size() % 3000 == 0) expectSameKeys(tree);
    }
  }
  EXPECT_LE(file->container().globalCache().bytesInUse(), 4 * kTinyCache);
}

TEST(Concurrency, ReadersWritersAndCommitsShareAContainer) {
  constexpr int32_t kKeys = 3000;
  const auto file = makeObject<CPhysicalFile>(
      ContainerKind::kCatalog, Environment{&posixFileSystem(), std::make_shared<CGlobalCache>(kTinyCache)});
  const TempFolder folder;
  ASSERT_EQ(file->createPath(folder / kPath), S_OK);
  std::vector<CInterfacePtr<CLongIntegerIndex>> indexes;
  // The loop advances through createIndex(), which sets the number. The threads need three
  // indexes, so this counts on the numbers 1, 2 and 3 being handed out in turn.
  for (int32_t number = 0; number < 3;)
    indexes.emplace_back(makeObject<CLongIntegerIndex>())->createIndex(file, &number);
  const auto words = makeObject<CStringIndex>();
  int32_t wordsFile = 0;
  ASSERT_EQ(words->createIndex(file, &wordsFile), S_OK);
  {
    // Leaving this block joins the threads, so the counts below are taken after all writing.
    std::vector<std::jthread> threads;
    for (int32_t thread = 0; thread < 6; ++thread) {
      threads.emplace_back([&, thread] {
        for (int32_t key = 0; key < kKeys; ++key) {
          bool found = false;
          // 7919 and 3000 have no common factor, so each thread visits every key once in scattered
          // order: 0, 1919, 838 and so on. Threads 0 and 3 share an index but differ in the value.
          EXPECT_EQ(indexes[thread % 3]->addValue(key * 7919 % kKeys, thread), S_OK);
          EXPECT_EQ(indexes[thread % 3]->findEntry(key * 7919 % kKeys, thread, nullptr, &found), S_OK);
          EXPECT_TRUE(found);
          if (key % 1000 == thread) file->idle();
          if (key % 10 != 0) continue;
          // The threads use the same words, such as "kk" for key 10, and only the record number
          // tells their entries apart.
          const std::u16string word(1 + key % 9, static_cast<char16_t>(u'a' + key % 26));
          std::vector<int32_t> records;
          file->beginWrite();
          EXPECT_EQ(words->addWordSuffixes(word, thread), S_OK);
          EXPECT_EQ(file->endWrite(), S_OK);
          EXPECT_EQ(words->findWords({word, SoughtText::Match::kPart, *loadSortMap(0)}, &records), S_OK);
          EXPECT_TRUE(std::ranges::find(records, thread) != records.end());
          EXPECT_EQ(words->removeWordSuffixes(word, thread), S_OK);
        }
      });
    }
  }
  int32_t count = 0;
  indexes[0]->count(&count);
  // Two threads added 3000 entries each to this index, while each word was removed again by the
  // thread that added it.
  EXPECT_EQ(count, 2 * kKeys);
  words->count(&count);
  EXPECT_EQ(count, 0);
}

}  // namespace
}  // namespace storage::testing
