// The files of a record table, and whether it may be used.
#include "engine/tables/common_table.h"

#include "base/system/event_log.h"
#include "engine/tables/record_relations.h"
#include "engine/values/record_values.h"

CCommonTable::CCommonTable(const TableContext& context)
    : ComDerived(context,
                 {INotifyTableRecords::kIID, INotifyTableRecordsInternal::kIID, INotifyTableRecordsInternal2::kIID,
                  INotifyTableLayout::kIID, INotifyIdle::kIID, INotifyClosing::kIID}),
      recordFiles_(context.container, context.masterTable, context.name),
      indexFiles_(context.masterTable, context.name, context.container) {}

bool CCommonTable::open(bool* damaged) {
  TableKind kind{};
  bool readOnly = false;
  if (FAILED(getTableKind(&kind)) || FAILED(context().physicalFile->isReadOnly(&readOnly))) return false;
  hasFieldProperties_ = kind == TableKind::kRecordsWithFieldProperties;
  return recordFiles_.openFiles(readOnly, damaged) && recordFiles_.getRecordFile(recordFile_.out()) &&
         indexFiles_.loadDefinitions(damaged);
}

bool CCommonTable::agreesWithIndexes() {
  const ErrorSilencer theAnswerTells;
  const auto ids = readRecordIDs();
  if (!ids || !ensureFilesOpen()) return false;
  const auto holdsForAll = [&](const auto& question) {
    return std::ranges::all_of(*ids, [&](int32_t id) {
      const auto record = readStoredRecord(id);
      // Records go on to list categories that have been deleted.
      const bool isCurrent = record && (context().isLegacyFormat() || refreshCategoryField(context(), record, id));
      return isCurrent && question(record);
    });
  };
  WordSums words;
  return holdsForAll([&](IRecord* record) { return indexFiles_.listRecord(record, words); }) &&
         indexFiles_.haveJust(words) &&
         (words.empty() || holdsForAll([&](IRecord* record) { return indexFiles_.listWords(record, words); }));
}

void* CCommonTable::findInterface(const IID& iid) {
  return iid == IFieldProperties::kIID && !hasFieldProperties_ ? nullptr : ComDerived::findInterface(iid);
}

HRESULT CCommonTable::forwardQuery(const IID& iid, void**) {
  return iid == IFieldProperties::kIID ? E_NOTIMPL : E_NOINTERFACE;
}

bool CCommonTable::deleteFiles() { return recordFiles_.deleteFiles() && indexFiles_.deleteAll(); }

bool CCommonTable::checkAvailable(std::initializer_list<Activity> tolerated) const {
  if (!checkOpen()) return false;
  const Activity activity = activity_;
  if (activity == Activity::kNone || std::ranges::find(tolerated, activity) != tolerated.end()) return true;
  if (activity == Activity::kReorganizingRecords) return fail(TableError::kRecordsBeingReorganized, name());
  if (activity == Activity::kCompactingRecords) return fail(TableError::kRecordsBeingCompacted, name());
  return fail(TableError::kRecordsBeingChecked, name());
}

bool CCommonTable::ensureFilesOpen() {
  if (filesOpen_) return true;
  const std::scoped_lock guard(openLock_);
  bool isBackup = false;
  if (FAILED(context().physicalFile->isBackup(&isBackup))) return false;
  if (!filesOpen_) filesOpen_ = isBackup || openIndexes();
  return filesOpen_;
}

bool CCommonTable::openIndexes() {
  bool readOnly = false;
  int32_t records = 0;
  if (FAILED(context().physicalFile->isReadOnly(&readOnly))) return false;
  if (hasRecordFile() && FAILED(recordFile().getRecordCount(&records))) return false;
  if (records == 0 && !readOnly) return indexFiles_.openAll(false);

  // An index that was defined but never built must not start empty: it would miss every record.
  const std::vector<int32_t> unbuiltFields = indexFiles_.forgetIndexesWithoutFiles();
  if (!indexFiles_.openAll(readOnly)) return false;
  if (readOnly) return true;
  const ErrorSilencer tableWorksWithoutThem;
  for (const int32_t field : unbuiltFields) buildMissingIndexes(field, false, nullptr);
  return true;
}

CInterfacePtr<IRecord> CCommonTable::readStoredRecord(int32_t id) const {
  CInterfacePtr<IPack> values;
  if (!hasRecordFile()) {
    fail(TableError::kNotFound);
  } else if (SUCCEEDED(recordFile().readRecord(id, values.out()))) {
    return record_values::recordOver(values, id);
  }
  // Others may have deleted it just now, which is no fault of the catalog.
  if (isPendingError(storage::Fault::kNotFound)) return nullptr;
  const CXString event =
      CXString::formatted(u"Error in catalog \"%s\", table \"%s\", record ID %d", context().fileName(), name(), id);
  oslReportEvent(EventKind::kInformation, EventNumber::kInformationText, event);
  return nullptr;
}

std::optional<std::vector<int32_t>> CCommonTable::readRecordIDs() const {
  int32_t count = 0;
  if (hasRecordFile() && FAILED(recordFile().getRecordCount(&count))) return std::nullopt;
  std::vector<int32_t> ids(count);
  if (count > 0 && FAILED(recordFile().getRecordIDs(0, count, ids.data(), &count))) return std::nullopt;
  ids.resize(count);
  return ids;
}
