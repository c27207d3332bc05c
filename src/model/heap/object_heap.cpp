#include "model/heap/object_heap.h"

#include <cstring>
#include <mutex>

namespace {

constexpr uint64_t kOneChild = uint64_t{1} << 32;
/// The count during destruction, so that a passing reference does not destroy the object again.
constexpr uint64_t kDying = uint64_t{1} << 30;

constexpr uint64_t ordinaryReferences(uint64_t counts) { return counts % kOneChild; }

std::mutex listLock;
CObjectHeap* newest = nullptr;

}  // namespace

CObjectHeap::CObjectHeap(const char* className) : className_(className) {
  const std::scoped_lock guard(listLock);
  next_ = std::exchange(newest, this);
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
  while (newest) newest->removeFromList();
}

void CObjectHeap::stop(const char* className) {
  while (const auto object = takeNextToStop(className)) object->reset();
}

CRefPtr<CObjectHeap> CObjectHeap::takeNextToStop(const char* className) {
  const std::scoped_lock guard(listLock);
  for (CObjectHeap* object = newest; object; object = object->next_) {
    if (className && std::strcmp(className, object->className_) != 0) continue;
    if (!object->tryAddRef()) continue;
    object->removeFromList();
    return CRefPtr<CObjectHeap>::adopt(object);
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
  if (newest == this) newest = next_;
  if (previous_) previous_->next_ = next_;
  if (next_) next_->previous_ = previous_;
  previous_ = nullptr;
  next_ = nullptr;
}
