// A file can be replaced between the moment when it is opened and the one when it is locked.
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <filesystem>
#include <functional>

#include "engine/storage/io/journaled_file.h"
#include "engine/storage/io/storage_error.h"
#include "tests/support/failing_disk.h"
#include "tests/support/temp_folder.h"

namespace {

std::function<void()> beforeNextLock;

}  // namespace

/// Stands in for the C library's in this program.
extern "C" int flock(int descriptor, int operation) noexcept {
  if (const auto act = std::exchange(beforeNextLock, {})) act();
  return static_cast<int>(::syscall(SYS_flock, descriptor, operation));
}

namespace storage::testing {
namespace {

class LockedFile : public ::testing::Test {
 protected:
  std::string firstBytes(File& file) {
    std::string bytes(3, ' ');
    file.read(0, {reinterpret_cast<uint8_t*>(bytes.data()), bytes.size()});
    return bytes;
  }

  Fault faultOfOpening() {
    try {
      posixFileSystem().open(path_, OpenMode::kExisting);
    } catch (const StorageError& error) {
      return error.fault();
    }
    return Fault::kAlreadyReported;
  }

  const TempFolder folder_;
  const std::string path_ = folder_.write("catalog", "old");
};

TEST_F(LockedFile, IsTheOneThatThePathNamesByThen) {
  const std::string newer = folder_.write("newer", "new");
  beforeNextLock = [&] { std::filesystem::rename(newer, path_); };
  const auto file = posixFileSystem().open(path_, OpenMode::kExisting);
  EXPECT_EQ(firstBytes(*file), "new");
  EXPECT_EQ(faultOfOpening(), Fault::kFileInUse);
}

TEST_F(LockedFile, IsMissingOnceItWasRemovedUnlessItIsToBeCreated) {
  const auto removed = [&] { std::filesystem::remove(path_); };
  beforeNextLock = removed;
  EXPECT_EQ(faultOfOpening(), Fault::kFileNotFound);
  folder_.write("catalog", "old");
  beforeNextLock = removed;
  const auto file = posixFileSystem().open(path_, OpenMode::kCreate);
  EXPECT_TRUE(std::filesystem::exists(path_));
  EXPECT_EQ(faultOfOpening(), Fault::kFileInUse);
}

// Others would be taken for damage, or for a missing file.
TEST_F(LockedFile, FailsToReadWhateverReasonTheDiskGives) {
  const auto file = posixFileSystem().open(path_, OpenMode::kExisting);
  for (const int reason : {EACCES, ENOENT, EAGAIN, ENOMEM}) {
    const FailingDisk disk(path_, FailingDisk::Fails::kReading, 1, false, reason);
    try {
      firstBytes(*file);
      ADD_FAILURE() << reason;
    } catch (const StorageError& error) {
      EXPECT_EQ(error.fault(), Fault::kReadFailed) << reason;
    }
  }
}

// Most file systems give the next file the inode number of the one that was removed.
TEST_F(LockedFile, KeepsAnIdentityThatNoLaterOneGets) {
  const auto identityOf = [](const std::string& path) { return posixFileSystem().peek(path)->identity(); };
  const uint64_t identity = identityOf(path_);
  const std::string renamed = folder_ / "renamed";
  std::filesystem::rename(path_, renamed);
  EXPECT_EQ(identityOf(renamed), identity);
  std::filesystem::remove(renamed);
  std::this_thread::sleep_for(std::chrono::milliseconds(20));  // longer than the steps of the file system's clock
  EXPECT_TRUE(identity == 0 || identityOf(folder_.write("catalog", "new")) != identity);
}

TEST_F(LockedFile, StaysClosedWhileNobodyCanTellWhetherItHasAJournal) {
  const std::string journal = JournaledFile::journalPath(path_);
  std::filesystem::create_symlink(journal, journal);  // which answers no question
  EXPECT_THROW(JournaledFile(posixFileSystem(), path_, OpenMode::kExisting), StorageError);
  std::filesystem::remove(journal);
  EXPECT_NO_THROW(JournaledFile(posixFileSystem(), path_, OpenMode::kExisting));
}

// After a crash the file may have got another name, and its journal not.
TEST_F(LockedFile, StaysClosedWhileItsFolderCannotBeSearchedForItsJournal) {
  // A sanitizer needs descriptors of its own for each type that it sees for the first time.
  EXPECT_THROW(JournaledFile(posixFileSystem(), path_ + ".none", OpenMode::kExisting), StorageError);
  EXPECT_NO_THROW(JournaledFile(posixFileSystem(), path_, OpenMode::kExisting));
  rlimit usual{};
  ASSERT_EQ(::getrlimit(RLIMIT_NOFILE, &usual), 0);
  const int next = ::dup(STDERR_FILENO);
  ::close(next);
  const rlimit onlyOneMore{static_cast<rlim_t>(next) + 1, usual.rlim_max};
  ASSERT_EQ(::setrlimit(RLIMIT_NOFILE, &onlyOneMore), 0);
  EXPECT_THROW(JournaledFile(posixFileSystem(), path_, OpenMode::kExisting), StorageError);
  ::setrlimit(RLIMIT_NOFILE, &usual);
  EXPECT_NO_THROW(JournaledFile(posixFileSystem(), path_, OpenMode::kExisting));
}

}  // namespace
}  // namespace storage::testing
