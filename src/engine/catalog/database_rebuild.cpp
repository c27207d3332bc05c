// Rebuilding a catalog from its mirror. The mirror fills a second catalog, which it may do from any thread, and only
// when it has delivered everything does that take the place of the old content, in one commit.
#include "base/values/pack_access.h"
#include "engine/catalog/common_database.h"
#include "engine/catalog/draft_file.h"
#include "engine/catalog/progress_report.h"
#include "services/mirroring/db_mirror_manager.h"

// Refills a catalog from its mirror through a second catalog in a draft file. The mirror manager
// is handed that second catalog, and the phase, definition, settings and record methods below fill
// it under its own lock, with the phase last begun deciding what is taken and what is passed over.
// A failure up to that point leaves the old content alone and registers the mirroring again if
// there was one. Afterwards the old catalog is wiped and tables, records and settings are copied
// over, in that order, since records need their tables.
bool CCommonDatabase::rebuildFromMirror(const MirrorSettings& settings, IProgress* progress) {
  if (!CatalogMirroring::awaitEmptyQueue(settings.catalogID)) return false;
  const bool wasMirrored = isMirrored();
  mirroring_.unregister();

  DraftFile file(container_->container().path());
  const auto rebuilt = makeObject<CCommonDatabase>();
  rebuilt->rebuildProgress_ = progress;
  const MirroringData mirror{.mirrored = true, .catalogID = settings.catalogID, .mode = settings.mode};
  // The chain stops at the first step that fails, so the mirror is not started without a file to
  // fill. A restart that succeeds but brings no table at all counts as a failure too; otherwise an
  // empty catalog would replace the old content.
  const bool delivered =
      ProgressReport(progress).begin(CatalogText::kRebuildTitle, false) && file.create() &&
      rebuilt->createFile(file.path(), {.version = static_cast<uint16_t>(formatVersion_)}) &&
      CDBMirrorManager::getInstance()->restartMirroring(mirror, settings.configuration, rebuilt) &&
      (rebuilt->tables_->getTableCount() > 0 || reportError(CatalogError::kBadMirrorSettings, name()));
  if (!delivered) {
    if (wasMirrored) mirroring_.registerAsStored();
    return false;
  }

  if (!takeOverContent(*rebuilt)) {
    // The wipe may already have happened here, so unlike the failure above this one cannot just
    // return to the old state: the changes are abandoned and the catalog is marked as damaged.
    container_->container().abandon();
    markDamaged();
    return false;
  }
  damaged_ = false;
  return SUCCEEDED(container_->endRepair()) && applySaveMode() && mirroring_.registerAsStored() &&
         SUCCEEDED(container_->compact());
}

bool CCommonDatabase::takeOverContent(CCommonDatabase& rebuilt) {
  if (!wipe()) return false;
  for (const auto& [name, definition] : rebuilt.masterTable_->records().snapshots()) {
    if (!addMirroredTable(name, newPack(definition->bytes()))) return false;
  }
  bool cancelled = false;
  return rebuilt.reading([&] { return copyRecordsFrom(&rebuilt, nullptr, &cancelled); }) &&
         std::ranges::all_of(rebuilt.miscTable_->snapshots(),
                             [&](const auto& entry) { return miscTable_->writeRecord(entry.first, *entry.second); });
}

// Success without doing anything is intended for two cases: a relation table that this format no
// longer has, and one that putRebuildData() has already created before the mirror delivers its
// definition.
bool CCommonDatabase::addMirroredTable(const CXString& name, IPack* definition) {
  const bool isCategoryRelation = name == table_name::kRecordCategoryRelations;
  if (isObsoleteTable(name) || (isCategoryRelation && tables_->hasTable(name))) return true;
  const packs::LockedBytes bytes(definition);
  if (!bytes.view().isRecord()) return fail(CatalogError::kBadArgument);
  const Pack portable = storage::portableDefinition(bytes.view());
  return portable && addTable(name, portable);
}

bool CCommonDatabase::writeSettingsRecord(const CXString& name, IPack* record) {
  const packs::LockedBytes bytes(record);
  if (!bytes.view().isRecord()) return fail(CatalogError::kBadArgument);
  return miscTable_->writeRecord(name, bytes.view());
}

HRESULT CCommonDatabase::beginRebuildPhase(MirrorEntryKind phase, const CXString& table, int32_t count) {
  return toResult(changing([&] {
    // The phase is kept even when no table is opened, because addRebuildRecord() and
    // putRebuildData() go by it alone.
    rebuildPhase_ = phase;
    const ProgressReport report(rebuildProgress_);
    if (phase != MirrorEntryKind::kRecord) {
      if (phase > MirrorEntryKind::kNone) report.beginPhase(CatalogText::kRebuildingSettings);
      return true;
    }
    const bool holdsAssets = table == table_name::kAssetRecords;
    report.beginPhase(holdsAssets ? CatalogText::kRebuildingRecords : CatalogText::kRebuildingTable, count);
    return tables_->getTableByName(table, rebuildTable_.out());
  }));
}

HRESULT CCommonDatabase::addRebuildRecord(int32_t id, IPack* data) {
  return toResult(changing([&] {
    // Records that arrive outside a record phase are passed over as a success, so they don't stop
    // the mirror. Within one, a missing table is an error.
    if (rebuildPhase_ != MirrorEntryKind::kRecord) return true;
    if (!rebuildTable_) return reportError(CatalogError::kBadArgument);
    const auto record = recordOfValues(data);
    if (!record || FAILED(rebuildTable_->addRecordRaw(id, record))) return false;
    if (rebuildProgress_) rebuildProgress_->addValue(1);
    return true;
  }));
}

HRESULT CCommonDatabase::putRebuildData(const CXString& name, IPack* entry) {
  return toResult(changing([&] {
    if (rebuildPhase_ == MirrorEntryKind::kSettings) return writeSettingsRecord(name, entry);
    if (rebuildPhase_ != MirrorEntryKind::kTableDefinition) return true;
    if (!addMirroredTable(name, entry)) return false;

    using namespace table_name;
    // Runs after each definition, as the order of delivery is open. If the asset records come
    // first and the categories second, the second call finds both tables but no relation, and
    // creates and defines it.
    const bool lacksRelation = !isObsoleteTable(kRecordCategoryRelations) && tables_->hasTable(kAssetRecords) &&
                               tables_->hasTable(kCategories) && !tables_->hasTable(kRecordCategoryRelations);
    return !lacksRelation || (createTableOfKind(kRecordCategoryRelations, TableKind::kRelation) &&
                              masterTable_->defineRelation({kRecordCategoryRelations, kAssetRecords, kCategories}));
  }));
}

HRESULT CCommonDatabase::endRebuildPhase() {
  return toResult(writing([&] {
    rebuildPhase_ = MirrorEntryKind::kNone;
    // Drops the reference to the table, so that a later phase cannot write into it by mistake.
    rebuildTable_.release();
    return true;
  }));
}

// Gives the record a clone, so that it does not share its values with the caller's pack. Null
// values are reported and give null, as does a failure to clone or to set them.
CInterfacePtr<IRecord> CCommonDatabase::recordOfValues(IPack* values) {
  if (!values) fail(CatalogError::kNullPointer);
  const auto record = newRecord();
  const auto copy = values ? packs::clone(values) : nullptr;
  return record && copy && SUCCEEDED(record->setValuesPack(copy)) ? record : nullptr;
}
