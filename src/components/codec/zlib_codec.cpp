/*
 * Adapts zlib to the `ICodec` interface. One-shot calls build a temporary stream each, so they
 * leave the two member streams, which carry part-wise runs from call to call, untouched. All of
 * them read the shared `options_`, and a stream looks at them when it begins a run.
 */
#include "components/codec/zlib_codec.h"

#include <algorithm>
#include <cstring>

#include "components/component_error.h"

namespace {

// Data that cannot be compressed grow by one byte in so many at most, and by the header and trailer.
constexpr uint64_t kGrowthDivisor = 500;
constexpr uint64_t kFixedOverhead = 12;

}  // namespace

// The value must be exactly four bytes, and is copied because `value` need not be aligned. Levels
// 1 to 9 pass, so the initial `Z_DEFAULT_COMPRESSION` cannot be set again from here.
HRESULT CZLibCodec::setOption(CodecOption option, const void* value, uint32_t size) {
  int32_t number = 0;
  if (!value || size != sizeof number) return fail(ComponentError::kOutOfRange);
  std::memcpy(&number, value, sizeof number);

  if (option == CodecOption::kLevel && number >= Z_BEST_SPEED && number <= Z_BEST_COMPRESSION) {
    options_.level = number;
  } else if (option == CodecOption::kRawDeflate && (number == 0 || number == 1)) {
    options_.raw = number == 1;
  } else {
    return fail(ComponentError::kOutOfRange);
  }
  return S_OK;
}

// The 64-bit divisor makes the sum 64 bits wide, so it cannot wrap before it is capped. 100,000
// bytes give 100,000 + 200 + 12 = 100,212.
HRESULT CZLibCodec::getMaxCompressedSize(uint32_t inLength, uint32_t* bound) {
  *bound = static_cast<uint32_t>(std::min<uint64_t>(inLength + inLength / kGrowthDivisor + kFixedOverhead, UINT32_MAX));
  return S_OK;
}

HRESULT CZLibCodec::compress(const void* in, uint32_t* inLength, void* out, uint32_t* outLength) {
  return toResult(ZLibStream(ZLibStream::Direction::kCompress).convertWhole(options_, in, inLength, out, outLength));
}

HRESULT CZLibCodec::decompress(const void* in, uint32_t* inLength, void* out, uint32_t* outLength) {
  return toResult(ZLibStream(ZLibStream::Direction::kDecompress).convertWhole(options_, in, inLength, out, outLength));
}

HRESULT CZLibCodec::compressPart(const void* in, uint32_t* inLength, void* out, uint32_t* outLength, bool finish) {
  return toResult(compression_.convertPart(options_, in, inLength, out, outLength, finish));
}

HRESULT CZLibCodec::decompressPart(const void* in, uint32_t* inLength, void* out, uint32_t* outLength, bool finish) {
  return toResult(decompression_.convertPart(options_, in, inLength, out, outLength, finish));
}
