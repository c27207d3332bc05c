/*
 * Finds a few tags in the directories of a TIFF structure, to tell how a picture is to be shown or
 * to tell one photo from another. readerOf() settles the byte order, readDirectory() walks the
 * entries and calls back with the reader at an entry's value, and the callbacks pick what they
 * need. A Failure on the way is caught, so what was gathered before it stays in use.
 */
#include "platform/media/importers/exif.h"

#include <tiff.h>

#include <algorithm>

#include "platform/media/importers/importer.h"
#include "platform/media/importers/samples.h"
#include "platform/media/importers/source_reader.h"

namespace media {
namespace {

constexpr uint64_t kEntryBytes = 12;
constexpr uint64_t kDirectoryOffsetField = 4;

SourceReader readerOf(ByteSource& source) {
  uint8_t order = 0;
  source.readAt(0, {&order, 1});
  return SourceReader(source, order == 'I' ? std::endian::little : std::endian::big, kDirectoryOffsetField);
}

/// The reader stands at the offset of the directory. At each visit it stands at the entry's value.
template <class Visit>
void readDirectory(SourceReader& reader, const Visit& visit) {
  reader.seek(reader.u32());
  const uint16_t count = reader.u16();
  const uint64_t entries = reader.position();
  for (uint64_t index = 0; index < count; ++index) {
    // A visitor may follow an offset and leave the reader elsewhere, so the place is computed anew
    // from the start of the entries.
    reader.seek(entries + index * kEntryBytes);
    const uint16_t tag = reader.u16();
    const uint16_t type = reader.u16();
    const uint32_t length = reader.u32();
    visit(tag, type, length);
  }
}

double readRational(SourceReader& reader) {
  reader.seek(reader.u32());
  const double numerator = reader.u32();
  const double denominator = reader.u32();
  // A zero denominator gives 0, which ExifLayout takes as not given.
  return denominator > 0 ? numerator / denominator : 0;
}

/// Editors may drop what fills a text up.
std::string readText(SourceReader& reader, uint32_t length) {
  constexpr uint32_t kLongest = 256;
  // Up to four bytes stand in the entry itself; a longer text lies at the offset found there.
  if (length > sizeof(uint32_t)) reader.seek(reader.u32());
  const auto bytes = reader.block(std::min(length, kLongest));
  std::string text(bytes.begin(), std::ranges::find(bytes, 0));
  // For a text of blanks the search answers npos, and npos + 1 is 0, so that everything is erased.
  return text.erase(text.find_last_not_of(' ') + 1);
}

}  // namespace

Orientation orientationFromTag(uint32_t value) {
  return value >= ORIENTATION_TOPLEFT && value <= ORIENTATION_LEFTBOT ? static_cast<Orientation>(value)
                                                                      : Orientation::kUpright;
}

ExifLayout readExifLayout(std::span<const uint8_t> block) {
  MemorySource source(block);
  SourceReader reader = readerOf(source);
  ExifLayout layout;
  uint32_t unit = RESUNIT_INCH;
  try {
    readDirectory(reader, [&](uint16_t tag, uint16_t type, uint32_t) {
      // A short fills the first two of the four value bytes. Reading four from big-endian data
      // would turn orientation 6 into 393216.
      const auto integer = [&] { return type == TIFF_LONG ? reader.u32() : reader.u16(); };
      if (tag == TIFFTAG_ORIENTATION) layout.orientation = orientationFromTag(integer());
      if (tag == TIFFTAG_RESOLUTIONUNIT) unit = integer();
      if (type != TIFF_RATIONAL) return;
      if (tag == TIFFTAG_XRESOLUTION) layout.horizontalResolution = readRational(reader);
      if (tag == TIFFTAG_YRESOLUTION) layout.verticalResolution = readRational(reader);
    });
  } catch (const Failure&) {
    // The tags before the damage still count.
  }
  // Applied after the walk, since the unit may follow the resolutions. 118 per centimetre become
  // about 300 per inch; a unit other than these two gives 0, as if there were no resolution.
  const double toInches = unit == RESUNIT_CENTIMETER ? kCentimetresPerInch : unit == RESUNIT_INCH;
  layout.horizontalResolution *= toInches;
  layout.verticalResolution *= toInches;
  return layout;
}

std::string readExifMoment(ByteSource& source) {
  SourceReader reader = readerOf(source);
  std::string time;
  std::string fraction;
  std::string camera;
  uint64_t details = 0;
  try {
    readDirectory(reader, [&](uint16_t tag, uint16_t, uint32_t length) {
      if (tag == TIFFTAG_MAKE || tag == TIFFTAG_MODEL) camera += ' ' + readText(reader, length);
      // Keeps the place of the offset, not the offset, which readDirectory() reads itself. No
      // entry's value can lie at 0, so that 0 means a missing tag.
      if (tag == TIFFTAG_EXIFIFD) details = reader.position();
    });
    if (details == 0) return {};
    reader.seek(details);
    readDirectory(reader, [&](uint16_t tag, uint16_t, uint32_t length) {
      if (tag == EXIFTAG_DATETIMEORIGINAL) time = readText(reader, length);
      if (tag == EXIFTAG_SUBSECTIMEORIGINAL) fraction = readText(reader, length);
    });
  } catch (const Failure&) {
    // As above.
  }
  // No photo is older than digital cameras: people date scans themselves, often many to one day. Cameras whose clock
  // was never set write zeros, blanks or the first day that they know.
  const bool isKnown = time >= "1990" && time < ":";
  // The bounds compare characters: "0000:00:00", an empty text and "1980:01:01" sort before
  // "1990", and ':' follows '9', which refuses a time that starts with a letter.
  return isKnown ? time + '.' + fraction + camera : std::string();
}

}  // namespace media
