#include "platform/gui/button_widget.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QPushButton>
#include <QRadioButton>

#include "platform/gui/application.h"
#include "platform/gui/qt_conversions.h"

namespace gui {
namespace {

template <class Button>
class Passive final : public Button {
  void nextCheckState() override {}
};

std::unique_ptr<QWidget> makeButton(ButtonKind kind) {
  ensureApplication();
  if (kind == ButtonKind::kCheckBox) return std::make_unique<Passive<QCheckBox>>();
  if (kind == ButtonKind::kPush) return std::make_unique<QPushButton>();
  auto radio = std::make_unique<Passive<QRadioButton>>();
  // Which one is on is for the framework to say. Without its "exclusive" mark it would pass for a check box.
  auto* alone = new QButtonGroup(radio.get());
  alone->setExclusive(false);
  alone->addButton(radio.get());
  return radio;
}

}  // namespace

ButtonWidget::ButtonWidget(Widget* parent, ButtonKind kind, std::u16string_view title)
    : Widget(makeButton(kind), parent) {
  setTitle(title);
}

void ButtonWidget::setTitle(std::u16string_view title) {
  auto* button = static_cast<QAbstractButton*>(native());
  if (!button) return;
  button->setText(toQt(title).replace("\r\n", "\n").replace('\r', '\n'));
  button->setShortcut({});
}

void ButtonWidget::setState(int32_t state) {
  if (auto* box = qobject_cast<QCheckBox*>(native())) {
    box->setCheckState(state == 0 ? Qt::Unchecked : state == 1 ? Qt::Checked : Qt::PartiallyChecked);
  } else if (auto* radio = qobject_cast<QRadioButton*>(native())) {
    radio->setChecked(state != 0);
  }
}

void ButtonWidget::setDefault(bool isDefault) {
  if (auto* button = qobject_cast<QPushButton*>(native())) button->setDefault(isDefault);
}

Size ButtonWidget::naturalSize() const { return native() ? fromQt(native()->sizeHint()) : Size{}; }

void ButtonWidget::onClicked(std::function<void()> callback) {
  QObject::connect(static_cast<QAbstractButton*>(native()), &QAbstractButton::clicked, [callback, alive = weak()] {
    if (!alive.expired()) callback();
  });
}

}  // namespace gui
