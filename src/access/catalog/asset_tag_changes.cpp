// Changing values. Setting a field to the value that it has is no change.
#include <algorithm>

#include "access/catalog/asset_tag.h"
#include "access/catalog/catalog_object_error.h"
#include "access/catalog/record_values.h"
#include "interfaces/database/pseudo_fields.h"
#include "services/permissions/permissions.h"

template <class IsSame, class Put>
HRESULT CAssetTag::change(int32_t field, IsSame isSame, Put put) {
  if (!isBound()) return E_FAIL;
  if (holds(field)) {
    const ErrorSilencer silencer;  // A value of another kind is simply replaced.
    if (isSame(recordFor(field))) return S_OK;
  }
  if (!prepareChanges() || FAILED(put(changes_))) return E_FAIL;
  deletedFields_.erase(field);
  return S_OK;
}

template <class Value, class Argument>
HRESULT CAssetTag::changeValue(const GUID& field, const Value& value, HRESULT (IRecord::*get)(int32_t, Value*),
                               HRESULT (IRecord::*put)(int32_t, Argument)) {
  int32_t id = 0;
  if (!getFieldID(field, &id)) return E_FAIL;
  const auto isSame = [&](IRecord* record) {
    Value current{};
    return SUCCEEDED((record->*get)(id, &current)) && current == value;
  };
  return change(id, isSame, [&](IRecord* record) { return (record->*put)(id, value); });
}

HRESULT CAssetTag::deleteValue(const GUID& field) {
  int32_t id = 0;
  if (!getFieldID(field, &id)) return E_FAIL;
  if (!holds(id)) return S_OK;
  if (!prepareChanges() || FAILED(changes_->setUndefined(id))) return E_FAIL;
  deletedFields_.insert(id);
  return S_OK;
}

HRESULT CAssetTag::setBool(const GUID& field, bool value) {
  return changeValue(field, value, &IRecord::getBool, &IRecord::putBool);
}

HRESULT CAssetTag::setLong(const GUID& field, int32_t value) {
  return changeValue(field, value, &IRecord::getLong, &IRecord::putLong);
}

HRESULT CAssetTag::setDouble(const GUID& field, double value) {
  return changeValue(field, value, &IRecord::getDouble, &IRecord::putDouble);
}

HRESULT CAssetTag::setString(const GUID& field, const CXString& value) {
  return changeValue(field, value, &IRecord::getString, &IRecord::putString);
}

HRESULT CAssetTag::setDate(const GUID& field, uint32_t time) { return setLong(field, static_cast<int32_t>(time)); }

HRESULT CAssetTag::setStringListValue(const GUID& field, int32_t entry) {
  return setStringListValues(field, &entry, 1);
}

HRESULT CAssetTag::setStringListValues(const GUID& field, const int32_t* entries, int32_t count) {
  int32_t id = 0;
  return getFieldID(field, &id) ? setStringListValuesByID(id, entries, count) : E_FAIL;
}

HRESULT CAssetTag::setStringListValuesByID(int32_t field, const int32_t* entries, int32_t count) {
  if (count < 0 || (count > 0 && !entries)) return fail(CatalogObjectError::kBadArgument);
  const auto isSame = [&](IRecord* record) {
    const auto current = record_values::numbers(record, field);
    return current && std::ranges::is_permutation(*current, std::span(entries, count));
  };
  return change(field, isSame,
                [&](IRecord* record) { return record_values::putNumbers(record, field, entries, count); });
}

HRESULT CAssetTag::setLong64(const GUID& field, int64_t value) {
  int32_t id = 0;
  return getFieldID(field, &id) ? setLong64ByID(id, value) : E_FAIL;
}

HRESULT CAssetTag::setLong64ByID(int32_t field, int64_t value) {
  const auto isSame = [&](IRecord* record) {
    int64_t current = 0;
    return SUCCEEDED(record_values::getInt64(record, field, &current)) && current == value;
  };
  return change(field, isSame, [&](IRecord* record) { return record_values::putInt64(record, field, value); });
}

HRESULT CAssetTag::setBinaryByID(int32_t field, std::span<const uint8_t> value) {
  const auto isSame = [&](IRecord* record) {
    const auto current = record_values::bytes(record, field);
    return current && std::ranges::equal(*current, value);
  };
  return change(field, isSame, [&](IRecord* record) { return record->putBytes(field, value.data(), value.size()); });
}

HRESULT CAssetTag::setBinary(const GUID& field, const void* data, uint32_t size) {
  int32_t id = 0;
  if (!getFieldID(field, &id)) return E_FAIL;
  if (size > INT32_MAX || (size > 0 && !data)) return fail(CatalogObjectError::kBadArgument);
  return setBinaryByID(id, {static_cast<const uint8_t*>(data), size});
}

HRESULT CAssetTag::setPixmap(const GUID& field, IPixmap* picture) {
  int32_t id = 0;
  if (!getFieldID(field, &id)) return E_FAIL;
  const auto value = record_values::storedForm(picture);
  return value ? setBinaryByID(id, *value) : E_FAIL;
}

HRESULT CAssetTag::setPermissions(CPermissions* permissions) {
  if (!isBound() || !allGiven(permissions)) return E_FAIL;
  IPack* const pack = permissions->peekIPermissionsPack();
  if (!pack) return S_OK;
  const auto value = record_values::storedForm(pack);
  if (!value || FAILED(setBinaryByID(pseudo_field::kPermissions, *value))) return E_FAIL;
  permissions_ = pack;
  return S_OK;
}
