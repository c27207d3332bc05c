// Other people and programs use the files of catalogs too: they open them after a crash, copy them, and put copies
// back.
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <functional>
#include <random>
#include <thread>

#include "base/text/cxstring.h"
#include "base/values/value_objects.h"
#include "engine/storage/container/logical_file.h"
#include "engine/storage/index/string_index.h"
#include "engine/storage/storage_test_support.h"
#include "tests/support/temp_folder.h"

namespace storage::testing {
namespace {

constexpr char kPath[] = "catalog.kcf", kCopy[] = "copy.kcf";
/// The first byte of each page of logical file 1.
using Values = std::array<uint8_t, 6>;
constexpr Values kNewValues{1, 2, 3, 4, 5, 6};

std::unique_ptr<Container> open(FileSystem& system, const std::string& path = kPath) {
  return Container::open({.fileSystem = &system}, ContainerKind::kCatalog, path);
}

void set(Container& container, uint64_t page, uint8_t value) {
  const Container::Change change(container);
  LogicalFile(container, 1).write(page * kPageSize, {&value, 1});
}

void save(Container& container, uint64_t page, uint8_t value) {
  set(container, page, value);
  container.commit();
}

void create(FileSystem& system, const std::string& path = kPath) {
  const auto container = Container::create({.fileSystem = &system}, ContainerKind::kCatalog, path);
  container->createFile();
  for (size_t page = 0; page < kNewValues.size(); ++page) set(*container, page, kNewValues[page]);
  container->close();
}

Values valuesIn(Container& container) {
  Values values{};
  for (size_t page = 0; page < values.size(); ++page) {
    LogicalFile(container, 1).read(page * kPageSize, {&values[page], 1});
  }
  return values;
}

/// Also shows what a power cut before each change that opening makes would leave.
void openWithPowerCuts(MemoryFileSystem& system, const std::function<void(MemoryFileSystem& survivor)>& check) {
  system.beforeCall = [&, cuts = 0](bool changes) mutable {
    if (!changes || ::testing::Test::HasFailure()) return;
    SCOPED_TRACE(++cuts);
    std::mt19937 random;
    MemoryFileSystem survivor;
    system.cutPower(MemoryFileSystem::Loss::kNone, random, survivor);
    check(survivor);
  };
  open(system);
}

TEST(SharedFiles, ACopyThatWasChangedAsOftenDoesNotGetTheJournalOfACrashedCatalog) {
  MemoryFileSystem system;
  create(system);
  system.content(kCopy) = system.content(kPath);
  for (const auto& [path, value] : {std::pair(kPath, 50), std::pair(kCopy, 60)}) {
    const auto container = open(system, path);
    save(*container, 0, static_cast<uint8_t>(value));
    container->close();
  }
  auto container = open(system);
  save(*container, 2, 51);
  container.reset();  // as a crash would
  system.rename(kCopy, kPath);
  EXPECT_EQ(valuesIn(*open(system)), (Values{60, 2, 3, 4, 5, 6}));
}

// Both copies have grown by as much, so that their first sectors are equal.
TEST(SharedFiles, APowerCutWhileARenamedCopyIsRecoveredDoesNotGiveItTheJournalUnderItsNewName) {
  MemoryFileSystem system;
  create(system);
  system.content(kCopy) = system.content(kPath);
  system.open(kCopy, OpenMode::kExisting)->sync();
  for (const auto& [path, page] : {std::pair(kPath, 2), std::pair(kCopy, 0)}) {
    const auto container = open(system, path);  // which ends as by a crash
    container->resizeFile(1, 7);
    save(*container, page, 50);
  }
  system.rename(kCopy, kPath);
  openWithPowerCuts(system, [](MemoryFileSystem& survivor) {
    EXPECT_EQ(valuesIn(*open(survivor)), (Values{50, 2, 3, 4, 5, 6}));
  });
}

// The lengths of a logical file before and after differ in one bit.
TEST(SharedFiles, WhatIsLeftOfARecoveryDoesNotTurnTheRecoveredFileBack) {
  MemoryFileSystem system;
  create(system);
  auto container = open(system);
  ASSERT_GT(container->freeBytes(), 0);
  container->resizeFile(1, 7);
  save(*container, 6, 7);
  container.reset();  // as a crash would
  openWithPowerCuts(system, [](MemoryFileSystem& survivor) {
    const auto survived = open(survivor);
    EXPECT_FALSE(survived->isDamaged());
    EXPECT_EQ(survived->pagesOf(1), 7);
  });
}

TEST(SharedFiles, ACrashedCatalogOpensForThoseWhoMayOnlyReadItsJournal) {
  const std::string journal = JournaledFile::journalPath(kPath);
  MemoryFileSystem system;
  create(system);

  auto container = open(system);
  save(*container, 0, 7);
  container.reset();  // as a crash would
  system.readOnlyPath = journal;
  container = open(system);
  EXPECT_EQ(valuesIn(*container)[0], 7);
  EXPECT_FALSE(system.exists(journal));
  system.readOnlyPath.clear();
  save(*container, 0, 8);
}

TEST(SharedFiles, AJournalIsForThoseWhoMayUseTheCatalog) {
  const TempFolder folder;
  const std::string path = folder / kPath, journal = JournaledFile::journalPath(path);
  create(posixFileSystem(), path);
  const mode_t mask = ::umask(022);
  for (const mode_t mode : {0660, 0600, 0644}) {
    ASSERT_EQ(::chmod(path.c_str(), mode), 0);
    const auto container = open(posixFileSystem(), path);
    save(*container, 0, 7);
    struct stat status {};
    EXPECT_EQ(::stat(journal.c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, mode);
    container->close();
  }
  ::umask(mask);
}

TEST(SharedFiles, TheFileAloneIsCompleteSoonAfterTheLastChange) {
  for (const SaveMode mode : {SaveMode::kLater, SaveMode::kAtOnce}) {
    MemoryFileSystem system;
    create(system);
    const auto file = newContainer(system);
    ASSERT_EQ(file->openPath(kPath, nullptr), S_OK);
    file->setSaveMode(mode);
    file->beginWrite();
    set(file->container(), 0, 7);
    file->endWrite();
    ASSERT_EQ(file->commit(), S_OK);
    for (int wait = 0; wait < 600 && !file->container().isCompleteAlone(); ++wait) {
      std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    MemoryFileSystem elsewhere;
    elsewhere.content(kPath) = system.content(kPath);
    EXPECT_EQ(valuesIn(*open(elsewhere))[0], 7);
  }
}

TEST(SharedFiles, ABackupThatIsPutBackWhileTheCatalogIsOpenStaysAsItIs) {
  const TempFolder folder;
  const std::string path = folder / kPath, backup = folder / kCopy, rescued = folder / "rescued.kcf";
  enum class Way { kOverwritten, kReplaced, kDeleted };
  for (const Way way : {Way::kOverwritten, Way::kReplaced, Way::kDeleted}) {
    for (const bool changesBefore : {false, true}) {
      SCOPED_TRACE(::testing::Message() << static_cast<int>(way) << changesBefore);
      std::filesystem::remove(path);
      create(posixFileSystem(), path);
      const auto file = newContainer(posixFileSystem());
      ASSERT_EQ(file->openPath(path, nullptr), S_OK);
      file->setSaveMode(SaveMode::kLater);
      ASSERT_EQ(file->writeFullBackup(newFileRef(CXString(backup)), nullptr), S_OK);
      if (changesBefore) save(file->container(), 1, 7);
      if (way == Way::kOverwritten) {
        std::filesystem::copy_file(backup, path, std::filesystem::copy_options::overwrite_existing);
      } else {
        std::filesystem::remove(path);
        if (way == Way::kReplaced) std::filesystem::rename(backup, path);
      }

      file->beginWrite();
      set(file->container(), 0, 8);
      const Fault expected = way == Way::kOverwritten ? Fault::kOverwritten : Fault::kFileDeleted;
      EXPECT_EQ(errorOf(file->endWrite()), static_cast<int32_t>(expected)) << "not only when it is closed";
      const bool isRescued = errorOf(file->writeFullBackup(newFileRef(CXString(rescued)), nullptr)) == 0;
      EXPECT_EQ(isRescued, way != Way::kOverwritten);
      if (isRescued) {
        EXPECT_EQ(valuesIn(*open(posixFileSystem(), rescued)),
                  (Values{8, changesBefore ? uint8_t{7} : uint8_t{2}, 3, 4, 5, 6}));
      }
      EXPECT_EQ(errorOf(file->close(false)), static_cast<int32_t>(expected));
      if (way != Way::kDeleted) {
        EXPECT_EQ(valuesIn(*open(posixFileSystem(), path)), kNewValues);
      }
    }
  }
}

// Its journal began with just what the copy holds.
TEST(SharedFiles, ACopyThatReplacesTheOpenCatalogDoesNotGetItsChangesLater) {
  const TempFolder folder;
  const std::string path = folder / kPath, copy = folder / kCopy;
  create(posixFileSystem(), path);
  std::filesystem::copy_file(path, copy);
  const auto container = open(posixFileSystem(), path);
  save(*container, 0, 7);
  std::filesystem::rename(copy, path);
  EXPECT_THROW(save(*container, 1, 8), StorageError);
  EXPECT_THROW(container->close(), StorageError);
  EXPECT_EQ(valuesIn(*open(posixFileSystem(), path)), kNewValues);
}

TEST(SharedFiles, AChangeThatNeedsRoomDoesNotCutABackupThatWasPutBack) {
  MemoryFileSystem system;
  create(system, kCopy);
  auto container = open(system, kCopy);
  container->resizeFile(1, 60);
  container->close();
  create(system);
  container = open(system);
  save(*container, 0, 7);
  const MemoryFileSystem::Content backup = system.content(kPath) = system.content(kCopy);
  EXPECT_EQ(faultOf([&] { container->resizeFile(1, 30); }), Fault::kOverwritten);
  EXPECT_EQ(faultOf([&] { container->close(); }), Fault::kOverwritten);
  EXPECT_TRUE(system.content(kPath) == backup);
}

// That is when people want to make a backup on another one.
TEST(SharedFiles, ABackupNeedsNoRoomOnTheDiskOfTheCatalog) {
  MemoryFileSystem system;
  const auto file = newContainer(system);
  const auto index = makeObject<CStringIndex>();
  int32_t number = 0;
  ASSERT_TRUE(SUCCEEDED(file->createPath(kPath)) && SUCCEEDED(index->createIndex(file, &number)));
  std::mt19937 random(1);
  std::u16string word(20, u' ');
  for (int32_t record = 0; record < 3000; ++record) {
    std::ranges::generate(word, [&] { return static_cast<char16_t>(u'a' + random() % 26); });
    ASSERT_EQ(index->addWordSuffixes(word, record), S_OK);
  }
  ASSERT_EQ(file->commit(), S_OK);
  ASSERT_TRUE(file->container().hasDeferred());
  const uint64_t size = system.content(kPath).size();
  const uint64_t journalSize = system.content(JournaledFile::journalPath(kPath)).size();
  ASSERT_TRUE(file->container().backup(kCopy, {}));
  EXPECT_EQ(system.content(kPath).size(), size);
  EXPECT_EQ(system.content(JournaledFile::journalPath(kPath)).size(), journalSize);

  const auto copy = newContainer(system);
  const auto copiedIndex = makeObject<CStringIndex>();
  bool damaged = false;
  ASSERT_EQ(errorOf(copy->openPath(kCopy, &damaged)), 0);
  EXPECT_FALSE(damaged);
  ASSERT_EQ(errorOf(copiedIndex->openIndex(copy, number)), 0);
  int32_t entries = 0;
  EXPECT_EQ(copiedIndex->count(&entries), S_OK);
  EXPECT_EQ(entries, 3000 * 20);
}

TEST(SharedFiles, ScratchStorageNeedsNoRoomOnADisk) {
  std::string path = "/nowhere/scratch-XXXXXX";
  const auto file = posixFileSystem().createTemporary(path);
  EXPECT_GT(file->freeSpace(), 0);
  const std::array<uint8_t, 3> written{1, 2, 3};
  std::array<uint8_t, 3> read{};
  file->resize(kPageSize);
  file->write(100, written);
  file->read(100, read);
  EXPECT_EQ(read, written);
}

}  // namespace
}  // namespace storage::testing
