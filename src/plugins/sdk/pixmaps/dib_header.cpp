/*
 * Reads the header of a bitmap into a tDIBInfo, either at the start of a stream or at the place an
 * icon directory entry names. A packed DIB gets its kind from the size in its first word, then its
 * fields, and last the position of its pixels, computed from the sizes of masks and colour table.
 * Icons and cursors share one reader, which checks the header against the entry and then lets the
 * entry's dimensions and colour count replace those of the header.
 */
#include "plugins/sdk/pixmaps/dib_header.h"

#include "base/bytes/byte_reader.h"
#include "base/error/error.h"
#include "base/pixels/windows_bitmap.h"
#include "base/values/stream_access.h"

namespace {

constexpr uint32_t kMaskBytes = 12;

namespace header = media::bitmap_header;
/// Any other is read like the one of 40 bytes.
constexpr std::pair<uint32_t, DIBKind> kHeaderKinds[] = {
    {header::kCore, DIBKind::kCore},   {header::kV3, DIBKind::kInfo},     {header::kOs2, DIBKind::kOS2},
    {header::kV4, DIBKind::kVersion4}, {header::kV5, DIBKind::kVersion5},
};

// Rounds to the nearest whole number: 2835 gives 28.35 * 2.54 = 72.009, hence 72. A resolution
// left at 0 becomes 72 as well.
uint32_t dotsPerInch(uint32_t pixelsPerMetre) {
  return pixelsPerMetre == 0 ? 72 : static_cast<uint32_t>(pixelsPerMetre / 100.0 * 2.54 + 0.5);
}

void readCoreFields(ByteReader& header, tDIBInfo* info) {
  info->width = header.u16();
  info->height = header.u16();
  info->planes = header.u16();
  info->bitCount = header.u16();
}

void readInfoFields(ByteReader& header, tDIBInfo* info) {
  info->width = header.i32();
  info->height = header.i32();
  info->planes = header.u16();
  info->bitCount = header.u16();
  info->compression = header.read<DibCompression>();
  // These three are read for kOS2 too, because the colour count lies behind them, but that kind
  // returns before they are stored and keeps the defaults.
  const uint32_t imageSize = header.u32();
  const uint32_t horizontal = header.u32();
  const uint32_t vertical = header.u32();
  info->colorsUsed = header.u32();
  if (info->kind == DIBKind::kOS2) return;
  info->imageSize = imageSize;
  info->horizontalResolution = dotsPerInch(horizontal);
  info->verticalResolution = dotsPerInch(vertical);
  info->colorsImportant = header.u32();
}

bool readIconImage(IDataStream* stream, const tIconDirEntry& entry, DIBKind kind, tDIBInfo* info) {
  const ErrorSilencer silence;
  std::array<uint8_t, tDIBInfo::kInfoHeaderSize> bytes{};
  if (!streams::readAt(stream, entry.imageOffset, bytes)) return false;
  ByteReader header(bytes);
  if (header.u32() != bytes.size()) return false;
  *info = {.kind = kind, .headerOffset = entry.imageOffset};
  readInfoFields(header, info);
  if (info->width < 1 || info->width > UINT16_MAX || info->height < 1) return false;

  // The header's height counts the rows of the mask too.
  const uint64_t imageSize = dibStride(info->bitCount, info->width) * (info->height / 2);
  // A 32 by 32 icon of 4 bits has a header height of 64: 16 * 32 = 512 bytes of pixels and 4 * 32
  // = 128 of mask, 640 in all.
  const uint64_t withMask = imageSize + dibStride(1, info->width) * (info->height / 2);
  constexpr uint64_t kHeaderAndTwoColors = 48;
  const bool isPlainCursor = kind == DIBKind::kCursor && info->bitCount == 1;
  const uint64_t resourceSize = isPlainCursor ? withMask + kHeaderAndTwoColors : entry.bytesInResource;
  // The lower bound also keeps the subtraction for bitsOffset from wrapping.
  if (resourceSize < withMask + bytes.size() || resourceSize > UINT32_MAX) return false;

  info->width = entry.width ? entry.width : 256;
  info->height = entry.height ? entry.height : 256;
  info->colorsUsed = entry.colorCount;
  info->imageSize = static_cast<uint32_t>(imageSize);
  // Counted back from the end of the resource, so the colour table need not be measured. With 744
  // bytes and 640 of pixels and mask, the pixels start 104 behind the header's start.
  info->bitsOffset = entry.imageOffset + resourceSize - withMask;
  return true;
}

}  // namespace

bool ReadDIBHeader(IDataStream* stream, tDIBInfo* info) {
  const ErrorSilencer silence;
  std::array<uint8_t, sizeof(uint32_t)> word{};
  if (!streams::readAt(stream, 0, word)) return false;
  *info = {};
  for (const auto& [size, kind] : kHeaderKinds) {
    if (size != ByteReader(word).u32()) continue;
    info->headerSize = size;
    info->kind = kind;
  }

  const auto bytes = streams::readRange(stream, 0, info->headerSize);
  if (!bytes) return false;
  ByteReader header(*bytes);
  header.skip(word.size());
  (info->kind == DIBKind::kCore ? readCoreFields : readInfoFields)(header, info);
  // Here bitsOffset is still 0, which makes the function answer with the sizes of a packed DIB.
  const DIBTables tables = DIBColorTableSize(*info);
  info->bitsOffset = info->headerSize + tables.maskBytes + tables.tableBytes;
  return true;
}

bool ReadIconDIBHeader(IDataStream* stream, const tIconDirEntry& entry, tDIBInfo* info) {
  return readIconImage(stream, entry, DIBKind::kIcon, info);
}

bool ReadCursorDIBHeader(IDataStream* stream, const tIconDirEntry& entry, tDIBInfo* info) {
  return readIconImage(stream, entry, DIBKind::kCursor, info);
}

DIBTables DIBColorTableSize(const tDIBInfo& info) {
  DIBTables tables;
  // Longer headers hold the masks themselves.
  if (info.compression == DibCompression::kBitFields && info.headerSize == tDIBInfo::kInfoHeaderSize) {
    tables.maskBytes = kMaskBytes;
  }
  tables.tableBytes = uint64_t{info.colorsUsed} * info.colorEntryBytes();

  const uint64_t tableStart = info.headerOffset + info.headerSize + tables.maskBytes;
  if (info.bitsOffset > tableStart) {
    tables.tableBytes = std::max(tables.tableBytes, info.bitsOffset - tableStart);
  } else if (info.bitsOffset == 0 && info.colorsUsed == 0 && info.bitCount <= 8) {
    // With no count given, the table is full: 4 << 8 = 1024 bytes at 8 bits.
    tables.tableBytes = uint64_t{info.colorEntryBytes()} << info.bitCount;
  }
  return tables;
}
