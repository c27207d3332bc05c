// Reads the flattened picture that follows the layers, and the layers as its further pages.
#include <zlib.h>

#include <numeric>
#include <optional>

#include "platform/media/importers/exif.h"
#include "platform/media/importers/importer.h"
#include "platform/media/importers/samples.h"
#include "platform/media/importers/source_reader.h"

namespace media {
namespace {

// The numbers are those stored in the file's header.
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
// Comparisons rely on the order: kDeflated and above go through zlib, and a value above the last
// is refused.
enum Compression : uint16_t { kRaw = 0, kPackBits = 1, kDeflated = 2, kDeflatedDifferences = 3 };

constexpr uint16_t kLargeDocumentVersion = 2;
constexpr size_t kPaletteEntries = 256;
/// Two packed bytes stand for up to 128.
constexpr uint64_t kMostBitsPerPackedByte = 64 * 8;

/// Unpacks one channel of a layer from its top on.
class Inflater {
 public:
  explicit Inflater(std::vector<uint8_t> packed) : packed_(std::move(packed)) {
    stream_.next_in = packed_.data();
    stream_.avail_in = static_cast<uInt>(packed_.size());
    require(inflateInit(&stream_) == Z_OK, Status::kTooLarge);
  }
  // zlib's state points back at `stream_`, and `stream_` points into `packed_`, so the object must
  // stay where it was made. Plane therefore holds it by pointer.
  Inflater(const Inflater&) = delete;
  Inflater& operator=(const Inflater&) = delete;
  ~Inflater() { inflateEnd(&stream_); }

  // Goes on where the last call ended, so rows have to be asked for in order. False when the
  // stream is damaged or ends before `bytes` is full; an end that falls exactly on the last byte
  // is fine.
  bool read(std::span<uint8_t> bytes) {
    stream_.next_out = bytes.data();
    stream_.avail_out = static_cast<uInt>(bytes.size());
    const int result = inflate(&stream_, Z_SYNC_FLUSH);
    return (result == Z_OK || result == Z_STREAM_END) && stream_.avail_out == 0;
  }

 private:
  std::vector<uint8_t> packed_;
  z_stream stream_{};
};

class PhotoshopImporter final : public Importer {
 public:
  // The sections follow each other, each with its length in front, so even one of no use must be
  // passed to find the next. Layers and pixels are just located here and read on demand.
  explicit PhotoshopImporter(ByteSource& source) : source_(source) {
    SourceReader reader(source, std::endian::big, sizeof(uint32_t));
    readHeader(reader);
    const uint32_t colorDataBytes = reader.u32();
    if (mode_ == kIndexed) {
      palette_ = reader.block(colorDataBytes);
      // Three tables of 256 bytes make 768. With 8 bits a sample no index can reach past them,
      // which lookUpColors() relies on.
      require(palette_.size() >= 3 * kPaletteEntries && depth_ == 8);
    } else {
      reader.skip(colorDataBytes);
    }
    readResources(reader);
    const uint64_t layerBytes = length(reader);
    // Keeps `pixelsAt_` inside the file.
    require(layerBytes <= reader.remaining());
    layersAt_ = reader.position();
    pixelsAt_ = layersAt_ + layerBytes;
    if (channels_ > colors_ && layerBytes != 0) {
      // A negative count of layers says that the first extra channel is the transparency.
      reader.skip(isLarge_ ? sizeof(uint64_t) : sizeof(uint32_t));
      // For example, 0xFFFE is -2: two layers, and a transparency channel in the flattened
      // picture.
      info_.hasAlpha = static_cast<int16_t>(reader.u16()) < 0;
    }
  }

  // The constructor notes just the place. Without a profile the size is 0 and so is the result.
  std::vector<uint8_t> iccProfile() override {
    return SourceReader(source_, std::endian::big, profileAt_).block(profileBytes_);
  }

  /// A picture of one layer shows nothing else.
  uint32_t pageCount() override { return layers().size() < 2 ? 1 : static_cast<uint32_t>(layers().size()) + 1; }

  void selectPage(uint32_t page) override {
    require(page < pageCount());
    page_ = page;
  }

  void decode(RowSink& sink) override {
    // Page 0 is the flattened picture, so page 1 is the first of layers(), the bottom one.
    if (page_ != 0) return decodeLayer(layers()[page_ - 1], sink);
    const auto [width, height] = info_.size;
    std::vector<uint8_t> stored(bytesOfRow(width));
    std::vector<Plane> planes = locatePlanes(stored.size());
    // At least three levels a pixel, since lookUpColors() widens one index to three in place.
    std::vector<uint8_t> row(size_t{width} * std::max<size_t>(colors_, 3));
    begin(sink);
    for (uint32_t y = 0; y < height; ++y) {
      for (size_t channel = 0; channel < colors_; ++channel) {
        if (!readRow(planes[channel], y, stored)) {
          // Without the first channel there is nothing to show, and the picture ends here. A later
          // one can be replaced, and standIn() needs `stored` as the channel before has left it.
          if (channel == 0) return;
          sink.noteMissingData();
          standIn(stored);
        }
        // Interleaves the planes: with three colours, the second channel of pixel 2 goes to
        // row[7].
        for (size_t x = 0; x < width; ++x) row[x * colors_ + channel] = levelAt(stored.data(), x);
      }
      if (mode_ == kIndexed) lookUpColors(row);
      // Comes before the transparency is applied, which then works on levels of the kind that the
      // sink gets.
      if (mode_ == kLab && !sink.keepsLab()) convertLab(row);
      // locatePlanes() puts the transparency behind the colours. If its row is missing, the
      // colours stay as they are.
      if (info_.hasAlpha && !readRow(planes.back(), y, stored)) {
        sink.noteMissingData();
      } else if (info_.hasAlpha) {
        sink.keepsLab() ? clearTransparentLab(row, stored.data()) : clearTransparent(row, stored.data());
      }
      sink.write(row.data());
    }
  }

 private:
  // One channel on its way through the rows. Its own reader lets the channels advance side by side
  // although they lie one after another in the file.
  struct Plane {
    SourceReader reader;
    /// Empty when the rows are not compressed.
    std::vector<uint32_t> packedRowBytes{};
    std::unique_ptr<Inflater> inflater{};
    bool holdsDifferences = false;
  };

  struct Layer {
    // The colours have the ids from 0 on.
    static constexpr int16_t kTransparency = -1;

    struct Channel {
      int16_t id;
      uint64_t bytes;
      // Unknown while the records are read; readLayers() fills it in.
      uint64_t at;
    };

    int32_t top = 0;
    int32_t left = 0;
    Size size{};
    std::vector<Channel> channels{};

    // The layer's rows above the canvas: 20 for a top of -20, the whole height if the layer ends
    // above it, 0 for a positive top. The wider type lets the lowest top be negated.
    uint32_t rowsAbove() const { return static_cast<uint32_t>(std::clamp<int64_t>(-int64_t{top}, 0, size.height)); }

    /// The marks of a group have none.
    bool hasPixels() const {
      // A channel of two bytes holds its compression and nothing else.
      const auto isFilled = [](const Channel& channel) { return channel.bytes > sizeof(Compression); };
      return !size.empty() && std::ranges::any_of(channels, isFilled);
    }
  };

  // Eight bytes in a large document, four in any other, with the high half first.
  uint64_t length(SourceReader& reader) const {
    const uint64_t highWord = isLarge_ ? reader.u32() : 0;
    return highWord << 32 | reader.u32();
  }

  /// Those with pixels, from the bottom up. Damage counts as none.
  const std::vector<Layer>& layers() {
    if (!layers_) {
      // A failure is kept as an empty list too, so damaged layers are not read again and again,
      // and the picture has one page.
      auto found = catchFailure([&] { return readLayers(); });
      layers_ = found ? std::move(*found) : std::vector<Layer>();
    }
    return *layers_;
  }

  std::vector<Layer> readLayers() const {
    constexpr uint64_t kBlendingBytes = 12;
    std::vector<Layer> layers;
    SourceReader reader(source_, std::endian::big, layersAt_);
    if (mode_ == kIndexed || layersAt_ == pixelsAt_) return layers;
    // A length of 0 says that the usual place is empty. If findDeepLayers() answers true, the
    // reader stands before the count of layers, just as it does here otherwise.
    if (length(reader) == 0 && !findDeepLayers(reader)) return layers;
    // The sign speaks of transparency, as in the constructor, so the count is the absolute value.
    for (int count = std::abs(static_cast<int16_t>(reader.u16())); count > 0; --count) {
      layers.push_back(readLayer(reader));
      reader.skip(kBlendingBytes);
      reader.skip(reader.u32());
    }
    uint64_t at = reader.position();
    for (Layer& layer : layers) {
      // The data of the channels follow the last record in the same order. From 1000 on, channels
      // of 50 and 30 bytes lie at 1000 and 1050, and the next at 1080.
      for (Layer::Channel& channel : layer.channels) at = (channel.at = at) + channel.bytes;
    }
    require(at <= pixelsAt_);
    // Must wait until the places are known, since a layer without pixels may still take up bytes
    // before the next one.
    std::erase_if(layers, [](const Layer& layer) { return !layer.hasPixels(); });
    return layers;
  }

  /// With 16 or 32 bits a sample the layers lie in one of the blocks that follow their usual place.
  bool findDeepLayers(SourceReader& reader) const {
    // The size of these blocks has eight bytes in a large document, that of the others four. A
    // wrong width would lose the way to the blocks after it.
    constexpr std::string_view kWithLongSizes[] = {"LMsk", "Lr16", "Lr32", "Layr", "Mt16", "Mt32", "Mtrn",
                                                   "Alph", "FMsk", "lnk2", "FEid", "FXid", "PxSD"};
    constexpr uint64_t kBlockHead = 12;
    constexpr uint64_t kAlignment = 4;
    // Passes the section of the common mask, which has a length of its own.
    reader.skip(reader.u32());
    while (reader.position() + kBlockHead <= pixelsAt_) {
      std::array<char, 8> head{};
      for (char& letter : head) letter = static_cast<char>(reader.u8());
      const std::string_view signature(head.data(), 4);
      const std::string_view key(head.data() + 4, 4);
      if (signature != "8BIM" && signature != "8B64") return false;
      const uint64_t size = std::ranges::count(kWithLongSizes, key) != 0 ? length(reader) : reader.u32();
      // Leaves the reader at the content, which begins with the count of layers.
      if (key == "Lr16" || key == "Lr32") return size != 0;
      require(size <= reader.remaining());
      // Blocks are padded to a multiple of four: a size of 5 skips 8.
      reader.skip((size + kAlignment - 1) / kAlignment * kAlignment);
    }
    return false;
  }

  Layer readLayer(SourceReader& reader) const {
    constexpr int64_t kMostPixels = 300'000;
    constexpr uint16_t kMostChannels = 64;
    const auto coordinate = [&] { return static_cast<int32_t>(reader.u32()); };
    // Braces evaluate from left to right, so the top is read before the left. Bottom and right
    // follow in the file, which is why the height is computed first below.
    Layer layer{.top = coordinate(), .left = coordinate()};
    // In 64 bits, so that the difference of two extreme coordinates can't overflow before it is
    // checked.
    const int64_t height = int64_t{coordinate()} - layer.top;
    const int64_t width = int64_t{coordinate()} - layer.left;
    require(width >= 0 && width <= kMostPixels && height >= 0 && height <= kMostPixels);
    layer.size = {static_cast<uint32_t>(width), static_cast<uint32_t>(height)};
    const uint16_t channels = reader.u16();
    require(channels <= kMostChannels);
    for (uint16_t index = 0; index < channels; ++index) {
      const auto id = static_cast<int16_t>(reader.u16());
      layer.channels.push_back({id, length(reader), 0});
    }
    return layer;
  }

  /// From the first row on the canvas on. Nothing without that channel.
  std::optional<Plane> planeOf(const Layer& layer, int16_t id) const {
    const auto channel = std::ranges::find(layer.channels, id, &Layer::Channel::id);
    if (channel == layer.channels.end() || channel->bytes <= sizeof(Compression)) return std::nullopt;
    Plane plane{SourceReader(source_, std::endian::big, channel->at)};
    const uint16_t compression = plane.reader.u16();
    require(compression <= kDeflatedDifferences, Status::kUnsupported);
    // The packed sizes of the rows come before the first row. After this the reader stands at that
    // row.
    for (uint32_t y = 0; compression == kPackBits && y < layer.size.height; ++y) {
      plane.packedRowBytes.push_back(isLarge_ ? plane.reader.u32() : plane.reader.u16());
    }
    if (compression >= kDeflated) {
      plane.inflater = std::make_unique<Inflater>(plane.reader.block(channel->bytes - sizeof(Compression)));
      plane.holdsDifferences = compression == kDeflatedDifferences;
    }
    std::vector<uint8_t> above(bytesOfRow(layer.size.width));
    // readRow() takes whatever row comes next, so those above the canvas are used up here.
    // Deflated ones have to be unpacked for that; their differences can stay, since they start
    // afresh in each row.
    for (uint32_t y = 0; y < layer.rowsAbove(); ++y) {
      if (plane.inflater) {
        plane.inflater->read(above);
      } else {
        plane.reader.skip(compression == kPackBits ? plane.packedRowBytes[y] : above.size());
      }
    }
    return plane;
  }

  /// At its place on the white paper of the whole picture.
  void decodeLayer(const Layer& layer, RowSink& sink) const {
    requireDataFor(info_.size, source_, kMostBitsPerPackedByte / depth_);
    std::optional<Plane> transparency = planeOf(layer, Layer::kTransparency);
    std::vector<std::optional<Plane>> planes;
    for (size_t color = 0; color < colors_; ++color) planes.push_back(planeOf(layer, static_cast<int16_t>(color)));
    std::vector<uint8_t> stored(bytesOfRow(layer.size.width));
    // Opaque unless a transparency channel says otherwise.
    std::vector<uint8_t> cover(layer.size.width, 255);
    std::vector<uint8_t> row(size_t{info_.size.width} * colors_);
    begin(sink);
    for (int64_t y = 0; y < info_.size.height; ++y) {
      // 255 is white for light and for inverted ink, but Lab has a white of its own.
      for (size_t at = 0; at < row.size(); ++at) row[at] = mode_ == kLab ? kLabWhite[at % colors_] : 255;
      // For a layer that begins above the canvas this starts at -top, the first row that planeOf()
      // has not skipped.
      const int64_t line = y - layer.top;
      if (line >= 0 && line < layer.size.height) {
        const auto lineOf = [&](std::optional<Plane>& plane) {
          return plane && readRow(*plane, static_cast<uint32_t>(line), stored);
        };
        // Comes before the colours, because they share `stored`; the opacity has to be copied out
        // of it first.
        if (lineOf(transparency)) {
          for (size_t x = 0; x < cover.size(); ++x) cover[x] = opacityAt(stored.data(), x);
        }
        for (size_t color = 0; color < colors_; ++color) {
          // A colour that is missing leaves the paper as it is.
          if (lineOf(planes[color])) lay(stored, cover, layer.left, std::span(row).subspan(color));
        }
      }
      if (mode_ == kLab && !sink.keepsLab()) convertLab(row);
      sink.write(row.data());
    }
  }

  /// Lays one channel's line over the paper, whose first level of that channel is the first of `paper`.
  void lay(std::span<const uint8_t> stored, std::span<const uint8_t> cover, int64_t left,
           std::span<uint8_t> paper) const {
    const int64_t end = std::min<int64_t>(left + std::ssize(cover), info_.size.width);
    // Cuts the layer at both edges. With a left of -10, the canvas starts at sample 10 of the
    // line.
    for (int64_t x = std::max<int64_t>(left, 0); x < end; ++x) {
      uint8_t& level = paper[x * colors_];
      // Signed arithmetic, as the difference may be negative. Level 55 at opacity 128 over 255
      // gives 255 - 200 * 128 / 255 = 155; opacity 255 gives the level itself.
      level = static_cast<uint8_t>(level + (levelAt(stored.data(), x - left) - level) * cover[x - left] / 255);
    }
  }

  /// The colour planes follow each other, so a file that is cut off lacks the last ones. `stored` holds the row of the
  /// plane before, which serves for a missing light; a missing ink is left out, and a missing tint neutral.
  void standIn(std::span<uint8_t> stored) const {
    constexpr uint8_t kNoInk = 0xFF;
    constexpr uint8_t kNeutral = 0x80;
    if (mode_ == kCmyk) std::ranges::fill(stored, kNoInk);
    // The lightness comes first, and decode() ends without it, so just the two tints get here.
    if (mode_ == kLab) std::ranges::fill(stored, kNeutral);
  }

  void begin(RowSink& sink) const {
    // The file stores 255 for no ink. Palette colours, and Lab that the sink doesn't keep, have
    // become RGB before they are written.
    RowLayout layout = colors_ == 4 ? RowLayout::kInvertedCmyk : RowLayout::kRgb;
    if (sink.keepsLab()) layout = RowLayout::kLab;
    sink.begin(info_.size, info_.isGrey() ? RowLayout::kGrey : layout);
  }

  void readHeader(SourceReader& reader) {
    constexpr uint64_t kReservedBytes = 6;
    // From here on decides how wide lengths and the packed sizes of rows are.
    isLarge_ = reader.u16() == kLargeDocumentVersion;
    reader.skip(kReservedBytes);
    channels_ = reader.u16();
    info_.format = ImageFormat::kPhotoshop;
    // The height comes before the width in the file.
    info_.size.height = reader.u32();
    info_.size.width = reader.u32();
    info_.bitsPerSample = depth_ = reader.u16();
    mode_ = reader.u16();
    require(depth_ == 1 || depth_ == 8 || depth_ == 16 || depth_ == 32);
    // Three spot channels are taken as cyan, magenta and yellow, which are stored like RGB.
    if (mode_ == kMultichannel) mode_ = channels_ >= 4 ? kCmyk : channels_ == 3 ? kRgb : kGrey;
    // Throws for an unknown mode. Multichannel has been replaced above, so none of the later
    // choices meets it.
    info_.model = modelOfMode();
    colors_ = mode_ == kCmyk ? 4 : mode_ == kRgb || mode_ == kLab ? 3 : 1;
    // locatePlanes() counts on a plane for each colour.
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
    // The least that a resource takes: 4 bytes of signature, 2 of id, 2 of empty name and 4 of
    // size.
    while (reader.position() + kSmallestResource <= end) {
      reader.skip(sizeof(uint32_t));
      const uint16_t id = reader.u16();
      // The length byte and the name together fill an even number of bytes: a name of 3 skips 3,
      // one of 4 skips 5, an empty one 1.
      reader.skip(reader.u8() | 1U);
      const uint64_t size = reader.u32();
      const uint64_t start = reader.position();
      // A resource that claims more than the section ends the search, not the import.
      if (start + size > end) break;
      if (id == kExif) info_.orientation = readExifLayout(reader.block(size)).orientation;
      if (id == kIccProfile) {
        profileAt_ = start;
        profileBytes_ = size;
      }
      if (id == kResolution) {
        // Fixed point with 16 bits after the point: 300 pixels per inch are stored as 19,660,800.
        // The four bytes skipped next hold units for display.
        info_.horizontalResolution = reader.u32() / kFixedOne;
        reader.skip(sizeof(uint32_t));
        info_.verticalResolution = reader.u32() / kFixedOne;
      }
      // Counted from the start, so it doesn't matter how much was read above. An odd size has a
      // byte of padding.
      reader.seek(start + size + size % 2);
    }
    // Whatever the loop has met, the layers begin here.
    reader.seek(end);
  }

  std::vector<Plane> locatePlanes(uint64_t rowBytes) const {
    SourceReader reader(source_, std::endian::big, pixelsAt_);
    const uint16_t compression = reader.u16();
    require(compression == kRaw || compression == kPackBits, Status::kUnsupported);
    const uint64_t height = info_.size.height;
    uint64_t position = reader.position();
    if (compression == kPackBits) requireDataFor(info_.size, source_, kMostBitsPerPackedByte / depth_);
    // The table of packed sizes covers the channels that are not shown too: 100 rows of 4 channels
    // with 2 bytes each put the first packed row 800 bytes on.
    if (compression == kPackBits) position += height * channels_ * (isLarge_ ? 4 : 2);
    std::vector<Plane> planes;
    for (size_t channel = 0; channel < colors_ + info_.hasAlpha; ++channel) {
      planes.push_back({SourceReader(source_, std::endian::big, position), {}});
      for (uint64_t y = 0; y < height; ++y) {
        if (compression == kRaw) {
          position += rowBytes;
        } else {
          // `reader` walks through the table while `position` adds up the sizes, so the next plane
          // is found without unpacking anything.
          position += planes.back().packedRowBytes.emplace_back(isLarge_ ? reader.u32() : reader.u16());
        }
      }
    }
    return planes;
  }

  // Rounded up to whole bytes: 10 pixels of one bit take 2.
  size_t bytesOfRow(size_t width) const { return (width * depth_ + 7) / 8; }

  // To be called once for each row, in order, as the data are taken where the last row ended; `y`
  // just picks the packed size. False when the row is not there.
  bool readRow(Plane& plane, uint32_t y, std::span<uint8_t> row) const {
    if (plane.inflater) {
      if (!plane.inflater->read(row)) return false;
      if (plane.holdsDifferences) addDifferences(row);
      return true;
    }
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

  /// Each sample was stored as its difference to the one at its left; of those with 32 bits the highest bytes come
  /// first, then the next ones, and the bytes were subtracted.
  void addDifferences(std::span<uint8_t> row) const {
    if (depth_ == 16) {
      uint32_t sample = 0;
      for (size_t at = 0; at < row.size(); at += 2) {
        // The sum may outgrow 16 bits, but just the low ones are stored: 0x0100 and a difference
        // of 0xFFFF give 0x00FF.
        sample += row[at] << 8 | row[at + 1];
        row[at] = static_cast<uint8_t>(sample >> 8);
        row[at + 1] = static_cast<uint8_t>(sample);
      }
      return;
    }
    // Sums in bytes, which wrap at 256 as the differences did.
    std::partial_sum(row.begin(), row.end(), row.begin());
    if (depth_ != 32) return;
    const std::vector<uint8_t> split(row.begin(), row.end());
    const size_t width = row.size() / 4;
    // Brings the four bytes of a sample together again. With a width of 2, byte 5 comes from 5 % 4
    // * 2 + 5 / 4 = 3, the second byte of the second sample. The copy is needed because places are
    // overwritten before they are read.
    for (size_t at = 0; at < row.size(); ++at) row[at] = split[at % 4 * width + at / 4];
  }

  uint8_t opacityAt(const uint8_t* row, size_t x) const {
    if (depth_ != 32) return levelAt(row, x);
    const auto opacity = std::bit_cast<float>(packedSample(row, x, 32));
    // Opacity is a plain share, without the curve that levelAt() applies to light: 0.5 gives 128.
    // A value that is not a number fails the comparison and gives 0.
    return opacity > 0 ? static_cast<uint8_t>(std::min(opacity, 1.0F) * 255 + 0.5F) : 0;
  }

  uint8_t levelAt(const uint8_t* row, size_t x) const {
    // A set bit is black.
    if (depth_ == 1) return packedSample(row, x, 1) != 0 ? 0 : 255;
    if (depth_ == 32) return linearToSrgb(std::bit_cast<float>(packedSample(row, x, 32)));
    // Samples are big-endian, so with 16 bits this is the high byte, and the low one is dropped.
    return row[x * (depth_ / 8)];
  }

  /// Photoshop has laid the picture over white already, which this leaves as it is; other writers have not.
  void clearTransparent(std::span<uint8_t> row, const uint8_t* alpha) const {
    for (size_t x = 0; x < info_.size.width; ++x) {
      const uint8_t paper = 255 - levelAt(alpha, x);
      // At opacity 100 a level over white is at least 155, so a level of 40 is raised to that and
      // one of 200 stays.
      for (uint8_t& level : row.subspan(x * colors_, colors_)) level = std::max(level, paper);
    }
  }

  /// No sample lies further from white than its pixel is opaque.
  void clearTransparentLab(std::span<uint8_t> row, const uint8_t* alpha) const {
    for (size_t at = 0; at < row.size(); ++at) {
      const int white = kLabWhite[at % colors_];
      // For a white of 128 and an opacity of 51 the reach is 25, so levels stay within 103 and
      // 153. With no opacity just white is left.
      const int reach = white * levelAt(alpha, at / colors_) / 255;
      row[at] = static_cast<uint8_t>(std::clamp<int>(row[at], white - reach, white + reach));
    }
  }

  /// From the right, since each index grows to three bytes in the same row.
  void lookUpColors(std::span<uint8_t> row) const {
    for (size_t x = info_.size.width; x-- > 0;) {
      const size_t index = row[x];
      // The palette holds 256 reds, then the greens, then the blues: index 5 takes the bytes 5,
      // 261 and 517.
      for (size_t c = 0; c < 3; ++c) row[x * 3 + c] = palette_[c * kPaletteEntries + index];
    }
  }

  static void convertLab(std::span<uint8_t> row) {
    for (size_t at = 0; at < row.size(); at += 3) {
      // Lightness 0 to 255 becomes 0 to 100, and 128 is the zero of the tints. The three levels
      // are read before the result replaces them.
      std::ranges::copy(labToSrgb(row[at] * 100.0 / 255, row[at + 1] - 128, row[at + 2] - 128), &row[at]);
    }
  }

  ByteSource& source_;
  bool isLarge_ = false;
  uint16_t mode_ = kRgb;
  uint16_t depth_ = 0;
  // As stored, with transparency and spot channels; `colors_` counts those that make up the
  // colour.
  size_t channels_ = 0;
  size_t colors_ = 0;
  std::vector<uint8_t> palette_;
  uint64_t profileAt_ = 0;
  uint64_t profileBytes_ = 0;
  // Behind the length of the section. Equal to `pixelsAt_` when there are no layers.
  uint64_t layersAt_ = 0;
  uint64_t pixelsAt_ = 0;
  uint32_t page_ = 0;
  // Unset until layers() is first asked, so describing the picture doesn't read them.
  std::optional<std::vector<Layer>> layers_;
};

}  // namespace

std::unique_ptr<Importer> openPhotoshop(ByteSource& source, const FileHead& head) {
  return startsWith(head, "8BPS") ? std::make_unique<PhotoshopImporter>(source) : nullptr;
}

}  // namespace media
