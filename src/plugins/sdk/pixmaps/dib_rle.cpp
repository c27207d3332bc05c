/*
 * Connects the media layer's run decoder to packed rows. decodeRLE gives it callbacks that fetch
 * bytes from a reader, and a canvas that keeps the writing position; the depth is all that differs
 * between the two public functions.
 */
#include "plugins/sdk/pixmaps/dib_rle.h"

#include "base/bytes/byte_reader.h"
#include "base/memory/bits.h"
#include "platform/media/importers/bitmap_runs.h"

namespace {

/// Writes into rows of packed pixels.
class PackedCanvas {
 public:
  PackedCanvas(MutableByteSpan rows, size_t rowBytes, size_t depth) : rows_(rows), rowBytes_(rowBytes), depth_(depth) {}

  bool isFull() const { return y_ >= rows_.size() / rowBytes_; }
  void put(uint8_t index) {
    // Pixels behind the last column are dropped. A row of 4 bytes takes 8 of them at depth 4. Only
    // the column is checked, so isFull must be false.
    if (x_ < rowBytes_ * 8 / depth_) ummPutBits(index, &rows_[y_ * rowBytes_], x_++ * depth_, depth_);
  }
  void endLine() {
    x_ = 0;
    ++y_;
  }
  void skip(uint8_t columns, uint8_t rows) {
    x_ += columns;
    y_ += rows;
  }

 private:
  const MutableByteSpan rows_;
  const size_t rowBytes_;
  const size_t depth_;
  size_t x_ = 0;
  size_t y_ = 0;
};

void decodeRLE(ByteSpan input, MutableByteSpan rows, size_t rowBytes, size_t depth) {
  // The canvas divides by rowBytes to count its rows.
  if (rowBytes == 0) return;
  ByteReader reader(input);
  PackedCanvas canvas(rows, rowBytes, depth);
  media::decodeBitmapRuns(
      static_cast<unsigned>(depth), [&] { return reader.has(2); }, [&] { return reader.u8(); }, canvas);
}

}  // namespace

void DecodeRLE8(ByteSpan input, MutableByteSpan rows, size_t rowBytes) { decodeRLE(input, rows, rowBytes, 8); }
void DecodeRLE4(ByteSpan input, MutableByteSpan rows, size_t rowBytes) { decodeRLE(input, rows, rowBytes, 4); }
