#include "access/collections/remote/read_ahead.h"

#include <algorithm>
#include <cstdlib>
#include <set>

#include "base/error/error.h"
#include "base/values/value_objects.h"

namespace {

CInterfacePtr<IRecord> copyOf(IRecord* record) {
  int32_t id = 0;
  CInterfacePtr<IPack> saved;
  auto copy = newRecord();
  return copy && SUCCEEDED(record->getRecordID(&id)) && SUCCEEDED(record->saveRecordToPack(saved.out())) &&
                 SUCCEEDED(copy->loadRecordFromPack(saved)) && SUCCEEDED(copy->setRecordID(id))
             ? copy
             : nullptr;
}

struct Everywhere {
  std::mutex lock;
  std::set<ReadAhead*> members;
};

Everywhere& everywhere() {
  static auto& instance = *new Everywhere;  // Collections may outlast the static objects.
  return instance;
}

template <class Forget>
void tellAll(const Forget& forget) {
  const std::scoped_lock guard(everywhere().lock);
  for (ReadAhead* const member : everywhere().members) forget(*member);
}

}  // namespace

ReadAhead::ReadAhead() {
  const std::scoped_lock guard(everywhere().lock);
  everywhere().members.insert(this);
}

ReadAhead::~ReadAhead() {
  const std::scoped_lock guard(everywhere().lock);
  everywhere().members.erase(this);
}

void ReadAhead::forgetEverywhere(int32_t id) {
  tellAll([id](ReadAhead& ahead) { ahead.forget(id); });
}

void ReadAhead::forgetAllEverywhere() {
  tellAll([](ReadAhead& ahead) { ahead.forgetAll(); });
}

void ReadAhead::setOrder(std::span<const int32_t> ids) {
  const std::scoped_lock guard(lock_);
  const int32_t last = lastPlace_ < 0 ? -1 : order_[lastPlace_];
  const auto kept = ids.first(std::min(ids.size(), kLongestOrder));
  order_.assign(kept.begin(), kept.end());
  lastPlace_ = findPlace(last);
}

int32_t ReadAhead::findPlace(int32_t id) const {
  const auto isAt = [&](int32_t place) { return place >= 0 && place < std::ssize(order_) && order_[place] == id; };
  for (const int32_t place : {lastPlace_ + 1, lastPlace_, lastPlace_ - 1}) {
    if (isAt(place)) return place;
  }
  const auto found = std::ranges::find(order_, id);
  return found == order_.end() ? -1 : static_cast<int32_t>(found - order_.begin());
}

std::vector<int32_t> ReadAhead::following(int32_t id) {
  const int32_t place = findPlace(id);
  const int32_t last = std::exchange(lastPlace_, place);
  const int32_t step = place - last;
  if (place < 0 || last < 0 || std::abs(step) != 1) return {};

  std::vector<int32_t> ids;
  for (int32_t next = place; next >= 0 && next < std::ssize(order_) && std::ssize(ids) < kRecordsAhead; next += step) {
    ids.push_back(order_[next]);
  }
  return ids;
}

CInterfacePtr<IRecord> ReadAhead::find(int32_t id, IIDList* fields) {
  const std::scoped_lock guard(lock_);
  CInterfacePtr<IRecord> cached;
  if (FAILED(cache_->lookupRecord(id, kKey, fields, cached.out())) || !cached) return nullptr;
  lastPlace_ = findPlace(id);
  return copyOf(cached);
}

std::optional<CPrefetchRequest> ReadAhead::plan(int32_t id, IIDList* fields) {
  const std::scoped_lock guard(lock_);
  const std::vector<int32_t> ids = following(id);
  if (ids.size() < 2) return std::nullopt;

  const auto sorted = newIDList(ids);
  int32_t index = 0;
  CPrefetchRequest request;
  if (!sorted || FAILED(sorted->findID(id, nullptr, &index)) ||
      FAILED(cache_->fillPrefetchRequest(kKey, sorted, index, fields, &request)) || request.getRecordCount() == 0) {
    return std::nullopt;
  }
  return request;
}

uint64_t ReadAhead::changes() const {
  const std::scoped_lock guard(lock_);
  return changes_;
}

void ReadAhead::store(IRecord* record, uint64_t changesBefore) {
  const ErrorSilencer isOnlyACache;
  int32_t id = 0;
  const auto copy = copyOf(record);
  if (!copy || FAILED(copy->getRecordID(&id))) return;
  const std::scoped_lock guard(lock_);
  if (!hasChangedSince(id, changesBefore)) cache_->storeRecord(copy, kKey);
}

bool ReadAhead::hasChangedSince(int32_t id, uint64_t changesBefore) const {
  const auto forgotten = forgottenAt_.find(id);
  return (forgotten == forgottenAt_.end() ? allForgottenAt_ : forgotten->second) > changesBefore;
}

void ReadAhead::storeWhole(CInterfacePtr<IRecord> record, uint64_t changesBefore) {
  int32_t id = 0;
  if (FAILED(record->getRecordID(&id))) return;
  const std::scoped_lock guard(lock_);
  if (!hasChangedSince(id, changesBefore)) whole_[id] = std::move(record);
}

CInterfacePtr<IRecord> ReadAhead::takeWhole(int32_t id) {
  const std::scoped_lock guard(lock_);
  const auto found = whole_.extract(id);
  return found ? found.mapped() : nullptr;
}

void ReadAhead::forgetWhole() {
  const std::scoped_lock guard(lock_);
  whole_.clear();
}

void ReadAhead::forget(int32_t id) {
  const std::scoped_lock guard(lock_);
  ++changes_;
  if (forgottenAt_.size() >= kMostForgotten) {
    allForgottenAt_ = changes_;
    forgottenAt_.clear();
  }
  forgottenAt_[id] = changes_;
  cache_->removeRecord(id, kKey);
  whole_.erase(id);
}

void ReadAhead::forgetAll() {
  const std::scoped_lock guard(lock_);
  allForgottenAt_ = ++changes_;
  forgottenAt_.clear();
  whole_.clear();
  cache_ = makeObject<CRecordCache>();
}
