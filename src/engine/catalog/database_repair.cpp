// Repair and compaction, and what catalogs of older versions need.
#include "base/com/registry.h"
#include "base/resources/module_resources.h"
#include "base/system/event_log.h"
#include "base/util/scope_guard.h"
#include "base/values/pack_access.h"
#include "engine/catalog/common_database.h"
#include "engine/catalog/progress_report.h"
#include "engine/tables/common_table.h"
#include "interfaces/database/table_browsing.h"
#include "platform/system/file_system.h"

/// Each step can be left out by a marker file in the current folder, for a catalog on which that step fails.
struct CCommonDatabase::RepairSwitches {
  // The name has no folder, so it is looked up in the current one. This happens while the struct
  // is constructed, once for each repair: a marker that appears later has no effect on a repair
  // under way. With NoRepairIndex.tmp present, indexes is false and the other steps still run.
  static bool allows(const char* marker) { return !platform::exists(marker); }

  bool categories = allows("NoRepairCategories.tmp");
  bool file = allows("NoRepairFile.tmp");
  bool masterTable = allows("NoRepairMasterTable.tmp");
  bool miscTable = allows("NoRepairMiscTable.tmp");
  bool tables = allows("NoRepairTable.tmp");
  bool idPairTables = allows("NoRepairIDPairTable.tmp");
  bool stringLists = allows("NoRepairStringList.tmp");
  bool indexes = allows("NoRepairIndex.tmp");
};

namespace {

using Tables = std::vector<CInterfacePtr<ITablePrivate>>;

// A table whose kind cannot be read counts as no relation, so it is checked among the ordinary
// tables.
bool isRelation(ITablePrivate* table) {
  TableKind kind{};
  return SUCCEEDED(table->getTableKind(&kind)) && kind == TableKind::kRelation;
}

// Gives the progress bar its length. A table that cannot be counted, or reports a negative number,
// adds nothing: counts of 10, -1 and a failure give 10.
int64_t countRecords(const Tables& tables) {
  const ErrorSilencer onlyForTheProgressBar;
  int64_t total = 0;
  for (const auto& table : tables) {
    int32_t count = 0;
    if (SUCCEEDED(table->countRecords(&count))) total += std::max(count, 0);
  }
  return total;
}

/// Stops at a failure, and at a cancel, which is none.
template <class Step>
bool forEachTable(const Tables& tables, IProgress* progress, bool* cancelled, Step step) {
  for (const auto& table : tables) {
    // Success does not mean that the loop has reached the last table. The step can set the flag
    // itself, and the progress is asked after each step, so callers have to look at *cancelled
    // before they go on.
    if (*cancelled) break;
    if (FAILED(step(table))) return false;
    *cancelled = *cancelled || ProgressReport(progress).isCancelled();
  }
  return true;
}

bool hasListOfValues(BaseType type) {
  return type == BaseType::kString || type == BaseType::kData || type == BaseType::kStringList;
}

}  // namespace

// Runs the work under the write lock with the state changed, and tells listeners before and after.
// It starts only from kOpen, so a second maintenance within the first is refused.
bool CCommonDatabase::maintain(State state, const std::function<bool()>& work) {
  return writing([&] {
    if (!checkNotReadOnly()) return false;
    if (state_ != State::kOpen || reloadingFromMirror_) return reportError(CatalogError::kNotWritable);
    maintainer_ = std::this_thread::get_id();
    state_ = state;
    announce(&INotifyDBProperties::accessibleHasChanged, false);
    // Set up after the checks, so a refused call announces nothing. From here on the state goes
    // back to kOpen however the work ends, which also holds for a failure.
    const ScopeGuard end([&] {
      state_ = State::kOpen;
      maintainer_ = std::thread::id();
      announce(&INotifyDBProperties::accessibleHasChanged, true);
    });
    return work();
  });
}

HRESULT CCommonDatabase::repairCatalog(IProgress* progress) { return toResult(repair(progress, true)); }

HRESULT CCommonDatabase::repairCatalogLocally(IProgress* progress) { return toResult(repair(progress, false)); }

// Chooses between a rebuild from the mirror and a local repair, then reloads the categories and
// settles what becomes of the mirroring. A cancel by the user counts as success throughout.
bool CCommonDatabase::repair(IProgress* progress, bool mirrorAllowed) {
  const RepairSwitches switches;
  const auto work = [&] {
    if (!ProgressReport(progress).begin(CatalogText::kRepairTitle, false)) return false;
    const auto settings = MirrorSettings::read(miscTable_->getCatalogProperties());
    // Whoever allows the mirror needs readable settings, even if the repair would end up local.
    // repairCatalogLocally() is the way in for a catalog without them. This check also lets the
    // next lines use settings without testing it again.
    if (mirrorAllowed && !settings) {
      uerIgnoreError();
      return reportError(CatalogError::kBadMirrorSettings, name());
    }

    const bool fromMirror =
        mirrorAllowed && settings->isOriginal() && settings->active && CatalogMirroring::isPossible();
    // If categoriesDamaged_ is set and damaged_ is not, the local repair is skipped and the reload
    // of the categories below is the whole repair.
    const bool onlyCategories = categoriesDamaged_ && !damaged_;
    bool cancelled = false;
    if (fromMirror ? !rebuildFromMirror(*settings, progress)
                   : !onlyCategories && !repairLocally(switches, progress, &cancelled)) {
      return false;
    }
    if (switches.categories && tables_->hasTable(table_name::kCategories)) {
      if (!categories_.reloadCategories(progress)) {
        // After a cancel the changes are not rolled back, and categoriesDamaged_ stays set, so a
        // later repair takes up the categories again.
        if (cancelled || isPendingError(Error::kUserCancel)) return true;
        giveUpRepair();
        return false;
      }
      categoriesDamaged_ = false;
    }
    // A rebuild has already registered the mirroring again, and a cancelled repair has not settled
    // anything, so both leave it as it is.
    if (cancelled || fromMirror) return true;
    // What a local repair has changed or dropped, the mirror still has as it was. It can have brought back the
    // settings.
    const auto restored = MirrorSettings::read(miscTable_->getCatalogProperties());
    // An original leaves its mirror. Otherwise the mirroring is switched off, also when no
    // settings could be read, unless they already say that it is not wanted.
    if (restored && restored->isOriginal()) return mirroring_.leaveMirror();
    return (restored && !restored->wanted) || mirroring_.switchOff();
  };
  const bool repaired = maintain(State::kRepairing, work);
  // A cancel that was treated as success must not stay behind as a pending error for the caller.
  // The category tree is announced as reset in every case, because the announcement comes first in
  // the expression below.
  if (repaired && isPendingError(Error::kUserCancel)) uerIgnoreError();
  return SUCCEEDED(announceCategoryTreeReset()) && repaired;
}

// Until the end nothing is committed, so a repair that fails leaves the catalog as it found it.
bool CCommonDatabase::repairLocally(const RepairSwitches& switches, IProgress* progress, bool* cancelled) {
  // A damaged catalog without its asset records is not worth calling repaired; an undamaged one
  // may lack that table.
  const auto hasRecordTable = [&] { return !damaged_ || tables_->tableAs<ITable>(table_name::kAssetRecords); };
  // Commits earlier changes first, since giveUpRepair() rolls back and would otherwise take them
  // along.
  const bool saved = !container_->container().hasChanges() || SUCCEEDED(container_->commit());
  // The order matters: the file comes before the tables stored in it, and the master table before
  // loadMissingTables(), which takes the names from it.
  const bool repaired = saved && SUCCEEDED(container_->beginRepair()) &&
                        (!switches.file || SUCCEEDED(container_->checkAndRepair())) &&
                        (!switches.masterTable || (masterTable_->records().repair() && restoreDefinitions())) &&
                        (!switches.miscTable || (miscTable_->repair() && restoreSettings())) && loadMissingTables() &&
                        hasRecordTable() && repairTables(switches, progress, cancelled);
  if (!repaired) giveUpRepair();
  // A cancelled repair of a damaged catalog returns success but keeps damaged_ set and skips
  // endRepair(). If the catalog was not damaged, a cancel still goes on to endRepair().
  if (!repaired || (*cancelled && damaged_)) return repaired;
  damaged_ = false;
  return SUCCEEDED(container_->endRepair()) && applySaveMode();
}

// Marks the catalog as damaged even if it was not before, so that compact() refuses to touch it.
void CCommonDatabase::giveUpRepair() {
  container_->container().rollBack();
  markDamaged();
}

// Opens the tables that the repaired master table names but that are not loaded yet. The first one
// that cannot be added ends the repair.
bool CCommonDatabase::loadMissingTables() {
  return std::ranges::all_of(masterTable_->records().names(), [&](const CXString& name) {
    bool repairedNext = false;
    return tables_->hasTable(name) || tables_->addTable(name, &repairedNext);
  });
}

bool CCommonDatabase::repairTables(const RepairSwitches& switches, IProgress* progress, bool* cancelled) {
  const ProgressReport report(progress);
  *cancelled = report.isCancelled();
  Tables tables = allTables();
  // Relations are checked against the records that they connect.
  std::ranges::stable_partition(tables, [](ITablePrivate* table) { return !isRelation(table); });
  report.beginPhase(CatalogText::kRepairingTables, countRecords(tables));
  const auto checkRecords = [&](ITablePrivate* table) {
    const bool wanted = isRelation(table) ? switches.idPairTables : switches.tables;
    if (wanted && FAILED(table->checkRecordFile(progress, cancelled))) return E_FAIL;
    CXString name;
    const bool holdsCategories = SUCCEEDED(table->getName(&name)) && name == table_name::kCategories;
    // Lost categories are restored right after their own table is checked. As relations come last
    // in the list, they are then compared with the restored records.
    return toResult(!holdsCategories || !switches.categories || categories_.restoreLostCategories());
  };
  if (!forEachTable(tables, progress, cancelled, checkRecords)) return false;
  if (*cancelled) return true;

  // The rebuild below uses the interface without testing for null, so tables without it have to go
  // first.
  std::erase_if(tables, [](const auto& table) { return !table.template as<ITableBrowsing>(); });
  report.beginPhase(CatalogText::kRepairingIndexes, countRecords(tables));
  const auto rebuildIndexes = [&](ITablePrivate* table) {
    return queryInterface<ITableBrowsing>(table)->rebuildIndexes(progress, cancelled);
  };
  // The fields are checked before the rebuild, so that it meets corrected index kinds.
  return (!switches.stringLists || checkStringListFields()) &&
         (!switches.indexes || forEachTable(tables, progress, cancelled, rebuildIndexes));
}

// Brings older text indexes up to date. The event entry and the progress come after the filter, so
// a catalog with nothing to do opens without either.
bool CCommonDatabase::completeTextIndexes() {
  Tables tables = allTables();
  const auto incomplete = [](const auto& table) {
    auto* const records = dynamic_cast<CCommonTable*>(table.get());
    return records && records->lacksPartsOfLongWords();
  };
  std::erase_if(tables, std::not_fn(incomplete));
  if (tables.empty()) return true;

  // A server has no progress to show.
  const CXString path = container_->container().path();
  oslReportEvent(EventKind::kInformation, EventNumber::kInformationText,
                 CXString::formatted(moduleString(CatalogText::kIsBeingUpdated), path));
  const auto progress = createInstance<IProgress>(CLSID_ProgressDialog);
  const ProgressReport report(progress);
  report.begin(CatalogText::kUpdateTitle, false);
  return writing([&] {
    return std::ranges::all_of(tables, [&](const auto& table) {
      report.beginPhase(CatalogText::kRepairingIndexes);
      // The cast to a reference cannot fail, because the filter above has kept just tables of this
      // class.
      return dynamic_cast<CCommonTable&>(*table).addPartsOfLongWords(progress);
    });
  });
}

bool CCommonDatabase::checkStringListFields() {
  for (const auto& candidate : allTables()) {
    // For a table without this interface count stays 0, and the loop over its fields does not run.
    const auto table = candidate.as<ITable>();
    int32_t count = 0;
    if (table && FAILED(table->getFieldCount(&count))) return false;
    for (int32_t position = 0; position < count; ++position) {
      int32_t field = 0;
      tTypedString type;
      int32_t kind = 0;
      // A field that cannot be read, or has no index kind to read, is skipped silently and does
      // not fail the repair.
      if (const ErrorSilencer skipped; FAILED(table->getFieldAt(position, &field, nullptr, &type)) ||
                                       FAILED(table->getFieldIndexKind(field, &kind))) {
        continue;
      }
      const bool listIsMissing = type.type == BaseType::kStringList && !type.stringListTable.isEmpty() &&
                                 !tables_->hasTable(type.stringListTable);
      if (listIsMissing && !createStringList(type.stringListTable)) return false;
      // Clears just the suffix bit. A field of another type with both the whole value and the
      // suffixes indexed keeps the index of the whole value.
      const bool kindIsWrong = (kind & index_bits::kSuffixes) != 0 && !hasListOfValues(type.type);
      if (kindIsWrong && FAILED(table->setFieldIndexKind(field, kind & ~index_bits::kSuffixes))) return false;
    }
  }
  return true;
}

HRESULT CCommonDatabase::compact(IProgress* progress) {
  return toResult(maintain(State::kCompacting, [&] {
    // Moving the pages of a damaged catalog could destroy what a repair would still find.
    if (damaged_) return reportError(CatalogError::kDamaged);
    // What was reported as saved must not depend on the room that the moved data need.
    if (FAILED(container_->commit())) return false;
    bool cancelled = false;
    const auto compactTable = [&](ITablePrivate* table) { return table->compactRecordFile(progress, &cancelled); };
    const ProgressReport report(progress);
    if (!report.begin(CatalogText::kCompactTitle, true)) return false;
    report.beginPhase(CatalogText::kCompactTitle, countRecords(allTables()));
    // First the records within each table, then the container. A cancel leaves out the container
    // and still counts as success.
    return forEachTable(allTables(), progress, &cancelled, compactTable) &&
           (cancelled || SUCCEEDED(container_->compact()));
  }));
}
