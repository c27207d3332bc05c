// Brings back the table definitions and settings that a repair found missing: from their second copy, else from the
// built-in layout.
#include <set>

#include "base/values/pack_access.h"
#include "engine/catalog/common_database.h"
#include "engine/layout/default_layout_table.h"
#include "engine/layout/layout.h"
#include "engine/storage/master/definition_keys.h"
#include "engine/storage/records/record_file.h"

using namespace definition_key;
using storage::Container;

namespace {

// Refills the master table after a repair, and the order of the steps matters. Saved definitions
// go back first, then built-in tables that still have none are made, and at the end the listed
// container files that don't exist are created. findUnlistedRecords may hand a built-in table only
// files that no definition lists, so the saved copy has to claim its own files before that search.
// Records that can't be read are passed over, so a damaged one doesn't end the work.
constexpr int32_t kLogicalFileLimit = 4093;

std::set<int32_t> filesOfAll(const CNamedRecords& definitions) {
  std::set<int32_t> files;
  for (const auto& [name, definition] : definitions.snapshots()) {
    for (const int32_t file : storage::listedFiles(*definition)) files.insert(file);
  }
  return files;
}

const layout::Table* findTable(const layout::Layout& layout, const CXString& name) {
  const auto found = std::ranges::find(layout.tables, name, &layout::Table::name);
  return found == layout.tables.end() ? nullptr : &*found;
}

/// Calls `visit` for the records that can be read, until it answers false.
void forEachRecord(IRecordFile& file, const std::function<bool(PackView)>& visit) {
  const ErrorSilencer unreadableOnesAreLeftOut;
  int32_t count = 0;
  file.getRecordCount(&count);
  std::vector<int32_t> ids(count);
  if (count > 0 && FAILED(file.getRecordIDs(0, count, ids.data(), &count))) return;
  for (const int32_t id : ids) {
    Pack record;
    if (SUCCEEDED(file.readRecord(id, &record)) && !visit(record)) return;
  }
}

/// Whether the first record has the field that every record of that table has.
bool holdsRecordsOf(IRecordFile& file, const layout::Table& table) {
  bool holds = false;
  forEachRecord(file, [&](PackView record) {
    // The visitor stops at the first readable record, so one record decides. A file without
    // readable records answers false. The table must have at least one field.
    holds = record.has(table.fields.front().id);
    return false;
  });
  return holds;
}

}  // namespace

bool CCommonDatabase::restoreDefinitions() {
  CNamedRecords& definitions = masterTable_->records();
  Container& container = container_->container();
  const layout::Layout builtIn = layout::builtInLayout();

  // The copy may be older than the catalog: a table that has lost its file since was deleted.
  const auto adapt = [&](const CXString& name, PackView saved) {
    const std::set<int32_t> taken = filesOfAll(definitions);
    const auto isTaken = [&](int32_t file) { return taken.contains(file); };
    const std::optional<int32_t> records = saved[kFiles].getLong(kRecordFile);
    // Passes if no record file is listed, or if the listed one still exists and no present
    // definition has it.
    const bool hasRecords = !records || (container.pagesOf(*records) != CPageMaps::kVacant && !isTaken(*records));
    // An empty pack restores nothing. A built-in table goes on without its records, as it counts
    // as damaged, not as deleted.
    if (!hasRecords && !findTable(builtIn, name)) return Pack();
    if (std::ranges::none_of(storage::listedFiles(saved), isTaken)) return Pack::copyOf(saved);
    // Another definition has one of the listed files, so the list can't go back whole. With
    // records in 30 and an index in 31, of which 31 is taken, 30 alone is put into the new list.
    Pack definition = storage::portableDefinition(saved);
    Pack files = Pack::record();
    if (records && hasRecords && (!files.putLong(kRecordFile, *records) || !definition.putPack(kFiles, files))) {
      return Pack();
    }
    return definition;
  };
  if (!definitions.restoreMissing(container.savedCopy().definitions, adapt)) return false;
  for (const layout::Table& table : builtIn.tables) {
    if (table.hasRecords() && !definitions.hasRecord(table.name) && !restoreBuiltInTable(table)) return false;
  }

  const CXString relation = table_name::kRecordCategoryRelations;
  // Looked up after the saved copy has gone in, since that may have brought the relation back. An
  // obsolete one stays missing.
  const bool lacksRelation = !isObsoleteTable(relation) && !definitions.hasRecord(relation);
  if (lacksRelation &&
      (!createTableOfKind(relation, TableKind::kRelation) ||
       !masterTable_->defineRelation({relation, table_name::kAssetRecords, table_name::kCategories}))) {
    return false;
  }
  return makeListedFiles();
}

// The repair makes the category cache anew, and an older one would not fit the categories.
bool CCommonDatabase::restoreSettings() {
  return miscTable_->restoreMissing(
      container_->container().savedCopy().settings, [](const CXString& name, PackView saved) {
        return name == CCommonDBMiscTable::kCategoryCacheRecord ? Pack() : Pack::copyOf(saved);
      });
}

// An index whose pages are lost opens as an empty file, and is then built anew like all others.
bool CCommonDatabase::makeListedFiles() {
  return SUCCEEDED(storage::guarded([&] {
    Container& container = container_->container();
    for (const int32_t file : filesOfAll(masterTable_->records())) {
      // Existing files keep their content: if 20 has pages and 21 is vacant, only 21 is created.
      if (file < kLogicalFileLimit && container.pagesOf(file) == CPageMaps::kVacant) container.createFileAt(file);
    }
  }));
}

// Tries the numbers 1 to 4092 and answers the first unlisted record file whose records fit the
// table. Failing that, it answers the last empty one: with 12 and 15 empty and a fitting 18 the
// result is 18, and without 18 it is 15. No value means that neither was found.
std::optional<int32_t> CCommonDatabase::findUnlistedRecords(const layout::Table& table) {
  Container& container = container_->container();
  const std::set<int32_t> listed = filesOfAll(masterTable_->records());
  std::optional<int32_t> empty;
  for (int32_t number = 1; number < kLogicalFileLimit; ++number) {
    const bool isFixed = number == CDBMasterTable::kLogicalFile || number == CCommonDBMiscTable::kLogicalFile;
    if (isFixed || listed.contains(number) || container.pagesOf(number) <= 0) continue;
    if (!storage::RecordStore::isStore({container, number})) continue;
    const auto file = makeObject<CRecordFile>();
    int32_t count = 0;
    if (FAILED(file->open(container_, number)) || FAILED(file->getRecordCount(&count))) continue;
    if (count == 0) empty = number;
    if (holdsRecordsOf(*file, table)) return number;
  }
  return empty;
}

// Of the user's own fields nothing but their values is left. No new field may get one of their IDs.
bool CCommonDatabase::restoreBuiltInTable(const layout::Table& table) {
  Pack definition = Pack::record();
  std::set<int32_t> usedIDs;
  if (const std::optional<int32_t> number = findUnlistedRecords(table)) {
    Pack files = Pack::record();
    if (!files.putLong(kRecordFile, *number) || !definition.putPack(kFiles, files)) return false;
    const auto file = makeObject<CRecordFile>();
    if (FAILED(file->open(container_, *number))) return false;
    // Built-in fields are gathered too. Records with values in the fields 1, 2 and 130 give these
    // three IDs, each once, however many records have them.
    forEachRecord(*file, [&](PackView record) {
      for (const PackItem& value : record) usedIDs.insert(static_cast<int32_t>(value.key));
      return true;
    });
  }
  // A table object that is still there under this name belongs to the lost definition, so it is
  // detached and closed before the new one is added.
  if (CInterfacePtr<ITablePrivate> old; tables_->hasTable(table.name)) {
    if (!tables_->detachTable(table.name, old.out()) || FAILED(old->close())) return false;
  }
  const std::vector<int32_t> ids(usedIDs.begin(), usedIDs.end());
  CInterfacePtr<ITablePrivate> made;
  // The order counts: the table has to be added before it can be fetched by name and given its
  // layout, and the used IDs are entered under that name last.
  return definition.putLong(kTableKind, static_cast<int32_t>(table.kind)) && addTable(table.name, definition) &&
         tables_->getTableByName(table.name, made.out()) &&
         SUCCEEDED(made->copyLayoutFrom(makeObject<CDefaultLayoutTable>(table)->unknown())) &&
         SUCCEEDED(masterTable_->addUsedFieldIDs(table.name, ids));
}

bool CCommonDatabase::createStringList(const CXString& name) {
  if (!createTableOfKind(name, TableKind::kStringList)) return false;
  const layout::Layout builtIn = layout::builtInLayout();
  const layout::Table* const table = findTable(builtIn, name);
  CInterfacePtr<ITablePrivate> made;
  // A name that the built-in layout doesn't know is no failure: the list then stays as
  // createTableOfKind made it.
  return !table || (tables_->getTableByName(name, made.out()) &&
                    SUCCEEDED(made->copyLayoutFrom(makeObject<CDefaultLayoutTable>(*table)->unknown())));
}
