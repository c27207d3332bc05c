/*
 * Reads Windows bitmaps, both as files and as bare DIBs without the file header. The constructor
 * reads the header, the masks and the palette in this order, since each step leaves the reader
 * where the next begins, and so finds out where the pixels start. decode then takes either the
 * plain rows or the run-length code; both paths go through expand, which fills the shared row_
 * that the sink is given. Rows are passed on in stored order, and the orientation tells which way
 * up they are.
 */
#include "platform/media/importers/bitmap_header.h"
#include "platform/media/importers/bitmap_runs.h"
#include "platform/media/importers/importer.h"
#include "platform/media/importers/samples.h"
#include "platform/media/importers/source_reader.h"

namespace media {
namespace {

using enum bitmap_header::Size;

constexpr uint32_t kFileHeaderBytes = 14;
constexpr uint32_t kPixelOffsetField = 10;
constexpr uint32_t kProfileKindField = 56;
constexpr uint32_t kProfileOffsetField = 112;
constexpr uint32_t kEmbeddedProfile = 0x4D424544;
// The place of the alpha mask in masks_, and so also the number of colour channels before it.
constexpr size_t kAlpha = 3;
/// Of run-length data, in which two bytes stand for up to 255 pixels.
constexpr uint64_t kMostPixelsPerByte = 128;

enum Compression : uint32_t { kNone = 0, kRle8 = 1, kRle4 = 2, kBitFields = 3, kAlphaBitFields = 6 };

// Scales the masked bits to 0..255 without shifting them down, and rounds: 0x4000 under the mask
// 0x7C00 is 16 of 31 and gives 132. A mask in the top byte needs the 64-bit product.
uint8_t maskedLevel(uint32_t pixel, uint32_t mask) {
  if (mask == 0) return 0;
  return static_cast<uint8_t>((uint64_t{pixel & mask} * 255 + mask / 2) / mask);
}

class BmpImporter final : public Importer {
 public:
  /// A bare DIB has its header at 0.
  BmpImporter(ByteSource& source, uint32_t headerAt) : source_(source), headerAt_(headerAt) {
    SourceReader reader(source, std::endian::little, headerAt);
    const uint32_t colorsUsed = readHeader(reader);
    readMasks(reader);
    readPalette(reader, colorsUsed);
    pixelsAt_ = reader.position();
    if (headerAt != 0) {
      reader.seek(kPixelOffsetField);
      // The offset in the file header wins over the end of the palette, unless it points into the
      // headers.
      if (const uint32_t stated = reader.u32(); stated >= headerAt + headerSize_) pixelsAt_ = stated;
    }
  }

  // Only the longest header has these fields. The profile's offset counts from the start of that
  // header, not of the file.
  std::vector<uint8_t> iccProfile() override {
    SourceReader reader(source_, std::endian::little, headerAt_ + kProfileKindField);
    if (headerSize_ != kV5 || reader.u32() != kEmbeddedProfile) return {};
    reader.seek(headerAt_ + kProfileOffsetField);
    const uint64_t offset = reader.u32();
    const uint32_t length = reader.u32();
    reader.seek(headerAt_ + offset);
    return reader.block(length);
  }

  void decode(RowSink& sink) override {
    SourceReader reader(source_, std::endian::little, pixelsAt_);
    const bool isPacked = compression_ == kRle8 || compression_ == kRle4;
    // Checked before the row is allocated, as a few bytes of run-length code can claim a huge
    // picture.
    if (isPacked) requireDataFor(info_.size, source_, kMostPixelsPerByte);
    sink.begin(info_.size, info_.hasAlpha ? RowLayout::kRgba : RowLayout::kRgb);
    row_.resize(size_t{info_.size.width} * (info_.hasAlpha ? 4 : 3));
    if (isPacked) return decodeRuns(reader, sink);

    const uint64_t rowBits = uint64_t{bitCount_} * info_.size.width;
    // Stored rows are filled up to four bytes: 5 pixels of 24 bits take 15 bytes and a stride of
    // 16.
    const uint64_t stride = (rowBits + 31) / 32 * 4;
    std::vector<uint8_t> stored((rowBits + 7) / 8);
    // Stops at the first row that is cut short, so the rows before it are kept. The test asks for
    // the row's own bytes and not for its padding.
    for (uint32_t y = 0; y < info_.size.height && reader.remaining() >= stored.size(); ++y) {
      reader.read(stored);
      reader.skip(stride - stored.size());
      expand(stored.data(), bitCount_);
      sink.write(row_.data());
    }
  }

 private:
  /// Answers the number of colours used.
  uint32_t readHeader(SourceReader& reader) {
    headerSize_ = reader.u32();
    // Every header but the oldest begins alike, however long it is.
    require(headerSize_ == kCore || (headerSize_ >= kShortOs2 && headerSize_ <= kV5));
    // The oldest header has unsigned 16-bit sizes, the others signed 32-bit ones. Held in 64 bits,
    // even the lowest negative height can be made positive below.
    const int64_t width = headerSize_ == kCore ? reader.u16() : static_cast<int32_t>(reader.u32());
    const int64_t height = headerSize_ == kCore ? reader.u16() : static_cast<int32_t>(reader.u32());
    const uint16_t planes = reader.u16();
    bitCount_ = reader.u16();
    require(width > 0 && planes == 1);
    require((std::has_single_bit(bitCount_) && bitCount_ <= 32) || bitCount_ == 24, Status::kUnsupported);
    info_.format = ImageFormat::kBmp;
    info_.size = {static_cast<uint32_t>(width), static_cast<uint32_t>(std::abs(height))};
    // A positive height means that the bottom row is stored first.
    info_.orientation = height > 0 ? Orientation::kFlip : Orientation::kUpright;
    info_.bitsPerSample = bitCount_ == 16 ? 5 : std::min(bitCount_, 8U);

    // A short header lacks its last fields, which then count as 0.
    const auto field = [&] { return reader.position() + 4 <= headerAt_ + headerSize_ ? reader.u32() : 0; };
    compression_ = field();
    // Each run-length code fits one depth only, and masks need pixels of 16 bits or more.
    require(compression_ == kNone || (compression_ == kRle8 && bitCount_ == 8) ||
                (compression_ == kRle4 && bitCount_ == 4) || (hasMasks() && bitCount_ >= 16),
            Status::kUnsupported);
    [[maybe_unused]] const uint32_t imageBytes = field();
    info_.horizontalResolution = fromPixelsPerMetre(field());
    info_.verticalResolution = fromPixelsPerMetre(field());
    return field();
  }

  bool hasMasks() const { return compression_ == kBitFields || compression_ == kAlphaBitFields; }

  /// Leaves the reader at the palette.
  void readMasks(SourceReader& reader) {
    // The layout of 16-bit pixels without masks of their own: five bits a colour and no alpha.
    if (bitCount_ == 16) masks_ = {0x7C00, 0x03E0, 0x001F, 0};
    // The masks begin 40 bytes into the header, whether they are part of a longer one or follow a
    // short one.
    reader.seek(headerAt_ + std::min<uint32_t>(headerSize_, kInfo));
    if (hasMasks()) {
      const size_t count = compression_ == kAlphaBitFields || headerSize_ >= kV3 ? 4 : 3;
      for (size_t index = 0; index < count; ++index) masks_[index] = reader.u32();
    }
    info_.hasAlpha = masks_[kAlpha] != 0;
    // After a 40-byte header three masks end at 52, and the palette starts there. In a 124-byte
    // header they end well inside, so the rest is passed over.
    reader.seek(std::max<uint64_t>(reader.position(), headerAt_ + headerSize_));
  }

  void readPalette(SourceReader& reader, uint32_t colorsUsed) {
    const uint64_t entryBytes = headerSize_ == kCore ? 3 : 4;
    const uint32_t addressable = bitCount_ <= 8 ? 1U << bitCount_ : 0;
    const uint32_t stored = colorsUsed != 0 ? colorsUsed : addressable;
    const uint64_t start = reader.position();
    // A file may state more colours than its pixels can address, or end early. Entries that are
    // not read stay black, and with 256 of them no index of 8 bits can miss.
    const auto count = std::min<uint64_t>({stored, addressable, reader.remaining() / entryBytes});
    for (size_t index = 0; index < count; ++index) {
      reader.seek(start + index * entryBytes);
      reader.read(palette_[index]);
      std::swap(palette_[index][0], palette_[index][2]);
    }
    // Moves on by the stated number, not the one that was read: 300 colours of 4 bytes take 1200
    // bytes, though only 256 are used. Deeper pixels may have a palette too, which is just passed
    // over.
    reader.seek(start + stored * entryBytes);
    if (addressable != 0) info_.model = modelOfPalette(std::span(palette_).first(count));
  }

  // Writes one row as RGB or RGBA into row_, which decode has to size first. Runs pass a depth of
  // 8 for 4-bit pictures as well, because RunCanvas keeps one index in each byte.
  void expand(const uint8_t* in, uint32_t bitCount) {
    uint8_t* out = row_.data();
    const size_t pixelBytes = bitCount / 8;
    for (size_t x = 0; x < info_.size.width; ++x) {
      if (bitCount <= 8) {
        for (const uint8_t level : palette_[packedSample(in, x, bitCount)]) *out++ = level;
      } else if (bitCount >= 24 && !hasMasks()) {
        // Colours are stored as blue, green, red. A fourth byte without masks is ignored.
        for (size_t c = 0; c < 3; ++c) *out++ = in[x * pixelBytes + 2 - c];
      } else {
        uint32_t pixel = 0;
        // Puts the bytes together with the lowest first: 0x00, 0x7C is 0x7C00, full red under the
        // default masks.
        for (size_t byte = 0; byte < pixelBytes; ++byte) pixel |= uint32_t{in[x * pixelBytes + byte]} << (8 * byte);
        for (size_t c = 0; c < kAlpha + info_.hasAlpha; ++c) *out++ = maskedLevel(pixel, masks_[c]);
      }
    }
  }

  /// Collects the rows of run-length data.
  class RunCanvas {
   public:
    RunCanvas(BmpImporter& importer, RowSink& sink)
        : importer_(importer), sink_(sink), indexes_(importer.info_.size.width) {}

    bool isFull() const { return sink_.rowsWritten() >= importer_.info_.size.height; }
    void put(uint8_t index) {
      // Pixels beyond the right edge are dropped; a run does not wrap into the next row.
      if (x_ < indexes_.size()) indexes_[x_++] = index;
    }
    void endLine() {
      endRow();
      x_ = 0;
    }
    void skip(uint8_t columns, uint8_t rows) {
      // The column survives the move to another row, which is why endRow leaves x_ alone and only
      // endLine resets it.
      x_ += columns;
      if (rows == 0) return;
      endRow();
      // The indexes are cleared by now, so this prepares an empty row for the ones that are
      // skipped whole.
      importer_.expand(indexes_.data(), 8);
      while (--rows > 0) sink_.write(importer_.row_.data());
    }
    void endRow() {
      importer_.expand(indexes_.data(), 8);
      sink_.write(importer_.row_.data());
      std::ranges::fill(indexes_, 0);
    }
    bool isRowFull() const { return x_ >= indexes_.size(); }

   private:
    BmpImporter& importer_;
    RowSink& sink_;
    std::vector<uint8_t> indexes_;
    size_t x_ = 0;
  };

  void decodeRuns(SourceReader& reader, RowSink& sink) {
    RunCanvas canvas(*this, sink);
    const bool hasEnded = decodeBitmapRuns(
        bitCount_, [&] { return reader.remaining() >= 2; }, [&] { return reader.u8(); }, canvas);
    // A last row may be complete without an end-of-line code and would be lost otherwise.
    if (canvas.isRowFull()) canvas.endRow();
    // What the code leaves out has the first colour, as what it skips.
    while (hasEnded && !canvas.isFull()) canvas.endRow();
  }

  ByteSource& source_;
  uint32_t headerAt_;
  uint32_t headerSize_ = 0;
  uint32_t bitCount_ = 0;
  uint32_t compression_ = kNone;
  uint64_t pixelsAt_ = 0;
  std::array<uint32_t, 4> masks_{};
  std::array<PaletteEntry, 256> palette_{};
  std::vector<uint8_t> row_;
};

}  // namespace

std::unique_ptr<Importer> openBmp(ByteSource& source, const FileHead& head) {
  constexpr size_t kPlanesField = 12;
  if (startsWith(head, "BM")) return std::make_unique<BmpImporter>(source, kFileHeaderBytes);
  // A bare DIB has no signature, so the header size and the single plane have to agree. Shorter
  // headers are left out; the oldest keeps its planes in another place.
  const bool isBareDib = head[0] >= kInfo && bitmap_header::isSize(head[0]) && (head[1] | head[2] | head[3]) == 0 &&
                         head[kPlanesField] == 1 && head[kPlanesField + 1] == 0;
  return isBareDib ? std::make_unique<BmpImporter>(source, 0) : nullptr;
}

}  // namespace media
