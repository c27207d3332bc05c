/*
 * Takes documents from Qt's painter to a printer or a PDF file. For a file, beginDocument first
 * turns the output to one that is not in place yet; then it opens the painter and sets its units.
 * beginPage comes before the drawing of each page, and endDocument or abortDocument closes the
 * painter before the file. The setters and dialogs work on the same QPrinter, so what they set
 * stays for later documents until it is set anew.
 */
#include "platform/gui/printer.h"

#include <QAbstractButton>
#include <QDialogButtonBox>
#include <QDir>
#include <QFile>
#include <QLineEdit>
#include <QPageSetupDialog>
#include <QPainter>
#include <QPrintDialog>
#include <QPrinter>
#include <algorithm>
#include <cstdlib>

#include "platform/gui/application.h"
#include "platform/gui/paper_keeper.h"
#include "platform/gui/qt_conversions.h"
#include "platform/gui/widget.h"

namespace gui {
namespace {

constexpr double kUnitsPerInch = 1000;

// Full page puts the painter's origin at the corner of the paper, from which beginDocument moves
// on by printableOrigin.
std::unique_ptr<QPrinter> makePrinter() {
  ensureApplication();
  auto printer = std::make_unique<QPrinter>(QPrinter::HighResolution);
  printer->setFullPage(true);
  return printer;
}

QWidget* windowOf(const Widget* owner) { return owner && owner->native() ? owner->native()->window() : nullptr; }
int32_t fromInches(double inches) { return qRound(inches * kUnitsPerInch); }

/// Qt writes a file that is named without its folder into the home folder, but looks for one to replace in the current
/// folder.
void completeFileName(const QPrintDialog& dialog) {
  // Both belong to Qt's own dialog; if either is not found, names stay as typed. The button box
  // emits clicked before accepted, so the name is complete when the dialog goes on with it:
  // "a.pdf" becomes a path in the home folder, while an absolute path stays as it is.
  const auto* buttons = dialog.findChild<QDialogButtonBox*>();
  auto* file = dialog.findChild<QLineEdit*>("filename");
  if (!buttons || !file) return;
  QObject::connect(buttons, &QDialogButtonBox::clicked, file, [file] {
    if (!file->text().isEmpty()) file->setText(QDir::home().absoluteFilePath(file->text()));
  });
}

/// Qt doesn't tell of writes that have failed. Then the file has no end, or that has another place for its table of
/// contents.
bool isWholePdf(const platform::File& file) {
  constexpr std::string_view kTable = "xref";
  constexpr std::string_view kPlace = "startxref\n";
  constexpr size_t kLongestEnd = 64;
  const auto textAt = [&](uint64_t offset, size_t length) {
    std::string text(length, 0);
    text.resize(file.readAt(offset, text.data(), length).value_or(0));
    return text;
  };
  const uint64_t size = file.size().value_or(0);
  // A file of 40 bytes is read from 0, since 40 - 64 would wrap round.
  const std::string end = textAt(size - std::min<uint64_t>(size, kLongestEnd), kLongestEnd);
  const size_t place = end.rfind(kPlace);
  // When the file ends in "startxref\n1234\n%%EOF\n", the four bytes at 1234 have to be "xref". A
  // failed read gives an empty text, which does not match.
  return end.ends_with("%%EOF\n") && place != end.npos &&
         textAt(std::strtoull(&end[place + kPlace.size()], nullptr, 10), kTable.size()) == kTable;
}

}  // namespace

// The port is built on the painter, so painter_ has to be declared before port_. It also comes
// after printer_, and so is destroyed before the device it draws on.
Printer::Printer() : printer_(makePrinter()), painter_(std::make_unique<QPainter>()), port_(*painter_, true) {}
Printer::~Printer() = default;

bool Printer::isAvailable() const { return printer_->isValid(); }

Size Printer::paperSize() const {
  const QRectF paper = printer_->pageLayout().fullRect(QPageLayout::Inch);
  return {fromInches(paper.width()), fromInches(paper.height())};
}

void Printer::setPaper(Size size, bool landscape) {
  // Qt describes paper upright and turns it by the orientation: 11000 x 8500 in landscape goes in
  // as 8.5 x 11 inches.
  const QSizeF upright(std::min(size.width, size.height), std::max(size.width, size.height));
  printer_->setPageSize(QPageSize(upright / kUnitsPerInch, QPageSize::Inch));
  printer_->setPageOrientation(landscape ? QPageLayout::Landscape : QPageLayout::Portrait);
}

Point Printer::printableOrigin() const {
  QPageLayout layout = printer_->pageLayout();
  layout.setUnits(QPageLayout::Point);
  return {qRound(layout.minimumMargins().left()), qRound(layout.minimumMargins().top())};
}

void Printer::setOutputFile(const std::string& path) {
  printer_->setOutputFormat(QPrinter::PdfFormat);
  printer_->setOutputFileName(QFile::decodeName(path.c_str()));
}

std::optional<Margins> Printer::runPageSetup(Widget* owner, const Margins& margins) {
  if (!isInteractive()) return std::nullopt;
  printer_->setPageMargins(QMarginsF(margins.left, margins.top, margins.right, margins.bottom) / kUnitsPerInch,
                           QPageLayout::Inch);
  PaperKeeper paper(*printer_);
  if (QPageSetupDialog(printer_.get(), windowOf(owner)).exec() != QDialog::Accepted) return std::nullopt;
  paper.settle();
  const QMarginsF chosen = printer_->pageLayout().margins(QPageLayout::Inch);
  return Margins{fromInches(chosen.left()), fromInches(chosen.top()), fromInches(chosen.right()),
                 fromInches(chosen.bottom())};
}

std::optional<PrintChoices> Printer::runPrintDialog(Widget* owner, std::optional<bool> selectionOnly) {
  if (!isInteractive()) return std::nullopt;
  printer_->setFromTo(0, 0);
  printer_->setPrintRange(selectionOnly.value_or(false) ? QPrinter::Selection : QPrinter::AllPages);
  // The dialog keeps these three folded away, where nobody would look for what the last job had.
  printer_->setCopyCount(1);
  printer_->setCollateCopies(true);
  printer_->setPageOrder(QPrinter::FirstPageFirst);
  PaperKeeper paper(*printer_);
  QPrintDialog dialog(printer_.get(), windowOf(owner));
  dialog.setOption(QAbstractPrintDialog::PrintSelection, selectionOnly.has_value());
  dialog.setMinMax(1, PrintChoices::kLastPossiblePage);
  completeFileName(dialog);
  if (dialog.exec() != QDialog::Accepted) return std::nullopt;
  paper.settle();

  PrintChoices choices{.selectionOnly = printer_->printRange() == QPrinter::Selection};
  // Where the printer makes the copies, the program's count stays at 1. If both made 3, there
  // would be 9.
  if (!printer_->supportsMultipleCopies()) {
    choices.copies = static_cast<int16_t>(printer_->copyCount());
    choices.collate = printer_->collateCopies();
    choices.lastPageFirst = printer_->pageOrder() == QPrinter::LastPageFirst;
  }
  // The limit on the last page keeps the cast from wrapping: 70000 would become 4464.
  if (printer_->printRange() == QPrinter::PageRange && printer_->fromPage() > 0) {
    choices.firstPage = static_cast<uint16_t>(printer_->fromPage());
    choices.lastPage = static_cast<uint16_t>(std::min<int>(printer_->toPage(), PrintChoices::kLastPossiblePage));
  }
  return choices;
}

bool Printer::openFile() {
  // Kept because the printer's file name is about to be replaced; closeFile puts it back for the
  // next document. An empty name means a real printer, which needs no file.
  filePath_ = QFile::encodeName(printer_->outputFileName()).toStdString();
  if (filePath_.empty()) return true;
  file_ = std::make_unique<platform::AtomicFile>(filePath_);
  if (!*file_) return closeFile(false);
  // Qt takes only names, and the file has none of its own yet.
  printer_->setOutputFileName(QStringLiteral("/proc/self/fd/%1").arg(file_->file().descriptor()));
  return true;
}

bool Printer::closeFile(bool keep) {
  const auto file = std::move(file_);
  if (!file) return true;
  printer_->setOutputFileName(QFile::decodeName(filePath_.c_str()));
  return keep && isWholePdf(file->file()) && file->commit();
}

bool Printer::beginDocument(std::u16string_view name) {
  if (painter_->isActive()) return false;
  printer_->setDocName(toQt(name));
  printer_->setFullPage(true);
  if (!openFile()) return false;
  if (!painter_->begin(printer_.get())) {
    closeFile(false);
    return false;
  }
  // At 600 dots per inch a point is 8.33 dots. The shift comes after the scale and so counts in
  // points: 18 of them make 150 dots.
  const double dotsPerPoint = double(printer_->resolution()) / kPointsPerInch;
  painter_->scale(dotsPerPoint, dotsPerPoint);
  painter_->translate(toQt(printableOrigin()));
  port_.state() = {};
  isFirstPage_ = true;
  return true;
}

bool Printer::beginPage() {
  // Opening the painter has already begun the first page; newPage there would leave a blank sheet
  // in front.
  return painter_->isActive() && (std::exchange(isFirstPage_, false) || printer_->newPage());
}

bool Printer::endDocument() {
  if (!painter_->isActive()) return false;
  // This has to come before closeFile, which looks for the end of the PDF that Qt writes here.
  const bool ended = painter_->end();
  return closeFile(ended) && ended;
}

void Printer::abortDocument() {
  if (!painter_->isActive()) return;
  printer_->abort();
  painter_->end();
  closeFile(false);
}

}  // namespace gui
