// The items of a served collection around the last one that was asked for, and their number. Safe to call from any
// thread.
#pragma once

#include <mutex>
#include <optional>
#include <vector>

#include "interfaces/catalog/super_collection_types.h"

class ItemWindow {
 public:
  static constexpr int32_t kSize = 100;

  /// Where to start loading for a position that is not here.
  static int32_t firstFor(int32_t position) { return position > kSize / 2 ? position - kSize / 2 : 0; }

  /// Rises with every reset.
  uint64_t resets() const;
  /// To be called for every change. `count` is the new number of items, if it is known.
  void reset(std::optional<int32_t> count = std::nullopt);

  // Both keep nothing if there has been a reset since the answer was asked for.
  void store(uint64_t resetsBefore, int32_t first, std::vector<tRecordRec> items);
  void storeCount(uint64_t resetsBefore, int32_t count);

  std::optional<int32_t> count() const;
  /// All or nothing.
  std::optional<std::vector<tRecordRec>> find(int32_t first, int32_t count) const;
  /// Nothing for an item that is not in the window.
  std::optional<int32_t> positionOf(const tRecordRec& item) const;

 private:
  mutable std::mutex lock_;
  uint64_t resets_ = 0;
  int32_t first_ = 0;
  std::vector<tRecordRec> items_;
  std::optional<int32_t> count_;
};
