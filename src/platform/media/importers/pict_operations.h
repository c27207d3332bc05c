// The operations of a PICT file: their numbers, and how long each is. Reading throws Failure.
#pragma once

#include "platform/media/importers/pict_bitmap.h"

namespace media::pict {

enum Opcode : uint16_t {
  kClip = 0x01,
  kOrigin = 0x0C,
  kFirstPixelPattern = 0x12,
  kLastPixelPattern = 0x14,
  kBits = 0x90,
  kBitsInRegion = 0x91,
  kPackedBits = 0x98,
  kPackedBitsInRegion = 0x99,
  kDirectBits = 0x9A,
  kDirectBitsInRegion = 0x9B,
  kEnd = 0xFF,
  kHeader = 0x0C00,
  kCompressed = 0x8200,
};

/// Passes over what belongs to an operation.
void skipOperands(SourceReader& reader, uint16_t opcode);
/// Passes over a polygon or region, whose length counts itself.
void skipShape(SourceReader& reader);
void skipPixelPattern(SourceReader& reader);

/// A picture that was stored as a file of its own, and where it is shown.
struct CompressedPicture {
  std::vector<uint8_t> data;
  double left = 0;
  double top = 0;
  double horizontalScale = 1;
  double verticalScale = 1;

  PictRect destination(Size size) const;
};

/// Leaves the reader behind the operation.
CompressedPicture readCompressedPicture(SourceReader& reader);

}  // namespace media::pict
