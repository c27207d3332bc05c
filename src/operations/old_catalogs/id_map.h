// Pairs of numbers, found by the first. Pairs are added before any is looked up.
#pragma once

#include <algorithm>
#include <cstdint>
#include <ranges>
#include <vector>

class CIDMap {
 public:
  void reserve(size_t count) { pairs_.reserve(count); }

  void insert(int32_t key, int32_t value) {
    pairs_.emplace_back(key, value);
    sorted_ = false;
  }

  /// All different values of the key, in ascending order.
  std::vector<int32_t> collect(int32_t key) {
    if (!sorted_) std::ranges::sort(pairs_);
    sorted_ = true;
    std::vector<int32_t> values;
    for (const auto& [pairKey, value] : std::ranges::equal_range(pairs_, key, {}, &Pair::first)) {
      if (values.empty() || values.back() != value) values.push_back(value);
    }
    return values;
  }

 private:
  using Pair = std::pair<int32_t, int32_t>;

  std::vector<Pair> pairs_;
  bool sorted_ = true;
};
