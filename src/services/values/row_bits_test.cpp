/*
 * Makes the same random insertions and removals in a `RowBits` and in a plain vector, and compares
 * the two after each insertion and before each removal.
 */
#include "services/values/row_bits.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

TEST(RowBits, AgreesWithAVectorWhileItGrowsAndEmpties) {
  std::mt19937 random(3);
  std::vector<uint8_t> expected(5000);
  RowBits bits(std::ssize(expected));
  const auto below = [&](size_t limit) { return static_cast<int32_t>(random() % limit); };
  const auto expectSameAt = [&](int32_t row) {
    ASSERT_EQ(bits.test(row), expected[row] != 0);
    // Without a set row, `std::find` stops at the end, which equals the row count that `findSet`
    // answers.
    ASSERT_EQ(bits.findSet(row), std::find(expected.begin() + row, expected.end(), 1) - expected.begin());
  };

  bits.assign(4000, 4500, true);
  std::fill(expected.begin() + 4000, expected.begin() + 4500, 1);
  for (int32_t step = 0; step < 9000; ++step) {
    // Every tenth row is appended, one position behind the last.
    const int32_t row = step % 10 == 0 ? std::ssize(expected) : below(expected.size());
    bits.insert(row, step % 50 == 0);
    expected.insert(expected.begin() + row, step % 50 == 0);
    ASSERT_NO_FATAL_FAILURE(expectSameAt(below(expected.size())));
  }
  EXPECT_EQ(bits.countSet(), std::ranges::count(expected, 1));

  while (!expected.empty()) {
    ASSERT_NO_FATAL_FAILURE(expectSameAt(below(expected.size())));
    // Removing among the first 100 rows uses up the front block time after time, so blocks get
    // erased.
    const int32_t row = below(std::min<size_t>(expected.size(), 100));
    bits.remove(row);
    expected.erase(expected.begin() + row);
  }
  EXPECT_EQ(bits.countSet(), 0);
  // The sole block that is left without rows must still take one.
  bits.insert(0, true);
  EXPECT_TRUE(bits.test(0));
}

}  // namespace
