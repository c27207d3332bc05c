#include "platform/gui/combo_widget.h"

#include <QtGui/qevent.h>
#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QStylePainter>
#include <QStyledItemDelegate>

#include "platform/gui/application.h"
#include "platform/gui/port.h"
#include "platform/gui/qt_text.h"

namespace gui {
namespace {

constexpr int kVisibleEntries = 22;

void askOwnerToDraw(const QWidget& box, QPainter& painter, int index, const QRect& area, bool selected) {
  Widget* widget = Widget::containing(&box);
  if (!widget || index < 0) return;
  painter.save();
  Port port(painter);
  widget->send({.code = MessageCode::kDrawItem,
                .source = widget,
                .value = selected,
                .item = index,
                .area = fromQt(area),
                .port = &port});
  painter.restore();
}

class OwnerDrawnDelegate final : public QStyledItemDelegate {
 public:
  using QStyledItemDelegate::QStyledItemDelegate;

  void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override {
    const bool selected = option.state & QStyle::State_Selected;
    painter->fillRect(option.rect, selected ? option.palette.highlight() : option.palette.base());
    askOwnerToDraw(*static_cast<QWidget*>(parent()), *painter, index.row(), option.rect, selected);
  }

  QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
    constexpr int kPadding = 8;
    return QStyledItemDelegate::sizeHint(option, index).expandedTo({0, option.fontMetrics.height() + kPadding});
  }
};

/// Whoever scrolls past it must not choose something else.
class Box : public QComboBox {
  void wheelEvent(QWheelEvent* event) override { event->ignore(); }
};

class OwnerDrawnBox final : public Box {
 public:
  OwnerDrawnBox() { setItemDelegate(new OwnerDrawnDelegate(this)); }

 private:
  void paintEvent(QPaintEvent*) override {
    QStylePainter painter(this);
    QStyleOptionComboBox option;
    initStyleOption(&option);
    painter.drawComplexControl(QStyle::CC_ComboBox, option);
    const QRect field = style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, this);
    askOwnerToDraw(*this, painter, currentIndex(), field, false);
  }
};

std::unique_ptr<QWidget> makeBox(ComboKind kind) {
  ensureApplication();
  std::unique_ptr<QComboBox> box(kind == ComboKind::kOwnerDrawn ? new OwnerDrawnBox : new Box);
  box->setMaxVisibleItems(kVisibleEntries);
  box->setEditable(kind == ComboKind::kEditable);
  box->setInsertPolicy(QComboBox::NoInsert);
  if (box->isEditable()) {
    box->setCompleter(nullptr);
    box->lineEdit()->setAcceptDrops(false);
    // Qt would take a typed text that equals an entry for a choice when the field is left.
    box->setDuplicatesEnabled(true);
    QObject::disconnect(box->lineEdit(), &QLineEdit::editingFinished, box.get(), nullptr);
  }
  return box;
}

}  // namespace

ComboWidget::ComboWidget(Widget* parent, ComboKind kind) : Widget(makeBox(kind), parent) {
  const auto report = [this, alive = weak()](Notification what) {
    if (!alive.expired()) send({.code = MessageCode::kCommand, .source = this, .notification = what});
  };
  QObject::connect(box(), &QComboBox::activated, [=] { report(Notification::kSelectionChanged); });
  if (QLineEdit* field = box()->lineEdit()) {
    watchPart(field);
    keepToOneLine(*field);
    QObject::connect(field, &QLineEdit::textEdited, [=] { report(Notification::kValueChanged); });
  }
}

QComboBox* ComboWidget::box() const { return static_cast<QComboBox*>(native()); }

void ComboWidget::onChosen(std::function<void(int32_t)> callback) {
  QObject::connect(box(), &QComboBox::activated, [callback, alive = weak()](int index) {
    if (!alive.expired()) callback(index);
  });
}

/// Left to itself, Qt chooses the first entry of a list, and a neighbour of one that is removed.
void ComboWidget::changeEntries(const std::function<void(QComboBox&)>& change) {
  if (!box()) return;
  const QPersistentModelIndex chosen = box()->model()->index(box()->currentIndex(), 0);
  const QString typed = box()->currentText();
  change(*box());
  if (box()->currentIndex() != chosen.row()) box()->setCurrentIndex(chosen.row());
  if (box()->isEditable() && box()->currentText() != typed) box()->setEditText(typed);
}

int32_t ComboWidget::count() const { return box() ? box()->count() : 0; }

void ComboWidget::insert(int32_t index, std::u16string_view text) {
  if (index >= 0 && index <= count()) changeEntries([&](QComboBox& box) { box.insertItem(index, toQt(text)); });
}

void ComboWidget::insertSeparator(int32_t index) {
  if (index >= 0 && index <= count()) changeEntries([&](QComboBox& box) { box.insertSeparator(index); });
}

void ComboWidget::remove(int32_t index) {
  changeEntries([&](QComboBox& box) { box.removeItem(index); });
}

void ComboWidget::clear() { changeEntries(&QComboBox::clear); }

std::u16string ComboWidget::textAt(int32_t index) const {
  return box() ? box()->itemText(index).toStdU16String() : std::u16string();
}

void ComboWidget::setTextAt(int32_t index, std::u16string_view text) {
  changeEntries([&](QComboBox& box) { box.setItemText(index, toQt(text)); });
}

intptr_t ComboWidget::dataAt(int32_t index) const { return box() ? box()->itemData(index).toLongLong() : 0; }

void ComboWidget::setDataAt(int32_t index, intptr_t data) {
  changeEntries([&](QComboBox& box) { box.setItemData(index, qlonglong{data}); });
}

int32_t ComboWidget::current() const { return box() ? box()->currentIndex() : kNone; }

void ComboWidget::setCurrent(int32_t index) {
  if (box()) box()->setCurrentIndex(index);
}

std::u16string ComboWidget::text() const { return box() ? box()->currentText().toStdU16String() : std::u16string(); }

void ComboWidget::setEditText(std::u16string_view text) {
  if (box()) box()->setEditText(toQt(text));
}

bool ComboWidget::canUndo() const { return box() && box()->lineEdit() && box()->lineEdit()->isUndoAvailable(); }

bool isListOpen() { return QApplication::activePopupWidget(); }

void ComboWidget::edit(EditAction action) {
  QLineEdit* field = box() ? box()->lineEdit() : nullptr;
  if (!field) return;
  switch (action) {
    case EditAction::kUndo:
      return field->undo();
    case EditAction::kRedo:
      return field->redo();
    case EditAction::kCut:
      return field->cut();
    case EditAction::kCopy:
      return field->copy();
    case EditAction::kPaste:
      return field->paste();
    case EditAction::kDelete:
      return field->insert({});
    case EditAction::kSelectAll:
      return field->selectAll();
  }
}

}  // namespace gui
