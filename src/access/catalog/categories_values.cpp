// The field values of categories. Built-in fields are never written directly, since the tree depends on them.
#include "access/catalog/catalog_object_error.h"
#include "access/catalog/categories_obj.h"
#include "access/catalog/record_values.h"
#include "base/values/value_objects.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/network/user_info.h"
#include "platform/com/answer.h"
#include "services/permissions/permissions.h"

namespace {

constexpr int32_t kUnknownNumber = -1;

}  // namespace

// ---- Reading

template <class Get>
HRESULT CCategoriesObj::readValue(int32_t id, const GUID& field, const void* out, Get get) {
  int32_t key = 0;
  if (!allGiven(out) || FAILED(layout_->getFieldID(field, &key))) return E_FAIL;
  const auto fields = newIDList({&key, 1});
  CInterfacePtr<IRecord> record;
  return fields && SUCCEEDED(collection_->getRecord(id, fields, record.out())) ? get(record.get(), key) : E_FAIL;
}

HRESULT CCategoriesObj::canEditField(int32_t /*id*/, const GUID& /*field*/, bool* editable) {
  return answer(editable, true);
}

HRESULT CCategoriesObj::hasFieldValue(int32_t id, const GUID& field, bool* present) {
  return readValue(id, field, present, [&](IRecord* record, int32_t key) { return record->hasValue(key, present); });
}

HRESULT CCategoriesObj::getBoolValue(int32_t id, const GUID& field, bool* value) {
  return readValue(id, field, value, [&](IRecord* record, int32_t key) { return record->getBool(key, value); });
}

HRESULT CCategoriesObj::getLongValue(int32_t id, const GUID& field, int32_t* value) {
  return readValue(id, field, value, [&](IRecord* record, int32_t key) { return record->getLong(key, value); });
}

HRESULT CCategoriesObj::getStringListValue(int32_t id, const GUID& field, int32_t* entry) {
  return readValue(id, field, entry,
                   [&](IRecord* record, int32_t key) { return record->getLongConverted(key, entry); });
}

HRESULT CCategoriesObj::getDoubleValue(int32_t id, const GUID& field, double* value) {
  return readValue(id, field, value, [&](IRecord* record, int32_t key) { return record->getDouble(key, value); });
}

HRESULT CCategoriesObj::getDateValue(int32_t id, const GUID& field, uint32_t* time) {
  return readValue(id, field, time,
                   [&](IRecord* record, int32_t key) { return record_values::getDate(record, key, time); });
}

HRESULT CCategoriesObj::getStringValue(int32_t id, const GUID& field, CXString* value) {
  return readValue(id, field, value,
                   [&](IRecord* record, int32_t key) { return record_values::getText(record, key, value); });
}

HRESULT CCategoriesObj::getBinarySize(int32_t id, const GUID& field, uint32_t* size) {
  return readValue(id, field, size,
                   [&](IRecord* record, int32_t key) { return record_values::getBinarySize(record, key, size); });
}

HRESULT CCategoriesObj::getBinaryValue(int32_t id, const GUID& field, void* buffer, uint32_t capacity, uint32_t* size) {
  return readValue(id, field, size, [&](IRecord* record, int32_t key) {
    return record_values::getBinary(record, key, buffer, capacity, size);
  });
}

HRESULT CCategoriesObj::getPixmapValue(int32_t id, const GUID& field, IPixmap** picture) {
  return readValue(id, field, picture,
                   [&](IRecord* record, int32_t key) { return record_values::getPicture(record, key, 0, 0, picture); });
}

HRESULT CCategoriesObj::getLongArrayValue(int32_t id, const GUID& field, int32_t* values, int32_t* count) {
  return readValue(id, field, count,
                   [&](IRecord* record, int32_t key) { return record_values::getNumbers(record, key, values, count); });
}

HRESULT CCategoriesObj::getInt64Value(int32_t id, const GUID& field, int64_t* value) {
  return readValue(id, field, value,
                   [&](IRecord* record, int32_t key) { return record_values::getInt64(record, key, value); });
}

HRESULT CCategoriesObj::getCategoryPermissions(int32_t id, CPermissions* permissions) {
  if (!allGiven(permissions)) return E_FAIL;
  // Each question takes a server a request, and one category is asked for many rights. A local catalog is quick.
  const auto changes = found_ ? std::optional(found_->changes()) : std::nullopt;
  std::unique_lock guard(lock_);
  if (!permissions_ || permissionsCategory_ != id || !changes || permissionsChanges_ != changes) {
    guard.unlock();
    CInterfacePtr<IRecord> record;
    if (FAILED(collection_->getRecord(id, newIDList(), record.out()))) return E_FAIL;
    const auto pack = record_values::permissions(record);
    if (!pack) return E_FAIL;
    guard.lock();
    permissions_ = pack;
    permissionsCategory_ = id;
    permissionsChanges_ = changes;
  }
  // A pack serves one thread at a time.
  CInterfacePtr<IPack> copy;
  return toResult(SUCCEEDED(permissions_->clone(copy.out())) && permissions->initialize(copy));
}

// ---- Writing

template <class Put>
HRESULT CCategoriesObj::writeValue(int32_t id, const GUID& field, Put put) {
  int32_t key = 0;
  if (IsBuiltInFieldGUID(field)) return fail(CatalogObjectError::kBuiltInField);
  const auto change = newRecord();
  if (!change || FAILED(layout_->getFieldID(field, &key)) || FAILED(put(change.get(), key))) return E_FAIL;
  return afterFolderChange(table_->updateRecord(id, change));
}

HRESULT CCategoriesObj::deleteFieldValue(int32_t id, const GUID& field) {
  return writeValue(id, field, [&](IRecord* record, int32_t key) { return record->setUndefined(key); });
}

void CCategoriesObj::putSynchronizingUser(IRecord* category) {
  const ErrorSilencer catalogsNeedNotHaveTheField;
  CInterfacePtr<IUserInfo> user;
  CXString name;
  int32_t key = 0;
  if (SUCCEEDED(catalog_->getUserInfo(user.out())) && user && SUCCEEDED(user->getUserName(&name)) && !name.isEmpty() &&
      SUCCEEDED(layout_->getFieldID(category_field_uid::kAutoSyncUser, &key))) {
    category->putString(key, name);
  }
}

HRESULT CCategoriesObj::setBoolValue(int32_t id, const GUID& field, bool value) {
  return writeValue(id, field, [&](IRecord* record, int32_t key) {
    if (field == category_field_uid::kAutoSyncOn && value) putSynchronizingUser(record);
    return record->putBool(key, value);
  });
}

HRESULT CCategoriesObj::setDoubleValue(int32_t id, const GUID& field, double value) {
  return writeValue(id, field, [&](IRecord* record, int32_t key) { return record->putDouble(key, value); });
}

HRESULT CCategoriesObj::setDateValue(int32_t id, const GUID& field, uint32_t time) {
  return writeValue(id, field,
                    [&](IRecord* record, int32_t key) { return record->putLong(key, static_cast<int32_t>(time)); });
}

HRESULT CCategoriesObj::setBinaryValue(int32_t id, const GUID& field, const void* data, uint32_t size) {
  return writeValue(id, field, [&](IRecord* record, int32_t key) { return record->putBytes(key, data, size); });
}

HRESULT CCategoriesObj::setLongArrayValue(int32_t id, const GUID& field, const int32_t* values, int32_t count) {
  return writeValue(
      id, field, [&](IRecord* record, int32_t key) { return record_values::putNumbers(record, key, values, count); });
}

HRESULT CCategoriesObj::setInt64Value(int32_t id, const GUID& field, int64_t value) {
  return writeValue(id, field,
                    [&](IRecord* record, int32_t key) { return record_values::putInt64(record, key, value); });
}

HRESULT CCategoriesObj::setPixmapValue(int32_t id, const GUID& field, IPixmap* picture) {
  const auto value = record_values::storedForm(picture);
  return value ? setBinaryValue(id, field, value->data(), value->size()) : E_FAIL;
}

HRESULT CCategoriesObj::setLongValue(int32_t id, const GUID& field, int32_t value) {
  using namespace category_field_uid;
  if (field == kOriginalID) return makeRelatedCategory(id, value);
  if (field == kParentID) return moveCategory(id, value);
  if (field != kMacintoshVolumeID && field != kMacintoshDirectoryID) {
    return writeValue(id, field, [&](IRecord* record, int32_t key) { return record->putLong(key, value); });
  }

  int32_t volumeID = kUnknownNumber;
  int32_t directoryID = kUnknownNumber;
  {
    const ErrorSilencer silencer;
    getMacDirectory(id, &volumeID, &directoryID);
  }
  return field == kMacintoshVolumeID ? setMacDirectory(id, value, directoryID) : setMacDirectory(id, volumeID, value);
}

HRESULT CCategoriesObj::setStringListValue(int32_t id, const GUID& field, int32_t entry) {
  if (field != category_field_uid::kCategoryType) {
    return writeValue(id, field, [&](IRecord* record, int32_t key) { return record->putLong(key, entry); });
  }
  switch (static_cast<CategoryType>(entry)) {
    case CategoryType::kOrdinary:
      return makeNormalCategory(id);
    case CategoryType::kRelated:
      return fail(CatalogObjectError::kCannotBecomeRelated);
    case CategoryType::kNumbered:
      return setMacDirectory(id, kUnknownNumber, kUnknownNumber);
    case CategoryType::kFolder:
      return setWindowsFolder(id, {});
    case CategoryType::kURI:
      return setURLFolder(id, {});
    default:
      return fail(CatalogObjectError::kWrongCategoryKind);
  }
}

HRESULT CCategoriesObj::setStringValue(int32_t id, const GUID& field, const CXString& value) {
  using namespace category_field_uid;
  if (field == kName) return renameCategory(id, value);
  if (field == kWindowsFolderPath) return setWindowsFolder(id, value);
  if (field == kURLFolderPath) return setURLFolder(id, value);
  return writeValue(id, field, [&](IRecord* record, int32_t key) { return record->putString(key, value); });
}
