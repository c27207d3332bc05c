/*
 * Puts a filled catalog through copying, backup, compaction, repair, cancelling, lack of room and
 * deliberate damage, and checks what is left of its contents. `SetUp` keeps a dump in `original`,
 * with which many tests compare a later one. `spoil` changes the bytes of the closed file and
 * opens it again, and `repair` mends it and reopens it before looking for damage. Progress
 * callbacks serve as hooks into the middle of a running backup, and a `FullDisk` limits the room
 * for as long as it lives.
 */
#include <filesystem>
#include <future>
#include <random>

#include "base/util/scope_guard.h"
#include "engine/catalog/catalog_test_support.h"
#include "engine/catalog/draft_file.h"
#include "engine/storage/io/state_mark.h"
#include "engine/tables/space_check.h"
#include "engine/tables/table_error.h"
#include "interfaces/database/id_pair_table.h"
#include "platform/system/file_system.h"
#include "tests/support/full_disk.h"
#include "tests/support/silent_progress.h"

namespace catalog_test {
namespace {

// `original` is taken once, before the test body. A test that changes the contents on purpose has
// to adjust it before comparing, as `ASpoiledRecordCostsOnlyItself` does.
class Maintenance : public testing::Test {
 protected:
  void SetUp() override {
    fill(catalog);
    original = dumpOf(catalog.get());
  }

  /// Changes the file of the closed catalog, and opens it again.
  void spoil(const std::function<void(std::string& file)>& change) {
    // An open catalog could write over the change later, or keep working from what it holds in
    // memory. A failed ASSERT in here leaves this helper, not the test that called it.
    ASSERT_OK(catalog->closeCatalog());
    std::string file = readTestFile(catalog.path());
    change(file);
    writeTestFile(catalog.path(), file);
    catalog.reopen();
  }

  void repair() {
    ASSERT_OK(catalog->repairCatalog(nullptr));
    // Reopening makes the check below apply to what the repair wrote to the file.
    catalog.reopen();
    ASSERT_FALSE(isDamaged(catalog.get()));
  }

  size_t find(int32_t field, const CXString& text) const {
    const auto found = newIDList();
    EXPECT_OK(catalog.table().as<ITableBrowsing>()->findByText(field, QueryOperator::kContains, text, found));
    return id_lists::read(found).value().size();
  }

  TestCatalog catalog;
  Dump original;
  const std::string target = catalog.folder() / "Target.kcf";
};

// The dump of the copy equals `original` although its name and password differ from those of the
// source, so these two are checked apart. The copy has to be closed before the backup, which
// replaces the same file.
TEST_F(Maintenance, CopyBackupCompactionAndRepairEqualTheirSource) {
  ASSERT_OK(catalog->setWriteAccessPassword(u"secret"));
  writeTestFile(target, "an older file");
  const auto copy = makeObject<CCommonDatabase>();
  ASSERT_OK(copy->copyFrom(catalog.get(), newFileRef(target), nullptr, nullptr));
  EXPECT_EQ(dumpOf(copy), original);
  EXPECT_EQ(copy->name(), u"Copy of Test");
  EXPECT_EQ(copy->miscTable().getPassword(), u"");
  ASSERT_OK(copy->closeCatalog());

  ASSERT_OK(catalog->backupTo(target, nullptr, nullptr));
  EXPECT_EQ(dumpOf(openTestCatalog(target)), original);
  ASSERT_OK(catalog->compact(nullptr));
  EXPECT_EQ(dumpOf(catalog.get()), original);
  repair();
  EXPECT_EQ(dumpOf(catalog.get()), original);
}

TEST_F(Maintenance, ABackupLetsOthersWorkAndHasWhatTheySaved) {
  std::future<int32_t> saved;
  // The first call starts a writer on another thread and waits for it inside the callback, so the
  // backup cannot move on until the record is saved. A valid `saved` marks the later calls, which
  // return at once. The time limit turns a writer that is blocked by the backup into a failure.
  const auto progress = makeObject<SilentProgress>([&] {
    if (saved.valid()) return false;
    saved = std::async(std::launch::async, [&] { return catalog.addRecord(u"meanwhile"); });
    const bool isSaved = saved.wait_for(std::chrono::seconds(30)) == std::future_status::ready;
    EXPECT_TRUE(isSaved);
    return !isSaved;
  });
  ASSERT_OK(catalog->backupTo(target, nullptr, progress));
  const auto copy = openTestCatalog(target);
  EXPECT_EQ(findByName(copy, QueryOperator::kEqual, u"meanwhile"), std::vector{saved.get()});
  EXPECT_EQ(dumpOf(copy), dumpOf(catalog.get()));
}

TEST_F(Maintenance, ACatalogThatClosesWaitsForNoBackup) {
  std::future<HRESULT> closed;
  // The close runs while the backup is held up in this callback, so it can finish in time only if
  // it does not wait for the backup to return. The backup then finds its source closed and fails.
  const auto progress = makeObject<SilentProgress>([&] {
    if (closed.valid()) return false;
    closed = std::async(std::launch::async, [&] { return catalog->closeCatalog(); });
    EXPECT_EQ(closed.wait_for(std::chrono::seconds(30)), std::future_status::ready);
    return false;
  });
  EXPECT_FAILS(catalog->backupTo(target, nullptr, progress), storage::Fault::kFileNotOpen);
  EXPECT_OK(closed.get());
  // Neither a partial backup nor its draft may be left beside the catalog.
  EXPECT_EQ(platform::listFolder(catalog.folder().path()), std::vector<std::string>{"Test.kcf"});
  catalog.reopen();
  EXPECT_EQ(dumpOf(catalog.get()), original);
}

// A cancel is no error for `copyFrom`, which tells of it through `cancelled`, nor for compaction
// and repair, but `backupTo` fails with `kUserCancel`. In each case the older file must keep its
// content, and the unchanged folder listing shows that no draft stays behind.
TEST_F(Maintenance, ACancelLeavesEveryFileAsItWas) {
  writeTestFile(target, "the only good backup");
  const auto files = platform::listFolder(catalog.folder().path());
  const auto progress = cancelledProgress();
  bool cancelled = false;
  EXPECT_OK(makeObject<CCommonDatabase>()->copyFrom(catalog.get(), newFileRef(target), progress, &cancelled));
  EXPECT_TRUE(cancelled);
  EXPECT_FAILS(catalog->backupTo(target, nullptr, progress), Error::kUserCancel);
  EXPECT_OK(catalog->compact(progress));
  EXPECT_OK(catalog->repairCatalog(progress));
  EXPECT_EQ(readTestFile(target), "the only good backup");
  EXPECT_EQ(platform::listFolder(catalog.folder().path()), files);
  catalog.reopen();
  EXPECT_EQ(dumpOf(catalog.get()), original);
}

TEST_F(Maintenance, ACopyReplacesWhatACrashLeftOfAnEarlierOne) {
  // This temporary object just supplies the name. It has created nothing, so its destructor
  // removes nothing.
  const std::string leftOver = DraftFile(target).path();
  writeTestFile(leftOver, "half a catalog");
  const auto copy = makeObject<CCommonDatabase>();
  {
    DraftFile other(target);
    ASSERT_TRUE(other.create());
    // Holds the draft open as another builder would, so the copy must fail. At the end of the
    // block this handle goes first, and then `other` deletes the draft, which is why the leftover
    // is written again below.
    const auto inUse = storage::posixFileSystem().open(leftOver, storage::OpenMode::kExisting);
    EXPECT_FAILS(copy->copyFrom(catalog.get(), newFileRef(target), nullptr, nullptr), 2010);
  }
  writeTestFile(leftOver, "half a catalog");
  ASSERT_OK(makeObject<CCommonDatabase>()->copyFrom(catalog.get(), newFileRef(target), nullptr, nullptr));
  EXPECT_FALSE(platform::exists(leftOver));
  EXPECT_EQ(dumpOf(openTestCatalog(target)), original);
}

// The words of long texts enter their indexes at the end, which takes much more room than saving them.
TEST_F(Maintenance, ClosingOnANearlyFullDiskSavesTheLastChanges) {
  // A space comes up about once in eight characters, so 500 characters give some 60 words, hardly
  // any of which repeat. A thousand records thus bring tens of thousands of words to the indexes,
  // and each record also has the word that is searched for at the end.
  std::mt19937 random(1);
  for (int left = 1000; left > 0; --left) {
    std::string text;
    while (text.size() < 500) text += random() % 8 == 0 ? ' ' : static_cast<char>('a' + random() % 26);
    const auto record = newRecord();
    record->putString(record_field_id::kDescription, text + " harbour");
    ASSERT_OK(catalog.table()->addRecord(record, nullptr));
  }
  {
    // The limit is the present size plus 5 MiB. The second close under it has nothing to save and
    // must succeed as well.
    const FullDisk nearly(std::filesystem::file_size(catalog.path()) + (5 << 20));
    EXPECT_OK(catalog->closeCatalog());
    catalog.reopen();
    EXPECT_OK(catalog->closeCatalog()) << "nothing was changed";
  }
  catalog.reopen();
  // Searched with the limit gone: all 1000 records must be found by the word they share, so none
  // may have lost its text on the way.
  EXPECT_EQ(find(record_field_id::kDescription, u"harbour"), 1000u);
}

// People do so to make room.
TEST_F(Maintenance, DeletingOnAFullDiskDamagesNothing) {
  for (const bool keepsDeleted : {false, true}) {
    ASSERT_OK(catalog.table()->setRecordRecovery(keepsDeleted));
    std::vector<int32_t> ids;
    for (int number = 0; number < 500; ++number) {
      const auto record = newRecord();
      // 7919 and 500 have no common factor, so each number from 0 to 499 comes up once, in
      // scattered order: 0, 419, 338, 257. The names start differently and grow from 900 to 1399
      // letters behind the number.
      record->putString(record_field_id::kRecordName,
                        CXString(number * 7919 % 500) + CXString(std::string(900 + number, 'x')));
      ASSERT_OK(catalog.table()->addRecord(record, &ids.emplace_back()));
    }
    std::ranges::shuffle(ids, std::mt19937(1));
    // Saves the records first, so that the deletions alone have to cope with the full disk.
    ASSERT_OK(catalog.as<IQorDB>()->commitForShutdown());
    std::vector<int32_t> deleted;
    {
      const FullDisk full(64 << 10);
      const ErrorSilencer someAreRefused;
      // Keeps the ids whose deletion was reported as a success. The others may stay, but these
      // must still be gone after the catalog is reopened.
      std::ranges::copy_if(ids, std::back_inserter(deleted),
                           [&](int32_t id) { return SUCCEEDED(catalog.table()->deleteRecord(id)); });
    }
    EXPECT_FALSE(isDamaged(catalog.get()));
    catalog.reopen();
    EXPECT_FALSE(isDamaged(catalog.get()));
    const auto left = id_lists::read(catalog.table().as<IIDList>()).value();
    // `binary_search` relies on the table listing its ids in ascending order.
    EXPECT_TRUE(std::ranges::none_of(deleted, [&](int32_t id) { return std::ranges::binary_search(left, id); }));
  }
}

// The words of the last records enter their indexes later, and take much more room than the records.
TEST_F(Maintenance, DeletionsAreSavedWhenAnOldFormatCatalogHasReachedItsLargestSize) {
  const auto full = makeObject<CCommonDatabase>();
  full->setFormatForCreation({.version = kOldFormatVersion});
  ASSERT_OK(full->createWithLayout(nullptr, newFileRef(target)));
  storage::Container& container = full->container()->container();
  // This takes no room on the disk, as the pages are never written.
  const uint64_t filled = maxCatalogSize(kOldFormatVersion) - container.fileSize() - (3 << 20);
  // Gives an otherwise unused file in the container so many pages that about 3 MiB are left below
  // the largest size.
  container.resizeFile(container.createFile(), static_cast<int32_t>(filled / storage::kPageSize));

  std::mt19937 random(1);
  const auto table = full->tables().tableAs<ITable>(table_name::kAssetRecords);
  std::vector<int32_t> ids;
  // The id is stored in the loop header, which `break` skips, so `ids` holds just the records that
  // were saved.
  for (int32_t id = 0;; ids.push_back(id)) {
    std::u16string text(4000, u' ');
    // Every 40th character stays a space, which makes 100 words of 39 characters each. Drawn from
    // 3000 characters, they practically never repeat, so each one is new to the index.
    for (size_t at = 0; at < text.size(); ++at) {
      if (at % 40 != 0) text[at] = static_cast<char16_t>(0x4E00 + random() % 3000);
    }
    const auto record = newRecord();
    record->putString(record_field_id::kKeywords, text);
    if (FAILED(table->addRecord(record, &id))) break;
  }
  EXPECT_TRUE(isPendingError(TableError::kCatalogTooLarge));
  // The refusal was expected, so its pending error is cleared before the test goes on.
  uerResetError_func();
  ASSERT_GT(ids.size(), 3u);
  // The deferred work must run to its end without an error, although the catalog has just refused
  // a record.
  EXPECT_NO_THROW(while (container.doSomeDeferred()){});
  // The first record stays, to be found at the end. Halfway, the deletions so far are committed
  // and the room they gave back is filled again, so the second half cannot live on it. With 11
  // records, that happens after the deletion of `ids[5]`.
  for (size_t deleted = 1; deleted < ids.size(); ++deleted) {
    ASSERT_OK(table->deleteRecord(ids[deleted]));
    if (deleted != ids.size() / 2) continue;
    ASSERT_OK(full->commitForShutdown());
    container.resizeFile(container.createFile(), static_cast<int32_t>(container.roomToGrow() / storage::kPageSize));
  }
  ASSERT_OK(full->closeCatalog());

  const auto reopened = openTestCatalog(target);
  EXPECT_FALSE(isDamaged(reopened));
  EXPECT_EQ(id_lists::read(engineOf(reopened).tables().tableAs<IIDList>(table_name::kAssetRecords)),
            std::vector{ids.front()});
}

// The last records leave words that wait for good, and a deletion of many others uses up the room for their log.
TEST_F(Maintenance, DeletionsAreSavedWhenWordsFindNoRoomInAnOldFormatCatalog) {
  const auto full = makeObject<CCommonDatabase>();
  full->setFormatForCreation({.version = kOldFormatVersion});
  ASSERT_OK(full->createWithLayout(nullptr, newFileRef(target)));
  storage::Container& container = full->container()->container();
  const int32_t others = container.createFile();
  // Grows `others` until about `bytes` are left, rounded to whole pages: with room for 10 MiB and
  // a wish for 4, it takes 6. There must be at least `bytes` of room at the call, as the
  // subtraction is unsigned.
  const auto leaveRoom = [&](uint64_t bytes) {
    const uint64_t taken = (container.roomToGrow() - bytes) / storage::kPageSize;
    container.resizeFile(others, container.pagesOf(others) + static_cast<int32_t>(taken));
  };
  const auto table = full->tables().tableAs<ITable>(table_name::kAssetRecords);
  std::string manyWords;
  // 2000 different numbers of five digits, each a word of its own for the index.
  for (int number = 10'000; number < 12'000; ++number) manyWords += std::to_string(number) + ' ';
  const auto record = newRecord();
  record->putString(record_field_id::kKeywords, CXString(manyWords));
  std::array<int32_t, 2> ids;
  for (int32_t& id : ids) ASSERT_OK(table->addRecord(record, &id));
  // 4 MiB are enough to commit the two records, but not for their words, so the deferred work
  // below has to fail.
  leaveRoom(4 << 20);
  ASSERT_OK(full->commitForShutdown());
  EXPECT_THROW(while (container.doSomeDeferred()){}, storage::StorageError);

  // Takes the rest of the room while the words are still waiting. The deletions and the close have
  // to succeed with no page left to grow into.
  leaveRoom(0);
  for (const int32_t id : ids) ASSERT_OK(table->deleteRecord(id));
  ASSERT_OK(full->closeCatalog());
  const auto reopened = openTestCatalog(target);
  EXPECT_FALSE(isDamaged(reopened));
  EXPECT_TRUE(id_lists::read(engineOf(reopened).tables().tableAs<IIDList>(table_name::kAssetRecords)).value().empty());
}

// Some file systems have no larger ones. The journal is a file of its own.
TEST_F(Maintenance, DeletionsAreSavedWhenTheFileCannotGrow) {
  std::string manyWords;
  for (int number = 10'000; number < 10'500; ++number) manyWords += std::to_string(number) + ' ';
  const auto record = newRecord();
  record->putString(record_field_id::kKeywords, CXString(manyWords));
  ASSERT_OK(catalog.table()->addRecord(record, nullptr));
  storage::Container& container = engineOf(catalog.get()).container()->container();
  // Brings the words into the indexes now, so that no such work is left for the time when the file
  // cannot grow.
  while (container.doSomeDeferred()) {
  }
  // Uses up the free pages inside the file as well. Otherwise the deletions could write there, and
  // the limit on the file size would not be felt.
  container.resizeFile(container.createFile(), static_cast<int32_t>(container.freeBytes() / storage::kPageSize));
  ASSERT_OK(catalog.as<IQorDB>()->commitForShutdown());
  {
    const FullDisk largest(std::filesystem::file_size(catalog.path()));
    const std::vector<int32_t> ids = id_lists::read(catalog.table().as<IIDList>()).value();
    for (const int32_t id : ids) ASSERT_OK(catalog.table()->deleteRecord(id));
    ASSERT_OK(catalog->closeCatalog());
  }
  catalog.reopen();
  EXPECT_TRUE(id_lists::read(catalog.table().as<IIDList>()).value().empty());
}

// A volume does not tell of quotas. The same happens to writes that go ahead on trust when it has just had much room.
TEST_F(Maintenance, AddingUntilAHiddenLimitDamagesNothing) {
  std::mt19937 random(1);
  // Results are ignored, since a refusal is expected once the limit holds. Names have 8 to 67
  // random letters, and the description repeats up to 30 of them, so both fields get new words.
  const auto add = [&](int records) {
    for (; records > 0; --records) {
      std::string text(8 + random() % 60, ' ');
      for (char& letter : text) letter = static_cast<char>('a' + random() % 26);
      const auto record = newRecord();
      record->putString(record_field_id::kRecordName, CXString(text));
      record->putString(record_field_id::kDescription, CXString(text.substr(0, 30)));
      catalog.table()->addRecord(record, nullptr);
    }
  };
  for (int round = 0; round < 100; ++round) {
    add(10);
    // The limit is the size that the file has just reached. It goes at the end of the round, so
    // the next ten records can make the file grow again before a new limit is set.
    const FullDisk full(std::filesystem::file_size(catalog.path()));
    const ErrorSilencer someAreRefused;
    add(60);
    ASSERT_FALSE(isDamaged(catalog.get())) << round;
  }
}

TEST_F(Maintenance, SpoiledTreePagesAreRepaired) {
  spoil([](std::string& file) {
    constexpr size_t kNodeSize = 4096;
    constexpr size_t kTagOffset = 12;
    int32_t spoiled = 0;
    // Finds nodes by their tag, which reads "eerT" in the other byte order, and overwrites the
    // node behind each one. The tagged node itself stays, so the tree is still found but leads to
    // garbage. The loop stops early enough for that next node to lie within the file. A tagged
    // node that follows another is overwritten before it is looked at, and so not counted.
    for (size_t node = 0; node + 2 * kNodeSize <= file.size(); node += kNodeSize) {
      const std::string tag = file.substr(node + kTagOffset, 4);
      if (tag != "Tree" && tag != "eerT") continue;
      std::fill_n(&file[node + kNodeSize], kNodeSize, 'x');
      ++spoiled;
    }
    // Shows that the tags were really found; without damage the repair would have nothing to
    // prove.
    ASSERT_GT(spoiled, 10);
  });
  repair();
  EXPECT_EQ(dumpOf(catalog.get()), original);
}

TEST_F(Maintenance, AMarkerFileLeavesItsStepOut) {
  // The markers take effect from the current folder, which belongs to the whole process. The guard
  // sets it back even when an assertion ends the test early.
  const ScopeGuard back([before = std::filesystem::current_path()] { std::filesystem::current_path(before); });
  const auto repairWith = [&](const std::string& step) {
    const TempFolder current;
    current.write("NoRepair" + step + ".tmp", "");
    std::filesystem::current_path(current.path());
    repair();
  };
  // The catalog is sound here, so leaving out one step must not change its contents.
  for (const char* step : {"Categories", "File", "MasterTable", "MiscTable", "Table", "StringList", "Index"}) {
    repairWith(step);
    EXPECT_EQ(dumpOf(catalog.get()), original) << step;
  }

  // Fetched anew for each count, because `repair` reopens the catalog in between.
  const auto relations = [&] { return engineOf(catalog.get()).tables().tableAs<IIDPairTable>(u"Links"); };
  const auto countPairs = [&] {
    int32_t count = -1;
    EXPECT_OK(relations()->getPairCount(&count));
    return count;
  };
  constexpr int32_t kNobody = 9999;
  CInterfacePtr<IIDPairTable> pairs;
  ASSERT_OK(catalog->createIDPairTable(u"Links", pairs.out()));
  ASSERT_OK(
      catalog.as<IDatabasePrivate>()->createRelation(u"Links", table_name::kAssetRecords, table_name::kCategories));
  // Neither side of this pair exists. The pair survives while the step for pair tables is left
  // out, which gives 1, and is removed once that step runs and another is left out, which gives 0.
  ASSERT_OK(pairs->addPair(kNobody, kNobody));
  repairWith("IDPairTable");
  EXPECT_EQ(countPairs(), 1);
  repairWith("Index");
  EXPECT_EQ(countPairs(), 0);
}

TEST_F(Maintenance, ASpoiledRecordCostsOnlyItself) {
  const int32_t id = findByName(catalog.get(), QueryOperator::kEqual, u"picture 33").at(0);
  spoil([](std::string& file) {
    // Text is looked for as the bytes of its UTF-16 form. `at` throws if the name is not in the
    // file, so the test cannot pass without damage.
    const ByteSpan name = bytesOf(std::u16string_view(u"picture 33"));
    file.at(file.find(std::string(name.begin(), name.end()))) = 'x';
  });
  repair();
  // The id was looked up before the damage, as the name no longer leads to it. With this one entry
  // taken out, the rest of the dump must be equal.
  original.erase("AssetRecords record " + std::to_string(id));
  EXPECT_EQ(dumpOf(catalog.get()), original);
}

// Names as long as these are compared in the records.
TEST_F(Maintenance, ASpoiledRecordMatchesNoSearch) {
  const std::u16string name = u"the one and only view of the old harbour from the lighthouse on a rainy day in May";
  // Two records get the same name and one of them is spoiled below. There is no repair, so each
  // search itself has to pass over the bad record and still find the other.
  for (int count = 0; count < 2; ++count) catalog.addRecord(CXString(name));
  ASSERT_THAT(findByName(catalog.get(), QueryOperator::kEqual, CXString(name)), testing::SizeIs(2));
  spoil([&](std::string& file) {
    const ByteSpan stored = bytesOf(std::u16string_view(name));
    file.at(file.find(std::string(stored.begin(), stored.end()))) = 'x';
  });
  for (const QueryOperator op : {QueryOperator::kEqual, QueryOperator::kBeginsWith, QueryOperator::kContains}) {
    EXPECT_THAT(findByName(catalog.get(), op, CXString(name)), testing::SizeIs(1));
  }
}

TEST_F(Maintenance, ASpoiledPageMapIsNoticedAndRepaired) {
  spoil([](std::string& file) {
    constexpr size_t kLengthOfAVacantFile = 24 + 4 * 4000;
    const int32_t pages = 3;
    // Writes 3 over the four bytes at 24 + 4 * 4000 = 16,024. The copy below must refuse such a
    // source, where a single spoiled record elsewhere does not stop one.
    std::memcpy(&file[kLengthOfAVacantFile], &pages, sizeof pages);
  });
  EXPECT_TRUE(isDamaged(catalog.get()));
  EXPECT_FAILS(makeObject<CCommonDatabase>()->copyFrom(catalog.get(), newFileRef(target), nullptr, nullptr),
               CatalogError::kDamaged);
  repair();
  EXPECT_EQ(dumpOf(catalog.get()), original);
}

TEST_F(Maintenance, AFailedRepairLeavesTheFileByteForByte) {
  std::string damaged;
  spoil([&](std::string& file) {
    const std::u16string_view field = u"Horizontal Pixels";
    const std::string_view stored(reinterpret_cast<const char*>(field.data()), field.size() * sizeof(char16_t));
    // Changes the first letter of each occurrence, except on pages with "KCC1" at byte 4. Dividing
    // by the page size and multiplying again rounds `at` down to the start of its page. The repair
    // at the end can thus still draw on the copies that were spared.
    for (size_t at = 0; (at = file.find(stored, at)) != std::string::npos; ++at) {
      const bool isInCopy = file.compare(at / storage::kPageSize * storage::kPageSize + 4, 4, "KCC1") == 0;
      if (!isInCopy) file[at] = 'h';
    }
    damaged = file;
  });
  {
    const ScopeGuard back([before = std::filesystem::current_path()] { std::filesystem::current_path(before); });
    const TempFolder current;
    current.write("NoRepairMasterTable.tmp", "");
    std::filesystem::current_path(current.path());
    // With its marker in place the step for the master table is left out, so the spoiled names
    // stay as they are and the repair has to give up.
    EXPECT_FAILS(catalog->repairCatalog(nullptr), TableError::kNoSuchTable);
  }
  ASSERT_OK(catalog->closeCatalog());
  std::string left = readTestFile(catalog.path());
  // No journal of before may fit it.
  const auto bytesOf = [](std::string& file) {
    return storage::MutableBytes(reinterpret_cast<uint8_t*>(&file[0]), 64);
  };
  // The state mark differs even though nothing else may. It is carried over from the earlier
  // image, so that the comparison covers every other byte. The local `bytesOf` hides the helper of
  // that name and covers the first 64 bytes of the file.
  storage::StateMark::in(bytesOf(damaged)).writeTo(bytesOf(left));
  const size_t lastPage = damaged.size() - storage::kPageSize;
  left.replace(lastPage, std::string::npos, damaged, lastPage);  // repeats the mark
  // Compared inside EXPECT_TRUE, so that a failure does not print two whole files.
  EXPECT_TRUE(left == damaged);
  catalog.reopen();
  repair();
  EXPECT_EQ(dumpOf(catalog.get()), original);
}

TEST_F(Maintenance, ADamagedCatalogReplacesNoBackup) {
  ASSERT_OK(catalog->backupTo(target, nullptr, nullptr));
  const std::string backup = readTestFile(target);
  // One flipped bit makes the catalog count as damaged.
  spoil([](std::string& file) { file[20] ^= 1; });
  EXPECT_FAILS(catalog->backupTo(target, nullptr, nullptr), CatalogError::kDamaged);
  EXPECT_TRUE(readTestFile(target) == backup);
  const std::string other = catalog.folder() / "Other.kcf";
  // Where no earlier backup would be lost, a damaged catalog may be backed up after all. The
  // result is just as damaged.
  ASSERT_OK(catalog->backupTo(other, nullptr, nullptr));
  EXPECT_TRUE(isDamaged(openTestCatalog(other)));
}

TEST_F(Maintenance, RandomDamageIsRepaired) {
  constexpr size_t kHeaderSize = 24;
  ASSERT_OK(catalog->closeCatalog());
  const std::string sound = readTestFile(catalog.path());
  std::vector<size_t> used;
  // Hits are drawn from the bytes behind the header that are not zero, so that they do not land in
  // empty space.
  for (size_t at = kHeaderSize; at < sound.size(); ++at) {
    if (sound[at] != 0) used.push_back(at);
  }
  std::mt19937 random(1);
  for (int round = 0; round < 8; ++round) {
    SCOPED_TRACE(round);
    std::string file = sound;
    // The value lies between 1 and 255, never 0, so each hit changes its byte.
    for (int hit = 0; hit < 3; ++hit) file[used[random() % used.size()]] ^= static_cast<char>(1 + random() % 255);
    writeTestFile(target, file);
    const auto spoiled = makeObject<CCommonDatabase>();
    ASSERT_OK(spoiled->open(newFileRef(target)));
    // The contents are not compared, as a hit may have cost a record. What counts is that the
    // repair succeeds and leaves a catalog without damage.
    EXPECT_OK(spoiled->repairCatalog(nullptr));
    ASSERT_OK(spoiled->closeCatalog());
    EXPECT_FALSE(isDamaged(openTestCatalog(target)));
  }
}

TEST_F(Maintenance, RepairMakesAMissingStringList) {
  // Deleting the whole table stands in for one that was lost; the repair has to create it again.
  ASSERT_OK(catalog->deleteTable(table_name::kRating));
  repair();
  CInterfacePtr<IStringListTable> list;
  EXPECT_OK(catalog->getStringListTable(table_name::kRating, list.out()));
}

TEST_F(Maintenance, AnOldFormatCatalogIsCopiedThereAndBack) {
  const auto old = makeObject<CCommonDatabase>();
  // The way there changes both the byte order and the format version. The way back uses the
  // defaults, so an equal dump at the end shows that neither conversion lost anything.
  old->setFormatForCreation({.foreignByteOrder = true, .version = kOldFormatVersion});
  ASSERT_OK(old->copyFrom(catalog.get(), newFileRef(target), nullptr, nullptr));
  CInterfacePtr<IPack> statistics;
  ASSERT_OK(old->getStatistics(statistics.out()));
  EXPECT_EQ(packs::find<CXString>(statistics, IDatabaseStatistics::kFormatVersionKey), CXString(u"6.0"));
  EXPECT_EQ(packs::find<int64_t>(statistics, IDatabaseStatistics::kMaximumSizeKey), 4273995775);

  const auto back = makeObject<CCommonDatabase>();
  ASSERT_OK(back->copyFrom(old, newFileRef(catalog.folder() / "Back.kcf"), nullptr, nullptr));
  EXPECT_EQ(dumpOf(back), original);
}

TEST_F(Maintenance, ABackupContainerIsConvertedWithItsNameAndPassword) {
  const auto old = makeObject<CCommonDatabase>();
  old->setFormatForCreation({.version = kOldFormatVersion});
  ASSERT_OK(old->copyFrom(catalog.get(), newFileRef(target), nullptr, nullptr));
  ASSERT_OK(old->setCatalogName(u"Saved"));
  ASSERT_TRUE(old->miscTable().setPassword(u"plain"));
  ASSERT_OK(old->closeCatalog());
  // A backup container is laid out as an old catalog, under its own type code and version.
  std::string file = readTestFile(target);
  const FourCC type = "PcBk"_fcc;
  std::memcpy(&file[0], &type, sizeof type);
  std::memcpy(&file[sizeof type], &kBackupFormatVersion, sizeof kBackupFormatVersion);
  writeTestFile(target, file);

  const auto converted = makeObject<CCommonDatabase>();
  // Unlike a copy, which gets a new name and no password, the converted catalog has to keep both,
  // so they are set to values of their own above.
  ASSERT_OK(converted->convert(newFileRef(target), newFileRef(catalog.folder() / "New.kcf"), nullptr, nullptr));
  EXPECT_EQ(dumpOf(converted), original);
  EXPECT_EQ(converted->name(), u"Saved");
  EXPECT_EQ(converted->miscTable().getPassword(), u"plain");
}

}  // namespace
}  // namespace catalog_test
