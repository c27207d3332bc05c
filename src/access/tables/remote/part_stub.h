// The base of the stubs of a served catalog's tables and lists. It keeps the clients that have registered for notices,
// and tells them when the part closes.
//
// It listens to the part for as long as it serves it, so `Notices` are the further notifications that the part sends.
#pragma once

#include "access/notify/listening.h"
#include "access/remote/rights.h"
#include "access/remote/served_catalog.h"
#include "access/remote/server_target_list.h"
#include "access/remote/stub.h"
#include "access/tables/remote/notices.h"
#include "base/values/pack_access.h"
#include "interfaces/database/database.h"
#include "interfaces/network/user_info.h"
#include "interfaces/users/permission_names.h"

namespace remote {

template <class Self, class Served, class... Notices>
class PartStub : public Stub<Self, Served, IPartStub, INotifyClosing, Notices...> {
 public:
  HRESULT initialize(const PartContext& context) override {
    context_ = context;
    return S_OK;
  }

  HRESULT setBaseObject(IUnknown* object) override {
    const auto served = queryInterface<Served>(object);
    return served ? serve(served) : fail(AccessError::kBadArgument);
  }

  HRESULT hasClosed() override {
    clients_.broadcast(notice::kClosed, nullptr);
    this->close();
    return S_OK;
  }

 protected:
  using Base = Stub<Self, Served, IPartStub, INotifyClosing, Notices...>;
  using typename Base::Request;
  using typename Base::Right;

  static constexpr Right kMayChangeSettings = Right::kFirstOwn;

  HRESULT serve(const CInterfacePtr<Served>& object) {
    if (FAILED(Base::setBaseObject(object))) return E_FAIL;
    if (listening::start<INotifyClosing, Notices...>(object, static_cast<Self*>(this))) return S_OK;
    this->close();
    return E_FAIL;
  }

  void closed(Served* served) override {
    listening::stop<INotifyClosing, Notices...>(served, static_cast<Self*>(this));
  }

  bool admits(IUserInfo* user) override { return !context_.catalog || SUCCEEDED(context_.catalog->admit(user)); }
  bool mayUse(Right right, const Request& request) override {
    return right == kMayChangeSettings ? checkPermission(request, permission::kModifyCatalogSettings)
                                       : Base::mayUse(right, request);
  }

  bool hasPermission(const Request& request, const CXString& permission) const {
    return hasCatalogPermission(request.user, database(), permission);
  }
  bool checkPermission(const Request& request, const CXString& permission) const {
    return checkCatalogPermission(request.user, database(), permission);
  }

  /// To be asked before something gets another name by which the filters of roles may know it.
  bool keepsFilterNames() const { return !context_.catalog || SUCCEEDED(context_.catalog->keepFilterNames()); }

  /// Asks the object for one value, and sends that.
  template <class T>
  static HRESULT answerWith(const Request& request, HRESULT (Served::*getter)(T*), FourCC key) {
    T value{};
    return SUCCEEDED((request.object.get()->*getter)(&value)) ? packs::record(key, value).handOut(request.reply)
                                                              : E_FAIL;
  }

  HRESULT registerClient(const Request& request) {
    return clients_.handleRegistration(request.pack, request.user, request.sender, request.reply);
  }
  /// A pack that could not be built is not sent.
  HRESULT broadcast(int32_t code, const CInterfacePtr<IPack>& notice) {
    if (!notice) return E_FAIL;
    clients_.broadcast(code, notice);
    return S_OK;
  }

  const PartContext& context() const { return context_; }
  CInterfacePtr<IDatabase> database() const {
    CInterfacePtr<IDatabase> opened;
    if (context_.catalog) context_.catalog->getDatabase(opened.out());
    return opened;
  }

 private:
  PartContext context_;
  CServerTargetList clients_;
};

}  // namespace remote
