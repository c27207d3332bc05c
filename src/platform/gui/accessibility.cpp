#include "platform/gui/accessibility.h"

#include <QAccessible>
#include <QAccessibleWidget>
#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QMainWindow>
#include <QMdiSubWindow>
#include <QPointer>
#include <algorithm>
#include <deque>
#include <functional>
#include <unordered_map>

#include "platform/gui/qt_text.h"
#include "platform/gui/widget.h"

namespace gui {
namespace {

/// More than any list shows at once.
constexpr size_t kRememberedRows = 2000;

struct Part {
  AccessibleRole role = AccessibleRole::kContainer;
  bool enabled = true;
  bool checked = false;
  QString hint;
  /// What the window says of itself.
  QString message;
  AccessibleRows* rows = nullptr;
};

/// Of the self-drawn widgets.
std::unordered_map<const QObject*, Part>& parts() {
  static auto* const parts = new std::unordered_map<const QObject*, Part>;
  return *parts;
}

/// Null once the widget is being destroyed, when a screen reader may still ask for it.
Part* partOf(const QObject* widget) {
  const auto part = parts().find(widget);
  return part == parts().end() ? nullptr : &part->second;
}

AccessibleRows* rowsOf(const QObject* list) {
  const Part* part = partOf(list);
  return part ? part->rows : nullptr;
}

int countRowsOf(const QObject* list) {
  AccessibleRows* rows = rowsOf(list);
  return rows ? rows->countAccessibleRows() : 0;
}

/// Readers remember what an object has told them, so a row that has changed is another one.
bool isSame(const AccessibleRow& a, const AccessibleRow& b) {
  return a.item == b.item && a.text == b.text && a.branch == b.branch;
}

class RowInterface final : public QAccessibleInterface {
 public:
  RowInterface(QWidget& list, AccessibleRow row) : list_(&list), row_(std::move(row)) {}

  const AccessibleRow& row() const { return row_; }

  /// Readers go on to ask for a row that has just been left.
  bool isValid() const override { return list_; }
  QObject* object() const override { return nullptr; }
  QAccessibleInterface* parent() const override { return QAccessible::queryAccessibleInterface(list_); }
  QAccessibleInterface* child(int) const override { return nullptr; }
  QAccessibleInterface* childAt(int, int) const override { return nullptr; }
  int childCount() const override { return 0; }
  int indexOfChild(const QAccessibleInterface*) const override { return -1; }
  void setText(QAccessible::Text, const QString&) override {}

  QAccessible::Role role() const override {
    AccessibleRows* rows = rowsOf(list_);
    return rows && rows->isAccessibleTree() ? QAccessible::TreeItem : QAccessible::ListItem;
  }
  QString text(QAccessible::Text kind) const override {
    if (kind == QAccessible::Description) return toQt(row_.level);
    return kind == QAccessible::Name ? toQt(row_.text) : QString();
  }
  QRect rect() const override {
    const int index = place();
    if (index < 0) return {};
    const QRect area = toQt(rowsOf(list_)->accessibleRow(index).area);
    return {list_->mapToGlobal(area.topLeft()), area.size()};
  }
  QAccessible::State state() const override {
    QAccessible::State state;
    const int index = place();
    state.offscreen = index < 0;
    if (state.offscreen) return state;
    const AccessibleRow shown = rowsOf(list_)->accessibleRow(index);
    state.selectable = state.focusable = true;
    state.selected = shown.selected;
    state.focused = shown.focused && list_->hasFocus();
    state.expandable = shown.branch != AccessibleRow::Branch::kNone;
    state.expanded = shown.branch == AccessibleRow::Branch::kOpen;
    state.collapsed = shown.branch == AccessibleRow::Branch::kClosed;
    return state;
  }

  /// Among the rows in sight; -1 when it is no longer one of them.
  int place() const {
    const int count = countRowsOf(list_);
    if (count <= 0) return -1;
    const int index = row_.item - rowsOf(list_)->accessibleRow(0).item;
    return index >= 0 && index < count && isSame(rowsOf(list_)->accessibleRow(index), row_) ? index : -1;
  }

 private:
  const QPointer<QWidget> list_;
  const AccessibleRow row_;
};

/// A self-drawn widget. One with rows has them as its children.
class PartInterface final : public QAccessibleWidget {
 public:
  explicit PartInterface(QWidget& widget) : QAccessibleWidget(&widget) {}
  ~PartInterface() override {
    for (const RememberedRow& row : remembered_) QAccessible::deleteAccessibleInterface(row.id);
  }

  QAccessible::Role role() const override {
    const Part part = this->part();
    if (part.rows) return part.rows->isAccessibleTree() ? QAccessible::Tree : QAccessible::List;
    switch (part.role) {
      case AccessibleRole::kText:
        return QAccessible::StaticText;
      case AccessibleRole::kPicture:
        return QAccessible::Graphic;
      case AccessibleRole::kButton:
        return QAccessible::Button;
      case AccessibleRole::kSeparator:
        return QAccessible::Separator;
      case AccessibleRole::kToolBar:
        return QAccessible::ToolBar;
      case AccessibleRole::kGroup:
        return QAccessible::Grouping;
      default:
        return QAccessibleWidget::role();
    }
  }

  QAccessible::State state() const override {
    QAccessible::State state = QAccessibleWidget::state();
    state.disabled |= !part().enabled;
    state.checked = part().checked;
    return state;
  }

  QString text(QAccessible::Text kind) const override {
    const QString text = QAccessibleWidget::text(kind);
    if (kind != QAccessible::Name || !text.isEmpty()) return text;
    // The hint of a list is about the row under the mouse. In dialogs, a frame that has a name surrounds it.
    return part().rows && widget()->parentWidget() ? widget()->parentWidget()->accessibleName() : part().hint;
  }

  int childCount() const override { return part().rows ? countRowsOf(widget()) : QAccessibleWidget::childCount(); }

  QAccessibleInterface* child(int index) const override {
    if (!part().rows) return QAccessibleWidget::child(index);
    if (index < 0 || index >= childCount()) return nullptr;
    AccessibleRow row = part().rows->accessibleRow(index);
    const auto known =
        std::ranges::find_if(remembered_, [&](const RememberedRow& held) { return isSame(held.row->row(), row); });
    if (known != remembered_.end()) return known->row;
    if (remembered_.size() == kRememberedRows) {
      QAccessible::deleteAccessibleInterface(remembered_.front().id);
      remembered_.pop_front();
    }
    auto* added = new RowInterface(*widget(), std::move(row));
    remembered_.push_back({added, QAccessible::registerAccessibleInterface(added)});
    return added;
  }

  int indexOfChild(const QAccessibleInterface* child) const override {
    const auto* row = part().rows ? dynamic_cast<const RowInterface*>(child) : nullptr;
    return row ? row->place() : QAccessibleWidget::indexOfChild(child);
  }

  QAccessibleInterface* childAt(int x, int y) const override {
    if (!part().rows) return QAccessibleWidget::childAt(x, y);
    return firstRow(
        [&](const AccessibleRow& row) { return toQt(row.area).contains(widget()->mapFromGlobal(QPoint(x, y))); });
  }

  QAccessibleInterface* focusChild() const override {
    return part().rows ? firstRow(&AccessibleRow::focused) : QAccessibleWidget::focusChild();
  }

 private:
  struct RememberedRow {
    RowInterface* row;
    QAccessible::Id id;
  };

  Part part() const {
    const Part* part = partOf(widget());
    return part ? *part : Part();
  }

  template <class Predicate>
  QAccessibleInterface* firstRow(Predicate isWanted) const {
    for (int index = 0; index < childCount(); ++index) {
      if (std::invoke(isWanted, part().rows->accessibleRow(index))) return child(index);
    }
    return nullptr;
  }

  mutable std::deque<RememberedRow> remembered_;
};

/// A dialog, or a window inside another. Qt's own interfaces take the one for a main window, and see nothing in the
/// other unless Qt lays its content out.
class FrameInterface final : public QAccessibleWidget {
 public:
  using QAccessibleWidget::QAccessibleWidget;

  QString text(QAccessible::Text kind) const override {
    if (kind == QAccessible::Name) return widget()->windowTitle();
    return kind == QAccessible::Description ? messages() : QAccessibleWidget::text(kind);
  }

 private:
  QString messages() const {
    QStringList texts;
    for (const QWidget* each : widget()->findChildren<QWidget*>()) {
      const Part* part = partOf(each);
      const bool speaks = part && !part->message.isEmpty();
      if (speaks && each->window() == widget() && each->isVisibleTo(widget())) texts << part->message;
    }
    return texts.join('\n');
  }
};

QAccessibleInterface* makeInterface(const QString&, QObject* object) {
  if (partOf(object)) return new PartInterface(*static_cast<QWidget*>(object));
  if (auto* child = qobject_cast<QMdiSubWindow*>(object)) return new FrameInterface(child, QAccessible::Window);
  auto* window = qobject_cast<QMainWindow*>(object);
  return window && window->windowType() == Qt::Dialog ? new FrameInterface(window, QAccessible::Dialog) : nullptr;
}

}  // namespace

void makeAccessible(QWidget& native) {
  static const bool installed = (QAccessible::installFactory(makeInterface), true);
  if (!installed || !parts().try_emplace(&native).second) return;
  QObject::connect(&native, &QObject::destroyed, [widget = &native] { parts().erase(widget); });
}

void setAccessibleRole(Widget& widget, AccessibleRole role) {
  if (Part* part = partOf(widget.native())) part->role = role;
}

void setAccessibleState(Widget& widget, bool enabled, bool checked) {
  Part* part = partOf(widget.native());
  if (!part) return;
  part->enabled = enabled;
  part->checked = checked;
}

void setAccessibleName(Widget& widget, std::u16string_view name) {
  QWidget* native = widget.native();
  if (!native) return;
  const QString text = toQtText(name);
  native->setAccessibleName(text);
  // A combo box tells its value instead, and the keyboard may be in the editor inside.
  if (auto* box = qobject_cast<QComboBox*>(native)) {
    box->setAccessibleDescription(text);
    if (box->lineEdit()) box->lineEdit()->setAccessibleName(text);
  }
}

void setAccessibleHint(Widget& widget, std::u16string_view text) {
  if (Part* part = partOf(widget.native())) {
    part->hint = toQtText(text);
  } else if (widget.native() && widget.native()->accessibleName().isEmpty()) {
    widget.native()->setAccessibleDescription(toQtText(text));
  }
}

void setAccessibleMessage(Widget& inside, std::u16string_view text) {
  if (Part* part = partOf(inside.native())) part->message = toQtText(text);
}

void setAccessibleRows(Widget& widget, AccessibleRows* rows) {
  Part* part = partOf(widget.native());
  if (!part) return;
  part->rows = rows;
  if (!rows) return;
  // Qt speaks of the list itself once it has the keyboard, so the row has to wait until then.
  QObject::connect(
      qApp, &QApplication::focusChanged, widget.native(),
      [weak = widget.weak()] {
        if (const std::shared_ptr<Widget> list = weak.lock()) announceFocusedRow(*list);
      },
      Qt::QueuedConnection);
}

void announceFocusedRow(const Widget& widget) {
  if (!QAccessible::isActive() || !widget.hasFocus()) return;
  const QAccessibleInterface* list = QAccessible::queryAccessibleInterface(widget.native());
  QAccessibleInterface* row = list ? list->focusChild() : nullptr;
  if (!row) return;
  QAccessibleEvent event(row, QAccessible::Focus);
  QAccessible::updateAccessibility(&event);
}

}  // namespace gui
