// Opens, reads, changes and repairs a catalog container in which the input has overwritten bytes.
// The first byte of the input chooses the container's format, and every further four are an `Edit`.
#include <numeric>

#include "engine/storage/index/number_index.h"
#include "engine/storage/master/master_table.h"
#include "engine/storage/storage_test_support.h"
#include "engine/table_files/table_record_files.h"
#include "fuzz/fuzz_target.h"
#include "interfaces/values/id_list.h"
#include "tests/support/test_runtime.h"

using namespace storage;
using namespace storage::testing;

namespace {

using Content = MemoryFileSystem::Content;

constexpr char kPath[] = "fuzz.kcf";
constexpr char kJournalPath[] = "fuzz.kcf-journal";
constexpr char16_t kTable[] = u"AssetRecords";
constexpr size_t kCacheBytes = 1 << 20;
constexpr ContainerFormat kFormats[] = {{}, {.foreignByteOrder = true}, {.version = kCurrentFormatVersion - 1}};
constexpr size_t kMostEdits = 12;

/// Enough for trees of two levels, whose leaves are full.
constexpr int32_t kRecords = 450;
/// A run touches only every so many, as its time is better spent on more runs.
constexpr int32_t kStride = 75;

struct Edit {
  uint8_t block;  ///< Among those that hold anything.
  uint8_t value;
  uint16_t offset : 12;
  uint16_t inHeader : 1;  ///< The offset is cut to the first bytes, on which most depends.
  uint16_t breaksChecksum : 1;
};

/// Deletes the records that are there and adds those that are not.
void useTable(CPhysicalFile* file, CDBMasterTable* master, IIntegerIndex* numbers, int32_t stride, bool repair) {
  CTableRecordFiles files(file, master, kTable);
  CInterfacePtr<IRecordFile> records;
  CInterfacePtr<IStringIndex> names;
  if (!files.openFiles(false, nullptr) || !files.getRecordFile(records.out()) || !files.getStringIndex(names.out()))
    return;
  if (repair) records->checkAndRepair(nullptr);
  records->setRecordRecovery(1);
  for (int32_t id = 0; id < kRecords; id += stride) {
    const CXString name = CXString(id) + u" is a name";
    if (Pack record; SUCCEEDED(records->readRecord(id, &record))) {
      records->deleteRecord(id, id % 2 == 0, nullptr);
      names->removeValue(name.view(), id);
      numbers->removeValue(id << 20, id);
    } else {
      records->addRecord(id, Pack::record().view());
      names->addValue(name.view(), id);
      numbers->addValue(id << 20, id);
    }
  }
  if (stride != kStride) return;

  std::array<int32_t, kRecords> ids;
  int32_t count = 0;
  bool found = false;
  CInterfacePtr<IIDList> related;
  records->getRecordIDs(0, kRecords, ids.data(), &count);
  names->readRecordIds(0, &(count = kRecords), ids.data());
  numbers->readRecordIds(0, &(count = kRecords), ids.data());
  records->takeBackRecord(&found, ids.data(), related.out());
  if (repair) records->compact(nullptr);
}

class Sample {
 public:
  explicit Sample(const ContainerFormat& format) {
    MemoryFileSystem system;
    const auto file = newContainer(system, kCacheBytes);
    file->createPath(kPath, format);
    file->suspendCommit();
    const auto master = makeObject<CDBMasterTable>(file);
    const auto numbers = makeObject<CIntegerIndex>();
    master->records().create();
    master->createTable(kTable);
    numbers->createIndex(file, &numberIndex_);
    useTable(file, master, numbers, 1, false);
    useTable(file, master, numbers, 2 * kStride - 1, false);
    order_ = file->container().byteOrder();
    sumsBytes_ = format.version < kCurrentFormatVersion;
    file->close(false);

    bytes_ = system.content(kPath);
    for (size_t at = 0; at < bytes_.size(); at += kBlockSize) {
      if (std::ranges::any_of(Bytes(bytes_).subspan(at, kBlockSize), std::identity())) usedBlocks_.push_back(at);
    }
  }

  int32_t numberIndex() const { return numberIndex_; }
  size_t usedBlocks() const { return usedBlocks_.size(); }

  /// As a forger would, most edits renew the checksum that covers them.
  void copyEdited(Bytes edits, Content& bytes) const {
    constexpr size_t kHeaderBytes = 64;
    bytes = bytes_;
    for (size_t index = 0; index < std::min(edits.size() / sizeof(Edit), kMostEdits); ++index) {
      Edit edit;
      std::memcpy(&edit, &edits[index * sizeof edit], sizeof edit);
      const size_t block = usedBlocks_[edit.block % usedBlocks_.size()];
      const size_t at = block + (edit.inHeader ? edit.offset % kHeaderBytes : edit.offset);
      bytes[at] = edit.value;
      if (edit.breaksChecksum) continue;
      if (load<uint32_t>(&bytes_[block]) == nodeChecksum(&bytes_[block])) {
        store(&bytes[block], nodeChecksum(&bytes[block]));
      } else {
        renewRecordChecksum(MutableBytes(bytes).subspan(at - at % kPageSize, kPageSize), at % kPageSize);
      }
    }
  }

 private:
  static uint32_t nodeChecksum(const uint8_t* block) {
    return checksum(Bytes(block, kBlockSize).subspan(sizeof(uint32_t)));
  }

  /// Each record file of the sample fits into one page.
  void renewRecordChecksum(MutableBytes page, size_t edited) const {
    constexpr size_t kChecksumAt = 8, kIDAt = 12, kLengthAt = 16, kHeader = 20;
    const auto word = [&](size_t at) { return load<uint32_t>(&page[at], order_); };
    for (size_t at = kHeader; at + kHeader <= page.size() && word(at) == at;) {
      const size_t end = at + kHeader + word(at + kLengthAt);
      if (end > edited && end <= page.size()) {
        const Bytes data = page.first(end).subspan(at + kHeader);
        const uint32_t sum =
            sumsBytes_ ? std::accumulate(data.begin(), data.end(), 0U) : checksum(data, word(at + kIDAt));
        return store(&page[at + kChecksumAt], sum, order_);
      }
      at = end;
    }
  }

  Content bytes_;
  std::vector<size_t> usedBlocks_;
  int32_t numberIndex_ = 0;
  std::endian order_;
  bool sumsBytes_;
};

const std::vector<Sample>& samples() {
  const ErrorSilencer expected;
  static const std::vector<Sample> all(std::begin(kFormats), std::end(kFormats));
  return all;
}

}  // namespace

Inputs makeSeeds() {
  Inputs seeds;
  for (uint8_t format = 0; format < samples().size(); ++format) {
    for (uint8_t block = 0; block < samples()[format].usedBlocks(); ++block) {
      const Edit edit{.block = block, .value = 1, .offset = 24, .inHeader = 1};
      seeds.push_back({format});
      std::ranges::copy(bytesOfValue(edit), std::back_inserter(seeds.back()));
    }
  }
  return seeds;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size == 0) return 0;
  startTestRuntime();
  const ErrorSilencer expected;
  const Sample& sample = samples()[data[0] % samples().size()];
  static MemoryFileSystem system;  // Fresh memory for each run's file would take much of the time.
  system.tracksSyncs = false;
  system.remove(kJournalPath);
  sample.copyEdited({data + 1, size - 1}, system.content(kPath));

  const auto file = newContainer(system, kCacheBytes);
  const auto master = makeObject<CDBMasterTable>(file);
  const auto numbers = makeObject<CIntegerIndex>();
  if (FAILED(file->openPath(kPath, nullptr)) || !master->records().open(nullptr)) return 0;
  file->suspendCommit();
  numbers->openIndex(file, sample.numberIndex());
  useTable(file, master, numbers, kStride, false);

  // A repair takes many times as long as the rest.
  bool damaged = false;
  if (FAILED(file->getMarkFlag(&damaged)) || (!damaged && size % 8 != 0)) return 0;
  file->checkAndRepair();
  master->records().repair();
  useTable(file, master, numbers, kStride, true);
  file->compact();
  return 0;
}
