/*
 * Checks the windowed reader against data whose bytes equal their own positions, so that a wrong
 * position shows up as a wrong value. One test makes random jumps, skips and reads; the other
 * tries the exact limits.
 */
#include "base/pixels/data_loading.h"

#include <numeric>

#include "base/error/error.h"
#include "base/values/value_objects.h"

namespace {

std::vector<uint8_t> counting(size_t count) {
  std::vector<uint8_t> bytes(count);
  std::iota(bytes.begin(), bytes.end(), 0);
  return bytes;
}

TEST(DataLoading, AgreesWithTheDataWhateverTheWindow) {
  const auto data = counting(200);
  // The fixed seed repeats the same sequence in every run.
  std::mt19937 random(1);
  // The smallest window allowed, a small one with a reserve, and one larger than all the data.
  for (const auto& [reserve, window] : {std::pair{0U, 5U}, {7U, 16U}, {250U, 1000U}}) {
    CBaseDL reader;
    ASSERT_TRUE(reader.OpenFromDataStream(newMemoryStream(data), reserve, window));
    for (int round = 0; round < 500; ++round) {
      // Includes 200, the position just behind the last byte.
      const size_t position = random() % 201;
      const size_t skipped = random() % 20;
      std::vector<uint8_t> read(random() % 40);
      ASSERT_TRUE(reader.SetPosition(position));
      const bool fits = position + skipped + read.size() <= data.size();
      ASSERT_EQ(reader.Skip(skipped) && reader.ReadBytes(read.data(), read.size()), fits);
      if (!fits) continue;
      ASSERT_TRUE(std::equal(read.begin(), read.end(), data.begin() + position + skipped));
      ASSERT_EQ(reader.GetPosition(), position + skipped + read.size());
    }
  }
}

TEST(DataLoading, StopsAtTheEndOfTheDataAndOfTheWindow) {
  const auto stream = newMemoryStream(counting(30));
  CBaseDL reader;
  // 12 - 8 leaves 4 usable bytes, one too few.
  EXPECT_FALSE(reader.OpenFromDataStream(stream, 8, 12));
  ASSERT_TRUE(reader.OpenFromDataStream(stream, 1, 16));
  // Although 30 bytes are left, the window can offer only 16 - 1 = 15.
  EXPECT_FALSE(reader.EnsureAvailable(16));
  EXPECT_TRUE(isPendingError(Error::kOutOfMemory));
  uerResetError_func();

  uint32_t value = 0;
  ASSERT_TRUE(reader.SetPosition(26) && reader.ReadLong(value, true));
  EXPECT_EQ(value, 0x1A1B1C1DU);
  EXPECT_TRUE(reader.IsAtEnd());
  // Position 27 is valid, but only three bytes follow it.
  EXPECT_FALSE(reader.SetPosition(27) && reader.ReadLong(value));
  EXPECT_FALSE(reader.SetPosition(31));
  EXPECT_FALSE(reader.Skip(UINT64_MAX));
}

}  // namespace
