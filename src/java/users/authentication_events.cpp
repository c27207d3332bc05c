#include "java/users/authentication_events.h"

#include "base/java/java_listener.h"
#include "interfaces/notify/server_events.h"
#include "java/peers.h"
#include "services/users/authentication_manager.h"

namespace {

class JAuthenticatorListener final : public JavaReporter<java::AuthenticationManager, INotifyAuthenticator> {
 public:
  using JavaReporter::JavaReporter;

  HRESULT fieldAdded(const GUID& field) override { return post(Class::fireFieldAdded, field); }
  HRESULT fieldUpdated(const GUID& field) override { return post(Class::fireFieldUpdated, field); }
  HRESULT fieldDeleted(const GUID& field) override { return post(Class::fireFieldDeleted, field); }
  HRESULT userAdded(const CXString& user) override { return post(Class::fireUserAdded, user); }
  HRESULT userUpdated(const CXString& user) override { return post(Class::fireUserUpdated, user); }
  HRESULT userDeleted(const CXString& user) override { return post(Class::fireUserDeleted, user); }
  HRESULT roleAdded(const CXString& role) override { return post(Class::fireRoleAdded, role); }
  HRESULT roleUpdated(const CXString& role) override { return post(Class::fireRoleUpdated, role); }
  HRESULT roleDeleted(const CXString& role) override { return post(Class::fireRoleDeleted, role); }
  HRESULT roleRenamed(const CXString& role, const CXString& newName) override {
    return post(Class::fireRoleRenamed, role, newName);
  }
};

}  // namespace

bool listenToAuthenticator(jni::This& object) {
  const auto manager = findPeer<CAuthenticationManager>(peerHandleOf(object.env(), object.object()));
  if (!manager) return fail(Error::kNotInitialized);
  auto listener = JavaListener::create(object.object());
  if (!listener) return false;
  manager.get()->registerListener(makeObject<JAuthenticatorListener>(std::move(listener)));
  return true;
}
