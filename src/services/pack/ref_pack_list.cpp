#include "services/pack/ref_pack_object.h"

HRESULT CRefPack::listInsertData(int32_t index, FourCC type, const void* data, int32_t length) {
  if (pack_type::isContainer(type)) return E_FAIL;
  auto value = valueForm(type, data, length);
  return toResult(value && insert(index, {kListItemKey, std::move(*value), nullptr}));
}

HRESULT CRefPack::listAppendData(FourCC type, const void* data, int32_t length) {
  return listInsertData(kAtEnd, type, data, length);
}

HRESULT CRefPack::listInsertPack(int32_t index, IPack* pack) {
  auto item = adopt(kListItemKey, pack);
  if (!item) return E_FAIL;
  FourCC kind = 0;
  item->nested->getKind(&kind);
  if (kind == pack_type::kPack || pack_type::isContainer(kind)) return toResult(insert(index, std::move(*item)));
  unlink(*item);
  return E_FAIL;
}

HRESULT CRefPack::listAppendPack(IPack* pack) { return listInsertPack(kAtEnd, pack); }

HRESULT CRefPack::listGetData(int32_t index, FourCC* type, void* buffer, int32_t* length) {
  const Guard guard(lock_);
  const Item* item = itemAt(index);
  const Bytes form = item ? item->binaryForm() : Bytes();
  if (form.empty()) return E_FAIL;
  copyValue(PackView(form), type, buffer, length);
  return S_OK;
}

HRESULT CRefPack::listDeleteItem(int32_t index) {
  const Guard guard(lock_);
  return toResult(remove(itemAt(index)));
}

CInterfacePtr<CRefPack> CRefPack::nestedAt(int32_t index) {
  const Guard guard(lock_);
  const Item* item = itemAt(index);
  return item ? item->nested : nullptr;
}
