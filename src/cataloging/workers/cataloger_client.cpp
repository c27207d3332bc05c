#include "cataloging/workers/cataloger_client.h"

#include <unistd.h>

#include <bit>
#include <cstdio>
#include <fstream>

#include "base/com/registry.h"
#include "base/error/error_pack.h"
#include "base/error/error_state.h"
#include "base/language/language.h"
#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "base/thread/main_thread.h"
#include "base/util/scope_guard.h"
#include "base/values/pack_access.h"
#include "cataloging/assets/asset_error.h"
#include "cataloging/assets/environments.h"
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

void printErrors(IOrvidErrorList* errors, int32_t count) {
  if (count == 0) std::fprintf(stderr, "Error: %s\n", moduleString(AssetError::kNoAnswer).toUtf8().c_str());
  for (int32_t index = 0; index < count; ++index) {
    CXString subject;
    CXString message;
    CInterfacePtr<IOrvidErrorInfo> error;
    if (FAILED(errors->getError(index, &subject, error.out())) || FAILED(error->getFullText(&message))) continue;
    std::fprintf(stderr, "Error: %s:%s\n", subject.toUtf8().c_str(), message.toUtf8().c_str());
  }
}

}  // namespace

CCatalogerClient::CCatalogerClient() = default;

CCatalogerClient::~CCatalogerClient() { closeCatalog(); }

bool CCatalogerClient::initialize(int32_t mutexKey, int32_t memoryKey, pid_t parent) {
  workerMode_ = true;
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
  collectingErrors(request.code == Command::kCatalogAsset, [&] {
    const auto job = CatalogerJob::fromOptionPack(request.code, request.payload);
    return job && run(*job);
  });
}

bool CCatalogerClient::runJob(const CatalogerJob& job) {
  return collectingErrors(job.kind == Command::kCatalogAsset, [&] { return run(job); });
}

bool CCatalogerClient::collectingErrors(bool catalogJob, const std::function<bool()>& work) {
  const ErrorKeeper keep;
  uerResetError_func();
  const ScopeGuard forget([] { uerResetError_func(); });
  const ErrorCollector collect;
  return endCollectError(work(), catalogJob);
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

bool CCatalogerClient::endCollectError(bool succeeded, bool catalogJob) {
  CInterfacePtr<IOrvidErrorList> errors;
  int32_t count = 0;
  if (uerGetCollectedErrors(errors.out())) errors->getCount(&count);
  if (succeeded && (!catalogJob || count == 0)) {
    return !workerMode_ || channel_.sendCmd(Command::kFinished, asBytes<int32_t>(1));
  }
  if (errors && count == 0 && uerCollectLastError()) errors->getCount(&count);
  if (!workerMode_) {
    printErrors(errors, count);
    return false;
  }
  CInterfacePtr<IPack> pack;
  if (count > 0) uerCreatePackFromCollectedErrors(componentsFactory(), errors, pack.out());
  channel_.sendCmd(Command::kError, packs::bytes(pack));
  return false;
}

bool CCatalogerClient::connect(const CatalogLogOn& logOn, const CXString& clientID) {
  closeCatalog();
  return CServer::connectToServer(logOn.server, logOn.user, logOn.password, clientID.isEmpty() ? nullptr : &clientID,
                                  server_.out()) &&
         server_->getPictaraSession(session_.out());
}

bool CCatalogerClient::findCatalog(const CatalogLogOn& logOn, const CXString& clientID, const CXString& name,
                                   int32_t* catalogID) {
  *catalogID = 0;
  int32_t count = 0;
  if (!connect(logOn, clientID) || !server_->countDatabases(&count)) return false;
  for (int32_t index = 0; index < count && *catalogID == 0; ++index) {
    int32_t id = 0;
    CXString candidate;
    if (!server_->getIndDatabaseInfo(index, &id, nullptr, &candidate, nullptr, nullptr)) return false;
    if (name.isEmpty() || candidate == name) *catalogID = id;
  }
  return true;
}

bool CCatalogerClient::findConverterModule(const CXString& text, CLSID* id) {
  CAppEnv* env = cataloging::environmentOf(session_ ? session_.get() : CPictaraSession::peekLocalPictaraSession(), {});
  int32_t count = 0;
  if (!env || FAILED(env->assetStoreMgr->GetModuleCount(&count))) return false;
  const auto wantedID = GUID::parse(text.toUtf8());
  for (int32_t index = 0; index < count; ++index) {
    const ErrorSilencer quiet;
    CInterfacePtr<IPlugInModule> module;
    CXString name;
    if (FAILED(env->assetStoreMgr->GetModuleClassID(index, id)) ||
        FAILED(env->assetStoreMgr->GetModule(*id, module.out()))) {
      continue;
    }
    if (wantedID ? *id == *wantedID
                 : SUCCEEDED(module->GetName(uiuGetModuleDefaultLanguage(), &name)) && name == text) {
      return true;
    }
  }
  return fail(AssetError::kConverterNotFound);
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
  if (!catalog || !connect(job.logOn, job.clientID) || !server_->getDatabaseByID(job.logOn.catalogID, database.out()) ||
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
