#include "access/options/remote/options_server.h"

#include "access/options/remote/options_protocol.h"
#include "base/text/system_string.h"

using namespace options_key;
namespace message = options_message;

std::span<const COptionsServer::Message> COptionsServer::messages() const {
  using enum remote::Takes;
  static constexpr Message kMessages[] = {
      {message::kGetInteger, &COptionsServer::getInteger, kPack},
      {message::kGetString, &COptionsServer::getString, kPack},
      {message::kGetBinary, &COptionsServer::getBinary, kPack},
      {message::kSetInteger, &COptionsServer::setInteger, kPack, Right::kAdministrator},
      {message::kSetString, &COptionsServer::setString, kPack, Right::kAdministrator},
      {message::kSetBinary, &COptionsServer::setBinary, kPack, Right::kAdministrator},
      {message::kHasValue, &COptionsServer::hasValue, kPack},
  };
  return kMessages;
}

HRESULT COptionsServer::setBaseObject(IUnknown* object) {
  const std::scoped_lock guard(options_);
  if (FAILED(Stub::setBaseObject(object))) return E_FAIL;
  const auto options = served();
  const auto read = [&](BoundOption& bound) {
    return SUCCEEDED(options->getOptionIntegerValue(bound.option, &bound.value));
  };
  return toResult(std::ranges::all_of(bound_, read));
}

// ---- Reading

HRESULT COptionsServer::getInteger(const Request& request) {
  const auto option = packs::get<GUID>(request.pack, kOption);
  if (!option) return E_FAIL;
  const std::scoped_lock guard(options_);
  const auto bound = std::ranges::find(bound_, *option, &BoundOption::option);
  int32_t value = bound == bound_.end() ? 0 : bound->value;
  if (bound == bound_.end() && FAILED(request.object->getOptionIntegerValue(*option, &value))) return E_FAIL;
  return packs::record(kValue, value).handOut(request.reply);
}

HRESULT COptionsServer::getString(const Request& request) {
  const auto option = packs::get<GUID>(request.pack, kOption);
  if (!option) return E_FAIL;
  const std::scoped_lock guard(options_);
  char16_t* value = nullptr;
  if (FAILED(request.object->getOptionStringValue(*option, &value))) return E_FAIL;
  const UStringPtr owned(value);
  return packs::record(kValue, CXString(value ? value : u"")).handOut(request.reply);
}

HRESULT COptionsServer::getBinary(const Request& request) {
  const auto option = packs::get<GUID>(request.pack, kOption);
  if (!option) return E_FAIL;
  const std::scoped_lock guard(options_);
  uint32_t size = 0;
  if (FAILED(request.object->getOptionBinaryValueSize(*option, &size))) return E_FAIL;
  std::vector<uint8_t> value(size);
  if (size > 0 && FAILED(request.object->getOptionBinaryValue(*option, value.data(), size, &size))) return E_FAIL;
  value.resize(std::min<size_t>(size, value.size()));
  return packs::record(kValue, value).handOut(request.reply);
}

HRESULT COptionsServer::hasValue(const Request& request) {
  const auto option = packs::get<GUID>(request.pack, kOption);
  if (!option) return E_FAIL;
  const std::scoped_lock guard(options_);
  bool present = false;
  return SUCCEEDED(request.object->optionHasValue(*option, &present))
             ? packs::record(options_key::kHasValue, present).handOut(request.reply)
             : E_FAIL;
}

// ---- Changing

HRESULT COptionsServer::setInteger(const Request& request) {
  GUID option;
  int32_t value = 0;
  if (!packs::read(request.pack, kOption, &option, kValue, &value)) return E_FAIL;
  const std::scoped_lock guard(options_);
  return request.object->setOptionIntegerValue(option, value);
}

HRESULT COptionsServer::setString(const Request& request) {
  GUID option;
  CXString value;
  if (!packs::read(request.pack, kOption, &option, kValue, &value)) return E_FAIL;
  const std::scoped_lock guard(options_);
  return request.object->setOptionStringValue(option, value.data());
}

HRESULT COptionsServer::setBinary(const Request& request) {
  GUID option;
  std::vector<uint8_t> value;
  if (!packs::read(request.pack, kOption, &option, kValue, &value)) return E_FAIL;
  const std::scoped_lock guard(options_);
  return request.object->setOptionBinaryValue(option, value.data(), static_cast<uint32_t>(value.size()));
}
