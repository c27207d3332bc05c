/*
 * Wraps stored thumbnail pixels in a little-endian TIFF file: a header of eight bytes, the pixels,
 * then the directory. The pixels are copied as they are, raw or LZW, and the tags tell a reader
 * how to take them. The values are checked and the layout is chosen before the stream is touched,
 * so a refused thumbnail leaves it unchanged.
 */
#include "plugins/processors/thumbnail/thumbnail_tiff.h"

#include "base/bytes/byte_writer.h"
#include "base/pixels/thumbnail.h"
#include "base/values/stream_access.h"

namespace {

constexpr uint32_t kHeaderSize = 8;

enum class Tag : uint16_t {
  kWidth = 256,
  kHeight = 257,
  kBitsPerSample = 258,
  kCompression = 259,
  kPhotometric = 262,
  kStripOffset = 273,
  kSamplesPerPixel = 277,
  kRowsPerStrip = 278,
  kPlanarConfiguration = 284,
};

enum Photometric : uint16_t { kWhiteIsZero = 0, kRgb = 2, kSeparated = 5 };
enum TiffCompression : uint16_t { kNone = 1, kTiffLzw = 5 };

struct SampleLayout {
  uint16_t bits;
  uint16_t samples;
  Photometric photometric;
};

std::optional<SampleLayout> layoutOf(int32_t colorKind, int32_t depth) {
  const auto bits = static_cast<uint16_t>(depth);
  // Grey takes the depth as given, while colour is limited to the depths listed below.
  if (colorKind == thumbnail::kGrey) return SampleLayout{bits, 1, kWhiteIsZero};
  if (colorKind != thumbnail::kColor) return std::nullopt;
  switch (depth) {
    case 1:
    case 8:
    case 16:
      // At these depths a colour thumbnail has a single sample for each pixel and is described
      // just like a grey one.
      return SampleLayout{bits, 1, kWhiteIsZero};
    case 24:
    case 48:
      return SampleLayout{static_cast<uint16_t>(depth / 3), 3, kRgb};
    case 32:
    case 64:
      // Four inks share the depth, so 64 gives 64 / 4 = 16 bits for each.
      return SampleLayout{static_cast<uint16_t>(depth / 4), 4, kSeparated};
    default:
      return std::nullopt;
  }
}

/// Entries of one value each, in the order of their tags.
class Directory {
 public:
  Directory& addShort(Tag tag, uint16_t value) { return add(tag, 3, value); }
  Directory& addLong(Tag tag, uint32_t value) { return add(tag, 4, value); }

  std::vector<uint8_t> take() {
    entries_.u32(0);  // There is no further directory.
    // Fills in the count that was written as zero at the front, now that the number of entries is
    // known.
    entries_.patch(0, count_);
    return entries_.take();
  }

 private:
  // Does not sort, so callers must add tags in ascending order, as TIFF demands. Type 3 is a short
  // and 4 a long. Both can be written as four bytes, because in little-endian order a short then
  // lies in the first two, where readers look for it.
  Directory& add(Tag tag, uint16_t type, uint32_t value) {
    entries_.u16(static_cast<uint16_t>(tag)).u16(type).u32(1).u32(value);
    ++count_;
    return *this;
  }

  ByteWriter entries_ = std::move(ByteWriter().u16(0));
  uint16_t count_ = 0;
};

}  // namespace

bool WriteThumbnailTiff(IDataStream* stream, PackView thumbnail) {
  const auto width = thumbnail.getLong(thumbnail::kWidth);
  const auto height = thumbnail.getLong(thumbnail::kHeight);
  const auto depth = thumbnail.getLong(thumbnail::kDepth);
  const auto colorKind = thumbnail.getLong(thumbnail::kColorKind);
  const auto compression = thumbnail.getLong(thumbnail::kCompression);
  const ByteSpan pixels = thumbnail[thumbnail::kData].data();
  if (!width || !height || !depth || !colorKind || !compression || pixels.empty()) return false;
  const auto layout = layoutOf(*colorKind, *depth);
  if (!layout) return false;

  ByteWriter header;
  // The last number is where the directory starts: four bytes of pixels put it at 8 + 4 = 12.
  header.text("II").u16(42).u32(static_cast<uint32_t>(kHeaderSize + pixels.size()));
  const auto directory = Directory()
                             .addLong(Tag::kWidth, *width)
                             .addLong(Tag::kHeight, *height)
                             .addShort(Tag::kBitsPerSample, layout->bits)
                             .addShort(Tag::kCompression, *compression == thumbnail::kLzw ? kTiffLzw : kNone)
                             .addShort(Tag::kPhotometric, layout->photometric)
                             .addLong(Tag::kStripOffset, kHeaderSize)
                             .addShort(Tag::kSamplesPerPixel, layout->samples)
                             .addLong(Tag::kRowsPerStrip, *height)
                             .addShort(Tag::kPlanarConfiguration, 1)
                             .take();
  // Emptying the stream first keeps the tail of longer old content out of the file. The order of
  // writing must match the offsets in the header and in the strip tag.
  return SUCCEEDED(stream->setSize(0)) && SUCCEEDED(stream->setPosition(0)) && streams::write(stream, header.view()) &&
         streams::write(stream, pixels) && streams::write(stream, directory);
}
