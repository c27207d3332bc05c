#include "engine/table_files/id_pair_table_files.h"

#include "base/error/error.h"
#include "engine/storage/index/number_index.h"
#include "engine/storage/progress_meter.h"

using namespace storage;

namespace {

using Pairs = std::vector<IIntegerIndex::Entry>;
constexpr int32_t kChunk = 4096;

/// Empty at the end.
Pairs readPairs(IIntegerIndex& side, int32_t position) {
  Pairs pairs(kChunk);
  int32_t count = kChunk;
  check(side.readEntries(position, &count, pairs.data()));
  pairs.resize(count);
  return pairs;
}

bool isReadable(IIntegerIndex& side) {
  const ErrorSilencer aboutToBeMended;
  const HRESULT walk = guarded([&] {
    int32_t position = 0;
    while (!readPairs(side, position).empty()) position += kChunk;
  });
  check(SUCCEEDED(walk) || FAILED(side.checkUsable()));  // a disk that failed to read is no reason to empty a side
  return SUCCEEDED(walk);
}

/// False when the user has stopped it.
bool mirror(IIntegerIndex& from, IIntegerIndex& to, IInterrupt& interrupt, IProgress* progress, double share) {
  int32_t count = 0;
  check(from.count(&count));
  ProgressMeter meter(progress, share / std::max(count, 1));
  for (int32_t position = 0; position < count; position += kChunk) {
    check(interrupt.checkInterrupt());
    Pairs pairs = readPairs(from, position);
    for (IIntegerIndex::Entry& pair : pairs) std::swap(pair.key, pair.recordID);
    check(to.addEntries(pairs));
    if (!meter.advance(static_cast<int32_t>(pairs.size()))) return false;
  }
  return true;
}

}  // namespace

bool CIDPairTableFiles::open(Side& side, bool mayCreate) {
  if (side.index) return true;
  const auto index = makeObject<CIntegerIndex>();
  if (listing(side).open(*index, mayCreate)) side.index = index;
  return side.index != nullptr;
}

bool CIDPairTableFiles::getFile(Side& side, IIntegerIndex** index, bool* exists) {
  *index = nullptr;
  return SUCCEEDED(guarded([&] {
    const std::scoped_lock guard(lock_);
    const bool opened = open(side, exists == nullptr);
    setOptional(exists, opened);
    if (opened) check(side.index.handOut(index));
  }));
}

bool CIDPairTableFiles::deletePairFiles() {
  return SUCCEEDED(guarded([&] {
    const std::scoped_lock guard(lock_);
    for (Side* side : {&left_, &right_}) {
      if (!open(*side, false)) continue;
      check(side->index->deleteIndex());
      side->index.release();
      listing(*side).unlist();
    }
  }));
}

bool CIDPairTableFiles::checkMirrors(IProgress* progress, int32_t progressShare, bool* stopped) {
  return SUCCEEDED(guarded([&] {
    const std::scoped_lock guard(lock_);
    if (!open(left_, false) || !open(right_, false)) return;
    for (const Side* side : {&left_, &right_}) {
      if (!isReadable(*side->index)) check(side->index->makeEmpty());
    }
    IInterrupt& interrupt = logicalFiles_->physicalFile();
    const double half = progressShare / 2.0;
    const bool finished = mirror(*left_.index, *right_.index, interrupt, progress, half) &&
                          mirror(*right_.index, *left_.index, interrupt, progress, half);
    if (!finished) setOptional(stopped, true);
  }));
}
