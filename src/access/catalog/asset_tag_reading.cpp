// Reading values: the current ones, and those that are stored.
#include "access/catalog/asset_tag.h"
#include "access/catalog/catalog_object_error.h"
#include "access/catalog/record_values.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/fields/common_fields.h"
#include "platform/com/answer.h"
#include "services/permissions/permissions.h"

// Reads fields from two records laid over each other: stored_ holds the stored values and changes_
// those that replace them. Calls by GUID first check the tag and turn the GUID into a field ID
// through canRead, and many then go on to the method that takes the ID. recordFor chooses the
// record for a current value, while the getOriginal methods go straight to stored_. A field in
// deletedFields_ counts as having no value here, even if one of the records still has it.
bool CAssetTag::holds(int32_t field) const {
  return !deletedFields_.contains(field) && (record_values::has(changes_, field) || record_values::has(stored_, field));
}

// A changed value hides the stored one: with 3 stored and 5 in changes_, getLong gives 5 and
// getOriginalLong 3. If neither record has the field, the choice falls on stored_, whose own
// getter then decides the result.
IRecord* CAssetTag::recordFor(int32_t field) const { return record_values::has(changes_, field) ? changes_ : stored_; }

// The getters use the record without a check of their own, so this test has to come before any
// access to it.
bool CAssetTag::canRead(const void* out) const { return isBound() && allGiven(out); }

bool CAssetTag::canRead(const GUID& field, int32_t* id, const void* out) const {
  // The GUID is looked up only once the tag is bound and there is a place for the result. If this
  // fails, the caller must not use the ID.
  return canRead(out) && getFieldID(field, id);
}

HRESULT CAssetTag::isFieldAvailable(const GUID& field, bool* available) {
  // Categories count as available without a field ID. Any other field that isn't known gives the
  // answer false, not a failure.
  return isBound() ? answer(available, field == record_field_uid::kCategories || findFieldID(field)) : E_FAIL;
}

HRESULT CAssetTag::hasValue(const GUID& field, bool* present) {
  const auto id = findFieldID(field);
  // An unknown GUID leaves id empty and is answered with false; holds is then not called.
  return isBound() ? answer(present, id && holds(*id)) : E_FAIL;
}

HRESULT CAssetTag::getPermissions(CPermissions* permissions) {
  if (!canRead(permissions)) return E_FAIL;
  // Read from the record on the first successful call and kept, so later calls get the same
  // permissions. If nothing could be read, the next call tries again.
  if (!permissions_) permissions_ = record_values::permissions(recordFor(pseudo_field::kPermissions));
  return toResult(permissions_ && permissions->initialize(permissions_));
}

// ---- By field ID

HRESULT CAssetTag::hasValueByID(int32_t field, bool* present) {
  return isBound() ? answer(present, holds(field)) : E_FAIL;
}

HRESULT CAssetTag::getBoolByID(int32_t field, bool* value) {
  return canRead(value) ? recordFor(field)->getBool(field, value) : E_FAIL;
}

HRESULT CAssetTag::getLongByID(int32_t field, int32_t* value) {
  return canRead(value) ? recordFor(field)->getLong(field, value) : E_FAIL;
}

HRESULT CAssetTag::getStringListValueByID(int32_t field, int32_t* entry) {
  // Goes through getLongConverted, where getLongByID uses getLong, so the two may treat the same
  // field differently.
  return canRead(entry) ? recordFor(field)->getLongConverted(field, entry) : E_FAIL;
}

HRESULT CAssetTag::getDoubleByID(int32_t field, double* value) {
  return canRead(value) ? recordFor(field)->getDouble(field, value) : E_FAIL;
}

HRESULT CAssetTag::getDateByID(int32_t field, uint32_t* time) {
  return canRead(time) ? record_values::getDate(recordFor(field), field, time) : E_FAIL;
}

HRESULT CAssetTag::getStringByID(int32_t field, CXString* value) {
  return canRead(value) ? recordFor(field)->getString(field, value) : E_FAIL;
}

HRESULT CAssetTag::getStringListValuesByID(int32_t field, int32_t* entries, int32_t* count) {
  // Only count is checked. A null entries pointer passes this test and reaches getNumbers as it
  // is.
  return canRead(count) ? record_values::getNumbers(recordFor(field), field, entries, count) : E_FAIL;
}

HRESULT CAssetTag::getLong64ByID(int32_t field, int64_t* value) {
  return canRead(value) ? record_values::getInt64(recordFor(field), field, value) : E_FAIL;
}

// ---- By UID

HRESULT CAssetTag::getBool(const GUID& field, bool* value) {
  int32_t id = 0;
  // The ID is filled in by canRead, which is evaluated first, so the 0 above never reaches the
  // record. The other getters by GUID rely on the same order.
  return canRead(field, &id, value) ? getBoolByID(id, value) : E_FAIL;
}

HRESULT CAssetTag::getLong(const GUID& field, int32_t* value) {
  int32_t id = 0;
  return canRead(field, &id, value) ? getLongByID(id, value) : E_FAIL;
}

HRESULT CAssetTag::getStringListValue(const GUID& field, int32_t* entry) {
  int32_t id = 0;
  return canRead(field, &id, entry) ? getStringListValueByID(id, entry) : E_FAIL;
}

HRESULT CAssetTag::getDouble(const GUID& field, double* value) {
  int32_t id = 0;
  return canRead(field, &id, value) ? getDoubleByID(id, value) : E_FAIL;
}

HRESULT CAssetTag::getDate(const GUID& field, uint32_t* time) {
  int32_t id = 0;
  return canRead(field, &id, time) ? getDateByID(id, time) : E_FAIL;
}

HRESULT CAssetTag::getString(const GUID& field, CXString* value) {
  int32_t id = 0;
  // Uses getText and not getStringByID, so reading by GUID and by ID take different paths. A
  // change to one doesn't reach the other.
  return canRead(field, &id, value) ? record_values::getText(recordFor(id), id, value) : E_FAIL;
}

HRESULT CAssetTag::getStringListValues(const GUID& field, int32_t* entries, int32_t* count) {
  int32_t id = 0;
  return canRead(field, &id, count) ? getStringListValuesByID(id, entries, count) : E_FAIL;
}

HRESULT CAssetTag::getLong64(const GUID& field, int64_t* value) {
  int32_t id = 0;
  return canRead(field, &id, value) ? getLong64ByID(id, value) : E_FAIL;
}

HRESULT CAssetTag::getBinarySize(const GUID& field, uint32_t* size) {
  int32_t id = 0;
  return canRead(field, &id, size) ? record_values::getBinarySize(recordFor(id), id, size) : E_FAIL;
}

HRESULT CAssetTag::getBinary(const GUID& field, void* buffer, uint32_t capacity, uint32_t* size) {
  int32_t id = 0;
  // Only size has to be given for the check to pass; buffer and capacity go on to the helper
  // untested.
  return canRead(field, &id, size) ? record_values::getBinary(recordFor(id), id, buffer, capacity, size) : E_FAIL;
}

// Passes 0 for both sides, as getOriginalPixmap does, so the two calls differ only in the record
// they read.
HRESULT CAssetTag::getPixmap(const GUID& field, IPixmap** picture) { return getPixmapSized(field, 0, 0, picture); }

HRESULT CAssetTag::getPixmapSized(const GUID& field, int32_t width, int32_t height, IPixmap** picture) {
  int32_t id = 0;
  return canRead(field, &id, picture) ? record_values::getPicture(recordFor(id), id, width, height, picture) : E_FAIL;
}

// ---- The stored values

HRESULT CAssetTag::isChanged(const GUID& field, bool* changed) {
  // A deletion is a change as well. Values aren't compared: a field found in changes_ counts as
  // changed even if it equals the stored value.
  int32_t id = 0;
  return canRead(field, &id, changed) ? answer(changed, deletedFields_.contains(id) || record_values::has(changes_, id))
                                      : E_FAIL;
}

// Looks past changes and deletions, so a deleted field that is still stored gives true. An unknown
// GUID is a failure here, whereas hasValue answers it with false.
HRESULT CAssetTag::hadValue(const GUID& field, bool* present) {
  int32_t id = 0;
  return canRead(field, &id, present) ? stored_->hasValue(id, present) : E_FAIL;
}

// This and the following methods leave recordFor out, which is what makes them show the stored
// value while a change is pending.
HRESULT CAssetTag::getOriginalBool(const GUID& field, bool* value) {
  int32_t id = 0;
  return canRead(field, &id, value) ? stored_->getBool(id, value) : E_FAIL;
}

HRESULT CAssetTag::getOriginalLong(const GUID& field, int32_t* value) {
  int32_t id = 0;
  return canRead(field, &id, value) ? stored_->getLong(id, value) : E_FAIL;
}

HRESULT CAssetTag::getOriginalStringListValue(const GUID& field, int32_t* entry) {
  int32_t id = 0;
  return canRead(field, &id, entry) ? stored_->getLongConverted(id, entry) : E_FAIL;
}

HRESULT CAssetTag::getOriginalDouble(const GUID& field, double* value) {
  int32_t id = 0;
  return canRead(field, &id, value) ? stored_->getDouble(id, value) : E_FAIL;
}

HRESULT CAssetTag::getOriginalDate(const GUID& field, uint32_t* time) {
  int32_t id = 0;
  return canRead(field, &id, time) ? record_values::getDate(stored_, id, time) : E_FAIL;
}

HRESULT CAssetTag::getOriginalString(const GUID& field, CXString* value) {
  int32_t id = 0;
  // Reads with the record's own getString, as getStringByID does, and not with the getText used by
  // getString.
  return canRead(field, &id, value) ? stored_->getString(id, value) : E_FAIL;
}

HRESULT CAssetTag::getOriginalBinarySize(const GUID& field, uint32_t* size) {
  int32_t id = 0;
  return canRead(field, &id, size) ? record_values::getBinarySize(stored_, id, size) : E_FAIL;
}

HRESULT CAssetTag::getOriginalBinary(const GUID& field, void* buffer, uint32_t capacity, uint32_t* size) {
  int32_t id = 0;
  return canRead(field, &id, size) ? record_values::getBinary(stored_, id, buffer, capacity, size) : E_FAIL;
}

HRESULT CAssetTag::getOriginalPixmap(const GUID& field, IPixmap** picture) {
  int32_t id = 0;
  return canRead(field, &id, picture) ? record_values::getPicture(stored_, id, 0, 0, picture) : E_FAIL;
}
