/*
 * Carries a printer's custom paper into the page controls of Qt's dialogs. The constructor copies
 * the layout before the dialog can change it and watches the application's events only if the
 * paper is custom; settle() then puts the old paper back if the controls never received it or the
 * chosen one has almost no size.
 */
#include "platform/gui/paper_keeper.h"

#include <QApplication>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QEvent>
#include <QPrinter>
#include <algorithm>

namespace gui {
namespace {

constexpr double kNarrowestPaper = 0.1;  // Inches.

}  // namespace

PaperKeeper::PaperKeeper(QPrinter& printer)
    : printer_(printer), layout_(printer.pageLayout()), isPending_(layout_.pageSize().id() == QPageSize::Custom) {
  if (isPending_) qApp->installEventFilter(this);
}

void PaperKeeper::settle() {
  const QSizeF chosen = printer_.pageLayout().fullRect(QPageLayout::Inch).size();
  if (isPending_ || std::min(chosen.width(), chosen.height()) < kNarrowestPaper) {
    printer_.setPageSize(layout_.pageSize());
  }
}

bool PaperKeeper::eventFilter(QObject* object, QEvent* event) {
  // The print dialog has a page for the paper too, behind a button.
  if (isPending_ && event->type() == QEvent::Show && object->objectName() == QLatin1String("pageSizeCombo")) {
    // Once the controls hold the paper, the user's later choice counts and settle() respects it.
    isPending_ = !choosePaper(*static_cast<QWidget*>(object)->window());
  }
  return false;
}

bool PaperKeeper::choosePaper(const QWidget& page) {
  auto* paper = page.findChild<QComboBox*>("pageSizeCombo");
  auto* width = page.findChild<QDoubleSpinBox*>("pageWidth");
  auto* height = page.findChild<QDoubleSpinBox*>("pageHeight");
  const auto* unit = page.findChild<QComboBox*>("unitCombo");
  // The entry for other sizes is the one without a size.
  const int custom = paper ? paper->findData(QVariant()) : -1;
  if (custom < 0 || !width || !height || !unit) return false;
  paper->setCurrentIndex(custom);
  // The spin boxes take plain numbers, so the size must be in the unit that the dialog currently
  // shows.
  const QSizeF size = layout_.fullRect(unit->currentData().value<QPageLayout::Unit>()).size();
  width->setValue(size.width());
  height->setValue(size.height());
  return true;
}

}  // namespace gui
