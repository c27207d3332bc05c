// The last changes of a list, by which a row of an earlier state is found again. It takes no lock.
#pragma once

#include <deque>
#include <span>

#include "interfaces/catalog/list_rows.h"

class RowHistory {
 public:
  uint64_t state() const { return state_; }

  void add(RowStep step);
  /// Of a list that has been replaced. No earlier row is found again.
  void startAnew(uint64_t state);
  void startAnew() { startAnew(state_ + 1); }
  /// Takes over what another history tells, some of which may be known here.
  void catchUp(const RowChanges& changes);

  /// Whether all steps since then are known. There are none since a state that is still to come.
  bool reachesBackTo(uint64_t state) const { return state >= state_ || state_ - state <= steps_.size(); }
  /// Those that are known.
  std::vector<RowStep> since(uint64_t state) const;

 private:
  uint64_t state_ = 0;
  std::deque<RowStep> steps_;
};

/// Of ascending rows.
std::vector<RowRange> rangesOf(std::span<const int32_t> rows);

/// Where rows are after some steps, which have left `count` in the list. Those that have gone are left out.
std::vector<RowRange> followRows(std::span<const RowRange> rows, std::span<const RowStep> steps, int32_t count);
