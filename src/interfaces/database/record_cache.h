// A cache of records that the tables of one process can share, bounded by the memory that the records take. Safe to
// call from any thread; the records that it hands out are the cached objects themselves.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

class CPrefetchRequest;
class CXString;
struct IDatabase;
struct IIDList;
struct IRecord;

inline constexpr CLSID CLSID_RecordCache = "383336E0-73F0-11D2-AE65-008048E85C63"_guid;

struct IRecordCache : IUnknown {
  static constexpr IID kIID = "43610720-73EC-11D2-AE64-008048E85C63"_guid;

  /// The records that were stored first are dropped first.
  virtual HRESULT setCapacity(uint32_t bytes) = 0;
  virtual HRESULT getCapacity(uint32_t* bytes) = 0;
  virtual HRESULT getMemoryInUse(uint32_t* bytes) = 0;
  /// Hands out null unless each of the fields has a value in the cached record or is known to have none.
  virtual HRESULT lookupRecord(int32_t recordID, int64_t key, IIDList* fieldIDs, IRecord** record) = 0;
  /// A record that is cached already takes over the values.
  virtual HRESULT storeRecord(IRecord* record, int64_t key) = 0;
  virtual HRESULT removeRecord(int32_t recordID, int64_t key) = 0;
  /// Asks for what the cache lacks of these records; the one at `requestedIndex` must be sent.
  virtual HRESULT fillPrefetchRequest(int64_t key, IIDList* recordIDs, int32_t requestedIndex, IIDList* fieldIDs,
                                      CPrefetchRequest* request) = 0;
};

/// The keys that keep the records of different tables apart.
struct IRecordCacheKeyGen : IUnknown {
  static constexpr IID kIID = "9E9B9270-7A35-11D2-AE65-008048E85C63"_guid;

  /// `owner` is the identity of the database object.
  virtual HRESULT acquireKey(const void* owner, const CXString& tableName, int64_t* key) = 0;
  /// The last release drops the key's records.
  virtual HRESULT releaseKey(int64_t key) = 0;
};

struct ISetCache : IUnknown {
  static constexpr IID kIID = "B675DD20-7D63-11D2-AE66-008048E85C63"_guid;

  /// `cache` may be null.
  virtual HRESULT setCache(IDatabase* database, const CXString& tableName, IRecordCache* cache) = 0;
};
