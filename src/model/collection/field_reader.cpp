#include "model/collection/field_reader.h"

#include "base/error/error.h"
#include "base/values/value_objects.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/pseudo_fields.h"
#include "model/collection/multi_catalog_collection.h"
#include "operations/catalogs/catalog_helpers.h"

namespace {

/// Empty for a record that is gone.
CInterfacePtr<IAssetTag> fetch(IAssetTagCollection* records, int32_t recordID, std::initializer_list<int32_t> fields) {
  const ErrorSilencer quiet;
  CInterfacePtr<IAssetTag> tag;
  records->getAssetTagByID(recordID, newIDList(fields), tag.out());
  return tag;
}

}  // namespace

FieldReader::FieldReader(CMultiCatalogCollection* collection) : collection_(collection) {}

FieldReader::~FieldReader() {
  const ErrorSilencer quiet;
  for (const auto& [id, catalog] : catalogs_) catalog.allRecords->close();
}

const FieldReader::Catalog* FieldReader::open(int32_t catalogID) {
  if (const auto known = catalogs_.find(catalogID); known != catalogs_.end()) return &known->second;
  CInterfacePtr<IAssetTagSuperCollection> records;
  CInterfacePtr<ICatalog> member;
  Catalog catalog;
  if (!collection_->getAssetTagSuperCollection(records.out()) ||
      FAILED(records->getCatalogByID(catalogID, member.out(), nullptr, nullptr)) || !member ||
      FAILED(member->getRecordLayout(catalog.layout.out())) ||
      !duCreateAssetTagCollection(member, catalog.allRecords.out())) {
    return nullptr;
  }
  return &(catalogs_[catalogID] = std::move(catalog));
}

std::optional<std::vector<uint8_t>> FieldReader::bytes(const tRecordRec& record, const GUID& field) {
  const Catalog* catalog = open(record.catalogID);
  bool exists = false;
  int32_t fieldID = 0;
  if (!catalog || FAILED(catalog->layout->hasField(field, &exists))) return std::nullopt;
  if (!exists) return std::vector<uint8_t>();
  if (FAILED(catalog->layout->getFieldID(field, &fieldID))) return std::nullopt;
  const auto tag = fetch(catalog->allRecords, record.recordID, {fieldID, pseudo_field::kWithoutCategories});
  return tag ? readBinaryValue(tag.as<IAssetInformation>(), field) : std::vector<uint8_t>();
}

std::optional<std::vector<int32_t>> FieldReader::categories(const tRecordRec& record) {
  const Catalog* catalog = open(record.catalogID);
  if (!catalog) return std::nullopt;
  const auto tag = fetch(catalog->allRecords, record.recordID, {pseudo_field::kCategories});
  const auto assigned = tag.as<IAssetTagCategories>();
  int32_t count = 0;
  if (assigned && FAILED(assigned->countCategories(&count))) return std::nullopt;
  std::vector<int32_t> ids(count);
  for (int32_t index = 0; index < count; ++index) {
    if (FAILED(assigned->getCategoryID(index, &ids[index]))) return std::nullopt;
  }
  return ids;
}
