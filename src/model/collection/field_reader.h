// Reads one field of any records of a collection's catalogs. Found records are read in blocks, which spares a server
// many requests. The collection does not answer for the others, so those come from their catalogs one by one.
// One thread uses an object.
#pragma once

#include <functional>
#include <map>
#include <span>

#include "base/pack/pack_view.h"
#include "interfaces/catalog/super_collection_types.h"

class CMultiCatalogCollection;
struct IAssetTagCollection;
struct IProgress;
struct ITableLayout;

class FieldReader {
 public:
  static constexpr size_t kRecordsPerBlock = 1024;

  /// The value is empty when the record has none; that of the categories is their IDs. False ends the reading.
  using Visitor = std::function<bool(const tRecordRec& record, ByteSpan value)>;

  /// The field is a binary one or the categories. `progress` may be null.
  FieldReader(CMultiCatalogCollection* collection, const GUID& field, IProgress* progress);
  FieldReader(const FieldReader&) = delete;
  FieldReader& operator=(const FieldReader&) = delete;
  ~FieldReader();

  /// Visits the records in their order, leaving out those that are gone. A cancel is a failure.
  bool read(std::span<const tRecordRec> records, const Visitor& visit);

 private:
  struct Catalog {
    CInterfacePtr<ITableLayout> layout;
    CInterfacePtr<IAssetTagCollection> allRecords;
  };

  bool readBlock(std::span<const tRecordRec> block, const Visitor& visit);
  bool readOne(const tRecordRec& record, const Visitor& visit);
  const Catalog* open(int32_t catalogID);

  CMultiCatalogCollection* collection_;
  GUID field_;
  IProgress* progress_;
  std::map<int32_t, Catalog> catalogs_;
};
