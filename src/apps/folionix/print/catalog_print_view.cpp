#include "apps/folionix/print/catalog_print_view.h"

#include <algorithm>
#include <numeric>

#include "apps/folionix/records/record_drawing.h"
#include "base/error/error.h"
#include "model/collection/multi_catalog_collection.h"
#include "platform/gui/port.h"

namespace {

/// Paper is finer than the screen, so thumbnails keep more of their pixels.
constexpr double kPictureScale = 3;
constexpr int32_t kTileGap = 12;
constexpr int32_t kTitleMargin = 6;
constexpr gui::Color kRuleColor{0xC8, 0xC8, 0xC8};

/// The view set's colours are meant for its background, which is not printed.
CViewFields forPaper(CViewFields fields) {
  if (fields.background.followsTheme()) return fields;
  for (tViewFieldInfo& field : fields.fields) field.color.reset();
  return fields;
}

}  // namespace

CCatalogPrintView::CCatalogPrintView(CCollectionData& data, CViewFields fields, std::vector<int32_t> columnWidths,
                                     const CXString& title, bool selectionOnly)
    : CPrintView(title, data.CountSelected() > 0, selectionOnly),
      data_(data),
      fields_(forPaper(std::move(fields))),
      columnWidths_(std::move(columnWidths)) {}

// ---- Pages

void CCatalogPrintView::CountTiles(ZT_Printer*, const ZT_Rect& area, uint16_t* across, uint16_t* down) {
  records_.clear();
  if (GetDialogOption()) {
    auto selected = data_.TakeSelectedRecords();
    if (!selected) NoteUnreadable();
    records_ = std::move(selected).value_or(std::vector<tRecordRec>());
  } else if (!data_.GetCollection()->getFoundRecords(&records_)) {
    NoteUnreadable();
  }
  const ZT_Size body(std::max<int32_t>(GetBody(area).Width(), 1), std::max<int32_t>(GetBody(area).Height(), 1));
  IsTable() ? LayOutTable(body) : LayOutGrid(body);
  const auto height = static_cast<int32_t>(body.Height() / pointsPerUnit_);
  perPage_ = perLine_ * std::max((height - titlesHeight_) / cell_.height, 1);
  *across = 1;
  *down = PagesFor(std::ssize(records_), perPage_);
}

void CCatalogPrintView::LayOutGrid(const ZT_Size& body) {
  const gui::Size tile = record_drawing::tileSize(fields_);
  const gui::Size least{tile.width + kTileGap, tile.height + kTileGap};
  pointsPerUnit_ =
      std::min({kPointsPerPixel, double(body.Width()) / least.width, double(body.Height()) / least.height});
  const auto width = static_cast<int32_t>(body.Width() / pointsPerUnit_);
  perLine_ = std::max(width / least.width, 1);
  cell_ = {width / perLine_, least.height};
}

void CCatalogPrintView::LayOutTable(const ZT_Size& body) {
  cell_ = {std::max(std::reduce(columnWidths_.begin(), columnWidths_.end()), 1), record_drawing::rowHeight(fields_)};
  titlesHeight_ = gui::Font().lineHeight() + kTitleMargin;
  pointsPerUnit_ = std::min(kPointsPerPixel, double(body.Width()) / cell_.width);
}

// ---- Drawing

std::optional<ShownRecord> CCatalogPrintView::Read(const tRecordRec& record) {
  const ErrorSilencer silence;
  const tInfoItemRec item{record, data_.GetAssetTag(record, fields_.GetFieldUIDs())};
  if (!item.tag && !data_.IsDeleted(record)) NoteUnreadable();
  return item.tag ? std::optional(readShownRecord(data_, item, fields_, kPictureScale)) : std::nullopt;
}

void CCatalogPrintView::DrawPage(const ZT_Rect& body, int32_t page) {
  const int64_t start = int64_t{page - 1} * perPage_;
  const auto draw = [&](gui::Port& port) {
    if (IsTable()) DrawColumnTitles(port);
    for (int32_t place = 0; place < perPage_ && start + place < std::ssize(records_); ++place) {
      if (const auto record = Read(records_[start + place])) DrawRecord(port, *record, place);
    }
  };
  DrawScaled(body.GetLeftTop(), draw, pointsPerUnit_);
}

void CCatalogPrintView::DrawColumnTitles(gui::Port& port) const {
  const gui::PortStateGuard state(port);
  port.state().font = gui::Font({.bold = true});
  int32_t left = 0;
  for (int32_t column = 0; column < fields_.CountFields(); ++column) {
    const tViewFieldInfo& field = fields_.fields[column];
    const int32_t right = left + columnWidths_[column];
    port.drawText({left + kTitleMargin, 0, right - kTitleMargin, titlesHeight_}, field.displayName.view(),
                  {.alignment = field.isNumber() ? gui::Alignment::kRight : gui::Alignment::kLeft,
                   .singleLine = true,
                   .centerVertically = true,
                   .endEllipsis = true});
    left = right;
  }
  port.fill(gui::Rect{0, titlesHeight_ - 1, cell_.width, titlesHeight_}, {gui::kBlack});
}

void CCatalogPrintView::DrawRecord(gui::Port& port, const ShownRecord& record, int32_t placeOnPage) const {
  gui::Rect area = gui::Rect::at(
      {placeOnPage % perLine_ * cell_.width, titlesHeight_ + placeOnPage / perLine_ * cell_.height}, cell_);
  if (!IsTable()) return record_drawing::drawTile(port, area, fields_, record, gui::kWhite);

  port.fill(gui::Rect{area.left, area.bottom - 1, area.right, area.bottom}, {kRuleColor});
  for (int32_t column = 0; column < fields_.CountFields(); ++column) {
    area.right = area.left + columnWidths_[column];
    record_drawing::drawCell(port, area, fields_, column, record, gui::kWhite);
    area.left = area.right;
  }
}
