/*
 * Moves a SourceReader past the data of PICT operations, or takes an embedded picture out of it.
 * The length of an operation comes from its opcode, from a sorted table, or from a count in the
 * data behind a fixed part. Pixel patterns and compressed pictures have layouts of their own.
 * Skipping may carry the reader past the end of the source, and only the next read then fails.
 */
#include "platform/media/importers/pict_operations.h"

#include <algorithm>
#include <cmath>

#include "platform/media/importers/failure.h"

namespace media::pict {
namespace {

/// What follows the fixed part of an operation's data.
enum class Tail { kNone, kText, kCounted16, kCounted32, kShape };

struct Operands {
  // An entry covers the opcodes after the previous entry up to this one, so the table must stay
  // ascending: 0x09 finds {0x0A, 8} and skips 8 bytes.
  uint16_t lastOpcode;
  uint8_t fixedBytes;
  Tail tail = Tail::kNone;
};

// clang-format off
constexpr Operands kOperands[] = {
    {0x00, 0}, {kClip, 0, Tail::kShape}, {0x02, 8}, {0x03, 2}, {0x04, 1}, {0x05, 2}, {0x07, 4}, {0x08, 2}, {0x0A, 8},
    {0x0C, 4}, {0x0D, 2}, {0x0F, 4}, {0x10, 8}, {0x11, 1}, {0x16, 2}, {0x19, 0}, {0x1B, 6}, {0x1C, 0}, {0x1D, 6},
    {0x1E, 0}, {0x1F, 6},
    // Lines and text
    {0x20, 8}, {0x21, 4}, {0x22, 6}, {0x23, 2}, {0x27, 0, Tail::kCounted16}, {0x28, 4, Tail::kText},
    {0x2A, 1, Tail::kText}, {0x2B, 2, Tail::kText}, {0x2F, 0, Tail::kCounted16},
    // Rectangles, rounded ones, ovals, arcs, polygons and regions, each followed by "the same again"
    {0x37, 8}, {0x3F, 0}, {0x47, 8}, {0x4F, 0}, {0x57, 8}, {0x5F, 0}, {0x67, 12}, {0x6F, 4}, {0x77, 0, Tail::kShape},
    {0x7F, 0}, {0x87, 0, Tail::kShape}, {0x8F, 0},
    // Comments, and the reserved ranges
    {0x9F, 0, Tail::kCounted16}, {0xA0, 2}, {0xA1, 2, Tail::kCounted16}, {0xAF, 0, Tail::kCounted16}, {0xCF, 0},
    {0xFE, 0, Tail::kCounted32}, {0x80FF, 0}, {0xFFFF, 0, Tail::kCounted32},
};
// clang-format on

}  // namespace

// A stated length of 10 skips 8 more bytes; one below 2 counts as 2, so that the subtraction
// cannot wrap.
void skipShape(SourceReader& reader) { reader.skip(std::max<size_t>(reader.u16(), 2) - 2); }

void skipOperands(SourceReader& reader, uint16_t opcode) {
  // In this range the high byte is the number of 16-bit words that follow: 0x0C00 skips 12 * 2 =
  // 24 bytes.
  const bool statesItsWords = opcode > kEnd && opcode < 0x8000;
  if (statesItsWords) return reader.skip((opcode >> 8) * 2U);
  // The last entry is 0xFFFF, so a match exists for whatever opcode comes and the result can be
  // dereferenced.
  const Operands& operands = *std::ranges::lower_bound(kOperands, opcode, {}, &Operands::lastOpcode);
  reader.skip(operands.fixedBytes);
  // The count lies behind the fixed bytes, which therefore have to be skipped first.
  if (operands.tail == Tail::kText) reader.skip(reader.u8());
  if (operands.tail == Tail::kCounted16) reader.skip(reader.u16());
  if (operands.tail == Tail::kCounted32) reader.skip(reader.u32());
  if (operands.tail == Tail::kShape) skipShape(reader);
}

void skipPixelPattern(SourceReader& reader) {
  constexpr uint16_t kWithPixels = 1;
  constexpr uint64_t kPatternBytes = 8;
  constexpr uint64_t kColorBytes = 6;
  const uint16_t kind = reader.u16();
  reader.skip(kPatternBytes);
  if (kind == kWithPixels) return PictBitmap(reader, PictBitmap::Storage::kPacked).skipRows(reader);
  reader.skip(kColorBytes);
}

PictRect CompressedPicture::destination(Size size) const {
  // Converting a double outside the range of uint32_t is undefined, hence the clamp; a negative
  // scale gives a side of 0.
  const auto scaled = [](uint32_t side, double by) {
    return static_cast<uint32_t>(std::clamp(side * by, 0.0, double{INT32_MAX}));
  };
  return {
      std::llround(left), std::llround(top), {scaled(size.width, horizontalScale), scaled(size.height, verticalScale)}};
}

CompressedPicture readCompressedPicture(SourceReader& reader) {
  constexpr double kFixedOne = 65536;
  constexpr uint64_t kVersionBytes = 2;
  constexpr uint64_t kMatteRectToAccuracyBytes = 22;
  const uint32_t length = reader.u32();
  // In 64 bits, so that a huge length cannot wrap around.
  const uint64_t end = reader.position() + length;
  reader.skip(kVersionBytes);
  std::array<std::array<double, 3>, 3> matrix{};
  for (auto& row : matrix) {
    // Signed 16.16 fixed point: 0x00018000 becomes 1.5.
    for (double& entry : row) entry = static_cast<int32_t>(reader.u32()) / kFixedOne;
  }
  const uint32_t matteBytes = reader.u32();
  require(matteBytes == 0, Status::kUnsupported);
  reader.skip(kMatteRectToAccuracyBytes);
  const uint32_t maskBytes = reader.u32();
  reader.skip(maskBytes);
  const uint64_t description = reader.position();
  // The length counts from its own first byte: 86 read at position 200 leads to 286.
  reader.seek(description + reader.u32());
  // Without this check the subtraction below could wrap.
  require(reader.position() <= end);
  // A cut-off file yields the bytes it still has, where block() would throw for the full length.
  CompressedPicture found{.data = reader.block(std::min(end - reader.position(), reader.remaining())),
                          .left = matrix[2][0],
                          .top = matrix[2][1],
                          .horizontalScale = matrix[0][0],
                          .verticalScale = matrix[1][1]};
  reader.seek(end);
  return found;
}

}  // namespace media::pict
