#include <algorithm>

#include "base/error/error.h"
#include "base/xml/pack_xml.h"
#include "services/pack/ref_pack_object.h"

HRESULT CRefPack::setFromData(FourCC kind, const void* body, int32_t length) {
  const auto form = valueForm(kind, body, length);
  return toResult(form && attach(*form));
}

HRESULT CRefPack::initRecord() { return toResult(setKind(pack_type::kRecord)); }

HRESULT CRefPack::initList() { return toResult(setKind(pack_type::kList)); }

HRESULT CRefPack::setData(const void* data, int32_t length) {
  if (!data || length <= static_cast<int32_t>(sizeof(FourCC))) return E_FAIL;
  return toResult(attach(ByteSpan(static_cast<const uint8_t*>(data), length)));
}

HRESULT CRefPack::getDataSize(int32_t* length) {
  const Guard guard(lock_);
  const bool formed = refreshForm();
  *length = form_.size();
  return toResult(formed);
}

HRESULT CRefPack::lockData(void** data) {
  const Guard guard(lock_);
  if (!refreshForm()) return E_FAIL;
  ++dataLocks_;
  *data = form_.data();
  return S_OK;
}

HRESULT CRefPack::unlockData() {
  const Guard guard(lock_);
  if (dataLocks_ > 0) --dataLocks_;
  return S_OK;
}

HRESULT CRefPack::copyData(void* buffer, int32_t* length) {
  if (*length < 0) {
    *length = 0;
    return fail(Error::kBadArgument);
  }
  const Guard guard(lock_);
  if (!refreshForm()) return E_FAIL;
  if (buffer) std::copy_n(form_.data(), std::min(*length, form_.size()), static_cast<uint8_t*>(buffer));
  *length = form_.size();
  return S_OK;
}

HRESULT CRefPack::copyDataHandle(Handle* copy) {
  const Guard guard(lock_);
  return toResult(refreshForm() && ummNewHdlFromHdl(form_, copy));
}

HRESULT CRefPack::countItems(int32_t* count) {
  const Guard guard(lock_);
  *count = split_ ? static_cast<int32_t>(items_.size()) : PackView(form_.get()).count();
  return S_OK;
}

HRESULT CRefPack::swapByteOrder(bool toForeign) {
  const Guard guard(lock_);
  // The items stay readable while the form is in the other order.
  if (pack_type::isContainer(kind_) && !split()) return E_FAIL;
  if (!refreshForm() || !upkSwap(form_, !toForeign)) return E_FAIL;
  if (!split_) {
    kind_ = PackView(form_.get()).type();
    touch();
  }
  return S_OK;
}

HRESULT CRefPack::repair(bool* repaired) {
  if (repaired) *repaired = false;
  return setModified(true);
}

HRESULT CRefPack::toXMLNode(IDOMDocument* document, IDOMNode** node) {
  const Guard guard(lock_);
  return toResult(refreshForm() && xmlPackToNode(form_, document, node));
}
