#include "access/remote/asset_tag_field.h"

HRESULT CAssetTagField::getPack(const CInterfacePtr<IPack>& member, IPack** pack) const {
  CInterfacePtr<IPack> found;
  if (!pack) return fail(AccessError::kBadArgument);
  get(member, &found);
  *pack = found.detach();
  return S_OK;
}

HRESULT CAssetTagField::getLocalizedName(CXString* name, uint8_t* language) {
  LocalizedName found;
  if (!name) return fail(AccessError::kBadArgument);
  get(localizedName_, &found);
  if (found.language == kNoLanguage) return fail(AccessError::kNoTarget);
  *name = found.text;
  if (language) *language = found.language;
  return S_OK;
}

HRESULT CAssetTagField::getKindText(CXString* text) {
  std::optional<tTypedString> kind;
  get(kind_, &kind);
  if (kind && kind->type == BaseType::kStringList) return get(kind->stringListTable, text);
  if (text) text->clear();
  return fail(AccessError::kBadArgument);
}

HRESULT CAssetTagField::setFieldKind(const tTypedString& kind) {
  const bool hasText = kind.type == BaseType::kStringList;
  return set(kind_, tTypedString{kind.type, hasText ? kind.stringListTable : CXString()});
}

HRESULT CAssetTagField::setKindText(const CXString& text) {
  const std::scoped_lock guard(lock_);
  const bool takesText = kind_ && kind_->type == BaseType::kStringList;
  if (kind_) kind_->stringListTable = takesText ? text : CXString();
  return toResult(takesText);
}
