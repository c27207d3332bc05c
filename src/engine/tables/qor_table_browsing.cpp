// Loading and finding records.
#include "base/values/id_list_access.h"
#include "engine/storage/giving_way.h"
#include "engine/storage/records/intact_record.h"
#include "engine/tables/qor_table.h"
#include "engine/tables/record_dates.h"
#include "engine/tables/record_relations.h"
#include "interfaces/database/database.h"

using namespace record_values;

// Reads stored records by ID, steps through them with a cursor, and runs queries that fill or
// narrow lists of IDs. Most entry points enter reading first and check the table's state inside
// it; the Unlocked variants leave that bracket to their caller. Single reads go through
// loadRecord, which reads the field list before the record, filters the record only if a list was
// passed, and then refreshes the category field. Every search ends in find, which differs by merge
// mode and by the number of accesses held.
CInterfacePtr<IRecord> CQorTable::loadRecord(int32_t id, IIDList* fields) {
  const auto wanted = id_lists::read(fields);
  auto record = wanted ? readStoredRecord(id) : nullptr;
  if (record && fields) record = filtered(record, *wanted, id);
  // Without a readable field list there is no record either, so the list is dereferenced only when
  // it exists. The binary search needs the field IDs in ascending order.
  if (!record || std::ranges::binary_search(*wanted, pseudo_field::kWithoutCategories)) return record;
  return refreshCategoryField(context(), record, id) ? record : nullptr;
}

// True with the record left untouched means that nothing is stored to read: there is no record
// file or no values came back. Callers must therefore test both the result and the record, as
// moveToAssigned does.
bool CQorTable::loadIfReadable(int32_t id, CInterfacePtr<IRecord>* record) {
  CInterfacePtr<IPack> values;
  if (hasRecordFile() && FAILED(storage::readIfIntact(recordFile(), id, values.out()))) return false;
  if (!values) return true;
  *record = recordOver(values, id);
  return *record && refreshCategoryField(context(), *record, id);
}

HRESULT CQorTable::getRecord(int32_t id, IIDList* fields, IRecord** record) {
  return reading(
      [&] { return checkAvailable() ? handOutToClient(context(), loadRecord(id, fields), record) : E_FAIL; });
}

HRESULT CQorTable::getRecordUnlocked(int32_t id, IIDList* fields, IRecord** record) {
  return (checkOpen() ? loadRecord(id, fields) : nullptr).handOut(record);
}

// Skips both the field filter and the category refresh of loadRecord, so the category field
// arrives as it is stored.
HRESULT CQorTable::getWholeRecord(int32_t id, IRecord** record) {
  return reading([&] { return checkAvailable() ? handOutToClient(context(), readStoredRecord(id), record) : E_FAIL; });
}

HRESULT CQorTable::visitRecords(std::span<const int32_t> ids, const Visitor& visit, int32_t* visited) {
  *visited = 0;
  return reading([&]() -> HRESULT {
    return checkAvailable() && hasRecordFile() ? recordFile().visitRecords(ids, visit, visited) : E_FAIL;
  });
}

// Succeeds with fewer records than IDs when one cannot be loaded or the size limit is reached. The
// records match the IDs from the front without gaps, so the caller can go on at the position given
// by their number.
HRESULT CQorTable::getRecords(std::span<const int32_t> ids, IIDList* fields, int64_t sizeLimit,
                              std::vector<CInterfacePtr<IRecord>>* records) {
  records->clear();
  return reading([&] {
    if (!checkAvailable()) return false;
    // A record that fails only shortens the result, so its error is kept quiet here; getRecord for
    // that ID reports it.
    const ErrorSilencer singleReadExplains;
    int64_t total = 0;
    for (const int32_t id : ids) {
      int32_t size = 0;
      CInterfacePtr<IRecord> record;
      if (FAILED(handOutToClient(context(), loadRecord(id, fields), record.out())) ||
          FAILED(record->getMemorySize(&size))) {
        break;
      }
      records->push_back(std::move(record));
      total += size;
      // Tested after adding, so the last record may exceed the limit: with a limit of 100, sizes
      // of 60, 60 and 10 give two records and a total of 120.
      if (total >= sizeLimit) break;
    }
    return true;
  });
}

HRESULT CQorTable::walk(RecordFileWalk step, int32_t* cursor, IRecord** record) {
  *record = nullptr;
  return reading([&]() -> HRESULT {
    if (!checkAvailable()) return E_FAIL;
    if (!hasRecordFile()) return fail(TableError::kNotFound);
    CInterfacePtr<IPack> values;
    int32_t id = 0;
    return FAILED((recordFile().*step)(cursor, values.out(), &id)) ? E_FAIL : recordOver(values, id).handOut(record);
  });
}

HRESULT CQorTable::getFirstRecord(int32_t* cursor, IRecord** record) {
  return walk(&IRecordFile::getFirstRecord, cursor, record);
}

HRESULT CQorTable::getNextRecord(int32_t* cursor, IRecord** record) {
  return walk(&IRecordFile::getNextRecord, cursor, record);
}

// The callers that wrap this in reading pass 1 for `accesses`, the unlocked ones 0. A new caller
// has to keep that number in step with its own bracket.
HRESULT CQorTable::find(IQuery* query, IIDList* ids, MergeMode mode, int32_t accesses) {
  if (!query || !ids) return fail(TableError::kBadArgument);
  if (!checkReady()) return E_FAIL;
  // Has to stay in scope while the query runs. Its callback checks the table anew instead of
  // relying on the check above.
  const storage::GivingWay givingWay(context().physicalFile, accesses, [this] { return checkOpen() && checkReady(); });
  const QueriedTable table{
      name(), &masterTable(), recordFiles_, indexFiles_, context().catalog.asDatabase(), context().formatVersion};
  return toResult(evaluateQuery(table, query, ids, mode));
}

HRESULT CQorTable::findRecordsUnlocked(IQuery* query, IIDList* ids) { return find(query, ids, MergeMode::kReplace, 0); }

HRESULT CQorTable::findRecords(IQuery* query, IIDList* ids) {
  return reading([&] { return find(query, ids, MergeMode::kReplace, 1); });
}

HRESULT CQorTable::findAndRestrict(IQuery* query, IIDList* ids) {
  return reading([&] { return find(query, ids, MergeMode::kAnd, 1); });
}

HRESULT CQorTable::findAndExtend(IQuery* query, IIDList* ids) {
  return reading([&] { return find(query, ids, MergeMode::kOr, 1); });
}

HRESULT CQorTable::keepFound(IQuery* query, IIDList* ids) {
  return reading([&] { return find(query, ids, MergeMode::kKeepFound, 1); });
}

HRESULT CQorTable::findByText(int32_t field, QueryOperator op, const CXString& text, IIDList* ids) {
  return reading([&] { return findByText(field, op, text, ids, 1); });
}

HRESULT CQorTable::findByTextUnlocked(int32_t field, QueryOperator op, const CXString& text, IIDList* ids) {
  return findByText(field, op, text, ids, 0);
}

HRESULT CQorTable::findByText(int32_t field, QueryOperator op, const CXString& text, IIDList* ids, int32_t accesses) {
  const auto query = newQuery(name());
  // The condition takes its size in bytes, without a terminator: "abc" gives 6.
  const auto size = static_cast<int32_t>(text.length() * sizeof(char16_t));
  if (!query ||
      FAILED(query->addFieldCondition(Combination::kOr, field, nullptr, op, pack_type::kUnicode, text.data(), size))) {
    return E_FAIL;
  }
  return find(query, ids, MergeMode::kReplace, accesses);
}
