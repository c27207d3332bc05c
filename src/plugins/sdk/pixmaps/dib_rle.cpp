#include "plugins/sdk/pixmaps/dib_rle.h"

#include "base/bytes/byte_reader.h"
#include "base/memory/bits.h"

namespace {

enum Escape : uint8_t { kEndOfLine = 0, kEndOfBitmap = 1, kDelta = 2 };

void decodeRLE(ByteSpan input, MutableByteSpan rows, size_t rowBytes, size_t depth) {
  if (rowBytes == 0) return;
  const size_t perByte = 8 / depth;
  size_t x = 0;
  size_t y = 0;
  const auto put = [&](const uint8_t* values, size_t index) {
    const uint32_t value = ummGetBits(values, index * depth, depth);
    if (x < rowBytes * perByte) ummPutBits(value, &rows[y * rowBytes], x++ * depth, depth);
  };

  ByteReader reader(input);
  while (y < rows.size() / rowBytes && reader.has(2)) {
    const uint8_t count = reader.u8();
    const uint8_t value = reader.u8();
    if (count > 0) {
      for (size_t i = 0; i < count; ++i) put(&value, i % perByte);
    } else if (value == kEndOfLine) {
      x = 0;
      ++y;
    } else if (value == kEndOfBitmap) {
      return;
    } else if (value == kDelta) {
      x += reader.u8();
      y += reader.u8();
    } else {
      const ByteSpan literal = reader.bytes((value + perByte - 1) / perByte);
      for (size_t i = 0; i < value && reader.ok(); ++i) put(literal.data(), i);
      reader.alignTo(2);
    }
  }
}

}  // namespace

void DecodeRLE8(ByteSpan input, MutableByteSpan rows, size_t rowBytes) { decodeRLE(input, rows, rowBytes, 8); }
void DecodeRLE4(ByteSpan input, MutableByteSpan rows, size_t rowBytes) { decodeRLE(input, rows, rowBytes, 4); }
