// Lists that stay open while others write: they end up as a new search would show them, and keep nothing that is
// hidden.
#include <random>
#include <thread>

#include "base/thread/asker_scope.h"
#include "engine/collection/collection_test_support.h"
#include "engine/values/stored_lists.h"
#include "interfaces/database/db_categories.h"
#include "interfaces/database/filtered_collection.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/users/permission_names.h"
#include "services/permissions/permissions.h"

using namespace query_testing;
using namespace std::chrono_literals;

namespace {

// The query in `seenByAnn` asks for the first two of these and not for the third, so giving a
// record to `kBoss` hides it from Ann's lists.
const CXString kStaff = u"R:{a6d9de9d-afbb-4790-bce6-fb31517dff94}:staff";
const CXString kAnn = u"U:{a6d9de9d-afbb-4790-bce6-fb31517dff95}:ann";
const CXString kBoss = u"U:{a6d9de9d-afbb-4790-bce6-fb31517dff96}:boss";

/// A record that only `viewer` may see.
CInterfacePtr<IRecord> seenBy(const CXString& viewer, const CXString& permission) {
  const auto made = record();
  const auto viewers = packs::record(0, CXString(u"P:") + permission, 1, viewer);
  writeStoredList(made, pseudo_field::kPermissions,
                  packs::record(permission_key::kNames, viewers, permission_key::kGrants, packs::record(0, IDs{1})));
  return made;
}

/// What a member of the staff may see, as the server asks for it.
CInterfacePtr<IQuery> seenByAnn(const CXString& table) {
  // Repeating the same condition does not change which records match. It only gives a search more
  // conditions to work through, and so more moments at which a test can step in.
  constexpr int32_t kOtherRoles = 4;
  auto query = with(newQuery(table), kOr, pseudo_field::kPermissions, kContains, kStaff);
  for (int32_t i = 0; i < kOtherRoles; ++i) query = with(query, kOr, pseudo_field::kPermissions, kContains, kAnn);
  return query;
}

IDs sorted(IDs ids) {
  std::ranges::sort(ids);
  return ids;
}

class OpenLists : public ::testing::Test {
 protected:
  static constexpr const char16_t* kView = permission::kViewRecords;

  int32_t addSeenBy(const CXString& viewer) { return catalog_.store(seenBy(viewer, kView)); }
  CInterfacePtr<ICollection> open(IQuery* filter = nullptr) {
    return collectionOf(catalog_, table_name::kAssetRecords, filter);
  }
  CInterfacePtr<ICollection> openAsAnn() { return open(seenByAnn(table_name::kAssetRecords)); }

  SearchedCatalog catalog_;
};

// Each round hides another record while a search runs, one call of the callback later than the
// round before. Whatever the search had already found by then, the list must not hold the hidden
// record once both the search and the write are done.
TEST_F(OpenLists, ShowNoRecordThatIsHiddenDuringASearch) {
  constexpr int32_t kMoments = 10;
  IDs ids;
  // Fewer would be looked up one by one.
  for (int32_t i = 0; i < 3 * kMoments; ++i) ids.push_back(addSeenBy(kStaff));
  const auto list = openAsAnn();
  int32_t duringSearch = 0;
  for (int32_t moment = 0; moment < kMoments; ++moment) {
    std::jthread writer;
    std::atomic<bool> isHidden = false;
    const AskerScope::IsWaiting betweenConditions = [&, calls = 0]() mutable {
      // The counter lives in the callback and starts from zero with each round, so the writer is
      // started exactly once, at the call whose number is the round's.
      if (calls++ == moment) {
        writer = std::jthread([&] {
          EXPECT_OK(catalog_.table()->updateRecord(ids[moment], seenBy(kBoss, kView)));
          isHidden = true;
        });
      }
      // A short sleep gives the write time to finish during the search. Joining here instead could
      // block for good if the write had to wait for the search.
      if (writer.joinable() && !isHidden) std::this_thread::sleep_for(15ms);
      return true;
    };
    {
      const AskerScope asker(&betweenConditions);
      EXPECT_OK(list->findAll());
    }
    // Read before the join, so it counts only writes that were done by about the end of the
    // search. At least one round must achieve that, or the test would show nothing about writes in
    // the midst of a search.
    duringSearch += isHidden;
    ASSERT_TRUE(writer.joinable()) << moment;
    writer.join();
    bool isHeld = true;
    EXPECT_OK(list->containsRecord(ids[moment], &isHeld));
    EXPECT_FALSE(isHeld) << moment;
  }
  EXPECT_GT(duringSearch, 0);
}

// Four threads write and read while one searches again and again and another switches a list's
// permission query. When all are done, the lists that were open throughout are compared with newly
// opened ones, whose content and order come from the final state of the table.
TEST_F(OpenLists, EndUpAsNewOnesAfterManyHaveWrittenSearchedAndChangedRights) {
  constexpr int32_t kRecords = 60;
  // An index does not tell them apart.
  const auto anyTitle = [](auto& random) {
    // Sixty records share nine possible titles, so some titles must be equal and the order by ID
    // among them is tested too.
    return CXString(std::u16string(50, u'k') + static_cast<char16_t>(u'a' + random() % 9));
  };
  const auto isSmall = [] { return where(kSize, kLess, 50); };
  std::mt19937 random(5);
  IDs ids;
  for (int32_t i = 0; i < kRecords; ++i) {
    ids.push_back(addSeenBy(i % 3 ? kStaff : kBoss));
    // The sizes run from 0 to 59, so `part` begins with 50 of the 60 records.
    EXPECT_OK(catalog_.table()->updateRecord(ids.back(), record(kTitle, anyTitle(random), kSize, i)));
  }
  const auto whole = open();
  const auto plain = open();
  const auto part = open();
  EXPECT_OK(part->findByQuery(isSmall()));
  const auto anns = openAsAnn();
  const auto searched = openAsAnn();
  const auto changing = openAsAnn();
  for (const auto& list : {whole, part, anns}) EXPECT_OK(list->sortByField(kTitle));

  std::vector<std::jthread> threads;
  for (uint32_t seed = 0; seed < 4; ++seed) {
    threads.emplace_back([&, random = std::mt19937(seed)]() mutable {
      for (int32_t step = 0; step < 80; ++step) {
        const int32_t id = ids[random() % ids.size()];
        // About two changes in three give a new title, and the others hand the record to the staff
        // or to the boss.
        const auto change =
            random() % 3 ? record(kTitle, anyTitle(random)) : seenBy(random() % 2 ? kStaff : kBoss, kView);
        EXPECT_OK(catalog_.table()->updateRecord(id, change));
        // Size 70 fails the condition of `part`, so these records must stay out of that list while
        // `whole` and `plain` take them in. About one in four is left in the table.
        const int32_t own = catalog_.add(kTitle, anyTitle(random), kSize, 70);
        if (random() % 4) catalog_.table()->deleteRecord(own);
        // Reading between the writes makes the list bring its order up to date while other threads
        // go on changing it.
        if (step % 8 == 0) orderOf(random() % 2 ? whole : part);
      }
    });
  }
  threads.emplace_back([&] {
    // The pauses stretch every search, so that writes of the other threads fall into it.
    const AskerScope::IsWaiting slowly = [] {
      std::this_thread::sleep_for(2ms);
      return true;
    };
    const AskerScope asker(&slowly);
    for (int32_t round = 0; round < 30; ++round) EXPECT_OK(searched->findAll());
  });
  threads.emplace_back([&] {
    const auto rights = changing.as<IFilteredCollection>();
    // The number of rounds must be odd. Round 30, the last, sets Ann's query again; an even number
    // would end with none, and the list could then rightly hold records that are hidden from her.
    for (int32_t round = 0; round < 31; ++round) {
      EXPECT_OK(rights->setPermissionQuery(round % 2 ? nullptr : seenByAnn(table_name::kAssetRecords).get()));
    }
  });
  // Destroying a `std::jthread` joins it, so nothing writes any more when the comparisons begin.
  threads.clear();

  const auto expected = open();
  EXPECT_EQ(orderOf(plain), orderOf(expected));
  EXPECT_OK(expected->sortByField(kTitle));
  const IDs byTitle = orderOf(expected);
  EXPECT_EQ(orderOf(whole), byTitle);
  const auto keptOf = [&](const IDs& kept) {
    IDs order = byTitle;
    std::erase_if(order, [&](int32_t id) { return std::ranges::count(kept, id) == 0; });
    return order;
  };
  EXPECT_EQ(orderOf(part), keptOf(catalog_.find(isSmall())));
  // Compares the list with its own members in title order, which tests the order alone. Its
  // membership is tested below.
  EXPECT_EQ(orderOf(anns), keptOf(orderOf(anns)));
  const IDs visible = orderOf(openAsAnn());
  // Only a subset is asked for: no list may show a hidden record. `std::ranges::includes` needs
  // both sides ascending, which the new list, having no sort, is by itself.
  for (const auto& list : {anns, searched, changing}) {
    EXPECT_TRUE(std::ranges::includes(visible, sorted(orderOf(list))));
  }
}

/// In a list that is sorted by texts with one beginning.
TEST_F(OpenLists, FollowTextsThatChangeTheirLongBeginnings) {
  // A title starts with 60 equal letters, one of three, so a change can move a record out of one
  // group of like beginnings and into another, or only to another place within its group.
  const auto folder = [](int32_t number) { return std::u16string(60, static_cast<char16_t>(u'a' + number)); };
  std::mt19937 random(4);
  IDs ids;
  for (int32_t i = 0; i < 40; ++i) ids.push_back(catalog_.add(kTitle, CXString(folder(i % 3)), kSize, i));
  const auto whole = open();
  const auto part = open();
  EXPECT_OK(part->findByQuery(where(kSize, kLess, 30)));
  std::vector<CInterfacePtr<Replayer>> listeners;
  for (const auto& list : {whole, part}) {
    EXPECT_OK(list->sortByField(kTitle));
    listeners.push_back(Replayer::of(list));
  }
  for (int32_t step = 0; step < 80; ++step) {
    // Some texts are longer than what is kept of them.
    const std::u16string name(random() % 4 ? 0 : 1500, u'n');
    const CXString title(folder(random() % 3) + name + static_cast<char16_t>(u'a' + random() % 4));
    if (step % 10 == 0) {
      // The lower bound is between 0 and 29, so from 5 to 34 records get the same title in one
      // write, and their IDs must decide the order among them.
      const auto some = with(where(kSize, kGreater, static_cast<int32_t>(random() % 30)), kAnd, kSize, kLess, 35);
      EXPECT_OK(catalog_.table()->updateRecordsByQuery(some, record(kTitle, title)));
    } else {
      EXPECT_OK(catalog_.table()->updateRecord(ids[random() % ids.size()], record(kTitle, title)));
    }
    const auto expected = open();
    EXPECT_OK(expected->sortByField(kTitle));
    IDs order = orderOf(expected);
    // The listener's order is checked as well as the list's own, and after every step, so a wrong
    // move shows at the change that caused it.
    ASSERT_EQ(listeners.front()->order, order) << step;
    ASSERT_EQ(orderOf(whole), order) << step;
    // IDs rise in the order of adding and the sizes equal the loop's counter, so the records from
    // the 31st on are those that the condition of `part` leaves out.
    std::erase_if(order, [&](int32_t id) { return id >= ids[30]; });
    ASSERT_EQ(listeners.back()->order, order) << step;
    ASSERT_EQ(orderOf(part), order) << step;
  }
}

TEST_F(OpenLists, LoseACategoryThatIsHiddenWithAllBelowIt) {
  using Events = CategoryLog::Events;
  const auto tree = catalog_.as<IDBCategories>();
  const auto table = catalog_.table(table_name::kCategories);
  const auto show = [&](int32_t id, const CXString& viewer) {
    EXPECT_OK(table->updateRecord(id, seenBy(viewer, permission::kViewCategories)));
  };
  const int32_t shared = catalog_.addCategory(u"Shared");
  const int32_t projects = catalog_.addCategory(u"Projects");
  const int32_t plans = catalog_.addCategory(u"Plans", projects);
  const int32_t mine = catalog_.addCategory(u"Mine", plans);
  // The two lower categories get no rights of their own. They appear in the list below only
  // because `projects`, above them, is open to the staff.
  for (const int32_t id : {shared, projects}) show(id, kStaff);
  const auto openTree = [&] {
    return collectionOf(catalog_, table_name::kCategories, seenByAnn(table_name::kCategories));
  };
  const auto list = openTree();
  EXPECT_THAT(orderOf(list), ElementsAre(shared, projects, plans, mine));
  const auto log = makeObject<CategoryLog>();
  EXPECT_OK(list.as<IUpdateSource>()->addListener(INotifyDBCategories::kIID, log));

  show(projects, kBoss);
  EXPECT_OK(tree->renameCategory(projects, u"Dismissals"));
  int32_t added = 0;
  EXPECT_OK(tree->createCategory(plans, u"Smith", &added));
  EXPECT_THAT(orderOf(list), ElementsAre(shared));
  // Three removals, from the deepest category upwards, and nothing else: neither the new name nor
  // the category added below the hidden branch may be reported.
  EXPECT_EQ(log->take(), (Events{{u'-', mine}, {u'-', plans}, {u'-', projects}}));
  EXPECT_OK(tree->createCategory(shared, u"Open", &added));
  EXPECT_THAT(orderOf(list), ElementsAre(shared, added));
  EXPECT_EQ(orderOf(openTree()), orderOf(list));

  // What is open to her by itself stays.
  for (const int32_t id : {projects, mine}) show(id, kStaff);
  const auto second = openTree();
  // `mine` now has a right of its own and stays when `projects` is hidden, while `plans` goes with
  // it. `added` stands for the category under `shared`, as the earlier ID was overwritten.
  show(projects, kBoss);
  EXPECT_THAT(orderOf(second), ElementsAre(shared, mine, added));
  EXPECT_EQ(orderOf(openTree()), orderOf(second));
}

}  // namespace
