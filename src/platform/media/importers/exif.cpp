#include "platform/media/importers/exif.h"

#include <tiff.h>

#include "platform/media/importers/importer.h"
#include "platform/media/importers/samples.h"
#include "platform/media/importers/source_reader.h"

namespace media {
namespace {

constexpr uint64_t kEntryBytes = 12;

double readRational(SourceReader& reader) {
  reader.seek(reader.u32());
  const double numerator = reader.u32();
  const double denominator = reader.u32();
  return denominator > 0 ? numerator / denominator : 0;
}

void readFirstDirectory(SourceReader& reader, ExifLayout& layout, uint32_t& unit) {
  reader.seek(reader.u32());
  const uint16_t count = reader.u16();
  const uint64_t entries = reader.position();
  for (uint64_t index = 0; index < count; ++index) {
    reader.seek(entries + index * kEntryBytes);
    const uint16_t tag = reader.u16();
    const uint16_t type = reader.u16();
    reader.skip(sizeof(uint32_t));
    const auto integer = [&] { return type == TIFF_LONG ? reader.u32() : reader.u16(); };
    if (tag == TIFFTAG_ORIENTATION) layout.orientation = orientationFromTag(integer());
    if (tag == TIFFTAG_RESOLUTIONUNIT) unit = integer();
    if (type != TIFF_RATIONAL) continue;
    if (tag == TIFFTAG_XRESOLUTION) layout.horizontalResolution = readRational(reader);
    if (tag == TIFFTAG_YRESOLUTION) layout.verticalResolution = readRational(reader);
  }
}

}  // namespace

Orientation orientationFromTag(uint32_t value) {
  return value >= ORIENTATION_TOPLEFT && value <= ORIENTATION_LEFTBOT ? static_cast<Orientation>(value)
                                                                      : Orientation::kUpright;
}

ExifLayout readExifLayout(std::span<const uint8_t> block) {
  constexpr uint64_t kDirectoryOffsetField = 4;
  MemorySource source(block);
  SourceReader reader(source, startsWith(block, "II") ? std::endian::little : std::endian::big, kDirectoryOffsetField);
  ExifLayout layout;
  uint32_t unit = RESUNIT_INCH;
  try {
    readFirstDirectory(reader, layout, unit);
  } catch (const Failure&) {
    // The tags before the damage still count.
  }
  const double toInches = unit == RESUNIT_CENTIMETER ? kCentimetresPerInch : unit == RESUNIT_INCH;
  layout.horizontalResolution *= toInches;
  layout.verticalResolution *= toInches;
  return layout;
}

}  // namespace media
