#include "components/network/user_info.h"

#include "base/security/passwords.h"
#include "base/values/pack_access.h"
#include "components/component_error.h"
#include "interfaces/network/target.h"

namespace {

constexpr FourCC kName = "Name"_fcc;
constexpr FourCC kUserName = "Logi"_fcc;
constexpr FourCC kPassword = "Pass"_fcc;
constexpr FourCC kServerName = "Addr"_fcc;
constexpr FourCC kClientID = "ClID"_fcc;
constexpr FourCC kCapabilities = "Caps"_fcc;
constexpr FourCC kLanguage = "Lang"_fcc;
constexpr FourCC kVersion = "Vers"_fcc;

}  // namespace

HRESULT CUserInfo::missingOutput() { return fail(ComponentError::kOutOfRange); }

HRESULT CUserInfo::getAdministrator(bool* isSet, bool* administrator) {
  const std::scoped_lock guard(lock_);
  if (isSet) *isSet = administrator_.has_value();
  if (administrator) *administrator = administrator_.value_or(false);
  return S_OK;
}

HRESULT CUserInfo::setPasswordChange(bool change, const CXString* oldPassword, const CXString* newPassword) {
  const std::scoped_lock guard(lock_);
  changePassword_ = change;
  oldPassword_ = oldPassword ? *oldPassword : CXString();
  newPassword_ = newPassword ? *newPassword : CXString();
  return S_OK;
}

HRESULT CUserInfo::getPasswordChange(bool* change, CXString* oldPassword, CXString* newPassword) {
  if (!change || !oldPassword || !newPassword) return missingOutput();
  const std::scoped_lock guard(lock_);
  *change = changePassword_;
  *oldPassword = oldPassword_;
  *newPassword = newPassword_;
  return S_OK;
}

HRESULT CUserInfo::setClientVersion(int32_t version, int32_t protocolVersion) {
  const std::scoped_lock guard(lock_);
  version_ = version;
  protocolVersion_ = protocolVersion;
  return S_OK;
}

HRESULT CUserInfo::getClientVersion(int32_t* version, int32_t* protocolVersion) {
  if (protocolVersion) get(protocolVersion_, protocolVersion);
  return get(version_, version);
}

HRESULT CUserInfo::setUserContext(IUnknown* context) {
  CInterfacePtr<IUnknown> other = context;  // Releases the old context, after the lock.
  const std::scoped_lock guard(lock_);
  std::swap(context_, other);
  return S_OK;
}

HRESULT CUserInfo::exchange(int64_t before, int64_t now) {
  const std::scoped_lock guard(lock_);
  const int64_t held = heldRecords_ - before + now;
  if (now > before && held > kMost) return fail(NetworkError::kTooManyObjects);
  heldRecords_ = held;
  return S_OK;
}

HRESULT CUserInfo::forwardQuery(const IID& iid, void** object) {
  CInterfacePtr<IUnknown> context;
  get(context_, &context);
  return context ? context->QueryInterface(iid, object) : E_NOINTERFACE;
}

HRESULT CUserInfo::saveToPack(IPack** result) {
  const std::scoped_lock guard(lock_);
  const auto pack = packs::record(kName, name_, kUserName, userName_, kServerName, serverName_, kClientID, clientID_,
                                  kCapabilities, capabilities_, kLanguage, language_, kVersion, version_);
  return pack && uscPutEncryptedPassword(pack, kPassword, password_) ? pack.handOut(result) : E_FAIL;
}

HRESULT CUserInfo::loadFromPack(IPack* pack) {
  const std::scoped_lock guard(lock_);
  password_ = CXString();
  return toResult(packs::read(pack, kName, &name_, kUserName, &userName_, kServerName, &serverName_, kClientID,
                              &clientID_, kCapabilities, &capabilities_, kLanguage, &language_, kVersion, &version_) &&
                  uscGetDecryptedPassword(pack, kPassword, &password_));
}
