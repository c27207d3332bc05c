// What the number and string indexes share: a set of keys that end in a record ID.
#pragma once

#include "engine/storage/abstract_file.h"
#include "engine/storage/btree/key_set.h"
#include "engine/storage/index_interfaces.h"

class CIndexBase : public CAbstractFile {
 protected:
  static int32_t recordOf(storage::Bytes key) {
    return static_cast<int32_t>(storage::numberAt<uint32_t>(key, key.size() - sizeof(uint32_t)));
  }
  static storage::Key withRecord(storage::Key value, int32_t recordID) {
    return value.add(static_cast<uint32_t>(recordID));
  }

  /// Throws unless `source` holds the same kind of keys, and takes over what else decides their order.
  virtual void adoptOrderOf(CIndexBase& source) = 0;

  /// `value` is a key without its record ID.
  HRESULT findFirstOf(const storage::Key& value, int32_t* position, bool* exact);
  HRESULT findLastOf(const storage::Key& value, int32_t* position, bool* exact);
  /// Calls `take(index, key)` for up to `*count` entries and cuts `*count` to their number.
  template <typename Take>
  HRESULT readRange(int32_t position, int32_t* count, Take take) {
    const int32_t wanted = std::exchange(*count, 0);
    return reading([&] {
      storage::require(position >= 0 && wanted >= 0, storage::Fault::kBadArgument);
      keys_->scan(position, wanted, [&](storage::Bytes key) { take((*count)++, key); });
    });
  }
  /// Throws on failure.
  storage::KeyList readKeyList(int32_t position, int32_t count);
  HRESULT addKeys(storage::KeyList& keys);
  HRESULT copyListedTo(IIDList* ids, double budgetSeconds, ISortedIndex* target, int32_t* position, bool* finished);
  HRESULT copyAllFrom(ISortedIndex* source);

  std::unique_ptr<storage::KeySet> keys_;

 private:
  bool startsAt(uint32_t position, storage::Bytes value) const;
};

/// Gives an index class the operations of ISortedIndex.
template <typename Interface>
class IndexObject : public ComObject<Interface>, public CIndexBase {
 public:
  HRESULT openIndex(ILogicalFileMgr* container, int32_t number) override { return openFile(container, number); }
  HRESULT makeEmpty() override { return emptyFile(); }
  HRESULT createIndex(ILogicalFileMgr* container, int32_t* number) override { return createFile(container, number); }
  HRESULT deleteIndex() override { return deleteOwnFile(); }

  HRESULT count(int32_t* entries) override {
    return reading([&] { *entries = static_cast<int32_t>(keys_->count()); });
  }
  HRESULT getSizeInBytes(int64_t* bytes) override {
    return reading([&] { *bytes = static_cast<int64_t>(file().size()); });
  }
  HRESULT checkUsable() override {
    return reading([] {});
  }
  HRESULT readRecordIds(int32_t position, int32_t* count, int32_t* ids) override {
    return readRange(position, count, [&](int32_t index, storage::Bytes key) { ids[index] = recordOf(key); });
  }
  HRESULT copyListedEntries(IIDList* ids, double budgetSeconds, ISortedIndex* target, int32_t* position,
                            bool* finished) override {
    return copyListedTo(ids, budgetSeconds, target, position, finished);
  }
  HRESULT copyFrom(ISortedIndex* source) override { return copyAllFrom(source); }
  CIndexBase& entries() override { return *this; }
};
