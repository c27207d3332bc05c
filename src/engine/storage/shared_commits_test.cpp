// Several threads that change one catalog, each of which waits until its change is on the disk.
#include <gtest/gtest.h>

#include <thread>

#include "engine/storage/storage_test_support.h"
#include "tests/support/temp_folder.h"

namespace storage::testing {
namespace {

/// As fast as an ordinary hard disk.
class SlowDisk final : public FileSystem {
 public:
  std::unique_ptr<File> open(const std::string& path, OpenMode mode) override {
    return std::make_unique<SlowFile>(disk_.open(path, mode), syncs);
  }
  std::unique_ptr<File> peek(const std::string& path) override { return disk_.peek(path); }
  std::unique_ptr<File> createTemporary(std::string& path) override { return disk_.createTemporary(path); }
  bool exists(const std::string& path) override { return disk_.exists(path); }
  void remove(const std::string& path) override { disk_.remove(path); }
  void rename(const std::string& from, const std::string& to) override { disk_.rename(from, to); }
  std::vector<Entry> listFolderOf(const std::string& path) override { return disk_.listFolderOf(path); }

  std::atomic<int> syncs = 0;

 private:
  class SlowFile final : public File {
   public:
    SlowFile(std::unique_ptr<File> file, std::atomic<int>& syncs) : file_(std::move(file)), syncs_(syncs) {}

    bool isWritable() const override { return file_->isWritable(); }
    uint64_t size() override { return file_->size(); }
    void read(uint64_t offset, MutableBytes bytes) override { file_->read(offset, bytes); }
    void write(uint64_t offset, Bytes bytes) override { file_->write(offset, bytes); }
    void resize(uint64_t size) override { file_->resize(size); }
    void sync() override {
      ++syncs_;
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    uint64_t identity() override { return file_->identity(); }
    std::string path() override { return file_->path(); }
    uint64_t freeSpace() override { return file_->freeSpace(); }

   private:
    const std::unique_ptr<File> file_;
    std::atomic<int>& syncs_;
  };

  FileSystem& disk_ = posixFileSystem();
};

TEST(SharedCommits, TakeTheTimeOfFew) {
  constexpr int kWriters = 8;
  constexpr int kChanges = 10;
  const TempFolder folder;
  const std::string path = folder / "Test.kcf";
  SlowDisk disk;
  const auto file = newContainer(disk);
  ASSERT_EQ(file->createPath(path), S_OK);
  const int before = disk.syncs;
  {
    std::vector<std::jthread> writers;
    for (int writer = 0; writer < kWriters; ++writer) {
      writers.emplace_back([&] {
        for (int change = 0; change < kChanges; ++change) {
          int32_t number = 0;
          file->beginWrite();
          EXPECT_EQ(file->createLogicalFile(&number, nullptr), S_OK);
          EXPECT_EQ(file->endWrite(), S_OK);
        }
      });
    }
  }
  EXPECT_LT(disk.syncs - before, kWriters * kChanges);
}

}  // namespace
}  // namespace storage::testing
