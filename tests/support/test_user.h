// A logged-on user, in place of the user context that a server makes. Its rights are plain members.
#pragma once

#include <functional>
#include <set>
#include <vector>

#include "base/com/registry.h"
#include "base/text/cxstring.h"
#include "interfaces/network/user_info.h"
#include "interfaces/users/user_context.h"
#include "platform/com/com_object.h"

// Plays a user whose answers come straight from public members, which a test may change at any
// time between calls. connection() wraps the object in the user information that a server
// connection would carry, so code under test reaches these methods through it. Name, roles,
// permissions and set checks are answered from the members; the remaining methods fail with E_FAIL
// and leave their results untouched.
class TestUser final : public ComObject<IUserContext, IUserContext2> {
 public:
  explicit TestUser(CXString loginName) : name(std::move(loginName)) {}

  /// The user information of this user's connection.
  CInterfacePtr<IUserInfo> connection() {
    // Each call makes a new information object, and all of them refer to this same user.
    auto info = createInstance<IUserInfo>(CLSID_UserInfo);
    info->setUserName(name);
    // The name alone carries no rights; the context set here is what leads to them. Setting it
    // takes the later interface IUserInfo5.
    info.as<IUserInfo5>()->setUserContext(unknown());
    return info;
  }

  CXString name;
  // Built once from `name`, which must therefore be declared above it. A later change of `name`
  // leaves the ID as it was. Two users get different IDs only if their names differ.
  CXString id = u"U:{98ca1422-0171-4d1d-8b84-8cdda4ab70ae}:" + name;
  // Only kUserIsAdministrator has an effect inside this class; the other bits are just handed out
  // by getUserFlags.
  uint32_t flags = 0;
  std::vector<CXString> roles;
  std::set<CXString> permissions;
  // Allows everything until a test puts in its own rule, which gets the set and the operation.
  std::function<bool(const CXString&, SetOperation)> maySet = [](const CXString&, SetOperation) { return true; };

  HRESULT getLoginName(CXString* result) override { return answer(result, name); }
  HRESULT getUniqueUserID(CXString* result) override { return answer(result, id); }
  HRESULT getUserFlags(uint32_t* result) override { return answer(result, flags); }
  HRESULT countRoles(int32_t* count) override { return answer(count, static_cast<int32_t>(roles.size())); }
  // A role's ID and its name are the same string here. An index outside the list throws
  // std::out_of_range instead of giving an error result.
  HRESULT getIndRoleUniqueID(int32_t index, CXString* role) override { return answer(role, roles.at(index)); }
  HRESULT getIndRoleName(int32_t index, CXString* role) override { return answer(role, roles.at(index)); }
  HRESULT hasServerPermission(const CXString& permission, bool* granted) override {
    // An administrator has every permission, even with an empty `permissions`; anybody else has
    // just those listed.
    return answer(granted, (flags & kUserIsAdministrator) || permissions.contains(permission));
  }
  // The catalog's name is ignored, so a permission holds in all catalogs or in none.
  HRESULT hasCatalogPermission(const CXString& permission, const CXString&, bool* granted) override {
    return hasServerPermission(permission, granted);
  }
  HRESULT checkSetOperation(FourCC, const CXString& set, SetOperation operation, bool* allowed) override {
    return answer(allowed, maySet(set, operation));
  }

  HRESULT getFieldType(const GUID&, int32_t*) override { return E_FAIL; }
  HRESULT getFieldBoolValue(const GUID&, bool*) override { return E_FAIL; }
  HRESULT getFieldDoubleValue(const GUID&, double*) override { return E_FAIL; }
  HRESULT getFieldLongRaw(const GUID&, int32_t*) override { return E_FAIL; }
  HRESULT getFieldLongValue(const GUID&, int32_t*) override { return E_FAIL; }
  HRESULT getFieldStringValue(const GUID&, uint8_t, CXString*) override { return E_FAIL; }
  HRESULT getFieldName(const GUID&, uint8_t, CXString*) override { return E_FAIL; }
  HRESULT findFieldByName(const CXString&, GUID*) override { return E_FAIL; }
  HRESULT countConversions(int32_t*, const CXString*) override { return E_FAIL; }
  HRESULT getIndConversion(int32_t, CXString*, CXString*, CXString*, const CXString*) override { return E_FAIL; }
  HRESULT hasRecordPreselection(const CXString*, bool*) override { return E_FAIL; }
  HRESULT hasCategoryPreselection(const CXString*, bool*) override { return E_FAIL; }
  HRESULT getAllPermissions(const CXString&, IPack**) override { return E_FAIL; }
  HRESULT getAllServerPermissions(IPack**) override { return E_FAIL; }
  HRESULT hasCategoryPermission(const CXString&, IUnknown*, int32_t, bool*) override { return E_FAIL; }
  HRESULT hasRecordPermission(const CXString&, IUnknown*, bool*) override { return E_FAIL; }
  HRESULT getSetNames(const CXString&, CPictaraSession*, FourCC, bool, bool, CListOf<CXString>*) override {
    return E_FAIL;
  }
  HRESULT isSetAllowedOnServer(FourCC, const CXString&, bool*) override { return E_FAIL; }
  HRESULT isSetAllowed(FourCC, const CXString&, bool*) override { return E_FAIL; }

 private:
  // Both parameters must give the same T, which is why countRoles casts the size to int32_t first.
  template <class T>
  static HRESULT answer(T* result, const T& value) {
    *result = value;
    return S_OK;
  }
};
