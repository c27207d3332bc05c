#include "access/options/remote/options_client.h"

#include <algorithm>

#include "access/options/remote/options_protocol.h"
#include "access/remote/asking.h"

using namespace options_key;
namespace message = options_message;

template <class T>
HRESULT COptionsClient::fetchValue(int32_t code, const GUID& option, FourCC key, T* value) const {
  return remote::fetch(target_, timeout(), code, packs::record(kOption, option), key, value);
}

template <class T>
HRESULT COptionsClient::sendValue(int32_t code, const GUID& option, const T& value) const {
  return remote::tell(target_, timeout(), code, packs::record(kOption, option, kValue, value));
}

HRESULT COptionsClient::attachTarget(ITarget* target) {
  target_ = target;
  return S_OK;
}

HRESULT COptionsClient::getOptionIntegerValue(const GUID& option, int32_t* value) {
  return fetchValue(message::kGetInteger, option, kValue, value);
}

HRESULT COptionsClient::getOptionStringValue(const GUID& option, char16_t** value) {
  CXString text;
  if (!value) return fail(AccessError::kBadArgument);
  return toResult(SUCCEEDED(fetchValue(message::kGetString, option, kValue, &text)) && text.getNewUString(value));
}

HRESULT COptionsClient::getOptionBinaryValueSize(const GUID& option, uint32_t* size) {
  return size ? getOptionBinaryValue(option, nullptr, 0, size) : fail(AccessError::kBadArgument);
}

HRESULT COptionsClient::getOptionBinaryValue(const GUID& option, void* buffer, uint32_t capacity, uint32_t* size) {
  std::vector<uint8_t> value;
  if (FAILED(fetchValue(message::kGetBinary, option, kValue, &value))) return E_FAIL;
  if (buffer) std::copy_n(value.begin(), std::min<size_t>(value.size(), capacity), static_cast<uint8_t*>(buffer));
  if (size) *size = static_cast<uint32_t>(value.size());
  return S_OK;
}

HRESULT COptionsClient::setOptionIntegerValue(const GUID& option, int32_t value) {
  return sendValue(message::kSetInteger, option, value);
}

HRESULT COptionsClient::setOptionStringValue(const GUID& option, const char16_t* value) {
  return sendValue(message::kSetString, option, CXString(value ? value : u""));
}

HRESULT COptionsClient::setOptionBinaryValue(const GUID& option, const void* data, uint32_t size) {
  return sendValue(message::kSetBinary, option, std::span(static_cast<const uint8_t*>(data), size));
}

HRESULT COptionsClient::optionHasValue(const GUID& option, bool* present) {
  return fetchValue(message::kHasValue, option, kHasValue, present);
}
