// The live table objects of an open catalog, ordered by name and compared with case. Safe to call from any thread.
#pragma once

#include <map>
#include <mutex>
#include <shared_mutex>

#include "engine/tables/table_catalog.h"
#include "interfaces/database/table.h"

class CAbstractTable;
class CDBMasterTable;
class CTempFile;
struct ILogicalFileMgr;

class CTableList {
 public:
  /// The catalog and its temporary container outlive the list.
  CTableList(ILogicalFileMgr* container, CDBMasterTable* masterTable, TableCatalog& catalog, CTempFile& tempFile);
  /// Closes the tables that are still listed.
  ~CTableList();

  /// Adds every table of the master table, unless the list has tables or `*damaged` is set already.
  /// `damaged` may be null; it is set, and never cleared, when a table needs repair.
  bool loadAll(bool* damaged);
  /// Makes and opens the object of a table that the master table defines; error 8023 when it is listed.
  bool addTable(const CXString& name, bool* damaged);
  /// Hands the table over without closing it; error 8024 when it is not listed.
  bool detachTable(const CXString& name, ITablePrivate** table);
  void closeAll();

  bool hasTable(const CXString& name) const;
  int32_t getTableCount() const;
  /// Error 8024.
  bool getTableByName(const CXString& name, ITablePrivate** table) const;
  /// Error 8010. `name` may be null.
  bool getTableAt(int32_t index, CXString* name, ITablePrivate** table) const;

  /// An interface of the named table; empty, with error 8024 or 8016, when there is none.
  template <class Interface>
  CInterfacePtr<Interface> tableAs(const CXString& name) const {
    CInterfacePtr<Interface> found;
    queryTable(name, Interface::kIID, found.outVoid());
    return found;
  }

 private:
  CInterfacePtr<CAbstractTable> createTableObject(const CXString& name, TableKind kind);
  CInterfacePtr<ITablePrivate> find(const CXString& name) const;
  void queryTable(const CXString& name, const IID& iid, void** object) const;

  const CInterfacePtr<ILogicalFileMgr> container_;
  const CInterfacePtr<CDBMasterTable> masterTable_;
  TableCatalog& catalog_;
  CTempFile& tempFile_;
  /// Held while a table is opened, which must not keep readers of the list waiting.
  std::mutex addLock_;
  mutable std::shared_mutex lock_;
  std::map<CXString, CInterfacePtr<ITablePrivate>> tables_;
};
