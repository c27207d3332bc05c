// The values of many records in one pack, and counts by day.
#include "access/access_error.h"
#include "access/collections/super_collection_local.h"
#include "access/collections/tag_values.h"
#include "base/pack/pack_writer.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "interfaces/database/cached_collection.h"
#include "interfaces/database/counted_days.h"
#include "interfaces/database/database.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/database/stored_records.h"
#include "interfaces/database/table.h"
#include "interfaces/fields/table_names.h"

namespace {

namespace key = field_values_key;

/// Writers wait while so many records are read.
constexpr size_t kMostAtOnce = 1000;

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
  CInterfacePtr<IStoredRecords> storedTexts;  ///< When all the fields are texts.
};

CInterfacePtr<IStoredRecords> storedRecordsOf(IAssetTagCollection* records) {
  const auto wrapper = queryInterface<IGetBaseObject>(records);
  CInterfacePtr<IUnknown> base;
  return wrapper && SUCCEEDED(wrapper->getBaseObject(base.out())) ? base.as<IStoredRecords>() : nullptr;
}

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
  const auto isText = [](const WantedField& field) { return !field.isCategories() && field.type == BaseType::kString; };
  if (std::ranges::all_of(own.fields, isText)) own.storedTexts = storedRecordsOf(own.records);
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

void put(PackWriter& pack, const CXString& text) { pack.add(key::kValue, pack_type::kUnicode, bytesOf(text.view())); }
void put(PackWriter& pack, bool value) { pack.add(key::kValue, pack_type::kBool, bytesOfValue(value)); }
void put(PackWriter& pack, int32_t value) { pack.addLong(key::kValue, value); }
void put(PackWriter& pack, uint32_t value) { pack.addLong(key::kValue, static_cast<int32_t>(value)); }
void put(PackWriter& pack, int64_t value) { pack.add(key::kValue, pack_type::kInt64, bytesOfValue(value)); }
void put(PackWriter& pack, double value) { pack.add(key::kValue, pack_type::kDouble, bytesOfValue(value)); }
void put(PackWriter& pack, const std::vector<int32_t>& values) {
  pack.add(key::kValue, pack_type::kLong, bytesOf(values));
}
void put(PackWriter& pack, const std::vector<uint8_t>& bytes) { pack.add(key::kValue, pack_type::kByte, bytes); }

bool putValue(PackWriter& pack, IAssetTag* tag, const WantedField& field) {
  using tag_values::read;
  const int32_t id = field.entry.shortID;
  const auto putRead = [&](const auto& value) {
    if (value) put(pack, *value);
    return value.has_value();
  };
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

void beginField(PackWriter& list, const WantedField& field, BaseType type) {
  list.begin(0, pack_type::kRecord);
  list.add(key::kField, pack_type::kGuid, bytesOfValue(field.masterUID));
  list.addLong(key::kType, static_cast<int32_t>(type));
}

/// Appends nothing for a field without a value.
bool appendField(PackWriter& list, IAssetTag* tag, const WantedField& field) {
  if (field.isCategories()) {
    const auto ids = readCategories(tag);
    if (!ids || ids->empty()) return ids.has_value();
    beginField(list, field, BaseType::kInteger);
    put(list, *ids);
    list.end();
    return true;
  }
  const auto present = tag_values::read(tag, &IAssetInformation3::hasValueByID, field.entry.shortID);
  if (present != true) return present.has_value();
  beginField(list, field, field.type);
  const bool done = putValue(list, tag, field);
  list.end();
  return done;
}

/// `appendFields` appends to the record's list.
template <class AppendFields>
bool appendRecord(PackWriter& list, const tRecordRec& item, const AppendFields& appendFields) {
  list.begin(0, pack_type::kRecord);
  list.addLong(key::kCatalogID, item.catalogID);
  list.addLong(key::kRecordID, item.recordID);
  list.begin(key::kList, pack_type::kList);
  const bool done = appendFields();
  list.end();
  list.end();
  return done;
}

/// For texts that are stored as they are packed. False, with nothing appended, for others.
bool appendStoredTexts(PackWriter& list, const tRecordRec& item, PackView stored, std::span<const WantedField> fields) {
  const auto valueOf = [&](const WantedField& field) { return stored[static_cast<FourCC>(field.entry.shortID)]; };
  const auto isPlain = [&](const WantedField& field) {
    const PackView value = valueOf(field);
    return !value || (value.type() == pack_type::kUnicode && value.data().size() % sizeof(char16_t) == 0);
  };
  return std::ranges::all_of(fields, isPlain) && appendRecord(list, item, [&] {
           for (const WantedField& field : fields) {
             const PackView value = valueOf(field);
             if (!value) continue;
             beginField(list, field, field.type);
             list.add(key::kValue, pack_type::kUnicode, value.data());
             list.end();
           }
           return true;
         });
}

/// Answers for how many of the records, from the first on, that was all.
int32_t appendStoredTexts(PackWriter& list, std::span<const tRecordRec> items, CatalogFields& wanted) {
  if (!wanted.storedTexts) return 0;
  std::vector<int32_t> ids(items.size());
  std::ranges::transform(items, ids.begin(), &tRecordRec::recordID);
  const auto append = [&, next = items.begin()](PackView stored) mutable {
    return appendStoredTexts(list, *next++, stored, wanted.fields);
  };
  const ErrorSilencer othersAreReadByTag;
  int32_t count = 0;
  if (FAILED(wanted.storedTexts->visitRecords(ids, append, &count))) wanted.storedTexts = nullptr;
  return count;
}

/// Leaves out a record that cannot be read.
bool appendByTag(PackWriter& list, const tRecordRec& item, const CatalogFields& wanted) {
  CInterfacePtr<IAssetTag> tag;
  {
    const ErrorSilencer silence;
    if (!wanted.records || FAILED(wanted.records->getAssetTagByID(item.recordID, wanted.fieldIDs, tag.out()))) {
      return true;
    }
  }
  return appendRecord(list, item, [&] {
    return std::ranges::all_of(wanted.fields, [&](const auto& field) { return appendField(list, tag, field); });
  });
}

/// Records of one catalog.
bool appendRecords(PackWriter& list, std::span<const tRecordRec> items, CatalogFields& wanted) {
  while (!items.empty()) {
    items = items.subspan(appendStoredTexts(list, items, wanted));
    if (items.empty()) break;
    if (!appendByTag(list, items.front(), wanted)) return false;
    items = items.subspan(1);
  }
  return true;
}

bool addDailyCounts(const tCollectionRec& member, const GUID& field, uint32_t firstDay, IIDList* among,
                    std::span<int32_t> sums) {
  const auto layout = member.layout();
  bool exists = false;
  if (!layout || FAILED(layout->hasField(field, &exists))) return false;
  if (!exists) return true;

  int32_t fieldID = 0;
  const auto database = member.database();
  CInterfacePtr<ITable> table;
  if (!database || FAILED(layout->getFieldID(field, &fieldID))) return false;
  if (FAILED(database->getTable(table_name::kAssetRecords, table.out()))) return false;

  const auto counter = table.as<ICountedDays>();
  std::vector<int32_t> counts(sums.size());
  const auto days = static_cast<int32_t>(counts.size());
  if (!counter || FAILED(counter->countPerDay(fieldID, firstDay, among, counts.data(), days))) return false;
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

  PackWriter records(pack_type::kList);
  const ItemList::Items items = pairs ? ItemList::Items(pairs, pairs + pairCount) : items_.all();
  constexpr size_t kUsualSize = 96;  // of a record, and of a value
  records.reserve(items.size() * kUsualSize * (1 + fieldCount));
  const auto inOneCatalog = [](const tRecordRec& one, const tRecordRec& next) {
    return one.catalogID == next.catalogID;
  };
  for (size_t start = 0; start < items.size();) {
    const auto rest = std::span(items).subspan(start, std::min(kMostAtOnce, items.size() - start));
    const auto end = std::ranges::adjacent_find(rest, std::not_fn(inOneCatalog));
    const auto portion = end == rest.end() ? rest : rest.first(end - rest.begin() + 1);
    if (!appendRecords(records, portion, fieldsOf[portion.front().catalogID])) return E_FAIL;
    start += portion.size();
  }
  const auto result = newRecordPack();
  const ByteSpan packed = records.view().data();
  if (std::ssize(packed) > INT32_MAX) return fail(Error::kOutOfMemory);
  const bool done =
      result && SUCCEEDED(result->recPutData(key::kList, pack_type::kList, packed.data(), std::ssize(packed)));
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
                    CInterfacePtr<IIDList> visible;
                    return SUCCEEDED(getVisibleRecords(member.catalogID, visible.out())) &&
                           addDailyCounts(member, fieldUID, firstDay, visible, sums);
                  }));
}
