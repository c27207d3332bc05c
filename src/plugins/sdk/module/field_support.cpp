#include "plugins/sdk/module/field_support.h"

#include <algorithm>

#include "interfaces/fields/common_fields.h"
#include "plugins/sdk/module/plug_in.h"

namespace {

using enum ValueInterpretation;

constexpr std::pair<GUID, ValueInterpretation> kWellKnownFields[] = {
    {record_field_uid::kAssetRef, kAssetReference},
    {category_field_uid::kFolderReference, kAssetReference},
    // The references that documents make to other assets.
    {"AF4B2E30-5F6A-11D2-8F20-0000C0E166DC"_guid, kAssetReference},
    {"AF4B2E31-5F6A-11D2-8F20-0000C0E166DC"_guid, kAssetReference},
    {"AF4B2E6F-5F6A-11D2-8F20-0000C0E166DC"_guid, kAssetReference},
    {record_field_uid::kHorizontalResolution, kResolution},
    {record_field_uid::kVerticalResolution, kResolution},
    {record_field_uid::kWidth, kLength},
    {record_field_uid::kHeight, kLength},
    {record_field_uid::kDataSize, kDataSize},
    {record_field_uid::kResourceForkSize, kDataSize},
    {category_field_uid::kAutoSyncPeriod, kPeriod},
};

ValueInterpretation interpretationOf(const GUID& uid) {
  for (const auto& [known, interpretation] : kWellKnownFields) {
    if (known == uid) return interpretation;
  }
  return kNone;
}

HRESULT loadName(int32_t id, uint8_t language, CXString* name, bool* found) {
  *name = plug_in::string(id, language);
  *found = !name->isEmpty();
  return S_OK;
}

}  // namespace

const tFieldInfoRec* CFieldSupport::FindField(const GUID& uid) const {
  const auto row = std::ranges::find(fields_, uid, &tFieldInfoRec::uid);
  return row == fields_.end() ? nullptr : &*row;
}

HRESULT CFieldSupport::GetFieldCount(int32_t* count) {
  *count = static_cast<int32_t>(fields_.size());
  return S_OK;
}

HRESULT CFieldSupport::GetFieldUID(int32_t index, GUID* uid) {
  if (index < 0 || index >= std::ssize(fields_)) return E_INVALIDARG;
  *uid = fields_[index].uid;
  return S_OK;
}

HRESULT CFieldSupport::GetFieldName(const GUID& uid, uint8_t language, bool* found, CXString* name) {
  *found = false;
  const tFieldInfoRec* field = FindField(uid);
  return field ? loadName(field->name, language, name, found) : E_INVALIDARG;
}

HRESULT CFieldSupport::GetFieldType(const GUID& uid, BaseType* type) {
  const tFieldInfoRec* field = FindField(uid);
  if (!field) return E_INVALIDARG;
  *type = field->type;
  return S_OK;
}

HRESULT CFieldSupport::GetFieldValueCount(const GUID& uid, int32_t* count) {
  const tFieldInfoRec* field = FindField(uid);
  if (!field) return E_INVALIDARG;
  *count = static_cast<int32_t>(field->values.size());
  return S_OK;
}

HRESULT CFieldSupport::GetFieldValueName(const GUID& uid, uint8_t language, int32_t index, int32_t* valueID,
                                         CXString* name, bool* found) {
  *found = false;
  const tFieldInfoRec* field = FindField(uid);
  if (!field || index < 0 || index >= std::ssize(field->values)) return E_INVALIDARG;
  *valueID = field->values[index].id;
  return loadName(field->values[index].name, language, name, found);
}

HRESULT CFieldSupport::GetFieldFlags(const GUID& uid, uint32_t* flags) {
  const tFieldInfoRec* field = FindField(uid);
  if (!field) return E_INVALIDARG;
  *flags = field->flags;
  return S_OK;
}

HRESULT CFieldSupport::GetFieldString(CXString*) { return E_NOTIMPL; }

HRESULT CFieldSupport::GetFieldValueInterpretation(const GUID& uid, ValueInterpretation* interpretation) {
  const tFieldInfoRec* field = FindField(uid);
  if (!field) return E_INVALIDARG;
  *interpretation = field->interpretation.value_or(interpretationOf(uid));
  return S_OK;
}
