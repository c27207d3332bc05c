/*
 * Finds the preview in a FreeHand document and offers it as a pixmap. Old documents are read from
 * the end: a trailer gives the place of a header, behind which lie a palette and rows of indexes.
 * Init checks these ranges once, and copyRow later reads single rows from the stream. Newer
 * documents are searched dataset by dataset for a plain bitmap or a JPEG.
 */
#include "plugins/filters/freehand/freehand_pixmap.h"

#include "base/bytes/byte_reader.h"
#include "base/error/error.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/metadata/anpa_utils.h"
#include "plugins/sdk/pixmaps/bmp_pixmap.h"

namespace {

/// One byte a pixel, which chooses a colour. The end of the document says where the picture starts.
class CFreeHandPixmap final : public RowPixmap {
 public:
  HRESULT Init(IDataStream* document);

 private:
  bool copyRow(uint32_t y, uint32_t left, uint32_t count, uint8_t* target) override;

  // Kept because the rows are read on demand, after Init has returned.
  CInterfacePtr<IDataStream> document_;
  uint64_t firstRow_ = 0;
  // May exceed the width, in which case the rest of each row is padding.
  uint32_t rowBytes_ = 0;
  std::array<uint8_t, 3 * 256> palette_{};  ///< Black for what the document leaves out.
};

HRESULT CFreeHandPixmap::Init(IDataStream* document) {
  constexpr size_t kTrailerSize = 12;
  constexpr size_t kHeaderSize = 20;
  const uint64_t size = streams::size(document).value_or(0);
  // The size is compared first because the subtraction would wrap for a document shorter than the
  // trailer.
  const auto trailer =
      size > kTrailerSize ? streams::readRange(document, size - kTrailerSize, kTrailerSize) : std::nullopt;
  if (!trailer) return E_FAIL;
  ByteReader reader(*trailer, ByteOrder::kBig);
  if (!reader.consume("PRVWAGD2")) return E_FAIL;

  const uint64_t start = reader.u32();
  const auto header = streams::readRange(document, start, kHeaderSize);
  if (!header) return E_FAIL;
  reader = ByteReader(*header, ByteOrder::kBig);
  const uint32_t width = reader.u16();
  const uint32_t height = reader.u16();
  const uint16_t bitsPerPixel = reader.u16();
  rowBytes_ = reader.u32();
  const uint16_t reserved = reader.u16();
  const uint32_t paletteSize = reader.u32();
  // A row must hold at least one byte for each pixel, or copyRow would run into the next row.
  if (bitsPerPixel != 8 || reserved != 0 || width == 0 || height == 0 || rowBytes_ < width) return E_FAIL;

  // The whole stated palette is skipped even if only part of it is used: of 1000 bytes the first
  // 768 are read, and the rows start behind all 1000.
  firstRow_ = start + kHeaderSize + paletteSize;
  const auto palette = std::span(palette_).first(std::min<size_t>(paletteSize, palette_.size()));
  // The order matters: only when firstRow_ is known not to exceed size can the difference be taken
  // without wrapping. The product is formed in 64 bits for the same reason.
  if (palette.empty() || firstRow_ > size || uint64_t{rowBytes_} * height > size - firstRow_ ||
      !streams::readAt(document, start + kHeaderSize, palette)) {
    return E_FAIL;
  }
  document_ = CInterfacePtr<IDataStream>(document);
  setShape({24, width, height});
  return S_OK;
}

bool CFreeHandPixmap::copyRow(uint32_t y, uint32_t left, uint32_t count, uint8_t* target) {
  const auto pixels = streams::readRange(document_, firstRow_ + uint64_t{y} * rowBytes_ + left, count);
  if (!pixels) return false;
  // Index 2 takes bytes 6 to 8 of the palette. With 256 entries of three bytes, no pixel value can
  // reach past its end.
  for (const uint8_t pixel : *pixels) target = std::copy_n(&palette_[size_t{3} * pixel], 3, target);
  return true;
}

/// Null unless the bitmap is one of the plain kinds that FreeHand writes.
CInterfacePtr<IPixmap> CreateFreeHandBMPPixmap(ByteSpan file) {
  constexpr size_t kFileHeaderSize = 14;
  constexpr size_t kBothHeaders = kFileHeaderSize + tDIBInfo::kInfoHeaderSize;
  ByteReader reader(file);
  if (file.size() <= kBothHeaders || !reader.consume("BM")) return nullptr;
  reader.skip(8);
  const uint32_t pixels = reader.u32();
  // Peeking leaves the value unread. It is compared before the header is used, so only bitmaps
  // with the plain info header are accepted.
  const uint32_t headerSize = reader.peek<uint32_t>();
  const auto bitmap = newMemoryStream(file.subspan(kFileHeaderSize));
  tDIBInfo info;
  if (headerSize != tDIBInfo::kInfoHeaderSize || pixels < kBothHeaders || !ReadDIBHeader(bitmap, &info)) return nullptr;
  // An 8-bit bitmap needs room for colours between headers and pixels; one whose pixels follow the
  // headers directly is refused.
  const bool hasPalette = info.bitCount == 8 && pixels > kBothHeaders;
  if (info.planes != 1 || info.compression != DibCompression::kNone || !(info.bitCount == 24 || hasPalette)) {
    return nullptr;
  }
  // The file counts this offset from its own start, but the stream begins behind the 14-byte file
  // header. Pixels at 54 are thus at 40 in the stream.
  info.bitsOffset = pixels - kFileHeaderSize;
  CInterfacePtr<IPixmap> pixmap;
  return SUCCEEDED(CBMPPixmap::CreatePixmap(bitmap, info, pixmap.out())) ? pixmap : nullptr;
}

}  // namespace

CInterfacePtr<IPixmap> newTrailerPreview(IDataStream* document) {
  const ErrorSilencer silence;
  const auto pixmap = makeObject<CFreeHandPixmap>();
  return document && SUCCEEDED(pixmap->Init(document)) ? pixmap.as<IPixmap>() : nullptr;
}

CInterfacePtr<IPixmap> newDatasetPreview(IDataStream* document) {
  const ErrorSilencer silence;
  if (!filter::startsWith(document, kDatasetsSignature)) return nullptr;
  CANPAUtils datasets(document);
  while (const auto next = datasets.GetNextDataSet()) {
    if (next->record != PreviewDataset::kRecord || next->number != PreviewDataset::kNumber) continue;
    // A bitmap of another kind may be followed by a second preview.
    if (next->data.size() < 2 || next->data[0] != 'B' || next->data[1] != 'M') {
      const bool isJpeg = next->data.size() >= 3 && next->data[0] == 0xFF && next->data[1] == 0xD8;
      return isJpeg ? filter::pixmapFromJpeg(next->data) : nullptr;
    }
    if (auto bitmap = CreateFreeHandBMPPixmap(next->data)) return bitmap;
  }
  return nullptr;
}
