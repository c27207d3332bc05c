// Opens, reads, changes and repairs a catalog container in which the input has overwritten bytes.
// Each four bytes of input are a page, an offset in it and a value.
#include "engine/storage/index/number_index.h"
#include "engine/storage/master/master_table.h"
#include "engine/storage/storage_test_support.h"
#include "engine/storage/table_files/table_record_files.h"
#include "tests/support/test_runtime.h"

using namespace storage;
using namespace storage::testing;

namespace {

constexpr char kPath[] = "fuzz.kcf";
constexpr char16_t kTable[] = u"AssetRecords";
constexpr int32_t kRecords = 700;

void useTable(CPhysicalFile* file, CDBMasterTable* master, bool repair) {
  CTableRecordFiles files(file, master, kTable);
  CInterfacePtr<IRecordFile> records;
  CInterfacePtr<IStringIndex> index;
  if (!files.openFiles(false, nullptr) || !files.getRecordFile(records.out()) || !files.getStringIndex(index.out()))
    return;
  if (repair) records->checkAndRepair(nullptr);
  Pack record = Pack::record();
  for (int32_t id = 0; id < kRecords; id += repair ? 13 : 1) {
    if (SUCCEEDED(records->readRecord(id, &record))) {
      records->deleteRecord(id, false, nullptr);
      index->removeValue(CXString(id).view(), id);
    } else {
      records->addRecord(id, record.view());
      index->addValue(CXString(id).view(), id);
    }
  }
  if (repair) records->compact(nullptr);
}

MemoryFileSystem::Content soundCatalog() {
  MemoryFileSystem system;
  const auto file = newContainer(system);
  file->createPath(kPath);
  const auto master = makeObject<CDBMasterTable>(file);
  master->records().create();
  master->createTable(kTable);
  useTable(file, master, false);
  file->close(false);
  return system.content(kPath);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  const ErrorSilencer expected;
  static const MemoryFileSystem::Content sound = soundCatalog();
  MemoryFileSystem system;
  MemoryFileSystem::Content& bytes = system.content(kPath) = sound;
  for (size_t at = 0; at + 4 <= size; at += 4) {
    bytes[(size_t{data[at]} * kPageSize + load<uint16_t>(data + at + 1) % kPageSize) % bytes.size()] = data[at + 3];
  }

  const auto file = newContainer(system);
  const auto master = makeObject<CDBMasterTable>(file);
  if (FAILED(file->openPath(kPath, nullptr)) || !master->records().open(nullptr)) return 0;
  useTable(file, master, false);
  file->checkAndRepair();
  master->records().repair();
  useTable(file, master, true);
  file->compact();
  return 0;
}
