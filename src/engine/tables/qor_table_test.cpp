// Record tables: writes, reads, indexes and maintenance.
#include <numeric>
#include <random>
#include <thread>

#include "base/language/language.h"
#include "base/time/time_value.h"
#include "base/util/scope_guard.h"
#include "engine/tables/table_test_support.h"
#include "tests/support/silent_progress.h"

namespace table_testing {
namespace {

// Writes down each notification as a short text, in the order of arrival, so that a test can
// compare the whole sequence at once. Records appear in it by their size alone.
class EventLog final : public ComObject<INotifyTableRecordsInternal, INotifyTableLayout, INotifyClosing, INotifyIdle> {
 public:
  explicit EventLog(IUpdateSource& source) {
    for (const IID& iid :
         {INotifyTableRecordsInternal::kIID, INotifyTableLayout::kIID, INotifyClosing::kIID, INotifyIdle::kIID}) {
      EXPECT_OK(source.addListener(iid, unknown()));
    }
  }

  HRESULT recordAdded(int32_t, IRecord* added, IPack* changes) override {
    // The changes hold a pack for each indexed field, and the new position in the sort order is
    // looked up in the one for the size. Without it the text says -1.
    const auto position = packs::find<int32_t>(packs::findPack(changes, kSize), kNewPositionKey);
    return note("added " + size(added) + " at " + std::to_string(position.value_or(-1)));
  }
  HRESULT recordUpdated(int32_t, IRecord* before, IRecord* after, IPack*) override {
    return note(size(before) + " to " + size(after));
  }
  HRESULT recordDeleted(int32_t, IRecord* deleted, IPack*) override { return note("deleted " + size(deleted)); }
  HRESULT fieldAdded(int32_t) override { return note("field added"); }
  HRESULT fieldUpdated(int32_t) override { return note("field updated"); }
  HRESULT fieldDeleted(int32_t) override { return note("field deleted"); }
  HRESULT hasClosed() override { return note("closed"); }
  HRESULT onIdle(bool*) override { return note("idle"); }

  std::vector<std::string> events;

 private:
  // A record without a size shows as 0, just like one whose size is 0.
  static std::string size(IRecord* values) { return std::to_string(valueOf<int32_t>(values, kSize).value_or(0)); }
  HRESULT note(std::string event) {
    events.push_back(std::move(event));
    return E_FAIL;  // which must not bother the table
  }
};

class RecordTable : public ::testing::Test {
 protected:
  void SetUp() override { catalog_.addAssetFields(); }
  CQorTable& assets() { return catalog_.assets(); }

  BareCatalog catalog_;
};

// Runs random writes against the table and a plain map side by side, then compares both after each
// kind of maintenance.
TEST_F(RecordTable, IndexesFollowRandomWritesAndSurviveReopeningAndRebuilding) {
  // The fixed seed makes each run take the same steps, so a failure can be repeated.
  std::mt19937 random(5);
  // The expected size by ID, empty for a record that has none.
  std::map<int32_t, std::optional<int32_t>> sizes;
  for (int step = 0; step < 3000; ++step) {
    const auto size = static_cast<int32_t>(random() % 50);
    // Additions get two of the six numbers and deletions one, so the table grows by about one
    // record in six steps, to some 500 after 3000. An empty table can only be added to.
    const auto action = sizes.empty() ? 0 : random() % 6;
    const int32_t id = sizes.empty() ? 0 : std::next(sizes.begin(), random() % sizes.size())->first;
    if (action < 2) {
      sizes[add(assets(), record(kSize, size))] = size;
    } else if (action == 2) {
      ASSERT_OK(assets().updateRecord(id, record(kSize, size)));
      sizes[id] = size;
    } else if (action == 3) {
      ASSERT_OK(assets().updateRecord(id, record(kName, CXString(size))));
    } else if (action == 4) {
      // Two ways to take a value away: for odd sizes the update holds both a value and the mark,
      // and the mark must win; for even ones it comes from without().
      const auto valueAndMark = record(kSize, size);
      valueAndMark->markUndefined(kSize);
      ASSERT_OK(assets().updateRecord(id, size % 2 ? valueAndMark : without(kSize)));
      sizes[id].reset();
    } else {
      ASSERT_OK(assets().deleteRecord(id));
      sizes.erase(id);
    }
  }
  IDs expected;
  for (const auto& [id, size] : sizes) {
    EXPECT_EQ(valueOf<int32_t>(load(assets(), id), kSize), size);
    // Records without a size are missing from the sorted list.
    if (size) expected.push_back(id);
  }
  // The map gave the IDs in rising order and the sort is stable, so records of equal size are
  // expected in the order of their IDs.
  std::ranges::stable_sort(expected, {}, [&](int32_t id) { return sizes[id]; });

  EXPECT_EQ(sortedBy(assets(), kSize), expected);
  catalog_.reopen();
  EXPECT_EQ(sortedBy(assets(), kSize), expected);
  // The record file is checked and compacted before the indexes are rebuilt from it, and reopening
  // then shows what really reached the file.
  ASSERT_OK(assets().checkRecordFile(nullptr, nullptr));
  ASSERT_OK(assets().compactRecordFile(nullptr, nullptr));
  ASSERT_OK(assets().rebuildIndexes(nullptr, nullptr));
  catalog_.reopen();
  EXPECT_EQ(sortedBy(assets(), kSize), expected);
  EXPECT_EQ(allIDs(assets()).size(), sizes.size());
  EXPECT_FALSE(catalog_.damaged);
}

TEST_F(RecordTable, ACompactionThatFailsIsNoDamage) {
  const int32_t first = add(assets(), record(kSize, 1));
  const int32_t second = add(assets(), record(kSize, 2));
  ASSERT_OK(assets().deleteRecord(first));
  // The interrupt makes the compaction fail. runPass still ends the batch in this case, so
  // reopening must find no damage.
  ASSERT_OK(catalog_.file->requestInterrupt(true));
  EXPECT_EQ(assets().compactRecordFile(nullptr, nullptr), E_FAIL);
  ASSERT_OK(catalog_.file->requestInterrupt(false));
  catalog_.reopen();
  EXPECT_FALSE(catalog_.damaged);
  EXPECT_THAT(allIDs(assets()), ElementsAre(second));
}

TEST_F(RecordTable, BadInputChangesNothing) {
  int32_t id = 500;
  ASSERT_OK(assets().addRecordWithId(record(kSize, 1), true, &id));
  // The ID is taken now, and the record that has it must not be overwritten.
  EXPECT_FAILS(assets().addRecordWithId(record(kSize, 2), true, &id), TableError::kBadArgument);
  // A text for a number next to a good name, a number for a text, and permissions of three bytes.
  // Each is tried as an addition and as an update.
  for (const auto& bad : {record(kName, CXString(u"ok"), kSize, CXString(u"not a number")), record(kName, 1.5),
                          record(pseudo_field::kPermissions, std::vector<uint8_t>{1, 2, 3})}) {
    EXPECT_EQ(assets().addRecord(bad, nullptr), E_FAIL);
    EXPECT_EQ(assets().updateRecord(500, bad), E_FAIL);
  }
  EXPECT_FAILS(assets().updateRecord(7, record(kSize, 2)), TableError::kNotFound);
  EXPECT_FAILS(assets().setFieldIndexKind(-1, index_bits::kWholeValue), TableError::kBadArgument);
  EXPECT_EQ(assets().setFieldIndexKind(99, index_bits::kWholeValue), E_FAIL);
  EXPECT_FAILS(assets().addID(1, nullptr, nullptr), TableError::kInconsistent);

  catalog_.reopen();
  EXPECT_FALSE(catalog_.damaged);
  EXPECT_THAT(allIDs(assets()), ElementsAre(500));
  // The good name that came with the bad size must not have reached the index either.
  EXPECT_THAT(sortedBy(assets(), kName), IsEmpty());
}

TEST_F(RecordTable, ListenersHearWhatHappenedUntilItCloses) {
  // This reference keeps the table object alive after the catalog is reopened, so that the closed
  // table can still be called.
  const CInterfacePtr<CQorTable> table = &assets();
  const auto log = makeObject<EventLog>(*table);
  // The two refusals differ: here the table does not offer the notification, and in the next line
  // it is the listener that does not fit.
  EXPECT_FAILS(table->addListener(INotifyStringListTable::kIID, log->unknown()), TableError::kNotificationNotOffered);
  EXPECT_FAILS(table->addListener(INotifyTableRecords::kIID, log->unknown()), TableError::kBadArgument);

  add(*table, record(kSize, 1));
  const int32_t id = add(*table, record(kSize, 2));
  EXPECT_OK(table->updateRecord(id, record(kSize, 3)));
  EXPECT_OK(table->deleteRecord(id));
  // Deleting the same record again succeeds but is not reported, so the log has "deleted 3" just
  // once.
  EXPECT_OK(table->deleteRecord(id));
  EXPECT_OK(table->addField(9, u"Nine", {}));
  EXPECT_OK(table->setExternalName(9, u"Neun", 2));
  EXPECT_OK(table->removeField(9));
  // The table passes on the idle call of the catalog to its own listeners, which is how the log
  // hears it.
  catalog_.idle->source.broadcast(&INotifyIdle::onIdle, nullptr);
  catalog_.reopen();
  EXPECT_FAILS(table->addRecord(record(), nullptr), TableError::kTableClosed);
  EXPECT_THAT(log->events, ElementsAre("added 1 at 0", "added 2 at 1", "2 to 3", "deleted 3", "field added",
                                       "field updated", "field deleted", "idle", "closed"));
}

TEST_F(RecordTable, FieldListChoosesValuesAndDeletedCategoriesAreLeftOut) {
  const int32_t kept = add(catalog_.categories(), record());
  const int32_t gone = add(catalog_.categories(), record());
  const int32_t id = add(assets(), inCategories({gone, kept}, record(kName, CXString(u"a"), kSize, 7)));
  ASSERT_OK(catalog_.categories().deleteRecord(gone));

  // The name is not asked for and stays out, while the categories come unasked. The date is asked
  // for but has no value, so it is listed as undefined.
  const auto chosen = load(assets(), id, newIDList(IDs{kSize, kDate}));
  EXPECT_EQ(valueOf<int32_t>(chosen, kSize), 7);
  EXPECT_FALSE(valueOf<CXString>(chosen, kName));
  EXPECT_THAT(*ReadRecordIDListField(chosen), ElementsAre(kept));
  const auto undefined = newIDList();
  chosen->getUndefinedFieldIDs(undefined);
  EXPECT_THAT(idsOf(undefined), ElementsAre(kDate));

  // The wish to leave out the categories wins over the wish to have them.
  const auto plain = load(assets(), id, newIDList(IDs{pseudo_field::kWithoutCategories, pseudo_field::kCategories}));
  EXPECT_THAT(*ReadRecordIDListField(plain), IsEmpty());
  // A record that was read without categories can be written back without losing those that are
  // stored.
  ASSERT_OK(assets().updateRecord(id, plain));
  EXPECT_THAT(*ReadRecordIDListField(load(assets(), id)), ElementsAre(kept));
}

TEST_F(RecordTable, QueriesChooseTheRecordsToChangeDeleteAndRecover) {
  ASSERT_OK(assets().setRecordRecovery(true));
  const IDs ids = {add(assets(), record(kSize, 1)), add(assets(), record(kSize, 5)), add(assets(), record(kSize, 9))};
  const auto large = newQuery(table_name::kAssetRecords);
  const int32_t limit = 4;
  // Matches the sizes 5 and 9 but not 1.
  large->addFieldCondition(Combination::kOr, kSize, nullptr, QueryOperator::kGreater, pack_type::kLong, &limit, 4);
  // The name is set before the deletion, so that finding it later proves that the records come
  // back with their last values and are indexed again.
  ASSERT_OK(assets().updateRecordsByQuery(large, record(kName, CXString(u"large"))));
  ASSERT_OK(assets().deleteRecordsByQuery(large));
  EXPECT_THAT(allIDs(assets()), ElementsAre(ids[0]));

  // Deleted records must stay recoverable after the catalog was closed.
  catalog_.reopen();
  ASSERT_OK(assets().recoverDeletedRecords(nullptr));
  EXPECT_EQ(allIDs(assets()), ids);
  const auto found = newIDList();
  ASSERT_OK(assets().findByText(kName, QueryOperator::kEqual, u"large", found));
  EXPECT_THAT(idsOf(found), ElementsAre(ids[1], ids[2]));
}

TEST_F(RecordTable, AnIndexIsNeverLeftPartlyBuilt) {
  IDs ids;
  // The texts fall while the IDs rise, so the sorted order is the reverse of the order of creation
  // and cannot come about by chance.
  for (const auto* notes : {u"d", u"c", u"b"}) ids.push_back(add(assets(), record(kNotes, CXString(notes))));
  ASSERT_OK(assets().setFieldIndexKind(kNotes, index_bits::kWholeValue));
  // A cancelled build still returns success. What shows the cancellation is that the field has no
  // index afterwards.
  ASSERT_OK(assets().buildFieldIndexNoFlag(kNotes, cancelledProgress(), true));
  catalog_.reopen();
  CInterfacePtr<ISortedIndex> index;
  EXPECT_FAILS(assets().getFieldIndex(kNotes, index.out()), TableError::kFieldNotIndexed);

  // As after a crash between defining and building.
  ASSERT_OK(assets().setFieldIndexKind(kNotes, index_bits::kWholeValue));
  // Opening the table builds an index that is defined but not yet built.
  catalog_.reopen();
  EXPECT_THAT(sortedBy(assets(), kNotes), ElementsAre(ids[2], ids[1], ids[0]));
}

TEST_F(RecordTable, ALanguageThatReturnsToTheSortListMissesNoRecord) {
  const uint8_t inForce[] = {static_cast<uint8_t>(oiuGetModuleDefaultLanguage())};
  const int32_t early = add(assets(), record(kName, CXString(u"b")));
  ASSERT_OK(assets().setSortList(kName, inForce));
  ASSERT_OK(assets().buildFieldIndexNoFlag(kName, nullptr, false));
  // With its language off the list, the index does not have to follow the record that is added
  // next.
  ASSERT_OK(assets().setSortList(kName, {}));
  catalog_.reopen();
  const int32_t late = add(assets(), record(kName, CXString(u"a")));
  // The language returns and its index must now hold that record too. "a" sorts before "b", so the
  // later record comes first.
  ASSERT_OK(assets().setSortList(kName, inForce));
  catalog_.reopen();
  EXPECT_THAT(sortedBy(assets(), kName), ElementsAre(late, early));
}

TEST_F(RecordTable, WritesDuringAnIndexBuildReachTheNewIndex) {
  IDs ids;
  for (const auto* notes : {u"d", u"c", u"b"}) ids.push_back(add(assets(), record(kNotes, CXString(notes))));
  const auto meddler = makeObject<SilentProgress>([&] {
    // Progress is reported repeatedly, but the writes must happen once. The fourth ID, added
    // below, ends them, and false lets the build go on.
    if (ids.size() > 3) return false;
    assets().updateRecord(ids[0], record(kNotes, CXString(u"a")));
    assets().deleteRecord(ids[1]);
    assets().updateRecord(ids[2], record(kNotes, CXString(u"z")));
    ids.push_back(add(assets(), record(kNotes, CXString(u"m"))));
    return false;
  });
  ASSERT_OK(assets().setFieldIndexKind(kNotes, index_bits::kWholeValue));
  ASSERT_OK(assets().buildFieldIndexNoFlag(kNotes, meddler, true));
  // From "d", "c", "b" the writes make "a", nothing and "z", and add "m". The index must show a,
  // m, z, wherever the build stood at the time.
  EXPECT_THAT(sortedBy(assets(), kNotes), ElementsAre(ids[0], ids.back(), ids[2]));
}

TEST_F(RecordTable, ARebuildKeepsOthersOutAndACancelledOneCallsForRepair) {
  const IDs ids = {add(assets(), record(kSize, 1)), add(assets(), record(kSize, 2))};
  // Runs inside the rebuild: reading a record is refused, listing the IDs still works, and
  // returning true cancels.
  const auto canceller = makeObject<SilentProgress>([&] {
    CInterfacePtr<IRecord> loaded;
    EXPECT_FAILS(assets().getRecord(ids[0], nullptr, loaded.out()), TableError::kRecordsBeingChecked);
    EXPECT_OK(assets().copyAllRecordIDs(newIDList()));
    return true;
  });
  bool cancelled = false;
  // A cancelled rebuild is a success with the flag set, but its indexes miss records. So the
  // catalog is marked damaged, and the next opening reports it again.
  ASSERT_OK(assets().rebuildIndexes(canceller, &cancelled));
  EXPECT_TRUE(cancelled && catalog_.damaged);
  catalog_.reopen();
  EXPECT_TRUE(catalog_.damaged);

  // Checking the records and then rebuilding the indexes to the end clears the mark.
  ASSERT_OK(assets().checkRecordFile(nullptr, nullptr));
  ASSERT_OK(assets().rebuildIndexes(nullptr, nullptr));
  catalog_.reopen();
  EXPECT_FALSE(catalog_.damaged);
  EXPECT_EQ(sortedBy(assets(), kSize), ids);
}

TEST_F(RecordTable, EveryWayOfFillingASortIndexGivesTheSameOrder) {
  constexpr int32_t kRecords = 2500;
  std::map<int32_t, int32_t> numbers;
  for (int32_t i = 0; i < kRecords; ++i) {
    // As 7 and 1000 have no common factor, the numbers repeat only after 1000 records, so each
    // occurs two or three times among 2500. Each multiple of 5 gives a record without values,
    // which is a fifth of them.
    const int32_t n = i * 7 % 1000;
    // Adding 1000 gives the texts four digits each, so their order as text is that of the numbers.
    const auto values = n % 5 ? record(kName, CXString(1000 + n), kFlag, n % 2 == 1) : record();
    numbers[add(assets(), values)] = n;
  }
  const IDs all = allIDs(assets());
  // Few, many and all records, so that the fill is tried with lists of very different length
  // against the same table.
  for (const auto& [field, count] :
       {std::pair{kName, 20}, {kName, 2000}, {kName, kRecords}, {kFlag, 20}, {kFlag, kRecords}}) {
    const IDs chosen(all.begin(), all.begin() + count);
    const bool byName = field == kName;
    IDs expected = chosen;
    std::ranges::stable_sort(expected, {}, [&](int32_t id) {
      const int32_t n = numbers[id];
      // Records without a name sort last and those without a flag first, before false and true.
      // Equal ones stay in the order of their IDs.
      return byName ? (n % 5 ? n : INT32_MAX) : (n % 5 ? n % 2 : -1);
    });
    CInterfacePtr<IStringIndex> texts;
    CInterfacePtr<IIntegerIndex> integers;
    ASSERT_TRUE(catalog_.tempFile.newStringIndex(texts.out()) && catalog_.tempFile.newIntegerIndex(integers.out()));
    ISortedIndex* const target = byName ? static_cast<ISortedIndex*>(texts) : integers;
    const IndexKind kind = byName ? IndexKind::kString : IndexKind::kInteger;

    const auto list = newIDList(chosen);
    // The fourth argument is true only when the list holds all records of the table.
    ASSERT_OK(assets().fillFieldIndex(list, field, kind, count == kRecords, target));
    EXPECT_EQ(idsOf(target), expected) << "at once: " << field << ", " << count;
    // Without any time budget the fill has to be called until it says that it is finished. It uses
    // the target that is already full, so old entries must neither stay nor appear twice.
    SortIndexFill fill{.budgetSeconds = 0, .stepBack = 3};
    while (!fill.finished) ASSERT_OK(assets().fillFieldIndexTimed(list, field, kind, false, target, &fill));
    EXPECT_EQ(idsOf(target), expected) << "in steps: " << field << ", " << count;
  }
}

TEST_F(RecordTable, CountsRecordsPerDayAlsoAcrossTheYear2038) {
  // The second start is 15 seconds below the largest signed 32-bit number, so the later dates lie
  // beyond it.
  for (const uint32_t start : {1'000'000u, 0x7FFFFFF0u}) {
    const int32_t first = add(assets(), record(kDate, start));
    // One second before the end of the first day and exactly at its end. The latter belongs to the
    // second day, hence 2, 1, 0.
    for (const uint32_t offset : {86'399u, 86'400u}) add(assets(), record(kDate, start + offset));
    IDs counts(3, -1);
    ASSERT_OK(assets().countRecordsPerDay(kDate, start, counts.data(), 3));
    EXPECT_THAT(counts, ElementsAre(2, 1, 0));
    // Counts just the listed records. 999 has no record and is passed over.
    ASSERT_OK(assets().countPerDay(kDate, start, newIDList(IDs{first, 999}), counts.data(), 3));
    EXPECT_THAT(counts, ElementsAre(1, 0, 0));
  }
}

TEST_F(RecordTable, CountsADayFromItsOwnMidnight) {
  // Central European time, with summer time from the last Sunday in March to the last one in
  // October.
  setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
  tzset();
  const ScopeGuard restore([] {
    unsetenv("TZ");
    tzset();
  });
  // The clocks go forward on 25 March 2007.
  for (const int32_t day : {24, 25, 26, 27}) add(assets(), record(kDate, uiuTimeFromDate(2007, 3, day)));
  // The day of the change has 23 hours. With days of 86,400 seconds the third would begin at one
  // o'clock on the 26th, its midnight record would fall into the day before, and the result would
  // be 1, 2, 1, 0.
  IDs counts(4, -1);
  ASSERT_OK(assets().countRecordsPerDay(kDate, uiuTimeFromDate(2007, 3, 24), counts.data(), 4));
  EXPECT_THAT(counts, ElementsAre(1, 1, 1, 1));
}

TEST_F(RecordTable, OfTwoClientsThatAddTheSameFieldOneFails) {
  const GUID guid = GUID::generate();
  ASSERT_OK(assets().setFieldGUID(kSize, guid));
  // The GUID belongs to the size already, so a second field cannot have it.
  EXPECT_FAILS(assets().setFieldGUID(kName, guid), TableError::kFieldHasGUID);
}

TEST_F(RecordTable, ACopyHasTheLayoutAndGivesNoFieldIDTwice) {
  const GUID guid = GUID::generate();
  int32_t removed = 0;
  ASSERT_OK(assets().setFieldGUID(kSize, guid));
  ASSERT_OK(assets().setExternalName(kSize, u"Größe", 2));
  // This field is added and removed before the copy is made. The copy has no trace of it but the
  // counter, and must not give out its ID again.
  ASSERT_OK(assets().newFieldID(&removed));
  ASSERT_OK(assets().addField(removed, u"Old", {}));
  ASSERT_OK(assets().removeField(removed));
  const IDs ids = {add(assets(), record(kSize, 2)), add(assets(), record(kSize, 1))};

  // Gets no fields of its own, so what the copy knows of them comes from copyLayoutFrom.
  BareCatalog other;
  CQorTable& copy = other.assets();
  ASSERT_OK(copy.copyLayoutFrom(assets().unknown()));
  ASSERT_OK(copy.copyRecordsFrom(assets().unknown(), nullptr, nullptr));
  // Only an empty table can be filled, so a second copy cannot double the records.
  EXPECT_FAILS(copy.copyRecordsFrom(assets().unknown(), nullptr, nullptr), TableError::kTableNotEmpty);
  EXPECT_THAT(sortedBy(copy, kSize), ElementsAre(ids[1], ids[0]));
  FieldDescription size;
  ASSERT_OK(copy.getFieldDescriptionByGUID(guid, 2, &size));
  EXPECT_EQ(size.displayName, u"Größe");
  int32_t next = 0;
  ASSERT_OK(copy.newFieldID(&next));
  EXPECT_NE(next, removed);
}

TEST_F(RecordTable, ACopySkipsTwoFailuresInARowButNotThree) {
  // Numbers in a text field are harmless until a table has an index for it.
  for (const bool bad : {true, true, false, true, true, true, false})
    add(assets(), bad ? record(kNotes, 1.5) : record());
  BareCatalog other;
  other.addAssetFields();
  // Here the index makes the bad values fail, although the source took them.
  ASSERT_OK(other.assets().setFieldIndexKind(kNotes, index_bits::kWholeValue));
  ASSERT_OK(other.assets().buildFieldIndex(kNotes, true, nullptr, false));
  // Two failures are skipped, the third record is copied and sets the count back to 0, and the
  // next three end the copy. The last record is good but is not reached, and what was copied
  // stays.
  EXPECT_EQ(other.assets().copyRecordsFrom(assets().unknown(), nullptr, nullptr), E_FAIL);
  EXPECT_THAT(allIDs(other.assets()), ElementsAre(allIDs(assets())[2]));
}

TEST_F(RecordTable, EightThreadsReadAndWrite) {
  constexpr int32_t kThreads = 8;
  constexpr int32_t kRounds = 100;
  catalog_.reopen();
  CQorTable& table = assets();
  // Each thread uses a name of its own, so its counts do not depend on the others.
  const auto work = [&](int32_t size) {
    for (int32_t round = 0; round < kRounds; ++round) {
      const auto found = newIDList();
      EXPECT_OK(table.findByText(kName, QueryOperator::kEqual, CXString(size), found));
      // Even rounds keep their record and odd ones delete it, so rounds 0 to 3 find 0, 1, 1 and 2.
      EXPECT_EQ(id_lists::count(found), (round + 1) / 2);
      const int32_t id = add(table, record(kName, CXString(size)));
      EXPECT_OK(table.updateRecord(id, record(kSize, size)));
      EXPECT_EQ(valueOf<int32_t>(load(table, id), kSize), size);
      EXPECT_OK(round % 2 ? table.deleteRecord(id) : S_OK);
    }
  };
  std::vector<std::jthread> threads;
  for (int32_t size = 0; size < kThreads; ++size) threads.emplace_back(work, size);
  // Destroying the threads waits for them to end, so the count below sees the finished table.
  threads.clear();
  EXPECT_EQ(std::ssize(sortedBy(table, kSize)), kThreads * kRounds / 2);
}

TEST(TableList, MakesTablesOfEachKindAndDeletesThemWithTheirFiles) {
  BareCatalog catalog;
  int32_t filesBefore = 0;
  catalog.file->getLogicalFileCount(&filesBefore);
  catalog.addTable(u"categories", TableKind::kRecords);
  CQorTable& plain = catalog.recordTable(u"categories");
  CInterfacePtr<IFieldProperties> properties;
  // The kind decides what a table offers, not its name: this one has plain records, and the table
  // of the catalog's own categories does have the interface.
  EXPECT_EQ(plain.QueryInterface(IFieldProperties::kIID, properties.outVoid()), E_NOTIMPL);
  EXPECT_OK(catalog.categories().QueryInterface(IFieldProperties::kIID, properties.outVoid()));
  EXPECT_FAILS(toResult(catalog.tables->addTable(u"categories", nullptr)), TableError::kTableExists);
  ASSERT_OK(plain.addField(kName, u"Name", {}));
  // The index gives the table more to store, and the deletion has to remove that as well.
  ASSERT_OK(plain.setFieldIndexKind(kName, index_bits::kSuffixes));
  ASSERT_OK(plain.buildFieldIndexNoFlag(kName, nullptr, false));

  CInterfacePtr<ITablePrivate> detached;
  // The table leaves the list first and is then deleted through the reference that is left.
  ASSERT_TRUE(catalog.tables->detachTable(u"categories", detached.out()));
  ASSERT_OK(detached->deleteTable());
  int32_t filesAfter = 0;
  catalog.file->getLogicalFileCount(&filesAfter);
  // The same count as before the table was added shows that no file of it or of its index is left.
  EXPECT_EQ(filesAfter, filesBefore);
  catalog.reopen();
  EXPECT_FAILS(toResult(catalog.tables->getTableByName(u"categories", detached.out())), TableError::kNoSuchTable);
  EXPECT_FAILS(toResult(catalog.tables->getTableAt(2, nullptr, detached.out())), TableError::kBadArgument);
}

}  // namespace
}  // namespace table_testing
