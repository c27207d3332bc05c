// The relations of the records that a file brings in. The file names records by their numbers in the catalog that it
// comes from, so relations are stored once all have got their new ones. Those to records that don't come along, or of a
// file that doesn't tell the numbers, are dropped.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "services/values/asset_xref_field.h"

struct ICatalog;

class ImportedRelations {
 public:
  using Values = std::vector<std::pair<GUID, CAssetXRefField>>;

  /// `numberInFile` is empty when the file doesn't tell it.
  void add(const std::string& numberInFile, int32_t recordID, Values values);
  /// Changes nothing but these fields, and forgets what it has stored.
  bool store(ICatalog* catalog);

 private:
  struct Related {
    int32_t recordID;
    std::string origin;  ///< What the numbers of its catalog begin with in the file.
    Values values;
  };

  std::unordered_map<std::string, int32_t> newNumbers_;
  std::vector<Related> related_;
};
