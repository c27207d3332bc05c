// Content indexers derive keys of their own from a field's bytes, keep them in ordinary indexes of the table and answer
// similarity searches. An indexer is made for one operation and used by one thread.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "engine/indexers/phoneme_index_interface.h"

struct IRecord;

enum class IndexKind : int32_t { kNone = 0, kInteger = 1, kString = 2, kReal = 3, kLongInteger = 4, kPhoneme = 5 };

class CCustomIndexer {
 public:
  using Data = std::span<const uint8_t>;

  virtual ~CCustomIndexer() = default;
  void setFieldID(int32_t field) { field_ = field; }

  /// Hand the indexer its sub-index number `position`.
  virtual bool attachPhonemeIndex(IPhonemeIndex* /*index*/, int32_t /*position*/) { return true; }
  virtual bool attachLongIndex(ILongIntegerIndex* /*index*/, int32_t /*position*/) { return true; }
  virtual bool attachIntegerIndex(IIntegerIndex* /*index*/, int32_t /*position*/) { return true; }
  virtual bool attachStringIndex(IStringIndex* /*index*/, int32_t /*position*/) { return true; }
  virtual bool attachRealIndex(IRealIndex* /*index*/, int32_t /*position*/) { return true; }

  virtual bool addEntry(int32_t /*recordID*/, Data /*value*/) { return false; }
  virtual bool removeEntry(int32_t /*recordID*/, Data /*value*/) { return false; }
  virtual bool updateEntry(int32_t /*recordID*/, Data /*oldValue*/, Data /*newValue*/) { return false; }
  virtual bool recordAdded(IRecord* record);
  virtual bool recordRemoved(IRecord* record);
  virtual bool recordChanged(IRecord* oldRecord, IRecord* newRecord);

  /// Prepares the hits that `getHits` then copies, in consecutive ranges from 0; it cuts `*count` to the number copied.
  virtual bool search(Data query, int32_t* hitCount);
  virtual bool getHits(int32_t start, int32_t* count, int32_t* recordIDs);

 private:
  int32_t field_ = 0;
};

/// One static object for each kind of indexer, which registers itself. Of two with one identifier the later one holds.
class CCustomIndexerFactory {
 public:
  struct Description {
    GUID id;  ///< The global identifier of the field that it indexes.
    std::span<const IndexKind> subIndexes;
  };

  virtual Description describe() const = 0;
  virtual std::unique_ptr<CCustomIndexer> createIndexer() const = 0;

 protected:
  CCustomIndexerFactory();
  ~CCustomIndexerFactory() = default;
};

/// Null when there is none, which is no error.
const CCustomIndexerFactory* findIndexerFactory(const GUID& id);
std::unique_ptr<CCustomIndexer> createIndexerFor(const GUID& id);

/// The stored bytes of a field; none, with the error recorded, when they cannot be read.
std::optional<std::vector<uint8_t>> readFieldBytes(IRecord* record, int32_t field);
