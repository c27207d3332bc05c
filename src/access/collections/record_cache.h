// The record cache: records by owner key and record ID, dropped in the order in which they were first stored.
// Safe to call from any thread.
#pragma once

#include <list>
#include <map>
#include <vector>

#include "base/text/cxstring.h"
#include "base/thread/locks.h"
#include "interfaces/database/record_cache.h"
#include "interfaces/values/record.h"
#include "platform/com/com_object.h"

class CRecordCache final : public ComObject<IRecordCache, IRecordCacheKeyGen> {
 public:
  static constexpr uint32_t kDefaultCapacity = 2 << 20;

  HRESULT setCapacity(uint32_t bytes) override;
  HRESULT getCapacity(uint32_t* bytes) override;
  HRESULT getMemoryInUse(uint32_t* bytes) override;
  HRESULT lookupRecord(int32_t recordID, int64_t key, IIDList* fieldIDs, IRecord** record) override;
  HRESULT storeRecord(IRecord* record, int64_t key) override;
  HRESULT removeRecord(int32_t recordID, int64_t key) override;
  HRESULT fillPrefetchRequest(int64_t key, IIDList* recordIDs, int32_t requestedIndex, IIDList* fieldIDs,
                              CPrefetchRequest* request) override;

  HRESULT acquireKey(const void* owner, const CXString& tableName, int64_t* key) override;
  HRESULT releaseKey(int64_t key) override;

 private:
  /// The owner key and the record ID.
  using Name = std::pair<int64_t, int32_t>;

  struct Entry {
    Name name;
    CInterfacePtr<IRecord> record;
    /// As it was counted, since a holder may change the record.
    uint32_t size = 0;
  };
  using Entries = std::list<Entry>;

  /// A key is the index of its slot, which is free while it has no uses.
  struct KeySlot {
    const void* owner = nullptr;
    CXString tableName;
    uint32_t uses = 0;
  };

  IRecord* find(const Name& name) const;
  void drop(Entries::iterator entry);
  void trim();

  CZthSimpleLock lock_;
  Entries oldestFirst_;
  std::map<Name, Entries::iterator> byName_;
  uint32_t capacity_ = kDefaultCapacity;
  uint64_t memoryInUse_ = 0;
  std::vector<KeySlot> keys_;
};
