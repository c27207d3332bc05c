// Finds, creates and deletes the record file of a table and its index of view permissions. It takes no lock.
#pragma once

#include "engine/table_files/listed_file.h"

class CTableRecordFiles {
 public:
  CTableRecordFiles(ILogicalFileMgr* logicalFiles, IMasterTable* masterTable, CXString tableName)
      : logicalFiles_(logicalFiles), masterTable_(masterTable), tableName_(std::move(tableName)) {}

  /// Files that do not exist are created, unless `readOnly`: then they stay unopened. `*damaged`, which may be null,
  /// is set when a change of the record file was left unfinished, and is never cleared.
  bool openFiles(bool readOnly, bool* damaged);
  /// False for the unopened record file of a read-only catalog.
  bool hasRecordFile() const { return hasRecordFile_; }
  /// Error 8010 before `openFiles`.
  bool getRecordFile(IRecordFile** file) const;
  bool getStringIndex(IStringIndex** index) const;
  bool deleteFiles();

 private:
  CInterfacePtr<IRecordFile> openRecordFile(FourCC key, bool readOnly, bool* damaged);
  CInterfacePtr<IStringIndex> openStringIndex(bool readOnly);
  storage::ListedFile listing(FourCC key) const { return {logicalFiles_, masterTable_, tableName_, key}; }

  const CInterfacePtr<ILogicalFileMgr> logicalFiles_;
  const CInterfacePtr<IMasterTable> masterTable_;
  const CXString tableName_;
  CInterfacePtr<IRecordFile> recordFile_;
  CInterfacePtr<IStringIndex> stringIndex_;
  bool filesOpen_ = false;
  bool hasRecordFile_ = false;
};
