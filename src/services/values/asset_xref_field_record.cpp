#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "platform/com/interface_ptr.h"
#include "services/values/asset_xref_field.h"

bool CAssetXRefField::initFromAssetInfoField(IAssetInformation* record, const GUID& field) {
  bool present = false;
  uint32_t size = 0;
  if (!record || FAILED(record->hasValue(field, &present))) return false;
  if (present && FAILED(record->getBinarySize(field, &size))) return false;
  std::vector<uint8_t> bytes(size);
  return (bytes.empty() || SUCCEEDED(record->getBinary(field, bytes.data(), size, &size))) && setData(bytes);
}

bool CAssetXRefField::initFromAssetTagField(IAssetTag* record, const GUID& field) {
  return initFromAssetInfoField(queryInterface<IAssetInformation>(record), field);
}

bool CAssetXRefField::saveToAssetInfoField(IAssetInformation* record, const GUID& field) const {
  bool available = false;
  if (!record || FAILED(record->isFieldAvailable(field, &available))) return false;
  if (!available) return true;
  if (assets_.empty()) return SUCCEEDED(record->deleteValue(field));
  const auto bytes = getData();
  return SUCCEEDED(record->setBinary(field, bytes.data(), static_cast<uint32_t>(bytes.size())));
}

bool CAssetXRefField::saveToAssetTagField(IAssetTag* record, const GUID& field) const {
  return saveToAssetInfoField(queryInterface<IAssetInformation>(record), field);
}
