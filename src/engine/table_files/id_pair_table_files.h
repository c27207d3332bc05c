// The two sides of a relation table: an index from left to right IDs and its mirror image. Safe from any thread.
#pragma once

#include <mutex>

#include "engine/table_files/listed_file.h"

class CIDPairTableFiles {
 public:
  CIDPairTableFiles(ILogicalFileMgr* logicalFiles, IMasterTable* masterTable, CXString tableName)
      : logicalFiles_(logicalFiles), masterTable_(masterTable), tableName_(std::move(tableName)) {}

  /// With `exists`, a missing file is reported there and `*index` is null; without, it is created.
  bool getLeftFile(IIntegerIndex** index, bool* exists) { return getFile(left_, index, exists); }
  bool getRightFile(IIntegerIndex** index, bool* exists) { return getFile(right_, index, exists); }
  bool deletePairFiles();
  /// Gives every entry of each side its mirrored entry in the other; a side that cannot be read is filled anew.
  /// Adds `progressShare` in all to `progress`, which may be null, as may `stopped`.
  bool checkMirrors(IProgress* progress, int32_t progressShare, bool* stopped);

 private:
  struct Side {
    FourCC key;
    CInterfacePtr<IIntegerIndex> index;
  };

  storage::ListedFile listing(const Side& side) const { return {logicalFiles_, masterTable_, tableName_, side.key}; }
  bool open(Side& side, bool mayCreate);
  bool getFile(Side& side, IIntegerIndex** index, bool* exists);

  const CInterfacePtr<ILogicalFileMgr> logicalFiles_;
  const CInterfacePtr<IMasterTable> masterTable_;
  const CXString tableName_;
  std::recursive_mutex lock_;
  Side left_{"LefF"_fcc, nullptr};
  Side right_{"RigF"_fcc, nullptr};
};
