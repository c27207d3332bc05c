/*
 * Turns one field of a record into a MergeKey and orders such keys across catalogs.
 * SortKeyReader::read fetches the record's tag, asks whether the field has a value, and only then
 * reads it by its base type. False means that reading failed, while true with an empty key means a
 * record without a value. After a failure, isReachable tells a lost catalog from a single missing
 * record.
 */
#include "access/collections/sort_key_reader.h"

#include <algorithm>
#include <array>

#include "access/collections/tag_values.h"
#include "base/text/case_folding.h"
#include "base/values/value_objects.h"
#include "interfaces/database/pseudo_fields.h"

namespace {

template <class Stored, class Value>
bool store(const std::optional<Value>& value, MergeKey& key) {
  if (value) key = static_cast<Stored>(*value);
  return value.has_value();
}

bool readValue(IAssetTag* tag, int32_t field, BaseType type, MergeKey& key) {
  using tag_values::read;
  switch (type) {
    case BaseType::kString: {
      const auto value = read(tag, &IAssetInformation3::getStringByID, field);
      // The engine has one sort map, whatever language a field is sorted for, and it folds as this does.
      if (value) key = text::stripUpper(value->view());
      return value.has_value();
    }
    case BaseType::kStringList: {
      const auto entries = tag_values::readListEntries(tag, field);
      // The smallest entry stands for the whole list, so 7, 3, 9 sorts as 3. An empty list leaves
      // the key empty but counts as read.
      if (entries && !entries->empty()) key = int64_t{std::ranges::min(*entries)};
      return entries.has_value();
    }
    case BaseType::kBool:
      return store<int64_t>(read(tag, &IAssetInformation3::getBoolByID, field), key);
    case BaseType::kDate:
      return store<int64_t>(read(tag, &IAssetInformation3::getDateByID, field), key);
    case BaseType::kInteger:
      return store<int64_t>(read(tag, &IAssetInformation3::getLongByID, field), key);
    case BaseType::kInt64:
      return store<int64_t>(read(tag, &IAssetInformation5::getLong64ByID, field), key);
    case BaseType::kReal:
      return store<double>(read(tag, &IAssetInformation3::getDoubleByID, field), key);
    default:
      return true;
  }
}

}  // namespace

bool sortsBefore(const MergeKey& left, const MergeKey& right, SortDirection direction) {
  // Swapping the sides also moves empty keys from last to first. Equal keys come before each other
  // in neither direction. A variant compares its alternative before its value, so an int64_t 5
  // precedes a double 1.0; keys to be merged need the same stored type.
  if (direction == SortDirection::kDescending) return sortsBefore(right, left, SortDirection::kAscending);
  return left && (!right || *left < *right);
}

bool isComparable(BaseType type) {
  return type != BaseType::kData && type != BaseType::kPicture && type != BaseType::kAudio;
}

SortKeyReader::SortKeyReader(IAssetTagCollection* collection, int32_t fieldID, BaseType type)
    : collection_(collection),
      fields_(newIDList(std::array{fieldID, pseudo_field::kWithoutCategories})),
      fieldID_(fieldID),
      type_(type) {}

bool SortKeyReader::isReachable() const {
  // The number is not used, only whether the call succeeds. A default reader has no collection to
  // ask, but its read never fails.
  int32_t count = 0;
  return SUCCEEDED(collection_->countTableRecords(&count));
}

bool SortKeyReader::read(int32_t recordID, MergeKey& key) const {
  // Emptied first, so that a reused key cannot keep the value of the record before.
  key.reset();
  if (!collection_) return true;
  CInterfacePtr<IAssetTag> tag;
  if (FAILED(collection_->getAssetTagByID(recordID, fields_, tag.out()))) return false;
  const auto present = tag_values::read(tag, &IAssetInformation3::hasValueByID, fieldID_);
  return present && (!*present || readValue(tag, fieldID_, type_, key));
}
