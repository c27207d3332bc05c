/*
 * Wraps a finished picture as a pixmap, or first draws one from QuickDraw data. Coming from data,
 * NewGWorldFromPicture reads the frame and chooses the size, DrawPicture renders the page at its
 * own dimensions and then scales it, and CreateFromPicture passes the result to CreateFromGWorld.
 * From then on the base class asks copyRow for the pixels.
 */
#include "plugins/sdk/pixmaps/gworld_pixmap.h"

#include "base/bytes/byte_reader.h"
#include "platform/media/importers/row_sink.h"
#include "plugins/sdk/pict/mac_pict_pixmap.h"

namespace {

constexpr uint64_t kMostPixels = 64 << 20;

/// Empty for a frame without area.
media::Size frameOf(ByteSpan picture) {
  ByteReader reader(picture, ByteOrder::kBig);
  // A 16-bit word precedes the frame, which is stored as top, left, bottom, right. The coordinates
  // are signed: a top of -10 and a bottom of 90 make a height of 100.
  reader.skip(sizeof(uint16_t));
  const int32_t top = reader.i16();
  const int32_t left = reader.i16();
  const int32_t height = reader.i16() - top;
  const int32_t width = reader.i16() - left;
  if (!reader.ok() || width <= 0 || height <= 0) return {};
  return {static_cast<uint32_t>(width), static_cast<uint32_t>(height)};
}

// Keeps the proportions and makes one side equal to the box. A frame of 200 by 100 in a box of 100
// by 100 becomes 100 by 50. Comparing products avoids fractions, and a very thin side still gets 1
// pixel.
media::Size fillBox(media::Size size, media::Size box) {
  const auto scaled = [](uint64_t side, uint64_t to, uint64_t from) {
    return static_cast<uint32_t>(std::max<uint64_t>(side * to / from, 1));
  };
  if (uint64_t{box.height} * size.width <= uint64_t{box.width} * size.height) {
    return {scaled(size.width, box.height, size.height), box.height};
  }
  return {box.width, scaled(size.height, box.width, size.width)};
}

media::Picture scaled(const media::Picture& source, media::Size size) {
  if (source.size == size) return source;
  media::RowSink sink(size, source.channels);
  sink.begin(source.size, media::RowLayout::kRgb);
  for (size_t y = 0; y < source.size.height; ++y) sink.write(source.row(y));
  return sink.finish();
}

}  // namespace

CGWorldPixmap::CGWorldPixmap(media::Picture picture) : picture_(std::move(picture)) {
  // Until the shape is set, the base class answers that there is no image. It is taken from the
  // member, since the parameter has been moved from.
  setShape({picture_.channels * 8, picture_.size.width, picture_.size.height});
}

HRESULT CGWorldPixmap::CreateFromGWorld(media::Picture picture, IPixmap** pixmap) {
  return makeObject<CGWorldPixmap>(std::move(picture)).handOut(pixmap);
}

HRESULT CGWorldPixmap::CreateFromPicture(ByteSpan picture, IPixmap** pixmap, media::Size box) {
  auto drawn = NewGWorldFromPicture(picture, box);
  return drawn ? CreateFromGWorld(std::move(*drawn), pixmap) : E_FAIL;
}

media::Result<media::Picture> CGWorldPixmap::NewGWorldFromPicture(ByteSpan picture, media::Size box) {
  const media::Size frame = frameOf(picture);
  if (frame.empty()) return media::Status::kDamaged;
  const media::Size size = box.empty() ? frame : fillBox(frame, box);
  media::MemorySource source(picture);
  return DrawPicture(source, size);
}

media::Result<media::Picture> CGWorldPixmap::DrawPicture(media::ByteSource& picture, media::Size size) {
  // Tested before rendering, so a size that is too large costs no drawing.
  if (size.area() > kMostPixels) return media::Status::kTooLarge;
  const auto page = makeObject<CMacPictPixmap>();
  if (!page->Render(picture)) return media::Status::kDamaged;
  uint32_t depth = 0;
  media::Picture drawn;
  page->getDimensions(&depth, &drawn.size.width, &drawn.size.height);
  drawn.pixels.resize(drawn.rowBytes() * drawn.size.height);
  page->getPixels(0, 0, drawn.size.width, drawn.size.height, static_cast<uint32_t>(drawn.pixels.size()),
                  drawn.pixels.data());
  return scaled(std::move(drawn), size);
}

bool CGWorldPixmap::copyRow(uint32_t y, uint32_t left, uint32_t count, uint8_t* target) {
  const uint8_t* source = picture_.row(y) + size_t{left} * picture_.channels;
  if (picture_.channels == 1) {
    // In a pixmap 0 is white.
    std::transform(source, source + count, target, [](uint8_t level) { return 255 - level; });
  } else {
    std::copy_n(source, size_t{count} * picture_.channels, target);
  }
  return true;
}
