/*
 * Creates thumbnails and changes them in place. Compressing works on a copy of the map, lowers its
 * depth where that is lossless, and then picks the compression from the depth that is left.
 * Optimising and turning share one path: decode at full size, change the map, compress it into a
 * new pack and copy that over the old one. Measurements are kept inside the thumbnail, so a later
 * call can read them instead of decoding the picture again.
 */
#include "base/pixels/thumbnail.h"

#include "base/codec/lzw.h"
#include "base/error/error.h"
#include "base/pack/pack.h"
#include "base/pixels/pixel_map_jpeg.h"
#include "base/pixels/pixel_rows.h"
#include "base/pixels/pixel_transforms.h"

using namespace thumbnail;

namespace {

constexpr int32_t kHighJpegQuality = 83;
constexpr int32_t kNormalJpegQuality = 50;

template <class Test>
bool everyPixel(const PixelMap& map, Test test) {
  // The step between pixels is in whole bytes, so the map must have a depth of at least 8. An
  // empty map passes the test.
  const size_t pixelBytes = map.depth / 8;
  for (int32_t y = 0; y < map.height; ++y) {
    const uint8_t* pixel = map.row(y);
    for (int32_t x = 0; x < map.width; ++x, pixel += pixelBytes) {
      if (!test(pixel)) return false;
    }
  }
  return true;
}

/// Takes the map down to 8, 2 or 1 bits of grey where that loses nothing.
bool dropUnusedBits(PixelMap& map) {
  // Colour with three equal channels becomes 8-bit grey first, which lets the checks below take it
  // further down.
  if (map.depth == 24 && everyPixel(map, [](const uint8_t* p) { return p[0] == p[1] && p[1] == p[2]; }) &&
      !upmSetPixelType(map, 8, false, true)) {
    return false;
  }
  if (!map.isGrey8()) return true;
  // The smaller depth is tried first. For 1 bit the step is 255, which admits 0 and 255; for 2
  // bits it is 85, which admits 0, 85, 170 and 255. A single level of 90 keeps the map at 8 bits.
  for (const int32_t depth : {1, 2}) {
    const unsigned step = 255 / ((1U << depth) - 1);
    if (everyPixel(map, [step](const uint8_t* p) { return *p % step == 0; })) {
      return upmSetPixelType(map, depth, false, true);
    }
  }
  return true;
}

bool putPixels(Pack& pack, PixelMap& map, bool highQuality) {
  // JPEG is used for 24-bit colour and 8-bit grey. Maps of fewer bits go to LZW, which keeps their
  // few levels exact.
  if (map.depth == 24 || map.isGrey8()) {
    const OwnedHandle jpeg = OwnedHandle::create();
    return jpeg && upmPixelMapToJPEG(map, highQuality ? kHighJpegQuality : kNormalJpegQuality, jpeg) &&
           pack.putLong(kCompression, kJpeg) && pack.putBytes(kData, jpeg.bytes());
  }
  // The decoder expects rows without padding, so the alignment must change before the bytes are
  // compressed.
  return upmSetAlignment(map, RowAlignment::kByte) && pack.putLong(kCompression, kLzw) &&
         pack.putBytes(kData, ulzCompressLZW({map.row(0), map.byteCount()}));
}

/// Decodes the picture, lets `change` work on it, and stores it again in the same quality.
template <class Change>
bool rework(Handle thumbnail, Change change) {
  // The stored quality is needed to compress again, so a thumbnail without that item is refused.
  // The old contents are replaced in the last step: if decoding, changing or compressing fails,
  // the thumbnail stays as it was.
  const ErrorSilencer silence;
  const std::optional<int32_t> quality = PackView(thumbnail).getLong(kHighQuality);
  OwnedPixelMap map;
  OwnedHandle reworked;
  return quality && uthDecompressThumbnail(thumbnail, 0, 0, map) && change(map) &&
         uthCompressThumbnail(map, *quality == 1, *reworked.out()) && ummCopyHandle(reworked, thumbnail);
}

}  // namespace

bool uthNewEmptyThumbnail(Handle& thumbnail) { return upkNewRec(&thumbnail); }

bool uthGetThumbnailSize(Handle thumbnail, int32_t& width, int32_t& height) {
  width = 0;
  height = 0;
  // A thumbnail without a picture is a success with size 0 by 0; one with a picture must state
  // both sides.
  return !PackView(thumbnail).has(kData) ||
         (upkRecGetLong(thumbnail, kWidth, &width) && upkRecGetLong(thumbnail, kHeight, &height));
}

bool uthCompressThumbnail(const PixelMap& map, bool highQuality, Handle& thumbnail) {
  OwnedPixelMap stored;
  if (!upmCopyPixelMap(map, stored) || !dropUnusedBits(stored)) return false;
  Pack pack = Pack::record();
  return pack.putLong(kWidth, stored.width) && pack.putLong(kHeight, stored.height) &&
         pack.putLong(kDepth, stored.depth) && pack.putLong(kColorKind, stored.isColor ? kColor : kGrey) &&
         pack.putLong(kHighQuality, highQuality) && putPixels(pack, stored, highQuality) && pack.handOut(&thumbnail);
}

bool uthAddMeasurement(Handle thumbnail, int32_t mean, int32_t deviation) {
  return upkRecPutLong(thumbnail, kMean, mean) && upkRecPutLong(thumbnail, kDeviation, deviation);
}

bool uthMeasureThumbnail(Handle thumbnail, int32_t& mean, int32_t& deviation) {
  const ErrorSilencer silence;
  const std::optional<int32_t> storedMean = PackView(thumbnail).getLong(kMean);
  const std::optional<int32_t> storedDeviation = PackView(thumbnail).getLong(kDeviation);
  // One value alone does not count: both are then measured again, so that they belong together.
  const bool isStored = storedMean && storedDeviation;
  mean = isStored ? *storedMean : 0;
  deviation = isStored ? *storedDeviation : 0;
  OwnedPixelMap map;
  if (!isStored && uthDecompressThumbnail(thumbnail, 0, 0, map) && upmMeasurePixelMap(map, mean, deviation)) {
    // The result is ignored because the caller has the values already; if storing fails, the next
    // call measures again.
    uthAddMeasurement(thumbnail, mean, deviation);
  }
  return true;
}

bool uthOptimizeThumbnail(Handle thumbnail) { return rework(thumbnail, upmOptimizePixelMap); }

bool uthRotateThumbnail(Handle thumbnail, int32_t quarterTurns) {
  // Full turns, also negative ones such as -4, return early, which spares a JPEG picture another
  // lossy round of compression.
  if (quarterTurns % 4 == 0 || !PackView(thumbnail).has(kData)) return true;
  return rework(thumbnail, [quarterTurns](PixelMap& map) { return upmRotatePixelMap(map, quarterTurns); });
}
