// The identity behind a connection. Safe to call from any thread.
#pragma once

#include <mutex>

#include "base/text/cxstring.h"
#include "interfaces/network/record_allowance.h"
#include "interfaces/network/user_info.h"
#include "interfaces/values/object_pack.h"
#include "platform/com/com_object.h"

class CUserInfo final
    : public ComObject<IUserInfo, IUserInfo2, IUserInfo3, IUserInfo4, IUserInfo5, IObjectPack, IRecordAllowance> {
 public:
  HRESULT setName(const CXString& name) override { return set(name_, name); }
  HRESULT setUserName(const CXString& name) override { return set(userName_, name); }
  HRESULT setPassword(const CXString& password) override { return set(password_, password); }
  HRESULT setServerName(const CXString& address) override { return set(serverName_, address); }
  HRESULT getName(CXString* name) override { return get(name_, name); }
  HRESULT getUserName(CXString* name) override { return get(userName_, name); }
  HRESULT getPassword(CXString* password) override { return get(password_, password); }
  HRESULT getServerName(CXString* address) override { return get(serverName_, address); }
  HRESULT setAdministrator(bool administrator) override { return set(administrator_, administrator); }
  HRESULT getAdministrator(bool* isSet, bool* administrator) override;

  HRESULT setClientID(const CXString& id) override { return set(clientID_, id); }
  HRESULT getClientID(CXString* id) override { return get(clientID_, id); }

  HRESULT setCapabilities(uint32_t flags) override { return set(capabilities_, flags); }
  HRESULT getCapabilities(uint32_t* flags) override { return get(capabilities_, flags); }

  HRESULT setPasswordChange(bool change, const CXString* oldPassword, const CXString* newPassword) override;
  HRESULT getPasswordChange(bool* change, CXString* oldPassword, CXString* newPassword) override;

  HRESULT setLanguage(uint8_t language) override { return set(language_, language); }
  HRESULT getLanguage(uint8_t* language) override { return get(language_, language); }
  HRESULT setClientVersion(int32_t version, int32_t protocolVersion) override;
  HRESULT getClientVersion(int32_t* version, int32_t* protocolVersion) override;
  HRESULT setUserContext(IUnknown* context) override;

  HRESULT exchange(int64_t before, int64_t now) override;

  /// The pack holds what a user may claim. The administrator flag and the user context are never in it.
  HRESULT saveToPack(IPack** pack) override;
  HRESULT loadFromPack(IPack* pack) override;

 private:
  HRESULT forwardQuery(const IID& iid, void** object) override;
  static HRESULT missingOutput();

  template <class Field, class Value>
  HRESULT set(Field& field, const Value& value) {
    const std::scoped_lock guard(lock_);
    field = value;
    return S_OK;
  }

  template <class Value>
  HRESULT get(const Value& field, Value* value) {
    return value ? set(*value, field) : missingOutput();
  }

  std::mutex lock_;
  CXString name_;
  CXString userName_;
  CXString password_;
  CXString serverName_;
  CXString clientID_;
  std::optional<bool> administrator_;
  uint32_t capabilities_ = kAllUserCapabilities;
  bool changePassword_ = false;
  CXString oldPassword_;
  CXString newPassword_;
  uint8_t language_ = 0;
  int32_t version_ = 0;
  int32_t protocolVersion_ = 0;
  CInterfacePtr<IUnknown> context_;
  int64_t heldRecords_ = 0;
};
