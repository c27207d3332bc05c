// The items of a served collection around the last one that was asked for, and their number. Safe to call from any
// thread.
#pragma once

#include <mutex>
#include <optional>
#include <vector>

#include "services/values/row_history.h"

class ItemWindow {
 public:
  static constexpr int32_t kSize = 100;

  /// Where to start loading for a position that is not here.
  static int32_t firstFor(int32_t position) { return position > kSize / 2 ? position - kSize / 2 : 0; }

  /// Rises with every reset.
  uint64_t resets() const;
  /// To be called for every change. The number of items is known again from the next notice or answer on.
  void reset();
  /// For a notice of a change.
  void follow(const RowChanges& changes);
  /// For a notice that doesn't count states: they are counted here. Without a step the items have been replaced.
  void follow(std::optional<RowStep> step, std::optional<int32_t> count);

  /// Keeps nothing if there has been a reset since the answer was asked for. `state` is that of the items; an older
  /// server doesn't tell it.
  void store(uint64_t resetsBefore, int32_t first, std::vector<tRecordRec> items, std::optional<uint64_t> state);
  /// An answer to the question for the number of items.
  void learn(const RowChanges& changes);
  void storeCount(uint64_t resetsBefore, int32_t count);

  /// Nothing while the number of items is not known, or the notices lag behind that state.
  std::optional<RowChanges> changesSince(uint64_t state) const;
  uint64_t state() const;
  /// Where rows of an earlier state are now. Nothing when that is not known.
  std::optional<std::vector<RowRange>> rowsNow(uint64_t state, const std::vector<RowRange>& rows) const;
  /// The items in rows of this state: all or nothing.
  std::optional<std::vector<tRecordRec>> itemsOf(uint64_t state, const std::vector<RowRange>& rows) const;

  std::optional<int32_t> count() const;
  /// All or nothing.
  std::optional<std::vector<tRecordRec>> find(int32_t first, int32_t count) const;
  /// Nothing for an item that is not in the window.
  std::optional<int32_t> positionOf(const tRecordRec& item, uint64_t* state = nullptr) const;

 private:
  void clear();

  mutable std::mutex lock_;
  uint64_t resets_ = 0;
  int32_t first_ = 0;
  std::vector<tRecordRec> items_;
  uint64_t itemsState_ = 0;
  std::optional<int32_t> count_;  ///< In the last state of the history.
  RowHistory history_;
};
