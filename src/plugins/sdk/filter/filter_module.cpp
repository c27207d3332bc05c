/*
 * Answers the host's questions about formats from the table given to the constructor, fills text
 * fields of records and wraps bytes or streams as assets. A format number is a position in that
 * table and is checked before use. Texts for a record go through SetStringField, which decides
 * whether and in what form they are stored. The methods that create assets all end in createAsset
 * and differ in the name and in where the data stream comes from.
 */
#include "plugins/sdk/filter/filter_module.h"

#include "base/values/value_objects.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/plugins/filter_results.h"

HRESULT CFilterModule::GetFormatCount(int32_t* count) {
  *count = static_cast<int32_t>(formats_.size());
  return S_OK;
}

HRESULT CFilterModule::GetFormatName(int32_t format, uint8_t language, CXString* name) {
  // With three formats, 0 to 2 are valid; the signed size lets the number be compared without a
  // conversion.
  if (format < 0 || format >= std::ssize(formats_)) return E_INVALIDARG;
  return GetResourceString(language, formats_[format].name, name);
}

// `column` picks the member to copy, so the three getters below share one range check.
HRESULT CFilterModule::formatText(int32_t format, std::string_view tFormatInfoRec::*column, CXString* text) const {
  if (format < 0 || format >= std::ssize(formats_)) return E_INVALIDARG;
  *text = formats_[format].*column;
  return S_OK;
}

HRESULT CFilterModule::GetFormatExtension(int32_t format, CXString* extension) {
  return formatText(format, &tFormatInfoRec::extension, extension);
}

HRESULT CFilterModule::GetFormatMacType(int32_t format, CXString* type) {
  return formatText(format, &tFormatInfoRec::macType, type);
}

HRESULT CFilterModule::GetFormatMacCreator(int32_t format, CXString* creator) {
  return formatText(format, &tFormatInfoRec::macCreator, creator);
}

HRESULT CFilterModule::IsPreferredFormat(int32_t, bool* preferred) {
  *preferred = false;
  return S_OK;
}

HRESULT CFilterModule::SetStringField(IAssetInformation* record, const GUID& field, const CXString& value) {
  // Nothing is cleared either: a value that the record already has stays.
  if (value.isEmpty()) return S_OK;
  bool wanted = false;
  if (FAILED(record->isFieldAvailable(field, &wanted))) return E_FAIL;
  if (!wanted) {
    // A text the record does not take is still told to a record that collects such results, and
    // this counts as success.
    if (const auto results = queryInterface<IFilterResults>(record)) results->NoteOtherText(field, value);
    return S_OK;
  }
  constexpr char16_t kSoftHyphen = u'\u00AD';
  // Only the document text loses its soft hyphens, and it is copied only if it has one. A text of
  // 12 characters with two of them is stored with 10.
  if (field != record_field_uid::kDocumentText || value.indexOf(kSoftHyphen) == CXString::kNotFound) {
    return toResult(SUCCEEDED(record->setString(field, value)));
  }
  // Documents are found by their words, wherever a line may break these.
  std::u16string text(value.view());
  std::erase(text, kSoftHyphen);
  return toResult(SUCCEEDED(record->setString(field, std::move(text))));
}

HRESULT CFilterModule::SetFileFormatField(IAssetInformation* record, int32_t format) {
  CXString name;
  // A number outside the table ends as E_FAIL here, not as E_INVALIDARG.
  if (FAILED(GetFormatName(format, 0, &name))) return E_FAIL;
  return SetStringField(record, record_field_uid::kFileFormat, name);
}

HRESULT CFilterModule::createAsset(const CXString& name, IDataStream* data, IDataStream* fork, IAssetAccess** asset) {
  const auto stores = host<IAssetStoreMgr>();
  // Rewound so that the asset starts at the first byte even if the filter has already read from
  // the stream. The caller's own position moves with it. `fork` is passed on as it is.
  if (!stores || !data || FAILED(data->setPosition(0))) return E_FAIL;
  return toResult(SUCCEEDED(stores->CreateStreamAssetAccess({.name = name, .data = data, .fork = fork}, asset)));
}

HRESULT CFilterModule::CreateMemoryAsset(ByteSpan bytes, IDataStream* fork, IAssetAccess** asset) {
  // If no stream can be made, createAsset finds it null and fails.
  return createAsset(u"PctPtr", newMemoryStream(bytes), fork, asset);
}

HRESULT CFilterModule::CreateAssetFromHandle(ConstHandle bytes, IDataStream* fork, IAssetAccess** asset) {
  return CreateMemoryAsset(handleBytes(bytes), fork, asset);
}

HRESULT CFilterModule::CreateStreamAsset(IDataStream* data, IDataStream* fork, IAssetAccess** asset) {
  return createAsset(u"PctStream", data, fork, asset);
}

HRESULT CFilterModule::GetComponentsFactory(IComponentsFactory** factory) {
  return CInterfacePtr(componentsFactory()).handOut(factory);
}
