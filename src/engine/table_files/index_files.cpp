#include "engine/table_files/index_files.h"

#include <algorithm>

#include "base/language/language.h"
#include "base/values/pack_access.h"
#include "engine/indexers/phoneme_data.h"
#include "engine/storage/index/id_lists.h"
#include "engine/storage/io/bytes.h"
#include "engine/storage/io/guarded.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/values/id_list.h"
#include "interfaces/values/record.h"
#include "services/values/asset_xref_field.h"

using namespace storage;

namespace {

/// The change of one field of one record. `before` and `after` are null where the field has no value.
struct FieldChange {
  int32_t field;
  int32_t recordID;
  IRecord* before;
  IRecord* after;
  int32_t oldPosition = -1;
  int32_t newPosition = -1;
};

/// The fields in which a record has values. A table has far more indexes than its records have values, so they are
/// listed once.
class ValueFields {
 public:
  /// `record` may be null.
  explicit ValueFields(IRecord* record) {
    int32_t count = 0;
    if (record) check(record->getValueCount(&count));
    if (count == 0) return;
    bool present = false;
    check(record->hasValue(kNoField, &present));  // This fails for damaged values.
    CInterfacePtr<IPack> values;
    check(record->getValuesPack(values.out()));
    const packs::LockedBytes locked(values);
    for (const PackItem& item : locked.view()) fields_.push_back(static_cast<int32_t>(item.key));
    std::ranges::sort(fields_);
  }

  bool contain(int32_t field) const { return std::ranges::binary_search(fields_, field); }

 private:
  static constexpr int32_t kNoField = 0;

  std::vector<int32_t> fields_;
};

bool isUndefined(IRecord* record, int32_t field, CInterfacePtr<IIDList>& undefined) {
  if (!undefined) {
    undefined = newIDList();
    check(undefined && SUCCEEDED(record->getUndefinedFieldIDs(undefined)));
  }
  bool found = false;
  check(undefined->findID(field, &found, nullptr));
  return found;
}

// ---- The values that a record gives an index

std::vector<uint8_t> readBytes(IRecord* record, int32_t field) {
  auto bytes = readFieldBytes(record, field);
  check(bytes.has_value());
  return std::move(*bytes);
}

std::vector<int32_t> readIntegers(IRecord* record, int32_t field) {
  std::vector<int32_t> values;
  if (field == kCategoriesField) {
    const std::vector<uint8_t> bytes = readBytes(record, field);
    values.resize(bytes.size() / sizeof(int32_t));
    for (size_t i = 0; i < values.size(); ++i) values[i] = load<int32_t>(&bytes[i * sizeof(int32_t)], std::endian::big);
    return values;
  }
  const auto lists = queryInterface<IRecord3>(record);
  int32_t count = 1;
  if (lists) check(lists->getLongArray(field, nullptr, &count));
  values.resize(count);
  if (count > 0)
    check(count == 1 ? record->getLong(field, values.data()) : lists->getLongArray(field, values.data(), &count));
  return values;
}

std::vector<double> readReal(IRecord* record, int32_t field) {
  std::vector<double> value(1);
  check(record->getDouble(field, value.data()));
  return value;
}

std::vector<int64_t> readInt64(IRecord* record, int32_t field) {
  const auto wide = queryInterface<IRecord2>(record);
  require(wide != nullptr, Fault::kMissingInterface);
  std::vector<int64_t> value(1);
  check(wide->getInt64(field, value.data()));
  return value;
}

std::vector<CXString> readText(IRecord* record, int32_t field) {
  std::vector<CXString> value(1);
  check(record->getString(field, value.data()));
  return value;
}

std::vector<CXString> readRelations(IRecord* record, int32_t field) {
  CAssetXRefField references;
  check(references.setData(readBytes(record, field)));
  std::vector<GUID> relations;
  references.getAssetRelations(&relations);
  std::vector<CXString> texts;
  for (const GUID& relation : relations) texts.emplace_back(relation.toString());
  return texts;
}

// ---- Bringing one index up to date

/// Removes the values that went and adds those that came. Answers whether there were any before, and are any now.
template <typename Read, typename Remove, typename Add>
std::pair<bool, bool> applyDifference(const FieldChange& change, Read read, Remove remove, Add add) {
  using Values = decltype(read(nullptr, 0));
  const Values before = change.before ? read(change.before, change.field) : Values();
  const Values after = change.after ? read(change.after, change.field) : Values();
  for (const auto& value : before) {
    if (std::ranges::find(after, value) == after.end()) check(remove(value));
  }
  for (const auto& value : after) {
    if (std::ranges::find(before, value) == before.end()) check(add(value));
  }
  return {!before.empty(), !after.empty()};
}

template <typename Index, typename Read>
void updateNumbers(Index* index, FieldChange& change, Read read) {
  applyDifference(
      change, read, [&](auto value) { return index->removeValue(value, change.recordID, &change.oldPosition); },
      [&](auto value) { return index->addValue(value, change.recordID, &change.newPosition); });
}

bool holdsRelations(const CIndexFile& entry, int32_t flavour) {
  return flavour == index_bits::kSuffixes && isCrossReferenceField(entry.fieldGUID);
}

bool holdsWords(IndexKey key, const CIndexFile& entry) {
  const bool isOfParts = key.flavour == index_bits::kWords || key.flavour == index_bits::kSuffixes;
  return entry.kind == IndexKind::kString && isOfParts && !holdsRelations(entry, key.flavour);
}

void updateTexts(const CIndexFile& entry, int32_t flavour, FieldChange& change) {
  IStringIndex* index = entry.as<IStringIndex>();
  const int32_t id = change.recordID;
  const bool relations = holdsRelations(entry, flavour);
  const bool whole = relations || index_flavour::isWholeValue(flavour);
  const bool words = flavour == index_bits::kWords;
  const auto remove = [&](const CXString& text) {
    if (whole) return index->removeValue(text.view(), id, nullptr, &change.oldPosition);
    return words ? index->removeWords(text.view(), id) : index->removeWordSuffixes(text.view(), id);
  };
  const auto add = [&](const CXString& text) {
    if (whole) return index->addValue(text.view(), id, nullptr, &change.newPosition);
    return words ? index->addWords(text.view(), id) : index->addWordSuffixes(text.view(), id);
  };
  const auto [had, has] = applyDifference(change, relations ? readRelations : readText, remove, add);
  if (had != has) check(has ? index->addToHasValueList(id) : index->removeFromHasValueList(id));
}

/// A value that is no sound sequence is stored without an entry.
void updatePhonemes(IPhonemeIndex* index, FieldChange& change) {
  const auto dataOf = [&](IRecord* record) {
    return record ? readBytes(record, change.field) : std::vector<uint8_t>();
  };
  const std::vector<uint8_t> after = dataOf(change.after);
  if (after == dataOf(change.before)) return;
  check(index->removeKey(change.recordID, &change.oldPosition));
  const std::vector<uint8_t> codes = parsePhonemeData(after);
  if (!codes.empty()) check(index->insertCodes(change.recordID, codes, &change.newPosition));
}

void updateContentIndex(CCustomIndexer& indexer, const FieldChange& change) {
  if (change.before) {
    check(change.after ? indexer.recordChanged(change.before, change.after) : indexer.recordRemoved(change.before));
  }
  if (change.after) check(indexer.recordAdded(change.after));
}

void updateIndex(const CIndexFile& entry, int32_t flavour, FieldChange& change) {
  switch (entry.kind) {
    case IndexKind::kInteger:
      return updateNumbers(entry.as<IIntegerIndex>(), change, readIntegers);
    case IndexKind::kReal:
      return updateNumbers(entry.as<IRealIndex>(), change, readReal);
    case IndexKind::kLongInteger:
      return updateNumbers(entry.as<ILongIntegerIndex>(), change, readInt64);
    case IndexKind::kString:
      return updateTexts(entry, flavour, change);
    case IndexKind::kPhoneme:
      return updatePhonemes(entry.as<IPhonemeIndex>(), change);
    case IndexKind::kNone:
      return;
  }
}

void notePositions(IPack* changes, const FieldChange& change) {
  if (change.oldPosition < 0 && change.newPosition < 0) return;
  CInterfacePtr<IPack> positions = packs::findPack(changes, change.field);
  if (!positions) positions = newRecordPack();
  check(positions != nullptr);
  if (change.oldPosition >= 0) check(positions->recPutLong(kOldPositionKey, change.oldPosition));
  if (change.newPosition >= 0) check(positions->recPutLong(kNewPositionKey, change.newPosition));
  check(changes->recPutPack(change.field, positions));
}

bool attach(CCustomIndexer& indexer, const CIndexFile& entry, int32_t position) {
  switch (entry.kind) {
    case IndexKind::kInteger:
      return indexer.attachIntegerIndex(entry.as<IIntegerIndex>(), position);
    case IndexKind::kString:
      return indexer.attachStringIndex(entry.as<IStringIndex>(), position);
    case IndexKind::kReal:
      return indexer.attachRealIndex(entry.as<IRealIndex>(), position);
    case IndexKind::kLongInteger:
      return indexer.attachLongIndex(entry.as<ILongIntegerIndex>(), position);
    case IndexKind::kPhoneme:
      return indexer.attachPhonemeIndex(entry.as<IPhonemeIndex>(), position);
    case IndexKind::kNone:
      break;
  }
  return true;
}

int32_t idOf(IRecord* record) {
  int32_t id = -1;
  check(record->getRecordID(&id));
  return id;
}

}  // namespace

IndexKind indexKindOf(BaseType type) {
  switch (type) {
    case BaseType::kString:
      return IndexKind::kString;
    case BaseType::kBool:
    case BaseType::kInteger:
    case BaseType::kDate:
    case BaseType::kStringList:
      return IndexKind::kInteger;
    case BaseType::kReal:
      return IndexKind::kReal;
    case BaseType::kInt64:
      return IndexKind::kLongInteger;
    default:
      return IndexKind::kNone;
  }
}

bool isCrossReferenceField(const GUID& field) {
  return field == record_field_uid::kRelatedSubAssets || field == record_field_uid::kRelatedMasterAssets;
}

std::unique_ptr<CCustomIndexer> CIndexFiles::newCustomIndexer(int32_t field) const {
  const auto first = find({field, index_flavour::ofSubIndex(0)});
  const CCustomIndexerFactory* factory = first == end() ? nullptr : findIndexerFactory(first->second.fieldGUID);
  if (!factory) return nullptr;
  std::unique_ptr<CCustomIndexer> indexer = factory->createIndexer();
  indexer->setFieldID(field);
  for (int32_t position = 0; position < std::ssize(factory->describe().subIndexes); ++position) {
    const auto entry = find({field, index_flavour::ofSubIndex(position)});
    require(entry != end() && entry->second.index, Fault::kBadArgument);
    check(attach(*indexer, entry->second, position));
  }
  return indexer;
}

void CIndexFiles::checkValues(IRecord* record) const {
  const ValueFields fields(record);
  for (const auto& [key, entry] : *this) {
    if (index_flavour::isSubIndex(key.flavour) || !fields.contain(key.field)) continue;
    if (entry.kind == IndexKind::kInteger) readIntegers(record, key.field);
    if (entry.kind == IndexKind::kReal) readReal(record, key.field);
    if (entry.kind == IndexKind::kLongInteger) readInt64(record, key.field);
    if (entry.kind == IndexKind::kString) {
      (holdsRelations(entry, key.flavour) ? readRelations : readText)(record, key.field);
    }
  }
}

bool CIndexFiles::listRecord(IRecord* record, WordSums& words) const {
  const int32_t id = idOf(record);
  const ValueFields fields(record);
  const auto listsAll = [&](auto* index, const auto& values) {
    return std::ranges::all_of(values, [&](auto value) {
      bool found = false;
      check(index->findEntry(value, id, nullptr, &found));
      return found;
    });
  };
  const auto listsTexts = [&](IndexKey key, const CIndexFile& entry) {
    IStringIndex* index = entry.as<IStringIndex>();
    if (holdsWords(key, entry)) {
      auto& [entries, records] = words[key];
      const CXString text = readText(record, key.field)[0];
      check(index->sumUpWords(text.view(), id, key.flavour == index_bits::kSuffixes, &entries));
      records.push_back(id);
      return true;
    }
    const auto texts = (holdsRelations(entry, key.flavour) ? readRelations : readText)(record, key.field);
    return std::ranges::all_of(
        texts, [&](const CXString& text) { return SUCCEEDED(index->findEntry(text.view(), id, nullptr)); });
  };
  const auto lists = [&](IndexKey key, const CIndexFile& entry) {
    switch (entry.kind) {
      case IndexKind::kInteger:
        return listsAll(entry.as<IIntegerIndex>(), readIntegers(record, key.field));
      case IndexKind::kReal:
        return listsAll(entry.as<IRealIndex>(), readReal(record, key.field));
      case IndexKind::kLongInteger:
        return listsAll(entry.as<ILongIntegerIndex>(), readInt64(record, key.field));
      case IndexKind::kString:
        return listsTexts(key, entry);
      default:
        return true;
    }
  };
  return std::ranges::all_of(*this, [&](const auto& item) {
    const auto& [key, entry] = item;
    return !entry.index || index_flavour::isSubIndex(key.flavour) || !fields.contain(key.field) || lists(key, entry);
  });
}

bool CIndexFiles::haveJust(WordSums& words) const {
  return std::ranges::all_of(*this, [&](const auto& item) {
    const auto& [key, entry] = item;
    if (!entry.index || !holdsWords(key, entry)) return true;
    const auto index = entry.template as<IStringIndex>();
    uint64_t sum = 0;
    bool mayDiffer = false;
    CInterfacePtr<IIDList> listed;
    check(index->sumUpEntries(&sum, &mayDiffer));
    check(index->getHasValueList(listed.out(), nullptr));
    const WordSum& wanted = words[key];
    const bool isEqual = sum == wanted.entries && (!listed || readList(listed.get()) == wanted.records);
    if (isEqual) words.erase(key);
    return isEqual || mayDiffer;
  });
}

bool CIndexFiles::listWords(IRecord* record, const WordSums& words) const {
  const ValueFields fields(record);
  return std::ranges::all_of(words, [&](const auto& item) {
    const IndexKey key = item.first;
    if (!fields.contain(key.field)) return true;
    const CXString text = readText(record, key.field)[0];
    const bool suffixes = key.flavour == index_bits::kSuffixes;
    return SUCCEEDED(at(key).as<IStringIndex>()->hasWords(text.view(), idOf(record), suffixes));
  });
}

void CIndexFiles::updateRecord(IRecord* oldRecord, IRecord* newRecord, IInterrupt& interrupt, IPack* changes) const {
  require(oldRecord || newRecord, Fault::kBadArgument);
  const int32_t recordID = oldRecord && (!newRecord || idOf(newRecord) == -1) ? idOf(oldRecord) : idOf(newRecord);
  // Only here: an interruption between two indexes would leave the record in one and not in the other.
  check(interrupt.checkInterrupt());

  const ValueFields oldFields(oldRecord);
  const ValueFields newFields(newRecord);
  CInterfacePtr<IIDList> undefined;
  for (const auto& [key, entry] : *this) {
    if (!entry.index) continue;
    FieldChange change{key.field, recordID, oldFields.contain(key.field) ? oldRecord : nullptr,
                       newFields.contain(key.field) ? newRecord : nullptr};
    if (!change.after && (!change.before || (newRecord && !isUndefined(newRecord, key.field, undefined)))) continue;

    if (!index_flavour::isSubIndex(key.flavour)) {
      updateIndex(entry, key.flavour, change);
    } else if (key.flavour == index_flavour::ofSubIndex(0)) {
      if (const auto indexer = newCustomIndexer(key.field)) updateContentIndex(*indexer, change);
    }
    // Collections sort by the index of the user's language, which comes after the neutral one.
    if (changes && (key.flavour == index_bits::kWholeValue ||
                    key.flavour == index_flavour::ofLanguage(oiuGetModuleDefaultLanguage()))) {
      notePositions(changes, change);
    }
  }
}
