// The values of many records in one pack, and counts by day.
#include "access/access_error.h"
#include "access/collections/super_collection_local.h"
#include "access/collections/tag_values.h"
#include "base/pack/pack.h"
#include "base/values/value_objects.h"
#include "interfaces/database/database.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/database/table.h"
#include "interfaces/fields/table_names.h"

namespace {

namespace key = field_values_key;

struct WantedField {
  GUID masterUID;
  BaseType type;
  tSuperFieldEntry entry;

  bool isCategories() const { return masterUID == CSuperLayout::m_fidCategories; }
};

/// Those of the wanted fields that one catalog has.
struct CatalogFields {
  CInterfacePtr<IAssetTagCollection> records;
  std::vector<WantedField> fields;
  CInterfacePtr<IIDList> fieldIDs;
};

CatalogFields fieldsOfCatalog(const tCollectionRec& member, std::span<const GUID> uids, const CSuperLayout& layout) {
  CatalogFields own{.records = member.collection};
  std::vector<int32_t> ids;
  for (const GUID& uid : uids) {
    const auto field = layout.getMasterFieldEntry(uid);
    const auto entry = field ? field->entryOf(member.catalogID) : std::nullopt;
    if (!entry) continue;
    own.fields.push_back({uid, field->type.type, *entry});
    if (!own.fields.back().isCategories()) ids.push_back(entry->shortID);
  }
  if (std::ranges::none_of(own.fields, &WantedField::isCategories)) ids.push_back(pseudo_field::kWithoutCategories);
  own.fieldIDs = newIDList(ids);
  return own;
}

std::optional<std::vector<int32_t>> readCategories(IAssetTag* tag) {
  const auto categories = queryInterface<IAssetTagCategories>(tag);
  int32_t count = 0;
  if (!categories || FAILED(categories->countCategories(&count))) return std::nullopt;
  std::vector<int32_t> ids(count);
  for (int32_t i = 0; i < count; ++i) {
    if (FAILED(categories->getCategoryID(i, &ids[i]))) return std::nullopt;
  }
  return ids;
}

std::optional<std::vector<uint8_t>> readBytes(IAssetTag* tag, const GUID& field) {
  const auto values = queryInterface<IAssetInformation>(tag);
  uint32_t size = 0;
  if (!values || FAILED(values->getBinarySize(field, &size))) return std::nullopt;
  std::vector<uint8_t> bytes(size);
  if (size > 0 && FAILED(values->getBinary(field, bytes.data(), size, &size))) return std::nullopt;
  return bytes;
}

bool put(Pack& pack, const CXString& text) { return pack.putString(key::kValue, text.view()); }
bool put(Pack& pack, bool value) { return pack.putBool(key::kValue, value); }
bool put(Pack& pack, int32_t value) { return pack.putLong(key::kValue, value); }
bool put(Pack& pack, uint32_t value) { return pack.putLong(key::kValue, static_cast<int32_t>(value)); }
bool put(Pack& pack, int64_t value) { return pack.putInt64(key::kValue, value); }
bool put(Pack& pack, double value) { return pack.putDouble(key::kValue, value); }
bool put(Pack& pack, const std::vector<int32_t>& values) { return pack.putLongs(key::kValue, values); }
bool put(Pack& pack, const std::vector<uint8_t>& bytes) { return pack.putBytes(key::kValue, bytes); }

bool putValue(Pack& pack, IAssetTag* tag, const WantedField& field) {
  using tag_values::read;
  const int32_t id = field.entry.shortID;
  const auto putRead = [&](const auto& value) { return value && put(pack, *value); };
  switch (field.type) {
    case BaseType::kString:
      return putRead(read(tag, &IAssetInformation3::getStringByID, id));
    case BaseType::kBool:
      return putRead(read(tag, &IAssetInformation3::getBoolByID, id));
    case BaseType::kInteger:
      return putRead(read(tag, &IAssetInformation3::getLongByID, id));
    case BaseType::kReal:
      return putRead(read(tag, &IAssetInformation3::getDoubleByID, id));
    case BaseType::kDate:
      return putRead(read(tag, &IAssetInformation3::getDateByID, id));
    case BaseType::kStringList:
      return putRead(tag_values::readListEntries(tag, id));
    case BaseType::kInt64:
      return putRead(read(tag, &IAssetInformation5::getLong64ByID, id));
    default:
      return putRead(readBytes(tag, field.entry.fieldUID));
  }
}

Pack packOf(const WantedField& field, BaseType type) {
  Pack pack = Pack::record();
  const bool done = pack.putGUID(key::kField, field.masterUID) && pack.putLong(key::kType, static_cast<int32_t>(type));
  return done ? std::move(pack) : Pack();
}

/// Appends nothing for a field without a value.
bool appendField(Pack& list, IAssetTag* tag, const WantedField& field) {
  if (field.isCategories()) {
    const auto ids = readCategories(tag);
    if (!ids || ids->empty()) return ids.has_value();
    Pack pack = packOf(field, BaseType::kInteger);
    return put(pack, *ids) && list.appendPack(pack);
  }
  const auto present = tag_values::read(tag, &IAssetInformation3::hasValueByID, field.entry.shortID);
  if (present != true) return present.has_value();
  Pack pack = packOf(field, field.type);
  return putValue(pack, tag, field) && list.appendPack(pack);
}

bool appendRecord(Pack& list, const tRecordRec& item, IAssetTag* tag, std::span<const WantedField> fields) {
  Pack values = Pack::list();
  const auto append = [&](const WantedField& field) { return appendField(values, tag, field); };
  Pack record = Pack::record();
  return std::ranges::all_of(fields, append) && record.putLong(key::kCatalogID, item.catalogID) &&
         record.putLong(key::kRecordID, item.recordID) && record.putPack(key::kList, values) && list.appendPack(record);
}

bool addDailyCounts(const tCollectionRec& member, const GUID& field, uint32_t firstDay, std::span<int32_t> sums) {
  const auto layout = member.layout();
  bool exists = false;
  if (!layout || FAILED(layout->hasField(field, &exists))) return false;
  if (!exists) return true;

  int32_t fieldID = 0;
  const auto database = member.database();
  CInterfacePtr<ITable> table;
  if (!database || FAILED(layout->getFieldID(field, &fieldID))) return false;
  if (FAILED(database->getTable(table_name::kAssetRecords, table.out()))) return false;

  const auto counter = table.as<ITable3>();
  std::vector<int32_t> counts(sums.size());
  const auto days = static_cast<int32_t>(counts.size());
  if (!counter || FAILED(counter->countRecordsPerDay(fieldID, firstDay, counts.data(), days))) return false;
  std::ranges::transform(sums, counts, sums.begin(), std::plus());
  return true;
}

}  // namespace

HRESULT CSuperCollectionLocal::getRecordFieldValues(const GUID* fieldUIDs, int32_t fieldCount, IPack** values) {
  return getRecordFieldValuesOfFields(nullptr, 0, fieldUIDs, fieldCount, values);
}

HRESULT CSuperCollectionLocal::getRecordFieldValuesOfFields(const tRecordRec* pairs, int32_t pairCount,
                                                            const GUID* fieldUIDs, int32_t fieldCount, IPack** values) {
  if (!values || pairCount < 0 || fieldCount < 0 || (fieldCount > 0 && !fieldUIDs)) {
    return fail(AccessError::kBadArgument);
  }
  std::map<int32_t, CatalogFields> fieldsOf;
  for (const tCollectionRec& member : members()) {
    fieldsOf[member.catalogID] = fieldsOfCatalog(member, std::span(fieldUIDs, fieldCount), layout_);
  }

  // Built without an object for each of its packs, which takes longer than reading the values.
  Pack records = Pack::list();
  for (const tRecordRec& item : pairs ? ItemList::Items(pairs, pairs + pairCount) : items_.all()) {
    const CatalogFields& wanted = fieldsOf[item.catalogID];
    CInterfacePtr<IAssetTag> tag;
    {
      const ErrorSilencer silence;
      if (!wanted.records || FAILED(wanted.records->getAssetTagByID(item.recordID, wanted.fieldIDs, tag.out())))
        continue;
    }
    if (!appendRecord(records, item, tag, wanted.fields)) return E_FAIL;
  }
  const auto result = newRecordPack();
  const ByteSpan items = records.view().data();
  const bool done =
      result && SUCCEEDED(result->recPutData(key::kList, pack_type::kList, items.data(), std::ssize(items)));
  return done ? result.handOut(values) : E_FAIL;
}

HRESULT CSuperCollectionLocal::getRecordValues(int32_t catalogID, int32_t recordID, IIDList* fields, IPack** values) {
  const auto member = findMember(catalogID);
  if (!member) return S_OK;
  const auto records = member->collection.as<IAssetTagCollection3>();
  return records ? records->getRecordData(recordID, fields, values) : E_FAIL;
}

HRESULT CSuperCollectionLocal::getDailyStatistics(const GUID& fieldUID, uint32_t firstDay, int32_t* counts,
                                                  int32_t length) {
  if (length < 0 || (length > 0 && !counts)) return fail(AccessError::kBadArgument);
  const std::span sums(counts, length);
  std::ranges::fill(sums, 0);
  return toResult(sums.empty() || std::ranges::all_of(members(), [&](const tCollectionRec& member) {
                    return addDailyCounts(member, fieldUID, firstDay, sums);
                  }));
}
