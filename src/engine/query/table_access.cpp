#include "engine/query/table_access.h"

#include "base/values/value_objects.h"
#include "engine/storage/index/id_lists.h"
#include "engine/table_files/table_record_files.h"

using namespace storage;

namespace query {

CInterfacePtr<IRecordFile> recordFileOf(const QueriedTable& table) {
  CInterfacePtr<IRecordFile> file;
  if (table.recordFiles.hasRecordFile()) check(table.recordFiles.getRecordFile(file.out()));
  return file;
}

IDSet allRecords(const QueriedTable& table) {
  const auto file = recordFileOf(table);
  int32_t count = 0;
  if (file) check(file->getRecordCount(&count));
  IDSet ids(count);
  if (count > 0) check(file->getRecordIDs(0, count, ids.data(), &count));
  ids.resize(count);
  return ids;
}

CInterfacePtr<IRecord> readRecord(const QueriedTable& table, int32_t id) {
  const auto file = recordFileOf(table);
  require(file != nullptr, Fault::kNotFound);
  CInterfacePtr<IPack> values;
  check(file->readRecord(id, values.out()));
  CInterfacePtr<IRecord> record = newRecord();
  check(record && SUCCEEDED(record->setValuesPack(values)));
  return record;
}

CInterfacePtr<IRecord> readRecordIfIntact(const QueriedTable& table, int32_t id) {
  CInterfacePtr<IRecord> record;
  guarded([&] { record = readRecord(table, id); });
  return record;
}

bool hasValue(IRecord* record, int32_t field) {
  bool present = false;
  check(record->hasValue(field, &present));
  return present;
}

IDSet indexedRecords(ISortedIndex* index) {
  CInterfacePtr<IIDList> listed;
  if (const auto texts = queryInterface<IStringIndex>(index)) check(texts->getHasValueList(listed.out(), nullptr));
  return listed ? readList(listed.get()) : recordsIn(index, {wholeIndex(index)});
}

}  // namespace query
