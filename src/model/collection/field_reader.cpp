#include "model/collection/field_reader.h"
#include "interfaces/database/super_collection.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/values/progress.h"

#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/pseudo_fields.h"
#include "model/collection/multi_catalog_collection.h"
#include "operations/catalogs/catalog_helpers.h"

namespace {

namespace key = field_values_key;

bool isCancelled(IProgress* progress) {
  bool cancelled = false;
  return progress && SUCCEEDED(progress->isCancelled(&cancelled)) && cancelled;
}

bool isItemOf(PackView item, const tRecordRec& record) {
  return item.getLong(key::kCatalogID) == record.catalogID && item.getLong(key::kRecordID) == record.recordID;
}

std::optional<std::vector<int32_t>> categoriesOf(IAssetTag* tag) {
  const auto assigned = queryInterface<IAssetTagCategories>(tag);
  int32_t count = 0;
  if (!assigned || FAILED(assigned->countCategories(&count))) return std::nullopt;
  std::vector<int32_t> ids(count);
  for (int32_t index = 0; index < count; ++index) {
    if (FAILED(assigned->getCategoryID(index, &ids[index]))) return std::nullopt;
  }
  return ids;
}

/// Empty for a record that is gone.
CInterfacePtr<IAssetTag> fetch(IAssetTagCollection* records, int32_t recordID, std::initializer_list<int32_t> fields) {
  const ErrorSilencer quiet;
  CInterfacePtr<IAssetTag> tag;
  records->getAssetTagByID(recordID, newIDList(fields), tag.out());
  return tag;
}

}  // namespace

FieldReader::FieldReader(CMultiCatalogCollection* collection, const GUID& field, IProgress* progress)
    : collection_(collection), field_(field), progress_(progress) {}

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

bool FieldReader::read(std::span<const tRecordRec> records, const Visitor& visit) {
  if (records.size() == 1) return !isCancelled(progress_) && readOne(records.front(), visit);
  for (size_t start = 0; start < records.size(); start += kRecordsPerBlock) {
    if (!readBlock(records.subspan(start, std::min(kRecordsPerBlock, records.size() - start)), visit)) return false;
  }
  return true;
}

bool FieldReader::readBlock(std::span<const tRecordRec> block, const Visitor& visit) {
  CInterfacePtr<IPack> values;
  if (!collection_->getRecordFieldValues(block, {&field_, 1}, values.out())) return false;
  const packs::LockedBytes reply(values);
  const PackView items = reply.view()[key::kList];
  auto next = items.begin();
  return std::ranges::all_of(block, [&](const tRecordRec& record) {
    if (isCancelled(progress_)) return false;
    if (next == items.end() || !isItemOf(next->value, record)) return readOne(record, visit);
    const PackView fields = next->value[key::kList];
    ++next;
    return visit(record, fields.count() > 0 ? fields.begin()->value[key::kValue].data() : ByteSpan());
  });
}

bool FieldReader::readOne(const tRecordRec& record, const Visitor& visit) {
  const Catalog* catalog = open(record.catalogID);
  if (!catalog) return false;
  if (field_ == record_field_uid::kCategories) {
    const auto tag = fetch(catalog->allRecords, record.recordID, {pseudo_field::kCategories});
    if (!tag) return true;
    const auto ids = categoriesOf(tag);
    return ids && visit(record, {reinterpret_cast<const uint8_t*>(ids->data()), ids->size() * sizeof(int32_t)});
  }

  bool exists = false;
  int32_t fieldID = 0;
  if (FAILED(catalog->layout->hasField(field_, &exists))) return false;
  if (!exists) return visit(record, {});
  if (FAILED(catalog->layout->getFieldID(field_, &fieldID))) return false;
  const auto tag = fetch(catalog->allRecords, record.recordID, {fieldID, pseudo_field::kWithoutCategories});
  if (!tag) return true;
  const auto value = readBinaryValue(tag.as<IAssetInformation>(), field_);
  return value && visit(record, *value);
}
