/*
 * Tests printing from the pane to the finished PDF, and the printer's paper, margins and dialogs.
 * Most print tests send a job to a file in a temporary folder, then look at the pages the panes
 * were asked for and at what the folder holds. The dialog tests are process steps that open real
 * dialogs on an X display and press keys from a timer, because the dialog call does not return
 * until it is answered.
 */
#include "framework/printing/print_view.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <regex>

#include "base/settings/prefs.h"
#include "framework/graphics/text_shape.h"
#include "framework/printing/printer.h"
#include "platform/system/file_system.h"
#include "platform/system/folders.h"
#include "tests/support/gui.h"
#include "tests/support/second_process.h"
#include "tests/support/temp_folder.h"
#include "tests/support/x_display.h"

namespace {

// A pane that asks for a fixed tiling and records each page number it is told to draw, so a test
// can compare the order of the pages.
class TiledPane : public ZT_Pane {
 public:
  TiledPane(uint16_t across, uint16_t down) : ZT_Pane(ZT_ZERO_RECT), across_(across), down_(down) {}

  void CountTiles(ZT_Printer*, const ZT_Rect&, uint16_t* across, uint16_t* down) override {
    *across = across_;
    *down = down_;
  }

  std::vector<int> pages;

 protected:
  void OnPrintSelf(ZT_Region&, uint16_t page) override {
    pages.push_back(page);
    ZT_ImgShape_Text(GetCanvas(), GetLocalBounds(), CXString(int32_t{page})).Draw(kJustify_Left, kAlign_Top);
  }

 private:
  uint16_t across_;
  uint16_t down_;
};

// Counts the page objects in the PDF's text. The word boundary keeps "/Type /Pages", the page
// tree, out of the count.
ptrdiff_t pagesIn(const std::string& pdf) {
  const std::regex page("/Type /Page\\b");
  return std::distance(std::sregex_iterator(pdf.begin(), pdf.end(), page), std::sregex_iterator());
}

TEST(PrintView, PrintsTheChosenPagesOfTheLargestTiling) {
  const std::tuple<gui::PrintChoices, std::vector<int>, int> cases[] = {
      {{}, {1, 2, 3, 4, 5, 6}, 6},
      {{.firstPage = 2, .lastPage = 3, .copies = 2}, {2, 3, 2, 3}, 4},
      {{.firstPage = 5, .copies = 2, .collate = false, .lastPageFirst = true}, {6, 6, 5, 5}, 4},
  };
  // The tiling is 2 by 3, thus six pages. In the last case 5, 6, 5, 6 is sorted to 5, 5, 6, 6 and
  // then reversed.
  for (const auto& [choices, pages, pagesInFile] : cases) {
    const TempFolder folder;
    ZT_Printer printer;
    TiledPane wide(2, 1);
    TiledPane tall(1, 3);
    ZT_PrintView view(printer.GetPageRect(), &printer);
    view.AddSubpane(&wide, {36, 36}, {100, 100});
    view.AddSubpane(&tall, {36, 200}, {100, 100});
    printer.PrintToFile(folder / "out.pdf", choices);
    ASSERT_TRUE(view.DoPrint(&printer));
    EXPECT_EQ(tall.pages, pages);
    EXPECT_EQ(pagesIn(folder.read("out.pdf")), pagesInFile);
    // The job has ended, so the port is gone and a second DoPrint would need a new job.
    EXPECT_EQ(printer.GetPrinterPort(), nullptr);
  }
}

TEST(PrintView, ACancelLeavesTheOlderFileAndLongDocumentsAreWhole) {
  const TempFolder folder;
  folder.write("out.pdf", "older");
  ZT_Printer printer;
  // The highest page count a pane can ask for in one direction. A 16-bit loop counter would wrap
  // before it passed the last page.
  TiledPane pane(1, UINT16_MAX);
  ZT_PrintView view(printer.GetPageRect(), &printer);
  view.AddSubpane(&pane, {36, 36}, {100, 100});
  // Allows the calls with 0 and 1 pages done and cancels at 2, so pages 1 and 2 are drawn. The
  // total is checked as well, which proves that no page was lost from the sequence.
  view.SetPageObserver([](size_t done, size_t total) { return total == UINT16_MAX && done < 2; });
  printer.PrintToFile(folder / "out.pdf");
  EXPECT_FALSE(view.DoPrint(&printer));
  EXPECT_EQ(pane.pages, (std::vector{1, 2}));
  EXPECT_EQ(folder.read("out.pdf"), "older");
  // Only the older file may remain, with no partial output beside it.
  EXPECT_EQ(platform::listFolder(folder / "")->size(), 1u);
}

TEST(PrintView, AFullDiskLeavesTheOlderFile) {
  const TempFolder folder;
  folder.write("out.pdf", "older");
  ZT_Printer printer;
  TiledPane pane(1, 500);
  ZT_PrintView view(printer.GetPageRect(), &printer);
  view.AddSubpane(&pane, {36, 36}, {100, 100});
  printer.PrintToFile(folder / "out.pdf");
  rlimit before{};
  ASSERT_EQ(::getrlimit(RLIMIT_FSIZE, &before), 0);
  // Stands in for a full disk: no file may grow past 64 KiB. The hard limit is kept, so that the
  // soft one can be raised again afterwards.
  const rlimit small{64 << 10, before.rlim_max};
  // Going over the limit raises this signal, which ends the process by default. When it is
  // ignored, the write fails with an error instead.
  auto* const handler = std::signal(SIGXFSZ, SIG_IGN);
  ::setrlimit(RLIMIT_FSIZE, &small);
  const bool printed = view.DoPrint(&printer);
  ::setrlimit(RLIMIT_FSIZE, &before);
  // The limit and the handler are restored before the checks, so a failure report or a later test
  // does not run under them.
  std::signal(SIGXFSZ, handler);
  EXPECT_FALSE(printed);
  EXPECT_EQ(folder.read("out.pdf"), "older");
}

TEST(PrintView, ReportsAFileThatCannotBeWritten) {
  const TempFolder folder;
  ZT_Printer printer;
  printer.PrintToFile(folder / "missing/out.pdf");
  EXPECT_FALSE(ZT_PrintView(printer.GetPageRect(), &printer).DoPrint(&printer));
}

TEST(Printer, TakesPaperAndMarginsFromASet) {
  ZT_Printer printer;
  const tPrintViewSet letter{
      .paperHeight = 2794, .paperWidth = 2159, .landscape = 1, .topMargin = 254, .leftMargin = 127};
  printer.AdaptPrintRecordToPrintViewSet(&letter, true);
  ZT_Point offset;
  printer.GetNonPrintableOffset(&offset);
  EXPECT_EQ(printer.GetPageRect(), ZT_Rect(0, 0, 792, 612));
  // The area is relative to the printable origin, so adding the offset gives paper coordinates.
  // The left margin of 127 is half an inch, 36 points, and the top one of 254 is 72.
  EXPECT_EQ(printer.GetPrintAreaRect() + offset, ZT_Rect(36, 72, 792, 612));
}

TEST(Printer, LeavesMarginsThatItHasNotRead) {
  constexpr gui::Margins kChosen{100, 200, 300, 400};
  gui::Margins stored;
  {
    // The preference changes while the printer lives, so a destructor that wrote back its margins
    // would be caught.
    const ZT_Printer printer;
    CPrefs().setPrefBinary("PrintMargins", &kChosen, sizeof kChosen);
  }
  ASSERT_EQ(CPrefs().getPrefBinary("PrintMargins", &stored, sizeof stored), sizeof stored);
  EXPECT_TRUE(stored == kChosen);
}

const ProcessStep kDialogs("dialogs", [](const StepArguments&) {
  ASSERT_TRUE(startXDisplay());
  const TestProgram program;
  ZT_Printer printer;
  // 1524 by 1016 tenths of a millimetre is 6 by 4 inches, or 432 by 288 points.
  const tPrintViewSet photo{.paperHeight = 1524, .paperWidth = 1016, .landscape = 1};
  printer.AdaptPrintRecordToPrintViewSet(&photo, true);
  std::vector<std::string> keys{"Return"};
  // One timer serves all three dialogs. It reads the keys at each tick, so changing the list
  // changes what the next dialog receives.
  gui::Timer user([&] { std::ranges::for_each(keys, pressKey); });
  user.start(std::chrono::milliseconds(300));
  EXPECT_TRUE(printer.DoPrintDialog(program.frame, nullptr, nullptr));
  EXPECT_EQ(printer.GetPageRect(), ZT_Rect(0, 0, 432, 288));
  EXPECT_TRUE(printer.DoPageSetup(program.frame));
  EXPECT_EQ(printer.GetPageRect(), ZT_Rect(0, 0, 432, 288));
  keys = {"Tab", "Tab", "0", "Return"};  // The width.
  EXPECT_TRUE(printer.DoPageSetup(program.frame));
  EXPECT_EQ(printer.GetPageRect(), ZT_Rect(0, 0, 432, 288));
});

TEST(Printer, KeepsPhotoPaperInTheDialogs) { EXPECT_TRUE(kDialogs.run()); }

const ProcessStep kPlainName("plainName", [](const StepArguments&) {
  ASSERT_TRUE(startXDisplay());
  const TestProgram program;
  writeTestFile(platform::homeFolder() + "/7", "older");
  ZT_Printer printer;
  printer.PrintToFile("/tmp/7");
  // A list of files that begin so may take the first Return.
  std::vector<std::vector<std::string>> steps{{"Escape"}, {"Return"}, {"Alt+F", "Ctrl+A", "7", "Return"}};
  gui::Timer user([&] {
    // The lists are used from the back: first the file name is typed, then comes Return, then
    // Escape. The last list is never removed, so Escape repeats until the dialog closes.
    std::ranges::for_each(steps.back(), pressKey);
    if (steps.size() > 1) steps.pop_back();
  });
  user.start(std::chrono::milliseconds(300));
  // False shows that the dialog was still open when Escape came, and was not confirmed by the name
  // alone.
  EXPECT_FALSE(printer.DoPrintDialog(program.frame, nullptr, nullptr));
});

TEST(Printer, AsksBeforeAFileInTheHomeFolderIsReplaced) { EXPECT_TRUE(kPlainName.run()); }

}  // namespace
