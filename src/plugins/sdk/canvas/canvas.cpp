/*
 * Keeps two kinds of canvas in one structure: open ones, which own a full-colour image, and
 * described ones, which only point at rows of the caller. An open canvas applies a depth below 24
 * on reading, when CanvasReadRow turns colours into grey indices. CanvasGetBits uses that to build
 * a bottom-up copy of the image, and CanvasForEachBand pads the result for its procedure.
 * CanvasReadRow checks no bounds, so CanvasHasPixels has to hold before it is called.
 */
#include "plugins/sdk/canvas/canvas.h"

#include <cmath>

#include "base/memory/bits.h"
#include "base/pixels/windows_bitmap.h"
#include "plugins/sdk/pixmaps/dib_header.h"
#include "plugins/sdk/pixmaps/picture_pixmap.h"

namespace {

// Holds for every depth alike, because the surface is full colour even when the canvas has 1 bit
// per pixel.
constexpr int64_t kMostPixels = 128 << 20;
/// Of drawings, whose size is only a number in their file: a sheet of one by one and a half metres.
constexpr double kMostDrawingPixels = 24 << 20;

bool isCanvasDepth(int32_t depth) { return depth == 1 || depth == 4 || depth == 8 || depth == 24; }

/// The nearest entry of the grey table of that depth.
uint32_t grayIndex(const uint8_t* rgb, int32_t depth) {
  // The weights add up to 256, so white stays 255. Pure red gives 255 * 77 >> 8 = 76, which is
  // index 0 (black) at depth 1, 255 - 76 = 179 at depth 8 and 179 >> 4 = 11 at depth 4.
  const uint32_t level = (rgb[0] * 77 + rgb[1] * 151 + rgb[2] * 28) >> 8;
  return depth == 1 ? level >> 7 : (255 - level) >> (8 - depth);
}

void swapRedAndBlue(uint8_t* pixel, int32_t count) {
  for (int32_t i = 0; i < count; ++i, pixel += 3) std::swap(pixel[0], pixel[2]);
}

}  // namespace

gui::Size CanvasFitSize(double width, double height) {
  // The root spreads the reduction over both sides: 10000 by 10000 is about four times too many
  // pixels, so the scale is 0.5016 and each side becomes 5016.
  const double scale = std::min(1.0, std::sqrt(kMostDrawingPixels / (width * height)));
  // A long strip keeps a side of at least one pixel, at the other one's cost.
  const auto length = [&](double side) { return static_cast<int32_t>(std::clamp(side * scale, 1.0, double{1 << 16})); };
  return {length(width), length(height)};
}

CanvasResult CanvasOpen(tCanvas& canvas, int32_t depth, int32_t width, int32_t height) {
  if (!isCanvasDepth(depth) || width < 1 || height < 1 || int64_t{width} * height > kMostPixels) {
    return CanvasResult::kFailed;
  }
  // Built apart and moved in at the end, so that a failure leaves the caller's canvas as it was.
  // The surface has to come after CanvasInitHeader, which resets it.
  tCanvas opened;
  CanvasInitHeader(opened, depth, {width, height}, dibStride(depth, width), {});
  opened.surface = std::make_unique<CanvasSurface>(gui::Size{width, height});
  if (opened.surface->image.isNull()) return CanvasResult::kFailed;
  opened.textMode = canvas.textMode;
  opened.fontSize = canvas.fontSize;
  opened.penPattern.fill(0xFF);
  opened.backPattern = opened.fillPattern = opened.penPattern;
  canvas = std::move(opened);
  return CanvasResult::kOk;
}

void CanvasClose(tCanvas& canvas) {
  // After CanvasGetBits the bits of an open canvas point into the surface's rows, so they must not
  // outlive it.
  canvas.bits = {};
  canvas.surface.reset();
}

void CanvasInitHeader(tCanvas& canvas, int32_t depth, gui::Size size, size_t rowBytes, std::span<uint8_t> bits) {
  canvas.surface.reset();
  canvas.depth = depth;
  canvas.width = size.width;
  canvas.height = size.height;
  canvas.rowBytes = rowBytes;
  canvas.bits = bits;
  canvas.dibOrder = true;
  canvas.colorTable = CanvasMakeGrayTable(depth);
}

CanvasColorTable CanvasMakeGrayTable(int32_t depth) {
  CanvasColorTable table{};
  if (depth == 1) table[1] = gui::kWhite;
  if (depth != 4 && depth != 8) return table;
  const int32_t last = (1 << depth) - 1;
  for (int32_t i = 0; i <= last; ++i) {
    // At depth 4 the steps are 17 apart: entry 0 is 255, entry 1 is 238 and entry 15 is 0.
    const auto level = static_cast<uint8_t>((last - i) * 255 / last);
    table[i] = {level, level, level};
  }
  return table;
}

void CanvasSetColorTable(tCanvas& canvas, std::span<const gui::Color> colors) {
  std::ranges::copy(colors.first(std::min(colors.size(), canvas.colorTable.size())), canvas.colorTable.begin());
}

CanvasResult CanvasSetHeight(tCanvas& canvas, int32_t height) {
  // An open canvas is measured by its image, not by its current height, so one that was made lower
  // can grow back to the height it was opened with.
  const size_t capacity = canvas.surface ? canvas.surface->image.size().height * canvas.rowBytes : canvas.bits.size();
  if (height < 0 || height * canvas.rowBytes > capacity) return CanvasResult::kOutOfMemory;
  canvas.height = height;
  return CanvasResult::kOk;
}

std::span<uint8_t> CanvasGetBits(tCanvas& canvas) {
  if (!canvas.surface) return canvas.bits;
  std::vector<uint8_t>& rows = canvas.surface->rows;
  // Rebuilt on each call, so writing to the result never reaches the image, and earlier spans may
  // dangle. The zeros fill the padding, which CanvasReadRow leaves alone.
  rows.assign(canvas.height * canvas.rowBytes, 0);
  for (int32_t y = 0; y < canvas.height; ++y) {
    uint8_t* row = &rows[(canvas.height - y - 1) * canvas.rowBytes];
    CanvasReadRow(canvas, y, 0, canvas.width, row);
    if (canvas.depth == 24) swapRedAndBlue(row, canvas.width);
  }
  return canvas.bits = rows;
}

bool CanvasHasPixels(const tCanvas& canvas) {
  if (!isCanvasDepth(canvas.depth) || canvas.width < 1 || canvas.height < 1) return false;
  // Dividing by the height, already known to be at least 1, avoids a product that could overflow.
  return canvas.surface || (canvas.rowBytes >= packedRowBytes(canvas.depth, canvas.width) &&
                            canvas.rowBytes <= canvas.bits.size() / canvas.height);
}

void CanvasToPixmapOrder(tCanvas& canvas) {
  // An open canvas has pixels even while its bits are still empty, hence the second test. Neither
  // the order of the rows nor dibOrder changes here.
  if (!CanvasHasPixels(canvas) || canvas.bits.size() < canvas.height * canvas.rowBytes) return;
  for (int32_t y = 0; y < canvas.height; ++y) {
    const std::span<uint8_t> row = canvas.bits.subspan(y * canvas.rowBytes, canvas.rowBytes);
    if (canvas.depth == 24) swapRedAndBlue(row.data(), canvas.width);
    if (canvas.depth == 1) std::ranges::transform(row, row.begin(), std::bit_not<uint8_t>());
  }
}

void CanvasReadRow(const tCanvas& canvas, int32_t y, int32_t left, int32_t count, uint8_t* target) {
  const size_t depth = canvas.depth;
  if (!canvas.surface) {
    const uint8_t* row = &canvas.bits[(canvas.dibOrder ? canvas.height - y - 1 : y) * canvas.rowBytes];
    ummCopyBits(row, left * depth, target, 0, count * depth);
    if (depth == 24 && canvas.dibOrder) swapRedAndBlue(target, count);
  } else if (depth == 24) {
    copyImageRow(canvas.surface->image, y, left, count, target);
  } else {
    std::vector<uint8_t> colors(size_t{3} * count);
    copyImageRow(canvas.surface->image, y, left, count, colors.data());
    for (size_t x = 0; x * 3 < colors.size(); ++x) {
      ummPutBits(grayIndex(&colors[x * 3], canvas.depth), target, x * depth, depth);
    }
  }
}

CanvasResult CanvasForEachBand(tCanvas& canvas, const gui::Rect& area, const CanvasBandProcedure& procedure) {
  if (!CanvasHasPixels(canvas)) return CanvasResult::kFailed;
  // A padded copy makes the whole canvas one band, and leaves the caller's rows alone.
  const std::span<uint8_t> source = CanvasGetBits(canvas);
  const size_t rowBytes = dibStride(canvas.depth, canvas.width);
  std::vector<uint8_t> rows(canvas.height * rowBytes);
  for (int32_t y = 0; y < canvas.height; ++y) {
    std::copy_n(&source[y * canvas.rowBytes], std::min(rowBytes, canvas.rowBytes), &rows[y * rowBytes]);
  }

  tCanvas band;
  CanvasInitHeader(band, canvas.depth, {canvas.width, canvas.height}, rowBytes, rows);
  band.colorTable = canvas.colorTable;
  // The conversion is its own inverse, so here it leads back to blue first and to uninverted 1-bit
  // values.
  if (!canvas.dibOrder) CanvasToPixmapOrder(band);
  return procedure(band, area);
}

gui::Color CanvasRGBColor(uint16_t red, uint16_t green, uint16_t blue) {
  // One shift for all three keeps their proportions: 65535, 128, 0 becomes 255, 0, 0, not 255,
  // 128, 0.
  const int shift = std::max({red, green, blue}) < 256 ? 0 : 8;
  return {static_cast<uint8_t>(red >> shift), static_cast<uint8_t>(green >> shift),
          static_cast<uint8_t>(blue >> shift)};
}

gui::Rect CanvasMapRect(const gui::Rect& target, const gui::Rect& source, const gui::Rect& rect) {
  const auto map = [](int64_t edge, int64_t from, int64_t fromExtent, int64_t to, int64_t toExtent) {
    // Half the source extent is added to round to the nearest: from a width of 3 to one of 10,
    // edges 0, 1, 2, 3 land on 0, 3, 7, 10. An empty source extent puts both edges on the target's
    // first one.
    return static_cast<int32_t>(fromExtent == 0 ? to : to + (fromExtent / 2 + (edge - from) * toExtent) / fromExtent);
  };
  const auto mapX = [&](int32_t x) { return map(x, source.left, source.width(), target.left, target.width()); };
  const auto mapY = [&](int32_t y) { return map(y, source.top, source.height(), target.top, target.height()); };
  return {mapX(rect.left), mapY(rect.top), mapX(rect.right), mapY(rect.bottom)};
}
