#include "cataloging/run/read_ahead.h"

#include <sched.h>

#include <algorithm>

#include "base/error/error.h"
#include "interfaces/assets/file_asset_access.h"
#include "platform/system/read_faults.h"
#include "services/values/asset_xref_field.h"

namespace cataloging {
namespace {

/// Each job holds an open file or a thumbnail.
constexpr size_t kJobsPerThread = 3;
/// How far the search for such jobs goes past the run.
constexpr int64_t kFarthestFile = 128;
/// Beyond this the one thread that saves cannot keep up.
constexpr int32_t kMostThreads = 16;

CXString pathOf(IAssetAccess* asset) {
  const auto file = queryInterface<IWinFileAssetAccess>(asset);
  CXString path;
  if (file) file->GetPath(&path);
  return path;
}

}  // namespace

int32_t usableProcessors() {
  cpu_set_t processors;
  return sched_getaffinity(0, sizeof processors, &processors) == 0 ? CPU_COUNT(&processors) : 1;
}

FileWalk::FileWalk(CAppEnv* env, IAssetAccessCollection* assets, bool entersFolders)
    : env_(env), assets_(assets), entersFolders_(entersFolders) {
  assets->GetCount(&count_);
}

CInterfacePtr<IAssetAccess> FileWalk::nextAsset() {
  CInterfacePtr<IAssetAccess> asset;
  while (!folders_.empty()) {
    GUID relation;
    if (folders_.back()->Next(asset.out(), &relation) != S_OK) {
      folders_.pop_back();
    } else if (relation == kContainmentRelation) {
      return asset;
    }
  }
  while (index_ < count_) {
    if (SUCCEEDED(assets_->GetItem(index_++, asset.out()))) return asset;
  }
  return nullptr;
}

CInterfacePtr<IAssetAccess> FileWalk::next() {
  while (const auto asset = nextAsset()) {
    if (!isPlainFile(asset)) continue;
    if (!asset->IsContainer()) return asset;
    if (auto folder = entersFolders_ ? parserOf(env_, asset) : nullptr) folders_.push_back(std::move(folder));
  }
  return nullptr;
}

struct ReadAhead::Job {
  /// Whichever thread comes first does the work, and the other waits for it.
  void finish() {
    std::call_once(done, [this] {
      const platform::ReadFaults faults;
      work->Run();
      isSound = faults.first() == 0;
    });
  }

  int64_t position;
  CXString path;
  CXString modificationID;
  CInterfacePtr<IReadAhead> work;
  std::once_flag done;
  /// The file could be read.
  bool isSound = false;
};

ReadAhead::ReadAhead(CAppEnv* env, FileWalk walk, Questions questions, int32_t threads)
    : filters_(env->filterMgr.as<IFilterMgrReadAhead>()),
      walk_(std::move(walk)),
      questions_(std::move(questions)),
      threadLimit_(static_cast<size_t>(std::min(threads, kMostThreads))) {}

ReadAhead::~ReadAhead() { jobs_.clear(); }

void ReadAhead::arriveAt(IAssetAccess* asset) {
  if (isPlainFile(asset) && !asset->IsContainer()) ++arrived_;
}

CInterfacePtr<IReadAhead> ReadAhead::take(IAssetAccess* asset) {
  const ErrorSilencer quiet;
  const auto job = removeJobOf(asset);
  lookAhead();
  if (!job) return nullptr;
  job->finish();
  // After a fault the run reads the file itself, and hears of it.
  return job->isSound && job->modificationID == questions_.modificationID(asset) ? job->work : nullptr;
}

/// The two walks differ when files come and go meanwhile, so the path decides, and puts the count right again.
std::shared_ptr<ReadAhead::Job> ReadAhead::removeJobOf(IAssetAccess* asset) {
  const auto found = std::ranges::find(jobs_, pathOf(asset), &Job::path);
  const auto job = found == jobs_.end() ? nullptr : *found;
  if (job) arrived_ = job->position;
  const int64_t passed = job ? arrived_ : arrived_ - kFarthestFile;
  std::erase_if(jobs_, [&](const auto& each) { return each->position <= passed; });
  return job;
}

void ReadAhead::lookAhead() {
  while (jobs_.size() < kJobsPerThread * threadLimit_ && scouted_ < arrived_ + kFarthestFile) {
    const auto file = walk_.next();
    if (!file) return;
    if (++scouted_ <= arrived_) continue;
    CInterfacePtr<IReadAhead> work;
    if (!filters_ || filters_->NewReadAhead(file, work.out()) != S_OK) continue;
    const auto modificationID = questions_.willRead(file);
    if (!modificationID) continue;
    jobs_.emplace_back(new Job{scouted_, pathOf(file), *modificationID, work, {}, false});
    start(jobs_.back());
  }
}

void ReadAhead::start(const std::shared_ptr<Job>& job) {
  if (threads_.size() < threadLimit_) threads_.emplace_back([this](const std::stop_token& stop) { serve(stop); });
  const std::scoped_lock guard(lock_);
  unstarted_.push_back(job);
  wakeUp_.notify_one();
}

void ReadAhead::serve(const std::stop_token& stop) {
  std::unique_lock guard(lock_);
  while (wakeUp_.wait(guard, stop, [this] { return !unstarted_.empty(); })) {
    const auto wanted = std::move(unstarted_.front());
    unstarted_.pop_front();
    guard.unlock();
    if (const auto job = wanted.lock()) job->finish();
    guard.lock();
  }
}

}  // namespace cataloging
