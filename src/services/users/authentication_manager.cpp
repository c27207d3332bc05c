#include "services/users/authentication_manager.h"

#include "base/security/passwords.h"
#include "base/security/scrambler.h"
#include "base/values/pack_access.h"
#include "interfaces/database/server_databases.h"
#include "interfaces/network/user_info.h"
#include "model/server/server.h"
#include "model/session/pictara_session.h"
#include "services/preferences/base_prefs.h"

namespace {

/// What the server unscrambles, without the terminator.
constexpr size_t kMaxPasswordBytes = 1023;

bool scrambleValue(IPack* field) {
  CXString password;
  if (!packs::read(field, user_pack_key::kValue, &password)) return false;
  const std::string bytes = password.toUtf8();
  if (bytes.size() > kMaxPasswordBytes) return fail(Error::kBadArgument);
  const OwnedHandle scrambled = OwnedHandle::create();
  return uscEncryptText(uscPasswordKey(), bytes.data(), static_cast<int32_t>(bytes.size()), scrambled) &&
         packs::put(field, user_pack_key::kValue, std::span<const uint8_t>(scrambled.bytes()));
}

/// The password's item moves to the end of the list.
bool scramblePassword(IPack* user) {
  const auto list = packs::getPack(user, user_pack_key::kFieldValues);
  const auto fields = list ? packs::listPacks(list) : std::nullopt;
  if (!fields) return false;
  for (int32_t index = 0; index < std::ssize(*fields); ++index) {
    IPack* const field = (*fields)[index];
    GUID id;
    if (!packs::read(field, user_pack_key::kField, &id)) return false;
    if (id != kUserPasswordField || !packs::has(field, user_pack_key::kValue)) continue;
    return scrambleValue(field) && SUCCEEDED(list->listDeleteItem(index)) && SUCCEEDED(list->listAppendPack(field)) &&
           packs::put(user, user_pack_key::kFieldValues, list);
  }
  return true;
}

bool createOn(CPictaraSession* session, IServerDatabases* server, const CXString& userName, bool isAdministrator,
              CAuthenticationManager** manager) {
  const auto services = queryInterface<IServerDatabases5>(server);
  CInterfacePtr<IAuthenticationManager> authenticator;
  return services && SUCCEEDED(services->getAuthenticationManager(authenticator.out())) &&
         prefs::create(manager, session, authenticator, userName, isAdministrator);
}

}  // namespace

CAuthenticationManager::CAuthenticationManager() : CObjectHeap("AuthenticationManager") {}

CAuthenticationManager::~CAuthenticationManager() { reset(); }

bool CAuthenticationManager::getAuthenticationManager(const CXString& address, const CXString& userName,
                                                      const CXString& password, CAuthenticationManager** manager) {
  *manager = nullptr;
  CRefPtr<CServer> server;
  if (!CServer::connectToServer(address, userName, password, nullptr, server.out()) ||
      !getAuthenticationManager(server, manager)) {
    return false;
  }
  (*manager)->ownServer_ = server;
  return true;
}

bool CAuthenticationManager::getAuthenticationManager(CServer* server, CAuthenticationManager** manager) {
  *manager = nullptr;
  CInterfacePtr<IUserInfo> user;
  CInterfacePtr<IServerDatabases> databases;
  CRefPtr<CPictaraSession> session;
  CXString userName;
  bool administrator = false;
  return server && server->getUserInfo(user.out()) && server->getServerDatabases(databases.out()) &&
         server->getIsAdministrator(&administrator) && server->getPictaraSession(session.out()) &&
         SUCCEEDED(user->getUserName(&userName)) && createOn(session, databases, userName, administrator, manager);
}

template <auto kEvent, class... Args>
void CAuthenticationManager::relay(void* context, const Args&... args) {
  const auto self = WeakSelf<CAuthenticationManager>::from(context);
  if (const auto listener = self ? self->listener_.get() : nullptr) (listener.get()->*kEvent)(args...);
}

bool CAuthenticationManager::initialize(CPictaraSession* session, IAuthenticationManager* authenticator,
                                        const CXString& userName, bool isAdministrator) {
  sink_.reset();
  authenticator_.release();
  if (!authenticator) return fail(Error::kBadArgument);
  bool confirmed = isAdministrator;
  const bool answered = confirmed || SUCCEEDED(authenticator->isUserAdmin(userName, &confirmed));
  if (!confirmed) return fail(ClassesError::kNotAdministrator);

  using Events = INotifyAuthenticator;
  if (!answered || !sink_.listenTo(authenticator, Delivery::kDirect, self_.context(), relay<&Events::fieldAdded, GUID>,
                                   relay<&Events::fieldUpdated, GUID>, relay<&Events::fieldDeleted, GUID>,
                                   relay<&Events::userAdded, CXString>, relay<&Events::userUpdated, CXString>,
                                   relay<&Events::userDeleted, CXString>, relay<&Events::roleAdded, CXString>,
                                   relay<&Events::roleUpdated, CXString>, relay<&Events::roleDeleted, CXString>,
                                   relay<&Events::roleRenamed, CXString, CXString>)) {
    return false;
  }
  session_.reset(session);
  authenticator_ = authenticator;
  isAdministrator_ = isAdministrator;
  return true;
}

void CAuthenticationManager::reset() {
  sink_.reset();
  authenticator_.release();
  session_.reset();
  ownServer_.release();
  listener_.take();
}

bool CAuthenticationManager::checkConsistency() const { return authenticator_ || reportError(ClassesError::kNotOpen); }

bool CAuthenticationManager::isAdmin(bool* administrator) const {
  *administrator = isAdministrator_;
  return checkConsistency();
}

void CAuthenticationManager::registerListener(INotifyAuthenticator* listener) { listener_.set(listener); }

bool CAuthenticationManager::saveUser(const CXString& name, IPack* user) {
  return checkConsistency() && scramblePassword(user) && call(&Server::saveUser, name, user);
}
