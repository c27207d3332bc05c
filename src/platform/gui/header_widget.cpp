/*
 * Keeps the columns of a header and mirrors them in a Qt header view. Calls from the program
 * change columns_ first and then the view's item model. Clicks and dragged dividers come the other
 * way: the view's signals end in report(), which tells the parent. The parent's handler may change
 * or destroy the header, so the view looks its owner up again and checks the column after such a
 * call.
 */
#include "platform/gui/header_widget.h"

#include <QHeaderView>
#include <QPainter>
#include <QStandardItemModel>

#include "platform/gui/application.h"
#include "platform/gui/port.h"
#include "platform/gui/qt_conversions.h"

namespace gui {

class HeaderWidget::View final : public QHeaderView {
 public:
  static std::unique_ptr<QWidget> make(bool clickable) {
    ensureApplication();
    return std::make_unique<View>(clickable);
  }

  explicit View(bool clickable) : QHeaderView(Qt::Horizontal), titles(new QStandardItemModel(this)) {
    setModel(titles);
    setSectionsClickable(clickable);
    // Lets a column be as narrow as 0, which Qt's own minimum would prevent.
    setMinimumSectionSize(0);
    setTextElideMode(Qt::ElideRight);
    setFocusPolicy(Qt::NoFocus);
    connect(this, &QHeaderView::sectionClicked, [this](int column) { report(Notification::kItemClicked, column); });
    connect(this, &QHeaderView::sectionResized, [this](int column) { onResized(column); });
  }

  void show(int position, const HeaderColumn& column) {
    constexpr size_t kMaxTitleLength = 4095;
    // An owner-drawn title stays empty, so that Qt paints only the section under what the parent
    // draws.
    const std::u16string_view title =
        column.ownerDrawn ? u"" : std::u16string_view(column.title).substr(0, kMaxTitleLength);
    auto item = std::make_unique<QStandardItem>(toQt(title));
    item->setTextAlignment(toQt(column.alignment) | Qt::AlignVCenter);
    if (!column.image.isNull()) item->setData(QPixmap::fromImage(column.image.native()), Qt::DecorationRole);
    titles->setHorizontalHeaderItem(position, item.release());
    // resizeSection emits sectionResized at once. With the flag still set, a width set by the
    // program from a drag's handler would be reported as a drag.
    const bool wasDragging = std::exchange(isDragging_, false);
    resizeSection(position, std::max(column.width, 0));
    isDragging_ = wasDragging;
  }

  QStandardItemModel* const titles;
  // Set only after construction; without a living owner, signals are ignored.
  std::weak_ptr<Widget> owner;

 private:
  HeaderWidget* header() const { return static_cast<HeaderWidget*>(owner.lock().get()); }

  void report(Notification notification, int column) {
    if (header()) header()->report(notification, column);
  }

  void onResized(int column) {
    if (!isDragging_ || !header()) return;
    // Read before the parent is told, as its handler may resize the column. kBeginTrack still
    // carries the old width: dragging from 100 to 104 reports 100 with kBeginTrack, then 104 with
    // kTrack.
    const int width = sectionSize(column);
    if (!std::exchange(tracked_, column)) report(Notification::kBeginTrack, column);
    if (header() && header()->holds(column)) header()->columns_[column].width = width;
    report(Notification::kTrack, column);
  }

  void mouseMoveEvent(QMouseEvent* event) override {
    // Only resizes made while Qt handles a mouse movement count as dragging.
    isDragging_ = true;
    QHeaderView::mouseMoveEvent(event);
    isDragging_ = false;
  }

  void mouseReleaseEvent(QMouseEvent* event) override {
    QHeaderView::mouseReleaseEvent(event);
    // A release without a resize since the press reports nothing, because tracked_ is then empty.
    if (const auto column = std::exchange(tracked_, std::nullopt)) report(Notification::kEndTrack, *column);
  }

  void paintSection(QPainter* painter, const QRect& rect, int column) const override {
    // Undoes whatever Qt's painting leaves set on the painter before the parent draws with it.
    painter->save();
    QHeaderView::paintSection(painter, rect, column);
    painter->restore();
    if (!header() || !header()->holds(column) || !header()->columns_[column].ownerDrawn) return;
    Port port(*painter);
    port.state().textBackground = TextBackground::kTransparent;
    port.intersectClip(fromQt(rect));
    // The port lives only for this call, so the parent must draw before it returns.
    header()->notifyParent({.code = MessageCode::kDrawItem, .item = column, .area = fromQt(rect), .port = &port});
  }

  bool isDragging_ = false;
  std::optional<int> tracked_;
};

HeaderWidget::HeaderWidget(Widget* parent, bool clickable) : Widget(View::make(clickable), parent) {
  view()->owner = weak();
}

HeaderWidget::View* HeaderWidget::view() const { return static_cast<View*>(native()); }

int32_t HeaderWidget::insert(int32_t position, const HeaderColumn& column) {
  // A negative position goes to the front; with 3 columns, 9 becomes 3.
  position = std::clamp(position, 0, count());
  columns_.insert(columns_.begin() + position, column);
  // Without a native view the columns are still kept.
  if (view()) {
    view()->titles->insertColumn(position);
    view()->show(position, column);
  }
  return position;
}

bool HeaderWidget::remove(int32_t position) {
  if (!holds(position)) return false;
  columns_.erase(columns_.begin() + position);
  if (view()) view()->titles->removeColumn(position);
  return true;
}

bool HeaderWidget::set(int32_t position, const HeaderColumn& column) {
  if (!holds(position)) return false;
  columns_[position] = column;
  if (view()) view()->show(position, column);
  return true;
}

std::optional<HeaderColumn> HeaderWidget::get(int32_t position) const {
  return holds(position) ? std::optional(columns_[position]) : std::nullopt;
}

void HeaderWidget::report(Notification notification, int32_t position) {
  // A handler may have removed the column since the signal came.
  if (!holds(position)) return;
  notifyParent({.code = MessageCode::kNotify,
                .value = columns_[position].width,
                .item = position,
                .notification = notification});
}

}  // namespace gui
