/*
 * Exercises the container through the COM-like file object and through Container directly, mostly
 * on a file system held in memory and on a real folder where links, renames over open files or
 * locks matter. Most cases start from the same small catalog, change it, and then end its
 * container either with close() or by destroying it, which stands for a crash and leaves the
 * journal behind. The bytes of the files are then swapped, damaged or cut between two openings,
 * and the next opening must yield a state that was once saved, or say that something is wrong. The
 * first byte of a page serves as its content, so one small number tells which save has survived.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <semaphore>
#include <set>
#include <thread>

#include "base/text/cxstring.h"
#include "base/values/value_objects.h"
#include "engine/storage/container/logical_file.h"
#include "engine/storage/saving_later.h"
#include "engine/storage/storage_test_support.h"
#include "tests/support/temp_folder.h"

namespace storage::testing {
namespace {

constexpr char kPath[] = "catalog.kcf";

/// Logical file 1 has two pages, which begin with the bytes 1 and 2.
void createSmallCatalog(FileSystem& system, const std::string& path = kPath) {
  // The change is declared after the file and so ends before it, which means the container is
  // still there when the change finishes. Page value 1 goes to offset 0 and value 2 to offset
  // kPageSize. A failed assertion leaves this helper but not the calling test.
  const auto file = newContainer(system);
  ASSERT_EQ(file->createPath(path), S_OK);
  const Container::Change change(file->container());
  const LogicalFile content(file->container(), file->container().createFile());
  for (const uint8_t page : {1, 2}) content.write((page - 1) * kPageSize, {&page, 1});
}

uint8_t firstByteOf(Container& container, int32_t file, uint64_t page) {
  uint8_t byte = 0;
  LogicalFile(container, file).read(page * kPageSize, {&byte, 1});
  return byte;
}

std::unique_ptr<Container> openCatalog(FileSystem& system, const std::string& path = kPath) {
  return Container::open({.fileSystem = &system}, ContainerKind::kCatalog, path);
}

/// Replaces the first byte of logical file 1.
void save(Container& container, uint8_t value) {
  // The commit happens while the change is still open. What is saved here may sit in the journal
  // alone until a checkpoint, and the tests below rely on that when they drop the container
  // without closing it.
  const Container::Change change(container);
  LogicalFile(container, 1).write(0, {&value, 1});
  container.commit();
}

// Files must check on machines with and without the processor's instruction.
TEST(Checksum, IsCrc32cHoweverTheBytesAreCut) {
  // This is the published check value of CRC-32C for the nine digits.
  EXPECT_EQ(checksum(std::array<uint8_t, 9>{'1', '2', '3', '4', '5', '6', '7', '8', '9'}), 0xE3069283);
  // 9001 is no multiple of eight, so a calculation that takes whole words also has a rest of one
  // byte to deal with. The generator has its default seed, which gives the same bytes in each run.
  std::vector<uint8_t> bytes(9001);
  std::ranges::generate(bytes, std::mt19937());
  uint32_t byteByByte = 0;
  // Handing the former result back in as the second argument must continue the sum, so that
  // cutting the input into 9001 pieces changes nothing.
  for (const uint8_t& byte : bytes) byteByByte = checksum({&byte, 1}, byteByByte);
  EXPECT_EQ(checksum(bytes), byteByByte);
}

/// Opens it as damaged, and finds the two pages of logical file 1 after a repair.
void expectRepairable(MemoryFileSystem& system) {
  // Opening succeeds in spite of the damage and reports it through the flag alone. The mark for
  // repair goes away with endRepair(), so the order of repair, end and close matters for the
  // second opening.
  bool damaged = false;
  auto file = newContainer(system);
  ASSERT_EQ(file->openPath(kPath, &damaged), S_OK);
  EXPECT_TRUE(damaged);
  ASSERT_EQ(file->checkAndRepair(), S_OK);
  ASSERT_EQ(file->endRepair(), S_OK);
  ASSERT_EQ(file->close(false), S_OK);

  file = newContainer(system);
  // The flag has to be reset by hand, as opening sets it but never clears it; otherwise the first
  // result would still be in it.
  ASSERT_EQ(file->openPath(kPath, &(damaged = false)), S_OK);
  EXPECT_FALSE(damaged);
  EXPECT_EQ(firstByteOf(file->container(), 1, 0), 1);
  EXPECT_EQ(firstByteOf(file->container(), 1, 1), 2);
}

/// As an earlier version of the program leaves it.
void removeSafetyCopy(MemoryFileSystem& system) {
  constexpr int32_t kSlot = 4092;
  // Without this option the container could write the second copy anew while it is being removed.
  const auto container =
      Container::open({.fileSystem = &system, .writesSafetyCopy = false}, ContainerKind::kCatalog, kPath);
  {
    const Container::Change change(*container);
    // The zeros are committed while the file still owns its pages. Deleting it alone would leave
    // the content in free pages, and a rescue looks for the copy even when the maps no longer lead
    // to it.
    LogicalFile(*container, kSlot).fillWithZeros(0, kPageSize * container->pagesOf(kSlot));
    container->commit();
    container->deleteFile(kSlot);
  }
  container->close();
}

TEST(Container, OneBadByteInTheHeaderAreaIsMended) {
  // The map entries take four bytes each, which puts the first used entry at 16400 + 24 = 16424,
  // behind six free ones.
  constexpr size_t kFirstFreeEntry = 16400, kFirstUsedEntry = kFirstFreeEntry + 6 * sizeof(uint32_t);
  // Pairs of an offset and the byte to put there. A value must differ from what a new catalog has
  // at that place, because expectRepairable() insists that damage is reported.
  const std::pair<size_t, uint8_t> damages[] = {
      {0, 'x'},   {4, 10},    {4, 13}, {4, 11},    {8, 1},
      {9, 0},     {11, 0x80}, {13, 0}, {22, 0},    {23, 0x80},
      {23, 0x10}, {28, 1},    {28, 3}, {31, 0x7F}, {kFirstUsedEntry, 200},
      {16396, 1},
  };
  // With the copy, a repair can look up what the header said; without it, it has to make do with
  // what is left in the file.
  for (const bool hasCopy : {true, false}) {
    for (const auto& [offset, value] : damages) {
      SCOPED_TRACE(::testing::Message() << "offset " << offset << (hasCopy ? "" : ", without a copy"));
      MemoryFileSystem system;
      createSmallCatalog(system);
      if (!hasCopy) removeSafetyCopy(system);
      system.content(kPath)[offset] = value;
      expectRepairable(system);
    }
  }
}

TEST(Container, RefusesOtherFilesAndLaterVersions) {
  MemoryFileSystem system;
  // Twenty pages are more than the header area of a small container needs, so the refusal comes
  // from the content and not from the length.
  system.content(kPath).assign(20 * kPageSize, 'x');
  EXPECT_EQ(errorOf(newContainer(system)->openPath(kPath, nullptr)), 8013);
  system.content(kPath).assign(20 * kPageSize, 0);
  EXPECT_EQ(errorOf(newContainer(system)->openPath(kPath, nullptr)), 8013);
}

TEST(Container, RepairFitsTheMapsToTheFileAndKeepsUsedPages) {
  constexpr size_t kFirstFreeEntry = 16400;
  // The first leaves a length that is no whole number of pages, the second adds three pages that
  // the header does not count. The third lists a page of logical file 1 as free too, while the
  // page that stood there is listed nowhere; the logical file must keep the shared page.
  const std::function<void(MemoryFileSystem::Content&)> damages[] = {
      [](auto& bytes) { bytes.push_back(0); },
      [](auto& bytes) { bytes.resize(bytes.size() + 3 * kPageSize); },
      [](auto& bytes) { bytes[kFirstFreeEntry] = bytes[kFirstFreeEntry + 6 * sizeof(uint32_t)]; },
  };
  for (const auto& damage : damages) {
    MemoryFileSystem system;
    createSmallCatalog(system);
    damage(system.content(kPath));
    expectRepairable(system);
  }
}

TEST(Container, AJournalFitsNoOlderStateOfItsFile) {
  // The first journal is either worked off by closing or left for the next opening to replay. The
  // mark has to move on in both cases.
  for (const bool crashesBefore : {false, true}) {
    MemoryFileSystem system;
    createSmallCatalog(system);
    const auto setBytes = [](Container& container, uint8_t value, std::initializer_list<uint64_t> pages) {
      const Container::Change change(container);
      for (const uint64_t page : pages) LogicalFile(container, 1).write(page * kPageSize, {&value, 1});
      container.commit();
    };
    const MemoryFileSystem::Content older = system.content(kPath);
    auto container = openCatalog(system);
    setBytes(*container, 7, {0, 1});
    if (!crashesBefore) container->close();
    container.reset();
    container = openCatalog(system);
    // The last journal knows page 0 as 8 and says nothing of page 1. Replayed on the older file it
    // would give 8 and 2, a mixture that was never saved; the right answer is 1 and 2.
    setBytes(*container, 8, {0});
    container.reset();  // as a crash would
    system.content(kPath) = older;
    container = openCatalog(system);
    EXPECT_EQ(firstByteOf(*container, 1, 0), 1);
    EXPECT_EQ(firstByteOf(*container, 1, 1), 2);
  }
}

// The journal of a crashed program has only a part of what made the file larger.
TEST(Container, ACopyThatIsPutBackOpensAsItWas) {
  MemoryFileSystem system;
  createSmallCatalog(system);
  const MemoryFileSystem::Content copy = system.content(kPath);
  auto container = openCatalog(system);
  const int32_t pages = container->pagesOf(1);
  container->resizeFile(1, pages + 30);
  container->commit();
  container.reset();  // as a crash would
  const MemoryFileSystem::Content crashed = system.content(kPath);
  const std::string journal = JournaledFile::journalPath(kPath);

  // The journal of the larger state still lies beside the smaller file. It must be set aside, or
  // the file would seem to have 32 pages instead of 2.
  system.content(kPath) = copy;
  EXPECT_EQ(openCatalog(system)->pagesOf(1), pages);

  system.content(kPath) = crashed;
  // A journal that does not fit is kept under another name rather than deleted. Put back beside
  // the file it belongs to, it must still work.
  system.rename(journal + "-unused", journal);
  container = openCatalog(system);
  EXPECT_EQ(container->pagesOf(1), pages + 30);

  save(*container, 7);
  ASSERT_TRUE(container->backup("backup.kcf", {}));
  save(*container, 8);
  container.reset();
  // The backup was taken between the two saves, and the journal that the crash left belongs to the
  // original. Reading 8 would mean that it had been replayed on the backup.
  system.content(kPath) = system.content("backup.kcf");
  EXPECT_EQ(firstByteOf(*openCatalog(system), 1, 0), 7);
}

// File managers and backup programs copy a catalog that is in use, without its journal.
TEST(Container, ACopyMadeDuringALongCheckpointHasOneStateOrShowsThatItIsTorn) {
  constexpr int32_t kPages = 320;  // which take two portions
  constexpr auto kNow = Container::Checkpoint::kNow;
  using State = std::vector<uint8_t>;
  MemoryFileSystem system;
  system.tracksSyncs = false;
  createSmallCatalog(system);
  const auto container = openCatalog(system);
  const auto stateOf = [](Container& catalog) {
    // Pages that the file does not have yet count as zeros, as new pages do, so that states from
    // before and after the growth can be compared.
    State state(kPages);
    for (int32_t page = 0; page < catalog.pagesOf(1); ++page) state[page] = firstByteOf(catalog, 1, page);
    return state;
  };
  std::set<State> states{stateOf(*container)};
  const auto write = [&](uint8_t value, uint64_t distance) {
    const Container::Change change(*container);
    container->resizeFile(1, kPages);
    for (uint64_t at = 0; at < kPages * kPageSize; at += distance) LogicalFile(*container, 1).write(at, {&value, 1});
    // The state is noted before the commit step, because a copy that is taken during that step may
    // already show it.
    states.insert(stateOf(*container));
    container->commitStep([] {}, kNow);
  };
  int torn = 0;
  // Who copies it reads the beginning before the end.
  MemoryFileSystem::Content readSoFar = system.content(kPath);
  // Counts the calls that change something and opens a copy at every 400th. The first half comes
  // from an earlier reading, which is renewed at every 1200th call, and the rest is as of now. The
  // counter belongs to the lambda and starts from zero in each round, as assigning the lambda to
  // the hook copies it; the earlier reading is shared and lasts across rounds.
  const auto openCopy = [&, calls = 0](bool changes) mutable {
    if (!changes || ++calls % 400 != 0) return;
    MemoryFileSystem others;
    others.content(kPath) = system.content(kPath);
    std::copy_n(readSoFar.begin(), readSoFar.size() / 2, others.content(kPath).begin());
    if (calls % 1200 == 0) readSoFar = system.content(kPath);
    const auto copy = openCatalog(others);
    const bool isTold = copy->mayBeTorn() || copy->isDamaged();
    // A copy that gives no warning must equal one of the noted states in all its pages. One that
    // does may hold anything.
    EXPECT_TRUE(isTold || states.contains(stateOf(*copy))) << calls;
    torn += isTold ? 1 : 0;
  };
  // The second write comes after the first portion of the checkpoint and before the rest, so it
  // changes pages that are partly copied already. With a distance of seven pages it touches 46 of
  // the 320, from 0 to 315.
  for (uint8_t value = 10; value < 40; value += 10) {
    write(value, kBlockSize);
    system.beforeCall = openCopy;
    container->copyAhead(kNow);
    write(value + 1, 7 * kPageSize);
    while (container->copyAhead(kNow)) {
    }
    system.beforeCall = [](bool) {};
  }
  // Makes sure that torn copies did occur, as the check above would also pass if none ever came
  // up.
  EXPECT_GT(torn, 5);
}

// Whoever copies a folder may come to the journal before the catalog, whose beginning it then still fits.
TEST(Container, ACopyWhoseJournalIsOlderThanItsEndShowsThatItIsTorn) {
  for (const int32_t newPages : {0, 40}) {
    SCOPED_TRACE(newPages);
    const std::string journal = JournaledFile::journalPath(kPath);
    MemoryFileSystem system, others;
    createSmallCatalog(system);
    const auto container = openCatalog(system);
    save(*container, 7);
    others.content(journal) = system.content(journal);
    const MemoryFileSystem::Content before = system.content(kPath);
    // With no new pages this changes nothing; with 40 the catalog is longer than the journal
    // knows. Growth alone is no sign of tearing, as the first expectation says.
    container->resizeFile(1, 2 + newPages);
    others.content(kPath) = system.content(kPath);
    EXPECT_FALSE(openCatalog(others)->mayBeTorn());

    save(*container, 8);
    container->commitStep([] {}, Container::Checkpoint::kNow);
    while (container->copyAhead(Container::Checkpoint::kNow)) {
    }
    container->resizeFile(1, 12 + newPages);
    others.content(kPath) = system.content(kPath);
    // The first page now comes from the time of the journal, which therefore fits it, while the
    // rest has been through a later checkpoint. The fit at the beginning must not hide that.
    std::copy_n(before.begin(), kPageSize, others.content(kPath).begin());
    EXPECT_TRUE(openCatalog(others)->mayBeTorn());
  }
}

// Or to the catalog long before the journal, which lacks what was written behind the file's former end meanwhile.
TEST(Container, ACopyWithoutPagesThatItsJournalCountsOnShowsThatItMayBeTorn) {
  const std::string journal = JournaledFile::journalPath(kPath);
  MemoryFileSystem system, others;
  createSmallCatalog(system);
  const auto container = openCatalog(system);
  container->resizeFile(1, 40);
  others.content(kPath) = system.content(kPath);
  // Page 39 is the last of the 40. The catalog was copied before this write, so the copy has zeros
  // there.
  LogicalFile(*container, 1).write(39 * kPageSize, std::array<uint8_t, 1>{7});
  container->commit();
  others.content(journal) = system.content(journal);
  // The two openings follow one another on the same files, so the first must not wipe out the sign
  // that the second looks for.
  EXPECT_EQ(firstByteOf(*openCatalog(others), 1, 39), 0);
  EXPECT_TRUE(openCatalog(others)->mayBeTorn());
  // As after a crash, also of a drive that was taken away.
  for (const uint32_t connections : {1, 0}) {
    system.connections = connections;
    EXPECT_FALSE(openCatalog(system)->mayBeTorn());
  }
}

// Else a large catalog would be compared with its indexes each time that both versions of the program are in use.
TEST(Container, AnEarlierVersionThatChangedItLastHasNotTornIt) {
  MemoryFileSystem system;
  createSmallCatalog(system);
  // Nothing but the mark in the header is changed; the rest stays as this version wrote it. That
  // difference alone must not count as tearing.
  StateMark mark = StateMark::in(system.content(kPath));
  mark.renew();
  mark.writeTo(MutableBytes(system.content(kPath)));
  EXPECT_FALSE(openCatalog(system)->mayBeTorn());
}

TEST(Container, JournalOfAReplacedFileIsDropped) {
  MemoryFileSystem system;
  createSmallCatalog(system);
  createSmallCatalog(system, "restored.kcf");
  auto container = openCatalog(system, "restored.kcf");
  // Gives the file that is put in place later a size of its own. The journal of the other one says
  // that logical file 1 is deleted, so finding 30 pages proves that it was not replayed.
  container->resizeFile(1, 30);
  container->close();
  container = openCatalog(system);
  container->deleteFile(1);
  container->commit();
  container.reset();  // as a crash would
  system.content(kPath) = system.content("restored.kcf");
  EXPECT_EQ(openCatalog(system)->pagesOf(1), 30);
}

// Whose a journal is, nobody may guess: without its own, the file would lose for good what has been saved.
TEST(Container, ARenamedFileDoesNotOpenWithoutItsJournalWhenTheDiskFailsOnce) {
  constexpr char kRenamed[] = "renamed.kcf";
  std::atomic<int> calls = 0;
  // Lets the first call fail, then the second, and so on, until a round ends in which no call was
  // left to fail. If an opening makes 20 calls, round 21 runs undisturbed, and 20 >= 21 then ends
  // the loop.
  for (int failing = 1; calls >= failing - 1; ++failing) {
    SCOPED_TRACE(failing);
    MemoryFileSystem system;
    createSmallCatalog(system);
    auto container = openCatalog(system);
    save(*container, 7);
    system.rename(kPath, kRenamed);
    container.reset();  // as a crash would

    calls = 0;
    system.beforeCall = [&](bool) {
      if (++calls == failing) throw StorageError(Fault::kReadFailed);
    };
    // Either the opening fails with the error of the disk, or it finds the saved 7. Coming back
    // with the old 1 would mean that the journal had been overlooked.
    try {
      EXPECT_EQ(firstByteOf(*openCatalog(system, kRenamed), 1, 0), 7);
    } catch (const StorageError& error) {
      EXPECT_EQ(error.fault(), Fault::kReadFailed);
    }
    system.beforeCall = [](bool) {};
    // The failed attempt must not have dropped or used up the journal either.
    EXPECT_EQ(firstByteOf(*openCatalog(system, kRenamed), 1, 0), 7);
  }
}

TEST(Container, ARenamedFileKeepsWhatWasSavedWhileItWasOpen) {
  constexpr char kRenamed[] = "renamed.kcf";
  enum class After { kNothing, kAnotherChange, kACopyInItsPlace, kANewCatalogInItsPlace };
  for (const After after :
       {After::kNothing, After::kAnotherChange, After::kACopyInItsPlace, After::kANewCatalogInItsPlace}) {
    SCOPED_TRACE(static_cast<int>(after));
    MemoryFileSystem system;
    createSmallCatalog(system);
    const MemoryFileSystem::Content copy = system.content(kPath);
    auto container = openCatalog(system);
    save(*container, 7);
    system.rename(kPath, kRenamed);
    if (after == After::kAnotherChange) save(*container, 8);
    container.reset();  // as a crash would

    if (after == After::kACopyInItsPlace) system.content(kPath) = copy;
    if (after == After::kANewCatalogInItsPlace) createSmallCatalog(system);
    const bool isReplaced = system.exists(kPath);
    // The file that took over the name is opened first, with the journal of the renamed one
    // possibly still beside it. It must show its own 1, and must leave the journal usable for the
    // next line.
    EXPECT_TRUE(!isReplaced || firstByteOf(*openCatalog(system), 1, 0) == 1);
    EXPECT_EQ(firstByteOf(*openCatalog(system, kRenamed), 1, 0), after == After::kAnotherChange ? 8 : 7);
    EXPECT_FALSE(system.exists(JournaledFile::journalPath(kRenamed)));
  }

  MemoryFileSystem system;
  createSmallCatalog(system);
  const auto container = openCatalog(system);
  save(*container, 7);
  system.remove(kPath);
  // With its file gone there is nothing that a later opening could find, so saving has to report a
  // failure.
  EXPECT_THROW(save(*container, 8), StorageError);
}

// The counter of checkpoints reaches the value that the journal was made for.
TEST(Container, AJournalThatDidNotFitIsNotTriedAgain) {
  MemoryFileSystem system;
  createSmallCatalog(system);
  const MemoryFileSystem::Content copy = system.content(kPath);
  auto container = openCatalog(system);
  save(*container, 7);
  container->close();
  container = openCatalog(system);
  save(*container, 8);
  container.reset();  // as a crash would
  system.content(kPath) = copy;
  // The expected values are 1, 10, 11 and 12. Each round closes the container and so moves the
  // file's state on; an 8 at any point would come from the rejected journal.
  for (uint8_t value = 10; value < 14; ++value) {
    container = openCatalog(system);
    EXPECT_EQ(firstByteOf(*container, 1, 0), value == 10 ? 1 : value - 1);
    save(*container, value);
    container->close();
  }
}

TEST(Container, CopiesThatSwapTheirNamesKeepTheirOwnChanges) {
  constexpr char kCopy[] = "copy.kcf";
  MemoryFileSystem system;
  createSmallCatalog(system);
  // Both files are the same byte for byte, so at first nothing inside them tells which journal
  // belongs to which.
  system.content(kCopy) = system.content(kPath);
  auto first = openCatalog(system);
  auto second = openCatalog(system, kCopy);
  save(*first, 7);
  save(*second, 8);
  first.reset();  // as a crash would
  second.reset();
  // After the exchange each name has the journal of the other file beside it. The saved values
  // must follow the files and not the names.
  system.rename(kPath, "other.kcf");
  system.rename(kCopy, kPath);
  system.rename("other.kcf", kCopy);
  EXPECT_EQ(firstByteOf(*openCatalog(system), 1, 0), 8);
  EXPECT_EQ(firstByteOf(*openCatalog(system, kCopy), 1, 0), 7);
}

TEST(Container, AnOpenFileWhoseNameGoesToANewOneLeavesEachItsJournal) {
  // Needs real files, since an open file here goes on living after its name has gone to another.
  const TempFolder folder;
  const std::string path = folder / "catalog.kcf", renamed = folder / "renamed.kcf";
  const auto open = [](const std::string& file) {
    return Container::open({.fileSystem = &posixFileSystem()}, ContainerKind::kCatalog, file);
  };
  for (const bool isDeleted : {false, true}) {
    SCOPED_TRACE(isDeleted);
    createSmallCatalog(posixFileSystem(), path);
    auto former = open(path);
    {
      const Container::Change change(*former);
      former->resizeFile(former->createFile(), 30);  // starts the journal
    }
    if (isDeleted) {
      save(*former, 7);
      std::filesystem::remove(path);
    } else {
      std::filesystem::rename(path, renamed);
    }
    createSmallCatalog(posixFileSystem(), path);
    auto present = open(path);
    save(*present, 8);
    // The former file saves after the new one, under a name that is no longer its own. This must
    // not touch the journal that the new one keeps there.
    if (!isDeleted) save(*former, 7);
    present.reset();  // as a crash would
    if (isDeleted) {
      // A deleted file has no place left for its changes, so closing it fails instead of
      // pretending to have saved them.
      EXPECT_THROW(former->close(), StorageError);
    }
    former.reset();
    EXPECT_EQ(firstByteOf(*open(path), 1, 0), 8);
    EXPECT_TRUE(isDeleted || firstByteOf(*open(renamed), 1, 0) == 7);
  }
}

TEST(Container, AnOpenFileThatReplacesAnotherOpenOneKeepsItsChanges) {
  const TempFolder folder;
  std::filesystem::create_directory(folder / "other");
  const std::string path = folder / "catalog.kcf";
  const auto open = [](const std::string& file) {
    return Container::open({.fileSystem = &posixFileSystem()}, ContainerKind::kCatalog, file);
  };
  // The file moves within its folder in one round and in from another folder in the other, where
  // the journal was started in a different directory from the one in which the file ends up.
  for (const std::string& source : {folder / "new.kcf", folder / "other/new.kcf"}) {
    SCOPED_TRACE(source);
    createSmallCatalog(posixFileSystem(), path);
    createSmallCatalog(posixFileSystem(), source);
    auto replaced = open(path);
    auto present = open(source);
    save(*replaced, 7);
    save(*present, 8);
    std::filesystem::rename(source, path);
    // Saved after the move. Of the values 7, 8 and 9, the last one must win, although the replaced
    // file had a journal under the same path.
    save(*present, 9);
    replaced.reset();  // as a crash would
    present.reset();
    EXPECT_EQ(firstByteOf(*open(path), 1, 0), 9);
  }
}

TEST(Container, AMovedFileThatLosesALinkKeepsItsChanges) {
  const TempFolder folder;
  std::filesystem::create_directory(folder / "other");
  const std::string path = folder / "catalog.kcf", moved = folder / "other/catalog.kcf", link = folder / "other/b.kcf";
  createSmallCatalog(posixFileSystem(), path);
  auto container = Container::open({}, ContainerKind::kCatalog, path);
  save(*container, 7);
  std::filesystem::rename(path, moved);
  save(*container, 8);
  // The file gets a second name before it loses the one it was moved to, so it is never without a
  // name, but the last save finds it under one that the container has not used before.
  std::filesystem::create_hard_link(moved, link);
  std::filesystem::remove(moved);
  save(*container, 9);
  container.reset();  // as a crash would
  EXPECT_EQ(firstByteOf(*Container::open({}, ContainerKind::kCatalog, link), 1, 0), 9);
}

TEST(Container, NumbersLogicalFilesUpToItsCapacity) {
  MemoryFileSystem system;
  auto file = newContainer(system);
  ASSERT_EQ(file->createPath(kPath), S_OK);
  int32_t number = 0;
  // Creates 4092 files, which with the free-page list in slot 0 fill all 4093 slots.
  for (int count = 1; count < 4093; ++count) ASSERT_EQ(file->createLogicalFile(&number, nullptr), S_OK);
  EXPECT_EQ(errorOf(file->createLogicalFile(&number, nullptr)), 8014);
  ASSERT_EQ(file->deleteLogicalFile(17), S_OK);
  EXPECT_EQ(errorOf(file->deleteLogicalFile(17)), 8010);
  file = newContainer(system);
  ASSERT_EQ(file->openPath(kPath, nullptr), S_OK);
  ASSERT_EQ(file->createLogicalFile(&number, nullptr), S_OK);
  // The deleted number is the sole gap, so it must be given out again, also after the container
  // has been opened anew.
  EXPECT_EQ(number, 17);
}

TEST(Container, DiskThatIsFullWhenTheHeaderAreaGrowsKeepsNothingFromBeingSavedLater) {
  MemoryFileSystem system;
  system.tracksSyncs = false;
  const auto file = newContainer(system);
  ASSERT_EQ(file->createPath(kPath), S_OK);
  Container& container = file->container();
  const LogicalFile used(container, container.createFile());
  // This page lies near the start, where the header area needs room once the map of the large file
  // grows. The 7 shows at the end whether it was moved without loss.
  used.write(0, std::array<uint8_t, 1>{7});
  const int32_t large = container.createFile();
  container.resizeFile(large, 4000);
  container.commit();

  const uint64_t size = container.fileSize();
  // Changes go through until the file has become longer than it was. The disk thus fails in the
  // middle of the growth and not at its first step.
  system.beforeCall = [&](bool changes) { require(!changes || container.fileSize() == size, Fault::kDiskFull); };
  EXPECT_THROW(container.resizeFile(large, 4200), StorageError);
  system.beforeCall = [](bool) {};
  // The failed growth must leave the header and maps as they were, or this commit would save a
  // half-changed state.
  EXPECT_NO_THROW(container.commit());
  container.resizeFile(large, 4200);
  ASSERT_EQ(file->close(false), S_OK);

  const auto reopened = Container::open({&system}, ContainerKind::kCatalog, kPath);
  EXPECT_FALSE(reopened->isDamaged());
  EXPECT_EQ(reopened->pagesOf(large), 4200);
  EXPECT_EQ(firstByteOf(*reopened, 1, 0), 7);
}

TEST(Container, HeaderAreaGrowsOverAUsedPage) {
  const TempFolder folder;
  for (const bool foreign : {false, true}) {
    auto container = Container::create({}, ContainerKind::kCatalog, folder / kPath, {foreign});
    {
      const Container::Change change(*container);
      const LogicalFile small(*container, container->createFile());
      small.setPages(8);
      for (uint8_t page = 0; page < 8; ++page) small.write(page * kPageSize, {&page, 1});
      // Commits the eight pages first, so that they are in the file before the header area has to
      // grow over them.
      container->commit();
      LogicalFile(*container, container->createFile()).setPages(4200);
    }
    container->close();
    container = Container::open({}, ContainerKind::kCatalog, folder / kPath);
    EXPECT_FALSE(container->isDamaged());
    EXPECT_EQ(container->pagesOf(2), 4200);
    container->deleteFile(2);
    container->compact();
    container->close();
    container = Container::open({}, ContainerKind::kCatalog, folder / kPath);
    // Two pages of header area, the eight of the small file and the second copy in slot 4092. So
    // compacting must also give back the pages that the larger maps had taken.
    EXPECT_EQ(container->fileSize(), (2 + 8 + container->pagesOf(4092)) * kPageSize);
    for (uint8_t page = 0; page < 8; ++page) EXPECT_EQ(firstByteOf(*container, 1, page), page);
  }
}

TEST(Container, IsLockedWhileOpenAndBacksUpDamageOnlyToANewFile) {
  const TempFolder folder;
  createSmallCatalog(posixFileSystem(), folder / kPath);
  const auto file = newContainer(posixFileSystem());
  ASSERT_EQ(file->openPath(folder / kPath, nullptr), S_OK);
  EXPECT_EQ(errorOf(newContainer(posixFileSystem())->openPath(folder / kPath, nullptr)), 2010);
  EXPECT_EQ(errorOf(newContainer(posixFileSystem())->createPath(folder / kPath)), 2010);
  // The container's own file is no valid target, as the backup would overwrite what it reads.
  EXPECT_EQ(errorOf(file->writeFullBackup(newFileRef(CXString(folder / kPath)), nullptr)), 2010);

  const auto backup = [&](const char* name) {
    return errorOf(file->writeFullBackup(newFileRef(CXString(folder / name)), nullptr));
  };
  EXPECT_EQ(backup("copy.kcf"), 0);
  ASSERT_EQ(file->beginRepair(), S_OK);
  // A damaged container must not replace an earlier backup, which may be the last good one. A name
  // that is not taken yet is allowed.
  EXPECT_EQ(backup("copy.kcf"), 8003);
  EXPECT_EQ(backup("damaged.kcf"), 0);
  ASSERT_EQ(file->close(false), S_OK);
  // The catalog, the copy and the damaged copy: neither a journal nor a part of the refused backup
  // is left over.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 3);
  EXPECT_TRUE(Container::open({}, ContainerKind::kCatalog, folder / "damaged.kcf")->isDamaged());
  // The repair was begun but never ended, so closing without damage does not take the mark away.
  EXPECT_TRUE(Container::open({}, ContainerKind::kCatalog, folder / kPath)->isDamaged());
  const auto copy = Container::open({}, ContainerKind::kCatalog, folder / "copy.kcf");
  EXPECT_FALSE(copy->isDamaged());
  EXPECT_EQ(firstByteOf(*copy, 1, 1), 2);
}

TEST(Container, ReadOnlyFileRefusesChanges) {
  MemoryFileSystem system;
  createSmallCatalog(system);
  system.readOnly = true;
  const auto file = newContainer(system);
  ASSERT_EQ(file->openPath(kPath, nullptr), S_OK);
  EXPECT_EQ(firstByteOf(file->container(), 1, 0), 1);
  EXPECT_EQ(errorOf(file->deleteLogicalFile(1)), 2006);
}

int32_t filesAfterPowerCut(MemoryFileSystem& system) {
  MemoryFileSystem survivor;
  // The generator starts from its default seed, and the survivor is a separate file system, so the
  // running container can go on after the question. The count includes the free-page list, which
  // makes it 2 for the small catalog.
  std::mt19937 random;
  system.cutPower(MemoryFileSystem::Loss::kNone, random, survivor);
  return Container::open({&survivor, nullptr}, ContainerKind::kCatalog, kPath)->fileCount();
}

TEST(Container, DelayedSavingCommitsAtIdleButNotInsideAWriteAccess) {
  MemoryFileSystem system;
  createSmallCatalog(system);
  const auto file = newContainer(system);
  ASSERT_EQ(file->openPath(kPath, nullptr), S_OK);
  file->setSaveMode(SaveMode::kLater);
  file->beginWrite();
  file->deleteLogicalFile(1);
  file->idle();
  // Still 2: the deletion is part of an open write access, and saving half of one could leave an
  // inconsistent catalog.
  EXPECT_EQ(filesAfterPowerCut(system), 2);
  file->endWrite();
  file->idle();
  EXPECT_EQ(filesAfterPowerCut(system), 1);
}

TEST(Container, ChangesInARowAreSavedWithTheNextOne) {
  MemoryFileSystem system;
  createSmallCatalog(system);
  const auto file = newContainer(system);
  ASSERT_EQ(file->openPath(kPath, nullptr), S_OK);
  file->setSaveMode(SaveMode::kAtOnce);
  const auto addFile = [&] {
    int32_t number = 0;
    file->beginWrite();
    EXPECT_EQ(file->createLogicalFile(&number, nullptr), S_OK);
    EXPECT_EQ(file->endWrite(), S_OK);
  };
  const auto before = filesAfterPowerCut(system);
  {
    const SavingLater together(file);
    addFile();
    // The write access of the other thread commits at its end, and as a commit takes in what has
    // been changed so far, the first file is saved along with the second.
    std::jthread(addFile).join();
    EXPECT_EQ(filesAfterPowerCut(system), before + 2) << "another thread does not wait";
    addFile();
  }
  // An empty write access is enough to save the third file, which was held back inside the scope.
  file->beginWrite();
  file->endWrite();
  EXPECT_EQ(filesAfterPowerCut(system), before + 3);
}

TEST(Container, SmallCommitsLetTheJournalGrowBeforeItIsCopied) {
  MemoryFileSystem system;
  system.tracksSyncs = false;
  createSmallCatalog(system);
  const auto file = newContainer(system);
  ASSERT_EQ(file->openPath(kPath, nullptr), S_OK);
  file->setSaveMode(SaveMode::kAtOnce);
  system.bytesWritten = 0;
  constexpr int kCommits = 600;
  std::vector<uint8_t> pages(2 * kPageSize);
  for (int commit = 0; commit < kCommits; ++commit) {
    std::ranges::fill(pages, static_cast<uint8_t>(commit));
    file->beginWrite();
    {
      const Container::Change change(file->container());
      LogicalFile(file->container(), 1).write(0, pages);
    }
    EXPECT_EQ(file->endWrite(), S_OK);
  }
  // The data of 600 commits may cost a tenth more for everything else. Copying the pages into the
  // catalog after each commit would about double the amount.
  EXPECT_LT(system.bytesWritten, 1.1 * kCommits * pages.size());
}

TEST(Container, DelayedSavingCommitsByItself) {
  MemoryFileSystem system;
  createSmallCatalog(system);
  // Declared before the file and so destroyed after it, since closing the container may still
  // write and call the hook that uses the semaphore.
  std::counting_semaphore<> writes(0);
  const auto file = newContainer(system);
  ASSERT_EQ(file->openPath(kPath, nullptr), S_OK);
  file->setSaveMode(SaveMode::kLater);
  system.beforeCall = [&](bool changes) { writes.release(changes ? 1 : 0); };
  file->beginWrite();
  file->deleteLogicalFile(1);
  file->endWrite();
  // Neither idle() nor commit() is called, so a write has to come from the container's own delayed
  // saving. The long limit matters only when it fails.
  EXPECT_TRUE(writes.try_acquire_for(std::chrono::minutes(1)));
}

}  // namespace
}  // namespace storage::testing
