#include "components/id_list/mem_id_list.h"

#include <array>
#include <functional>
#include <iterator>

namespace {

/// So many IDs are asked for at once of a list that may lie in a file or in another process.
constexpr int32_t kChunkSize = 512;

void makeStrictlyAscending(std::vector<int32_t>& ids) {
  if (std::ranges::adjacent_find(ids, std::greater_equal()) == ids.end()) return;
  std::ranges::sort(ids);
  ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
}

/// Appends what can be read.
HRESULT readInChunks(IIDList& list, std::vector<int32_t>& ids) {
  int32_t count = 0;
  if (const HRESULT result = list.getCount(&count); FAILED(result)) return result;

  std::array<int32_t, kChunkSize> chunk;
  for (int32_t start = 0, copied = 0; start < count; start += copied) {
    const HRESULT result = list.getIDs(start, std::min(kChunkSize, count - start), chunk.data(), &copied);
    if (FAILED(result)) return result;
    if (copied <= 0) break;
    ids.insert(ids.end(), chunk.begin(), chunk.begin() + copied);
  }
  return S_OK;
}

enum class Keep { kCommon, kOthers };

/// Drops, in place, the IDs that are not in `other` or those that are. `other` may be `ids` itself.
template <Keep keep>
void filter(std::vector<int32_t>& ids, std::span<const int32_t> other) {
  auto kept = ids.begin();
  auto own = ids.begin();
  auto foreign = other.begin();
  while (own != ids.end() && foreign != other.end()) {
    if (*own < *foreign) {
      if (keep == Keep::kOthers) *kept++ = *own;
      ++own;
    } else if (*foreign < *own) {
      ++foreign;
    } else {
      if (keep == Keep::kCommon) *kept++ = *own;
      ++own;
      ++foreign;
    }
  }
  ids.erase(kept, keep == Keep::kOthers ? own : ids.end());
}

void merge(std::vector<int32_t>& ids, std::span<const int32_t> other) {
  if (other.empty()) return;
  if (ids.empty() || ids.back() < other.front()) {
    ids.insert(ids.end(), other.begin(), other.end());
    return;
  }
  std::vector<int32_t> united(ids.size() + other.size());
  united.erase(std::set_union(ids.begin(), ids.end(), other.begin(), other.end(), united.begin()), united.end());
  ids = std::move(united);
}

}  // namespace

/// The other list of a set operation as ascending IDs: borrowed from a list in memory, else read.
class CMemIDList::Operand {
 public:
  explicit Operand(IIDList* list) {
    if (!list) {
      result_ = fail(Error::kBadArgument);
    } else if (const auto* inMemory = dynamic_cast<const CMemIDList*>(list)) {
      ids_ = inMemory->ids_;
    } else {
      result_ = readInChunks(*list, copy_);
      makeStrictlyAscending(copy_);
      ids_ = copy_;
    }
  }

  std::span<const int32_t> ids() const { return ids_; }
  HRESULT result() const { return result_; }

 private:
  std::vector<int32_t> copy_;
  std::span<const int32_t> ids_;
  HRESULT result_ = S_OK;
};

CMemIDList::Place CMemIDList::locate(int32_t id, bool* found, int32_t* position) const {
  // Most lists are filled in ascending order.
  const auto next = ids_.empty() || ids_.back() < id ? ids_.end() : std::ranges::lower_bound(ids_, id);
  const Place place{static_cast<int32_t>(next - ids_.begin()), next != ids_.end() && *next == id};
  if (found) *found = place.found;
  if (position) *position = place.position;
  return place;
}

HRESULT CMemIDList::removeID(int32_t id, bool* found, int32_t* position) {
  const Place place = locate(id, found, position);
  if (place.found) ids_.erase(ids_.begin() + place.position);
  return S_OK;
}

HRESULT CMemIDList::addID(int32_t id, bool* found, int32_t* position) {
  const Place place = locate(id, found, position);
  return place.found ? S_OK : insert(place.position, {&id, 1});
}

HRESULT CMemIDList::findID(int32_t id, bool* found, int32_t* position) {
  locate(id, found, position);
  return S_OK;
}

HRESULT CMemIDList::intersect(IIDList* other) {
  return allocating([&] {
    const Operand operand(other);
    if (SUCCEEDED(operand.result())) filter<Keep::kCommon>(ids_, operand.ids());
    return operand.result();
  });
}

HRESULT CMemIDList::subtract(IIDList* other) {
  return allocating([&] {
    const Operand operand(other);
    filter<Keep::kOthers>(ids_, operand.ids());
    return operand.result();
  });
}

HRESULT CMemIDList::unite(IIDList* other) {
  return allocating([&] {
    const Operand operand(other);
    merge(ids_, operand.ids());
    return operand.result();
  });
}

HRESULT CMemIDList::copyFrom(IIDList* other) {
  if (!other) return fail(Error::kBadArgument);
  int32_t count = 0;
  if (const HRESULT result = other->getCount(&count); FAILED(result)) return result;

  return allocating([&] {
    std::vector<int32_t> copy(std::max(count, 0));
    int32_t copied = 0;
    const HRESULT result = copy.empty() ? S_OK : other->getIDs(0, count, copy.data(), &copied);
    copy.resize(SUCCEEDED(result) ? copied : 0);
    makeStrictlyAscending(copy);
    ids_ = std::move(copy);
    return result;
  });
}

HRESULT CMemIDList::loadFromPack(IPack* pack) {
  const HRESULT result = IDVector::loadFromPack(pack);
  makeStrictlyAscending(ids_);
  return result;
}
