/*
 * Wraps Qt's progress bar, slider, spin box and size grip as widgets. Values from the program go
 * straight into the Qt control, while actions of the user leave through send: a slider reports its
 * position with a scroll code, a spin box only the steps asked for. The methods that set or read
 * values check native() first and do nothing, or answer 0, without a control.
 */
#include "platform/gui/range_widgets.h"

#include <QLineEdit>
#include <QProgressBar>
#include <QSizeGrip>
#include <QSlider>
#include <QSpinBox>

#include "platform/gui/application.h"
#include "platform/gui/qt_slider.h"

namespace gui {
namespace {

template <class Control, class... Arguments>
std::unique_ptr<QWidget> make(Arguments... arguments) {
  // Qt needs its application before the first QWidget, and this runs before the base class gets
  // one.
  ensureApplication();
  return std::make_unique<Control>(arguments...);
}

class SpinBox final : public QSpinBox {
 public:
  explicit SpinBox(bool withField) {
    if (!withField) lineEdit()->hide();
    setReadOnly(!withField);
  }

 private:
  // Qt itself allows no step beyond either end of the range, nor in a read-only box, which the one
  // without a field is. Here both arrows stay live, so the handler hears of these steps too.
  StepEnabled stepEnabled() const override { return StepUpEnabled | StepDownEnabled; }
  QString textFromValue(int value) const override { return QString::number(value, displayIntegerBase()).toUpper(); }

  void stepBy(int steps) override {
    Widget* widget = Widget::containing(this);
    // Says nothing when the nearest widget only encloses this box and is not its own wrapper.
    if (!widget || widget->native() != this) return;
    widget->send(
        {.code = MessageCode::kNotify, .source = widget, .value = steps, .notification = Notification::kValueChanged});
  }
};

}  // namespace

ProgressWidget::ProgressWidget() : Widget(make<QProgressBar>(), nullptr) {
  static_cast<QProgressBar*>(native())->setTextVisible(false);
}

void ProgressWidget::show(int32_t minimum, int32_t maximum, int32_t value) {
  auto* bar = static_cast<QProgressBar*>(native());
  if (!bar) return;
  // Qt animates an empty range without end.
  bar->setRange(minimum, std::max(maximum, minimum + 1));
  bar->setValue(value);
}

SliderWidget::SliderWidget(Orientation orientation)
    : Widget(make<QSlider>(orientation == Orientation::kVertical ? Qt::Vertical : Qt::Horizontal), nullptr) {
  auto* slider = static_cast<QSlider*>(native());
  const bool vertical = orientation == Orientation::kVertical;
  // Qt's vertical sliders have their minimum at the bottom. Both settings are needed, so that the
  // keys follow the turned picture.
  slider->setInvertedAppearance(vertical);
  slider->setInvertedControls(vertical);
  const auto report = [this, slider, vertical, alive = weak()](ScrollCode code) {
    if (alive.expired()) return;
    // During actionTriggered the slider's position is already the new one, while its value is
    // still the old.
    send({.code = vertical ? MessageCode::kVerticalScroll : MessageCode::kHorizontalScroll,
          .source = this,
          .value = slider->sliderPosition(),
          .scroll = code});
  };
  QObject::connect(slider, &QSlider::actionTriggered, [=](int action) {
    report(scrollCodeOf(action, slider->isSliderDown()));
    // A key press gives kLineDown and kEnd, for example. A drag gives kThumbTrack for each move,
    // and its kEnd only on release, after kThumbPosition.
    if (!slider->isSliderDown()) report(ScrollCode::kEnd);
  });
  QObject::connect(slider, &QSlider::sliderReleased, [=] {
    report(ScrollCode::kThumbPosition);
    report(ScrollCode::kEnd);
  });
}

void SliderWidget::show(int32_t maximum, int32_t value, int32_t tickInterval) {
  constexpr int32_t kPages = 5;
  auto* slider = static_cast<QSlider*>(native());
  if (!slider) return;
  slider->setRange(0, maximum);
  // A maximum of 100 gives pages of 20; one of 3 would give 0, and so gets 1.
  slider->setPageStep(std::max(maximum / kPages, 1));
  slider->setTickPosition(tickInterval > 0 ? QSlider::TicksBelow : QSlider::NoTicks);
  slider->setTickInterval(tickInterval);
  slider->setValue(value);
}

SpinWidget::SpinWidget(bool withField) : Widget(make<SpinBox>(withField), nullptr) {}

void SpinWidget::setRange(int32_t minimum, int32_t maximum) {
  if (native()) static_cast<QSpinBox*>(native())->setRange(minimum, maximum);
}

void SpinWidget::setBase(int32_t base) {
  if (native()) static_cast<QSpinBox*>(native())->setDisplayIntegerBase(base);
}

void SpinWidget::setValue(int32_t value) {
  auto* box = static_cast<QSpinBox*>(native());
  if (!box) return;
  box->setValue(value);
  if (box->hasFocus()) box->selectAll();
}

int32_t SpinWidget::value() const { return native() ? static_cast<QSpinBox*>(native())->value() : 0; }

SizeGripWidget::SizeGripWidget(Widget* parent) : Widget(make<QSizeGrip>(nullptr), parent) { resize({kEdge, kEdge}); }

}  // namespace gui
