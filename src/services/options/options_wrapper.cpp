#include "services/options/options_wrapper.h"

#include <algorithm>

#include "base/text/system_string.h"
#include "interfaces/options/option_ids.h"
#include "services/options/well_known_options.h"

bool COptionsWrapper::createOptionsWrapper(std::shared_ptr<OptionsSource> source, const CXString& moduleID,
                                           OptionsModuleType type, const CXString& handlingSet, IOptions** options) {
  return source &&
         SUCCEEDED(makeObject<COptionsWrapper>(std::move(source), moduleID, type, handlingSet).handOut(options));
}

bool COptionsWrapper::createOptionsWrapper(IOptions* pattern, const CXString& moduleID, OptionsModuleType type,
                                           IOptions** options) {
  const auto other = queryInterface<IOptionsWrapper>(pattern).as<COptionsWrapper>();
  return other && createOptionsWrapper(other->source_, moduleID, type, other->handlingSet_, options);
}

COptionsWrapper::COptionsWrapper(std::shared_ptr<OptionsSource> source, CXString moduleID, OptionsModuleType type,
                                 CXString handlingSet)
    : source_(std::move(source)), moduleID_(std::move(moduleID)), type_(type), handlingSet_(std::move(handlingSet)) {}

bool COptionsWrapper::resolveStores() {
  if (resolved_) return true;
  // Outside the lock, since the source takes the session's.
  auto recentSettings = source_->openRecentSettings(moduleID_);
  if (!recentSettings) return false;
  auto moduleOptions = source_->openModuleOptions(handlingSet_, moduleID_);
  const std::scoped_lock guard(lock_);
  if (resolved_) return true;
  recentSettings_ = std::move(recentSettings);
  moduleOptions_ = std::move(moduleOptions);
  return resolved_ = true;
}

template <class Value>
std::optional<Value> COptionsWrapper::read(std::optional<Value> (OptionValueStore::*getter)(const CXString&),
                                           const CXString& name) {
  if (!resolveStores()) return std::nullopt;
  auto value = moduleOptions_ ? (*moduleOptions_.*getter)(name) : std::nullopt;
  return value ? value : (*recentSettings_.*getter)(name);
}

template <class Setter, class Value>
HRESULT COptionsWrapper::write(Setter setter, const CXString& name, const Value& value) {
  if (!resolveStores()) return E_FAIL;
  const bool inSet = moduleOptions_ && source_->isTempOptionsPackSet() && (*moduleOptions_.*setter)(name, value);
  if (!inSet && !(*recentSettings_.*setter)(name, value)) return E_FAIL;
  changed_ = true;
  return S_OK;
}

HRESULT COptionsWrapper::getOptionIntegerValue(const GUID& option, int32_t* value) {
  auto found = readForThread(option);
  if (!found) found = well_known_options::read(*source_, handlingSet_, moduleID_, option);
  if (!found) found = read(&OptionValueStore::getInteger, guidToLowerCaseString(option));
  *value = found.value_or(well_known_options::defaultOfStored(option));
  return S_OK;
}

HRESULT COptionsWrapper::getOptionStringValue(const GUID& option, char16_t** value) {
  if (option != option_id::kCheckoutLocation) return getOptionStringValue(guidToLowerCaseString(option), value);
  const CXString location = source_->checkoutLocation();
  return location.isEmpty() ? E_FAIL : uStringNew(location, value);
}

HRESULT COptionsWrapper::getOptionIntegerValue(const CXString& option, int32_t* value) {
  *value = read(&OptionValueStore::getInteger, option).value_or(0);
  return S_OK;
}

HRESULT COptionsWrapper::getOptionStringValue(const CXString& option, char16_t** value) {
  return uStringNew(read(&OptionValueStore::getString, option).value_or(CXString()), value);
}

HRESULT COptionsWrapper::getOptionBinaryValueSize(const CXString& option, uint32_t* size) {
  return getOptionBinaryValue(option, nullptr, 0, size);
}

HRESULT COptionsWrapper::getOptionBinaryValue(const CXString& option, void* buffer, uint32_t capacity, uint32_t* size) {
  const auto bytes = read(&OptionValueStore::getBytes, option).value_or(std::vector<uint8_t>());
  if (buffer) std::copy_n(bytes.begin(), std::min<size_t>(capacity, bytes.size()), static_cast<uint8_t*>(buffer));
  if (size) *size = static_cast<uint32_t>(bytes.size());
  return S_OK;
}

HRESULT COptionsWrapper::setOptionIntegerValue(const CXString& option, int32_t value) {
  return write(&OptionValueStore::setInteger, option, value);
}

HRESULT COptionsWrapper::setOptionStringValue(const CXString& option, const char16_t* value) {
  return write(&OptionValueStore::setString, option, CXString(value));
}

HRESULT COptionsWrapper::setOptionBinaryValue(const CXString& option, const void* data, uint32_t size) {
  return write(&OptionValueStore::setBytes, option, std::span(static_cast<const uint8_t*>(data), size));
}

HRESULT COptionsWrapper::optionHasValue(const CXString& option, bool* present) {
  if (!resolveStores()) return E_FAIL;
  *present = (moduleOptions_ && moduleOptions_->has(option)) || recentSettings_->has(option);
  return S_OK;
}

HRESULT COptionsWrapper::deleteOption(const CXString& option) {
  if (!resolveStores()) return S_OK;
  OptionValueStore& store = moduleOptions_ && moduleOptions_->has(option) ? *moduleOptions_ : *recentSettings_;
  if (store.has(option) && store.remove(option)) changed_ = true;
  return S_OK;
}
