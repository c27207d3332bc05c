#include "engine/tables/table_list.h"

#include "engine/tables/qor_id_pair_table.h"
#include "engine/tables/qor_table.h"
#include "engine/tables/string_list_table.h"

CTableList::CTableList(ILogicalFileMgr* container, CDBMasterTable* masterTable, TableCatalog& catalog,
                       CTempFile& tempFile)
    : container_(container), masterTable_(masterTable), catalog_(catalog), tempFile_(tempFile) {}

CTableList::~CTableList() { closeAll(); }

bool CTableList::loadAll(bool* damaged) {
  if ((damaged && *damaged) || getTableCount() > 0) return true;
  return std::ranges::all_of(masterTable_->records().names(),
                             [&](const CXString& name) { return addTable(name, damaged); });
}

CInterfacePtr<CAbstractTable> CTableList::createTableObject(const CXString& name, TableKind kind) {
  TableContext context{name, masterTable_, container_, container_.as<IPhysicalFile>(), catalog_, *this, tempFile_};
  if (!context.physicalFile) {
    fail(TableError::kMissingInterface);
    return nullptr;
  }
  if (FAILED(container_->getFormatVersion(&context.formatVersion, nullptr))) return nullptr;
  switch (kind) {
    case TableKind::kStringList:
      return makeObject<CStringListTable>(context);
    case TableKind::kRelation:
      return makeObject<CQorIDPairTable>(context);
    default:
      return makeObject<CQorTable>(context);
  }
}

bool CTableList::addTable(const CXString& name, bool* damaged) {
  const std::scoped_lock adding(addLock_);
  if (hasTable(name)) return fail(TableError::kTableExists, name);
  TableKind kind{};
  if (FAILED(masterTable_->readTableKind(name, &kind))) return false;
  const CInterfacePtr<CAbstractTable> table = createTableObject(name, kind);
  if (!table || !table->open(damaged)) return false;

  const std::scoped_lock guard(lock_);
  tables_.emplace(name, table);
  return true;
}

bool CTableList::detachTable(const CXString& name, ITablePrivate** table) {
  if (!getTableByName(name, table)) return false;
  const std::scoped_lock guard(lock_);
  tables_.erase(name);
  return true;
}

void CTableList::closeAll() {
  std::unique_lock guard(lock_);
  const auto closing = tables_;
  guard.unlock();
  for (const auto& [name, table] : closing) table->close();
  guard.lock();
  tables_.clear();
  guard.unlock();
}

CInterfacePtr<ITablePrivate> CTableList::find(const CXString& name) const {
  const std::shared_lock guard(lock_);
  const auto entry = tables_.find(name);
  return entry == tables_.end() ? nullptr : entry->second;
}

bool CTableList::hasTable(const CXString& name) const { return find(name) != nullptr; }

int32_t CTableList::getTableCount() const {
  const std::shared_lock guard(lock_);
  return static_cast<int32_t>(tables_.size());
}

bool CTableList::getTableByName(const CXString& name, ITablePrivate** table) const {
  *table = find(name).detach();
  return *table || reportError(TableError::kNoSuchTable, name);
}

bool CTableList::getTableAt(int32_t index, CXString* name, ITablePrivate** table) const {
  std::shared_lock guard(lock_);
  if (index < 0 || index >= std::ssize(tables_)) {
    guard.unlock();
    return fail(TableError::kBadArgument);
  }
  const auto& entry = *std::next(tables_.begin(), index);
  if (name) *name = entry.first;
  return SUCCEEDED(entry.second.handOut(table));
}

void CTableList::queryTable(const CXString& name, const IID& iid, void** object) const {
  CInterfacePtr<ITablePrivate> table;
  if (getTableByName(name, table.out()) && FAILED(table->QueryInterface(iid, object))) {
    fail(TableError::kMissingInterface);
  }
}
