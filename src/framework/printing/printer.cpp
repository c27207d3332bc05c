/*
 * Keeps the print settings and drives the platform's printer with them. Paper lives in the device,
 * while margins are held here twice: those stored as a preference and those in use, which a view
 * set may replace. A confirmed print dialog or PrintToFile stores the choices and starts a job;
 * OpenDocument refuses without one, and EndPrinting clears it.
 */
#include "framework/printing/printer.h"

#include <algorithm>
#include <bit>

#include "base/settings/prefs.h"
#include "framework/app/environment.h"
#include "framework/panes/pane.h"

namespace {

constexpr std::string_view kMarginsPreference = "PrintMargins";
constexpr gui::Margins kHalfInchMargins{500, 500, 500, 500};
constexpr int64_t kUnitsPerInch = 1000;
constexpr int64_t kTenthMillimetresPerInch = 254;

// The preference is the four margins as they lie in memory.
static_assert(std::endian::native == std::endian::little && sizeof(gui::Margins) == 16);

// Units are thousandths of an inch, so 8500 gives 612 points. The product is made in 64 bits, and
// fractions are cut off.
int64_t toPoints(int64_t units) { return units * gui::kPointsPerInch / kUnitsPerInch; }
// 2159 tenths of a millimetre become 8500 units.
int32_t fromMetric(int32_t tenths) { return static_cast<int32_t>(tenths * kUnitsPerInch / kTenthMillimetresPerInch); }
gui::Widget* widgetOf(const ZT_Pane* window) { return window ? window->GetPlatformWindow() : nullptr; }

gui::Margins loadMargins() {
  gui::Margins margins;
  // A missing preference or one of another size is not used even in part.
  const bool isWhole = CPrefs().getPrefBinary(kMarginsPreference, &margins, sizeof margins) == sizeof margins;
  return isWhole ? margins : kHalfInchMargins;
}

}  // namespace

ZT_Printer::ZT_Printer()
    : device_(std::make_unique<gui::Printer>()), storedMargins_(loadMargins()), margins_(kHalfInchMargins) {}

ZT_Printer::~ZT_Printer() = default;

bool ZT_Printer::DoPageSetup(ZT_Pane* owner) {
  // Starts from the stored margins, not from those that a view set has put in use.
  const std::optional<gui::Margins> chosen = device_->runPageSetup(widgetOf(owner), storedMargins_);
  if (!chosen) return false;
  storedMargins_ = margins_ = *chosen;
  // Only now: those that were read may be the defaults, in place of what could not be read.
  CPrefs().setPrefBinary(kMarginsPreference, &storedMargins_, sizeof storedMargins_);
  return true;
}

bool ZT_Printer::DoPrintDialog(ZT_Pane* owner, bool* selection, const tPrintViewSet* set) {
  // The paper is set before the dialog opens and stays set if the user cancels.
  if (set) SetPaper(*set);
  const auto choices = device_->runPrintDialog(widgetOf(owner), selection ? std::optional(*selection) : std::nullopt);
  if (!choices) return false;
  if (selection) *selection = choices->selectionOnly;
  choices_ = *choices;
  hasJob_ = true;
  return true;
}

void ZT_Printer::PrintToFile(const std::string& path, const gui::PrintChoices& choices) {
  device_->setOutputFile(path);
  choices_ = choices;
  hasJob_ = true;
}

void ZT_Printer::SetPaper(const tPrintViewSet& set) {
  device_->setPaper({fromMetric(set.paperWidth), fromMetric(set.paperHeight)}, set.landscape != 0);
}

void ZT_Printer::AdaptPrintRecordToPrintViewSet(const tPrintViewSet* set, bool adaptPaper) {
  if (!set) {
    margins_ = storedMargins_;
    // A new device brings back the default paper. During a job the device must stay, because
    // GetPrinterPort hands out a pointer to its port.
    if (adaptPaper && !hasJob_) device_ = std::make_unique<gui::Printer>();
    return;
  }
  margins_ = {fromMetric(set->leftMargin), fromMetric(set->topMargin), fromMetric(set->rightMargin),
              fromMetric(set->bottomMargin)};
  if (adaptPaper) SetPaper(*set);
}

std::vector<uint16_t> ZT_Printer::GetPageSequence(int64_t pageCount) const {
  std::vector<uint16_t> pages;
  const int64_t last = std::min<int64_t>(GetLastPage(), pageCount);
  for (int16_t copy = 0; copy < GetNumberCopies(); ++copy) {
    // A first page of 0 counts as 1. The counter is wider than a page number, so it can pass 65535
    // and end the loop.
    for (int32_t page = std::max<int32_t>(GetFirstPage(), 1); page <= last; ++page) {
      pages.push_back(static_cast<uint16_t>(page));
    }
  }
  // Sorting puts the copies of a page together: 1, 2, 1, 2 becomes 1, 1, 2, 2. It must precede the
  // reversal, which it would undo.
  if (!choices_.collate) std::ranges::sort(pages);
  if (choices_.lastPageFirst) std::ranges::reverse(pages);
  return pages;
}

ZT_Size ZT_Printer::GetPrintAreaOffset() const { return {toPoints(margins_.left), toPoints(margins_.top)}; }

ZT_Rect ZT_Printer::GetPageRect() const {
  const gui::Size paper = device_->paperSize();
  return {0, 0, toPoints(paper.width), toPoints(paper.height)};
}

ZT_Rect ZT_Printer::GetPrintAreaRect() const {
  const gui::Size paper = device_->paperSize();
  const ZT_Rect onPaper(toPoints(margins_.left), toPoints(margins_.top), toPoints(paper.width - margins_.right),
                        toPoints(paper.height - margins_.bottom));
  return onPaper - ZT_Point(device_->printableOrigin());
}

bool ZT_Printer::OpenDocument() {
  return hasJob_ && device_->beginDocument(ZT_Environment::GetAppName_Unicode().view());
}

void ZT_Printer::EndPrinting() {
  // DoPrint also comes here after CloseDocument or AbortDocument, so the device must accept this
  // call for a document that is already finished.
  device_->endDocument();
  hasJob_ = false;
}
