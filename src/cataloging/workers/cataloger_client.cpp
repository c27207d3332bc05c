#include "cataloging/workers/cataloger_client.h"

#include <unistd.h>

#include <bit>
#include <fstream>

#include "base/com/registry.h"
#include "base/error/error_pack.h"
#include "base/error/error_state.h"
#include "base/product/product_info.h"
#include "base/thread/main_thread.h"
#include "base/util/scope_guard.h"
#include "base/values/pack_access.h"
#include "interfaces/database/database.h"
#include "interfaces/errors/error_info.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/network/user_info.h"
#include "model/server/server.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "services/utilities/utils.h"

namespace {

using Command = CatalogerCommand;

uint64_t residentBytes() {
  uint64_t totalPages = 0;
  uint64_t residentPages = 0;
  std::ifstream("/proc/self/statm") >> totalPages >> residentPages;
  return residentPages * static_cast<uint64_t>(sysconf(_SC_PAGESIZE));
}

template <class Number>
auto asBytes(Number number) {
  return std::bit_cast<std::array<uint8_t, sizeof(Number)>>(number);
}

bool isJob(Command code) {
  return code == Command::kCatalogAsset || code == Command::kCheckIn || code == Command::kUpdate ||
         code == Command::kConvert || code == Command::kConvertFiles;
}

}  // namespace

CCatalogerClient::CCatalogerClient() = default;

CCatalogerClient::~CCatalogerClient() { closeCatalog(); }

bool CCatalogerClient::initialize(int32_t mutexKey, int32_t memoryKey, pid_t parent) {
  memoryAtStart_ = residentBytes();
  const auto parentLives = [parent] {
    runMainThreadActions();
    return getppid() == parent;
  };
  return channel_.initialize(mutexKey, memoryKey, parentLives) && channel_.connect(CCatalogerChannel::kWriteTimeout);
}

void CCatalogerClient::mainLoop() {
  while (channel_.waitForData()) {
    const auto request = channel_.readCmd(CCatalogerChannel::kWriteTimeout);
    if (!request || request->code == Command::kTerminate) return;
    if (request->code == Command::kIsAlive && !answerLiveness()) return;
    if (isJob(request->code)) serve(*request);
  }
}

bool CCatalogerClient::answerLiveness() {
  if (!checkCatalogConnection()) {
    channel_.sendCmd(Command::kError);
    return false;
  }
  const uint64_t growth = std::max(residentBytes(), memoryAtStart_) - memoryAtStart_;
  return channel_.sendCmd(Command::kAlive, asBytes(growth));
}

void CCatalogerClient::serve(const CatalogerMessage& request) {
  const ErrorKeeper keep;
  uerResetError_func();
  {
    const ErrorCollector collect;
    const auto job = CatalogerJob::fromOptionPack(request.code, request.payload);
    endCollectError(job && run(*job), request.code == Command::kCatalogAsset);
  }
  uerResetError_func();
}

bool CCatalogerClient::run(const CatalogerJob& job) {
  CAppEnv* env = openCatalog(job) ? environmentFor(job) : nullptr;
  if (!env) return false;
  const ScopeGuard letRecordsGo([this] { emptyCollection(); });
  switch (job.kind) {
    case Command::kCatalogAsset:
      return catalogAsset(env, job);
    case Command::kCheckIn:
      return checkIn(env, job);
    case Command::kUpdate:
      return update(env, job);
    case Command::kConvert:
      return convertAsset(env, job);
    default:
      return convertFile(env, job);
  }
}

void CCatalogerClient::endCollectError(bool succeeded, bool catalogJob) {
  CInterfacePtr<IOrvidErrorList> errors;
  int32_t count = 0;
  if (uerGetCollectedErrors(errors.out())) errors->getCount(&count);
  if (succeeded && (!catalogJob || count == 0)) {
    channel_.sendCmd(Command::kFinished, asBytes<int32_t>(1));
    return;
  }
  if (errors && count == 0 && uerCollectLastError()) errors->getCount(&count);
  CInterfacePtr<IPack> pack;
  if (count > 0) uerCreatePackFromCollectedErrors(componentsFactory(), errors, pack.out());
  channel_.sendCmd(Command::kError, packs::bytes(pack));
}

bool CCatalogerClient::connect(const CatalogerJob& job) {
  const CXString* clientID = job.clientID.isEmpty() ? nullptr : &job.clientID;
  return CServer::connectToServer(job.logOn.server, job.logOn.user, job.logOn.password, clientID, server_.out()) &&
         server_->getPictaraSession(session_.out());
}

bool CCatalogerClient::openCatalog(const CatalogerJob& job) {
  if (job.needsCatalog() && catalog_ && logOn_ == job.logOn) return true;
  closeCatalog();
  if (!job.needsCatalog()) {
    session_ = CPictaraSession::peekLocalPictaraSession();
    return session_ != nullptr;
  }

  ScopeGuard undo([this] { closeCatalog(); });
  CInterfacePtr<IDatabase> database;
  const auto catalog = createInstance<ICatalog>(CLSID_Catalog);
  if (!catalog || !connect(job) || !server_->getDatabaseByID(job.logOn.catalogID, database.out()) ||
      FAILED(catalog->initialize(database, session_->peekIUserInfo(), nullptr, nullptr))) {
    return false;
  }
  catalog_ = catalog;
  if (!CUtils::getIAssetTagCollection(session_, catalog_, QueryType::kNoRecords, records_.out()) ||
      FAILED(catalog_->newCategories(categories_.out()))) {
    return false;
  }
  logOn_ = job.logOn;
  undo.dismiss();
  return true;
}

void CCatalogerClient::closeCatalog() {
  const ErrorSilencer quiet;
  if (records_) records_->close();
  if (categories_) categories_->close();
  if (catalog_) catalog_->close();
  records_.release();
  categories_.release();
  catalog_.release();
  session_.release();
  if (server_) server_->closeServerDBs();
  server_.release();
  logOn_ = {};
}

bool CCatalogerClient::checkCatalogConnection() const { return catalog_ && server_->isAlive(); }

void CCatalogerClient::emptyCollection() {
  if (!records_) return;
  const ErrorSilencer quiet;
  const auto nothing = newQuery(table_name::kAssetRecords);
  if (nothing && SUCCEEDED(nothing->setQueryType(QueryType::kNoRecords))) records_->findByQuery(nothing);
}

CAppEnv* CCatalogerClient::environmentFor(const CatalogerJob& job) {
  CXString catalogName;
  if (catalog_) catalog_->getCatalogName(&catalogName);
  const int32_t defaultKind = catalog_ && job.kind != Command::kConvert ? kCatalogingSetKind : 0;
  CAppEnv* env = nullptr;
  if (!session_->getAppEnv(job.handlingSet, catalogName, nullptr, &env, false, defaultKind)) return nullptr;
  if (job.storeSettings.empty()) return env;
  const auto stores = env->assetStoreMgr.as<IAssetStoreMgr5>();
  return stores && SUCCEEDED(stores->SetRemoteServerList(newPack(job.storeSettings))) ? env : nullptr;
}
