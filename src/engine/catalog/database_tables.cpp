// The catalog's tables and relations, and the collections and browsers over them.
#include "base/values/value_objects.h"
#include "engine/catalog/catalog_error.h"
#include "engine/catalog/common_database.h"
#include "engine/collection/collection_factory.h"
#include "engine/storage/master/definition_keys.h"
#include "interfaces/database/id_pair_table.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/database/table_browsing.h"
#include "interfaces/values/id_list.h"

namespace {

// 256 << 10 is 262144, and 1 << 20 is 1048576, so a collection asks for four times the room of a
// browser.
constexpr int32_t kScratchSpaceForBrowser = 256 << 10;
constexpr int32_t kScratchSpaceForCollection = 1 << 20;

// Null stands for each failure: no query, no table name, or no table of that name that can be
// browsed. Callers need just one test.
CInterfacePtr<ITableBrowsing> tableOf(const CTableList& tables, IQuery* query) {
  CXString name;
  if (!query) fail(CatalogError::kNullPointer);
  return query && SUCCEEDED(query->getTableName(&name)) ? tables.tableAs<ITableBrowsing>(name) : nullptr;
}

}  // namespace

// Tables that cannot be fetched are left out, so the result can be shorter than getTableCount().
// The list holds references of its own and stays valid while the loops over it add tables to the
// catalog.
std::vector<CInterfacePtr<ITablePrivate>> CCommonDatabase::allTables() const {
  std::vector<CInterfacePtr<ITablePrivate>> all;
  for (int32_t index = 0; index < tables_->getTableCount(); ++index) {
    CInterfacePtr<ITablePrivate> table;
    if (tables_->getTableAt(index, nullptr, table.out())) all.push_back(std::move(table));
  }
  return all;
}

HRESULT CCommonDatabase::getTableCount(int32_t* count) {
  *count = tables_->getTableCount();
  return toResult(checkOpen());
}

HRESULT CCommonDatabase::getTableAt(int32_t index, ITablePrivate** table) {
  return toResult(checkOpen() && tables_->getTableAt(index, nullptr, table));
}

template <class Interface>
HRESULT CCommonDatabase::getTableAs(const CXString& name, Interface** table) {
  // A closed catalog takes the same path as an unknown name: null is handed out.
  return (checkOpen() ? tables_->tableAs<Interface>(name) : nullptr).handOut(table);
}

HRESULT CCommonDatabase::getTable(const CXString& name, ITable** table) { return getTableAs(name, table); }

HRESULT CCommonDatabase::getStringListTable(const CXString& name, IStringListTable** table) {
  return getTableAs(name, table);
}

HRESULT CCommonDatabase::getIDPairTable(const CXString& name, IIDPairTable** table) { return getTableAs(name, table); }

// From the current format version on, the relation between records and categories is not a table
// any more. The rebuild asks this before it adds or creates one.
bool CCommonDatabase::isObsoleteTable(const CXString& name) const {
  return formatVersion_ >= kCurrentFormatVersion && name == table_name::kRecordCategoryRelations;
}

// Enters the definition in the master table first and then opens the table from it. Both new
// tables and those from a mirror come through here.
bool CCommonDatabase::addTable(const CXString& name, PackView definition) {
  if (!masterTable_->createTable(name, definition)) return false;
  // The index kind is set before the table is opened, so that the table finds it in its definition
  // from the start.
  const bool indexesCategories = name == table_name::kAssetRecords && formatVersion_ >= kCurrentFormatVersion;
  if (indexesCategories &&
      FAILED(masterTable_->setIndexKind(name, pseudo_field::kCategories, index_bits::kWholeValue))) {
    return false;
  }
  return tables_->addTable(name, nullptr);
}

// The definition holds nothing but the kind; fields come later. An empty name is refused before
// anything is written.
bool CCommonDatabase::createTableOfKind(const CXString& name, TableKind kind) {
  if (name.isEmpty()) return fail(CatalogError::kBadArgument);
  Pack definition = Pack::record();
  return definition.putLong(definition_key::kTableKind, static_cast<int32_t>(kind)) && addTable(name, definition);
}

template <class Interface>
HRESULT CCommonDatabase::createTableAs(const CXString& name, TableKind kind, Interface** table) {
  // Fetching the table is part of the change, so a table that was created but lacks the wanted
  // interface makes the change fail.
  return toResult(checkWritable() &&
                  changing([&] { return createTableOfKind(name, kind) && SUCCEEDED(getTableAs(name, table)); }));
}

HRESULT CCommonDatabase::createTable(const CXString& name, ITable** table) {
  return createTableAs(name, TableKind::kRecords, table);
}

HRESULT CCommonDatabase::createTableKind1(const CXString& name, ITable** table) {
  return createTableAs(name, TableKind::kRecordsWithFieldProperties, table);
}

HRESULT CCommonDatabase::createStringListTable(const CXString& name, IStringListTable** table) {
  return createTableAs(name, TableKind::kStringList, table);
}

HRESULT CCommonDatabase::createIDPairTable(const CXString& name, IIDPairTable** table) {
  return createTableAs(name, TableKind::kRelation, table);
}

HRESULT CCommonDatabase::deleteTable(const CXString& name) {
  return toResult(checkWritable() && changing([&] {
                    CInterfacePtr<ITablePrivate> table;
                    // The categories keep a cache and loaded data of their own. Both have to go
                    // before the table does, and the cache is marked first, while a failure can
                    // still stop the deletion with everything loaded.
                    if (name == table_name::kCategories) {
                      if (!categories_.markCategoryCacheStale()) return false;
                      categories_.unload();
                    }
                    // Detached first, so that the list does not hold a table that is being
                    // deleted. If the deletion fails, the table is closed and opened again under
                    // its name, and the call still reports the failure.
                    if (!tables_->detachTable(name, table.out())) return false;
                    if (SUCCEEDED(table->deleteTable())) return true;
                    table->close();
                    tables_->addTable(name, nullptr);
                    return false;
                  }));
}

// Proposes a name but does not reserve it. Until a table is created with it, a second call can
// give the same one.
HRESULT CCommonDatabase::makeUniqueTableName(const CXString& wanted, CXString* name) {
  if (!checkUsable()) return E_FAIL;
  *name = masterTable_->proposeTableName(wanted);
  return S_OK;
}

// The relation table has to exist already, for example from createIDPairTable(); this adds which
// two tables it connects.
HRESULT CCommonDatabase::createRelation(const CXString& name, const CXString& leftTable, const CXString& rightTable) {
  return toResult(changing([&] {
    // To the master table, an unknown name would be a sign of damage.
    return tables_->tableAs<IIDPairTable>(name) && masterTable_->defineRelation({name, leftTable, rightTable});
  }));
}

HRESULT CCommonDatabase::countRelations(int32_t* count) {
  *count = static_cast<int32_t>(masterTable_->relations().size());
  return toResult(checkOpen());
}

HRESULT CCommonDatabase::getRelationAt(int32_t index, CXString* name, CXString* leftTable, CXString* rightTable) {
  if (!checkOpen()) return E_FAIL;
  const auto relations = masterTable_->relations();
  // Valid positions run from 0 to the count less one: with two relations, 0 and 1. The outputs are
  // written only after this test.
  if (index < 0 || index >= std::ssize(relations)) return fail(CatalogError::kBadArgument);
  *name = relations[index].name;
  *leftTable = relations[index].leftTable;
  *rightTable = relations[index].rightTable;
  return S_OK;
}

HRESULT CCommonDatabase::createRecordBrowser(IQuery* query, IIDList* fieldIDs, IRecordBrowser** browser) {
  return toResult(reading([&] {
    const auto table = tableOf(*tables_, query);
    const auto found = newIDList();
    // The room in the temporary file is checked before the search starts, so a lack of it shows up
    // before the work is done. The browser gets the finished list of hits, while a collection is
    // given the query itself.
    return table && found && tempFile_.checkFreeSpace(kScratchSpaceForBrowser) &&
           SUCCEEDED(table->findRecords(query, found)) &&
           SUCCEEDED(newRecordBrowser(table, found, fieldIDs).handOut(browser));
  }));
}

HRESULT CCommonDatabase::createCollection(IQuery* query, ICollection** collection) {
  // Without a permission query there is nothing to filter by, so false for unfiltered makes no
  // difference here.
  return createCollection(query, false, nullptr, collection);
}

HRESULT CCommonDatabase::createCollection(IQuery* query, bool unfiltered, IQuery* permissionQuery,
                                          ICollection** collection) {
  return toResult(reading([&] {
    const auto table = tableOf(*tables_, query);
    // If unfiltered is set, a permission query that was passed is dropped and does not reach the
    // collection.
    return table && tempFile_.checkFreeSpace(kScratchSpaceForCollection) &&
           SUCCEEDED(newQorCollection(this, table, query, unfiltered ? nullptr : permissionQuery).handOut(collection));
  }));
}
