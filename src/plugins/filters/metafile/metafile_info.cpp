/*
 * Tells from the first bytes of a stream whether it is a metafile of the given kind, and how large
 * its drawing is. ReadMetafileInfo picks one header reader by kind, and each of them gets its
 * bytes from readHeader and answers with nothing or false if they don't fit. Placeable and
 * enhanced headers give a size in inches, which setSize also turns into pixels; a plain one leaves
 * the defaults standing.
 */
#include "plugins/filters/metafile/metafile_info.h"

#include <cmath>

#include "base/bytes/byte_reader.h"
#include "base/error/error.h"
#include "base/values/stream_access.h"
#include "plugins/sdk/canvas/canvas.h"

namespace {

// The frame is measured in hundredths of a millimetre, so a width of 5080 is 2 inches.
constexpr double kFrameUnitsPerInch = 2540;

struct DrawingSize {
  double width = 0;  ///< Inches.
  double height = 0;
};

struct EmfHeader {
  DrawingSize size;
  uint32_t descriptionLength = 0;
  uint32_t descriptionOffset = 0;
};

template <size_t kSize>
std::optional<std::array<uint8_t, kSize>> readHeader(IDataStream* stream) {
  // A stream too short for the header is simply not of this kind, so the failed read must not
  // leave an error.
  const ErrorSilencer silence;
  std::array<uint8_t, kSize> bytes;
  if (!stream || !streams::readAt(stream, 0, bytes)) return std::nullopt;
  return bytes;
}

bool ReadWmfHeader(IDataStream* stream) {
  constexpr uint16_t kHeaderWords = 9;
  const auto bytes = readHeader<kHeaderWords * 2>(stream);
  if (!bytes) return false;
  ByteReader reader(*bytes);
  const uint16_t type = reader.u16();
  const uint16_t headerWords = reader.u16();
  reader.u16();
  const uint64_t fileWords = reader.u32();
  // The header gives the file's length in 16-bit words, and it must match exactly: 2000 bytes need
  // a stated 1000. The 64-bit value keeps the doubling from overflowing.
  return type <= 1 && headerWords == kHeaderWords && streams::size(stream) == fileWords * 2;
}

std::optional<DrawingSize> ReadPlaceableHeader(IDataStream* stream) {
  constexpr uint32_t kKey = 0x9AC6CDD7;
  const auto bytes = readHeader<kPlaceableHeaderSize>(stream);
  if (!bytes || ByteReader(*bytes).u32() != kKey) return std::nullopt;
  ByteReader reader(*bytes);
  // This reader starts at the front again, so it passes over the four bytes of the key and two
  // more to reach the box.
  reader.skip(6);
  const int32_t left = reader.i16();
  const int32_t top = reader.i16();
  const int32_t right = reader.i16();
  const int32_t bottom = reader.i16();
  const int32_t unitsPerInch = reader.i16();
  // Keeps the division below from zero and refuses a box without area. A box from 0 to 2880 at
  // 1440 units per inch is 2 inches wide.
  if (unitsPerInch <= 0 || left == right || top == bottom) return std::nullopt;
  // Some programs let the box grow upwards.
  return DrawingSize{double(std::abs(right - left)) / unitsPerInch, double(std::abs(bottom - top)) / unitsPerInch};
}

std::optional<EmfHeader> ReadEmfHeader(IDataStream* stream) {
  constexpr uint32_t kSignature = 0x464D4520;
  const auto bytes = readHeader<88>(stream);
  if (!bytes) return std::nullopt;
  ByteReader reader(*bytes);
  reader.skip(24);
  // As doubles, the differences can't overflow even for extreme 32-bit values. Unlike the
  // placeable box, a reversed frame is refused.
  const double left = reader.i32();
  const double top = reader.i32();
  const double right = reader.i32();
  const double bottom = reader.i32();
  if (reader.u32() != kSignature || right <= left || bottom <= top) return std::nullopt;
  // The signature ended at byte 44, so the length and offset of the description are read from byte
  // 60 on.
  reader.skip(16);
  EmfHeader header{{(right - left) / kFrameUnitsPerInch, (bottom - top) / kFrameUnitsPerInch}};
  header.descriptionLength = reader.u32();
  header.descriptionOffset = reader.u32();
  return header;
}

/// The first of the texts there, which zeros separate.
CXString readDescription(IDataStream* stream, const EmfHeader& header) {
  const ErrorSilencer silence;
  if (header.descriptionLength == 0 || header.descriptionOffset == 0) return {};
  // The length counts UTF-16 units, two bytes each, and is widened before the doubling. A range
  // that can't be read gives an empty description, and the metafile still counts as valid.
  const auto bytes = streams::readRange(stream, header.descriptionOffset, uint64_t{header.descriptionLength} * 2);
  if (!bytes) return {};
  const std::u16string text = ByteReader(*bytes).utf16(header.descriptionLength);
  return text.substr(0, text.find(u'\0'));
}

void setSize(tMetafileInfo& info, DrawingSize size) {
  info.width = size.width;
  info.height = size.height;
  // 2 inches ask for 192 pixels. CanvasFitSize has the last word on the pixels, while the inches
  // stay as they were read.
  const gui::Size pixels = CanvasFitSize(size.width * info.kResolution, size.height * info.kResolution);
  info.pixelWidth = pixels.width;
  info.pixelHeight = pixels.height;
}

}  // namespace

bool IsMetafileOfFormat(IDataStream* stream, MetafileKind kind) {
  tMetafileInfo info;
  return ReadMetafileInfo(stream, kind, &info);
}

bool ReadMetafileInfo(IDataStream* stream, MetafileKind kind, tMetafileInfo* info) {
  *info = {};
  // A kind that is neither plain nor placeable is read as enhanced.
  if (kind == MetafileKind::kPlain) return ReadWmfHeader(stream);
  if (kind == MetafileKind::kPlaceable) {
    const auto size = ReadPlaceableHeader(stream);
    if (size) setSize(*info, *size);
    return size.has_value();
  }
  const auto header = ReadEmfHeader(stream);
  if (!header) return false;
  setSize(*info, header->size);
  info->description = readDescription(stream, *header);
  return true;
}
