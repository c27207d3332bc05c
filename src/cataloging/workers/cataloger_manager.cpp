#include "cataloging/workers/cataloger_manager.h"

#include "base/settings/prefs.h"
#include "cataloging/assets/asset_error.h"
#include "cataloging/workers/cataloger_server.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/network/connection_manager.h"
#include "interfaces/notify/update_source.h"
#include "operations/references/xml_asset_ref.h"
#include "platform/com/com_object.h"
#include "services/classes_error.h"

std::atomic<uint32_t> CCatalogerManager::g_ulMaxPictaraTools;
std::atomic<uint32_t> CCatalogerManager::g_ulPictaraToolCheckInterval;
std::atomic<uint32_t> CCatalogerManager::g_ulPictaraToolMaxUsageCount;
std::atomic<uint32_t> CCatalogerManager::g_ulPictaraToolMaxTimeToLive;
std::atomic<uint32_t> CCatalogerManager::g_ulPictaraToolMaxInactiveTimeToLive;
std::atomic<uint32_t> CCatalogerManager::g_ulPictaraToolMaxMemorySizeToLive;

namespace {

using Clock = CCatalogerServer::Clock;

constexpr uint32_t kMostWorkers = 1000;

constexpr struct {
  std::atomic<uint32_t>& limit;
  const char* preference;
  uint32_t fallback;
} kLimits[] = {
    {CCatalogerManager::g_ulMaxPictaraTools, "{3FED0DEA-D747-4352-A272-EEA28D501916}", 50},
    {CCatalogerManager::g_ulPictaraToolCheckInterval, "{3FED0DEB-D747-4352-A272-EEA28D501916}", 300},
    {CCatalogerManager::g_ulPictaraToolMaxUsageCount, "{3FED0DEC-D747-4352-A272-EEA28D501916}", 100},
    {CCatalogerManager::g_ulPictaraToolMaxTimeToLive, "{3FED0DED-D747-4352-A272-EEA28D501916}", 1800},
    {CCatalogerManager::g_ulPictaraToolMaxInactiveTimeToLive, "{3FED0DEE-D747-4352-A272-EEA28D501916}", 900},
    {CCatalogerManager::g_ulPictaraToolMaxMemorySizeToLive, "{3FED0DEF-D747-4352-A272-EEA28D501916}", 150 << 20},
};

int64_t secondsSince(Clock::time_point start) { return (Clock::now() - start) / std::chrono::seconds(1); }

bool reaches(uint64_t value, uint32_t limit) { return limit != 0 && value >= limit; }

}  // namespace

class CCatalogerManager::IdleListener final : public ComObject<INotifyIdle> {
 public:
  explicit IdleListener(CCatalogerManager& manager) : manager_(manager) {}

  HRESULT onIdle(bool*) override {
    manager_.doIdle();
    return S_OK;
  }

 private:
  CCatalogerManager& manager_;
};

CCatalogerManager::CCatalogerManager() = default;

CCatalogerManager::~CCatalogerManager() = default;

bool CCatalogerManager::initialize(const CXString& programName, IConnectionManager* connections) {
  programName_ = programName;
  lastCheck_ = secondsSince({});
  for (const auto& [limit, preference, fallback] : kLimits) limit = CPrefs().getPrefInteger(preference, fallback);
  if (g_ulPictaraToolCheckInterval == 0 || !connections) return true;
  idleSource_ = queryInterface<IUpdateSource>(connections);
  idleListener_ = makeObject<IdleListener>(*this);
  return idleSource_ && SUCCEEDED(idleSource_->addListener(INotifyIdle::kIID, idleListener_));
}

bool CCatalogerManager::close() {
  if (idleSource_) idleSource_->removeListener(idleListener_);
  idleSource_.release();
  idleListener_.release();
  const std::scoped_lock guard(lock_);
  retireIdle_locked([](CCatalogerServer&) { return true; });
  // A busy worker ends when its job lets go of it.
  workers_.clear();
  return true;
}

bool CCatalogerManager::setMaxCatalogers(uint32_t count) {
  if (count > kMostWorkers) return fail(ClassesError::kDoesNotApply);
  g_ulMaxPictaraTools = count;
  return true;
}

bool CCatalogerManager::assetAccessCollectionToString(CAppEnv* env, IAssetAccessCollection* assets, CXString* text) {
  text->clear();
  int32_t count = 0;
  if (FAILED(assets->GetCount(&count))) return false;
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<IAssetAccess> asset;
    if (FAILED(assets->GetItem(index, asset.out()))) return false;
    const auto file = asset.as<IWinFileAssetAccess>();
    CXString path;
    if (file && FAILED(file->GetPath(&path))) return false;
    if (!file || path.view().find_first_of(u"\r\n") != std::u16string_view::npos) {
      return duAssetAccessCollectionToXMLAssetRef(env, assets, text, true);
    }
    if (index > 0) *text += u'\n';
    *text += path;
  }
  return true;
}

bool CCatalogerManager::canPurge(CCatalogerServer& worker) {
  return !worker.isAlive() || reaches(worker.getUseCount(), g_ulPictaraToolMaxUsageCount) ||
         reaches(secondsSince(worker.getStartTime()), g_ulPictaraToolMaxTimeToLive) ||
         reaches(secondsSince(worker.getLastUseTime()), g_ulPictaraToolMaxInactiveTimeToLive) ||
         reaches(worker.getMemorySize(), g_ulPictaraToolMaxMemorySizeToLive);
}

void CCatalogerManager::retireIdle_locked(const std::function<bool(CCatalogerServer&)>& isDue) {
  std::erase_if(workers_, [&](const Worker& worker) {
    if (worker->isBusy() || !isDue(*worker)) return false;
    worker->terminate();
    return true;
  });
}

void CCatalogerManager::doIdle() {
  const std::unique_lock guard(lock_, std::try_to_lock);
  const int64_t now = secondsSince({});
  if (!guard || now - lastCheck_ <= g_ulPictaraToolCheckInterval) return;
  lastCheck_ = now;
  retireIdle_locked(canPurge);
}

bool CCatalogerManager::closeCatalogers(const CXString& server, const CXString& user) {
  const std::scoped_lock guard(lock_);
  retireIdle_locked(
      [&](CCatalogerServer& worker) { return worker.getLogOn().server == server && worker.getLogOn().user == user; });
  return true;
}

CCatalogerManager::Worker CCatalogerManager::getCataloger(const CatalogerJob& job) {
  std::unique_lock guard(lock_);
  retireIdle_locked(canPurge);
  for (const Worker& worker : workers_) {
    if (worker->isBusy() || (job.needsCatalog() && worker->getLogOn() != job.logOn)) continue;
    worker->markBusy();
    return worker;
  }
  if (reaches(workers_.size(), g_ulMaxPictaraTools)) {
    guard.unlock();
    reportError(AssetError::kTooManyWorkers);
    return nullptr;
  }
  // The new worker holds its place while it starts, so other jobs need not wait for that.
  const Worker worker = workers_.emplace_back(std::make_shared<CCatalogerServer>());
  worker->markBusy();
  guard.unlock();
  if (worker->start(programName_)) return worker;
  releaseCataloger(worker);
  return nullptr;
}

void CCatalogerManager::releaseCataloger(const Worker& worker) {
  if (!canPurge(*worker)) return worker->markIdle();
  worker->terminate();
  const std::scoped_lock guard(lock_);
  std::erase(workers_, worker);
}

bool CCatalogerManager::run(const CatalogerJob& job, const std::function<bool(CCatalogerServer&)>& exchange) {
  const Worker worker = getCataloger(job);
  if (!worker) return false;
  const bool succeeded = exchange(*worker);
  releaseCataloger(worker);
  return succeeded;
}

bool CCatalogerManager::catalogAsset(CatalogerJob job, WorkerProgressProc progress, WorkerErrorPackProc errors,
                                     void* data) {
  job.kind = CatalogerCommand::kCatalogAsset;
  return run(job, [&](CCatalogerServer& worker) { return worker.catalogAsset(job, {progress, errors, data}); });
}

bool CCatalogerManager::checkIn(CatalogerJob job) {
  job.kind = CatalogerCommand::kCheckIn;
  return run(job, [&](CCatalogerServer& worker) { return worker.runJob(job, nullptr); });
}

bool CCatalogerManager::update(CatalogerJob job) {
  job.kind = CatalogerCommand::kUpdate;
  return run(job, [&](CCatalogerServer& worker) { return worker.runJob(job, nullptr); });
}

bool CCatalogerManager::convertAsset(CatalogerJob job, CXString* resultPath) {
  job.kind = job.logOn == CatalogLogOn() ? CatalogerCommand::kConvertFiles : CatalogerCommand::kConvert;
  return run(job, [&](CCatalogerServer& worker) { return worker.runJob(job, resultPath); });
}
