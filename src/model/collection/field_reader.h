// Reads single fields of any record of a collection's catalogs. The collection itself answers only for its found
// records, which a record filter is just replacing. One thread uses an object.
#pragma once

#include <map>
#include <optional>
#include <vector>

#include "interfaces/catalog/super_collection_types.h"

class CMultiCatalogCollection;
struct IAssetTag;
struct IAssetTagCollection;
struct IIDList;
struct ITableLayout;

class FieldReader {
 public:
  explicit FieldReader(CMultiCatalogCollection* collection);
  FieldReader(const FieldReader&) = delete;
  FieldReader& operator=(const FieldReader&) = delete;
  ~FieldReader();

  /// Both are empty for a record without a value and for one that is gone, and nothing when the catalog fails.
  std::optional<std::vector<uint8_t>> bytes(const tRecordRec& record, const GUID& field);
  std::optional<std::vector<int32_t>> categories(const tRecordRec& record);

 private:
  struct Catalog {
    CInterfacePtr<ITableLayout> layout;
    CInterfacePtr<IAssetTagCollection> allRecords;
  };

  const Catalog* open(int32_t catalogID);

  CMultiCatalogCollection* collection_;
  std::map<int32_t, Catalog> catalogs_;
};
