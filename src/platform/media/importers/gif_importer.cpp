// Reads GIF files. Every frame of an animation is a page, with what it shows of the frames before. The headers are read
// here, so that describing a file loads nothing; FFmpeg decodes the pixels of one frame at a time.
#include <optional>

#include "platform/media/backend.h"
#include "platform/media/importers/decoding_room.h"
#include "platform/media/importers/importer.h"
#include "platform/media/importers/samples.h"
#include "platform/media/importers/source_reader.h"

namespace media {
namespace {

/// What becomes of a frame's place before the next one is drawn.
enum class Disposal : uint8_t { kUnspecified, kKeep, kClear, kRestore };

/// What the blocks before a frame say about it.
struct Control {
  Disposal disposal = Disposal::kUnspecified;
  bool hasTransparency = false;
  uint8_t transparentColor = 0;
  uint8_t nextBlock = 0;  ///< The first byte of the block that follows them.
};

struct Frame {
  Control control;
  uint32_t left = 0;
  uint32_t top = 0;
  Size size{};
  uint64_t flagsAt = 0;  ///< Where the rest of its header begins, followed by its pixels.
  uint64_t end = 0;
};

uint64_t colorTableBytes(uint8_t flags) {
  constexpr uint8_t kHasColorTable = 0x80;
  return flags & kHasColorTable ? uint64_t{6} << (flags & 7U) : 0;
}

uint64_t endOfBlocks(SourceReader& reader) {
  for (uint8_t length = reader.u8(); length != 0; length = reader.u8()) reader.skip(length);
  return reader.position();
}

Control readControl(SourceReader& reader) {
  constexpr uint8_t kExtension = 0x21;
  constexpr uint8_t kGraphicControl = 0xF9;
  Control control;
  while ((control.nextBlock = reader.u8()) == kExtension) {
    const uint8_t label = reader.u8();
    const uint64_t start = reader.position();
    if (label == kGraphicControl) {
      reader.skip(1);
      const uint8_t flags = reader.u8();
      reader.skip(sizeof(uint16_t));
      control.disposal = static_cast<Disposal>(flags >> 2 & 7U);
      control.hasTransparency = (flags & 1U) != 0;
      control.transparentColor = reader.u8();
    }
    reader.seek(start);
    endOfBlocks(reader);
  }
  return control;
}

/// Reads codes of a changing number of bits, through the blocks of a frame's data.
class CodeReader {
 public:
  explicit CodeReader(SourceReader& reader) : reader_(reader) {}

  uint32_t next(unsigned bits) {
    for (; held_ < bits; held_ += 8) window_ |= uint32_t{nextByte()} << held_;
    const uint32_t code = window_ & ((1U << bits) - 1);
    window_ >>= bits;
    held_ -= bits;
    return code;
  }

 private:
  uint8_t nextByte() {
    if (left_ == 0) left_ = reader_.u8();
    require(left_-- != 0);
    return reader_.u8();
  }

  SourceReader& reader_;
  uint32_t window_ = 0;
  unsigned held_ = 0;
  uint8_t left_ = 0;
};

/// Fails when the data, at which the reader stands, end without an end code before they have given all pixels. Follows
/// only how many pixels each code stands for.
void requireAllPixels(SourceReader& reader, uint64_t missing) {
  constexpr unsigned kMostBits = 12;
  const unsigned colorBits = reader.u8();
  require(colorBits > 0 && colorBits < kMostBits);
  const uint32_t clear = 1U << colorBits;
  const uint32_t end = clear + 1;
  std::array<uint32_t, 1U << kMostBits> pixelsOf{};
  std::fill_n(pixelsOf.begin(), clear, 1U);

  CodeReader codes(reader);
  uint32_t known = end + 1;
  unsigned bits = colorBits + 1;
  uint32_t last = 0;
  for (uint32_t code = codes.next(bits); code != end; code = codes.next(bits)) {
    if (code == clear) {
      known = end + 1;
      bits = colorBits + 1;
      last = 0;
      continue;
    }
    if (last != 0 && known < pixelsOf.size()) {
      pixelsOf[known++] = last + 1;
      if (known == 1U << bits && bits < kMostBits) ++bits;
    }
    require(code < known);
    last = pixelsOf[code];
    if (last >= missing) return;
    missing -= last;
  }
}

constexpr PaletteEntry kPaper{255, 255, 255};

/// The frames drawn so far.
class Canvas {
 public:
  Canvas(Size size, const PaletteEntry& background) : room_(size.area() * kChannels), picture_{size, kChannels, {}} {
    require(size.area() * kChannels <= kMaxBlockBytes, Status::kTooLarge);
    picture_.pixels.resize(size.area() * kChannels);
    for (size_t at = 0; at < picture_.pixels.size(); ++at) picture_.pixels[at] = background[at % kChannels];
  }

  /// `row` is row `y` of the frame, each pixel as blue, green, red and opacity.
  void lay(const Frame& frame, uint32_t y, const uint8_t* row) {
    const std::span<uint8_t> place = placeOf(frame, y);
    for (size_t at = 0; at < place.size(); at += kChannels, row += 4) {
      if (row[3] == 0) continue;
      place[at] = row[2];
      place[at + 1] = row[1];
      place[at + 2] = row[0];
    }
  }

  void clear(const Frame& frame) {
    for (uint32_t y = 0; y < frame.size.height; ++y) std::ranges::fill(placeOf(frame, y), kPaper[0]);
  }

  void write(RowSink& sink) const {
    sink.begin(picture_.size, RowLayout::kRgb);
    for (uint32_t y = 0; y < picture_.size.height; ++y) sink.write(picture_.row(y));
  }

 private:
  static constexpr uint32_t kChannels = 3;

  /// Where the part of that row lies that is on the canvas.
  std::span<uint8_t> placeOf(const Frame& frame, uint32_t y) {
    const auto [width, height] = picture_.size;
    if (frame.left >= width || frame.top + y >= height) return {};
    const size_t columns = std::min(frame.size.width, width - frame.left);
    return {picture_.row(frame.top + y) + size_t{frame.left} * kChannels, columns * kChannels};
  }

  const DecodingRoom room_;
  Picture picture_;
};

class GifImporter final : public Importer {
 public:
  explicit GifImporter(ByteSource& source) : source_(source) {
    SourceReader reader(source, std::endian::little, kSizeAt);
    info_ = {.format = ImageFormat::kGif, .model = ColorModel::kPalette};
    info_.size = {reader.u16(), reader.u16()};
    const uint8_t flags = reader.u8();
    info_.bitsPerSample = (flags & 7U) + 1;
    reader.skip(sizeof(uint16_t) + colorTableBytes(flags));
    framesAt_ = reader.position();
    info_.hasAlpha = readControl(reader).hasTransparency;
  }

  uint32_t pageCount() override { return static_cast<uint32_t>(std::max<size_t>(frames().size(), 1)); }

  void selectPage(uint32_t page) override {
    require(page < pageCount());
    page_ = page;
  }

  void decode(RowSink& sink) override {
    requireDataFor(info_.size, source_, kMostPixelsPerBackendByte);
    page_ == 0 ? decodeFirst(sink) : decodeLater(sink);
  }

  /// The decoder fills up a frame that is cut off.
  void requireWhole() override {
    SourceReader reader(source_, std::endian::little, framesAt_);
    const std::optional<Frame> frame = page_ == 0 ? readHeader(reader) : frames()[page_];
    require(frame.has_value());
    reader.seek(frame->flagsAt);
    reader.skip(colorTableBytes(reader.u8()));
    requireAllPixels(reader, frame->size.area());
  }

 private:
  static constexpr uint64_t kSizeAt = 6;
  /// As much as is read of one frame.
  static constexpr uint64_t kMostBytes = 64 << 20;
  /// For what is written before a frame and what the decoder adds after it.
  static constexpr uint64_t kRoomForMore = 256;

  void decodeLater(RowSink& sink) {
    Canvas canvas(info_.size, background());
    for (const Frame& frame : std::span(frames()).first(page_)) {
      const Disposal disposal = frame.control.disposal;
      if (disposal == Disposal::kClear) canvas.clear(frame);
      if (disposal == Disposal::kClear || disposal == Disposal::kRestore) continue;
      // A damaged one hides none of those after it.
      static_cast<void>(catchFailure([&] { return drawFrame(frame, canvas); }));
    }
    drawFrame(frames()[page_], canvas);
    canvas.write(sink);
  }

  /// The whole ones. There are no more than can be drawn in a sensible time, since each needs all before it.
  const std::vector<Frame>& frames() {
    constexpr uint64_t kMostPixels = uint64_t{1} << 32;
    if (frames_) return *frames_;
    frames_.emplace();
    static_cast<void>(catchFailure([&] {
      SourceReader reader(source_, std::endian::little, framesAt_);
      uint64_t pixels = 0;
      while (auto frame = readHeader(reader)) {
        frame->end = endOfBlocks(reader);
        pixels += std::max(frame->size.area(), info_.size.area());
        if (pixels > kMostPixels || frame->end > source_.size()) break;
        frames_->push_back(*frame);
      }
      return true;
    }));
    return *frames_;
  }

  /// It may be cut off, and is then shown as far as it goes.
  void decodeFirst(RowSink& sink) const {
    SourceReader reader(source_, std::endian::little, framesAt_);
    const auto end = catchFailure([&] {
      readHeader(reader);
      return endOfBlocks(reader);
    });
    const uint64_t count = std::min({end ? *end : kMostBytes, kMostBytes, source_.size()});
    requireBackend().decodeStill(info_, SourceReader(source_, std::endian::little).block(count), sink);
  }

  /// What shows around a small first frame, unless that has transparency.
  PaletteEntry background() const {
    constexpr uint64_t kFlagsAt = 10;
    constexpr uint64_t kColorsAt = 13;
    SourceReader reader(source_, std::endian::little, kFlagsAt);
    const uint64_t colorBytes = colorTableBytes(reader.u8());
    const uint64_t at = reader.u8() * std::tuple_size_v<PaletteEntry>;
    if (info_.hasAlpha || at >= colorBytes) return kPaper;
    reader.seek(kColorsAt + at);
    return {reader.u8(), reader.u8(), reader.u8()};
  }

  /// Up to the blocks with the pixels. Nothing at the end of the file.
  static std::optional<Frame> readHeader(SourceReader& reader) {
    constexpr uint8_t kImage = 0x2C;
    Frame frame{.control = readControl(reader)};
    if (frame.control.nextBlock != kImage) return std::nullopt;
    frame.left = reader.u16();
    frame.top = reader.u16();
    frame.size = {reader.u16(), reader.u16()};
    frame.flagsAt = reader.position();
    reader.skip(colorTableBytes(reader.u8()) + 1);
    return frame;
  }

  /// Decodes it as a file of its own, which has the frame's size. Answers the number of rows.
  uint32_t drawFrame(const Frame& frame, Canvas& canvas) const {
    const uint64_t count = std::min(frame.end - frame.flagsAt, kMostBytes);
    requireDataFor(frame.size, count, kMostPixelsPerBackendByte);
    const auto low = [](uint32_t number) { return static_cast<uint8_t>(number); };
    const auto high = [](uint32_t number) { return static_cast<uint8_t>(number >> 8); };
    const auto [width, height] = frame.size;
    const std::array size{low(width), high(width), low(height), high(height)};

    std::vector<uint8_t> file = SourceReader(source_, std::endian::little).block(framesAt_);
    file.reserve(framesAt_ + count + kRoomForMore);
    std::ranges::copy(size, file.begin() + kSizeAt);
    const auto append = [&](const auto& bytes) { file.insert(file.end(), bytes.begin(), bytes.end()); };
    append(std::array<uint8_t, 8>{0x21, 0xF9, 4, frame.control.hasTransparency, 0, 0, frame.control.transparentColor});
    append(std::array<uint8_t, 5>{0x2C});
    append(size);
    append(SourceReader(source_, std::endian::little, frame.flagsAt).block(count));
    uint32_t y = 0;
    requireBackend().decodeGifFrame(std::move(file), [&](const uint8_t* row) { canvas.lay(frame, y++, row); });
    return y;
  }

  ByteSource& source_;
  uint64_t framesAt_ = 0;
  uint32_t page_ = 0;
  std::optional<std::vector<Frame>> frames_;
};

}  // namespace

std::unique_ptr<Importer> openGif(ByteSource& source, const FileHead& head) {
  const bool isGif = startsWith(head, "GIF87a") || startsWith(head, "GIF89a");
  return isGif ? std::make_unique<GifImporter>(source) : nullptr;
}

}  // namespace media
