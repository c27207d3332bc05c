/*
 * Turns the bitmap records of a PICT file into RGBA rows for a sink. The constructor settles
 * depth, packing and alpha from the header, and these decide how each row is measured, unpacked
 * and coloured. The reader is shared with the caller, who reads what lies between header and rows
 * and then calls decode or skipRows. Both go through every stored row, even those outside the
 * wanted part, so that the next operation is found.
 */
#include "platform/media/importers/pict_bitmap.h"

#include "platform/media/importers/failure.h"

namespace media {

PictRect PictRect::read(SourceReader& reader) {
  std::array<int16_t, 4> edges{};
  // Edges are signed, so 0xFFFF is -1, and the file puts top before left and bottom before right.
  for (int16_t& edge : edges) edge = static_cast<int16_t>(reader.u16());
  const auto [top, left, bottom, right] = edges;
  return between(left, top, right, bottom);
}

PictRect PictRect::between(int64_t left, int64_t top, int64_t right, int64_t bottom) {
  // An empty result also loses its position and lies at 0, 0. Rectangles that do not overlap end
  // here when within() crosses their edges.
  if (right <= left || bottom <= top) return {};
  return {left, top, {static_cast<uint32_t>(right - left), static_cast<uint32_t>(bottom - top)}};
}

PictRect PictRect::within(const PictRect& other) const {
  return between(std::max(left, other.left), std::max(top, other.top), std::min(right(), other.right()),
                 std::min(bottom(), other.bottom()));
}

PictBitmap::PictBitmap(SourceReader& reader, Storage storage)
    : packing_(storage == Storage::kPlain ? Packing::kNone : Packing::kRuns) {
  constexpr uint16_t kHasColors = 0x8000;
  constexpr uint32_t kShortestPackedRow = 8;
  constexpr uint64_t kAddressBytes = 4;
  const bool isDirect = storage == Storage::kDirect;
  if (isDirect) reader.skip(kAddressBytes);
  const uint16_t rowWord = reader.u16();
  rowBytes_ = rowWord & (kHasColors - 1);
  bounds_ = PictRect::read(reader);
  // Without the flag the defaults stand: one bit per pixel, with index 0 white.
  if (isDirect || (rowWord & kHasColors)) {
    readPixelFormat(reader);
    if (!isDirect) readColorTable(reader);
  }
  // Rows this short are stored without runs or a length, whatever the pack type says. This must
  // follow readPixelFormat, which sets packing_, and precede hasAlpha_, which depends on it.
  if (rowBytes_ < kShortestPackedRow) packing_ = Packing::kNone;
  hasAlpha_ = depth_ == 32 && components_ == 4 && packing_ != Packing::kWithoutPadByte;
  require(std::has_single_bit(depth_) && depth_ <= 32 && (depth_ > 8) == isDirect, Status::kUnsupported);
  // Keeps the lookups of colorAt inside the row: 100 pixels of 32 bits need 3200 bits, so
  // rowBytes_ must be at least 400.
  require(uint64_t{bounds_.size.width} * depth_ <= rowBytes_ * 8);
}

void PictBitmap::readPixelFormat(SourceReader& reader) {
  enum PackType : uint16_t { kUnpacked = 1, kDropPadByte = 2 };
  constexpr uint64_t kPackSizeToPixelTypeBytes = 14;
  constexpr uint64_t kComponentSizeToEndBytes = 14;
  reader.skip(sizeof(uint16_t));
  const uint16_t packType = reader.u16();
  reader.skip(kPackSizeToPixelTypeBytes);
  depth_ = reader.u16();
  components_ = reader.u16();
  reader.skip(kComponentSizeToEndBytes);
  if (depth_ > 8 && packType == kUnpacked) packing_ = Packing::kNone;
  if (depth_ == 32 && packType == kDropPadByte) packing_ = Packing::kWithoutPadByte;
}

void PictBitmap::readColorTable(SourceReader& reader) {
  constexpr uint16_t kInOrder = 0x8000;
  reader.skip(sizeof(uint32_t));
  const bool inOrder = reader.u16() & kInOrder;
  // The file states the last index, so 255 means 256 entries, and 65535 wraps to none.
  const uint16_t count = reader.u16() + 1;
  for (size_t entry = 0; entry < count; ++entry) {
    // Read even when the order decides the index, because the levels follow it.
    const size_t stated = reader.u16();
    for (uint8_t& level : palette_[(inOrder ? entry : stated) % palette_.size()]) level = reader.u16() >> 8;
  }
}

// For runs this consumes the length in front of the row, so call it exactly once per row, just
// before the row's bytes.
uint64_t PictBitmap::readStoredLength(SourceReader& reader) const {
  constexpr uint32_t kLongestWithByteCount = 250;
  if (packing_ == Packing::kNone) return rowBytes_;
  if (packing_ == Packing::kWithoutPadByte) return bounds_.size.width * 3;
  return rowBytes_ > kLongestWithByteCount ? reader.u16() : reader.u8();
}

void PictBitmap::skipRows(SourceReader& reader) const {
  for (uint32_t y = 0; y < bounds_.size.height; ++y) reader.skip(readStoredLength(reader));
}

void PictBitmap::decode(SourceReader& reader, const PictRect& part, RowSink& sink) {
  const uint64_t start = reader.position();
  try {
    if (writeRows(reader, part.within(bounds_), sink) || !hasAlpha_) return;
    // Many writers leave an unused alpha channel at zero.
    hasAlpha_ = false;
    reader.seek(start);
    writeRows(reader, part.within(bounds_), sink);
  } catch (const Failure&) {
    // A cut-off file shows the rows that it has.
    if (sink.rowsWritten() == 0) throw;
    // With nothing left, the player stops instead of taking leftover row data for operations.
    reader.skip(reader.remaining());
  }
}

bool PictBitmap::writeRows(SourceReader& reader, const PictRect& part, RowSink& sink) const {
  sink.begin(part.size, RowLayout::kRgba);
  std::vector<uint8_t> row(rowBytes_);
  std::vector<uint8_t> rgba(size_t{part.size.width} * 4);
  bool isVisible = false;
  for (int64_t y = bounds_.top; y < bounds_.bottom(); ++y) {
    const uint64_t length = readStoredLength(reader);
    if (packing_ == Packing::kRuns) {
      unpackBits(reader.block(length), row, depth_ == 16 ? 2 : 1);
    } else {
      reader.read(std::span(row).first(length));
    }
    if (y < part.top || y >= part.bottom()) continue;
    for (size_t x = 0; x < part.size.width; ++x) {
      // The part may start inside the bitmap: with bounds at 10 and the part at 14, x 0 reads
      // column 4.
      const auto color = colorAt(row.data(), x + (part.left - bounds_.left));
      std::ranges::copy(color, &rgba[x * color.size()]);
      isVisible |= color.back() != 0;
    }
    sink.write(rgba.data());
  }
  return isVisible;
}

std::array<uint8_t, 4> PictBitmap::colorAt(const uint8_t* row, size_t x) const {
  constexpr uint8_t kOpaque = 255;
  if (depth_ <= 8) {
    const auto [red, green, blue] = palette_[packedSample(row, x, depth_)];
    return {red, green, blue, kOpaque};
  }
  if (depth_ == 16) {
    const uint32_t pixel = packedSample(row, x, depth_);
    // Widens five bits to eight: 0x7C00 gives 31, 0, 0 and so red 255. The top bit is ignored.
    const auto level = [pixel](int shift) { return static_cast<uint8_t>((pixel >> shift & 31) * 255 / 31); };
    return {level(10), level(5), level(0), kOpaque};
  }
  // A row in runs holds one component after the other. Alpha comes first, where there is room for it.
  const bool isPlanar = packing_ == Packing::kRuns;
  const size_t stored = packing_ == Packing::kNone || (isPlanar && components_ == 4) ? 4 : 3;
  const auto level = [&](size_t component) {
    // For width 100, x 5 and component 2, planar rows read byte 205, and interleaved rows with
    // four stored bytes read byte 22.
    return row[isPlanar ? component * bounds_.size.width + x : x * stored + component];
  };
  // Colours are the last three stored bytes. hasAlpha_ implies four, so level(0) is then alpha and
  // not red.
  return {level(stored - 3), level(stored - 2), level(stored - 1), hasAlpha_ ? level(0) : kOpaque};
}

}  // namespace media
