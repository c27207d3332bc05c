// A pool that lends numbers from a base upwards, the smallest free one first. For one thread.
#pragma once

#include <cstdint>
#include <set>

class CUniqueNumbers {
 public:
  explicit CUniqueNumbers(int32_t base) : base_(base), neverLent_(base) {}

  int32_t GetFreeNumber() { return returned_.empty() ? neverLent_++ : returned_.extract(returned_.begin()).value(); }

  /// Ignores a number that was never lent.
  void ReleaseNumber(int32_t number) {
    if (number >= base_ && number < neverLent_) returned_.insert(number);
  }

 private:
  int32_t base_;
  int32_t neverLent_;
  std::set<int32_t> returned_;
};
