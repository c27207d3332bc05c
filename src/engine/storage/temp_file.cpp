#include "engine/storage/temp_file.h"

#include "engine/storage/index/number_index.h"
#include "engine/storage/index/string_index.h"
#include "engine/storage/index/unsorted_file_id_list.h"

using namespace storage;

namespace {

constexpr uint64_t kMegabyte = 1 << 20;
constexpr uint64_t kPlenty = 4 * kMegabyte;
constexpr std::chrono::seconds kAnswerLifetime{1};

struct Parking {
  std::mutex lock;
  CInterfacePtr<CPhysicalFile> container;
  int32_t handles = 0;
};

Parking& parking() {
  static auto* const instance = new Parking;  // handles may go during static destruction
  return *instance;
}

uint64_t defaultNeed(const Container& container) {
  const uint64_t onePageEach = uint64_t{kPageSize} * container.fileCount();
  return onePageEach < kMegabyte ? 2 * kMegabyte : onePageEach;
}

}  // namespace

CTempFile::CTempFile() {
  const std::scoped_lock guard(parking().lock);
  ++parking().handles;
}

// A container that is not parked closes with its last reference, so scratch objects may outlive their handle.
CTempFile::~CTempFile() {
  const std::scoped_lock guard(parking().lock);
  if (!parking().container) parking().container = std::move(container_);
  if (--parking().handles == 0) parking().container.release();
}

bool CTempFile::open() {
  const std::scoped_lock guard(lock_);
  if (container_) return true;
  {
    const std::scoped_lock parkingGuard(parking().lock);
    container_ = std::move(parking().container);
  }
  if (container_) return true;
  const auto made = makeObject<CPhysicalFile>(ContainerKind::kTemporary);
  if (FAILED(made->createTemporary())) return false;
  container_ = made;
  return true;
}

IPhysicalFile* CTempFile::container() {
  const std::scoped_lock guard(lock_);
  return container_.get();
}

bool CTempFile::newIDList(IIDList** list) {
  *list = nullptr;
  return open() && SUCCEEDED(container_->newIDList(list));
}

bool CTempFile::newUnsortedIDList(IUnsortedIDList** list) {
  *list = nullptr;
  const auto made = makeObject<CUnsortedFileIDList>();
  made->markForDeletion();
  int32_t number = 0;
  return open() && SUCCEEDED(made->create(container_, &number)) && SUCCEEDED(made.handOut(list));
}

template <typename Index, typename Interface, typename... Arguments>
bool CTempFile::newIndex(Interface** index, Arguments... arguments) {
  *index = nullptr;
  const auto made = makeObject<Index>(arguments...);
  made->markTemporary();
  int32_t number = 0;
  return open() && SUCCEEDED(made->createIndex(container_, &number)) && SUCCEEDED(made.handOut(index));
}

bool CTempFile::newIntegerIndex(IIntegerIndex** index) { return newIndex<CIntegerIndex>(index); }

bool CTempFile::newLongIntegerIndex(ILongIntegerIndex** index) { return newIndex<CLongIntegerIndex>(index); }

bool CTempFile::newRealIndex(IRealIndex** index) { return newIndex<CRealIndex>(index); }

bool CTempFile::newStringIndex(IStringIndex** index, uint8_t language) {
  return newIndex<CStringIndex>(index, language);
}

bool CTempFile::checkFreeSpace(int32_t neededBytes) {
  if (!open()) return false;
  return SUCCEEDED(guarded([&] {
    const std::scoped_lock guard(lock_);
    const Container& container = container_->container();
    const uint64_t needed = neededBytes < 0 ? defaultNeed(container) : neededBytes;
    const auto now = std::chrono::steady_clock::now();
    if (neededBytes >= 0 && lastFree_ >= std::max(kPlenty, needed) && now - lastCheck_ <= kAnswerLifetime) return;
    lastCheck_ = now;
    lastFree_ = container.freeBytesOnVolume();
    require(lastFree_ >= needed, Fault::kDiskFull);
  }));
}
