// A server of users for tests and benchmarks.
#pragma once

#include <map>
#include <mutex>

#include "access/users/administration/user_administration.h"
#include "access/users/authenticator.h"
#include "base/com/registry.h"
#include "base/values/value_objects.h"
#include "interfaces/database/remote_classes.h"
#include "interfaces/network/target.h"
#include "interfaces/network/user_info.h"
#include "platform/com/com_object.h"

/// What clients connect to: it asks the authenticator about them, and gives each a stub.
class UsersDoor final : public ComObject<IMessageSink, IUserAuthentication, IUserAuthentication3> {
 public:
  static constexpr CLSID kClass = "7E570000-0000-0000-0000-000000000002"_guid;

  explicit UsersDoor(std::shared_ptr<CAuthenticator> authenticator) : authenticator_(std::move(authenticator)) {}

  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override {
    const HRESULT result = stubOf(user)->handleMessage(user, code, request, sender, reply, newSink);
    return code == kMessagePeerGone ? S_OK : result;
  }
  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }
  HRESULT logIn(const CXString& name, const CXString& password, bool* administrator) override {
    return toResult(authenticator_->checkLogin(name, password, administrator));
  }
  HRESULT setUserContext(const CXString& name, IUserInfo* user) override {
    return toResult(authenticator_->setUserContext(name, user));
  }
  HRESULT getUserPackByKey(const CXString&, IPack**) override { return E_FAIL; }

 private:
  CInterfacePtr<IMessageSink> stubOf(IUserInfo* user) {
    const std::scoped_lock guard(lock_);
    auto& stub = stubs_[user];
    if (!stub) {
      const auto made = createInstance<ISetBaseObject>(CLSID_AuthenticationManagerServer);
      made->setBaseObject(makeObject<UserAdministration>(authenticator_, [] { return newListPack(); })->unknown());
      stub = made.as<IMessageSink>();
    }
    return stub;
  }

  const std::shared_ptr<CAuthenticator> authenticator_;
  std::mutex lock_;
  std::map<CInterfacePtr<IUserInfo>, CInterfacePtr<IMessageSink>> stubs_;
};
