// Opening and closing, and the passes over all records.
#include "base/security/thread_context.h"
#include "base/system/event_log.h"
#include "engine/storage/progress_meter.h"
#include "engine/tables/mirror_reports.h"
#include "engine/tables/qor_table.h"
#include "engine/tables/record_dates.h"
#include "engine/tables/record_relations.h"
#include "engine/tables/table_progress.h"

namespace {

/// A copy of assets or categories goes on until this many records in a row have failed.
constexpr int32_t kFailuresThatEndACopy = 3;
constexpr size_t kMirroredRecordsPerStep = 50;

/// Whether that was no fault of the record. It would be missing from the copy although it is whole.
bool hasFailedForAllRecords() {
  using storage::Fault;
  constexpr std::array kFaults{Fault::kReadFailed,   Fault::kWriteFailed,       Fault::kDiskFull,
                               Fault::kFileTooLarge, Fault::kContainerTooLarge, Fault::kFileDeleted,
                               Fault::kOverwritten,  Fault::kInterrupted};
  return std::ranges::any_of(kFaults, [](Fault fault) { return isPendingError(fault); }) ||
         isPendingError(Error::kOutOfMemory);
}

constexpr int32_t kHighestPlausible = INT32_MAX / 2;

/// 0 without any.
int32_t highestCategoryIn(IRecord* record) {
  const ErrorSilencer damagedRecordsTellNothing;
  const auto listed = ReadRecordIDListField(record);
  int32_t highest = 0;
  for (const int32_t id : listed.value_or(std::vector<int32_t>())) {
    if (id <= kHighestPlausible) highest = std::max(highest, id);
  }
  return highest;
}

/// The numbers that records have from the lists of values. Damage may have cost a list some of its values, and the last
/// number that it gave out. A new value must not get the number of one that has gone, as records go on to have it.
class UsedListNumbers {
 public:
  UsedListNumbers(CDBMasterTable& definitions, const CXString& table) : definitions_(definitions) {
    const ErrorSilencer lostFieldsHaveNone;
    int32_t count = 0;
    definitions.getFieldCount(table, &count);
    for (int32_t position = 0; position < count; ++position) {
      int32_t field = 0;
      tTypedString type;
      const bool isKnown = SUCCEEDED(definitions.getFieldAt(table, position, &field, nullptr, &type));
      if (isKnown && type.type == BaseType::kStringList) fields_.push_back({field, type.stringListTable});
    }
  }

  void note(IRecord* record) {
    if (fields_.empty()) return;
    const packs::LockedBytes values(record_values::packOf(record));
    for (Field& field : fields_) {
      for (const int32_t number : values.view()[field.id].asArray<int32_t>()) {
        if (number <= kHighestPlausible) field.highest = std::max(field.highest, number);
      }
    }
  }

  bool keep() const {
    return std::ranges::all_of(fields_, [&](const Field& field) {
      int32_t last = 0;
      if (field.highest < 0 || !definitions_.records().hasRecord(field.list)) return true;
      return SUCCEEDED(definitions_.getStringListCounter(field.list, &last)) &&
             (last >= field.highest || SUCCEEDED(definitions_.setStringListCounter(field.list, field.highest)));
    });
  }

 private:
  struct Field {
    int32_t id;
    CXString list;
    int32_t highest = -1;
  };

  CDBMasterTable& definitions_;
  std::vector<Field> fields_;
};

void logFailedCopy(const CXString& table, int32_t id, bool endsCopy) {
  CXString event = CXString::formatted(u"%s (%s, %d)", moduleString(TableText::kRecordNotCopied), table, id);
  if (endsCopy) event += CXString(u"...") + moduleString(TableText::kCopyAbandoned);
  oslReportEvent(EventKind::kError, EventNumber::kOtherErrorText, event);
}

}  // namespace

bool CQorTable::open(bool* damaged) {
  CInterfacePtr<IStringIndex> index;
  if (!CCommonTable::open(damaged) || !recordFiles_.getStringIndex(index.out())) return false;
  viewKeys_.emplace(index, context().holdsCategories());
  idleSource_ = context().catalog.asUpdateSource();
  return SUCCEEDED(idleSource_.load()->addListener(INotifyIdle::kIID, static_cast<INotifyIdle*>(this)));
}

HRESULT CQorTable::close() {
  const HRESULT result = CCommonTable::close();
  if (IUpdateSource* source = idleSource_.exchange(nullptr)) source->removeListener(static_cast<INotifyIdle*>(this));
  return result;
}

HRESULT CQorTable::onIdle(bool* moreWork) { return toResult(updateSource().broadcast(&INotifyIdle::onIdle, moreWork)); }

HRESULT CQorTable::copyRecordsFrom(IUnknown* source, IProgress* progress, bool* cancelled) {
  int32_t count = 0;
  if (FAILED(getRecordCount(&count))) return E_FAIL;
  if (count != 0) return fail(TableError::kTableNotEmpty);
  const auto browsing = queryInterface<ITableBrowsing>(source);
  auto* const original = dynamic_cast<CQorTable*>(browsing.get());
  if (!original) return fail(TableError::kMissingInterface);
  const auto ids = original->checkAvailable() ? original->readRecordIDs() : std::nullopt;
  if (!ids) return E_FAIL;

  const bool skipsFailures = context().holdsAssets() || context().holdsCategories();
  const ErrorKeeper skippedFailuresStayUnseen;
  int32_t failuresInARow = 0;
  for (const int32_t id : *ids) {
    if (copyRecord(*original, id)) {
      failuresInARow = 0;
    } else {
      const bool endsCopy = !skipsFailures || hasFailedForAllRecords() || ++failuresInARow == kFailuresThatEndACopy;
      logFailedCopy(name(), id, endsCopy && skipsFailures);
      if (endsCopy) return E_FAIL;
      uerIgnoreError();
    }
    if (!table_progress::advance(progress, 1, cancelled)) break;
  }
  return continueNumbersOf(*original);
}

// A number of a record that was deleted in the original must not come to mean another one in the copy.
HRESULT CQorTable::continueNumbersOf(CQorTable& original) {
  int32_t last = 0;
  const HRESULT read = original.getLastID(&last);
  return FAILED(read) || last == 0 ? read : continueBehind(last, &last);
}

// The two catalogs may be of different formats, which keep categories and dates differently.
bool CQorTable::copyRecord(CQorTable& source, int32_t id) {
  using record_values::clockOf;
  const TableContext& origin = source.context();
  CInterfacePtr<IRecord> record;
  const HRESULT read = source.reading([&] {
    const storage::DiskPatience patience;
    record = source.readStoredRecord(id);
    return record && refreshCategoryField(origin, record, id) &&
           record_values::convertRecordDates(origin, record, clockOf(origin), clockOf(context()));
  });
  return SUCCEEDED(read) && SUCCEEDED(add(record, &id));
}

// Write access at the start waits for the operations that are under way, and at the end commits the work.
HRESULT CQorTable::maintain(Activity activity, const std::function<bool()>& work) {
  bool began = false;
  const HRESULT entered = writing([&] {
    began = checkAvailable();
    if (began) activity_ = activity;
    return began;
  });
  if (!began) return E_FAIL;
  const bool worked = SUCCEEDED(entered) && work();
  activity_ = Activity::kNone;
  return writing([&] { return worked; });
}

HRESULT CQorTable::rebuildIndexes(IProgress* progress, bool* cancelled) {
  return maintain(Activity::kRebuildingIndexes, [&] {
    if (FAILED(recordFile().beginBatch())) return false;
    bool stopped = false;
    const bool worked = emptyIndexes() && reindexRecords(progress, cancelled ? &stopped : nullptr);
    if (cancelled) *cancelled = stopped;
    if (worked && !stopped) return SUCCEEDED(recordFile().endBatch());
    // The indexes miss records now. The batch that stays open says so even after a crash.
    return context().catalog.markCatalogDamaged() && worked;
  });
}

bool CQorTable::emptyIndexes() {
  viewKeys().forgetLegacyState();
  return indexFiles_.loadDefinitions(nullptr) && indexFiles_.emptyAll() && ensureFilesOpen() &&
         SUCCEEDED(viewKeys().index()->makeEmpty());
}

// Damage may have cost the categories their last number. A new one must not get that of one that has gone, as records
// go on to list it.
bool CQorTable::keepNumbersOfCategories(int32_t highest) {
  if (highest == 0 || !context().tables.hasTable(table_name::kCategories)) return true;
  const auto table = context().tables.tableAs<ITable>(table_name::kCategories);
  const auto* const categories = dynamic_cast<CQorTable*>(table.get());
  int32_t last = 0;
  // Its indexes may be yet to be repaired.
  return categories && SUCCEEDED(categories->recordFile().continueBehind(highest, &last));
}

bool CQorTable::reindexRecords(IProgress* progress, bool* cancelled) {
  using Listener = INotifyTableRecordsInternal2;
  const auto ids = readRecordIDs();
  if (!ids || !updateSource().broadcast(&Listener::reindexBegin)) return false;
  storage::ProgressMeter meter(progress);
  int32_t highestCategory = 0;
  UsedListNumbers listNumbers(masterTable(), name());
  for (const int32_t id : *ids) {
    const auto record = checkOpen() ? readStoredRecord(id) : nullptr;
    if (record) {
      highestCategory = std::max(highestCategory, highestCategoryIn(record));
      listNumbers.note(record);
    }
    if (!record || !refreshCategoryField(context(), record, id) || !indexFiles_.addRecord(record, nullptr) ||
        !viewKeys().addViewKeys(record, id) || !updateSource().broadcast(&Listener::recordReindexed, id, record)) {
      return false;
    }
    if (!meter.advance() && cancelled) {
      *cancelled = true;
      break;
    }
  }
  return keepNumbersOfCategories(highestCategory) && listNumbers.keep() &&
         updateSource().broadcast(&Listener::reindexEnd);
}

HRESULT CQorTable::runPass(Activity activity, RecordFilePass pass, IProgress* progress, bool* cancelled) {
  const HRESULT result = maintain(activity, [&] {
    IRecordFile& file = recordFile();
    if (FAILED(file.beginBatch())) return false;
    if (SUCCEEDED((file.*pass)(progress))) return SUCCEEDED(file.endBatch());
    // A compaction leaves the file whole wherever it ends, such as on a full disk.
    const ErrorSilencer firstErrorCounts;
    if (activity == Activity::kCompactingRecords) file.endBatch();
    return false;
  });
  table_progress::wasCancelled(progress, cancelled);
  return result;
}

HRESULT CQorTable::checkRecordFile(IProgress* progress, bool* cancelled) {
  viewKeys().forgetLegacyState();
  return runPass(Activity::kCheckingRecords, &IRecordFile::checkAndRepair, progress, cancelled);
}

bool CQorTable::restoreRecord(int32_t id, IRecord* record) {
  const auto values = record_values::packOf(record);
  return values && SUCCEEDED(recordFile().addRecord(id, values.get()));
}

HRESULT CQorTable::compactRecordFile(IProgress* progress, bool* cancelled) {
  return runPass(Activity::kCompactingRecords, &IRecordFile::compact, progress, cancelled);
}

HRESULT CQorTable::getDataSize(int64_t* bytes) {
  *bytes = 0;
  return toResult(checkOpen() && (!hasRecordFile() || SUCCEEDED(recordFile().getDataSize(bytes))));
}

HRESULT CQorTable::getReclaimableSize(int64_t* bytes) {
  *bytes = 0;
  return toResult(checkOpen() && (!hasRecordFile() || SUCCEEDED(recordFile().getReclaimableSize(bytes))));
}

HRESULT CQorTable::prepareReorganization(int32_t value) {
  return reading([&] { return checkAvailable() && SUCCEEDED(recordFile().prepareReorganization(value, true)); });
}

HRESULT CQorTable::reorganize(int32_t first, int32_t second, int32_t third) {
  return maintain(Activity::kReorganizingRecords,
                  [&] { return SUCCEEDED(recordFile().reorganize(first, true, second, third)); });
}

HRESULT CQorTable::mirrorTable() {
  if (!checkOpen()) return E_FAIL;
  if (!context().catalog.activeMirroringID()) return S_OK;
  const auto ids = readRecordIDs();
  if (!ids) return E_FAIL;

  CInterfacePtr<IProgress> progress;
  const auto steps = static_cast<int32_t>(ids->size() / kMirroredRecordsPerStep);
  if (uscGetCurrentProgress(progress.out())) {
    const TableText text = context().holdsAssets() ? TableText::kMirroringRecords : TableText::kMirroringCategories;
    progress->setText(moduleString(text));
    progress->setValue(0);
    progress->setMaximum(steps);
  }
  for (size_t i = 0; i < ids->size(); ++i) {
    const auto record = readStoredRecord((*ids)[i]);
    if (!record || !mirrorAddition(context(), (*ids)[i], record)) return E_FAIL;
    if (progress && i > 0 && i % kMirroredRecordsPerStep == 0) progress->addValue(1);
  }
  if (progress) progress->setValue(steps);
  return S_OK;
}
