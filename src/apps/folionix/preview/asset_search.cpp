#include "apps/folionix/preview/asset_search.h"

#include "base/error/error.h"
#include "base/thread/asker_scope.h"
#include "base/thread/thread.h"
#include "cataloging/run/asset_helpers.h"
#include "interfaces/values/data_stream.h"

using namespace std::chrono_literals;

namespace {

/// How long the user may have to wait for everything else.
constexpr uint32_t kPatienceMilliseconds = 300;
constexpr auto kPeriod = 20ms;

/// The thread gets assets of its own, which hold on to no record.
std::vector<CInterfacePtr<IAsset>> twinsOf(CAppEnv* env, const std::vector<CInterfacePtr<IAsset>>& assets) {
  const ErrorSilencer quiet;
  std::vector<CInterfacePtr<IAsset>> twins;
  for (const auto& asset : assets) {
    const auto reference = cataloging::saveAsset(asset);
    twins.push_back(reference ? cataloging::loadAsset(env, *reference) : nullptr);
  }
  return twins;
}

void findAssets(const std::vector<CInterfacePtr<IAsset>>& assets, std::vector<bool>* areFiles) {
  const ErrorSilencer quiet;
  for (size_t index = 0; index < assets.size(); ++index) {
    // A file's state may still be known here when its server has gone, but not its contents.
    const auto access = cataloging::accessOf(assets[index]);
    const bool isFile = access && cataloging::isPlainFile(access);
    if (areFiles) (*areFiles)[index] = isFile;
    CInterfacePtr<IDataStream> data;
    uint8_t first = 0;
    if (isFile && !access->IsContainer() && SUCCEEDED(access->OpenDataStream(StreamMode::kRead, data.out()))) {
      data->read(&first, sizeof first);
    }
  }
}

}  // namespace

/// Nothing of the search's owner is left in it, because it may outlive that by far.
class AssetSearch::Thread final : public CZthThread {
 public:
  Thread(std::function<void()> ask, std::shared_ptr<CZthEvent> over)
      : CZthThread("Asset search"), ask_(std::move(ask)), over_(std::move(over)) {
    setAutoDelete();
  }

  void run() override {
    // The search lets go of the event when it stops.
    const AskerScope::IsWaiting isWaiting = [this] { return over_.use_count() > 1; };
    const AskerScope asker(&isWaiting);
    std::exchange(ask_, nullptr)();
    over_->set();
  }

 private:
  std::function<void()> ask_;
  const std::shared_ptr<CZthEvent> over_;
};

AssetSearch::AssetSearch(std::function<void()> whenOver) : whenOver_(std::move(whenOver)) {}

std::function<void()> AssetSearch::finding(CAppEnv* env, const std::vector<CInterfacePtr<IAsset>>& assets,
                                           std::shared_ptr<std::vector<bool>> areFiles) {
  return [twins = twinsOf(env, assets), areFiles = std::move(areFiles)] { findAssets(twins, areFiles.get()); };
}

bool AssetSearch::isQuick(CAppEnv* env, const std::vector<CInterfacePtr<IAsset>>& assets) {
  return isQuick(finding(env, assets));
}

bool AssetSearch::isQuick(std::function<void()> ask) {
  if (!this->ask(std::move(ask)) || over_->wait(kPatienceMilliseconds)) return true;
  timer_.start(kPeriod);
  return false;
}

void AssetSearch::start(CAppEnv* env, const std::vector<CInterfacePtr<IAsset>>& assets) {
  if (!ask(finding(env, assets))) over_->set();
  timer_.start(kPeriod);
}

bool AssetSearch::ask(std::function<void()> question) {
  stop();
  over_ = std::make_shared<CZthEvent>(CZthEvent::Reset::kManual);
  auto* thread = new Thread(std::move(question), over_);
  if (thread->start()) return true;
  delete thread;
  return false;
}

void AssetSearch::stop() {
  timer_.stop();
  over_ = nullptr;
}

void AssetSearch::look() {
  if (!over_->isSet()) return;
  stop();
  // The owner may go meanwhile.
  const auto callBack = whenOver_;
  callBack();
}
