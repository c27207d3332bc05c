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

void CInfoPrintView::CountTiles(ZT_Printer*, const ZT_Rect& area, uint16_t* across, uint16_t* down) {
  const gui::Size room = RoomIn(GetBody(area));
  const std::vector<CInfoItem*> rows = Rows();
  pageStarts_ = {0};
  int32_t used = 0;
  for (size_t index = 0; index < rows.size(); ++index) {
    const int32_t height = rows[index]->PrintHeight(room);
    if (used + height > room.height) {
      pageStarts_.push_back(index);
      used = 0;
    }
    used += height;
  }
  *across = 1;
  *down = static_cast<uint16_t>(pageStarts_.size());
}

void CInfoPrintView::DrawPage(const ZT_Rect& body, int32_t page) {
  const gui::Size room = RoomIn(body);
  const std::vector<CInfoItem*> rows = Rows();
  const size_t first = page >= 1 && page <= std::ssize(pageStarts_) ? pageStarts_[page - 1] : 0;
  DrawScaled(body.GetLeftTop(), [&](gui::Port& port) {
    int32_t top = 0;
    for (size_t index = first; index < rows.size(); ++index) {
      const int32_t height = rows[index]->PrintHeight(room);
      if (top + height > room.height) return;
      rows[index]->PrintItem(port, {0, top, room.width, top + height});
      top += height;
    }
  });
}
