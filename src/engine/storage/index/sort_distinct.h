// Puts record IDs in order, without repeats. Those that wait or are found are often most of the IDs that there are, and
// marking them in a row of bits takes a fraction of the time of sorting.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <functional>
#include <vector>

namespace storage {

template <typename ID>
void sortDistinct(std::vector<ID>& ids) {
  constexpr int64_t kWordBits = 64;
  /// Marking is quicker until there are about so many words for each ID.
  constexpr int64_t kMaxWordsPerID = 16;
  if (std::ranges::adjacent_find(ids, std::greater_equal()) == ids.end()) return;
  const auto [low, high] = std::ranges::minmax(ids);
  const int64_t lowest = low;
  const int64_t words = (int64_t{high} - lowest) / kWordBits + 1;
  if (words > kMaxWordsPerID * std::ssize(ids)) {
    std::ranges::sort(ids);
    ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
    return;
  }
  std::vector<uint64_t> marks(words);
  for (const ID id : ids) marks[(id - lowest) / kWordBits] |= uint64_t{1} << (id - lowest) % kWordBits;
  ids.clear();
  for (int64_t word = 0; word < words; ++word) {
    for (uint64_t left = marks[word]; left != 0; left &= left - 1) {
      ids.push_back(static_cast<ID>(lowest + word * kWordBits + std::countr_zero(left)));
    }
  }
}

}  // namespace storage
