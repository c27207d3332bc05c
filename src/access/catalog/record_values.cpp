#include "access/catalog/record_values.h"

#include <algorithm>

#include "access/catalog/catalog_object_error.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "platform/com/answer.h"

namespace record_values {
namespace {

CInterfacePtr<IPack> packIn(IRecord* record, int32_t field) {
  const auto stored = bytes(record, field);
  const auto pack = stored ? newPack(*stored) : nullptr;
  return pack && SUCCEEDED(pack->swapByteOrder(false)) ? pack : nullptr;
}

}  // namespace

bool has(IRecord* record, int32_t field) {
  bool present = false;
  return record && SUCCEEDED(record->hasValue(field, &present)) && present;
}

HRESULT getDate(IRecord* record, int32_t field, uint32_t* time) {
  int32_t stored = 0;
  return SUCCEEDED(record->getLong(field, &stored)) ? answer(time, static_cast<uint32_t>(stored)) : E_FAIL;
}

HRESULT getText(IRecord* record, int32_t field, CXString* text) {
  if (FAILED(record->getString(field, text))) return E_FAIL;
  if (text->indexOf(u'\n') != CXString::kNotFound) text->replaceAllSubstrings(u"\r\n", u"\r");
  return S_OK;
}

HRESULT getInt64(IRecord* record, int32_t field, int64_t* value) {
  const auto wide = queryInterface<IRecord2>(record);
  return wide ? wide->getInt64(field, value) : fail(CatalogObjectError::kMissingInterface);
}

HRESULT putInt64(IRecord* record, int32_t field, int64_t value) {
  const auto wide = queryInterface<IRecord2>(record);
  return wide ? wide->putInt64(field, value) : fail(CatalogObjectError::kMissingInterface);
}

HRESULT getNumbers(IRecord* record, int32_t field, int32_t* values, int32_t* count) {
  const auto arrays = queryInterface<IRecord3>(record);
  return arrays ? arrays->getLongArray(field, values, count) : fail(CatalogObjectError::kMissingInterface);
}

HRESULT putNumbers(IRecord* record, int32_t field, const int32_t* values, int32_t count) {
  const auto arrays = queryInterface<IRecord3>(record);
  return arrays ? arrays->putLongArray(field, values, count) : fail(CatalogObjectError::kMissingInterface);
}

HRESULT getBinarySize(IRecord* record, int32_t field, uint32_t* size) {
  int32_t length = 0;
  return SUCCEEDED(record->getBytes(field, nullptr, &length)) ? answer(size, length) : E_FAIL;
}

HRESULT getBinary(IRecord* record, int32_t field, void* buffer, uint32_t capacity, uint32_t* size) {
  if (!allGiven(buffer, size)) return E_FAIL;
  *size = capacity;
  auto length = static_cast<int32_t>(std::min<uint32_t>(capacity, INT32_MAX));
  if (FAILED(record->getBytes(field, buffer, &length))) return E_FAIL;
  *size = std::min<uint32_t>(length, capacity);
  return S_OK;
}

HRESULT getPicture(IRecord* record, int32_t field, int32_t width, int32_t height, IPixmap** picture) {
  const auto thumbnail = packIn(record, field);
  if (!thumbnail) return E_FAIL;
  if (const auto scaling = queryInterface<IComponentsFactory4>(componentsFactory())) {
    return scaling->newPixmapFromThumbnailScaled(thumbnail, width, height, picture);
  }
  return componentsFactory()->newPixmapFromThumbnail(thumbnail, picture);
}

std::optional<Bytes> bytes(IRecord* record, int32_t field) {
  int32_t size = 0;
  if (FAILED(record->getBytes(field, nullptr, &size))) return std::nullopt;
  Bytes value(size);
  if (FAILED(record->getBytes(field, value.data(), &size))) return std::nullopt;
  return value;
}

std::optional<std::vector<int32_t>> numbers(IRecord* record, int32_t field) {
  int32_t count = 0;
  if (FAILED(getNumbers(record, field, nullptr, &count))) return std::nullopt;
  std::vector<int32_t> values(count);
  if (FAILED(getNumbers(record, field, values.data(), &count))) return std::nullopt;
  return values;
}

CInterfacePtr<IPack> permissions(IRecord* record) {
  return has(record, pseudo_field::kPermissions) ? packIn(record, pseudo_field::kPermissions) : newRecordPack();
}

std::optional<Bytes> storedForm(IPack* pack) {
  const auto copy = newPack(packs::bytes(pack));
  if (!copy || FAILED(copy->swapByteOrder(true))) return std::nullopt;
  return packs::bytes(copy);
}

std::optional<Bytes> storedForm(IPixmap* picture) {
  const auto operations = queryInterface<IPixmapOperations>(picture);
  CInterfacePtr<IPack> thumbnail;
  if (!allGiven(operations) || FAILED(operations->getThumbnailPack(thumbnail.out()))) return std::nullopt;
  return storedForm(thumbnail.get());
}

}  // namespace record_values
