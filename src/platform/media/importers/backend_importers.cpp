// GIF, SGI and Targa. Their headers are read here, so that describing a file loads nothing;
// FFmpeg decodes the pixels.
#include <optional>

#include "platform/media/backend.h"
#include "platform/media/importers/importer.h"
#include "platform/media/importers/source_reader.h"

namespace media {
namespace {

using namespace std::string_view_literals;

/// As much of a GIF as is read. The first frame of even the longest animation lies within it.
constexpr uint64_t kPrefixBytes = 64 << 20;

class BackendImporter final : public Importer {
 public:
  BackendImporter(ByteSource& source, const ImageInfo& info) : source_(source) { info_ = info; }

  void decode(RowSink& sink) override { decodeWithBackend(info_, source_, sink); }

 private:
  ByteSource& source_;
};

/// Every frame of an animation is a page, with what it shows of the frames before.
class GifImporter final : public Importer {
 public:
  explicit GifImporter(ByteSource& source) : source_(source) {
    constexpr uint64_t kSizeField = 6;
    SourceReader reader(source, std::endian::little, kSizeField);
    info_ = {.format = ImageFormat::kGif, .model = ColorModel::kPalette};
    info_.size = {reader.u16(), reader.u16()};
    const uint8_t flags = reader.u8();
    info_.bitsPerSample = (flags & 7U) + 1;
    reader.skip(sizeof(uint16_t) + colorTableBytes(flags));
    framesAt_ = reader.position();
    info_.hasAlpha = skipExtensions(reader).hasTransparency;
  }

  uint32_t pageCount() override { return static_cast<uint32_t>(std::max<size_t>(frameEnds().size(), 1)); }

  void selectPage(uint32_t page) override {
    require(page < pageCount());
    page_ = page;
  }

  void decode(RowSink& sink) override {
    // The first frame may be cut off, and is shown as far as it goes.
    if (page_ == 0) return decodeWithBackend(info_, source_, sink);
    decodeWithBackend(info_, source_, sink, std::span(frameEnds()).first(page_ + 1));
  }

 private:
  struct Extensions {
    bool hasTransparency = false;
    uint8_t next = 0;  ///< The first byte of the block after them.
  };

  static uint64_t colorTableBytes(uint8_t flags) {
    constexpr uint8_t kHasColorTable = 0x80;
    return flags & kHasColorTable ? uint64_t{6} << (flags & 7U) : 0;
  }

  static void skipBlocks(SourceReader& reader) {
    for (uint8_t length = reader.u8(); length != 0; length = reader.u8()) reader.skip(length);
  }

  static Extensions skipExtensions(SourceReader& reader) {
    constexpr uint8_t kExtension = 0x21;
    constexpr uint8_t kGraphicControl = 0xF9;
    Extensions found;
    while ((found.next = reader.u8()) == kExtension) {
      const uint8_t label = reader.u8();
      const uint64_t start = reader.position();
      reader.skip(1);
      if (label == kGraphicControl) found.hasTransparency = (reader.u8() & 1) != 0;
      reader.seek(start);
      skipBlocks(reader);
    }
    return found;
  }

  /// Of the whole frames. There are no more than can be drawn in a sensible time, since each needs all before it.
  const std::vector<uint64_t>& frameEnds() {
    constexpr uint64_t kMostPixels = uint64_t{1} << 32;
    if (frameEnds_) return *frameEnds_;
    frameEnds_.emplace();
    static_cast<void>(catchFailure([&] {
      SourceReader reader(source_, std::endian::little, framesAt_);
      while ((frameEnds_->size() + 1) * info_.size.area() <= kMostPixels && skipFrame(reader)) {
        require(reader.position() <= std::min(source_.size(), kPrefixBytes));
        frameEnds_->push_back(reader.position());
      }
      return true;
    }));
    return *frameEnds_;
  }

  static bool skipFrame(SourceReader& reader) {
    constexpr uint8_t kImage = 0x2C;
    constexpr uint64_t kPlaceBytes = 8;
    if (skipExtensions(reader).next != kImage) return false;
    reader.skip(kPlaceBytes);
    const uint8_t flags = reader.u8();
    reader.skip(colorTableBytes(flags) + 1);
    skipBlocks(reader);
    return true;
  }

  ByteSource& source_;
  uint64_t framesAt_ = 0;
  uint32_t page_ = 0;
  std::optional<std::vector<uint64_t>> frameEnds_;
};

}  // namespace

void decodeWithBackend(const ImageInfo& info, ByteSource& source, RowSink& sink, std::span<const uint64_t> frameEnds) {
  constexpr uint64_t kMostPixelsPerByte = 4096;
  requireDataFor(info.size, source, kMostPixelsPerByte);
  const Backend* backend = loadBackend();
  require(backend != nullptr, Status::kUnavailable);
  const uint64_t whole = info.format == ImageFormat::kGif ? std::min(source.size(), kPrefixBytes) : source.size();
  const uint64_t count = frameEnds.empty() ? whole : frameEnds.back();
  const auto earlier = frameEnds.first(frameEnds.empty() ? 0 : frameEnds.size() - 1);
  backend->decodeStill(info, SourceReader(source, std::endian::big).block(count), earlier, sink);
}

std::unique_ptr<Importer> openGif(ByteSource& source, const FileHead& head) {
  const bool isGif = startsWith(head, "GIF87a") || startsWith(head, "GIF89a");
  return isGif ? std::make_unique<GifImporter>(source) : nullptr;
}

std::unique_ptr<Importer> openSgi(ByteSource& source, const FileHead& head) {
  constexpr uint64_t kSampleBytesField = 3;
  if (!startsWith(head, "\x01\xDA\x00"sv) && !startsWith(head, "\x01\xDA\x01")) return nullptr;
  SourceReader reader(source, std::endian::big, kSampleBytesField);
  ImageInfo info{.format = ImageFormat::kSgi, .bitsPerSample = reader.u8() * 8U};
  reader.skip(sizeof(uint16_t));
  info.size = {reader.u16(), reader.u16()};
  const uint16_t channels = reader.u16();
  if (channels < 3) info.model = ColorModel::kGrey;
  info.hasAlpha = channels == 2 || channels == 4;
  return std::make_unique<BackendImporter>(source, info);
}

std::unique_ptr<Importer> openTarga(ByteSource& source, const FileHead& head) {
  enum Field { kHasMap = 1, kType = 2, kMapDepth = 7, kWidth = 12, kDepth = 16, kDescriptor = 17, kEnd = 18 };
  enum Type { kMapped = 1, kTrueColor = 2, kGrey = 3, kRunLength = 8 };
  constexpr uint8_t kAlphaBits = 0x0F;
  const auto isDepth = [](uint8_t bits) { return bits == 15 || (bits >= 8 && bits <= 32 && bits % 8 == 0); };
  const int type = head[kType] & ~kRunLength;
  const bool mapFits = head[kHasMap] == 1 ? isDepth(head[kMapDepth]) : head[kHasMap] == 0 && type != kMapped;
  if (source.size() <= kEnd || type < kMapped || type > kGrey || !mapFits || !isDepth(head[kDepth])) return nullptr;

  SourceReader reader(source, std::endian::little, kWidth);
  ImageInfo info{.format = ImageFormat::kTarga, .size = {reader.u16(), reader.u16()}};
  if (info.size.empty()) return nullptr;
  if (type == kMapped) info.model = ColorModel::kPalette;
  if (type == kGrey) info.model = ColorModel::kGrey;
  info.hasAlpha = head[kDepth] == (type == kGrey ? 16 : 32) && (head[kDescriptor] & kAlphaBits) != 0;
  return std::make_unique<BackendImporter>(source, info);
}

}  // namespace media
