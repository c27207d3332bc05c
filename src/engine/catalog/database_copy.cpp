// New catalogs, copies and backups.
#include <random>

#include "base/util/scope_guard.h"
#include "base/values/pack_access.h"
#include "engine/catalog/common_database.h"
#include "engine/catalog/draft_file.h"
#include "engine/catalog/progress_report.h"
#include "interfaces/database/catalog_properties.h"
#include "interfaces/database/table_browsing.h"

namespace {

using Tables = std::vector<CInterfacePtr<ITablePrivate>>;

CXString catalogNameFor(const CXString& fileName) {
  const CXString extension = kCatalogExtension;
  const bool cut = fileName.length() > extension.length() && fileName.endsWith(extension);
  return cut ? fileName.substring(0, fileName.length() - extension.length()) : fileName;
}

std::optional<Tables> tablesOf(IDatabasePrivate* source) {
  int32_t count = 0;
  if (FAILED(source->getTableCount(&count))) return std::nullopt;
  Tables tables(count);
  for (int32_t index = 0; index < count; ++index) {
    if (FAILED(source->getTableAt(index, tables[index].out()))) return std::nullopt;
  }
  return tables;
}

/// The entries of a string list belong to the layout.
bool isStringList(const CInterfacePtr<ITablePrivate>& table) {
  TableKind kind{};
  return SUCCEEDED(table->getTableKind(&kind)) && kind == TableKind::kStringList;
}

bool removeIfPresent(IPack* pack, FourCC key) { return !packs::has(pack, key) || SUCCEEDED(pack->recDeleteItem(key)); }

/// Keeps writers out of another catalog, so that a copy shows it at one moment.
class [[nodiscard]] SourceAccess {
 public:
  explicit SourceAccess(IDatabasePrivate* source) {
    if (!queryInterface<IDatabase>(source)) return;
    for (const auto& table : tablesOf(source).value_or(Tables())) {
      if (!table_) table_ = table.as<ITableBrowsing>();
    }
    if (table_ && FAILED(table_->beginRead())) table_.release();
  }
  SourceAccess(const SourceAccess&) = delete;
  ~SourceAccess() { end(); }

  void end() {
    if (table_) table_->endRead();
    table_.release();
  }

 private:
  CInterfacePtr<ITableBrowsing> table_;
};

}  // namespace

bool CCommonDatabase::createInPlaceOf(IFileRef* target, const std::function<bool(CCommonDatabase& draft)>& fill) {
  if (!checkNew()) return false;
  ScopeGuard closeOnFailure([&] { closeCatalog(); });
  if (!target) return fail(CatalogError::kNullPointer);
  CXString path;
  CXString fileName;
  if (FAILED(target->getPath(&path)) || FAILED(target->getFileName(&fileName))) return false;

  DraftFile file(path.toUtf8());
  const auto draft = makeObject<CCommonDatabase>();
  const auto build = [&] {
    bool categoriesDamaged = false;
    return draft->miscTable_->setCatalogName(catalogNameFor(fileName)) && fill(*draft) &&
           draft->categories_.restoreCategoryTree(&categoriesDamaged) &&
           (!categoriesDamaged || draft->categories_.reloadCategories(nullptr));
  };
  if (!file.reserveTarget() || !draft->createFile(file.path(), creationFormat_) || !draft->writing(build) ||
      FAILED(draft->closeCatalog()) || !file.replaceTarget()) {
    return false;
  }
  closeOnFailure.dismiss();
  return SUCCEEDED(open(target));
}

HRESULT CCommonDatabase::createWithLayout(IDatabasePrivate* layout, IFileRef* target) {
  CInterfacePtr<IDatabasePrivate> source = layout;
  if (!source && !getDefaultLayout(source.out())) return E_FAIL;
  const SourceAccess access(source);
  return toResult(createInPlaceOf(target, [&](CCommonDatabase& draft) {
    if (!draft.copyCatalogContents(source)) return false;
    const auto properties = draft.miscTable_->getCatalogProperties();
    const auto origin = static_cast<int32_t>(std::random_device()() | 1);  // 0 stands for none.
    return packs::put(properties, catalog_property::kOrigin, origin) &&
           draft.miscTable_->setCatalogProperties(properties);
  }));
}

bool CCommonDatabase::copyTable(ITablePrivate* source) {
  CXString name;
  TableKind kind{};
  if (FAILED(source->getName(&name)) || FAILED(source->getTableKind(&kind))) return false;
  if (isObsoleteTable(name)) return true;
  CInterfacePtr<ITablePrivate> table;
  return createTableOfKind(name, kind) && tables_->getTableByName(name, table.out()) &&
         (kind == TableKind::kRelation || SUCCEEDED(table->copyLayoutFrom(source)));
}

bool CCommonDatabase::copyCatalogContents(IDatabasePrivate* source) {
  CInterfacePtr<IPack> pack;
  if (const auto catalog = queryInterface<IDatabase>(source)) {
    if (FAILED(catalog->getUserPermissions(pack.out())) || !miscTable_->setUserPermissions(pack)) return false;
  }
  const auto tables = tablesOf(source);
  if (!tables || !std::ranges::all_of(*tables, [&](ITablePrivate* table) { return copyTable(table); })) return false;

  int32_t relations = 0;
  if (FAILED(source->countRelations(&relations))) return false;
  for (int32_t index = 0; index < relations; ++index) {
    CDBMasterTable::Relation relation;
    if (FAILED(source->getRelationAt(index, &relation.name, &relation.leftTable, &relation.rightTable))) return false;
    if (!isObsoleteTable(relation.name) && !masterTable_->defineRelation(relation)) return false;
  }

  if (FAILED(source->getCatalogProperties(pack.out()))) return false;
  return !pack || (removeIfPresent(pack, catalog_property::kStatistics) &&
                   removeIfPresent(pack, catalog_property::kMirroring) && miscTable_->setCatalogProperties(pack));
}

bool CCommonDatabase::copySettingsFrom(IDatabase* source, CopyMode mode) {
  CXString name;
  if (FAILED(source->getCatalogName(&name))) return false;
  if (mode == CopyMode::kCopy) name = moduleString(CatalogText::kCopyPrefix) + name;
  if (!miscTable_->setCatalogName(name)) return false;

  if (const auto owner = queryInterface<IGroups>(source)) {
    CInterfacePtr<IPack> groups;
    if (FAILED(owner->getGroups(groups.out())) || !miscTable_->setGroups(groups)) return false;
  }
  CXString password;
  if (mode == CopyMode::kConversion && FAILED(source->getWriteAccessPassword(&password))) return false;
  return password.isEmpty() || miscTable_->setPassword(password);
}

bool CCommonDatabase::copyRecordsFrom(IDatabasePrivate* source, IProgress* progress, bool* cancelled) {
  auto tables = tablesOf(source);
  if (!tables) return false;
  std::erase_if(*tables, isStringList);
  int64_t total = 0;
  for (const auto& table : *tables) {
    int32_t count = 0;
    if (FAILED(table->countRecords(&count))) return false;
    total += count;
  }

  // Records that are copied are no news, so the triggers in the properties must not hear of them.
  const auto properties = miscTable_->getCatalogProperties();
  if (!properties || !miscTable_->setCatalogProperties(newRecordPack())) return false;

  const ProgressReport report(progress);
  report.beginPhase(CatalogText::kCopyingTables, total);
  for (const auto& table : *tables) {
    CXString name;
    if (FAILED(table->getName(&name))) return false;
    if (isObsoleteTable(name)) continue;
    CInterfacePtr<ITablePrivate> own;
    if (!tables_->getTableByName(name, own.out()) || FAILED(own->copyRecordsFrom(table, progress, cancelled))) {
      return false;
    }
    *cancelled = *cancelled || report.isCancelled();
    if (*cancelled) break;
  }
  auto* const original = dynamic_cast<CCommonDatabase*>(source);
  if (original && !*cancelled && !categories_.copyUnreadableOnes(original->categories_)) return false;
  return miscTable_->setCatalogProperties(properties);
}

bool CCommonDatabase::copyCatalog(IDatabase* source, IFileRef* target, CopyMode mode, IProgress* progress,
                                  bool* cancelled) {
  if (cancelled) *cancelled = false;
  const auto structure = queryInterface<IDatabasePrivate>(source);
  if (!structure) return fail(CatalogError::kMissingInterface);
  bool sourceIsDamaged = false;
  if (FAILED(source->getContainerMark(&sourceIsDamaged))) return false;
  // A damaged catalog may not show all its tables, and its copy would pass for a sound one.
  if (sourceIsDamaged) return fail(CatalogError::kDamaged);

  const ProgressReport report(progress);
  if (!report.begin(mode == CopyMode::kCopy ? CatalogText::kCopyTitle : CatalogText::kConvertTitle, true)) return false;
  report.beginPhase(CatalogText::kCreatingCatalog);

  SourceAccess access(structure);
  CInterfacePtr<IPack> properties;
  bool stopped = false;
  const bool created = createInPlaceOf(target, [&](CCommonDatabase& draft) {
    return SUCCEEDED(source->getCatalogProperties(properties.out())) && draft.copyCatalogContents(structure) &&
           draft.copySettingsFrom(source, mode) && draft.copyRecordsFrom(structure, progress, &stopped) && !stopped;
  });
  access.end();
  if (cancelled) *cancelled = stopped;
  if (!created) return stopped;

  // The copy is complete and in place, so a mirror that refuses it costs only the mirroring.
  const ErrorSilencer toldInTheLog;
  if (packs::has(properties, catalog_property::kMirroring) && FAILED(setCatalogProperties(properties))) {
    logMirroringNotice(MirroringNotice::kSwitchedOff, name());
  }
  return true;
}

HRESULT CCommonDatabase::copyFrom(IDatabase* source, IFileRef* target, IProgress* progress, bool* cancelled) {
  return toResult(copyCatalog(source, target, CopyMode::kCopy, progress, cancelled));
}

HRESULT CCommonDatabase::convert(IFileRef* backup, IFileRef* target, IProgress* progress, bool* cancelled) {
  const auto source = makeObject<CCommonDatabase>();
  source->setReadOnly();
  if (SUCCEEDED(source->openKindOne(backup)) &&
      copyCatalog(source, target, CopyMode::kConversion, progress, cancelled) && SUCCEEDED(source->closeCatalog())) {
    return S_OK;
  }
  closeCatalog();
  return E_FAIL;
}

HRESULT CCommonDatabase::writeMinimalBackup(IFileRef*, IProgress*) { return fail(CatalogError::kNotSupported); }

HRESULT CCommonDatabase::writeFullBackup(IFileRef* target, IProgress* progress) {
  if (!target) return fail(CatalogError::kNullPointer);
  const auto prepare = [&] {
    if (reloadingFromMirror_) return reportError(CatalogError::kBeingRepaired, name());
    // The copy must not pass for a sound catalog, nor take the place of one.
    if (damaged_) container_->handleDamage();
    if (!damaged_) {
      const ErrorSilencer opensWithoutIt;  // the disk may be full, which is a reason for a backup on another one
      categories_.saveCache();
    }
    return true;
  };
  // Others go on working while the copy is made.
  return toResult(reading(prepare) && ProgressReport(progress).begin(CatalogText::kBackupTitle, true) &&
                  SUCCEEDED(container_->writeFullBackup(target, progress)));
}

HRESULT CCommonDatabase::copyFileTo(const CXString& path) {
  return toResult(reading([&] { return SUCCEEDED(container_->copyFileTo(path.toUtf8())); }));
}

HRESULT CCommonDatabase::backupTo(const CXString& path, IPack*, IProgress* progress) {
  const auto target = newFileRef(path);
  return target ? writeFullBackup(target, progress) : E_FAIL;
}
