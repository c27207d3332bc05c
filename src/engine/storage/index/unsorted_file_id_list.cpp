/*
 * Keeps record IDs in a caller-chosen order as a plain array behind an eight-byte header with the
 * count and a magic number. The count is also held in memory: onOpen loads and checks it, and
 * setCount changes the header and the member together. Insertions, removals and moves shift the
 * IDs between the old and the new place within the file, then write the one that moved. Public
 * methods run their work inside reading, changing or guarded, and the private helpers rely on
 * being called from there.
 */
#include "engine/storage/index/unsorted_file_id_list.h"

#include "engine/storage/index/id_lists.h"

using namespace storage;

namespace {

// Stored in native byte order like the rest, so a list from a machine of the other order fails the
// comparison in onOpen instead of giving swapped IDs.
constexpr uint32_t kMagic = "UFIl"_fcc;
constexpr size_t kCountAt = 0, kMagicAt = 4, kHeaderSize = 8;
// 64 bits wide, so that products with an index don't overflow: INT32_MAX IDs take almost 8 GiB.
constexpr int64_t kIDSize = sizeof(int32_t);
constexpr int32_t kCopyBatch = kPageSize / kIDSize;
constexpr int32_t kFindBatch = 1024;

// ID 3 lies at 8 + 3 * 4 = 20.
uint64_t offsetOf(int32_t index) { return kHeaderSize + index * kIDSize; }

}  // namespace

HRESULT CUnsortedFileIDList::markForDeletion() {
  deleteOnRelease_ = true;
  return ListFileObject::markForDeletion();
}

void CUnsortedFileIDList::onOpen() {
  std::array<uint8_t, kHeaderSize> header{};
  // Without pages the header stays zero, and the magic check below refuses the file.
  if (file().pages() > 0) file().read(0, header);
  require(load<uint32_t>(&header[kMagicAt], std::endian::native) == kMagic, Fault::kNotAnUnsortedList);
  count_ = load<int32_t>(&header[kCountAt], std::endian::native);
  // The sign must be checked as well: offsetOf(-1) is 4, which would pass the comparison with the
  // size.
  require(count_ >= 0 && offsetOf(count_) <= file().size(), Fault::kDamaged);
}

void CUnsortedFileIDList::setCount(int32_t count) {
  std::array<uint8_t, kHeaderSize> header;
  store(&header[kCountAt], count, std::endian::native);
  store(&header[kMagicAt], kMagic, std::endian::native);
  // Written before the member changes, so a write that throws leaves the count in memory as it
  // was.
  file().write(0, header);
  count_ = count;
}

void CUnsortedFileIDList::read(int32_t start, std::span<int32_t> ids) const {
  file().read(offsetOf(start), {reinterpret_cast<uint8_t*>(ids.data()), ids.size_bytes()});
}

void CUnsortedFileIDList::write(int32_t start, std::span<const int32_t> ids) const {
  file().write(offsetOf(start), {reinterpret_cast<const uint8_t*>(ids.data()), ids.size_bytes()});
}

void CUnsortedFileIDList::shift(int32_t start, int32_t end, int32_t places) const {
  file().move(offsetOf(start), (end - start) * kIDSize, places * kIDSize);
}

HRESULT CUnsortedFileIDList::getCount(int32_t* count) {
  return reading([&] { *count = count_; });
}

HRESULT CUnsortedFileIDList::getIDs(int32_t start, int32_t maximum, int32_t* ids, int32_t* copied) {
  setOptional(copied, 0);
  return reading([&] {
    require(start >= 0, Fault::kBadArgument);
    // A start behind the end gives a negative difference, which becomes 0: with 6 IDs, start 10
    // copies nothing and is no error.
    const int32_t got = std::max(0, std::min(maximum, count_ - start));
    read(start, std::span(ids, got));
    setOptional(copied, got);
  });
}

HRESULT CUnsortedFileIDList::insertAt(int32_t id, int32_t position) {
  return changing([&] {
    require(position >= 0 && position <= count_, Fault::kBadArgument);
    // With 5 IDs and position 2, those at 2 to 4 move to 3 to 5 before the new one is written. At
    // the end of the list nothing moves.
    shift(position, count_, 1);
    write(position, {&id, 1});
    setCount(count_ + 1);
  });
}

HRESULT CUnsortedFileIDList::appendIDs(const int32_t* ids, int32_t count) {
  return changing([&] {
    // Compared by subtraction, since count_ + count could overflow.
    require(count >= 0 && count <= INT32_MAX - count_, Fault::kBadArgument);
    write(count_, std::span(ids, count));
    setCount(count_ + count);
  });
}

HRESULT CUnsortedFileIDList::removeAt(int32_t index) {
  return changing([&] {
    require(index >= 0 && index < count_, Fault::kBadArgument);
    shift(index + 1, count_, -1);
    setCount(count_ - 1);
    // The count is lowered first, so it doesn't reach past the shortened file. A file that is
    // marked for deletion is not shortened.
    if (!deleteOnRelease_) file().setPages(static_cast<int32_t>(divideUp(offsetOf(count_), kPageSize)));
  });
}

HRESULT CUnsortedFileIDList::moveTo(int32_t from, int32_t to) {
  return changing([&] {
    require(std::min(from, to) >= 0 && std::max(from, to) < count_, Fault::kBadArgument);
    int32_t id = 0;
    // Read before the shift, which overwrites its place. From 1 to 3, the IDs at 2 and 3 move down
    // to 1 and 2, and this one goes to 3.
    read(from, {&id, 1});
    if (from < to) shift(from + 1, to + 1, -1);
    if (to < from) shift(to, from, 1);
    write(to, {&id, 1});
  });
}

// Clears this list before it reads the source, so the source must not be this list itself;
// copyFrom sees to that.
template <typename List>
void CUnsortedFileIDList::replaceBy(List* source) {
  check(clear());
  for (int32_t start = 0, count = countOf(source); start < count; start += kCopyBatch) {
    const std::vector<int32_t> ids = readList(source, start, kCopyBatch);
    check(appendIDs(ids.data(), static_cast<int32_t>(ids.size())));
  }
}

HRESULT CUnsortedFileIDList::copyFrom(IUnknown* source) {
  return guarded([&] {
    if (const auto sorted = queryInterface<IIDList>(source)) return replaceBy(sorted.get());
    const auto unsorted = queryInterface<IUnsortedIDList>(source);
    require(unsorted != nullptr, Fault::kBadArgument);
    if (unsorted.get() != this) replaceBy(unsorted.get());
  });
}

// Scans from the start and answers the first of several equal IDs. When there is none, `*index`
// stays untouched.
HRESULT CUnsortedFileIDList::findID(int32_t id, bool* found, int32_t* index) {
  setOptional(found, false);
  return reading([&] {
    std::array<int32_t, kFindBatch> buffer;
    for (int32_t start = 0; start < count_; start += kFindBatch) {
      const auto batch = std::span(buffer).first(std::min(kFindBatch, count_ - start));
      read(start, batch);
      const auto hit = std::ranges::find(batch, id);
      if (hit == batch.end()) continue;
      setOptional(found, true);
      return setOptional(index, start + (hit - batch.begin()));
    }
  });
}
