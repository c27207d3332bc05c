#include "model/server/activity_monitor.h"

#include "interfaces/database/server_databases.h"
#include "interfaces/network/user_info.h"
#include "interfaces/users/authentication_manager.h"
#include "interfaces/users/permission_names.h"
#include "model/server/server.h"
#include "services/classes_error.h"

CActivityMonitor::CActivityMonitor() : CObjectHeap("ActivityMonitor") {}

CActivityMonitor::~CActivityMonitor() { reset(); }

bool CActivityMonitor::initialize(CServer* server) {
  reset();
  server_ = server;
  return server && server->createNewConnection(connection_.out());
}

void CActivityMonitor::reset() {
  registerActivityListener(nullptr);
  if (const auto connection = std::move(connection_)) connection->closeServerDBs();
  server_.release();
}

bool CActivityMonitor::hasPermission(const CXString& catalogName) {
  const auto managers = connection_.as<IServerDatabases5>();
  CInterfacePtr<IUserInfo> user;
  CXString userName;
  CInterfacePtr<IAuthenticationManager> authentication;
  bool granted = false;
  return managers && server_->getUserInfo(user.out()) && SUCCEEDED(user->getUserName(&userName)) &&
         SUCCEEDED(managers->getAuthenticationManager(authentication.out())) &&
         SUCCEEDED(authentication->hasPermission(userName, &catalogName, permission::kMonitorAdmin, &granted)) &&
         (granted || reportError(ClassesError::kMayNotMonitor));
}

bool CActivityMonitor::registerActivityListener(INotifyActivity* listener) {
  listener_.set(listener);
  if (!listener) sink_.reset();
  return !listener || sink_ || sink_.listenTo(connection_, Delivery::kDirect, self_.context(), activityChanged);
}

void CActivityMonitor::activityChanged(void* context, double activity) {
  const auto monitor = WeakSelf<CActivityMonitor>::from(context);
  if (const auto listener = monitor ? monitor->listener_.get() : nullptr) listener->activityChanged(activity);
}
