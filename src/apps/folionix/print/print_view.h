// The base of everything that the program prints: the frame of a page, and the way to the printer or to the preview
// window. A subclass counts its pages in CountTiles and draws one in DrawPage, on GetPort or GetCanvas.
//
// The unit is the point and y grows downward, on paper as in the preview. A print view has no window and no superview,
// and lives for one output. What it prints must stay until it is deleted. Main thread only.
#pragma once

#include <memory>

#include "framework/panes/view.h"
#include "framework/printing/printer.h"

class CPrintView : public ZT_View {
 public:
  /// With `hasDialogOption` the print dialog offers "Selection", preset to `dialogOption`.
  explicit CPrintView(CXString title, bool hasDialogOption = false, bool dialogOption = false);

  /// Asks with the print dialog and prints, or opens the preview window. `owner` and `set` may be null. False for a
  /// cancel, and for a failure, which is reported.
  static bool PrintOrPreview(bool preview, std::unique_ptr<CPrintView> view, ZT_Window* owner,
                             const tPrintViewSet* set = nullptr);
  /// The same without a dialog, into a PDF file.
  bool PrintToFile(const std::string& path, const tPrintViewSet* set = nullptr);

  /// The program's one printer, made on first use.
  static ZT_Printer& GetPrinter();
  static void ReleasePrinter();
  static ZT_Rect GetPrintArea() { return GetPrinter().GetPrintAreaRect(); }
  static ZT_Rect GetPageArea() { return GetPrinter().GetPageRect(); }
  static CXString ChooseFontName();

  const CXString& GetTitle() const { return title_; }
  void PrepareForOutput(const tPrintViewSet* set = nullptr);
  int32_t CountPages();
  /// A whole sheet, with `scale` pixels for each point. Pages count from 1.
  gui::Image RenderPage(int32_t page, double scale);

 protected:
  static constexpr int32_t kFooterHeight = 20;
  static constexpr double kPointsPerPixel = double{gui::kPointsPerInch} / gui::kPixelsPerInch;

  virtual void DrawHeader(const ZT_Rect& /*band*/, int32_t /*page*/) {}
  virtual void DrawPage(const ZT_Rect& body, int32_t page) = 0;
  virtual void DrawFooter(const ZT_Rect& band, int32_t page);
  void OnPrintSelf(ZT_Region& region, uint16_t page) override;

  /// What the header and the footer leave of the area that CountTiles is given.
  ZT_Rect GetBody(const ZT_Rect& area) const;
  /// At least one page, for CountTiles to answer.
  uint16_t PagesFor(int64_t items, int32_t itemsPerPage);

  /// Something that is to be printed is there, but can't be read at the moment. Then the job ends without a document.
  void NoteUnreadable() { isUnreadable_ = true; }

  /// While a page is drawn. Each band starts with black text in the print font on a transparent background.
  gui::Port& GetPort() const;
  /// For what is laid out in screen pixels: `draw` gets a port whose (0, 0) is `corner`, and whose unit is
  /// `pointsPerUnit` on paper.
  void DrawScaled(const ZT_Point& corner, const std::function<void(gui::Port&)>& draw,
                  double pointsPerUnit = kPointsPerPixel) const;

  /// As the print dialog has left it.
  bool GetDialogOption() const { return dialogOption_; }

  int32_t headerHeight_ = 0;
  int32_t footerHeight_ = kFooterHeight;

 private:
  bool PrintPreparedJob();

  const CXString title_;
  const bool hasDialogOption_;
  bool dialogOption_;
  /// There is more to print than page numbers reach.
  bool isCutShort_ = false;
  bool isUnreadable_ = false;
  gui::Font font_;
};
