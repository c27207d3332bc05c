// The run-length code of Windows bitmaps with 4 or 8 bits a pixel.
#pragma once

#include <cstdint>

namespace media {

/// `next` answers the next byte, and `more` whether there are two at least. `canvas` has put(colour index), endLine(),
/// skip(columns, rows) and isFull(); its rows come in stored order. The code may say that the picture ends before its
/// last row. False when the data end without saying so.
template <class More, class Next, class Canvas>
bool decodeBitmapRuns(unsigned depth, More more, Next next, Canvas& canvas) {
  enum Escape : uint8_t { kEndOfLine = 0, kEndOfPicture = 1, kDelta = 2 };
  const auto put = [&](uint8_t byte, unsigned place) {
    canvas.put(depth == 8 ? byte : place % 2 == 0 ? byte >> 4 : byte & 0xF);
  };
  while (!canvas.isFull() && more()) {
    const uint8_t count = next();
    const uint8_t value = next();
    if (count != 0) {
      for (unsigned place = 0; place < count; ++place) put(value, place);
    } else if (value == kEndOfLine) {
      canvas.endLine();
    } else if (value == kEndOfPicture) {
      return true;
    } else if (value == kDelta) {
      const uint8_t columns = next();
      canvas.skip(columns, next());
    } else {
      // Literal pixels, filled up to whole pairs of bytes.
      const unsigned perByte = 8 / depth;
      const unsigned bytes = (value + perByte - 1) / perByte;
      for (unsigned at = 0; at < bytes; ++at) {
        const uint8_t byte = next();
        for (unsigned place = at * perByte; place < value && place < (at + 1) * perByte; ++place) put(byte, place);
      }
      if (bytes % 2 != 0) next();
    }
  }
  return canvas.isFull();
}

}  // namespace media
