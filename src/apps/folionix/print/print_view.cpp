/*
 * Takes a view's pages to the printer, to a PDF file or to bitmaps for the preview. PrintOrPreview
 * and PrintToFile run PrepareForOutput first, as the page areas come from the shared printer and
 * the font must exist before a band is drawn. Paper and PDF then share PrintPreparedJob, while the
 * preview uses CountPages and RenderPage. OnPrintSelf splits the print area into header, body and
 * footer, and calls the virtual method for each. PagesFor and NoteUnreadable leave flags on the
 * way, from which PrintPreparedJob picks the error to report.
 */
#include "apps/folionix/print/print_view.h"

#include <algorithm>
#include <cmath>

#include "apps/folionix/print/print_preview_window.h"
#include "base/com/registry.h"
#include "base/error/error.h"
#include "base/language/language.h"
#include "base/resources/module_resources.h"
#include "base/time/time_text.h"
#include "base/time/time_value.h"
#include "framework/graphics/canvas.h"
#include "framework/mouse/cursor.h"
#include "framework/printing/print_view.h"
#include "framework/windows/desktop.h"
#include "interfaces/values/progress.h"
#include "platform/gui/scaled_drawing.h"

namespace {

enum class PrintError : int32_t { kNotPrinted = 41600, kCutShort = 41601, kUnreadable = 41604 };
enum class PrintText : int32_t { kPrinting = 41602, kPageOf = 41603 };

constexpr int32_t kFontPoints = 11;
/// Kept free for the page number, at either side of the footer's middle.
constexpr int32_t kPageNumberRoom = 24;

/// Not destroyed with the process, when the desktop's printing is gone already.
ZT_Printer* gPrinter = nullptr;

/// Shows how far a job has come. That runs the event loop, so the user is kept away from what is being printed.
class PrintProgress {
 public:
  PrintProgress() {
    const CXString title = moduleString(PrintText::kPrinting);
    if (dialog_) dialog_->init(&title, true, true);
  }

  // `done` pages are finished, so the text names the next one: with 2 of 5 done it gets 3 and 5,
  // while the bar stands at 2. Without a dialog the job runs on and can't be cancelled from here.
  bool goesOn(size_t done, size_t total) {
    if (!dialog_) return true;
    dialog_->setMaximum(static_cast<int32_t>(total));
    dialog_->setText(CXString::formatted(moduleString(PrintText::kPageOf), static_cast<int32_t>(done + 1),
                                         static_cast<int32_t>(total)));
    dialog_->setValue(static_cast<int32_t>(done));
    dialog_->isCancelled(&cancelled_);
    return !cancelled_;
  }

  bool wasCancelled() const { return cancelled_; }

 private:
  // Declared before dialog_, so that it is made first and destroyed last: input stays blocked for
  // as long as the dialog exists.
  const ZT_ModalScope modal_{nullptr};
  const CInterfacePtr<IProgress> dialog_ = createInstance<IProgress>(CLSID_ProgressDialog);
  bool cancelled_ = false;
};

}  // namespace

CPrintView::CPrintView(CXString title, bool hasDialogOption, bool dialogOption)
    : ZT_View(ZT_ZERO_RECT), title_(std::move(title)), hasDialogOption_(hasDialogOption), dialogOption_(dialogOption) {}

ZT_Printer& CPrintView::GetPrinter() {
  if (!gPrinter) gPrinter = new ZT_Printer;
  return *gPrinter;
}

// The pointer is cleared before the delete, so a second call does nothing and a later GetPrinter
// makes a new printer.
void CPrintView::ReleasePrinter() { delete std::exchange(gPrinter, nullptr); }

// ---- Output

CXString CPrintView::ChooseFontName() {
  switch (uiuGetInputLanguage()) {
    case kLanguageEnglish:
    case kLanguageGerman:
    case kLanguageFrench:
    case kLanguageGreek:
    case kLanguagePolish:
    case kLanguageCzech:
      return u"Times New Roman";
    case kLanguageJapanese:
      return u"MS UI Gothic";
    case kLanguageKorean:
      return u"Batang";
    case kLanguageTraditionalChinese:
      return u"MingLiU";
    case kLanguageSimplifiedChinese:
      return u"SimSun";
    default:
      return u"Lucida Sans Unicode";
  }
}

void CPrintView::PrepareForOutput(const tPrintViewSet* set) {
  // The size is in pixels of a port whose unit is the point, so 11 gives 11-point text on paper.
  font_ = gui::Font({.family = std::u16string(ChooseFontName().view()), .pixelSize = kFontPoints});
  // Without a set the paper stays that of the page setup, so that a preview shows what would be printed.
  GetPrinter().AdaptPrintRecordToPrintViewSet(set, set != nullptr);
}

bool CPrintView::PrintOrPreview(bool preview, std::unique_ptr<CPrintView> view, ZT_Window* owner,
                                const tPrintViewSet* set) {
  view->PrepareForOutput(set);
  // The window takes the view over and this returns at once, so true only says that the preview
  // was opened.
  if (preview) {
    CPrintPreviewWindow::Open(std::move(view), owner);
    return true;
  }
  // The dialog writes the user's choice straight into the view. That has to come before the job,
  // since a subclass may choose what it counts by GetDialogOption.
  bool* option = view->hasDialogOption_ ? &view->dialogOption_ : nullptr;
  return GetPrinter().DoPrintDialog(owner, option, set) && view->PrintPreparedJob();
}

bool CPrintView::PrintToFile(const std::string& path, const tPrintViewSet* set) {
  PrepareForOutput(set);
  GetPrinter().PrintToFile(path);
  return PrintPreparedJob();
}

bool CPrintView::PrintPreparedJob() {
  const ZT_Cursor waiting(gui::Cursor::kWait, true);
  const ZT_Rect page = GetPageArea();
  ZT_PrintView job(page, &GetPrinter());
  job.AddSubpane(this, page.GetLeftTop(), page.GetSize());
  std::optional<PrintProgress> progress(std::in_place);
  // PagesFor sets isCutShort_ either way, but NoteUnreadable can only raise its flag, so this one
  // is lowered for each job.
  isUnreadable_ = false;
  // An unreadable page ends the job even when it was the last. Once all pages are done the dialog
  // isn't asked any more: after 5 of 5 it would announce page 6.
  job.SetPageObserver(
      [&](size_t done, size_t total) { return !isUnreadable_ && (done == total || progress->goesOn(done, total)); });
  const bool printed = job.DoPrint(&GetPrinter());
  // A cancel is the user's wish and no error, so nothing is reported.
  if (progress->wasCancelled()) return false;
  // Closes the dialog and lifts its block on input before an error may be reported. It can't go
  // earlier, as the observer and wasCancelled need it.
  progress.reset();

  // Missing pages matter only if the user wanted everything up to the end. A range that stops
  // earlier was printed as asked.
  const bool lacksPages = isCutShort_ && GetPrinter().GetLastPage() == gui::PrintChoices::kLastPossiblePage;
  if (printed && !lacksPages) return true;
  const PrintError failure = isUnreadable_ ? PrintError::kUnreadable : PrintError::kNotPrinted;
  reportError(printed ? PrintError::kCutShort : failure, title_);
  return false;
}

int32_t CPrintView::CountPages() {
  uint16_t across = 1;
  uint16_t down = 1;
  CountTiles(&GetPrinter(), GetPrintArea(), &across, &down);
  // 65535 tiles each way would overflow 32 bits, hence the wide product. The limit is what OnPrint
  // can take as a page number.
  return static_cast<int32_t>(std::clamp<int64_t>(int64_t{across} * down, 1, UINT16_MAX));
}

// A subclass may work out its layout in CountTiles, so CountPages has to run before this. Paper
// 288 points wide gives 144 pixels at a scale of 0.5.
gui::Image CPrintView::RenderPage(int32_t page, double scale) {
  const ZT_Rect paper = GetPageArea();
  ZT_Point printableCorner;
  GetPrinter().GetNonPrintableOffset(&printableCorner);
  SetPrintLocation(printableCorner);
  SetPrintSize(paper.GetSize());
  const auto pixels = [scale](int32_t points) { return static_cast<int32_t>(std::lround(points * scale)); };
  gui::Image sheet({pixels(paper.Width()), pixels(paper.Height())}, gui::kWhite);
  gui::Port pixelPort(sheet);
  gui::drawScaled(pixelPort, {}, scale, [&](gui::Port& port) {
    ZT_Canvas canvas(&port);
    ZT_Region region = paper;
    OnPrint(region, &canvas, static_cast<uint16_t>(page));
  });
  return sheet;
}

// ---- A page

uint16_t CPrintView::PagesFor(int64_t items, int32_t itemsPerPage) {
  const int64_t perPage = std::max(itemsPerPage, 1);
  // Rounds up: 201 items at 50 a page make (201 + 49) / 50 = 5 pages. No items make 0, which is
  // raised to 1 below.
  const int64_t pages = (items + perPage - 1) / perPage;
  isCutShort_ = pages > gui::PrintChoices::kLastPossiblePage;
  return static_cast<uint16_t>(std::clamp<int64_t>(pages, 1, gui::PrintChoices::kLastPossiblePage));
}

ZT_Rect CPrintView::GetBody(const ZT_Rect& area) const {
  return {area.left(), area.top() + headerHeight_, area.right(), area.bottom() - footerHeight_};
}

gui::Port& CPrintView::GetPort() const { return *GetCanvas()->GetPlatformPort(); }

void CPrintView::DrawScaled(const ZT_Point& corner, const std::function<void(gui::Port&)>& draw,
                            double pointsPerUnit) const {
  gui::drawScaled(GetPort(), corner, pointsPerUnit, draw);
}

void CPrintView::OnPrintSelf(ZT_Region&, uint16_t page) {
  // Calling through the member pointer is still virtual, so a subclass's override runs.
  const auto drawBand = [&](void (CPrintView::*draw)(const ZT_Rect&, int32_t), const ZT_Rect& band) {
    // A band can be empty, as the header is by default, or even negative when the area is lower
    // than header and footer together.
    if (band.Height() <= 0) return;
    gui::Port& port = GetPort();
    // Puts the port back after each band, so that no band inherits what the one before has set.
    const gui::PortStateGuard state(port);
    port.state().font = font_;
    port.state().textColor = gui::kBlack;
    port.state().textBackground = gui::TextBackground::kTransparent;
    (this->*draw)(band, page);
  };
  const ZT_Rect area = GetPrintArea();
  const ZT_Rect body = GetBody(area);
  drawBand(&CPrintView::DrawHeader, {area.left(), area.top(), area.right(), body.top()});
  drawBand(&CPrintView::DrawPage, body);
  drawBand(&CPrintView::DrawFooter, {area.left(), body.bottom(), area.right(), area.bottom()});
}

void CPrintView::DrawFooter(const ZT_Rect& band, int32_t page) {
  gui::Port& port = GetPort();
  const gui::Rect whole = band;
  port.fill(gui::Rect{whole.left, whole.top, whole.right, whole.top + 1}, {gui::kBlack});
  const auto write = [&port](const gui::Rect& box, const CXString& text, gui::Alignment alignment) {
    port.drawText(box, text.view(),
                  {.alignment = alignment, .singleLine = true, .centerVertically = true, .endEllipsis = true});
  };
  // In a band from 36 to 576 the middle is 306, so the title ends at 282, with an ellipsis if it
  // is longer.
  const int32_t titleEnd = (whole.left + whole.right) / 2 - kPageNumberRoom;
  write({whole.left, whole.top, titleEnd, whole.bottom}, title_, gui::Alignment::kLeft);
  write(whole, CXString(page), gui::Alignment::kCenter);
  write(whole, oiuTimeToDateStr(oiuCurrentTime()), gui::Alignment::kRight);
}
