// Where a table lives. The references are good until the table is closed; the counted parts as long as it exists.
#pragma once

#include "engine/storage/container_interfaces.h"
#include "engine/storage/master/master_table.h"
#include "engine/tables/table_list.h"

struct TableContext {
  CXString name;
  CInterfacePtr<CDBMasterTable> masterTable;
  CInterfacePtr<ILogicalFileMgr> container;
  CInterfacePtr<IPhysicalFile> physicalFile;
  TableCatalog& catalog;
  const CTableList& tables;
  CTempFile& tempFile;
  int32_t formatVersion = 0;

  /// Of the catalog, for messages.
  CXString fileName() const;
  bool holdsAssets() const { return name == table_name::kAssetRecords; }
  bool holdsCategories() const { return name == table_name::kCategories; }
  /// Old catalogs keep their dates in local time, and the categories of their records in a relation table.
  bool isLegacyFormat() const { return formatVersion < kCurrentFormatVersion; }
};
