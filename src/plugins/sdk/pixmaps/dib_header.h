// Describes a device-independent bitmap that lies in a stream. The readers answer false for what they cannot read, and
// report nothing.
#pragma once

#include <cstdint>

#include "base/pixels/windows_bitmap.h"
#include "platform/media/importers/bitmap_header.h"

struct IDataStream;

enum class DIBKind : int32_t { kInfo = 1, kCore = 2, kOS2 = 3, kIcon = 4, kCursor = 5, kVersion4 = 6, kVersion5 = 7 };

struct tDIBInfo {
  static constexpr uint32_t kInfoHeaderSize = media::bitmap_header::kInfo;

  DIBKind kind = DIBKind::kInfo;
  int32_t width = 0;
  int32_t height = 0;  ///< Negative when the top row is stored first.
  uint32_t bitCount = 0;
  uint32_t horizontalResolution = 72;  ///< Dots per inch.
  uint32_t verticalResolution = 72;
  uint32_t planes = 1;
  DibCompression compression = DibCompression::kNone;
  uint32_t imageSize = 0;
  uint32_t colorsUsed = 0;
  uint32_t colorsImportant = 0;
  /// Positions in the stream.
  uint64_t bitsOffset = 0;
  uint64_t headerOffset = 0;
  uint32_t headerSize = kInfoHeaderSize;

  uint32_t colorEntryBytes() const { return kind == DIBKind::kCore ? 3 : 4; }
};

/// What a row of the directory of an icon or cursor file says about its image.
struct tIconDirEntry {
  uint8_t width = 0;  ///< 0 stands for 256.
  uint8_t height = 0;
  uint8_t colorCount = 0;
  uint32_t bytesInResource = 0;
  uint32_t imageOffset = 0;
};

/// What lies between the header and the pixels.
struct DIBTables {
  uint64_t maskBytes = 0;
  uint64_t tableBytes = 0;
};

/// For a packed DIB, whose header starts the stream.
bool ReadDIBHeader(IDataStream* stream, tDIBInfo* info);
bool ReadIconDIBHeader(IDataStream* stream, const tIconDirEntry& entry, tDIBInfo* info);
bool ReadCursorDIBHeader(IDataStream* stream, const tIconDirEntry& entry, tDIBInfo* info);
/// While `bitsOffset` is 0, the sizes that a packed DIB has.
DIBTables DIBColorTableSize(const tDIBInfo& info);
