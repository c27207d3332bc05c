#include "access/server_modules/module_services.h"

#include <algorithm>
#include <array>

#include "access/catalog/record_values.h"
#include "base/settings/prefs.h"
#include "interfaces/database/persistence.h"

namespace {

/// Spares the preferences the questions that modules ask again and again. Safe to call from any thread.
class FrequentIntegers {
 public:
  static FrequentIntegers& instance() {
    static FrequentIntegers integers;
    return integers;
  }

  void clear() {
    const std::scoped_lock guard(lock_);
    entries_ = {};
  }

  int32_t get(const GUID& option) {
    const std::scoped_lock guard(lock_);
    Entry& entry = entryOf(option);
    if (entry.uses++ == 0) entry.value = static_cast<int32_t>(CPrefs().getPrefInteger(option.toString(), 0));
    return entry.value;
  }

  bool set(const GUID& option, int32_t value) {
    const std::scoped_lock guard(lock_);
    if (!CPrefs().setPrefInteger(option.toString(), static_cast<uint32_t>(value))) return false;
    Entry& entry = entryOf(option);
    entry.value = value;
    ++entry.uses;
    return true;
  }

 private:
  struct Entry {
    GUID option;
    int32_t value = 0;
    uint32_t uses = 0;  ///< 0 for a free one.
  };

  /// A new option takes the place of the one that was used least.
  Entry& entryOf(const GUID& option) {
    const auto known =
        std::ranges::find_if(entries_, [&](const Entry& entry) { return entry.uses > 0 && entry.option == option; });
    if (known != entries_.end()) return *known;
    Entry& least = *std::ranges::min_element(entries_, {}, &Entry::uses);
    least = {.option = option};
    return least;
  }

  std::mutex lock_;
  std::array<Entry, 10> entries_;
};

}  // namespace

CServerOptions::CServerOptions() { FrequentIntegers::instance().clear(); }

HRESULT CServerOptions::getOptionIntegerValue(const GUID& option, int32_t* value) {
  *value = FrequentIntegers::instance().get(option);
  return S_OK;
}

HRESULT CServerOptions::getOptionStringValue(const GUID& option, char16_t** value) {
  return toResult(CPrefs().getPrefString(option.toString()).getNewUString(value));
}

HRESULT CServerOptions::getOptionBinaryValueSize(const GUID& option, uint32_t* size) {
  *size = CPrefs().getPrefBinarySize(option.toString());
  return S_OK;
}

HRESULT CServerOptions::getOptionBinaryValue(const GUID& option, void* buffer, uint32_t capacity, uint32_t* size) {
  OwnedHandle value;
  if (!CPrefs().getPrefHdl(option.toString(), value.out())) return E_FAIL;
  *size = std::min<uint32_t>(value.size(), capacity);
  std::copy_n(value.data(), *size, static_cast<uint8_t*>(buffer));
  return S_OK;
}

HRESULT CServerOptions::setOptionIntegerValue(const GUID& option, int32_t value) {
  return toResult(FrequentIntegers::instance().set(option, value));
}

HRESULT CServerOptions::setOptionStringValue(const GUID& option, const char16_t* value) {
  return toResult(CPrefs().setPrefString(option.toString(), value));
}

HRESULT CServerOptions::setOptionBinaryValue(const GUID& option, const void* data, uint32_t size) {
  return toResult(CPrefs().setPrefBinary(option.toString(), data, size));
}

HRESULT CServerOptions::optionHasValue(const GUID& option, bool* present) {
  *present = CPrefs().prefValueExists(option.toString());
  return S_OK;
}

HRESULT CCatalogInfo::forwardQuery(const IID& iid, void** object) {
  return iid == IDatabase::kIID ? database_->QueryInterface(iid, object) : E_NOINTERFACE;
}

HRESULT CCatalogInfo::getCatalogName(char16_t** name) {
  CXString text;
  return toResult(SUCCEEDED(database_->getCatalogName(&text)) && text.getNewUString(name));
}

// The catalog is asked outside the lock: a module may call from a notice, in which it holds the catalog's access.
bool CCatalogInfo::loadConnectData() {
  if (const std::scoped_lock guard(lock_); connectData_) return true;
  const auto persistence = database_.as<IPersistence>();
  CInterfacePtr<IPack> location;
  if (!persistence || FAILED(persistence->saveLocation(location.out()))) return false;
  auto data = record_values::storedForm(location.get());
  const std::scoped_lock guard(lock_);
  if (!connectData_) connectData_ = std::move(data);
  return connectData_.has_value();
}

HRESULT CCatalogInfo::getConnectDataSize(int32_t* size) {
  if (!loadConnectData()) return E_FAIL;
  *size = static_cast<int32_t>(connectData_->size());
  return S_OK;
}

HRESULT CCatalogInfo::getConnectData(void* buffer, int32_t size) {
  if (size < 0 || !loadConnectData()) return E_FAIL;
  std::copy_n(connectData_->begin(), std::min<size_t>(size, connectData_->size()), static_cast<uint8_t*>(buffer));
  return S_OK;
}

HRESULT CClientInfo::forwardQuery(const IID& iid, void** object) {
  return iid == IUserInfo::kIID && user_ ? user_->QueryInterface(iid, object) : E_NOINTERFACE;
}

HRESULT CClientInfo::handOutText(HRESULT (IUserInfo::*getter)(CXString*), char16_t** text) const {
  CXString value;
  return toResult(user_ && SUCCEEDED((user_.get()->*getter)(&value)) && value.getNewUString(text));
}

HRESULT CClientInfo::isAdministrator(bool* administrator) {
  return user_ ? user_->getAdministrator(nullptr, administrator) : E_FAIL;
}
