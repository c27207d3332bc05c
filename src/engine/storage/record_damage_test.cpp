// Changes that meet a damaged block in a record file, or a disk that fails.
#include <gtest/gtest.h>

#include "base/pack/pack.h"
#include "engine/storage/records/record_file.h"
#include "engine/storage/storage_test_support.h"
#include "tests/support/results.h"

namespace storage::testing {
namespace {

constexpr char kPath[] = "catalog.kcf";
constexpr int32_t kRecords = 40, kVictim = 7;
constexpr size_t kStateAt = 4, kIDAt = 12, kLengthAt = 16;

Pack recordOf(int32_t id) { return Pack::of("Byte"_fcc, std::vector<uint8_t>(200, static_cast<uint8_t>(id))); }

bool hasRecord(CRecordFile& records, int32_t id) {
  const ErrorSilencer mayBeMissing;
  Pack record;
  return SUCCEEDED(records.readRecord(id, &record)) && std::ranges::equal(record.bytes(), recordOf(id).bytes());
}

class RecordDamage : public ::testing::Test {
 protected:
  void SetUp() override {
    const auto file = newContainer(system);
    const auto records = makeObject<CRecordFile>();
    ASSERT_EQ(file->createPath(kPath), S_OK);
    ASSERT_EQ(records->create(file, &number), S_OK);
    for (int32_t id = 1; id <= kRecords; ++id) ASSERT_EQ(records->addRecord(id, recordOf(id).view()), S_OK);
  }

  /// Where the header of the victim's block lies in the file.
  uint8_t* victim() {
    MemoryFileSystem::Content& content = system.content(kPath);
    const auto length = static_cast<uint32_t>(recordOf(kVictim).bytes().size());
    for (size_t at = kPageSize; at + kLengthAt + sizeof length <= content.size(); ++at) {
      const auto word = [&](size_t offset) { return load<uint32_t>(&content[at + offset]); };
      if (word(0) % kPageSize == at % kPageSize && word(kIDAt) == kVictim && word(kLengthAt) == length) {
        return &content[at];
      }
    }
    throw std::logic_error("no such block");
  }

  void openRecords() {
    ASSERT_EQ(file->openPath(kPath, nullptr), S_OK);
    ASSERT_EQ(records->open(file, number), S_OK);
  }

  MemoryFileSystem system;
  CInterfacePtr<CPhysicalFile> file = newContainer(system);
  CInterfacePtr<CRecordFile> records = makeObject<CRecordFile>();
  int32_t number = 0;
};

TEST_F(RecordDamage, DeletingOrReplacingTheRecordSparesItsNeighbours) {
  const MemoryFileSystem::Content sound = system.content(kPath);
  for (const size_t damagedWord : {kStateAt, kIDAt, kLengthAt}) {
    for (const bool replaces : {false, true}) {
      SCOPED_TRACE(::testing::Message() << damagedWord << replaces);
      records = nullptr;
      file->close(false);
      system.content(kPath) = sound;
      victim()[damagedWord] ^= 1;
      file = newContainer(system);
      records = makeObject<CRecordFile>();
      openRecords();
      EXPECT_EQ(replaces ? records->writeRecord(kVictim, recordOf(kVictim).view())
                         : records->deleteRecord(kVictim, true, nullptr),
                S_OK);
      bool marked = false;
      file->getMarkFlag(&marked);
      EXPECT_TRUE(marked);
      for (int32_t id = kRecords + 1; id <= 2 * kRecords; ++id) {
        ASSERT_EQ(records->addRecord(id, recordOf(id).view()), S_OK);
      }
      for (const bool afterRepair : {false, true}) {
        if (afterRepair) {
          ASSERT_EQ(records->checkAndRepair(nullptr), S_OK);
        }
        for (int32_t id = 1; id <= 2 * kRecords; ++id) {
          EXPECT_EQ(hasRecord(*records, id), id != kVictim || replaces) << id;
        }
      }
    }
  }
}

TEST_F(RecordDamage, ARecordWhoseChangeWasBrokenOffIsNotTakenForDeleted) {
  const Pack longer = Pack::of("Byte"_fcc, std::vector<uint8_t>(300));
  int unreadable = 0;
  bool isBrokenOff = true;
  for (int call = 1; isBrokenOff; ++call) {
    SCOPED_TRACE(call);
    records = makeObject<CRecordFile>();
    file->close(false);
    file = newContainer(system);
    openRecords();
    {
      const ErrorSilencer mayFail;
      system.beforeCall = [left = call](bool) mutable { require(--left > 0, Fault::kWriteFailed); };
      isBrokenOff = FAILED(records->writeRecord(kVictim, longer.view()));
      system.beforeCall = [](bool) {};
    }
    Pack record;
    const auto read = [&] { return records->readRecord(kVictim, &record); };
    if (SUCCEEDED(read())) continue;
    ++unreadable;
    EXPECT_FAILS(read(), Fault::kReadFailed);
  }
  EXPECT_GT(unreadable, 0);
}

TEST_F(RecordDamage, CompactionWorksInWholePortions) {
  ASSERT_EQ(file->openPath(kPath, nullptr), S_OK);
  ASSERT_EQ(records->open(file, number), S_OK);
  for (int32_t id = 2; id <= kRecords; id += 2) ASSERT_EQ(records->deleteRecord(id, false, nullptr), S_OK);
  ASSERT_EQ(records->compact(nullptr), S_OK);
  int64_t reclaimable = -1;
  records->getReclaimableSize(&reclaimable);
  EXPECT_EQ(reclaimable, 0);
  for (const bool afterRepair : {false, true}) {
    if (afterRepair) {
      ASSERT_EQ(records->checkAndRepair(nullptr), S_OK);
    }
    for (int32_t id = 1; id <= kRecords; ++id) EXPECT_EQ(hasRecord(*records, id), id % 2 == 1) << id;
  }
}

}  // namespace
}  // namespace storage::testing
