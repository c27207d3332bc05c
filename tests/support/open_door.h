// A server object that admits everybody to a stub. "admin" is the administrator; the others have the rights that a test
// gives them.
#pragma once

#include <map>

#include "tests/support/test_user.h"

class OpenDoor final : public ComObject<IMessageSink, IUserAuthentication, IUserAuthentication3> {
 public:
  explicit OpenDoor(IMessageSink* stub, std::set<CXString> commonPermissions = {})
      : stub_(stub), commonPermissions_(std::move(commonPermissions)) {}

  /// Those of single users, in place of the common ones. Set them before the user logs on.
  std::map<CXString, std::set<CXString>> permissions;
  /// Who was the last to log on under each name.
  std::map<CXString, CInterfacePtr<TestUser>> users;

  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override {
    return stub_->handleMessage(user, code, request, sender, reply, newSink);
  }
  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }

  HRESULT logIn(const CXString& name, const CXString&, bool* administrator) override {
    *administrator = name == u"admin";
    return S_OK;
  }
  HRESULT setUserContext(const CXString& name, IUserInfo* user) override {
    const auto context = makeObject<TestUser>(name);
    if (name == u"admin") context->flags = kUserIsAdministrator;
    const auto own = permissions.find(name);
    context->permissions = own == permissions.end() ? commonPermissions_ : own->second;
    users[name] = context;
    return queryInterface<IUserInfo5>(user)->setUserContext(context->unknown());
  }
  HRESULT getUserPackByKey(const CXString&, IPack**) override { return E_FAIL; }

 private:
  const CInterfacePtr<IMessageSink> stub_;
  const std::set<CXString> commonPermissions_;
};
