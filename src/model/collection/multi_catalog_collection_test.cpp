/*
 * Tests a collection that joins several local catalogs into one list of records, which can be
 * searched, sorted, arranged by hand, filtered live, cloned and exported. The fixture opens two
 * catalogs in a temporary folder; a typical test fills them, joins them, then works on the joined
 * collection and compares the names it lists. Joining ends with a search for all records, so the
 * list starts out full. Several tests rename, delete or add records behind the list, to pin down
 * what it keeps, drops or reports. Others start from given records and follow their categories or
 * links to related ones.
 */
#include "model/collection/multi_catalog_collection.h"

#include <future>

#include "model/collection/record_filter_state.h"
#include "model/record/records_test_support.h"
#include "platform/system/file.h"
#include "services/databases/catalog_utilities.h"
#include "services/sets/named_sets.h"
#include "tests/support/silent_progress.h"

using namespace records_testing;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;
using Levels = RecordFilterRules::Levels;

namespace {

// How find() combines its hits with the current list: put them in its place, keep only listed
// records that also match, or add them to it.
constexpr uint32_t kReplace = 0;
constexpr uint32_t kNarrow = 1;
constexpr uint32_t kExtend = 2;

// Reads by index, so the names come in the list's current order and tests can check sorting and
// arranging with it.
std::vector<std::string> namesIn(CMultiCatalogCollection* collection) {
  int32_t count = 0;
  require(collection->countRecords(&count));
  std::vector<std::string> names;
  for (int32_t index = 0; index < count; ++index) {
    CRefPtr<CRecord> record;
    require(collection->getRecord(index, record.out()));
    names.push_back(nameOf(record));
  }
  return names;
}

// Matches anywhere in the name, so "r" finds "arctic fox" as well as "red ant". The text goes
// between the quotation marks as it is and must not contain one itself.
CXString nameContains(const std::string& text) { return "\"Record Name\" contains \"" + text + "\""; }

// Member order matters: the catalogs need the folder and the started model when they are
// constructed, and destruction runs backwards, so the joined collection is released before the
// catalogs it was made from.
class MultiCatalog : public testing::Test {
 protected:
  // The catalog IDs are assigned here and stay 0 until then, so no record can be addressed through
  // the joined collection before this call.
  void join() {
    require(CMultiCatalogCollection::createLocalMultiCatalogCollection(both.out()));
    require(both->addCatalogCollection(first.collection, &firstID));
    require(both->addCatalogCollection(second.collection, &secondID));
    require(both->findAll());
  }

  void joinWithAnimals() {
    for (const char* name : {"red fox", "blue jay", "red deer"}) first.add(name);
    for (const char* name : {"arctic fox", "red ant"}) second.add(name);
    join();
  }

  // Saves through the record's tag and runs no new search, so the list may go on holding a record
  // that its search would no longer match.
  void rename(const tRecordRec& record, const CXString& name) {
    CInterfacePtr<IAssetTag> tag;
    ASSERT_OK(both->peekIAssetTagSuperCollection()->getAssetTag(record.catalogID, record.recordID, nullptr, tag.out()));
    ASSERT_OK(tag.as<IAssetInformation>()->setString(record_field_uid::kRecordName, name));
    ASSERT_OK(tag->saveRecord());
  }

  // Runs the rules twice from the same records, once with a clone as the source and once with the
  // target itself, and expects equal names in equal order. The IDs must belong to the first
  // catalog, because each is paired with its ID.
  std::vector<std::string> related(const RecordFilterRules& rules, std::vector<int32_t> ids) {
    std::vector<tRecordRec> records;
    for (const int32_t id : ids) records.push_back({firstID, id});
    // A source that has found the records reads them in bulk, one that is also the target singly.
    CRefPtr<CMultiCatalogCollection> source;
    require(both->clone(source.out(), false, records));
    // The target is emptied before each run, so that it ends up with nothing but what the rules
    // brought in.
    require(both->removeAllRecords() && CRecordFilterState(both, rules, nullptr).run(source, records));
    const auto fromOtherSource = namesIn(both);
    require(both->removeAllRecords() && CRecordFilterState(both, rules, nullptr).run(both, records));
    EXPECT_EQ(namesIn(both), fromOtherSource);
    return namesIn(both);
  }

  TempFolder folder;
  StartedModel model;
  OpenCatalog first{folder / "a.kcf"};
  OpenCatalog second{folder / "b.kcf"};
  CRefPtr<CMultiCatalogCollection> both;
  int32_t firstID = 0;
  int32_t secondID = 0;
  int32_t count = 0;
};

TEST_F(MultiCatalog, SearchesNarrowsSortsAndFilters) {
  joinWithAnimals();
  ASSERT_TRUE(both->find(nameContains("red"), kReplace, &count)) << pendingErrorCode();
  EXPECT_EQ(count, 3);
  // Extending adds the blue jay to the three red ones; sorting then mixes the records of both
  // catalogs by name.
  ASSERT_TRUE(both->find(nameContains("jay"), kExtend, nullptr) && both->setSorting(record_field_uid::kRecordName));
  EXPECT_THAT(namesIn(both), ElementsAre("blue jay", "red ant", "red deer", "red fox"));
  // The arctic fox matches too, but it was not among the four listed records, and narrowing cannot
  // bring it in.
  ASSERT_TRUE(both->find(nameContains("fox"), kNarrow, nullptr));
  EXPECT_THAT(namesIn(both), ElementsAre("red fox"));

  ASSERT_TRUE(both->setRecordLiveFilter(nameContains("fox")) && both->findAll());
  EXPECT_THAT(namesIn(both), UnorderedElementsAre("arctic fox", "red fox"));
}

TEST_F(MultiCatalog, TellsWhatTheSearchWouldNotFindNow) {
  joinWithAnimals();
  std::vector<tRecordRec> found;
  // All three red names contain an "r", so narrowing drops none, but from here on both conditions
  // count.
  ASSERT_TRUE(both->find(nameContains("red"), kReplace, nullptr) && both->find(nameContains("r"), kNarrow, nullptr));
  ASSERT_TRUE(both->getFoundRecords(&found) && found.size() == 3);
  EXPECT_THAT(both->noLongerFound(found), IsEmpty());
  // A colleague renames one and deletes another.
  rename(found[0], "old fox");
  CInterfacePtr<IAssetTag> deleted;
  ASSERT_OK(
      both->peekIAssetTagSuperCollection()->getAssetTag(found[1].catalogID, found[1].recordID, nullptr, deleted.out()));
  ASSERT_OK(deleted->deleteRecord());
  // Setting and clearing a live filter must not make the collection forget which search filled the
  // list.
  ASSERT_TRUE(both->setRecordLiveFilter(nameContains("r")) && both->setRecordLiveFilter({}));
  // Only the renamed record is reported. The deleted one is left out, although it was in the list
  // passed in.
  EXPECT_THAT(both->noLongerFound(found), ElementsAre(found[0]));

  // A record added by hand is there by choice and not because of a search, so its name no longer
  // counts against it.
  ASSERT_TRUE(both->addRecord(found[0].catalogID, found[0].recordID));
  EXPECT_THAT(both->noLongerFound(found), IsEmpty()) << "somebody wants it there";
  // Finding everything replaces the search for "red", and then no name can fail the condition.
  ASSERT_TRUE(both->find(nameContains("red"), kReplace, nullptr) && both->findAll());
  EXPECT_THAT(both->noLongerFound(found), IsEmpty());

  ASSERT_TRUE(both->find(nameContains("old"), kNarrow, nullptr) && both->getFoundRecords(&found));
  EXPECT_THAT(both->noLongerFound(found), IsEmpty());
  rename(found.front(), "arctic fox");
  EXPECT_THAT(both->noLongerFound(found), ElementsAre(found.front()));

  // Here the live filter is the only condition, which shows that noLongerFound() checks it as well
  // as searches. One red record is left by now: of the three, one was renamed and one deleted.
  ASSERT_TRUE(both->findAll() && both->setRecordLiveFilter(nameContains("red")) && both->getFoundRecords(&found));
  EXPECT_THAT(both->noLongerFound(found), IsEmpty());
  rename(found.front(), "old fox");
  EXPECT_THAT(both->noLongerFound(found), ElementsAre(found.front()));
  OpenCatalog third(folder / "c.kcf");
  third.add("whale");
  // The list grows from one record to two although "whale" does not match the live filter. After
  // that, not even the renamed record is reported.
  ASSERT_TRUE(both->addCatalogCollection(third.collection) && both->getFoundRecords(&found) && found.size() == 2);
  EXPECT_THAT(both->noLongerFound(found), IsEmpty()) << "nobody has searched the new catalog";
}

TEST_F(MultiCatalog, ClearingTheLiveFilterBringsBackTheListAsItWas) {
  joinWithAnimals();
  std::vector<tRecordRec> found;
  ASSERT_TRUE(both->setSorting(record_field_uid::kRecordName) && both->getFoundRecords(&found));
  // arctic fox, blue jay, red ant, red deer, red fox
  const std::vector<tRecordRec> chosen{found[4], found[2], found[1], found[0]};
  // Builds a list in an order that no sorting by name would give: red fox, red ant, blue jay,
  // arctic fox. Red deer is left out on purpose, to be added later.
  ASSERT_TRUE(both->findNoRecords() && both->setFreesorted() && both->addRecords(chosen, nullptr, false));
  ASSERT_TRUE(both->setRecordLiveFilter(nameContains("fox")));
  EXPECT_THAT(namesIn(both), UnorderedElementsAre("arctic fox", "red fox"));
  // Both changes are made while the filter hides part of the list, and they must reach the full
  // list behind it too.
  ASSERT_TRUE(both->removeRecord(found[0].catalogID, found[0].recordID));
  ASSERT_TRUE(both->addRecord(found[3].catalogID, found[3].recordID));
  // A second filter starts from the full list and not from what the first one left; otherwise red
  // ant could not appear.
  ASSERT_TRUE(both->setRecordLiveFilter(nameContains("red")));
  EXPECT_THAT(namesIn(both), UnorderedElementsAre("red fox", "red ant", "red deer"));
  ASSERT_TRUE(both->setRecordLiveFilter({}));
  // The old order returns without the removed arctic fox, and red deer, added under the filter,
  // stands at the end.
  EXPECT_THAT(namesIn(both), ElementsAre("red fox", "red ant", "blue jay", "red deer"));

  ASSERT_TRUE(both->findAll() && both->setRecordLiveFilter(nameContains("fox")));
  first.add("green frog");
  ASSERT_TRUE(both->setRecordLiveFilter({}));
  // After findAll() the list stands for all records, so one cataloged while the filter was on
  // turns up when it is cleared: 5 + 1 = 6.
  EXPECT_TRUE(both->countRecords(&count) && count == 6);

  ASSERT_TRUE(both->find(nameContains("red"), kReplace, nullptr) && both->setSorting(record_field_uid::kRecordName));
  ASSERT_TRUE(both->setRecordLiveFilter(nameContains("fox")) && both->getFoundRecords(&found));
  // Red and fox together leave a single record, the red fox.
  const auto& [catalogID, recordID] = found.front();
  CInterfacePtr<IAssetTag> fox;
  ASSERT_OK(both->peekIAssetTagSuperCollection()->getAssetTag(catalogID, recordID, nullptr, fox.out()));
  ASSERT_OK(fox.as<IAssetInformation>()->setString(record_field_uid::kRecordName, "old fox"));
  ASSERT_OK(fox->saveRecord());
  ASSERT_TRUE(both->setRecordLiveFilter({}));
  // The renamed record stays although it no longer contains "red", because clearing the filter
  // restores the list and does not repeat the search. It is sorted by its new name.
  EXPECT_THAT(namesIn(both), ElementsAre("old fox", "red ant", "red deer"));
}

TEST_F(MultiCatalog, ARefusedSearchLosesNothingThatTheLiveFilterHides) {
  joinWithAnimals();
  const CListOf<tQueryRec> everything{{kAllCatalogs, newRecordQuery(QueryType::kAllRecords)}};
  const std::function<bool()> searches[] = {
      [&] { return both->findAll(); },
      [&] { return both->findRecords(everything, tQueryCombine::kReplace); },
      [&] { return both->findRecords(everything, tQueryCombine::kExtend); },
      [&] { return both->showRecords({}); },
      [&] { return both->setRecordLiveFilter({}); },
  };
  // Runs every search once on a list as found and once on one arranged by hand, since the order
  // has to survive as well.
  for (const bool isArranged : {false, true}) {
    ASSERT_TRUE(both->find(nameContains("red"), kReplace, nullptr));
    ASSERT_TRUE(!isArranged || both->moveRecord(2, 0));
    const auto found = namesIn(both);
    for (const auto& search : searches) {
      ASSERT_TRUE(both->setRecordLiveFilter(nameContains("fox")));
      std::future<bool> outcome;
      const auto progress = makeObject<SilentProgress>([&] {
        // Progress is reported repeatedly, but the search is to start only once, while the catalog
        // is busy being compacted.
        if (outcome.valid()) return false;
        outcome = std::async(std::launch::async, search);
        // The last one is refused, and then waits for the catalog to apply the former filter again.
        if (&search == std::end(searches) - 1) {
          // Waiting without a limit would block for good: compacting goes on only when this
          // callback returns, and the search waits for compacting to end.
          outcome.wait_for(std::chrono::milliseconds(50));
        } else {
          outcome.wait();
        }
        return false;
      });
      ASSERT_OK(second.database->compact(progress));
      outcome.wait();
      // Clearing the filter must show the red records in their former order. Had findAll() or one
      // of the findRecords() calls gone through, all five records would be listed instead.
      ASSERT_TRUE(both->setRecordLiveFilter({}));
      EXPECT_EQ(namesIn(both), found) << &search - searches;
    }
  }
}

TEST_F(MultiCatalog, KeepsTheOrderMadeByHandOverSearchesThatAddAndNarrow) {
  joinWithAnimals();
  ASSERT_TRUE(both->find(nameContains("red"), kReplace, nullptr) && both->setSorting(record_field_uid::kRecordName));
  ASSERT_TRUE(both->moveRecord(2, 0));
  EXPECT_THAT(namesIn(both), ElementsAre("red fox", "red ant", "red deer"));
  // New hits go to the end of a list arranged by hand, even though blue jay would sort first by
  // name.
  ASSERT_TRUE(both->find(nameContains("jay"), kExtend, nullptr));
  EXPECT_THAT(namesIn(both), ElementsAre("red fox", "red ant", "red deer", "blue jay"));
  // Narrowing to "a" leaves red ant and blue jay. The red fox then comes back as a new hit, so it
  // goes to the end and not to its former first place.
  ASSERT_TRUE(both->find(nameContains("a"), kNarrow, nullptr) && both->find(nameContains("fox"), kExtend, nullptr));
  EXPECT_THAT(namesIn(both), ElementsAre("red ant", "blue jay", "red fox", "arctic fox"));
}

TEST_F(MultiCatalog, KeepsTheOrderMadeByHandWhileTheLiveFilterHidTheOthers) {
  joinWithAnimals();
  // The full list is five records in the first round and four in the second, where blue jay has no
  // "r". The arrangement has to carry over to both kinds of list.
  for (const auto& find : {std::function([&] { return both->findAll(); }),
                           std::function([&] { return both->find(nameContains("r"), kReplace, nullptr); })}) {
    ASSERT_TRUE(find());
    ASSERT_TRUE(both->setRecordLiveFilter(nameContains("red")) && both->countRecords(&count) && count == 3);
    ASSERT_TRUE(both->moveRecord(2, 0));
    const auto arranged = namesIn(both);
    ASSERT_TRUE(both->setRecordLiveFilter({}));
    auto all = namesIn(both);
    // Only the order of the red records among themselves is checked, not where the hidden ones end
    // up between them.
    std::erase_if(all, [](const std::string& name) { return !name.starts_with("red"); });
    EXPECT_EQ(all, arranged);
  }

  // Others go on cataloging meanwhile.
  ASSERT_TRUE(both->findAll() && both->moveRecord(4, 0));
  std::vector<std::string> all = namesIn(both);
  ASSERT_TRUE(both->setRecordLiveFilter(nameContains("red")));
  first.add("green frog");
  // A record made while the filter was on is expected at the end, leaving the arrangement of the
  // other five untouched.
  all.push_back("green frog");
  ASSERT_TRUE(both->setRecordLiveFilter({}));
  EXPECT_EQ(namesIn(both), all);
}

TEST_F(MultiCatalog, CopiesKeepTheOrderAndOutliveTheOriginal) {
  joinWithAnimals();
  ASSERT_TRUE(both->setSorting(record_field_uid::kRecordName));
  std::vector<tRecordRec> found;
  CRefPtr<CMultiCatalogCollection> same;
  CRefPtr<CMultiCatalogCollection> chosen;
  CRefPtr<CMultiCatalogCollection> plain;
  ASSERT_TRUE(both->getFoundRecords(&found) && both->clone(same.out(), true, {}));
  // Three ways to clone: with the list and its order, with just the given records, and with the
  // defaults, where only the total over the catalogs is checked.
  ASSERT_TRUE(both->clone(chosen.out(), false, std::span(found).first(2)) && both->clone(plain.out()));
  both->close();

  EXPECT_THAT(namesIn(same), ElementsAre("arctic fox", "blue jay", "red ant", "red deer", "red fox"));
  EXPECT_THAT(namesIn(chosen), UnorderedElementsAre("arctic fox", "blue jay"));
  EXPECT_TRUE(plain->countTotalRecords(&count) && count == 5);
  // The closed original refuses calls with an error of its own, while its clones go on working on
  // the same catalogs.
  EXPECT_REFUSED(both->countCatalogs(&count), RecordsError::kCollectionNotOpen);
  EXPECT_REFUSED(both->findRecords({}, tQueryCombine::kReplace), RecordsError::kCollectionNotOpen);
}

TEST_F(MultiCatalog, ARemovedCatalogTakesItsRecordsAlong) {
  joinWithAnimals();
  CRefPtr<CRecord> record;
  // Looks up the last of the five records by index and then its index by record; the two must
  // agree.
  ASSERT_TRUE(both->getRecord(4, record.out()) && both->indexOf(record, &count));
  EXPECT_EQ(count, 4);
  ASSERT_TRUE(both->removeCatalogCollection(first.collection));
  EXPECT_THAT(namesIn(both), UnorderedElementsAre("arctic fox", "red ant"));
  EXPECT_REFUSED(both->getRecord(firstID, 1, record.out()), RecordsError::kDoesNotApply);
  // This collection was created as a local one, so it refuses to take in a remote database.
  EXPECT_REFUSED(both->addRemoteDatabase(1, nullptr), RecordsError::kNotOnServer);

  CRefPtr<CMultiCatalogCollection> copy;
  // With the second catalog gone too, the collection still works, and its clone lists nothing.
  ASSERT_TRUE(both->removeCatalogCollectionByCatalogID(secondID) && both->clone(copy.out(), true, {}));
  EXPECT_THAT(namesIn(copy), IsEmpty());
}

TEST_F(MultiCatalog, FindsByCategories) {
  int32_t birds = 0;
  int32_t blue = 0;
  ASSERT_OK(first.collection->peekICategories()->createCategory(0, "Birds", &birds));
  ASSERT_OK(first.collection->peekICategories()->createCategory(0, "Blue", &blue));
  const auto in = [](std::vector<int32_t> ids) {
    return [ids](IAssetTag* tag) {
      for (const int32_t id : ids) queryInterface<IAssetTagCategories>(tag)->addCategory(id);
    };
  };
  const int32_t jay = first.add("jay", in({birds, blue}));
  const int32_t crow = first.add("crow", in({birds}));
  first.add("whale", in({blue}));
  second.add("ant");
  join();

  CMultiCatalogCollection::CategoriesByCatalog wanted;
  // A catalog without an entry contributes nothing, so the ant is missing until the second catalog
  // gets one below.
  wanted[firstID] = {blue};
  ASSERT_TRUE(both->findMatchingRecords(wanted, kReplace, nullptr, nullptr)) << pendingErrorCode();
  EXPECT_THAT(namesIn(both), UnorderedElementsAre("jay", "whale"));
  wanted[secondID] = {kTopLevelCategory};
  EXPECT_TRUE(both->findMatchingRecords(wanted, kReplace, nullptr, &count) && count == 3);

  // Jay has both categories. Any of them brings in crow through Birds and whale through Blue; all
  // of them leaves just jay.
  EXPECT_THAT(related({filter_relation::kAnyCategory}, {jay}), UnorderedElementsAre("jay", "crow", "whale"));
  EXPECT_THAT(related({filter_relation::kAllCategories}, {jay}), ElementsAre("jay"));
  // Crow is found although it lacks Blue, so records need not have the categories of jay and crow
  // combined. Whale has only Blue and matches neither.
  EXPECT_THAT(related({filter_relation::kAllCategories}, {jay, crow}), UnorderedElementsAre("jay", "crow"));

  std::vector<tRecordRec> found;
  wanted[secondID] = {};
  ASSERT_TRUE(both->findMatchingRecords(wanted, kReplace, nullptr, nullptr) && both->getFoundRecords(&found));
  EXPECT_THAT(both->noLongerFound(found), IsEmpty());
  ASSERT_OK(first.collection->peekICategories()->deleteCategory(blue));
  // Jay and whale were found through the deleted category, so both are reported.
  EXPECT_THAT(both->noLongerFound(found), testing::SizeIs(2));
}

TEST_F(MultiCatalog, FollowsRelationsByLevelAndThroughCycles) {
  const int32_t leaf = first.add("leaf");
  const int32_t branch = first.add("branch", linksTo({leaf}));
  const int32_t twig = first.add("twig");
  const int32_t root = first.add("root", linksTo({branch, twig}));
  // Links to a record that does not exist yet, counting on IDs being handed out in sequence; the
  // next line checks that. Together the two form a cycle.
  const int32_t ping = first.add("ping", linksTo({root + 2}));
  ASSERT_EQ(first.add("pong", linksTo({ping})), root + 2);
  join();

  const auto down = [](Levels levels) { return RecordFilterRules{kContainmentRelation, false, levels}; };
  EXPECT_THAT(related(down(Levels::kOneLevel), {root}), UnorderedElementsAre("branch", "twig"));
  // The last level is made up of records that link no further: leaf below branch, and twig
  // directly below root.
  EXPECT_THAT(related(down(Levels::kLastLevel), {root}), UnorderedElementsAre("leaf", "twig"));
  EXPECT_THAT(related(down(Levels::kAllLevels), {root}), UnorderedElementsAre("branch", "leaf", "twig"));
  // The walk has to end in spite of the cycle, and ping is part of the result because pong leads
  // back to it.
  EXPECT_THAT(related(down(Levels::kAllLevels), {ping}), UnorderedElementsAre("pong", "ping"));
  // Several starting records give one joint result: nothing from twig, leaf from branch and pong
  // from ping.
  EXPECT_THAT(related(down(Levels::kOneLevel), {twig, branch, ping}), UnorderedElementsAre("leaf", "pong"));
  EXPECT_THAT(related({kDefaultXRefRelation}, {root}), IsEmpty());

  RecordFilterRules narrowed = down(Levels::kAllLevels);
  narrowed.query = nameContains("leaf");
  // The query limits what is listed, not where the walk goes: leaf is reached through branch,
  // which does not match.
  EXPECT_THAT(related(narrowed, {root}), ElementsAre("leaf"));
  narrowed.kinds = RecordFilterRules::Kinds::kOnlyListed;
  // No kinds have been listed, so allowing only listed ones leaves nothing.
  EXPECT_THAT(related(narrowed, {root}), IsEmpty());
}

TEST_F(MultiCatalog, FollowsAChainThatWouldOverflowTheStack) {
#ifdef __SANITIZE_ADDRESS__
  constexpr int32_t kLength = 10'000;  // Frames are larger there, and records slower to make.
#else
  constexpr int32_t kLength = 100'000;
#endif
  int32_t head = first.add("link");
  // Each new record links to the one before, so the last one made is the head and the whole chain
  // hangs below it.
  for (int32_t made = 0; made < kLength; ++made) head = first.add("link", linksTo({head}));
  join();
  const tRecordRec start{firstID, head};
  ASSERT_TRUE(both->removeAllRecords());
  ASSERT_TRUE(
      CRecordFilterState(both, {kContainmentRelation, false, Levels::kAllLevels}, nullptr).run(both, {&start, 1}));
  EXPECT_TRUE(both->countRecords(&count));
  // The chain has kLength + 1 records, but the head is only the start and nothing links back to
  // it, so it is not counted.
  EXPECT_EQ(count, kLength);
}

TEST_F(MultiCatalog, SeesAHandlingSetThatIsAddedLater) {
  join();
  uint32_t before = 0;
  CXString name;
  ASSERT_TRUE(both->AH_GetCount(first.catalog, &before));
  ASSERT_TRUE(both->AH_GetDefaultSet(0, first.catalog, &name)) << pendingErrorCode();

  CRefPtr<CNamedSets> sets;
  ASSERT_TRUE(CNamedSets::createNamedSets(both->peekPictaraSession(), false, set_kind::kAssetHandling, sets.out()));
  // The set is added through a separate object after joining, so the collection must not answer
  // from what it knew before.
  ASSERT_TRUE(sets->copySet(name, "Mine", false));
  bool exists = false;
  EXPECT_TRUE(both->AH_SetExists("Mine", first.catalog, &exists) && exists);
  // Indexes start at 0. With 3 sets before, the copy makes 4, numbered 0 to 3, and index 4 has to
  // fail.
  EXPECT_FALSE(both->AH_GetIndSet(before + 1, first.catalog, &name));
}

TEST_F(MultiCatalog, ExportsAlsoTheCategoriesThatAreHidden) {
  int32_t rome = 0;
  ASSERT_OK(first.collection->peekICategories()->createCategoryPath("Places:Rome", &rome, false));
  first.add("fox", [&](IAssetTag* tag) { queryInterface<IAssetTagCategories>(tag)->addCategory(rome); });
  join();
  CInterfacePtr<ICategories> shown;
  ASSERT_OK(both->peekIAssetTagSuperCollection()->getCatalogByID(firstID, nullptr, nullptr, shown.out()));
  // Hides the category from view only; the fox still belongs to it, and the export has to name it.
  ASSERT_OK(shown.as<IEnterpriseCategories>()->removeCategoryFromView(rome));
  const std::string file = folder / "exported";
  // Both exports have the same signature, so a pointer to member runs them through the same check.
  // A file that cannot be read counts as empty text and fails it.
  for (const auto write : {&CMultiCatalogCollection::exportRecords, &CMultiCatalogCollection::exportCategories}) {
    ASSERT_TRUE((both.get()->*write)(file, true));
    EXPECT_THAT(platform::readFile(file, 1 << 20).value_or(""), testing::HasSubstr("Rome"));
  }
}

}  // namespace
