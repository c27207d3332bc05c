/*
 * Answers the drag events of one widget, through its drop handler if it has one and otherwise by
 * turning dropped files into a kDropFiles message. Both ways yield effect bits, which are cut down
 * to what the drag allows and handed back to Qt as one action. The data is wrapped when a drag
 * enters and stays in data_ for the drop, so the entry has to come first.
 */
#include "platform/gui/drop_site.h"

#include <QDropEvent>
#include <QWidget>
#include <bit>

#include "platform/gui/event_funnel.h"
#include "platform/gui/event_translation.h"
#include "platform/gui/mime_data.h"
#include "platform/gui/qt_conversions.h"
#include "platform/gui/widget.h"

namespace gui {
namespace {

/// What the program drags itself is offered as files only for other programs.
class OwnDrag final : public DataSource {
 public:
  explicit OwnDrag(const QMimeData* mime) : all_(mime) {}

  std::vector<DataFormat> formats() const override {
    std::vector<DataFormat> offered = all_.formats();
    std::erase(offered, kFormatFiles);
    return offered;
  }
  std::optional<DataBytes> data(DataFormat format) const override {
    return format == kFormatFiles ? std::nullopt : all_.data(format);
  }

 private:
  const MimeSource all_;
};

// Qt names a source only for drags that began in this program.
std::unique_ptr<DataSource> dataOf(const QDropEvent& event) {
  if (event.source()) return std::make_unique<OwnDrag>(event.mimeData());
  return std::make_unique<MimeSource>(event.mimeData());
}

bool acceptsFiles(const QWidget& native) {
  for (QObject* child : native.children()) {
    if (auto* funnel = dynamic_cast<EventFunnel*>(child)) return funnel->dropSite().acceptsFiles();
  }
  return false;
}

}  // namespace

// The search starts at the parent and includes the window itself, but goes no further.
Widget* fileReceiverAbove(const Widget& widget) {
  for (const QWidget* native = widget.native(); native && !native->isWindow();) {
    native = native->parentWidget();
    if (acceptsFiles(*native)) return EventFunnel::widgetOf(native);
  }
  return nullptr;
}

bool DropSite::handle(QEvent& event, Widget& widget) {
  if (!isActive()) return false;
  const QEvent::Type type = event.type();
  // A leave event is no QDropEvent, so it must be dealt with before the cast below.
  if (type == QEvent::DragLeave) {
    if (handler_) handler_->dragLeave();
    return true;
  }
  if (type != QEvent::DragEnter && type != QEvent::DragMove && type != QEvent::Drop) return false;

  auto& drag = static_cast<QDropEvent&>(event);
  const uint32_t allowed = effectsOf(drag.possibleActions());
  // Effect bits are used as the values of Qt's actions: from 6 the lowest set bit is 2,
  // Qt::MoveAction.
  const uint32_t effects = (handler_ ? askHandler(drag, widget) : takeFiles(drag, widget)) & allowed;
  // Of several effects, the mildest.
  if (effects != kDropNone) drag.setDropAction(Qt::DropAction(1u << std::countr_zero(effects)));
  // A widget that refuses the entry hears nothing more, though another spot in it may take the drop.
  drag.setAccepted(effects != kDropNone || (handler_ && type == QEvent::DragEnter));
  return true;
}

uint32_t DropSite::askHandler(QDropEvent& event, const Widget& widget) {
  const DragState state{widget.toScreen(fromQt(event.position().toPoint())),
                        keyStateOf(event.modifiers(), event.buttons()), effectsOf(event.possibleActions())};
  if (event.type() == QEvent::DragMove) return handler_->dragOver(state);
  // Without an entry before it there is no data, and the drop is refused.
  if (event.type() == QEvent::Drop) return data_ ? handler_->drop(*data_, state) : kDropNone;
  // The handler may still refer to the last drag's data until it hears of this one.
  const std::unique_ptr<DataSource> previous = std::exchange(data_, dataOf(event));
  return handler_->dragEnter(*data_, state);
}

uint32_t DropSite::takeFiles(QDropEvent& event, Widget& widget) {
  if (event.source()) return kDropNone;
  // Until the drop only the presence of URLs is checked, so an accepted drag can still yield no
  // files and be refused in the end.
  if (event.type() != QEvent::Drop) return event.mimeData()->hasUrls() ? kDropCopy : kDropNone;
  const std::vector<std::string> files =
      unpackFileList(MimeSource(event.mimeData()).data(kFormatFiles).value_or(DataBytes()));
  if (files.empty()) return kDropNone;
  widget.send({.code = MessageCode::kDropFiles, .position = fromQt(event.position().toPoint()), .files = files});
  return kDropCopy;
}

}  // namespace gui
