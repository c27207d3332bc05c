// One client's way to the administration of the server's users. Everybody with an account may ask; changes need the
// permission for it, as the user has it at that moment. Messages come on several threads at once.
//
//   stub->setBaseObject(makeObject<UserAdministration>(authenticator, catalogNames)->unknown());
#pragma once

#include "access/remote/server_target_list.h"
#include "access/remote/stub.h"
#include "interfaces/notify/server_events.h"
#include "interfaces/notify/update_source.h"
#include "interfaces/users/authentication_manager.h"

class CAuthenticationManagerServer final
    : public remote::Stub<CAuthenticationManagerServer, IAuthenticationManager, INotifyAuthenticator> {
 public:
  HRESULT fieldAdded(const GUID& field) override;
  HRESULT fieldUpdated(const GUID& field) override;
  HRESULT fieldDeleted(const GUID& field) override;
  HRESULT userAdded(const CXString& user) override;
  HRESULT userUpdated(const CXString& user) override;
  HRESULT userDeleted(const CXString& user) override;
  HRESULT roleAdded(const CXString& role) override;
  HRESULT roleUpdated(const CXString& role) override;
  HRESULT roleDeleted(const CXString& role) override;
  HRESULT roleRenamed(const CXString& role, const CXString& newName) override;

 private:
  std::span<const Message> messages() const override;
  bool mayUse(Right right, const Request& request) override;
  void closed(IAuthenticationManager* served) override;

  HRESULT registerClient(const Request& request);
  /// Calls `kMethod` with the items of the request under these keys. A truth value travels in the reply under its key.
  template <auto kMethod, FourCC... kKeys>
  HRESULT serve(const Request& request);

  HRESULT post(int32_t code, IPack* notice);

  CServerTargetList clients_;
  std::atomic<bool> isListening_ = false;
};
