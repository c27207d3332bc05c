#include "platform/gui/accessibility.h"

#include <QAccessible>
#include <QAccessibleWidget>
#include <QPointer>
#include <algorithm>
#include <functional>
#include <unordered_map>
#include <vector>

#include "platform/gui/qt_conversions.h"
#include "platform/gui/widget.h"

namespace gui {
namespace {

std::unordered_map<const QObject*, AccessibleRows*>& rowSources() {
  static auto* const sources = new std::unordered_map<const QObject*, AccessibleRows*>;
  return *sources;
}

int countRowsOf(const QObject* list) {
  const auto rows = rowSources().find(list);
  return rows == rowSources().end() || !rows->second ? 0 : rows->second->countAccessibleRows();
}

/// For an index below the count.
AccessibleRow rowOf(const QObject* list, int index) { return rowSources().at(list)->accessibleRow(index); }

/// Stands for whichever row is in its place at the time.
class RowInterface final : public QAccessibleInterface {
 public:
  RowInterface(QWidget& list, int index) : list_(&list), index_(index) {}

  bool isValid() const override { return list_ && index_ < countRowsOf(list_); }
  QObject* object() const override { return nullptr; }
  QAccessibleInterface* parent() const override { return QAccessible::queryAccessibleInterface(list_); }
  QAccessibleInterface* child(int) const override { return nullptr; }
  QAccessibleInterface* childAt(int, int) const override { return nullptr; }
  int childCount() const override { return 0; }
  int indexOfChild(const QAccessibleInterface*) const override { return -1; }
  QAccessible::Role role() const override { return QAccessible::ListItem; }
  void setText(QAccessible::Text, const QString&) override {}

  QString text(QAccessible::Text kind) const override {
    return isValid() && kind == QAccessible::Name ? toQt(row().text) : QString();
  }
  QRect rect() const override {
    if (!isValid()) return {};
    const QRect area = toQt(row().area);
    return {list_->mapToGlobal(area.topLeft()), area.size()};
  }
  QAccessible::State state() const override {
    QAccessible::State state;
    state.invalid = !isValid();
    if (state.invalid) return state;
    const AccessibleRow shown = row();
    state.selectable = state.focusable = true;
    state.selected = shown.selected;
    state.focused = shown.focused && list_->hasFocus();
    return state;
  }

 private:
  AccessibleRow row() const { return rowOf(list_, index_); }

  const QPointer<QWidget> list_;
  const int index_;
};

class ListInterface final : public QAccessibleWidget {
 public:
  explicit ListInterface(QWidget& list) : QAccessibleWidget(&list, QAccessible::List) {}
  ~ListInterface() override {
    for (const QAccessible::Id id : children_) QAccessible::deleteAccessibleInterface(id);
  }

  int childCount() const override { return countRowsOf(widget()); }

  QAccessibleInterface* child(int index) const override {
    if (index < 0 || index >= childCount()) return nullptr;
    while (std::ssize(children_) <= index) {
      auto* row = new RowInterface(*widget(), static_cast<int>(children_.size()));
      children_.push_back(QAccessible::registerAccessibleInterface(row));
    }
    return QAccessible::accessibleInterface(children_[index]);
  }

  int indexOfChild(const QAccessibleInterface* row) const override {
    const auto id = QAccessible::uniqueId(const_cast<QAccessibleInterface*>(row));
    const auto found = std::ranges::find(children_, id);
    return found == children_.end() ? -1 : static_cast<int>(found - children_.begin());
  }

  QAccessibleInterface* childAt(int x, int y) const override {
    return firstChild(
        [&](const AccessibleRow& row) { return toQt(row.area).contains(widget()->mapFromGlobal(QPoint(x, y))); });
  }

  QAccessibleInterface* focusChild() const override { return firstChild(&AccessibleRow::focused); }

 private:
  template <class Predicate>
  QAccessibleInterface* firstChild(Predicate isWanted) const {
    for (int index = 0; index < childCount(); ++index) {
      if (std::invoke(isWanted, rowOf(widget(), index))) return child(index);
    }
    return nullptr;
  }

  mutable std::vector<QAccessible::Id> children_;
};

QAccessibleInterface* makeInterface(const QString&, QObject* object) {
  return rowSources().contains(object) ? new ListInterface(*static_cast<QWidget*>(object)) : nullptr;
}

}  // namespace

void setAccessibleName(Widget& widget, std::u16string_view name) {
  if (widget.native()) widget.native()->setAccessibleName(toQt(name));
}

void setAccessibleRows(Widget& widget, AccessibleRows* rows) {
  QWidget* native = widget.native();
  if (!native) return;
  if (rowSources().empty()) QAccessible::installFactory(makeInterface);
  if (!rowSources().contains(native)) {
    QObject::connect(native, &QObject::destroyed, [native] { rowSources().erase(native); });
  }
  rowSources()[native] = rows;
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
