/*
 * Provides the area that holds child windows, tells their contents when they become current or
 * cease to be, and paints a hint while none is visible. Qt's activation signal leads to
 * changeCurrent(), which keeps its own record of the current child and sends the messages;
 * activeMdiChild() reads that record. The free functions accept any widget and do nothing, or
 * answer null, when it is no such area.
 */
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QPainter>
#include <algorithm>

#include "platform/gui/application.h"
#include "platform/gui/mdi_hint.h"
#include "platform/gui/qt_conversions.h"
#include "platform/gui/system_colors.h"
#include "platform/gui/widget.h"
#include "platform/gui/window_shell_parts.h"

namespace gui {
namespace {

/// Keeps its current child while another top-level window has the keyboard, unlike a plain QMdiArea.
class MdiArea final : public QMdiArea {
 public:
  MdiArea() {
    setHorizontalScrollBarPolicy(Qt::ScrollBarAsNeeded);
    setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
    setBackground(toQt(systemColor(SystemColor::kWorkspace)));
    setActivationOrder(StackingOrder);
    connect(this, &QMdiArea::subWindowActivated, this, &MdiArea::changeCurrent);
  }
  // The base class still signals while it deletes its children.
  ~MdiArea() override { disconnect(this, &QMdiArea::subWindowActivated, this, nullptr); }

  void setHint(const QString& title, const QString& advice) {
    hintTitle_ = title;
    hintAdvice_ = advice;
    viewport()->update();
  }

  // A child that was closed by hiding it can still be the recorded one, but doesn't count as
  // active.
  Widget* currentContent() const { return current_ && current_->isVisible() ? contentOfFrame(current_) : nullptr; }

 protected:
  // Ctrl+Tab is the framework's to interpret.
  bool eventFilter(QObject* watched, QEvent* event) override {
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
    // False lets a key go on to its receiver, without the base class seeing it.
    return !isKey && QMdiArea::eventFilter(watched, event);
  }

  void changeEvent(QEvent* event) override {
    // The brush is a copy of the colour and doesn't follow the system's colours by itself.
    if (event->type() == QEvent::PaletteChange) setBackground(toQt(systemColor(SystemColor::kWorkspace)));
    QMdiArea::changeEvent(event);
  }

  void paintEvent(QPaintEvent* event) override {
    QMdiArea::paintEvent(event);
    // Also true for an empty list, so the hint appears both without children and when all are
    // hidden.
    if (!std::ranges::all_of(subWindowList(), &QWidget::isHidden)) return;
    constexpr qreal kTitleScale = 1.6;
    constexpr int kInkLimit = 140;
    QPainter painter(viewport());
    const QColor background = toQt(systemColor(SystemColor::kWorkspace));
    // A background of grey 128 gets white text, one of 192 black.
    painter.setPen(qGray(background.rgb()) < kInkLimit ? Qt::white : Qt::black);
    // The upper half. In a viewport 600 high the title stands at the bottom of rows 0 to 299, and
    // the advice starts at row 300.
    const QRect half = viewport()->rect().adjusted(0, 0, 0, -viewport()->height() / 2);
    painter.drawText(half.translated(0, half.height()), Qt::AlignHCenter | Qt::AlignTop | Qt::TextWordWrap,
                     hintAdvice_);
    QFont large = painter.font();
    large.setPointSizeF(large.pointSizeF() * kTitleScale);
    painter.setFont(large);
    painter.drawText(half.adjusted(0, 0, 0, -QFontMetrics(large).descent()), Qt::AlignHCenter | Qt::AlignBottom,
                     hintTitle_);
  }

 private:
  void changeCurrent(QMdiSubWindow* child) {
    // The hint comes and goes as a whole, also where no window was.
    viewport()->update();
    // Qt reports null when the whole window loses the keyboard. Ignoring it keeps the record, so
    // that coming back to the same child sends no messages.
    if (!child || child == current_) return;
    // The record changes before any message goes out, so a handler of kDeactivate that asks for
    // the active child already gets the new one. Both pointers become null if a handler destroys
    // their child.
    const QPointer<QMdiSubWindow> previous = std::exchange(current_, child);
    if (Widget* content = contentOfFrame(previous)) content->send({.code = MessageCode::kDeactivate});
    if (Widget* content = contentOfFrame(current_)) content->send({.code = MessageCode::kActivate});
  }

  QPointer<QMdiSubWindow> current_;
  QString hintTitle_;
  QString hintAdvice_;
};

}  // namespace

std::unique_ptr<Widget> makeMdiArea(Widget& parent) {
  ensureApplication();
  return std::make_unique<Widget>(std::make_unique<MdiArea>(), &parent);
}

void setMdiHint(Widget& area, std::u16string_view title, std::u16string_view advice) {
  if (auto* mdiArea = dynamic_cast<MdiArea*>(area.native())) mdiArea->setHint(toQt(title), toQt(advice));
}

Widget* activeMdiChild(const Widget& area) {
  const auto* mdiArea = dynamic_cast<const MdiArea*>(area.native());
  return mdiArea ? mdiArea->currentContent() : nullptr;
}

void activateNextMdiChild(Widget& area, bool backwards) {
  auto* mdiArea = qobject_cast<QMdiArea*>(area.native());
  if (!mdiArea) return;
  // Activating a child changes the stacking order, so stepping through that could go back and
  // forth between two children. The creation order stays put.
  QList<QMdiSubWindow*> children = mdiArea->subWindowList(QMdiArea::CreationOrder);
  children.removeIf([](const QMdiSubWindow* child) { return !child->isVisible(); });
  if (children.isEmpty()) return;
  // Without a visible current child indexOf() gives -1, and stepping starts from the first.
  const qsizetype current = std::max<qsizetype>(children.indexOf(mdiArea->currentSubWindow()), 0);
  // Going back adds size - 1 to avoid a negative remainder: from child 0 of 3, (0 + 2) % 3 is 2,
  // the last. A single child leads to itself.
  mdiArea->setActiveSubWindow(children[(current + (backwards ? children.size() - 1 : 1)) % children.size()]);
}

}  // namespace gui
