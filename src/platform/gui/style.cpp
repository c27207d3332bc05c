#include "platform/gui/style.h"

#include <QAbstractItemView>
#include <QAction>
#include <QFileDialog>
#include <QProxyStyle>
#include <QShortcut>
#include <QStyleOption>
#include <algorithm>
#include <optional>

namespace gui {
namespace {

/// The style draws outlines in a darker shade of the window's colour, which black does not have. While this lives, it
/// takes that of the text.
class VisibleOutline {
 public:
  explicit VisibleOutline(const QStyleOption* option) : palette_(const_cast<QPalette&>(option->palette)) {
    if (hasShades(palette_.color(QPalette::Window))) return;
    kept_ = palette_;
    palette_.setColor(QPalette::Window, palette_.color(QPalette::WindowText));
  }
  ~VisibleOutline() {
    if (kept_) palette_ = *kept_;
  }
  VisibleOutline(const VisibleOutline&) = delete;
  VisibleOutline& operator=(const VisibleOutline&) = delete;

 private:
  QPalette& palette_;
  std::optional<QPalette> kept_;
};

/// People only choose files there. Qt would move one without a word when a drag over the list ends at a folder. It
/// would also delete whole folders for good, while those full of photos look empty: only files of the types that are
/// asked for are listed.
void letNothingChange(const QFileDialog& dialog) {
  for (const char* view : {"listView", "treeView"}) {
    if (auto* list = dialog.findChild<QAbstractItemView*>(view)) list->setDragDropMode(QAbstractItemView::NoDragDrop);
  }
  if (auto* command = dialog.findChild<QAction*>("qt_delete_action")) command->setVisible(false);
  for (auto* shortcut : dialog.findChildren<QShortcut*>()) {
    if (shortcut->key() == QKeySequence(Qt::Key_Delete)) shortcut->setEnabled(false);
  }
}

/// Themes seldom name the colour of a field's prompt, for which Qt then takes black.
class Style final : public QProxyStyle {
 public:
  Style() : QProxyStyle("Fusion") {}

  using QProxyStyle::polish;
  void polish(QPalette& palette) override {
    QProxyStyle::polish(palette);
    constexpr int kHalfOpaque = 128;
    QColor prompt = palette.color(QPalette::Active, QPalette::Text);
    prompt.setAlpha(kHalfOpaque);
    palette.setColor(QPalette::PlaceholderText, prompt);
  }

  /// Every dialog passes here before it is shown, also one that another dialog of Qt opens.
  void polish(QWidget* widget) override {
    QProxyStyle::polish(widget);
    if (const auto* dialog = qobject_cast<QFileDialog*>(widget)) letNothingChange(*dialog);
  }

  void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override {
    std::optional<VisibleOutline> outline;
    if (std::ranges::count(kOutlined, element) != 0) outline.emplace(option);
    QProxyStyle::drawPrimitive(element, option, painter, widget);
  }

  void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                          const QWidget* widget) const override {
    std::optional<VisibleOutline> outline;
    if (control == CC_SpinBox || control == CC_ComboBox) outline.emplace(option);
    QProxyStyle::drawComplexControl(control, option, painter, widget);
  }

 private:
  static constexpr PrimitiveElement kOutlined[] = {PE_IndicatorCheckBox, PE_IndicatorRadioButton, PE_PanelButtonCommand,
                                                   PE_FrameLineEdit,     PE_FrameGroupBox,        PE_Frame};
};

}  // namespace

QStyle* makeStyle() { return new Style; }

bool hasShades(const QColor& background) {
  constexpr int kDarkest = 30;
  return background.lightness() > kDarkest;
}

}  // namespace gui
