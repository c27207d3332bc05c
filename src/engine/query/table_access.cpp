#include "engine/query/table_access.h"

#include <algorithm>

#include "base/values/value_objects.h"
#include "engine/storage/index/id_lists.h"
#include "engine/storage/records/intact_record.h"
#include "engine/table_files/table_record_files.h"

using namespace storage;

namespace query {

namespace {

/// So many entries are read as quickly as one is searched for among them.
constexpr int32_t kReadAtOnce = 64;

template <typename Find>
IDSet keepFound(IDSet ids, const Find& find) {
  std::erase_if(ids, [&](int32_t id) {
    bool found = false;
    check(find(id, &found));
    return !found;
  });
  return ids;
}

CInterfacePtr<IRecord> recordOf(IPack* values) {
  CInterfacePtr<IRecord> record = newRecord();
  check(record && SUCCEEDED(record->setValuesPack(values)));
  return record;
}

}  // namespace

CInterfacePtr<IRecordFile> recordFileOf(const QueriedTable& table) {
  CInterfacePtr<IRecordFile> file;
  if (table.recordFiles.hasRecordFile()) check(table.recordFiles.getRecordFile(file.out()));
  return file;
}

IDSet allRecords(const QueriedTable& table) {
  const auto file = recordFileOf(table);
  if (file && table.among) {
    return keepFound(*table.among, [&](int32_t id, bool* found) { return file->findRecord(id, found, nullptr); });
  }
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
  return recordOf(values);
}

CInterfacePtr<IRecord> readRecordIfIntact(const QueriedTable& table, int32_t id) {
  const auto file = recordFileOf(table);
  CInterfacePtr<IPack> values;
  if (file) check(readIfIntact(*file, id, values.out()));
  return values ? recordOf(values) : nullptr;
}

bool hasValue(IRecord* record, int32_t field) {
  bool present = false;
  check(record->hasValue(field, &present));
  return present;
}

IDSet recordsIn(const QueriedTable& table, ISortedIndex* index, const Ranges& ranges, const PlaceOf& placeOf) {
  if (!table.among) return recordsIn(index, ranges);
  const auto isLong = [](const IndexRange& range) { return !range.hasOneKey && range.size() > kReadAtOnce; };
  if (placeOf && std::ranges::any_of(ranges, isLong)) {
    IDSet held = *table.among;
    std::erase_if(held, [&](int32_t id) {
      const int32_t place = placeOf(id);
      return std::ranges::none_of(ranges,
                                  [&](const IndexRange& range) { return place >= range.first && place < range.end; });
    });
    return held;
  }
  std::vector<int32_t> found;
  Ranges others;
  for (const IndexRange& range : ranges) {
    if (range.hasOneKey && range.size() > kReadAtOnce) {
      std::ranges::copy_if(*table.among, std::back_inserter(found),
                           [&](int32_t id) { return holdsRecord(index, range, id); });
    } else {
      others.push_back(range);
    }
  }
  return unionOf(toSet(std::move(found)), recordsIn(index, others));
}

IDSet indexedRecords(const QueriedTable& table, ISortedIndex* index, const PlaceOf& placeOf) {
  CInterfacePtr<IIDList> listed;
  if (const auto texts = queryInterface<IStringIndex>(index)) check(texts->getHasValueList(listed.out(), nullptr));
  if (!listed) return recordsIn(table, index, {wholeIndex(index)}, placeOf);
  if (!table.among) return readList(listed.get());
  return keepFound(*table.among, [&](int32_t id, bool* found) { return listed->findID(id, found, nullptr); });
}

}  // namespace query
