// Records that a client fetches ahead: who reads neighbours one after the other will want those that follow.
//
// Safe to call from any thread. Records are handed out as copies.
#pragma once

#include <mutex>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "access/collections/prefetch_request.h"
#include "access/collections/record_cache.h"

/// Offered by the proxy of a collection whose records are read in an order that it cannot know.
struct IReadingOrder : IUnknown {
  static constexpr IID kIID = "7B1E6A0D-93C4-4F52-8E1B-2C5D7F8A9064"_guid;

  virtual HRESULT setReadingOrder(const int32_t* ids, int32_t count) = 0;
};

class ReadAhead {
 public:
  ReadAhead();
  ~ReadAhead();
  ReadAhead(const ReadAhead&) = delete;

  /// Several objects of a server tell of one change. Who hears of it first has all collections forget the record before
  /// passing the news on, as somebody may then read it.
  static void forgetEverywhere(int32_t id);
  /// To be called when records may look different without having been changed.
  static void forgetAllEverywhere();

  /// The records in the order in which they may be read.
  void setOrder(std::span<const int32_t> ids);

  /// Null unless the record is here with all these fields.
  CInterfacePtr<IRecord> find(int32_t id, IIDList* fields);
  /// What to ask for in place of this record alone; nothing for one that is not read right after its neighbour.
  std::optional<CPrefetchRequest> plan(int32_t id, IIDList* fields);

  /// A record with all its values, for the next one who asks for that.
  void storeWhole(CInterfacePtr<IRecord> record, uint64_t changesBefore);
  /// Null unless it is here.
  CInterfacePtr<IRecord> takeWhole(int32_t id);

  /// Rises with every record that is forgotten.
  uint64_t changes() const;
  /// Keeps a copy, unless the record has been forgotten since then.
  void store(IRecord* record, uint64_t changesBefore);
  void forget(int32_t id);
  void forgetAll();
  void forgetWhole();

 private:
  static constexpr int32_t kRecordsAhead = 100;
  static constexpr size_t kLongestOrder = 1 << 16;
  static constexpr size_t kMostForgotten = 1 << 12;
  static constexpr int64_t kKey = 0;

  bool hasChangedSince(int32_t id, uint64_t changesBefore) const;
  /// -1 for an ID that is not in the order.
  int32_t findPlace(int32_t id) const;
  /// This one and those that follow in the direction of the last step; empty without a step.
  std::vector<int32_t> following(int32_t id);

  mutable std::mutex lock_;
  CInterfacePtr<CRecordCache> cache_ = makeObject<CRecordCache>();
  std::unordered_map<int32_t, CInterfacePtr<IRecord>> whole_;
  uint64_t changes_ = 0;
  uint64_t allForgottenAt_ = 0;
  std::unordered_map<int32_t, uint64_t> forgottenAt_;  ///< Those forgotten since then.
  std::vector<int32_t> order_;
  int32_t lastPlace_ = -1;
};
