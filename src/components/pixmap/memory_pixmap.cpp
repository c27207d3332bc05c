/*
 * Carries out a pixmap's operations on the one pixel map in `map_`. Reading, writing and resizing
 * describe parts of that map as blocks and leave the work to scalePixelBlock; the other changes
 * are made by library calls on the whole map. An empty pixmap gets its pixels from setFormat, and
 * the operations that need pixels first ask hasPixels, which reports kNoData. Callers see three
 * outcomes: S_OK, E_FAIL for an error, and S_FALSE where a change such as a crop was refused.
 */
#include "components/pixmap/memory_pixmap.h"

#include "base/error/error.h"
#include "base/pixels/pixel_map_jpeg.h"
#include "base/pixels/pixel_transforms.h"
#include "base/pixels/thumbnail.h"
#include "base/pixels/windows_bitmap.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "components/component_error.h"
#include "interfaces/values/pack.h"

namespace {

// Upper limit of a copy band, unless a single row is longer than that.
constexpr uint64_t kBandBytes = 1 << 20;
constexpr int32_t kLastFilterKind = 5;

// S_FALSE is a success code, so SUCCEEDED holds for a refusal as well; a caller who cares must
// compare with S_OK.
HRESULT doneOrRefused(bool done) { return done ? S_OK : S_FALSE; }

// The block points into the map and is valid while the map's pixels are. The area is not checked
// here. Its left edge stays a count of pixels, because at depths below 8 a pixel need not start at
// a byte.
template <class Block>
Block blockOf(const PixelMap& map, const PixelRect& area) {
  return {map.row(static_cast<int32_t>(area.top)),
          size_t(map.rowBytes),
          uint32_t(map.depth),
          area.left,
          area.width(),
          area.height()};
}

PixelRect boundsOf(const PixelMap& map) { return {0, 0, uint32_t(map.width), uint32_t(map.height)}; }

bool resample(const PixelMap& source, const PixelMap& target) {
  return scalePixelBlock(blockOf<SourceBlock>(source, boundsOf(source)),
                         blockOf<TargetBlock>(target, boundsOf(target)));
}

/// Room for some whole rows; for fewer when memory is short.
OwnedHandle newBand(uint64_t rowBytes, uint32_t height) {
  const ErrorSilencer quiet;
  // The row count shrinks by a third after each failed try and ends at 0, since 2 * 1 / 3 is 0.
  // Rows of 2000 bytes start with 524 and go on with 349 and 232. Height and rowBytes must not be
  // 0 here.
  for (uint64_t rows = std::clamp<uint64_t>(kBandBytes / rowBytes, 1, height); rows > 0; rows = 2 * rows / 3) {
    if (OwnedHandle band = OwnedHandle::create(static_cast<int32_t>(rows * rowBytes))) return band;
  }
  return {};
}

}  // namespace

bool CMemoryPixmap::hasPixels() const { return map_.pixels || reportError(ComponentError::kNoData); }

bool CMemoryPixmap::contains(const PixelRect& area) const { return area.liesWithin(map_.width, map_.height); }

// Depths 2 and 4 become grey of depth 8; depth 16 and coloured depth 8 become 24. Other depths
// keep their pixel type and just get byte-aligned rows.
HRESULT CMemoryPixmap::normalizeDecodedThumbnail() {
  const bool toGrey = map_.depth == 2 || map_.depth == 4;
  const bool toColor = map_.depth == 16 || (map_.depth == 8 && map_.isColor);
  if (map_.pixels && (!(toGrey || toColor) || upmSetPixelType(map_, toColor ? 24 : 8, toColor, toGrey)) &&
      upmSetAlignment(map_, RowAlignment::kByte)) {
    return S_OK;
  }
  // Without its map the pixmap counts as empty, so nobody can read pixels left half converted.
  map_ = {};
  return E_FAIL;
}

HRESULT CMemoryPixmap::getDimensions(uint32_t* depth, uint32_t* width, uint32_t* height) {
  if (!hasPixels()) return E_FAIL;
  *depth = map_.depth;
  *width = map_.width;
  *height = map_.height;
  return S_OK;
}

// Right and bottom are exclusive. The buffer receives rows packed without padding, in the map's
// own depth.
HRESULT CMemoryPixmap::getPixels(uint32_t left, uint32_t top, uint32_t right, uint32_t bottom, uint32_t bufferSize,
                                 void* buffer) {
  if (!hasPixels()) return E_FAIL;
  const PixelRect area{left, top, right, bottom};
  const uint32_t depth = map_.depth;
  if (!contains(area) || !area.fitsBuffer(depth, bufferSize)) return fail(ComponentError::kOutOfRange);
  const TargetBlock target{
      static_cast<uint8_t*>(buffer), packedRowBytes(depth, area.width()), depth, 0, area.width(), area.height()};
  // The bits behind a row's last pixel would otherwise keep whatever the buffer held.
  if (depth < 8) std::fill_n(target.firstRow, target.rowBytes * target.height, 0);
  // Size and depth agree on both sides, so this is a plain copy and works for depths 2, 4 and 16
  // too.
  return toResult(scalePixelBlock(blockOf<SourceBlock>(map_, area), target));
}

HRESULT CMemoryPixmap::getQuality(int32_t* quality) {
  *quality = quality_;
  return S_OK;
}

HRESULT CMemoryPixmap::setQuality(int32_t quality) {
  quality_ = quality;
  return S_OK;
}

// Keeps the picture and resamples it. A format that fits into the present rows is written over the
// old pixels; any other gets a new map. With packed rows, 10 x 10 at depth 24 has 30 bytes a row,
// so 8 x 8 at depth 32, with 32, needs a new map although it is smaller.
HRESULT CMemoryPixmap::setFormat(uint32_t depth, uint32_t width, uint32_t height) {
  const bool isColor = depth >= 24;
  // Copies the description but shares the pixels, so resampling into `format` writes to the memory
  // of `map_`.
  PixelMap format = map_;
  const bool isValid =
      upmInitPixelMap(format, int32_t(width), int32_t(height), int32_t(depth), RowAlignment::kByte, isColor, false);
  if (isValid && map_.pixels && format.width <= map_.width && format.height <= map_.height &&
      format.rowBytes <= map_.rowBytes) {
    // `map_` must describe the old layout until resampling has read it; the new description
    // follows after that.
    return toResult(resample(map_, format) && upmSetPixelMap(map_, format.width, format.height, format.depth,
                                                             RowAlignment::kByte, isColor, false));
  }
  OwnedPixelMap fresh;
  if (!isValid ||
      !upmNewPixelMap(format.width, format.height, format.depth, RowAlignment::kByte, isColor, false, fresh)) {
    // With pixels present the old picture stays as it was and the caller gets a bare E_FAIL.
    if (!map_.pixels) fail(ComponentError::kNoMemory);
    return E_FAIL;
  }
  // The old map is given up after this has succeeded, so a failure leaves the pixmap unchanged.
  if (map_.pixels && !resample(map_, fresh)) return E_FAIL;
  map_ = std::move(fresh);
  return S_OK;
}

// Reads the source in bands, so that a large one need not fit into memory a second time. A failure
// part of the way leaves the earlier bands drawn.
HRESULT CMemoryPixmap::copyFromPixmap(IPixmap* source, uint32_t left, uint32_t top, uint32_t right, uint32_t bottom) {
  const PixelRect area{left, top, right, bottom};
  uint32_t depth = 0;
  uint32_t width = 0;
  uint32_t height = 0;
  if (!hasPixels() || !contains(area) || !source || FAILED(source->getDimensions(&depth, &width, &height))) {
    return E_FAIL;
  }
  // Nothing to draw counts as success. This also keeps zero out of the divisions by rowBytes and
  // height below.
  if (area.width() == 0 || area.height() == 0 || width == 0 || height == 0) return S_OK;
  const uint64_t rowBytes = packedRowBytes(depth, width);
  if (rowBytes == 0 || rowBytes > INT32_MAX) return E_FAIL;
  const OwnedHandle band = newBand(rowBytes, height);
  if (!band) return E_FAIL;
  const uint64_t bandRows = band.size() / rowBytes;

  // Each band ends at the target row where the next one starts, so there are no gaps or overlaps.
  // For 1500 source rows, 30 target rows and bands of 524, the borders lie 0, 10, 20 and 30 rows
  // below `top`.
  const auto targetRow = [&](uint64_t row) { return top + static_cast<uint32_t>(row * area.height() / height); };
  for (uint32_t first = 0, end = 0; first < height; first = end) {
    end = static_cast<uint32_t>(std::min<uint64_t>(first + bandRows, height));
    const SourceBlock block{band.data(), rowBytes, depth, 0, width, end - first};
    // A band may fall on no target row at all; scalePixelBlock accepts the empty block.
    if (FAILED(source->getPixels(0, first, width, end, uint32_t(block.height * rowBytes), band.data())) ||
        !scalePixelBlock(block, blockOf<TargetBlock>(map_, {left, targetRow(first), right, targetRow(end)}))) {
      return E_FAIL;
    }
  }
  return S_OK;
}

HRESULT CMemoryPixmap::setPixels(uint32_t depth, uint32_t width, uint32_t height, uint32_t dataSize, const void* data,
                                 uint32_t left, uint32_t top, uint32_t right, uint32_t bottom) {
  if (!hasPixels()) return E_FAIL;
  const PixelRect area{left, top, right, bottom};
  if (!contains(area) || !PixelRect{0, 0, width, height}.fitsBuffer(depth, dataSize)) {
    return fail(ComponentError::kOutOfRange);
  }
  const SourceBlock block{static_cast<const uint8_t*>(data), packedRowBytes(depth, width), depth, 0, width, height};
  // A depth that cannot be converted is reported as out of range too.
  if (!scalePixelBlock(block, blockOf<TargetBlock>(map_, area))) return fail(ComponentError::kOutOfRange);
  return S_OK;
}

HRESULT CMemoryPixmap::optimize() { return hasPixels() ? doneOrRefused(upmOptimizePixelMap(map_)) : E_FAIL; }

HRESULT CMemoryPixmap::rotate(int32_t quarterTurns) {
  return hasPixels() ? doneOrRefused(upmRotatePixelMap(map_, quarterTurns)) : E_FAIL;
}

HRESULT CMemoryPixmap::convertToNativeBitmap(WindowsBitmap* bitmap) {
  return toResult(hasPixels() && opmConvertToNativeBitmap(map_, *bitmap));
}

HRESULT CMemoryPixmap::getThumbnailPack(IPack** thumbnail) {
  OwnedHandle compressed;
  // The low byte alone decides, so 256 counts like 0.
  const bool highQuality = static_cast<uint8_t>(quality_) != 0;
  if (!hasPixels() || !uthCompressThumbnail(map_, highQuality, *compressed.out())) return E_FAIL;
  return newPack(compressed.bytes()).handOut(thumbnail);
}

HRESULT CMemoryPixmap::writeJPEG(double quality, IDataStream* stream) {
  // Emptying the stream first keeps old bytes from trailing behind a shorter JPEG.
  if (!hasPixels() || !stream || FAILED(stream->setPosition(0)) || FAILED(stream->setSize(0))) return E_FAIL;
  // Limits the quality to 0 to 1 before scaling: 1.7 gives 100, 0.75 gives 75 and -1 gives 0. A
  // NaN fails the comparison and gives 100.
  const auto percent = static_cast<int32_t>(100 * (quality < 1 ? std::max(quality, 0.0) : 1));
  const auto write = [stream](ByteSpan piece) { return streams::write(stream, piece); };
  return toResult(upmPixelMapToJPEGStream(map_, percent, write));
}

HRESULT CMemoryPixmap::measure(int32_t* mean, int32_t* deviation) {
  return toResult(hasPixels() && upmMeasurePixelMap(map_, *mean, *deviation));
}

HRESULT CMemoryPixmap::flip(bool horizontal, bool vertical) {
  return hasPixels() ? doneOrRefused(upmFlipPixelMap(map_, horizontal, vertical)) : E_FAIL;
}

HRESULT CMemoryPixmap::filter(const PixelFilterParams* params) {
  if (!hasPixels() || !params) return E_FAIL;
  const auto kind = static_cast<int32_t>(params->kind);
  // The kind comes from the caller as a number, so its range is checked before the filter sees it.
  return toResult(kind >= 0 && kind <= kLastFilterKind && upmFilterPixelMap(map_, *params));
}

// Takes a width and height, unlike the methods above that take right and bottom edges.
HRESULT CMemoryPixmap::crop(uint32_t left, uint32_t top, uint32_t width, uint32_t height) {
  return hasPixels() ? doneOrRefused(upmCropPixelMap(map_, left, top, width, height)) : E_FAIL;
}
