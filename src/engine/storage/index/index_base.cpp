#include "engine/storage/index/index_base.h"

#include "engine/storage/progress_meter.h"
#include "interfaces/values/id_list.h"

using namespace storage;

namespace {

constexpr int32_t kWalkChunk = 1024;
constexpr int32_t kCopyChunk = 8192;
constexpr int32_t kHighestRecord = -1;

}  // namespace

bool CIndexBase::startsAt(uint32_t position, Bytes value) const {
  bool starts = false;
  keys_->scan(position, 1, [&](Bytes key) { starts = startsWith(key, value); });
  return starts;
}

HRESULT CIndexBase::findFirstOf(const Key& value, int32_t* position, bool* exact) {
  return reading([&] {
    const uint32_t first = keys_->find(value).position;
    setOptional(position, first);
    if (exact) *exact = startsAt(first, value);
  });
}

HRESULT CIndexBase::findLastOf(const Key& value, int32_t* position, bool* exact) {
  return reading([&] {
    const auto [place, found] = keys_->find(withRecord(value, kHighestRecord));
    const int32_t last = static_cast<int32_t>(place) - (found ? 0 : 1);
    setOptional(position, last);
    if (exact) *exact = last >= 0 && startsAt(last, value);
  });
}

KeyList CIndexBase::readKeyList(int32_t position, int32_t count) {
  KeyList keys;
  check(readRange(position, &count, [&](int32_t, Bytes key) { keys.add(key); }));
  return keys;
}

HRESULT CIndexBase::addKeys(KeyList& keys) {
  keys.sort();
  return changing([&] {
    onForeignKeys();
    keys_->insertSorted(keys);
  });
}

HRESULT CIndexBase::copyListedTo(IIDList* ids, double budgetSeconds, ISortedIndex* target, int32_t* position,
                                 bool* finished) {
  *finished = false;
  return guarded([&] {
    require(ids && target, Fault::kBadArgument);
    target->entries().adoptOrderOf(*this);
    const TimeBudget budget(budgetSeconds);
    do {
      const KeyList chunk = readKeyList(*position, kWalkChunk);
      KeyList listed;
      for (size_t i = 0; i < chunk.size(); ++i) {
        bool found = false;
        check(ids->removeID(recordOf(chunk[i]), &found, nullptr));
        if (found) listed.add(chunk[i]);
      }
      check(target->entries().addKeys(listed));
      *position += static_cast<int32_t>(chunk.size());
      int32_t left = 0;
      check(ids->getCount(&left));
      *finished = chunk.size() < kWalkChunk || left == 0;
    } while (!*finished && !budget.isSpent());
  });
}

HRESULT CIndexBase::copyAllFrom(ISortedIndex* source) {
  return guarded([&] {
    require(source && &source->entries() != this, Fault::kBadArgument);
    adoptOrderOf(source->entries());
    check(emptyFile());
    for (int32_t position = 0;; position += kCopyChunk) {
      KeyList chunk = source->entries().readKeyList(position, kCopyChunk);
      check(addKeys(chunk));
      if (chunk.size() < kCopyChunk) return;
    }
  });
}
