/*
 * Checks keyword lists through their public functions: on a small fixture tree with answers worked
 * out by hand, on random lists compared with a simpler record of what they should hold, and on
 * packs, whole and damaged. Most tests change the list, turn a walk or a result into plain ids and
 * compare those, so that order and membership are checked at once. Where a refusal is expected,
 * the test takes the saved error and compares its code before it goes on. Each fixture test builds
 * its own tree, so changes do not carry over.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>
#include <random>

#include "base/categories/keyword_pack.h"
#include "base/categories/keyword_sets.h"
#include "base/error/error_state.h"
#include "base/pack/pack.h"
#include "base/text/cxstring.h"

namespace {

using testing::ElementsAre;
using IDs = std::vector<int32_t>;

IDs idsOf(const OwnedHandle& handle) {
  const auto ids = handleItems<int32_t>(handle);
  return {ids.begin(), ids.end()};
}
OwnedHandle idList(const IDs& ids) { return OwnedHandle::copyOf(bytesOf(ids)); }

// INT32_MAX as the row count asks for everything from row 0 on. Hidden categories are missing from
// the result although they take rows, so an index in it is not always a row.
IDs walked(KeywordList* list, bool visibleOnly) {
  IDs ids;
  dkwTraverse(list, visibleOnly, 0, INT32_MAX, [&](const KeywordRecord& keyword, bool, std::u16string_view) {
    ids.push_back(keyword.id);
    return true;
  });
  return ids;
}

// When the pack is refused, `list` is still null and the result is an empty pointer, which the
// damage test relies on.
KeywordListPtr listOf(const Pack& pack) {
  KeywordList* list = nullptr;
  dkwPackToList(pack.get(), &list);
  return KeywordListPtr(list);
}

/// Animals(1) [Birds(2) [Owls(3)], Cats(4)], Places(5) [Zoo(6) [alias(7) of Birds]]
class Categories : public testing::Test {
 protected:
  // The categories are added out of order on purpose: their names, not the order of the calls,
  // must give the walk 1, 2, 3, 4, 5, 6, 7. The small c of "cats" must not matter either.
  Categories() {
    dkwNewKeyword(list, 0, 5, "Places", kwMaster);
    dkwNewKeyword(list, 0, 1, "Animals", 0);
    dkwNewKeyword(list, 1, 4, "cats", 0);
    dkwNewKeyword(list, 1, 2, "Birds", 0);
    dkwNewKeyword(list, 2, 3, "Owls", 0);
    dkwNewKeyword(list, 5, 6, "Zoo", 0);
    dkwNewAliasKeyword(list, 6, 2, 7, "Birds");
  }

  uint32_t rightsOf(int32_t id) {
    uint32_t flags = 0;
    dkwGetType(list, id, &flags);
    return flags & (kwHidden | kwReadOnly | kwNoVisibleKids);
  }

  // Must stay above `list`, which is initialized from it; members are initialized in the order of
  // their declaration.
  const KeywordListPtr owner = makeKeywordList();
  KeywordList* const list = owner.get();
};

TEST(KeywordRows, StayRightThroughAnySequenceOfOpeningAndClosing) {
  constexpr int32_t kCount = 77;
  std::minstd_rand random;
  const KeywordListPtr list = makeKeywordList();
  // A parent is drawn from 0 to id - 1, so it is the top level or a category that was added
  // before.
  for (int32_t id = 1; id <= kCount; ++id) dkwNewKeyword(list.get(), random() % id, id, CXString(id), 0);
  for (int32_t step = 0; step < 300; ++step) {
    (random() % 3 == 0 ? dkwCollapse : dkwExpand)(list.get(), 1 + random() % kCount);
    IDs expected;
    // The full walk serves as the measure: the categories it calls visible, in its order, must be
    // the visible rows. `expected.size()` is therefore the row that the next visible one should
    // have, and looking up that row must lead back to the same id.
    dkwTraverse(list.get(), false, 0, kCount, [&](const KeywordRecord& keyword, bool visible, std::u16string_view) {
      int32_t row = 0;
      int32_t id = 0;
      EXPECT_EQ(dkwGetKeyword(list.get(), true, keyword.id, &row, nullptr, nullptr, nullptr, nullptr), visible);
      if (!visible) return true;
      dkwGetIndKeyword(list.get(), true, row, &id, nullptr, nullptr, nullptr, nullptr);
      EXPECT_EQ(std::pair(row, id), std::pair(static_cast<int32_t>(expected.size()), keyword.id));
      expected.push_back(keyword.id);
      return true;
    });
    ASSERT_EQ(walked(list.get(), true), expected);
    ASSERT_EQ(dkwCountKeywords(list.get(), true), std::ssize(expected));
  }
}

TEST_F(Categories, RowsFollowCollapsingAndHiding) {
  dkwCollapse(list, 2);
  dkwSetType(list, 4, kwHidden);
  // The visible rows are now 0 to 5 for 1, 2, 4, 5, 6 and 7. Category 3 has none, as 2 is closed,
  // while the hidden 4 keeps row 2 without being reported. So the count is 6 for five reported
  // ids, 7 stands at row 5, and asking for row 2 is an error.
  EXPECT_THAT(walked(list, true), ElementsAre(1, 2, 5, 6, 7));
  EXPECT_THAT(walked(list, false), ElementsAre(1, 2, 3, 5, 6, 7));
  EXPECT_EQ(dkwCountKeywords(list, true), 6);
  int32_t row = 0;
  int32_t depth = 0;
  EXPECT_TRUE(dkwGetKeyword(list, true, 7, &row, nullptr, nullptr, nullptr, &depth));
  EXPECT_EQ(std::pair(row, depth), std::pair(5, 3));
  EXPECT_FALSE(dkwGetKeyword(list, true, 3, &row, nullptr, nullptr, nullptr, nullptr));
  EXPECT_FALSE(dkwGetIndKeyword(list, true, 2, nullptr, nullptr, nullptr, nullptr, nullptr));
  EXPECT_EQ(SavedError::take().code(), 8009);

  dkwSetMasterCategorySearchPane(true);
  dkwCollapseAll(list);
  // The switch holds for the whole process, so it must be off again before other tests run. While
  // it was on, the master category 5 stayed open and 6 still shows, but 6 itself was closed over
  // 7.
  dkwSetMasterCategorySearchPane(false);
  EXPECT_THAT(walked(list, true), ElementsAre(1, 5, 6));
}

TEST_F(Categories, RefusedChangesLeaveTheTreeAlone) {
  dkwSetType(list, 6, kwReadOnly);
  // One parent for each reason to refuse: 1 is the category itself, 3 lies in its subtree, 6 is
  // read-only and 7 is an alias.
  for (const int32_t parent : {1, 3, 6, 7}) {
    EXPECT_FALSE(dkwSetParent(list, 1, parent));
    EXPECT_EQ(SavedError::take().code(), 12003);
  }
  EXPECT_FALSE(dkwDeleteKeyword(list, 2));
  EXPECT_EQ(pendingErrorParameter(), u"Birds");
  EXPECT_EQ(SavedError::take().code(), 50114);
  EXPECT_FALSE(dkwNewKeyword(list, 99, 8, "Orphan", 0));
  EXPECT_EQ(SavedError::take().code(), 8009);
  // The id 3 is taken, so this succeeds without renaming or moving Owls, as the walk confirms.
  EXPECT_TRUE(dkwNewKeyword(list, 0, 3, "Again", 0));
  EXPECT_THAT(walked(list, false), ElementsAre(1, 2, 3, 4, 5, 6, 7));
}

TEST_F(Categories, NamesAreFoundAmongAccentedNamesakes) {
  dkwNewKeyword(list, 0, 10, "Cafe", kwMaster);
  dkwNewKeyword(list, 0, 11, "Café", kwMaster);
  EXPECT_TRUE(dkwNameExists(list, "Cafe"));
  EXPECT_FALSE(dkwNameExists(list, "CAFE"));
  int32_t id = -1;
  // Leaving out 11 finds 10 in spite of the case. Leaving out 10 finds nothing, because the accent
  // of 11 counts here, unlike in the sort order.
  EXPECT_TRUE(dkwMasterCategoryExists(list, 11, "CAFE", &id) && id == 10);
  EXPECT_FALSE(dkwMasterCategoryExists(list, 10, "CAFE", &id));
  EXPECT_TRUE(dkwMasterCategoryExists(list, 0, "$all", &id) && id == 0);

  ASSERT_TRUE(dkwNewKeyword(list, 0, 900, "Tea", 0));
  EXPECT_TRUE(dkwNameExists(list, "Tea"));
  ASSERT_TRUE(dkwSetName(list, 900, "CAFE"));
  EXPECT_FALSE(dkwNameExists(list, "Tea"));
  EXPECT_TRUE(dkwNameExists(list, "CAFE"));
}

TEST_F(Categories, AreFoundByNameInTheOrderOfTheTree) {
  dkwNewKeyword(list, 5, 10, "birds", 0);
  dkwNewKeyword(list, 0, 11, "Birds", 0);
  // The top level now reads Animals, Birds (11), Places, and below Places "birds" (10) comes
  // before Zoo with its alias 7. Hiding 1 later takes 2 out of the result too, since the walk does
  // not enter a hidden category.
  EXPECT_THAT(dkwFindByName(list, "Birds", false), ElementsAre(2, 11, 7));
  EXPECT_THAT(dkwFindByName(list, "BIRDS", true), ElementsAre(2, 11, 10, 7));
  dkwSetType(list, 1, kwHidden);
  EXPECT_THAT(dkwFindByName(list, "Birds", false), ElementsAre(11, 7));
}

TEST(KeywordKids, StayInOrderWhileSomeLeaveAndOthersJoin) {
  std::minstd_rand random;
  const KeywordListPtr list = makeKeywordList();
  std::map<std::string, int32_t> kids;
  for (int32_t id = 1; id <= 2000; ++id) {
    if (random() % 3 == 0 && !kids.empty()) {
      const auto gone = std::next(kids.begin(), random() % kids.size());
      ASSERT_TRUE(dkwDeleteKeyword(list.get(), gone->second));
      kids.erase(gone);
    } else {
      // The id makes each name unique, and the leading digit scatters new kids over the whole
      // order. With only digits and an x in the names, the order of the map is that of the list.
      const std::string name = std::to_string(random() % 9 + 1) + "x" + std::to_string(id);
      ASSERT_TRUE(dkwNewKeyword(list.get(), 0, id, CXString(name), 0));
      kids[name] = id;
    }
    // Reading puts them in order, so not after every change.
    if (random() % 4 != 0) continue;
    int32_t first = 0;
    ASSERT_EQ(dkwGetIndKid(list.get(), 0, 0, &first), !kids.empty());
    if (!kids.empty()) {
      ASSERT_EQ(first, kids.begin()->second);
    }
  }
  IDs expected;
  for (const auto& [name, id] : kids) expected.push_back(id);
  EXPECT_EQ(walked(list.get(), false), expected);
}

TEST_F(Categories, AVisitorMayDeleteWhatLiesAhead) {
  IDs seen;
  // Rows 1 to 4 hold 2, 3, 4 and 5 at the start. Deleting 1 with its subtree during the first
  // visit leaves only 5 of the rest, which is still visited although its row has changed in the
  // list.
  dkwTraverse(list, true, 1, 4, [&](const KeywordRecord& keyword, bool, std::u16string_view) {
    seen.push_back(keyword.id);
    return keyword.id != 2 || dkwDeleteKeywordRecursive(list, 1);
  });
  EXPECT_THAT(seen, ElementsAre(2, 5));
}

TEST_F(Categories, RightsOpenOnlyTheWayToListedOnes) {
  // Category 1 is not listed, but leads to 2 and so stays in sight, read-only. The kid of 2 is not
  // listed, hence `kwNoVisibleKids`.
  EXPECT_TRUE(dkwAssignReadAccess(list, IDs{2}, true));
  EXPECT_EQ(rightsOf(1), kwReadOnly);
  EXPECT_EQ(rightsOf(2), kwNoVisibleKids);
  EXPECT_THAT(walked(list, false), ElementsAre(1, 2));
}

TEST_F(Categories, ALimitedPackHoldsOnlyTheSelection) {
  Pack pack;
  ASSERT_TRUE(dkwListToLimitedPack(list, IDs{2}, IDs{1}, pack.out()));
  EXPECT_THAT(pack.view()["ID# "_fcc].asArray<int32_t>(), ElementsAre(1, 2));
  EXPECT_THAT(pack.view()["FLG#"_fcc].asArray<uint32_t>(),
              ElementsAre(kwExpanded | kwHasKids | kwReadOnly, kwExpanded | kwHasKids | kwNoVisibleKids));
  // Empty selections choose nothing, whereas absent ones would choose everything.
  ASSERT_TRUE(dkwListToLimitedPack(list, IDs{}, IDs{}, pack.out()));
  EXPECT_EQ(dkwCountKeywords(listOf(pack).get(), false), 0);
}

TEST_F(Categories, APackThatIsNoTreeIsRefused) {
  // In name order the ids are 1, 7, 2, 4, 3, 5, 6.
  const std::pair<FourCC, IDs> damages[] = {
      {"PAR#"_fcc, {3, 6, 1, 1, 2, 0, 5}},
      {"PAR#"_fcc, {0, 7, 1, 1, 2, 0, 5}},
      {"PAR#"_fcc, {0, 99, 1, 1, 2, 0, 5}},
      {"ID# "_fcc, {1, 4, 2, 4, 3, 5, 6}},
      {"ID# "_fcc, {1, 0, 2, 4, 3, 5, 6}},
      {"FLG#"_fcc, {1, 1, 1, 1, 1, 1}},
      {"ORG#"_fcc, {}},
  };
  // Each round spoils one item of a good pack. In turn: 1 below its own grandchild 3, 7 below
  // itself, an unknown parent, the id 4 twice, the id 0, one flag too few, and no original for the
  // alias 7.
  for (const auto& [key, values] : damages) {
    Pack pack;
    ASSERT_TRUE(dkwListToPack(list, pack.out()) && pack.putLongs(key, values));
    EXPECT_FALSE(listOf(pack));
    EXPECT_EQ(SavedError::take().code(), 1003);
  }
}

TEST_F(Categories, SetsFollowAliasesEvenInCircles) {
  // This closes a circle: 6 holds the alias 7 of 2, and 3 below 2 now holds an alias of 6.
  // Following aliases must still end, with 2, 3 and 6 added to the 9 that was there before.
  dkwNewAliasKeyword(list, 3, 6, 8, "Zoo");
  const std::pair<AliasMode, IDs> modes[] = {
      {AliasMode::kAsThemselves, {6, 7, 9}}, {AliasMode::kSkip, {6, 9}}, {AliasMode::kFollow, {2, 3, 6, 9}}};
  for (const auto& [mode, expected] : modes) {
    const OwnedHandle ids = idList({9});
    EXPECT_TRUE(dkwAddAllKids(list, 5, mode, ids));
    EXPECT_EQ(idsOf(ids), expected);
  }
  dkwNewAliasKeyword(list, 5, 3, 9, "Owls");
  OwnedHandle ids;
  EXPECT_TRUE(dkwMergeMissingOriginals(list, IDs{5}, ids.out()));
  EXPECT_THAT(idsOf(ids), ElementsAre(5, 2, 6));

  // Category 3 becomes an alias of 4, and its own alias 9 goes along, so both are now related to
  // 4.
  EXPECT_TRUE(dkwSetAlias(list, 3, 4));
  ids = idList({});
  EXPECT_TRUE(dkwAddRelated(list, 4, ids));
  EXPECT_THAT(idsOf(ids), ElementsAre(9, 3));
}

TEST_F(Categories, SetsGrowUpAndDown) {
  const OwnedHandle ids = idList({2, 2, 7, 99});
  const OwnedHandle parents = idList({});
  EXPECT_TRUE(dkwAddSubTrees(list, ids) && dkwAddAllParents(list, ids, parents));
  // The second 2 and the unknown 99 drop out, and 3 joins from below 2. The parents leave out 2,
  // which is already among the ids.
  EXPECT_THAT(idsOf(ids), ElementsAre(2, 3, 7));
  EXPECT_THAT(idsOf(parents), ElementsAre(1, 5, 6));
  EXPECT_TRUE(dkwAddAllAbove(list, 3, parents));
  EXPECT_THAT(idsOf(parents), ElementsAre(1, 5, 6, 2));
}

/// The plainest tree there is, with names of ASCII letters.
struct Model {
  struct Category {
    int32_t parent;
    std::string name;
    // The step that last named the category; a higher value means newer.
    int age;
    bool expanded = true;
  };

  bool isBelow(int32_t id, int32_t top) const { return id == top || (id != 0 && isBelow(all.at(id).parent, top)); }

  void walk(int32_t parent, bool visibleOnly, IDs& ids) const {
    std::set<std::tuple<std::string, int, int32_t>> kids;
    for (const auto& [id, category] : all) {
      if (category.parent != parent) continue;
      std::string folded = category.name;
      for (char& letter : folded) letter = static_cast<char>(std::toupper(letter));
      // The negated age puts the newest of equal names first.
      kids.insert({folded, -category.age, id});
    }
    for (const auto& [folded, age, id] : kids) {
      ids.push_back(id);
      if (!visibleOnly || all.at(id).expanded) walk(id, visibleOnly, ids);
    }
  }

  std::map<int32_t, Category> all;
};

void changeAtRandom(KeywordList* list, Model& model, std::mt19937& random, int step) {
  constexpr uint32_t kIDs = 200;
  const int32_t id = 1 + random() % kIDs;
  const int32_t parent = random() % 3 == 0 ? 0 : 1 + random() % kIDs;
  // The 24 spellings fold to only 6 names, so equal names and names differing in case alone are
  // frequent.
  const std::string name = {"abAB"[random() % 4], "xyzXYZ"[random() % 6]};
  const bool parentExists = parent == 0 || model.all.contains(parent);
  if (!model.all.contains(id)) {
    ASSERT_EQ(dkwNewKeyword(list, parent, id, name, 0), parentExists);
    if (parentExists) model.all[id] = {parent, name, step};
    return;
  }
  Model::Category& category = model.all[id];
  if (const uint32_t kind = random() % 10; kind < 3) {
    ASSERT_TRUE(dkwSetName(list, id, name));
    // A new name makes the category the newest of its equals, even if the spelling is the same; a
    // move below keeps the age.
    category = {category.parent, name, step, category.expanded};
  } else if (kind < 6) {
    const bool allowed = parentExists && !model.isBelow(parent, id);
    ASSERT_EQ(dkwSetParent(list, id, parent), allowed);
    if (allowed) category.parent = parent;
  } else if (kind < 9) {
    category.expanded = !category.expanded;
    ASSERT_TRUE((category.expanded ? dkwExpand : dkwCollapse)(list, id));
  } else {
    ASSERT_TRUE(dkwDeleteKeywordRecursive(list, id));
    // Collected before anything is erased, because the model's walk runs over `all`. It yields
    // only what is below `id`, so `id` itself goes in first.
    IDs doomed{id};
    model.walk(id, false, doomed);
    for (const int32_t gone : doomed) model.all.erase(gone);
  }
}

TEST(CategoryModel, RandomChangesMatchItAndSurviveThePackForm) {
  const ErrorSilencer silence;
  std::mt19937 random(6);
  KeywordListPtr list = makeKeywordList();
  Model model;
  for (int step = 1; step <= 100'000; ++step) {
    // A failed ASSERT in the helper only leaves the helper; this wrapper ends the test as well.
    ASSERT_NO_FATAL_FAILURE(changeAtRandom(list.get(), model, random, step));
    if (step % 500 != 0) continue;
    if (step % 5000 == 0) {
      Pack pack;
      ASSERT_TRUE(dkwListToPack(list.get(), pack.out()));
      // The run continues on the list read back, so later changes also test what the pack rebuilt.
      ASSERT_TRUE(list = listOf(pack));
    }
    for (const bool visibleOnly : {false, true}) {
      IDs expected;
      model.walk(0, visibleOnly, expected);
      ASSERT_EQ(walked(list.get(), visibleOnly), expected) << step;
    }
    for (const auto& [id, category] : model.all) {
      int32_t kid = 0;
      ASSERT_TRUE(dkwGetNamedKid(list.get(), category.parent, category.name, &kid));
      // Another kid with the same name may be the one found, so parent and name are compared, not
      // the id.
      ASSERT_EQ(std::tie(model.all.at(kid).parent, model.all.at(kid).name), std::tie(category.parent, category.name));
    }
  }
}

}  // namespace
