/*
 * Turns a packed Windows bitmap into a pixel map. parse() checks the header and finds the masks,
 * colours and rows, and nothing is converted unless all of them lie inside the block. Up to 8 bits
 * per pixel, the indices are translated to the new map's colour table; deeper pixels are split by
 * their masks into 24-bit colour.
 */
#include "base/bytes/byte_reader.h"
#include "base/pixels/pixel_rows.h"
#include "base/pixels/windows_bitmap.h"

namespace {

constexpr uint32_t kCoreHeaderBytes = 12;

/// A packed DIB whose parts have been found to lie inside its block.
struct Dib {
  BitmapInfoHeader header;
  // In the order red, green, blue, in which convertDirect() writes the levels.
  std::array<uint32_t, pixels::kRgbBytes> masks{};
  std::vector<ColorTableEntry> colors;
  ByteSpan rows;
  size_t stride = 0;

  int32_t rowCount() const { return std::abs(header.height); }
  // Rows are stored from the bottom up unless the height is negative. With a height of 3, row 0 is
  // the last of the three stored.
  const uint8_t* row(int32_t y) const { return rows.data() + stride * (header.height < 0 ? y : rowCount() - 1 - y); }
};

BitmapInfoHeader readHeader(ByteReader& reader) {
  BitmapInfoHeader header;
  if (reader.peek<uint32_t>() == kCoreHeaderBytes) {
    // Braced initialisers are evaluated from left to right, so the fields are read in the order in
    // which they are stored.
    header = {reader.u32(), reader.u16(), reader.u16(), reader.u16(), reader.u16()};
  } else if (reader.readInto({reinterpret_cast<uint8_t*>(&header), sizeof header}) && header.size < sizeof header) {
    reader.invalidate();
  }
  return header;
}

std::optional<Dib> parse(ByteSpan block) {
  ByteReader reader(block);
  Dib dib{.header = readHeader(reader)};
  const BitmapInfoHeader& header = dib.header;
  constexpr uint16_t kBitCounts[] = {1, 4, 8, 16, 24, 32};
  // INT32_MIN has no positive counterpart, so rowCount() could not take its absolute value.
  if (std::ranges::count(kBitCounts, header.bitCount) == 0 || header.width < 0 || header.height == INT32_MIN) return {};

  // The masks follow the first 40 bytes, which is inside a longer header.
  if (header.compression == DibCompression::kBitFields) {
    for (uint32_t& mask : dib.masks) mask = reader.u32();
  } else if (header.compression != DibCompression::kNone) {
    return {};
  } else if (header.bitCount == 16) {
    dib.masks = {0x7C00, 0x03E0, 0x001F};
  } else {
    dib.masks = {0xFF0000, 0xFF00, 0xFF};
  }
  // Skips the rest of a longer header. Behind a 40-byte header the masks have already brought the
  // reader to 52, and it stays there.
  reader.seek(std::max<size_t>(reader.position(), header.size));

  const uint32_t addressable = header.bitCount <= 8 ? 1U << header.bitCount : 0;
  // All the stored entries must be passed over to reach the rows, even those that no pixel can
  // address. At 4 bits at most 16 are kept; at 24 bits none are.
  const uint64_t count = header.colorsUsed != 0 ? header.colorsUsed : addressable;
  const size_t entryBytes = header.size == kCoreHeaderBytes ? 3 : 4;
  const ByteSpan table = reader.bytes(count * entryBytes);
  for (size_t at = 0; at < table.size() && dib.colors.size() < addressable; at += entryBytes) {
    dib.colors.push_back({table[at], table[at + 1], table[at + 2]});
  }
  dib.stride = dibStride(header.bitCount, header.width);
  // A width of 0 gives a stride of 0, and then there are no row bytes to check.
  if (dib.stride != 0 && !reader.has(dib.rowCount(), dib.stride)) return {};
  dib.rows = reader.rest();
  return reader.ok() ? std::optional(std::move(dib)) : std::nullopt;
}

bool convertIndexed(const Dib& dib, PixelMap& map) {
  const unsigned bitCount = dib.header.bitCount;
  const bool isColor = std::ranges::any_of(dib.colors, [](auto e) { return e.red != e.green || e.green != e.blue; });
  if (!upmNewPixelMap(dib.header.width, dib.rowCount(), bitCount == 1 ? 1 : 8, RowAlignment::kByte, isColor, true,
                      map)) {
    return false;
  }
  // Has room for every 8-bit index. Pixels that point beyond the stored colours get entry 0.
  std::array<unsigned, 256> translation{};
  std::ranges::transform(dib.colors, translation.begin(), [&](ColorTableEntry color) {
    return pixels::nearestEntry({map.colorTable, size_t{1} << map.depth}, color.red, color.green, color.blue);
  });
  for (int32_t y = 0; y < map.height && map.width > 0; ++y) {
    for (int32_t x = 0; x < map.width; ++x) {
      pixels::setIndexAt(map.row(y), x, map.depth, translation[pixels::indexAt(dib.row(y), x, bitCount)]);
    }
  }
  return true;
}

/// Puts the mask's highest bit at the top of a byte.
uint8_t maskedLevel(uint32_t pixel, uint32_t mask) {
  // For the mask 0x03E0, ten bits wide, a full green of 0x03E0 becomes 0xF8. The shift is done in
  // 64 bits so that a mask at the top of the pixel loses nothing.
  return static_cast<uint8_t>(uint64_t{pixel & mask} << 8 >> std::bit_width(mask));
}

bool convertDirect(const Dib& dib, PixelMap& map) {
  if (!upmNewPixelMap(dib.header.width, dib.rowCount(), 24, RowAlignment::kByte, true, false, map)) return false;
  const size_t pixelBytes = dib.header.bitCount / 8;
  for (int32_t y = 0; y < map.height && map.width > 0; ++y) {
    const uint8_t* in = dib.row(y);
    uint8_t* out = map.row(y);
    for (int32_t x = 0; x < map.width; ++x) {
      uint32_t pixel = 0;
      // Puts the pixel together with its lowest byte first, whatever the machine's byte order.
      for (size_t byte = 0; byte < pixelBytes; ++byte) pixel |= uint32_t{*in++} << (8 * byte);
      for (const uint32_t mask : dib.masks) *out++ = maskedLevel(pixel, mask);
    }
  }
  return true;
}

}  // namespace

bool opmConvertFromWindowsDIB(ByteSpan block, PixelMap& map) {
  const std::optional<Dib> dib = parse(block);
  return dib && (dib->header.bitCount <= 8 ? convertIndexed(*dib, map) : convertDirect(*dib, map));
}
