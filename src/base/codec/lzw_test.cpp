#include "base/codec/lzw.h"

#include <gtest/gtest.h>

#include "base/memory/bits.h"

namespace {

using Bytes = std::vector<uint8_t>;

Bytes nineBitCodes(std::initializer_list<uint32_t> codes) {
  Bytes stream((codes.size() * 9 + 7) / 8);
  size_t index = 0;
  for (const uint32_t code : codes) ummPutBits(code, stream.data(), 9 * index++, 9);
  return stream;
}

TEST(Lzw, WritesTheStoredForm) {
  EXPECT_EQ(ulzCompressLZW({}), (Bytes{0x80, 0x40, 0x40}));
  EXPECT_EQ(ulzCompressLZW(bytesOf(std::string_view("ABABABA"))), nineBitCodes({256, 'A', 'B', 258, 260, 257}));
}

TEST(Lzw, RoundTripsAcrossEveryWidthAndClear) {
  std::mt19937 random(4);
  for (const uint32_t alphabet : {1, 3, 256}) {
    for (const size_t size : {0, 1, 254, 255, 256, 3900, 100'000}) {
      Bytes input(size);
      for (uint8_t& byte : input) byte = random() % alphabet;
      Bytes output(size);
      ASSERT_TRUE(ulzDecompressLZW(ulzCompressLZW(input), output));
      ASSERT_EQ(output, input);
    }
  }
}

TEST(Lzw, RejectsDamagedStreams) {
  const Bytes streams[] = {
      {},
      nineBitCodes({'A', 'B', 'C', 257}),       // no CLEAR
      nineBitCodes({256, 'A', 'B'}),            // cut off
      nineBitCodes({256, 'A', 'B', 257}),       // ends early
      nineBitCodes({256, 258, 'A', 'A', 257}),  // a string right after CLEAR
      nineBitCodes({256, 'A', 259, 257}),       // a code from the future
      nineBitCodes({256, 'A', 'B', 258, 257}),  // too long
  };
  for (const Bytes& stream : streams) {
    Bytes output(3);
    EXPECT_FALSE(ulzDecompressLZW(stream, output));
  }
}

}  // namespace
