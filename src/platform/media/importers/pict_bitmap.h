// The rectangles and bitmaps that the operations of a PICT file carry. Reading throws Failure.
#pragma once

#include "platform/media/importers/row_sink.h"
#include "platform/media/importers/samples.h"
#include "platform/media/importers/source_reader.h"

namespace media {

struct PictRect {
  int64_t left = 0;
  int64_t top = 0;
  Size size;

  static PictRect read(SourceReader& reader);
  /// Empty when the edges are in the wrong order.
  static PictRect between(int64_t left, int64_t top, int64_t right, int64_t bottom);

  int64_t right() const { return left + size.width; }
  int64_t bottom() const { return top + size.height; }
  PictRect within(const PictRect& other) const;
};

class PictBitmap {
 public:
  /// Indexes as they are, indexes in runs, or colours.
  enum class Storage { kPlain, kPacked, kDirect };

  /// Reads the description and the colour table. The rows come later in the file.
  PictBitmap(SourceReader& reader, Storage storage);

  Size size() const { return bounds_.size; }
  /// These two start at the first row and leave the reader behind the last.
  void decode(SourceReader& reader, const PictRect& part, RowSink& sink);
  void skipRows(SourceReader& reader) const;

 private:
  enum class Packing { kNone, kWithoutPadByte, kRuns };

  void readPixelFormat(SourceReader& reader);
  void readColorTable(SourceReader& reader);
  uint64_t readStoredLength(SourceReader& reader) const;
  /// Answers whether any pixel is visible.
  bool writeRows(SourceReader& reader, const PictRect& part, RowSink& sink) const;
  std::array<uint8_t, 4> colorAt(const uint8_t* row, size_t x) const;

  PictRect bounds_;
  uint32_t rowBytes_ = 0;
  uint32_t depth_ = 1;
  uint32_t components_ = 1;
  Packing packing_;
  bool hasAlpha_ = false;
  std::array<PaletteEntry, 256> palette_{PaletteEntry{255, 255, 255}};
};

}  // namespace media
