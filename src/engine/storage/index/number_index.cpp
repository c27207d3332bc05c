/*
 * Keeps entries of a number and a record ID as combined keys, in either a flat key set or a
 * B-tree. Each key starts with the value and takes in the record ID, so a value can occur in many
 * records and each pair can be found or removed by itself. The storage is chosen from the value
 * type and the container's version, once when an empty file is set up and again when it is opened,
 * and both must come to the same answer. After that the methods work through keys_ alone and need
 * not know which kind it is. Single changes go straight to keys_, while bulk additions are
 * gathered in a KeyList first.
 */
#include "engine/storage/index/number_index.h"

#include "engine/storage/btree/btree.h"
#include "engine/storage/btree/flat_key_set.h"
#include "engine/storage/index/id_lists.h"

using namespace storage;

// The ID goes in as an unsigned number, so a negative one counts as larger than any positive one:
// -1 becomes 0xFFFFFFFF.
template <typename Interface, typename Value>
Key NumberIndex<Interface, Value>::keyOf(Value value, int32_t recordID) {
  return makeKey(value, static_cast<uint32_t>(recordID));
}

template <typename Interface, typename Value>
bool NumberIndex<Interface, Value>::isFlat() const {
  // Real values use the B-tree in containers of every version. Integral ones use it only from
  // kCurrentFormatVersion on, so raising that constant changes how existing files are read.
  return std::is_integral_v<Value> && this->file().container().version() < kCurrentFormatVersion;
}

template <typename Interface, typename Value>
void NumberIndex<Interface, Value>::onEmpty() {
  if (isFlat()) {
    // The value size must be the one that onOpen() passes, since it tells the 32-bit and 64-bit
    // sets apart.
    FlatKeySet::create(this->file(), sizeof(Value));
  } else {
    BTree::create(this->file());
  }
}

template <typename Interface, typename Value>
void NumberIndex<Interface, Value>::onOpen() {
  if (isFlat()) {
    this->keys_ = std::make_unique<FlatKeySet>(FlatKeySet::open(this->file(), sizeof(Value)));
  } else {
    this->keys_ = std::make_unique<BTree>(BTree::open(this->file()));
  }
}

template <typename Interface, typename Value>
void NumberIndex<Interface, Value>::adoptOrderOf(CIndexBase& source) {
  // Numbers bring no collation with them, so nothing is copied and only the type of the source is
  // checked.
  require(dynamic_cast<NumberIndex*>(&source) != nullptr, Fault::kBadArgument);
}

template <typename Interface, typename Value>
HRESULT NumberIndex<Interface, Value>::findFirst(Value key, int32_t* position, bool* exact) {
  // The key is made without a record ID, so the search is for the value and not for one entry.
  return this->findFirstOf(makeKey(key), position, exact);
}

template <typename Interface, typename Value>
HRESULT NumberIndex<Interface, Value>::findLast(Value key, int32_t* position, bool* exact) {
  return this->findLastOf(makeKey(key), position, exact);
}

template <typename Interface, typename Value>
HRESULT NumberIndex<Interface, Value>::findEntry(Value key, int32_t recordID, int32_t* position, bool* found) {
  return this->reading([&] {
    // With the ID in the key this looks for one exact pair, unlike findFirst() and findLast().
    const KeySet::Place place = this->keys_->find(keyOf(key, recordID));
    setOptional(position, place.position);
    setOptional(found, place.found);
  });
}

template <typename Interface, typename Value>
HRESULT NumberIndex<Interface, Value>::readKeys(int32_t position, int32_t* count, Value* keys) {
  // The index passed to the callback is used directly as the offset in the caller's array, which
  // therefore needs room for the count asked for.
  return this->readRange(position, count, [&](int32_t index, Bytes key) { keys[index] = numberAt<Value>(key, 0); });
}

template <typename Interface, typename Value>
HRESULT NumberIndex<Interface, Value>::readEntries(int32_t position, int32_t* count, Entry* entries) {
  return this->readRange(position, count, [&](int32_t index, Bytes key) {
    entries[index] = {numberAt<Value>(key, 0), this->recordOf(key)};
  });
}

template <typename Interface, typename Value>
HRESULT NumberIndex<Interface, Value>::addValue(Value key, int32_t recordID, int32_t* position) {
  return this->changing([&] { setOptional(position, this->keys_->insert(keyOf(key, recordID)).position); });
}

template <typename Interface, typename Value>
HRESULT NumberIndex<Interface, Value>::removeValue(Value key, int32_t recordID, int32_t* position) {
  return this->changing([&] {
    const KeySet::Place place = this->keys_->remove(keyOf(key, recordID));
    // An absent entry is reported as -1, because the place of a failed search is no position of a
    // removed entry.
    setOptional(position, place.found ? static_cast<int32_t>(place.position) : -1);
  });
}

template <typename Interface, typename Value>
HRESULT NumberIndex<Interface, Value>::addEntries(std::span<const Entry> entries) {
  return guarded([&] {
    KeyList keys;
    for (const Entry& entry : entries) keys.add(keyOf(entry.key, entry.recordID));
    check(this->addKeys(keys));
  });
}

template <typename Interface, typename Value>
HRESULT NumberIndex<Interface, Value>::removeAll(Value key, std::span<const int32_t> ids) {
  return this->changing([&] {
    // The result of each removal is ignored, so IDs without this value are passed over.
    for (const int32_t id : ids) this->keys_->remove(keyOf(key, id));
  });
}

template <typename Interface, typename Value>
HRESULT NumberIndex<Interface, Value>::removeKey(Value key, IIDList* removed) {
  return guarded([&] {
    int32_t first = 0;
    int32_t last = 0;
    // Both ends are found first and the IDs copied out, because removing entries shifts the
    // positions after them.
    check(findFirst(key, &first));
    check(findLast(key, &last));
    // Both ends are included: first 4 and last 6 give 3 entries. A last that lies before first
    // gives 0, not a negative size for the vector.
    int32_t count = std::max(0, last + 1 - first);
    std::vector<int32_t> ids(count);
    check(this->readRecordIds(first, &count, ids.data()));
    // The caller's list is filled before anything is removed.
    if (removed) addToList(removed, ids);
    check(removeAll(key, ids));
  });
}

template <typename Interface, typename Value>
HRESULT NumberIndex<Interface, Value>::addForAll(IIDList* ids, Value key) {
  return guarded([&] {
    KeyList keys;
    for (const int32_t id : readList(ids)) keys.add(keyOf(key, id));
    check(this->addKeys(keys));
  });
}

template <typename Interface, typename Value>
HRESULT NumberIndex<Interface, Value>::removeForAll(IIDList* ids, Value key) {
  // The list that readList() returns lives until the whole call ends, so the span made from it
  // stays valid in removeAll().
  return guarded([&] { check(removeAll(key, readList(ids))); });
}

// The member definitions are in this file alone, so another value type needs a line here as well
// as its extern declaration in the header.
template class NumberIndex<IIntegerIndex, int32_t>;
template class NumberIndex<ILongIntegerIndex, int64_t>;
template class NumberIndex<IRealIndex, double>;
