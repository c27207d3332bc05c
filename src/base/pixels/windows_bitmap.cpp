/*
 * Writes pictures in the Windows bitmap formats: as a bitmap in memory, as a DIB in a handle, as a
 * BMP file and as a BMP stream. A pixel map first becomes a WindowsBitmap with its rows from the
 * top down; packing then checks its sizes and turns the rows bottom up, for the DIB and the file
 * alike. A pixmap takes another route: its rows are fetched singly from the last to the first and
 * written straight to the stream, so the whole picture is not held in memory here.
 */
#include "base/pixels/windows_bitmap.h"

#include "base/bytes/byte_writer.h"
#include "base/pixels/pixel_rows.h"
#include "base/values/stream_access.h"
#include "interfaces/pixmap/pixmap.h"
#include "platform/system/atomic_file.h"

static_assert(ByteOrder::kNative == ByteOrder::kLittle, "a BitmapInfoHeader is stored as it lies in memory");

namespace {

constexpr uint32_t kFileHeaderBytes = 14;
constexpr int32_t kPixelsPerMetreAt72Ppi = 2835;
// With kBitFields the red, green and blue masks occupy the first places of the colour table.
constexpr size_t kMaskCount = 3;

// Converts a row to the depth chosen in opmConvertToNativeBitmap. The output must be zeroed
// beforehand, because padding and the fourth byte of 32-bit pixels are not written.
void convertRow(const PixelMap& map, const uint8_t* in, uint8_t* out) {
  const size_t width = map.width;
  if (map.depth == 2) {
    // Windows bitmaps have no common 2-bit form, so each index is widened to 4 bits with its value
    // unchanged.
    for (size_t x = 0; x < width; ++x) pixels::setIndexAt(out, x, 4, pixels::indexAt(in, x, 2));
  } else if (map.depth == 16) {
    // Swaps the two bytes of a pixel, as the bitmap wants the low byte first.
    for (size_t x = 0; x < width; ++x) std::reverse_copy(in + 2 * x, in + 2 * x + 2, out + 2 * x);
  } else if (map.depth >= 24) {
    // Red, green, blue become blue, green, red: 10, 20, 30 is written as 30, 20, 10 with a 0
    // behind it. A fourth input byte at depth 32 is stepped over.
    for (size_t x = 0; x < width; ++x, in += map.depth / 8) std::reverse_copy(in, in + pixels::kRgbBytes, out + 4 * x);
  } else {
    pixels::copyPixels(in, 0, out, 0, width, map.depth);
  }
}

size_t colorCount(const BitmapInfoHeader& header) {
  // A count of 0 in the header stands for a full table up to 8 bits, such as 256 entries for 8,
  // and for no table above that.
  return header.colorsUsed != 0 ? header.colorsUsed : header.bitCount <= 8 ? size_t{1} << header.bitCount : 0;
}

/// Header, `colors` table entries and the rows from the bottom up; empty for an unsound bitmap.
std::vector<uint8_t> pack(const WindowsBitmap& bitmap, size_t colors) {
  BitmapInfoHeader header = bitmap.header;
  const size_t entries = colors + (header.compression == DibCompression::kBitFields ? kMaskCount : 0);
  const size_t stride = dibStride(header.bitCount, header.width);
  // Widened to 64 bits first, since the smallest 32-bit height has no positive counterpart.
  const size_t height = std::abs(int64_t{header.height});
  // Dividing the buffer size avoids an overflow in stride times height, and the test for height 0
  // keeps the division valid.
  if (entries > bitmap.colorTable.size() || (height != 0 && stride > bitmap.bits.size() / height)) return {};
  header.height = static_cast<int32_t>(height);

  ByteWriter writer;
  writer.bytes(bytesOfValue(header)).bytes(bytesOf(std::span(bitmap.colorTable).first(entries)));
  for (size_t y = 0; y < height; ++y) {
    // A negative height marks rows stored from the top down, which are read from the end: with 3
    // rows, output row 0 is input row 2. Other bitmaps are copied in order. The header written
    // above has the positive height that fits this order.
    writer.bytes(ByteSpan(bitmap.bits).subspan(stride * (bitmap.header.height < 0 ? height - 1 - y : y), stride));
  }
  return writer.take();
}

/// `dibBytes` counts everything behind the file header, and `rowBytes` the pixels in it.
ByteWriter fileHeader(uint64_t dibBytes, uint64_t rowBytes) {
  const auto fileBytes = static_cast<uint32_t>(kFileHeaderBytes + dibBytes);
  ByteWriter writer;
  // The fields are the file size, a reserved zero and the offset of the pixels. The pixels come
  // last, so the offset is the size minus their bytes: 14 + 40 + 1024 = 1078 with 256 colours.
  writer.text("BM").u32(fileBytes).u32(0).u32(fileBytes - static_cast<uint32_t>(rowBytes));
  return writer;
}

/// White and black for depth 1, and from black up to white for depth 8.
void writeGreyTable(ByteWriter& writer, size_t count) {
  for (size_t index = 0; index < count; ++index) {
    const uint8_t level = count == 2 ? pixels::inverted(index * 255) : static_cast<uint8_t>(index);
    writer.bytes(bytesOfValue(RgbQuad{level, level, level}));
  }
}

}  // namespace

bool opmConvertToNativeBitmap(const PixelMap& map, WindowsBitmap& bitmap) {
  // Depths 2 and 24 move up to 4 and 32; others stay as they are.
  const auto bitCount = static_cast<uint16_t>(map.depth == 2 ? 4 : map.depth == 24 ? 32 : map.depth);
  const size_t stride = dibStride(bitCount, map.width);
  // The size limit also keeps the narrowing to 32 bits in the header lossless.
  if (!map.pixels || stride * map.height > INT32_MAX) return false;
  const uint32_t colors = map.isIndexed ? 1U << map.depth : 0;
  bitmap.header = {.width = map.width,
                   .height = -map.height,
                   .bitCount = bitCount,
                   .imageSize = static_cast<uint32_t>(stride * map.height),
                   .colorsUsed = colors,
                   .colorsImportant = colors};
  // Emptied first, so that entries behind the used colours are zero and not left over from an
  // earlier picture.
  bitmap.colorTable = {};
  std::transform(map.colorTable, map.colorTable + colors, bitmap.colorTable.begin(), [](ColorTableEntry entry) {
    return RgbQuad{entry.blue, entry.green, entry.red};
  });
  // The zeros remain as row padding and as the fourth byte of 32-bit pixels.
  bitmap.bits.assign(bitmap.header.imageSize, 0);
  for (int32_t y = 0; y < map.height; ++y) convertRow(map, map.row(y), bitmap.bits.data() + y * stride);
  return true;
}

// Assigning a new vector gives the memory back, whereas clear() would keep the capacity.
void opmDisposeWindowsBitmap(WindowsBitmap& bitmap) { bitmap.bits = std::vector<uint8_t>(); }

bool opmCreateWindowsDIB(const WindowsBitmap& bitmap, Handle& dib) {
  const std::vector<uint8_t> packed = pack(bitmap, colorCount(bitmap.header));
  return !packed.empty() && OwnedHandle::copyOf(packed).handOut(&dib);
}

bool opmConvertToWindowsDIB(const PixelMap& map, Handle& dib) {
  WindowsBitmap bitmap;
  return opmConvertToNativeBitmap(map, bitmap) && opmCreateWindowsDIB(bitmap, dib);
}

bool opmSaveToBitmapFile(const WindowsBitmap& bitmap, const std::string& path) {
  const BitmapInfoHeader& header = bitmap.header;
  const size_t colors = colorCount(header);
  // The table is extended to a power of two, at least 2: 5 colours give 8 entries and 1 gives 2.
  // The pixel offset stays right because it is worked out from the packed size, not from the
  // colour count.
  const std::vector<uint8_t> packed = pack(bitmap, colors == 0 ? 0 : std::bit_ceil(std::max<size_t>(colors, 2)));
  if (packed.empty()) return false;
  const uint64_t rowBytes = dibStride(header.bitCount, header.width) * std::abs(int64_t{header.height});
  const ByteWriter head = fileHeader(packed.size(), rowBytes);
  platform::AtomicFile file(path);
  // The commit follows both writes, so it is not reached when one of them fails.
  return file.write(head.view().data(), head.size()) && file.write(packed.data(), packed.size()) && file.commit();
}

bool opmWritePixmapToBMP(IPixmap* pixmap, IDataStream* stream) {
  uint32_t depth = 0;
  uint32_t width = 0;
  uint32_t height = 0;
  if (!pixmap || !stream || FAILED(pixmap->getDimensions(&depth, &width, &height))) return false;
  if ((depth != 1 && depth != 8 && depth != 24) || width > INT32_MAX || height > INT32_MAX) return false;
  const uint32_t colors = depth == 24 ? 0 : 1U << depth;
  const uint64_t rowBytes = dibStride(depth, width) * height;
  const uint64_t dibBytes = sizeof(BitmapInfoHeader) + colors * sizeof(RgbQuad) + rowBytes;
  // The file size is a 32-bit field, so larger pictures are refused here, before the stream is
  // touched.
  if (kFileHeaderBytes + dibBytes > UINT32_MAX) return false;

  ByteWriter head = fileHeader(dibBytes, rowBytes);
  head.bytes(bytesOfValue(BitmapInfoHeader{.width = static_cast<int32_t>(width),
                                           .height = static_cast<int32_t>(height),
                                           .bitCount = static_cast<uint16_t>(depth),
                                           .imageSize = static_cast<uint32_t>(rowBytes),
                                           .xPixelsPerMetre = kPixelsPerMetreAt72Ppi,
                                           .yPixelsPerMetre = kPixelsPerMetreAt72Ppi,
                                           .colorsUsed = colors,
                                           .colorsImportant = colors}));
  writeGreyTable(head, colors);
  // Emptying the stream prevents the tail of longer earlier contents from remaining behind the new
  // picture.
  if (FAILED(stream->setPosition(0)) || FAILED(stream->setSize(0)) || !streams::write(stream, head.view()))
    return false;

  std::vector<uint8_t> row(dibStride(depth, width));
  // Covers the pixels without the padding. For 5 grey pixels the row has 8 bytes and this span 5,
  // so inverting leaves the 3 padding bytes at 0.
  const MutableByteSpan used(row.data(), packedRowBytes(depth, width));
  // Counts down without passing below zero in an unsigned type: the first row is height - 1, the
  // last is 0, and a height of 0 runs no step.
  for (uint32_t y = height; y-- > 0;) {
    if (FAILED(pixmap->getPixels(0, y, width, y + 1, static_cast<uint32_t>(row.size()), row.data()))) return false;
    if (depth == 24) pixels::exchangeRedAndBlue(used);
    // The pixmap counts 0 as white, but the table for depth 8 starts at black. Depth 1 needs no
    // change, as its table starts with white.
    if (depth == 8) pixels::invert(used);
    if (!streams::write(stream, row)) return false;
  }
  return SUCCEEDED(stream->flush());
}
