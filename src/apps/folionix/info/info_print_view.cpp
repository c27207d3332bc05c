/*
 * Splits the rows into pages and draws one page at a time. `CountTiles` measures the rows and
 * keeps where each page starts. `DrawPage` begins at that place and finds the end of the page by
 * the same heights and the same whole-line cut, so the two must be changed together. Both ask
 * `Rows` anew, which is empty once the contents' window is gone.
 */
#include "apps/folionix/info/info_print_view.h"

#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/shell/collection_window.h"

bool CInfoContents::Print(bool preview) {
  return CPrintView::PrintOrPreview(preview, std::make_unique<CInfoPrintView>(*this), &window_);
}

CInfoPrintView::CInfoPrintView(CInfoContents& contents)
    : CPrintView(contents.GetCollectionWindow().GetCollectionTitle()),
      contents_(contents),
      contentsAlive_(contents.GetPlatformWindow()->weak()) {}

std::vector<CInfoItem*> CInfoPrintView::Rows() const {
  return contentsAlive_.expired() ? std::vector<CInfoItem*>() : contents_.GetRows();
}

gui::Size CInfoPrintView::RoomIn(const ZT_Rect& body) {
  return {static_cast<int32_t>(body.Width() / kPointsPerPixel), static_cast<int32_t>(body.Height() / kPointsPerPixel)};
}

int32_t CInfoPrintView::PartOf(const CInfoItem& row, gui::Size room) {
  // At least 1, or `CountTiles` would never get to the end of a tall row on a page lower than one
  // line.
  return std::max(room.height - room.height % row.GetField().font.lineHeight(), 1);
}

void CInfoPrintView::CountTiles(ZT_Printer*, const ZT_Rect& area, uint16_t* across, uint16_t* down) {
  const gui::Size room = RoomIn(GetBody(area));
  const std::vector<CInfoItem*> rows = Rows();
  pageStarts_ = {{}};
  int32_t used = 0;
  for (size_t index = 0; index < rows.size(); ++index) {
    const int32_t height = rows[index]->PrintHeight(room.width);
    if (used > 0 && used + height > room.height) {
      pageStarts_.push_back({index});
      used = 0;
    }
    int32_t printed = 0;
    // With room for 100 and lines of 15, a page takes 90 of a tall row. One of 250 goes on at 90
    // and at 180, and its last 70 count as used on the third page.
    while (height - printed > room.height) {
      printed += PartOf(*rows[index], room);
      pageStarts_.push_back({index, printed});
    }
    used += height - printed;
  }
  *across = 1;
  *down = static_cast<uint16_t>(pageStarts_.size());
}

void CInfoPrintView::DrawPage(const ZT_Rect& body, int32_t page) {
  const gui::Size room = RoomIn(body);
  const std::vector<CInfoItem*> rows = Rows();
  const PageStart start = page >= 1 && page <= std::ssize(pageStarts_) ? pageStarts_[page - 1] : PageStart();
  DrawScaled(body.GetLeftTop(), [&](gui::Port& port) {
    int32_t top = -start.printed;
    for (size_t index = start.row; index < rows.size(); ++index) {
      const int32_t bottom = top + rows[index]->PrintHeight(room.width);
      const bool goesOn = bottom > room.height;
      // It starts the next page, as in `CountTiles`.
      if (goesOn && top > 0) return;
      const gui::PortStateGuard state(port);
      port.intersectClip({0, 0, room.width, goesOn ? PartOf(*rows[index], room) : room.height});
      rows[index]->PrintItem(port, {0, top, room.width, bottom});
      if (goesOn) return;
      top = bottom;
    }
  });
}
