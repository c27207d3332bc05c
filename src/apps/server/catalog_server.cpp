#include "apps/server/catalog_server.h"

#include "apps/server/server_error.h"
#include "base/com/registry.h"
#include "base/config/config_keys.h"
#include "base/security/password_hash.h"
#include "interfaces/network/running_requests.h"
#include "interfaces/network/serving.h"
#include "interfaces/network/target.h"
#include "model/session/app_env.h"
#include "model/session/pictara.h"
#include "model/session/pictara_session.h"

namespace {

constexpr uint32_t kLastFramesMs = 5000;

}  // namespace

CatalogServer::~CatalogServer() {
  if (const auto requests = connections_.as<IRunningRequests>()) requests->giveUp();
  if (databases_) databases_->stop(ServerStop::kAtOnce);
  if (connections_) connections_->shutdown(kLastFramesMs);
  databases_.release();
  CPictara::exitModuleFromServer();
}

bool CatalogServer::start() { return connect() && openCatalogs() && letClientsIn(); }

bool CatalogServer::connect() {
  const auto manager = createInstance<IConnectionManager2>(CLSID_ConnectionManager);
  if (!manager) return fail(ServerError::kCannotStart);
  if (FAILED(manager->start(CLSID_NetworkProtoTCP, false, true, true, kCurrentProtocolVersion))) return false;
  connections_ = manager.as<IConnectionManager>();
  return true;
}

bool CatalogServer::openCatalogs() {
  CPictaraSession* const session =
      CPictara::initModuleFromServer(connections_) ? CPictara::peekLocalPictaraSession() : nullptr;
  CAppEnv* environment = nullptr;
  if (!session || !session->getAppEnv({}, &environment)) return fail(ServerError::kCannotStart);

  databases_ = createInstance<IDBManagerServer>(CLSID_DBManagerServer);
  const auto environmentUser = databases_.as<IDBManagerServer4>();
  if (!environmentUser) return fail(ServerError::kCannotStart);
  return SUCCEEDED(environmentUser->setEnvironment2(environment->options, environment->assetStoreMgr,
                                                    environment->filterMgr, CPictara::g_pIOptionsMgr)) &&
         SUCCEEDED(databases_->start()) &&
         SUCCEEDED(connections_->registerServerObject(CLSID_DBManagerServer, databases_.as<IMessageSink>())) &&
         SUCCEEDED(
             connections_->registerServerObject(CLSID_AssetStoreMgr, environment->assetStoreMgr.as<IMessageSink>()));
}

/// Who came earlier would find nothing to log on to.
bool CatalogServer::letClientsIn() {
  administratorsPassword_ = config::kAdministratorPassword.text();
  const auto serving = connections_.as<IServing>();
  return serving && SUCCEEDED(serving->serve());
}

void CatalogServer::followAdministratorsPassword() {
  const CXString stored = config::kAdministratorPassword.text();
  // Nothing is stored while the preferences can't be read.
  if (stored.isEmpty() || stored == administratorsPassword_) return;
  const CXString former = std::exchange(administratorsPassword_, stored);
  // One that an older version has stored gets its new form at the log-on.
  if (isPasswordHash(former)) connections_.as<IServing>()->endAdministrators();
}

bool CatalogServer::hasOpenCatalogs() const {
  int32_t count = 0;
  return SUCCEEDED(databases_->getDatabaseCount(&count)) && count > 0;
}
