// How a CServer logs on, and how its connection ends.
#include "base/com/registry.h"
#include "base/error/error_state.h"
#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "base/settings/prefs.h"
#include "base/thread/main_thread.h"
#include "interfaces/database/server_databases.h"
#include "interfaces/errors/error_info.h"
#include "interfaces/network/target.h"
#include "interfaces/network/user_info.h"
#include "model/server/connect_to_server_dialog.h"
#include "model/server/log_on_attempt.h"
#include "model/server/server.h"
#include "model/server/set_password_dialog.h"
#include "model/session/pictara.h"
#include "model/session/pictara_session.h"
#include "services/classes_error.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

constexpr int32_t kOldestServerVersion = 0x700;

/// How the server's authentication says that the password must be changed.
constexpr int32_t kPasswordExpiredError = 505;
/// And that the user has another one.
constexpr int32_t kWrongPasswordError = 99;
constexpr char16_t kAuthenticatingModule[] = u"PictaraComponents";

enum class Message : uint32_t { kMustChangePassword = 51010, kWrongOldPassword = 51013 };

void tell(Message message) { dlgMessageBox(nullptr, GetModuleRsrcFile(), static_cast<uint32_t>(message)); }

const CXString& processClientID() {
  static const CXString id = GUID::generate().toString();
  return id;
}

/// Takes the pending error if it demands a new password, and leaves any other.
bool takePasswordDemand() {
  CInterfacePtr<IOrvidErrorInfo> error;
  if (pendingErrorCode() != kPasswordExpiredError || FAILED(takePendingErrorInfo(error.out()))) return false;
  CXString module;
  if (SUCCEEDED(error->getModuleName(&module)) && module == kAuthenticatingModule) return true;
  setPendingErrorInfo(error);
  return false;
}

bool checkVersion(IUnknown* client) {
  const auto info = queryInterface<IServerInfo>(client);
  int32_t version = 0;
  if (info && FAILED(info->getServerVersion(&version, nullptr))) return false;
  return version >= kOldestServerVersion || reportError(ClassesError::kServerTooOld);
}

}  // namespace

bool CServer::wasLogOnRefused() {
  return isPendingError(NetworkError::kLogOnRefused) || isPendingError(Error::kLogOnRefused) ||
         pendingErrorCode() == kWrongPasswordError;
}

bool CServer::connectToServer(const CXString& address, const CXString& userName, const CXString& password,
                              const CXString* clientID, CServer** server) {
  auto created = makeObject<CServer>(address, userName, password, clientID);
  return created->reconnect() && giveRef(std::move(created), server);
}

bool CServer::logOnAgain(std::chrono::milliseconds limit, CServer** server) {
  CXString password;
  {
    const std::scoped_lock guard(logOnLock_);
    password = password_;
  }
  auto created = makeObject<CServer>(address_, userName_, password, &clientID_);
  created->logOnLimit_ = limit;
  if (!created->reconnect()) return false;
  created->logOnLimit_.reset();
  return giveRef(std::move(created), server);
}

bool CServer::changePassword(const CXString& address, const CXString& userName, const CXString& oldPassword,
                             const CXString& newPassword) {
  const auto server = makeObject<CServer>(address, userName, oldPassword, nullptr);
  server->newPassword_ = newPassword;
  return server->reconnect();
}

CServer::CServer(const CXString& address, const CXString& userName, const CXString& password, const CXString* clientID)
    : CObjectHeap("Server"),
      address_(address),
      userName_(userName),
      clientID_(clientID ? *clientID : processClientID()),
      rememberPassword_(CPrefs().getPrefBool(CConnectToServerDialog::kRememberPasswordPreference, false)),
      password_(password) {}

CServer::~CServer() { reset(); }

void CServer::reset() {
  closeServerDBs();
  CRefPtr<CPictaraSession> session;
  const std::scoped_lock noLogOn(logOnLock_);
  const std::scoped_lock guard(lock_);
  session = std::move(session_);
  userInfo_.release();
  password_.clear();
  newPassword_.reset();
}

void CServer::closeServerDBs() {
  CInterfacePtr<IServerDatabases> databases;
  {
    const std::scoped_lock guard(lock_);
    std::swap(databases, databases_);
  }
  if (databases) databases->closeServerDBs();
}

bool CServer::reconnect() {
  CInterfacePtr<IServerDatabases> databases;
  CInterfacePtr<IUserInfo> user;
  bool administrator = false;
  if (!createNewConnection(databases.out(), user.out(), &administrator)) return false;
  const auto session = makeObject<CPictaraSession>();
  if (!session->initialize(0, user, databases)) return false;
  const std::scoped_lock guard(lock_);
  session_ = session;
  databases_ = databases;
  userInfo_ = user;
  administrator_ = administrator;
  return true;
}

bool CServer::createNewConnection(IServerDatabases** databases, IUserInfo** user, bool* administrator) {
  const std::scoped_lock guard(logOnLock_);
  CInterfacePtr<IUserInfo> identity;
  CInterfacePtr<IUnknown> client;
  while (!client) {
    identity = newIdentity();
    if (!identity) return false;
    client = logOn(identity);
    if (client || (updGetProductHasUI() && takePasswordDemand() && askForNewPassword())) continue;
    if (wasLogOnRefused()) {
      CConnectToServerDialog::ReplaceRememberedPassword(address_, userName_, password_, nullptr);
    }
    return false;
  }

  const auto connection = client.as<IServerDatabases>();
  bool isAdministrator = false;
  if (!connection || FAILED(connection->setUserInfo(identity)) ||
      FAILED(connection->connectedAsAdmin(&isAdministrator)) || FAILED(identity->setAdministrator(isAdministrator)) ||
      !checkVersion(client)) {
    return false;
  }
  if (user) identity.handOut(user);
  if (administrator) *administrator = isAdministrator;
  return giveRef(connection, databases);
}

CInterfacePtr<IUserInfo> CServer::newIdentity() const {
  const auto user = createInstance<IUserInfo>(CLSID_UserInfo);
  const auto client = user.as<IUserInfo2>();
  const auto program = user.as<IUserInfo5>();
  const bool filled = client && program && SUCCEEDED(program->setClientVersion(kFirstUTCClientVersion, 0)) &&
                      SUCCEEDED(user->setUserName(userName_)) && SUCCEEDED(user->setName(userName_)) &&
                      SUCCEEDED(user->setPassword(password_)) && SUCCEEDED(user->setServerName(address_)) &&
                      SUCCEEDED(client->setClientID(clientID_));
  return filled ? user : nullptr;
}

CInterfacePtr<IUnknown> CServer::logOn(IUserInfo* user) {
  const auto change = queryInterface<IUserInfo4>(user);
  if (!change) {
    reportError(ClassesError::kNotStarted);
    return nullptr;
  }
  if (newPassword_ && FAILED(change->setPasswordChange(true, &password_, &*newPassword_))) return nullptr;

  const bool showsWaiting = updGetProductHasUI() && isMainThread();
  auto client =
      showsWaiting ? LogOnAttempt::connect(address_, user) : openServerConnection(address_, user, logOnLimit_);
  if (!client || !newPassword_) return client;
  CConnectToServerDialog::ReplaceRememberedPassword(address_, userName_, password_, &*newPassword_);
  password_ = *std::exchange(newPassword_, std::nullopt);
  const bool settled =
      SUCCEEDED(change->setPasswordChange(false, nullptr, nullptr)) && SUCCEEDED(user->setPassword(password_));
  return settled ? client : nullptr;
}

bool CServer::askForNewPassword() {
  tell(Message::kMustChangePassword);
  tPasswordRec passwords{.server = address_, .userName = userName_};
  if (CDlgSetPassword::DoDlgSetPassword(&passwords) != kDialogOK) return false;
  if (!password_.isEmpty() && password_ != passwords.oldPassword) {
    tell(Message::kWrongOldPassword);
    return false;
  }
  password_ = passwords.oldPassword;
  newPassword_ = passwords.newPassword;
  return true;
}
