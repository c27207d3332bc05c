#include "services/heap/object_heap.h"

#include <map>
#include <mutex>
#include <string_view>

namespace {

constexpr uint64_t kOneChild = uint64_t{1} << 32;
/// The count during destruction, so that a passing reference does not destroy the object again.
constexpr uint64_t kDying = uint64_t{1} << 30;

constexpr uint64_t ordinaryReferences(uint64_t counts) { return counts % kOneChild; }

std::mutex listLock;

/// The newest object of each class, so that stopping one class never walks past the objects of another. Never
/// destroyed, since objects may be released while the process ends.
std::map<std::string_view, CObjectHeap*>& newestByClass() {
  static auto& lists = *new std::map<std::string_view, CObjectHeap*>;
  return lists;
}

}  // namespace

CObjectHeap::CObjectHeap(const char* className) {
  const std::scoped_lock guard(listLock);
  newest_ = &newestByClass()[className];
  next_ = std::exchange(*newest_, this);
  if (next_) next_->previous_ = this;
}

CObjectHeap::~CObjectHeap() {
  const std::scoped_lock guard(listLock);
  removeFromList();
}

void CObjectHeap::AddRef() { ++counts_; }

void CObjectHeap::Release() {
  // The last ordinary reference turns into a child reference, which keeps the object whole while its children go.
  uint64_t counts = counts_;
  while (!counts_.compare_exchange_weak(counts, counts - 1 + (ordinaryReferences(counts) == 1 ? kOneChild : 0))) {
  }
  if (ordinaryReferences(counts) != 1) return;
  if (counts >= kOneChild) ClearChilds();
  CObjectHeap::ReleaseChild();
}

void CObjectHeap::AddChildRef() { counts_ += kOneChild; }

void CObjectHeap::ReleaseChild() {
  if ((counts_ -= kOneChild) != 0) return;
  counts_ = kDying;
  delete this;
}

void CObjectHeap::start() {
  const std::scoped_lock guard(listLock);
  for (auto& [name, newest] : newestByClass()) {
    while (newest) newest->removeFromList();
  }
}

void CObjectHeap::stop(const char* className) {
  while (const auto object = takeNextToStop(className)) object->reset();
}

CRefPtr<CObjectHeap> CObjectHeap::takeNextToStop(const char* className) {
  const std::scoped_lock guard(listLock);
  for (const auto& [name, newest] : newestByClass()) {
    if (className && name != className) continue;
    for (CObjectHeap* object = newest; object; object = object->next_) {
      if (!object->tryAddRef()) continue;
      object->removeFromList();
      return CRefPtr<CObjectHeap>::adopt(object);
    }
  }
  return nullptr;
}

bool CObjectHeap::tryAddRef() {
  uint64_t counts = counts_;
  while (ordinaryReferences(counts) != 0 && ordinaryReferences(counts) < kDying) {
    if (counts_.compare_exchange_weak(counts, counts + 1)) return true;
  }
  return false;
}

void CObjectHeap::removeFromList() {
  if (*newest_ == this) *newest_ = next_;
  if (previous_) previous_->next_ = next_;
  if (next_) next_->previous_ = previous_;
  previous_ = nullptr;
  next_ = nullptr;
}
