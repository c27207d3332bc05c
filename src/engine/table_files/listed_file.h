// A file of a table whose logical-file number the master table keeps under a key. Failures are thrown.
#pragma once

#include <optional>

#include "engine/storage/index_interfaces.h"
#include "engine/storage/io/guarded.h"
#include "engine/storage/record_file_interface.h"
#include "interfaces/engine/master_table.h"

namespace storage {

struct ListedFile {
  ILogicalFileMgr* container;
  IMasterTable* masterTable;
  const CXString& table;
  FourCC key;

  std::optional<int32_t> number() const;
  /// Opens the file; when it is not listed, creates and lists it if `mayCreate`. Whether it is open now.
  bool open(IIndexFile& index, bool mayCreate) const;
  bool open(IRecordFile& file, bool mayCreate) const;
  void unlist() const;
};

}  // namespace storage
