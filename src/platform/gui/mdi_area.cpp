#include <QMdiArea>
#include <QMdiSubWindow>

#include "platform/gui/application.h"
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

  Widget* currentContent() const { return current_ && current_->isVisible() ? contentOfFrame(current_) : nullptr; }

 protected:
  // Ctrl+Tab is the framework's to interpret.
  bool eventFilter(QObject* watched, QEvent* event) override {
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
    return !isKey && QMdiArea::eventFilter(watched, event);
  }

 private:
  void changeCurrent(QMdiSubWindow* child) {
    if (!child || child == current_) return;
    const QPointer<QMdiSubWindow> previous = std::exchange(current_, child);
    if (Widget* content = contentOfFrame(previous)) content->send({.code = MessageCode::kDeactivate});
    if (Widget* content = contentOfFrame(current_)) content->send({.code = MessageCode::kActivate});
  }

  QPointer<QMdiSubWindow> current_;
};

}  // namespace

std::unique_ptr<Widget> makeMdiArea(Widget& parent) {
  ensureApplication();
  return std::make_unique<Widget>(std::make_unique<MdiArea>(), &parent);
}

Widget* activeMdiChild(const Widget& area) {
  const auto* mdiArea = dynamic_cast<const MdiArea*>(area.native());
  return mdiArea ? mdiArea->currentContent() : nullptr;
}

void activateNextMdiChild(Widget& area, bool backwards) {
  auto* mdiArea = qobject_cast<QMdiArea*>(area.native());
  if (!mdiArea) return;
  QList<QMdiSubWindow*> children = mdiArea->subWindowList(QMdiArea::CreationOrder);
  children.removeIf([](const QMdiSubWindow* child) { return !child->isVisible(); });
  if (children.isEmpty()) return;
  const qsizetype current = std::max<qsizetype>(children.indexOf(mdiArea->currentSubWindow()), 0);
  mdiArea->setActiveSubWindow(children[(current + (backwards ? children.size() - 1 : 1)) % children.size()]);
}

}  // namespace gui
