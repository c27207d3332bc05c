/*
 * Writes a little-endian TIFF whose samples form a single strip, with the directory behind them.
 * WriteTIFF first reserves eight bytes for the header, then passes the tags to a Directory, which
 * sends long values to the stream at once and keeps the entries in memory. The header is filled in
 * last, because it has to name the place of the directory, so the stream must be able to go back
 * to its start. Offsets are plain stream positions, which means that the file has to begin at
 * position 0.
 */
#include "base/bytes/byte_writer.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "plugins/processors/pixel/writers/writers.h"

namespace {

enum Tag : uint16_t {
  kImageWidth = 256,
  kImageLength = 257,
  kBitsPerSample = 258,
  kCompression = 259,
  kPhotometricInterpretation = 262,
  kStripOffsets = 273,
  kSamplesPerPixel = 277,
  kRowsPerStrip = 278,
  kStripByteCounts = 279,
  kXResolution = 282,
  kYResolution = 283,
  kPlanarConfiguration = 284,
  kResolutionUnit = 296,
  kIptc = 34152,
  kPhotoshop = 34377,
  kProfile = 34675,
};
enum Type : uint16_t { kByte = 1, kShort = 3, kLong = 4, kRational = 5 };

// Two bytes each for tag and type, four for the count, and four for the value or its offset.
constexpr size_t kEntrySize = 12;

/// Collects the entries of the image's directory. What is too long for its entry is written at once.
class Directory {
 public:
  explicit Directory(IDataStream* stream) : stream_(stream) {}

  /// False for a file that has grown too large for its offsets.
  bool add(Tag tag, Type type, ByteSpan value) {
    ByteWriter entry;
    // The count is in values and not in bytes: three shorts are 6 bytes and count as 3.
    entry.u16(tag).u16(type).u32(static_cast<uint32_t>(value.size() / sizeOf(type)));
    // Up to four bytes stay in the entry itself. One short brings it to 10 bytes, and alignTo
    // fills the other two.
    if (value.size() <= sizeof(uint32_t)) {
      entry.bytes(value).alignTo(kEntrySize);
    } else {
      // Taken before the write, because the entry must point to the first byte of the value.
      const auto place = offset();
      if (!place || !streams::write(stream_, value)) return false;
      entry.u32(*place);
    }
    entries_.emplace_back(tag, entry.take());
    return true;
  }

  // The constraint rejects a plain int, so callers have to write uint16_t{8} and no value is
  // narrowed unnoticed.
  template <std::same_as<uint16_t>... Values>
  bool addShorts(Tag tag, Values... values) {
    ByteWriter writer;
    (writer.u16(values), ...);
    return add(tag, kShort, writer.view());
  }
  bool addLong(Tag tag, uint64_t value) {
    return value <= UINT32_MAX && add(tag, kLong, ByteWriter().u32(static_cast<uint32_t>(value)).view());
  }

  // Empty if the position is unknown or needs more than 32 bits, since an entry has just four
  // bytes for it.
  std::optional<uint32_t> offset() const {
    const auto position = streams::position(stream_);
    return position && *position <= UINT32_MAX ? std::optional(static_cast<uint32_t>(*position)) : std::nullopt;
  }

  /// The directory, and with it the file's header.
  bool finish() {
    const auto end = offset();
    if (!end) return false;
    // The format demands ascending tags, while entries are added as their data becomes available:
    // the strip's offset, for one, comes after the resolution.
    std::ranges::sort(entries_);
    ByteWriter writer;
    // The directory must start at an even offset. If the data ends at 1001, a zero byte is added
    // here and the header names 1002.
    writer.zeros(*end % 2).u16(static_cast<uint16_t>(entries_.size()));
    for (const auto& [tag, entry] : entries_) writer.bytes(entry);
    const ByteWriter header = std::move(ByteWriter().text("II").u16(42).u32(*end + *end % 2));
    // The final zero says that no other directory follows. Going back to position 0 then
    // overwrites the eight bytes that WriteTIFF reserved.
    return *end < UINT32_MAX - writer.size() && streams::write(stream_, writer.u32(0).view()) &&
           SUCCEEDED(stream_->setPosition(0)) && streams::write(stream_, header.view()) && SUCCEEDED(stream_->flush());
  }

 private:
  static size_t sizeOf(Type type) { return type == kRational ? 8 : type == kLong ? 4 : type == kShort ? 2 : 1; }

  IDataStream* const stream_;
  // The tag is repeated beside the packed entry, so that sorting by the pair puts the entries in
  // the order of their tags.
  std::vector<std::pair<uint16_t, std::vector<uint8_t>>> entries_;
};

/// Writes the one strip, packed by the codec if there is one.
class StripWriter {
 public:
  // Neither the stream nor the codec is owned, so both must outlive the writer. A null codec means
  // that rows are stored as they are.
  StripWriter(IDataStream* stream, ICodec* codec, size_t rowBytes)
      : stream_(stream), codec_(codec), packed_(rowBytes + 64) {}

  bool write(ByteSpan row, bool isLast) {
    if (!codec_) return streams::write(stream_, row);
    while (!row.empty()) {
      // Both numbers go in as the room on offer and come back as what was used. The codec may take
      // just a part of the row, and the loop then offers it the rest.
      auto taken = static_cast<uint32_t>(row.size());
      auto made = static_cast<uint32_t>(packed_.size());
      if (FAILED(codec_->compressPart(row.data(), &taken, packed_.data(), &made, isLast)) ||
          !streams::write(stream_, ByteSpan(packed_).first(made))) {
        return false;
      }
      row = row.subspan(taken);
    }
    return true;
  }

 private:
  IDataStream* const stream_;
  ICodec* const codec_;
  std::vector<uint8_t> packed_;
};

// One short for each channel. Grey fits into its entry, while three or four shorts take 6 or 8
// bytes and go to the stream at once.
bool addSamples(Directory& directory, ColorSpace space) {
  if (space == ColorSpace::kGrey) return directory.addShorts(kBitsPerSample, uint16_t{8});
  if (space == ColorSpace::kRgb) return directory.addShorts(kBitsPerSample, uint16_t{8}, uint16_t{8}, uint16_t{8});
  return directory.addShorts(kBitsPerSample, uint16_t{8}, uint16_t{8}, uint16_t{8}, uint16_t{8});
}

bool addMetadata(Directory& directory, const OutputPicture& picture) {
  // IPTC data is stored twice, as it is and inside a Photoshop block, for readers that look in
  // just one place. Empty data adds no entry and counts as success.
  return (picture.iptc.empty() || (directory.add(kIptc, kByte, picture.iptc) &&
                                   directory.add(kPhotoshop, kByte, photoshopBlockWith(picture.iptc)))) &&
         (picture.profile.empty() || directory.add(kProfile, kByte, picture.profile));
}

bool addDescription(Directory& directory, const OutputPicture& picture) {
  constexpr uint16_t kBlackIsZero = 1;
  constexpr uint16_t kRgb = 2;
  constexpr uint16_t kSeparated = 5;
  constexpr uint16_t kInch = 2;
  constexpr uint16_t kChunky = 1;
  constexpr uint32_t kResolutionUnits = 10000;
  const PictureFormat& format = picture.rows.format();
  const uint16_t interpretation = format.space == ColorSpace::kGrey  ? kBlackIsZero
                                  : format.space == ColorSpace::kRgb ? kRgb
                                                                     : kSeparated;
  // 72 dots per inch become 720000 over 10000, so four decimals survive. The clamp keeps the cast
  // within 32 bits.
  const double resolution = std::clamp(picture.parameters.resolution * kResolutionUnits, 0.0, double{UINT32_MAX});
  ByteWriter rational;
  rational.u32(static_cast<uint32_t>(resolution)).u32(kResolutionUnits);
  return directory.addLong(kImageWidth, format.width) && directory.addLong(kImageLength, format.height) &&
         directory.addShorts(kPhotometricInterpretation, interpretation) &&
         directory.addShorts(kSamplesPerPixel, static_cast<uint16_t>(format.channels())) &&
         directory.add(kXResolution, kRational, rational.view()) &&
         directory.add(kYResolution, kRational, rational.view()) && directory.addShorts(kResolutionUnit, kInch) &&
         directory.addLong(kRowsPerStrip, format.height) && directory.addShorts(kPlanarConfiguration, kChunky);
}

bool writeStrip(Directory& directory, PictureRows& rows, ICodec* codec, IDataStream* stream) {
  const PictureFormat& format = rows.format();
  // Nothing but the strip may reach the stream between here and `end`, as the difference is stated
  // as its length. addLong does not disturb this, because its four bytes stay in the entry.
  const auto start = directory.offset();
  if (!start || !directory.addLong(kStripOffsets, *start)) return false;
  std::vector<uint8_t> row(format.rowBytes());
  StripWriter strip(stream, codec, row.size());
  for (uint32_t y = 0; y < format.height; ++y) {
    // The last row is announced to the codec, which has to know where the data ends.
    if (!rows.readRow(y, row.data()) || !strip.write(row, y + 1 == format.height)) return false;
  }
  const auto end = directory.offset();
  return end && directory.addLong(kStripByteCounts, *end - *start);
}

}  // namespace

bool WriteTIFF(const OutputPicture& picture, IDataStream* stream) {
  constexpr uint16_t kUncompressed = 1;
  constexpr uint16_t kDeflate = 8;
  const Compression compression = picture.parameters.compression;
  const bool packs = compression == Compression::kFlate;
  const auto codec = packs ? newZLibCodec() : nullptr;
  // Only flate and no compression are accepted. Other kinds, or a codec that cannot be made, end
  // the call before anything is written.
  if ((packs && !codec) || (!packs && compression != Compression::kNone)) return false;

  constexpr std::array<uint8_t, 8> kHeaderSpace{};
  Directory directory(stream);
  // The order matters: the space for the header comes before all values, so that their offsets
  // allow for it, and finish comes after the last entry.
  return streams::write(stream, kHeaderSpace) && addSamples(directory, picture.rows.format().space) &&
         directory.addShorts(kCompression, packs ? kDeflate : kUncompressed) && addMetadata(directory, picture) &&
         addDescription(directory, picture) && writeStrip(directory, picture.rows, codec, stream) && directory.finish();
}
