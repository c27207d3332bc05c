// A PICT file is a list of drawing operations. Those that place pixels are carried out, each reduced to its part of the
// target as it is read; lines, shapes and text are passed over.
#include "platform/media/importers/importer.h"
#include "platform/media/importers/pict_bitmap.h"
#include "platform/media/importers/pict_operations.h"

namespace media {
namespace {

using namespace pict;

constexpr double kFixedOne = 65536;
/// Of the pixels read and painted for one file, since a few bytes can paint the whole page again.
constexpr uint64_t kMostPixels = uint64_t{1} << 30;

/// Plays the operations once, onto a white page that shows the frame.
class PictPlayer {
 public:
  PictPlayer(const SourceReader& operations, bool isVersion1, PictRect frame, Size target)
      : reader_(operations), isVersion1_(isVersion1), frame_(frame), page_{target, 3, {}} {}

  Picture play() {
    try {
      // Some writers leave out the last operation.
      while (reader_.remaining() > 1 && step()) {
      }
      require(!reader_.isPastEnd());
    } catch (const Failure&) {
      // What was painted before the damage still counts.
      if (page_.pixels.empty()) throw;
      isWhole_ = false;
    }
    require(!page_.pixels.empty(), Status::kNoPicture);
    return std::move(page_);
  }

  /// Whether play() has painted all that the file promises.
  bool isWhole() const { return isWhole_; }

 private:
  bool step() {
    using enum PictBitmap::Storage;
    if (!isVersion1_) reader_.skip(reader_.position() % 2);
    const uint16_t opcode = isVersion1_ ? reader_.u8() : reader_.u16();
    if (opcode == kEnd) return false;
    if (opcode == kBits || opcode == kBitsInRegion) {
      drawBitmap(kPlain, opcode == kBitsInRegion);
    } else if (opcode == kPackedBits || opcode == kPackedBitsInRegion) {
      drawBitmap(kPacked, opcode == kPackedBitsInRegion);
    } else if (opcode == kDirectBits || opcode == kDirectBitsInRegion) {
      drawBitmap(kDirect, opcode == kDirectBitsInRegion);
    } else if (opcode == kCompressed) {
      drawCompressed();
    } else if (opcode == kOrigin) {
      frame_.left += static_cast<int16_t>(reader_.u16());
      frame_.top += static_cast<int16_t>(reader_.u16());
    } else if (opcode >= kFirstPixelPattern && opcode <= kLastPixelPattern) {
      skipPixelPattern(reader_);
    } else {
      skipOperands(reader_, opcode);
    }
    return true;
  }

  void drawBitmap(PictBitmap::Storage storage, bool hasRegion) {
    constexpr uint64_t kTransferModeBytes = 2;
    PictBitmap bitmap(reader_, storage);
    const PictRect part = PictRect::read(reader_);
    const PictRect destination = PictRect::read(reader_);
    reader_.skip(kTransferModeBytes);
    if (hasRegion) skipShape(reader_);
    // What follows a compressed picture is the notice for programs that cannot show it.
    const bool drawn = !hasCompressed_ &&
                       paint(destination, bitmap.size(), [&](RowSink& sink) { bitmap.decode(reader_, part, sink); });
    if (!drawn) bitmap.skipRows(reader_);
  }

  void drawCompressed() {
    const CompressedPicture found = readCompressedPicture(reader_);
    MemorySource source(found.data);
    FileHead head{};
    source.readAt(0, head);
    const auto jpeg = openJpeg(source, head);
    require(jpeg != nullptr, Status::kUnsupported);
    const Size size = jpeg->info().size;
    paint(found.destination(size), size, [&](RowSink& sink) { jpeg->decode(sink); });
    hasCompressed_ = true;
  }

  /// False, without decoding, when the destination covers no pixel of the page.
  template <class Decode>
  bool paint(const PictRect& destination, Size source, Decode decode) {
    constexpr uint64_t kMostOverhang = 8;
    require(destination.size.width <= frame_.size.width * kMostOverhang &&
                destination.size.height <= frame_.size.height * kMostOverhang,
            Status::kTooLarge);
    const PictRect place = onPage(destination);
    const PictRect visible = place.within({0, 0, page_.size});
    if (visible.size.empty()) return false;
    pixelsSpent_ += source.area() + place.size.area();
    require(pixelsSpent_ <= kMostPixels, Status::kTooLarge);

    RowSink sink(place.size, page_.channels);
    decode(sink);
    isWhole_ &= sink.isWhole();
    const Picture picture = sink.finish();
    page_.pixels.resize(page_.rowBytes() * page_.size.height, 255);
    for (int64_t y = visible.top; y < visible.bottom(); ++y) {
      std::copy_n(picture.row(y - place.top) + (visible.left - place.left) * page_.channels,
                  visible.size.width * page_.channels, page_.row(y) + visible.left * page_.channels);
    }
    return true;
  }

  /// Each edge is rounded by itself, so that the bands of a picture meet.
  PictRect onPage(const PictRect& rect) const {
    const auto x = [&](int64_t at) { return (at - frame_.left) * page_.size.width / frame_.size.width; };
    const auto y = [&](int64_t at) { return (at - frame_.top) * page_.size.height / frame_.size.height; };
    return PictRect::between(x(rect.left), y(rect.top), x(rect.right()), y(rect.bottom()));
  }

  SourceReader reader_;
  const bool isVersion1_;
  PictRect frame_;
  /// Without pixels until something is painted.
  Picture page_;
  bool hasCompressed_ = false;
  bool isWhole_ = true;
  uint64_t pixelsSpent_ = 0;
};

class PictImporter final : public Importer {
 public:
  /// The reader stands behind the version.
  PictImporter(const SourceReader& reader, bool isVersion1, PictRect frame)
      : operations_(reader), isVersion1_(isVersion1), frame_(frame) {
    constexpr uint32_t kExtendedHeader = 0x0C00FFFE;
    if (SourceReader header = reader; !isVersion1 && header.u32() == kExtendedHeader) {
      header.skip(sizeof(uint16_t));
      info_.horizontalResolution = header.u32() / kFixedOne;
      info_.verticalResolution = header.u32() / kFixedOne;
      frame_ = PictRect::read(header);
    }
    info_.format = ImageFormat::kPict;
    info_.size = frame_.size;
  }

  void decode(RowSink& sink) override {
    PictPlayer player(operations_, isVersion1_, frame_, sink.target());
    const Picture page = player.play();
    sink.begin(page.size, RowLayout::kRgb);
    for (size_t y = 0; y < page.size.height; ++y) sink.write(page.row(y));
    if (!player.isWhole()) sink.noteMissingData();
  }

 private:
  const SourceReader operations_;
  const bool isVersion1_;
  PictRect frame_;
};

}  // namespace

std::unique_ptr<Importer> openPict(ByteSource& source, const FileHead&) {
  constexpr uint64_t kApplicationHeaderBytes = 512;
  constexpr uint64_t kLeadBytes = 14;
  for (const uint64_t start : {kApplicationHeaderBytes, uint64_t{0}}) {
    SourceReader reader(source, std::endian::big, start);
    if (reader.remaining() < kLeadBytes) continue;
    reader.skip(sizeof(uint16_t));
    const PictRect frame = PictRect::read(reader);
    const uint16_t version = reader.u16();
    const bool isVersion1 = version == 0x1101;
    const bool isVersion2 = version == 0x0011 && reader.u16() == 0x02FF;
    if (isVersion1 || isVersion2) return std::make_unique<PictImporter>(reader, isVersion1, frame);
  }
  return nullptr;
}

}  // namespace media
