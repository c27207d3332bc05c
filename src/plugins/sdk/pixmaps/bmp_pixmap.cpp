/*
 * Serves the rows of a Windows bitmap as 24-bit colors, or as bare indices when it has no color
 * table. Init validates the header and stream, then loads what copyRow relies on: masks, color
 * table, icon mask and, for run-length data, the expanded rows. copyRow finds the stored row and
 * converts it by table, bit copy, byte reversal or masks. The row buffer belongs to the object and
 * is overwritten by each call that reads from the stream.
 */
#include "plugins/sdk/pixmaps/bmp_pixmap.h"

#include "base/bytes/byte_reader.h"
#include "base/memory/bits.h"
#include "base/pixels/windows_bitmap.h"
#include "base/values/stream_access.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/pixmaps/dib_rle.h"

namespace {

/// A few bytes of run-length data can claim any size.
constexpr uint64_t kMostExpandedBytes = 256 << 20;
constexpr uint64_t kMostColors = 256;
constexpr std::array<uint32_t, 3> kMasks16 = {0x7C00, 0x03E0, 0x001F};
constexpr std::array<uint32_t, 3> kMasks32 = {0xFF0000, 0x00FF00, 0x0000FF};

// Accepts 1, 2, 4, 8, 16, 24 and 32; zero fails because it has no bit set.
bool isKnownDepth(uint32_t bits) { return bits == 24 || (std::has_single_bit(bits) && bits <= 32); }

}  // namespace

uint8_t ExpandMaskedComponent(uint32_t value, uint32_t mask) {
  if (mask == 0) return 0;
  const int bits = std::popcount(mask);
  const uint32_t component = (value & mask) >> std::countr_zero(mask);
  // The component's bits are repeated until there are at least eight, so that the largest value
  // becomes 255. With mask 0x7C00, value 0x4000 gives 16, repeated to 528 in ten bits, and 528 >>
  // 2 is 132.
  uint32_t repeated = component;
  int length = bits;
  for (; length < 8; length += bits) repeated = repeated << bits | component;
  return static_cast<uint8_t>(repeated >> (length - 8));
}

HRESULT CBMPPixmap::CreatePixmap(IDataStream* stream, const tDIBInfo& info, IPixmap** pixmap) {
  const auto made = makeObject<CBMPPixmap>();
  const HRESULT result = made->Init(stream, info);
  return FAILED(result) ? result : made.handOut(pixmap);
}

HRESULT CBMPPixmap::CreatePixmapFromAsset(IAssetAccess* asset, const tDIBInfo& info, IPixmap** pixmap) {
  return CreatePixmap(filter::openData(asset), info, pixmap);
}

HRESULT CBMPPixmap::Init(IDataStream* stream, const tDIBInfo& info) {
  // Clears the shape first, so a failed Init does not leave that of an earlier bitmap.
  setShape({});
  if (info.compression > DibCompression::kBitFields) return E_NOTIMPL;
  const auto streamSize = stream ? streams::size(stream) : std::nullopt;
  // INT32_MIN is refused because std::abs cannot represent its positive counterpart.
  if (!streamSize || info.width < 1 || info.height == INT32_MIN || !isKnownDepth(info.bitCount)) return E_FAIL;

  stream_ = stream;
  info_ = info;
  height_ = std::abs(info.height);
  rowBytes_ = dibStride(info.bitCount, info.width);
  // The row size is limited first, which keeps the product within 64 bits. The test of bitsOffset
  // lets the subtractions from the stream size below go without wrapping.
  if (rowBytes_ > kMostExpandedBytes || height_ * rowBytes_ > UINT32_MAX || info.bitsOffset > *streamSize)
    return E_FAIL;
  if (isRunLengthCoded()) {
    if (!DecodeRLE(*streamSize)) return E_FAIL;
  } else {
    // One row has to be there at this point; the others are read when copyRow asks for them.
    if (rowBytes_ > *streamSize - info.bitsOffset) return E_FAIL;
    rows_.resize(rowBytes_);
  }
  if (!readMasks() || !readColorTable() || !readIconMask()) return E_FAIL;

  // Without a table, pixels of up to 8 bits keep their own depth and are passed on as indices.
  const bool hasColors = info.bitCount > 8 || !colorTable_.empty();
  setShape({hasColors ? 24 : info.bitCount, static_cast<uint32_t>(info.width), height_});
  return S_OK;
}

bool CBMPPixmap::isRunLengthCoded() const {
  return info_.compression == DibCompression::kRle8 || info_.compression == DibCompression::kRle4;
}

bool CBMPPixmap::DecodeRLE(uint64_t streamSize) {
  if (height_ * rowBytes_ > kMostExpandedBytes || streamSize - info_.bitsOffset > UINT32_MAX) return false;
  const auto coded = streams::readRange(stream_, info_.bitsOffset, streamSize - info_.bitsOffset);
  if (!coded) return false;
  // The buffer starts as zeros, so pixels that the decoder does not write have index 0.
  rows_.assign(height_ * rowBytes_, 0);
  (info_.compression == DibCompression::kRle8 ? DecodeRLE8 : DecodeRLE4)(*coded, rows_, rowBytes_);
  return true;
}

bool CBMPPixmap::readMasks() {
  masks_ = info_.bitCount == 16 ? kMasks16 : kMasks32;
  // Other compressions use the default masks for their depth; here the file's own three replace
  // them.
  if (info_.compression != DibCompression::kBitFields) return true;
  std::array<uint8_t, sizeof masks_> bytes{};
  if (!streams::readAt(stream_, info_.headerOffset + tDIBInfo::kInfoHeaderSize, bytes)) return false;
  ByteReader reader(bytes);
  for (uint32_t& mask : masks_) mask = reader.u32();
  return true;
}

bool CBMPPixmap::readColorTable() {
  colorTable_.clear();
  const DIBTables tables = DIBColorTableSize(info_);
  if (tables.tableBytes == 0 || info_.bitCount > 8) return true;
  // Room for 256 entries whatever the file stores, so an index of up to 8 bits stays inside. A
  // longer stored table is cut by the min below.
  colorTable_.resize(kMostColors * info_.colorEntryBytes());
  const auto stored = std::span(colorTable_).first(std::min<uint64_t>(tables.tableBytes, colorTable_.size()));
  return streams::readAt(stream_, info_.headerOffset + info_.headerSize + tables.maskBytes, stored);
}

bool CBMPPixmap::readIconMask() {
  iconMask_.clear();
  if (info_.kind != DIBKind::kIcon && info_.kind != DIBKind::kCursor) return true;
  // The mask lies directly behind the image, with one bit a pixel and rows of its own length.
  auto mask = streams::readRange(stream_, info_.bitsOffset + info_.imageSize, dibStride(1, info_.width) * height_);
  if (mask) iconMask_ = std::move(*mask);
  return mask.has_value();
}

bool CBMPPixmap::copyRow(uint32_t y, uint32_t left, uint32_t count, uint8_t* target) {
  // A positive height means that the bottom row is stored first: of 10 rows, y = 0 is stored row
  // 9. A negative height keeps the order.
  const uint64_t offset = (info_.height < 0 ? y : height_ - y - 1) * rowBytes_;
  if (!isRunLengthCoded() && !streams::readAt(stream_, info_.bitsOffset + offset, rows_)) return false;
  // Expanded data hold the whole image, so the offset applies; otherwise rows_ holds just the row
  // read above.
  const uint8_t* row = rows_.data() + (isRunLengthCoded() ? offset : 0);

  if (!colorTable_.empty()) {
    lookUpColors(row, y, left, count, target);
  } else if (info_.bitCount <= 8) {
    ummCopyBits(row, size_t{left} * info_.bitCount, target, 0, size_t{count} * info_.bitCount);
  } else if (info_.bitCount == 24) {
    const uint8_t* pixel = row + size_t{left} * 3;
    // Stored pixels have blue first and the target takes red first, hence the reversal.
    for (uint32_t i = 0; i < count; ++i, pixel += 3) target = std::reverse_copy(pixel, pixel + 3, target);
  } else {
    expandMasks(row, left, count, target);
  }
  return true;
}

void CBMPPixmap::lookUpColors(const uint8_t* row, uint32_t y, uint32_t left, uint32_t count, uint8_t* target) const {
  const uint8_t* mask = iconMask_.empty() ? nullptr : &iconMask_[(height_ - y - 1) * dibStride(1, info_.width)];
  for (size_t x = left; x < size_t{left} + count; ++x) {
    const uint8_t* color = &colorTable_[ummGetBits(row, x * info_.bitCount, info_.bitCount) * info_.colorEntryBytes()];
    const bool transparent = mask && ummTestBit(mask, x);
    // Where the icon's mask bit is set, the pixel becomes white instead of its table color.
    target = transparent ? std::fill_n(target, 3, 255) : std::reverse_copy(color, color + 3, target);
  }
}

void CBMPPixmap::expandMasks(const uint8_t* row, uint32_t left, uint32_t count, uint8_t* target) const {
  const size_t pixelBytes = info_.bitCount / 8;
  ByteReader pixels({row + left * pixelBytes, count * pixelBytes});
  while (!pixels.atEnd()) {
    const uint32_t value = info_.bitCount == 16 ? pixels.u16() : pixels.u32();
    // The masks stand in the order red, green, blue, which gives the target its byte order.
    for (const uint32_t mask : masks_) *target++ = ExpandMaskedComponent(value, mask);
  }
}
