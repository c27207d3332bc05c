// How a list view fits a picture into a tile, for its owner.
#include "framework/graphics/canvas.h"
#include "framework/graphics/theme.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "ui/images/image.h"
#include "ui/list/list_view.h"

namespace {

// Kept free above and below a framed picture, times the scale.
constexpr int32_t kFrameRoom = 2;
constexpr int32_t kErasedMargin = 2;
// Least depth of a shrunken picture: one of 1 bit becomes 8 bits deep, one of 24 stays as it is.
constexpr uint32_t kGreyDepth = 8;

// Changes the caller's pixmap itself. True means that it can be drawn, also when nothing had to be
// done: an edge of 0 or less sets no limit. With an edge of 100, a picture of 400 by 200 becomes
// 100 by 50.
bool shrinkToThumbnail(IPixmap* pixmap, int32_t edge) {
  uint32_t depth = 0;
  uint32_t width = 0;
  uint32_t height = 0;
  if (!pixmap || FAILED(pixmap->getDimensions(&depth, &width, &height))) return false;
  if (edge <= 0 || std::max(width, height) <= static_cast<uint32_t>(edge)) return true;
  const gui::Size fitted = scaledToFit({static_cast<int32_t>(width), static_cast<int32_t>(height)}, {edge, edge});
  const auto operations = queryInterface<IPixmapOperations>(pixmap);
  return operations && SUCCEEDED(operations->setFormat(std::max(depth, kGreyDepth), fitted.width, fitted.height));
}

/// A small picture is doubled, and any other fills the space one way.
ZT_Rect placeIn(const ZT_Rect& space, gui::Size picture, int32_t scale) {
  // In a space of 100 by 100 at scale 1, a picture of 30 by 20 is drawn as 60 by 40, at (20, 30).
  // One of 80 by 40 would be 160 wide when doubled, so it is fitted to 100 by 50, at (0, 25).
  const gui::Size doubled{2 * scale * picture.width, 2 * scale * picture.height};
  const bool isSmall = doubled.width < space.Width() && doubled.height < space.Height();
  const ZT_Size size(isSmall ? doubled : scaledToFit(picture, space.GetSize()));
  const ZT_Size spare = space.GetSize() - size;
  return {space.GetLeftTop() + ZT_Point(spare.Width() / 2, spare.Height() / 2), size};
}

}  // namespace

void CUI_Listview::RenderImage(IPixmap* pixmap, ZT_Rect& area, ZT_Canvas* canvas, int32_t scale, bool eraseAround,
                               bool draw) {
  CUI_Image image;
  if (shrinkToThumbnail(pixmap, look().thumbnailSize) && image.setIPixmap(pixmap)) {
    RenderImage(image, area, canvas, scale, eraseAround, draw);
  }
}

// The area goes in as the tile's space and comes back as the picture's place, without the frame.
// It stays unchanged if there is no port or the image is empty.
void CUI_Listview::RenderImage(const CUI_Image& image, ZT_Rect& area, ZT_Canvas* canvas, int32_t scale,
                               bool eraseAround, bool draw) {
  gui::Port* port = canvas ? canvas->GetPlatformPort() : nullptr;
  if (!port || image.getSize() == ZT_ZERO_SIZE) return;
  if (look().showFrame) area.Inset(0, kFrameRoom * scale);
  if (GetColumnCount() > 1) area.SetBottom(area.bottom() - scale);
  ZT_Rect space = area;
  space.Inset(scale * look().spacing, scale * look().spacing);
  const ZT_Rect picture = placeIn(space, image.getSize(), scale);

  if (eraseAround) {
    ZT_Rect around = area;
    around.Expand(kErasedMargin, kErasedMargin);
    // The picture's own place is cut out of the fill, so what is already drawn there stays, even
    // when `draw` is false.
    port->fill((ZT_Region(around) - ZT_Region(picture)).GetRegion(), {canvas->GetBackgroundColor()});
  }
  if (draw) image.Draw(canvas, picture);
  if (look().showFrame) {
    ZT_Rect frame = picture;
    // One pixel outside the picture, so that the frame covers none of it.
    frame.Expand(1, 1);
    port->frame(gui::Region(frame), {theme::line()}, 1);
  }
  area = picture;
}
