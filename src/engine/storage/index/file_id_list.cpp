/*
 * Keeps record IDs as the keys of a B-tree, so that they are sorted and each ID has a position.
 * Single operations are one reading or changing step on the tree. Those that combine two lists
 * read IDs into memory and write the result back in several steps, choosing between single lookups
 * and reading everything by the sizes of the lists.
 */
#include "engine/storage/index/file_id_list.h"

#include "engine/storage/index/id_lists.h"

using namespace storage;

namespace {

constexpr int32_t kChunk = 8192;
/// About how many IDs can be read or written in a row for the cost of looking one up.
constexpr int32_t kLookupCost = 16;

void tell(KeySet::Place place, bool* found, int32_t* position) {
  setOptional(found, place.found);
  setOptional(position, place.position);
}

}  // namespace

void CFileIDList::onEmpty() { BTree::create(file()); }

void CFileIDList::onOpen() { tree_ = BTree::open(file()); }

HRESULT CFileIDList::getCount(int32_t* count) {
  return reading([&] { *count = static_cast<int32_t>(tree_->count()); });
}

// `done` lives outside the step, so `copied` is set after a failure too, to the number of IDs
// written until then.
HRESULT CFileIDList::getIDs(int32_t start, int32_t maximum, int32_t* ids, int32_t* copied) {
  int32_t done = 0;
  const HRESULT result = reading([&] {
    require(start >= 0 && maximum >= 0, Fault::kBadArgument);
    tree_->scan(start, maximum, [&](Bytes key) { ids[done++] = numberAt<int32_t>(key, 0); });
  });
  setOptional(copied, done);
  return result;
}

HRESULT CFileIDList::removeID(int32_t id, bool* found, int32_t* position) {
  return changing([&] { tell(tree_->remove(makeKey(id)), found, position); });
}

HRESULT CFileIDList::addID(int32_t id, bool* found, int32_t* position) {
  return changing([&] { tell(tree_->insert(makeKey(id)), found, position); });
}

HRESULT CFileIDList::findID(int32_t id, bool* found, int32_t* position) {
  return reading([&] { tell(tree_->find(makeKey(id)), found, position); });
}

HRESULT CFileIDList::addIDs(std::span<const int32_t> ids) {
  return changing([&] {
    std::vector<int32_t> sorted(ids.begin(), ids.end());
    // insertSorted() needs ascending keys. The check spares lists that come in order, as those
    // read from another list of this kind do.
    if (!std::ranges::is_sorted(sorted)) std::ranges::sort(sorted);
    KeyList keys;
    for (const int32_t id : sorted) keys.add(makeKey(id));
    tree_->insertSorted(keys);
  });
}

HRESULT CFileIDList::removeIDs(std::span<const int32_t> ids) {
  return changing([&] {
    for (const int32_t id : ids) tree_->remove(makeKey(id));
  });
}

void CFileIDList::keepByPresence(IIDList* other, bool present) {
  std::vector<int32_t> ids = readList(this);
  // With 100 IDs here and 16000 there, 100 is below 16000 / 16 = 1000, so each ID is looked up.
  // With 2000 here, reading the other list whole is cheaper.
  if (static_cast<int32_t>(ids.size()) < countOf(other) / kLookupCost) {
    std::erase_if(ids, [&](int32_t id) {
      bool found = false;
      check(other->findID(id, &found, nullptr));
      return found != present;
    });
  } else {
    // Both lists have to be ascending, as `next` only moves forward.
    const std::vector<int32_t> others = readList(other);
    auto next = others.begin();
    std::erase_if(ids, [&](int32_t id) {
      while (next != others.end() && *next < id) ++next;
      return (next != others.end() && *next == id) != present;
    });
  }
  // From here until addIDs() is done, the IDs to keep exist only in memory.
  check(clear());
  check(addIDs(ids));
}

HRESULT CFileIDList::intersect(IIDList* other) {
  return guarded([&] { keepByPresence(other, true); });
}

HRESULT CFileIDList::subtract(IIDList* other) {
  return guarded([&] {
    // Few IDs to take out of a long list are removed one by one, which spares rewriting the rest.
    if (countOf(other) < countOf(this) / kLookupCost) return check(removeIDs(readList(other)));
    keepByPresence(other, false);
  });
}

HRESULT CFileIDList::unite(IIDList* other) {
  return guarded([&] {
    for (int32_t start = 0, count = countOf(other); start < count; start += kChunk) {
      check(addIDs(readList(other, start, kChunk)));
    }
  });
}

HRESULT CFileIDList::copyFrom(IIDList* other) {
  return guarded([&] {
    require(other != nullptr, Fault::kBadArgument);
    // Clearing first would leave nothing to copy from itself.
    if (other == this) return;
    check(clear());
    check(unite(other));
  });
}
