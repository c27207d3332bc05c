/*
 * Checks the deflate codec against plain zlib and against itself, in one-shot calls and in pieces.
 * `convert` and `convertInPieces` take the codec operation as a member pointer, so that the same
 * helper packs and unpacks. Both turn a failed call into an empty optional, which the tests
 * compare directly with the expected bytes.
 */
#include <zlib.h>

#include <random>

#include "base/values/value_objects.h"
#include "components/component_error.h"
#include "interfaces/values/codec.h"
#include "tests/support/results.h"

namespace {

using Bytes = std::vector<uint8_t>;
using Whole = decltype(&ICodec::compress);
using Piecewise = decltype(&ICodec::compressPart);

// The fixed seed yields the same bytes in each run. Seven distinct values compress well, while a
// variety of 256 gives noise that hardly compresses and so strains the size bound.
Bytes sample(size_t size, unsigned variety = 7) {
  std::mt19937 random(1);
  Bytes bytes(size);
  std::ranges::generate(bytes, [&] { return random() % variety; });
  return bytes;
}

// `capacity` goes in as the room available and comes back as the length produced, to which the
// buffer is then cut.
std::optional<Bytes> convert(ICodec* codec, Whole operation, const Bytes& in, uint32_t capacity) {
  Bytes out(capacity);
  uint32_t consumed = in.size();
  if (FAILED((codec->*operation)(in.data(), &consumed, out.data(), &capacity))) return std::nullopt;
  out.resize(capacity);
  return out;
}

/// Drives a run as callers do, through an output buffer that is much smaller than the pieces of input.
std::optional<Bytes> convertInPieces(ICodec* codec, Piecewise operation, std::span<const uint8_t> in) {
  // A piece of 3000 bytes against 100 bytes of output forces many calls that leave input over.
  constexpr size_t kPiece = 3000;
  Bytes result;
  for (bool ended = false; !ended;) {
    std::array<uint8_t, 100> out;
    const bool last = in.size() <= kPiece;
    uint32_t consumed = std::min(in.size(), kPiece);
    uint32_t produced = out.size();
    if (FAILED((codec->*operation)(in.data(), &consumed, out.data(), &produced, last))) return std::nullopt;
    result.insert(result.end(), out.begin(), out.begin() + produced);
    // A finishing call that merely filled its output reports 0 bytes consumed, and the same rest
    // is offered again. The call that ends the run leaves the length as it was, so a count above 0
    // means the end. This relies on input that is not empty.
    ended = last && consumed > 0;
    in = in.subspan(consumed);
  }
  return result;
}

HRESULT setOption(ICodec* codec, CodecOption option, int32_t value) {
  return codec->setOption(option, &value, sizeof value);
}

// The output buffer is exactly as large as the bound, so a bound that is too low makes `compress`
// fail and `value()` throw. The empty sample covers buffers without any storage.
TEST(ZLibCodec, ReadsAndIsReadByPlainZLibWithinItsBound) {
  const auto codec = newZLibCodec();
  for (const Bytes& data : {Bytes(), sample(1), sample(100'000), sample(100'000, 256)}) {
    uint32_t bound = 0;
    codec->getMaxCompressedSize(data.size(), &bound);
    const Bytes ours = convert(codec, &ICodec::compress, data, bound).value();
    Bytes plain(data.size());
    uLongf length = plain.size();
    ASSERT_EQ(uncompress(plain.data(), &length, ours.data(), ours.size()), Z_OK);
    EXPECT_EQ(plain, data);

    // `length` is set here as well, because zlib reads it as the capacity before it stores the
    // packed size there.
    Bytes theirs(length = compressBound(data.size()));
    ASSERT_EQ(compress(theirs.data(), &length, data.data(), data.size()), Z_OK);
    theirs.resize(length);
    EXPECT_EQ(convert(codec, &ICodec::decompress, theirs, data.size()), data);
  }
}

TEST(ZLibCodec, RawDataLackHeaderAndTrailer) {
  const Bytes data = sample(1000);
  const auto codec = newZLibCodec();
  const Bytes framed = convert(codec, &ICodec::compress, data, 2000).value();
  ASSERT_OK(setOption(codec, CodecOption::kRawDeflate, 1));
  const Bytes raw = convert(codec, &ICodec::compress, data, 2000).value();
  // The zlib format puts a 2-byte header before the deflate data and a 4-byte checksum after them;
  // the data between must be identical.
  EXPECT_EQ(raw, Bytes(framed.begin() + 2, framed.end() - 4));
  EXPECT_EQ(convert(codec, &ICodec::decompress, raw, 1000), data);

  EXPECT_FAILS(setOption(codec, CodecOption::kRawDeflate, 2), ComponentError::kOutOfRange);
  EXPECT_FAILS(setOption(codec, CodecOption::kLevel, 0), ComponentError::kOutOfRange);
  EXPECT_FAILS(setOption(codec, CodecOption::kLevel, 10), ComponentError::kOutOfRange);
}

TEST(ZLibCodec, PiecewiseRunsRoundTripAndCanBeRepeated) {
  const auto codec = newZLibCodec();
  // The second pass starts new runs on the streams that the first has used, and its 10 bytes go in
  // with a single finishing call.
  for (const Bytes& data : {sample(200'000), sample(10)}) {
    const Bytes packed = convertInPieces(codec, &ICodec::compressPart, data).value();
    EXPECT_EQ(convert(codec, &ICodec::decompress, packed, data.size()), data);
    EXPECT_EQ(convertInPieces(codec, &ICodec::decompressPart, packed), data);
  }
}

TEST(ZLibCodec, IncompleteResultsAreFailures) {
  const auto codec = newZLibCodec();
  const Bytes data = sample(5000);
  // 5000 values out of seven carry about 2.8 bits each, some 1750 bytes in all, so 50 cannot hold
  // them.
  EXPECT_FALSE(convert(codec, &ICodec::compress, data, 50));

  Bytes packed = convert(codec, &ICodec::compress, data, 6000).value();
  EXPECT_FALSE(convert(codec, &ICodec::decompress, packed, 4999));
  // Half of at most 6000 bytes fits into one piece, so the first call is already a finishing one.
  // The run fails once the input is used up and the output is not full.
  packed.resize(packed.size() / 2);
  EXPECT_FALSE(convert(codec, &ICodec::decompress, packed, 5000));
  EXPECT_FALSE(convertInPieces(codec, &ICodec::decompressPart, packed));
}

}  // namespace
