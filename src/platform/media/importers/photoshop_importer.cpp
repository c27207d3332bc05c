// Reads the flattened picture that follows the layers.
#include "platform/media/importers/exif.h"
#include "platform/media/importers/importer.h"
#include "platform/media/importers/samples.h"
#include "platform/media/importers/source_reader.h"

namespace media {
namespace {

enum Mode : uint16_t {
  kBitmap = 0,
  kGrey = 1,
  kIndexed = 2,
  kRgb = 3,
  kCmyk = 4,
  kMultichannel = 7,
  kDuotone = 8,
  kLab = 9
};
enum Resource : uint16_t { kResolution = 1005, kIccProfile = 1039, kExif = 1058 };
enum Compression : uint16_t { kRaw = 0, kPackBits = 1 };

constexpr uint16_t kLargeDocumentVersion = 2;
constexpr size_t kPaletteEntries = 256;
/// Two packed bytes stand for up to 128.
constexpr uint64_t kMostBitsPerPackedByte = 64 * 8;

class PhotoshopImporter final : public Importer {
 public:
  explicit PhotoshopImporter(ByteSource& source) : source_(source) {
    SourceReader reader(source, std::endian::big, sizeof(uint32_t));
    readHeader(reader);
    const uint32_t colorDataBytes = reader.u32();
    if (mode_ == kIndexed) {
      palette_ = reader.block(colorDataBytes);
      require(palette_.size() >= 3 * kPaletteEntries && depth_ == 8);
    } else {
      reader.skip(colorDataBytes);
    }
    readResources(reader);
    const uint64_t highWord = isLarge_ ? reader.u32() : 0;
    const uint64_t layerBytes = highWord << 32 | reader.u32();
    require(layerBytes <= reader.remaining());
    pixelsAt_ = reader.position() + layerBytes;
    if (channels_ > colors_ && layerBytes != 0) {
      // A negative count of layers says that the first extra channel is the transparency.
      reader.skip(isLarge_ ? sizeof(uint64_t) : sizeof(uint32_t));
      info_.hasAlpha = static_cast<int16_t>(reader.u16()) < 0;
    }
  }

  std::vector<uint8_t> iccProfile() override {
    return SourceReader(source_, std::endian::big, profileAt_).block(profileBytes_);
  }

  void decode(RowSink& sink) override {
    const auto [width, height] = info_.size;
    std::vector<uint8_t> stored((size_t{width} * depth_ + 7) / 8);
    std::vector<Plane> planes = locatePlanes(stored.size());
    std::vector<uint8_t> row(size_t{width} * std::max<size_t>(colors_, 3));
    RowLayout layout = colors_ == 4 ? RowLayout::kInvertedCmyk : RowLayout::kRgb;
    if (sink.keepsLab()) layout = RowLayout::kLab;
    sink.begin(info_.size, info_.isGrey() ? RowLayout::kGrey : layout);
    for (uint32_t y = 0; y < height; ++y) {
      for (size_t channel = 0; channel < colors_; ++channel) {
        if (!readRow(planes[channel], y, stored)) return;
        for (size_t x = 0; x < width; ++x) row[x * colors_ + channel] = levelAt(stored.data(), x);
      }
      if (mode_ == kIndexed) lookUpColors(row);
      if (mode_ == kLab && !sink.keepsLab()) convertLab(row);
      if (info_.hasAlpha && readRow(planes.back(), y, stored)) {
        sink.keepsLab() ? clearTransparentLab(row, stored.data()) : clearTransparent(row, stored.data());
      }
      sink.write(row.data());
    }
  }

 private:
  struct Plane {
    SourceReader reader;
    /// Empty when the rows are not compressed.
    std::vector<uint32_t> packedRowBytes;
  };

  void readHeader(SourceReader& reader) {
    constexpr uint64_t kReservedBytes = 6;
    isLarge_ = reader.u16() == kLargeDocumentVersion;
    reader.skip(kReservedBytes);
    channels_ = reader.u16();
    info_.format = ImageFormat::kPhotoshop;
    info_.size.height = reader.u32();
    info_.size.width = reader.u32();
    info_.bitsPerSample = depth_ = reader.u16();
    mode_ = reader.u16();
    require(depth_ == 1 || depth_ == 8 || depth_ == 16 || depth_ == 32);
    // Three spot channels are taken as cyan, magenta and yellow, which are stored like RGB.
    if (mode_ == kMultichannel) mode_ = channels_ >= 4 ? kCmyk : channels_ == 3 ? kRgb : kGrey;
    info_.model = modelOfMode();
    colors_ = mode_ == kCmyk ? 4 : mode_ == kRgb || mode_ == kLab ? 3 : 1;
    require(channels_ >= colors_);
  }

  ColorModel modelOfMode() const {
    switch (mode_) {
      case kBitmap:
        return ColorModel::kBlackAndWhite;
      case kGrey:
      case kDuotone:
        return ColorModel::kGrey;
      case kIndexed:
        return ColorModel::kPalette;
      case kRgb:
        return ColorModel::kRgb;
      case kCmyk:
        return ColorModel::kCmyk;
      case kLab:
        return ColorModel::kLab;
      default:
        throw Failure{Status::kUnsupported};
    }
  }

  void readResources(SourceReader& reader) {
    constexpr uint64_t kSmallestResource = 12;
    constexpr double kFixedOne = 65536;
    const uint32_t length = reader.u32();
    const uint64_t end = reader.position() + length;
    while (reader.position() + kSmallestResource <= end) {
      reader.skip(sizeof(uint32_t));
      const uint16_t id = reader.u16();
      reader.skip(reader.u8() | 1U);
      const uint64_t size = reader.u32();
      const uint64_t start = reader.position();
      if (start + size > end) break;
      if (id == kExif) info_.orientation = readExifLayout(reader.block(size)).orientation;
      if (id == kIccProfile) {
        profileAt_ = start;
        profileBytes_ = size;
      }
      if (id == kResolution) {
        info_.horizontalResolution = reader.u32() / kFixedOne;
        reader.skip(sizeof(uint32_t));
        info_.verticalResolution = reader.u32() / kFixedOne;
      }
      reader.seek(start + size + size % 2);
    }
    reader.seek(end);
  }

  std::vector<Plane> locatePlanes(uint64_t rowBytes) const {
    SourceReader reader(source_, std::endian::big, pixelsAt_);
    const uint16_t compression = reader.u16();
    require(compression == kRaw || compression == kPackBits, Status::kUnsupported);
    const uint64_t height = info_.size.height;
    uint64_t position = reader.position();
    if (compression == kPackBits) requireDataFor(info_.size, source_, kMostBitsPerPackedByte / depth_);
    if (compression == kPackBits) position += height * channels_ * (isLarge_ ? 4 : 2);
    std::vector<Plane> planes;
    for (size_t channel = 0; channel < colors_ + info_.hasAlpha; ++channel) {
      planes.push_back({SourceReader(source_, std::endian::big, position), {}});
      for (uint64_t y = 0; y < height; ++y) {
        if (compression == kRaw) {
          position += rowBytes;
        } else {
          position += planes.back().packedRowBytes.emplace_back(isLarge_ ? reader.u32() : reader.u16());
        }
      }
    }
    return planes;
  }

  static bool readRow(Plane& plane, uint32_t y, std::span<uint8_t> row) {
    const bool packed = !plane.packedRowBytes.empty();
    const uint64_t count = packed ? plane.packedRowBytes[y] : row.size();
    if (count == 0 || count > plane.reader.remaining()) return false;
    if (packed) {
      unpackBits(plane.reader.block(count), row);
    } else {
      plane.reader.read(row);
    }
    return true;
  }

  uint8_t levelAt(const uint8_t* row, size_t x) const {
    if (depth_ == 1) return packedSample(row, x, 1) != 0 ? 0 : 255;
    if (depth_ == 32) return linearToSrgb(std::bit_cast<float>(packedSample(row, x, 32)));
    return row[x * (depth_ / 8)];
  }

  /// Photoshop has laid the picture over white already, which this leaves as it is; other writers have not.
  void clearTransparent(std::span<uint8_t> row, const uint8_t* alpha) const {
    for (size_t x = 0; x < info_.size.width; ++x) {
      const uint8_t paper = 255 - levelAt(alpha, x);
      for (uint8_t& level : row.subspan(x * colors_, colors_)) level = std::max(level, paper);
    }
  }

  /// No sample lies further from white than its pixel is opaque.
  void clearTransparentLab(std::span<uint8_t> row, const uint8_t* alpha) const {
    for (size_t at = 0; at < row.size(); ++at) {
      const int white = kLabWhite[at % colors_];
      const int reach = white * levelAt(alpha, at / colors_) / 255;
      row[at] = static_cast<uint8_t>(std::clamp<int>(row[at], white - reach, white + reach));
    }
  }

  /// From the right, since each index grows to three bytes in the same row.
  void lookUpColors(std::span<uint8_t> row) const {
    for (size_t x = info_.size.width; x-- > 0;) {
      const size_t index = row[x];
      for (size_t c = 0; c < 3; ++c) row[x * 3 + c] = palette_[c * kPaletteEntries + index];
    }
  }

  static void convertLab(std::span<uint8_t> row) {
    for (size_t at = 0; at < row.size(); at += 3) {
      std::ranges::copy(labToSrgb(row[at] * 100.0 / 255, row[at + 1] - 128, row[at + 2] - 128), &row[at]);
    }
  }

  ByteSource& source_;
  bool isLarge_ = false;
  uint16_t mode_ = kRgb;
  uint16_t depth_ = 0;
  size_t channels_ = 0;
  size_t colors_ = 0;
  std::vector<uint8_t> palette_;
  uint64_t profileAt_ = 0;
  uint64_t profileBytes_ = 0;
  uint64_t pixelsAt_ = 0;
};

}  // namespace

std::unique_ptr<Importer> openPhotoshop(ByteSource& source, const FileHead& head) {
  return startsWith(head, "8BPS") ? std::make_unique<PhotoshopImporter>(source) : nullptr;
}

}  // namespace media
