// Thousands of random changes under a collection, whose order is checked against a model and a replaying listener.
#include <random>
#include <set>
#include <thread>

#include "base/settings/prefs.h"
#include "engine/collection/collection_test_support.h"

using namespace query_testing;

namespace {

constexpr int32_t kSortFields[] = {kTitle, kSize, kRatio, kBytes, kFlag, kDate};

/// Dates lie on both sides of it.
constexpr uint32_t kFirstDateWithSignBit = 1u << 31;

/// Stores a value that sorts as `rank` does.
void putRank(IRecord* values, int32_t field, int32_t rank) {
  if (field == kTitle) {
    // Half of them agree as far as an index tells texts apart.
    const std::u16string start(rank < 0 ? 0 : 55, u'k');
    values->putString(field, CXString(start + static_cast<char16_t>((rank % 2 ? u'k' : u'K') + rank)));
  }
  if (field == kSize) values->putLong(field, rank);
  if (field == kRatio) values->putDouble(field, rank / 3.0);
  if (field == kBytes) queryInterface<IRecord2>(values)->putInt64(field, rank * 5'000'000'000);
  if (field == kDate) values->putLong(field, static_cast<int32_t>(kFirstDateWithSignBit + rank));
  if (field == kFlag) values->putBool(field, rank);
}

class CollectionModel : public ::testing::Test {
 protected:
  static constexpr int32_t kNoValue = INT32_MAX;

  int32_t below(size_t limit) { return static_cast<int32_t>(random_() % limit); }
  int32_t anyRecord() { return std::next(ranks_.begin(), below(ranks_.size()))->first; }

  /// Adds one when `id` is 0.
  void writeRecord(int32_t id) {
    const auto values = record(kRemark, CXString("x"));
    std::map<int32_t, int32_t> ranks = id ? ranks_[id] : std::map<int32_t, int32_t>();
    for (const int32_t field : kSortFields) {
      if (id && below(2)) continue;
      ranks[field] = below(5) == 0 ? kNoValue : field == kFlag ? below(2) : below(15) - 7;
      if (ranks[field] != kNoValue) putRank(values, field, ranks[field]);
      if (ranks[field] == kNoValue && id) values->markUndefined(field);
    }
    if (id) {
      ASSERT_OK(catalog_.table()->updateRecord(id, values));
    } else {
      id = catalog_.store(values);
      if (followsTable_ && !isLimited_) members_.insert(id);
    }
    ranks_[id] = ranks;
    if (!isVisible(id)) members_.erase(id);
  }

  /// The sizes that a limited user sees.
  static constexpr int32_t kLargestVisible = 4;
  void limit() {
    collection_ = collectionOf(catalog_, table_name::kAssetRecords, where(kSize, kLess, kLargestVisible + 1));
    listener_ = Replayer::of(collection_);
    isLimited_ = true;
    members_.clear();
    for (const auto& [id, ranks] : ranks_) {
      if (isVisible(id)) members_.insert(id);
    }
  }
  bool isVisible(int32_t id) { return !isLimited_ || ranks_[id][kSize] <= kLargestVisible; }

  void changeTable() {
    const int32_t choice = below(4);
    if (choice < 3) return writeRecord(choice == 0 ? 0 : anyRecord());
    const int32_t id = anyRecord();
    ASSERT_OK(catalog_.table()->deleteRecord(id));
    ranks_.erase(id);
    members_.erase(id);
  }

  void changeMembers() {
    const int32_t id = anyRecord();
    if (below(2)) {
      ASSERT_OK(collection_->addRecord(id, nullptr, nullptr));
      if (isVisible(id)) members_.insert(id);
      followsTable_ = members_.size() == ranks_.size();
    } else {
      ASSERT_OK(collection_->removeRecords(&id, 1, nullptr));
      if (members_.erase(id)) followsTable_ = false;
    }
  }

  void reorder() {
    const int32_t choice = below(12);
    if (choice < 2) {
      ASSERT_OK(collection_->findAll());
      for (const auto& [id, ranks] : ranks_) {
        if (isVisible(id)) members_.insert(id);
      }
      followsTable_ = true;
    }
    if (choice < 8) collection_->sortByField(kSortFields[below(std::size(kSortFields))]);
    if (choice == 8) collection_->unsort();
    if (choice == 9) collection_->freezeOrder();
    collection_->setSortDirection(static_cast<SortDirection>(below(2)));
    listener_->order = orderOf(collection_);
  }

  void compare() {
    SortMode mode{};
    SortDirection direction{};
    int32_t field = 0;
    collection_->getSorting(&mode, &field, &direction);
    IDs order = orderOf(collection_);
    ASSERT_EQ(listener_->order, order);
    const int32_t position = below(order.size());
    int32_t reported = 0;
    ASSERT_OK(collection_->getRecordPosition(order[position], &reported, nullptr));
    ASSERT_EQ(reported, position);

    IDs expected(members_.begin(), members_.end());
    if (mode == SortMode::kByField)
      std::ranges::stable_sort(expected, {}, [&](int32_t id) { return ranks_[id][field]; });
    if (mode == SortMode::kFrozen) {
      ASSERT_OK(collection_->moveRecordByID(order[position], below(order.size()), nullptr));
      std::ranges::sort(order);
    } else if (direction == SortDirection::kDescending) {
      std::ranges::reverse(expected);
    }
    ASSERT_EQ(order, expected);
  }

  std::mt19937 random_{3};
  SearchedCatalog catalog_;
  CInterfacePtr<ICollection> collection_ = collectionOf(catalog_, table_name::kAssetRecords);
  CInterfacePtr<Replayer> listener_ = Replayer::of(collection_);
  std::map<int32_t, std::map<int32_t, int32_t>> ranks_;
  std::set<int32_t> members_;
  bool followsTable_ = true;
  bool isLimited_ = false;
};

class LimitedOrNot : public CollectionModel, public ::testing::WithParamInterface<bool> {};
INSTANTIATE_TEST_SUITE_P(CollectionModel, LimitedOrNot, ::testing::Bool());

TEST_P(LimitedOrNot, ListenerKeepsTheOrderFromAnnouncedPositionsAlone) {
  CPrefs().setPrefInteger("{66EFD21F-4FD1-4f7e-A791-81F5209837BE}", 1000);
  for (int i = 0; i < 150; ++i) writeRecord(0);
  if (GetParam()) limit();
  for (int step = 0; step < 6000; ++step) {
    const int32_t choice = below(100);
    const int32_t reloads = listener_->reloads;
    bool moreWork = false;
    if (choice < 5) {
      reorder();
    } else if (choice < 10) {
      changeMembers();
    } else if (choice < 25) {
      ASSERT_OK(catalog_->processIdle(&moreWork));
    } else {
      changeTable();
    }
    ASSERT_TRUE(choice < 5 || listener_->reloads == reloads) << step;
    ASSERT_NO_FATAL_FAILURE(compare()) << step;
  }
}

TEST(CollectionThreads, SortedCollectionEndsUpRightAfterWritersHaveRaced) {
  SearchedCatalog catalog;
  IDs shared;
  for (int i = 0; i < 60; ++i) shared.push_back(catalog.add(kSize, i));
  const auto whole = collectionOf(catalog, table_name::kAssetRecords);
  const auto part = collectionOf(catalog, table_name::kAssetRecords);
  part->findByQuery(where(kSize, kLess, 50));
  for (const auto& collection : {whole, part}) collection->sortByField(kSize);

  std::vector<std::jthread> threads;
  for (uint32_t seed = 0; seed < 8; ++seed) {
    threads.emplace_back([&, random = std::mt19937(seed)]() mutable {
      for (int step = 0; step < 60; ++step) {
        const auto size = static_cast<int32_t>(random() % 9);
        EXPECT_OK(catalog.table()->updateRecord(shared[random() % 5], record(kSize, size)));
        const int32_t own = catalog.add(kSize, size);
        orderOf(step % 2 ? whole : part);
        catalog.find(where(kSize, kGreater, size));
        if (step % 3) catalog.table()->deleteRecord(own);
      }
    });
  }
  threads.clear();

  const auto fresh = collectionOf(catalog, table_name::kAssetRecords);
  fresh->sortByField(kSize);
  IDs expected = orderOf(fresh);
  EXPECT_EQ(orderOf(whole), expected);
  std::erase_if(expected, [&](int32_t id) { return id >= shared[50]; });
  EXPECT_EQ(orderOf(part), expected);
}

}  // namespace
