#include "platform/gui/transfer.h"

#include <QApplication>
#include <QClipboard>
#include <QDrag>
#include <QEvent>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QTimer>
#include <QWidget>
#include <functional>

#include "platform/gui/application.h"
#include "platform/gui/drag_time.h"
#include "platform/gui/event_translation.h"
#include "platform/gui/held_input.h"
#include "platform/gui/input.h"
#include "platform/gui/mime_data.h"
#include "platform/gui/typing_guard.h"
#include "platform/gui/typing_guard_parts.h"
#include "platform/gui/widget.h"

namespace gui {
namespace {

constexpr std::chrono::milliseconds kContinuePeriod{50};

std::optional<std::chrono::steady_clock::time_point> gTimeOfDragMove;

QClipboard& clipboard() {
  ensureApplication();
  return *QGuiApplication::clipboard();
}

/// What the clipboard offers. The display's server and the clipboard's owner are asked only when that has changed,
/// since the menus want to know it dozens of times for each click.
const std::vector<DataFormat>& clipboardFormats() {
  static std::optional<std::vector<DataFormat>> known;
  static const auto connection = QObject::connect(&clipboard(), &QClipboard::dataChanged, [] { known.reset(); });
  if (!known) known = MimeSource(clipboard().mimeData()).formats();
  return *known;
}

/// Sees the end of a drag before Qt does, which tells the target at once, and keeps what comes behind it: Qt hands that
/// out in one go, while the press that began the drag is still being handled.
class ReleaseWatch final : public QObject {
 public:
  explicit ReleaseWatch(std::function<void()> onRelease) : onRelease_(std::move(onRelease)) {
    // The movement that began the drag may come again before this sees any, and is hardly younger than the press.
    gTimeOfDragMove = timeOfPress();
    // From within the drag, since the filter that is installed last is asked first.
    QMetaObject::invokeMethod(
        this,
        [this] {
          gTimeOfDragMove.reset();
          qApp->installEventFilter(this);
          HeldInput::instance().standFirst();
        },
        Qt::QueuedConnection);
  }

  ~ReleaseWatch() override {
    gTimeOfDragMove.reset();
    if (!isOver_) return;
    QCoreApplication::sendPostedEvents(nullptr, QEvent::MouseButtonRelease);
    HeldInput::instance().open(std::move(left_));
  }

  bool eventFilter(QObject* receiver, QEvent* event) override {
    // The menu would keep the drag from ending.
    if (event->type() == QEvent::ContextMenu) return true;
    if (isOver_) return takeSecondRelease(receiver, *event);
    // Meanwhile the mouse must not lead the drag elsewhere, and no key may overtake a click. Escape still cancels.
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
    if (isKey && static_cast<const QKeyEvent*>(event)->key() == Qt::Key_Escape) isBusy_ = false;
    if (isBusy_ && event->type() == QEvent::ShortcutOverride) {
      event->accept();
      return true;
    }
    if (isBusy_ && (isKey || event->isPointerEvent())) {
      if (receiver->isWindowType()) left_.emplace_back(receiver, *event);
      return true;
    }
    if (!isBusy_ && !isEnding_ && event->type() == QEvent::MouseMove) {
      gTimeOfDragMove = whenMade(static_cast<const QInputEvent&>(*event));
    }
    if (isBusy_ || isEnding_ || !isEnd(*event)) return false;
    if (event->type() == QEvent::MouseButtonRelease) prepareDrop();
    if (isOver_) return false;
    // The target may ask the user something now.
    isEnding_ = true;
    QCoreApplication::sendEvent(receiver, event);
    isOver_ = true;
    HeldInput::instance().close(depth_);
    qApp->installEventFilter(this);
    return true;
  }

 private:
  static bool isEnd(const QEvent& event) {
    return event.type() == QEvent::MouseButtonRelease ||
           (event.type() == QEvent::KeyPress && static_cast<const QKeyEvent&>(event).key() == Qt::Key_Escape);
  }

  void prepareDrop() {
    isBusy_ = true;
    if (onRelease_) std::exchange(onRelease_, nullptr)();
    isBusy_ = false;
  }

  /// Qt sends the release once more when the drag is over, for the window, which must have it before the next press.
  bool takeSecondRelease(QObject* receiver, const QEvent& event) {
    if (event.type() != QEvent::MouseButtonRelease || event.spontaneous() || !receiver->isWindowType()) return false;
    left_.emplace(left_.begin(), receiver, event);
    return true;
  }

  std::function<void()> onRelease_;
  std::vector<HeldEvent> left_;
  /// Of the loop that Qt runs for the drag.
  const int depth_ = loopDepth() + 1;
  bool isBusy_ = false;
  bool isEnding_ = false;
  bool isOver_ = false;
};

}  // namespace

std::optional<std::chrono::steady_clock::time_point> timeOfDragMove() { return gTimeOfDragMove; }

void setClipboard(std::span<const FormattedData> items) {
  if (items.empty()) return clipboard().clear();
  auto mime = std::make_unique<QMimeData>();
  for (const FormattedData& item : items) {
    putData(*mime, item.format, item.bytes);
    if (item.format == kFormatFiles) putCopiedFiles(*mime, item.bytes);
  }
  clipboard().setMimeData(mime.release());
}

bool clipboardHas(DataFormat format) { return std::ranges::count(clipboardFormats(), format) > 0; }

std::optional<DataBytes> clipboardData(DataFormat format) { return MimeSource(clipboard().mimeData()).data(format); }

uint32_t runDrag(Widget& widget, const DataSource& data, uint32_t allowedEffects, DragObserver* observer) {
  if (!widget.native()) return kDropNone;
  // Qt deletes the drag, and the drag its data.
  const QPointer<SourceMime> mime = new SourceMime(data);
  // A dialog that opens meanwhile may outlast it.
  const QPointer<QDrag> drag = new QDrag(widget.native());
  drag->setMimeData(mime);

  QTimer pulse;
  bool isWelcome = false;
  QObject::connect(drag, &QDrag::actionChanged, &pulse, [&](Qt::DropAction action) { isWelcome = action; });
  // The source hears of a drop into another program, as a key state without the button, while it can still get ready.
  const ReleaseWatch watch([&] {
    pulse.stop();
    if (observer && isWelcome && drag && !drag->target()) observer->continueDrag(currentKeyState() & ~kLeftButton);
  });
  if (observer) {
    QObject::connect(drag, &QDrag::actionChanged, &pulse,
                     [&](Qt::DropAction action) { observer->effectChanged(effectsOf(action)); });
    QObject::connect(&pulse, &QTimer::timeout, [&] {
      // Qt forgets the button once it has begun to drag.
      if (!observer->continueDrag(currentKeyState() | kLeftButton)) QDrag::cancel();
    });
    pulse.start(kContinuePeriod);
  }
  // Without a key, another program copies: dragging a file out never takes it away by surprise.
  const uint32_t effect = effectsOf(drag->exec(actionsOf(allowedEffects), Qt::CopyAction));
  if (mime) {
    // Another program may ask for the data only after the drop, when the source has moved on.
    if (effect != kDropNone && !(drag && drag->target())) mime->data(QStringLiteral("text/uri-list"));
    mime->detach();
  }
  return effect;
}

}  // namespace gui
