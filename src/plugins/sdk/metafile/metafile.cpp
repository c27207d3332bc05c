/*
 * Plays a metafile into an enlarged copy of the canvas part that it will cover, then puts the
 * reduced copy back. The bounds come first, because they decide that part, the enlargement and the
 * placement; where the data tell none, a playback without a painter measures them. Every return of
 * false before the final drawing leaves the canvas as it was.
 */
#include "plugins/sdk/metafile/metafile.h"

#include <cmath>

#include "platform/gui/image_scaling.h"
#include "plugins/sdk/canvas/canvas.h"
#include "plugins/sdk/metafile/records.h"

namespace {

using namespace metafile;

/// Drawn larger and reduced, neighbouring shapes meet and edges are smooth all the same.
constexpr int32_t kFinestDrawing = 3;
constexpr int64_t kMostDrawnPixels = 12 << 20;

// A picture of 300 by 100 in an area of 60 by 60 gets the scale 0.2, so it becomes 60 by 20 and
// starts 20 below the top. The clamp keeps a very flat picture at least one pixel high, and
// rounding from passing the edge of the area.
gui::Rect fitInto(const gui::Rect& area, Extent size) {
  const double scale = std::min(area.width() / size.width, area.height() / size.height);
  const auto length = [&](double side, int32_t most) {
    return std::clamp(static_cast<int32_t>(std::lround(side * scale)), 1, most);
  };
  const gui::Size fitted{length(size.width, area.width()), length(size.height, area.height())};
  return gui::Rect::at({area.left + (area.width() - fitted.width) / 2, area.top + (area.height() - fitted.height) / 2},
                       fitted);
}

// For 2000 by 1000 pixels, three would need 18 million and two need 8 million, so the result is 2.
// It stops at 1 even if that is still above the limit. The product starts as 64 bits so that it
// can't overflow.
int32_t finenessFor(gui::Size size) {
  int32_t fineness = kFinestDrawing;
  while (fineness > 1 && int64_t{size.width} * size.height * fineness * fineness > kMostDrawnPixels) --fineness;
  return fineness;
}

/// Enough for every picture that is not compressed, and for some that are.
int64_t mostPixelsOf(ByteSpan bytes) {
  constexpr int64_t kAlwaysGranted = 16 << 20;
  // An uncompressed bitmap of one bit per pixel holds eight pixels in a byte.
  constexpr int64_t kPerByte = 8;
  return kAlwaysGranted + kPerByte * std::ssize(bytes);
}

void play(ByteSpan bytes, int32_t pixelSize, Device& device) {
  (isEnhancedMetafile(bytes) ? playEnhancedMetafile : playPlainMetafile)(bytes, pixelSize, device);
}

std::optional<Frame> frameOf(ByteSpan bytes) {
  if (isEnhancedMetafile(bytes)) return enhancedFrame(bytes);
  if (const auto frame = plainFrame(bytes)) return frame;
  // Without a painter this run only collects the extent.
  Device measuring({.mostPixels = mostPixelsOf(bytes)});
  play(bytes, 1, measuring);
  const auto& extent = measuring.extent();
  if (!extent || extent->width() <= 0 || extent->height() <= 0) return std::nullopt;
  return Frame{*extent};
}

}  // namespace

bool PlayMetafile(ByteSpan bytes, tCanvas& canvas, const gui::Rect& area) {
  if (!canvas.surface || area.isEmpty() || !(isEnhancedMetafile(bytes) || isPlainMetafile(bytes))) return false;
  const auto frame = frameOf(bytes);
  if (!frame) return false;
  const Bounds& bounds = frame->bounds;
  const gui::Rect target = fitInto(area, {bounds.width(), bounds.height()});
  const int32_t fineness = finenessFor(target.size());
  const gui::Size size{target.width() * fineness, target.height() * fineness};
  gui::Image drawing(size, gui::kBlack);
  if (drawing.isNull()) return false;
  {
    gui::VectorPainter painter(drawing);
    // Raster operations work on what is there. Mixed with black, its pixels are enlarged without being smoothed.
    painter.drawImage(canvas.surface->image.cropped(target), {.xx = double(fineness), .yy = double(fineness)},
                      gui::BitMix::kOr);
    // Computed for each axis, since rounding the target may have changed the proportions slightly.
    // The offsets move the left and top bounds to 0.
    const double scaleX = size.width / bounds.width();
    const double scaleY = size.height / bounds.height();
    Device device({.painter = &painter,
                   .size = size,
                   .placement = {.xx = scaleX, .yy = scaleY, .dx = -bounds.left * scaleX, .dy = -bounds.top * scaleY},
                   .pixelsPerMillimetre = frame->pixelsPerMillimetre,
                   .hairline = double(fineness),
                   .mostPixels = mostPixelsOf(bytes)});
    play(bytes, fineness, device);
    // Its records are of a kind that isn't known here.
    if (!device.extent()) return false;
  }
  const gui::Image reduced = fineness == 1 ? drawing : gui::resampled(drawing, target.size());
  canvas.surface->port.drawImage(reduced, reduced.bounds(), target);
  return !reduced.isNull();
}
