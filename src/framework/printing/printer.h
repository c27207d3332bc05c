// The page setup and the print job: paper, margins, the user's choices and the port to print on.
// Rectangles and the port are in points. The margins last from run to run. Main thread only.
#pragma once

#include <memory>
#include <vector>

#include "framework/geometry/rect.h"
#include "platform/gui/printer.h"

class ZT_Pane;

/// Lengths are in tenths of a millimetre.
struct tPrintViewSet {
  int32_t paperHeight = 0;
  int32_t paperWidth = 0;
  int32_t landscape = 0;
  int32_t topMargin = 0;
  int32_t leftMargin = 0;
  int32_t bottomMargin = 0;
  int32_t rightMargin = 0;
};

class ZT_Printer {
 public:
  ZT_Printer();
  virtual ~ZT_Printer();

  /// Also true when documents can only go to a PDF file.
  bool IsPrinterAvailable() const { return device_->isAvailable(); }

  /// Both answer false when the user cancels. `selection`, when given, offers and tells that choice.
  bool DoPageSetup(ZT_Pane* owner);
  bool DoPrintDialog(ZT_Pane* owner, bool* selection = nullptr, const tPrintViewSet* set = nullptr);
  /// Prepares a job as the print dialog does when the user chooses a file.
  void PrintToFile(const std::string& path, const gui::PrintChoices& choices = {});
  /// Takes the margins from the set, or the stored ones without one. With `adaptPaper` the paper
  /// too, or that of the default printer.
  void AdaptPrintRecordToPrintViewSet(const tPrintViewSet* set, bool adaptPaper);

  int16_t GetNumberCopies() const { return choices_.copies; }
  uint16_t GetFirstPage() const { return choices_.firstPage; }
  uint16_t GetLastPage() const { return choices_.lastPage; }
  /// The chosen pages of a document, with their copies, in the order in which they are to be printed.
  std::vector<uint16_t> GetPageSequence(int64_t pageCount) const;

  /// From the paper's corner to the port's (0, 0).
  void GetNonPrintableOffset(ZT_Point* where) const { *where = ZT_Point(device_->printableOrigin()); }
  ZT_Size GetPrintAreaOffset() const;
  ZT_Rect GetPageRect() const;
  /// What lies within the margins, in the port's coordinates.
  ZT_Rect GetPrintAreaRect() const;

  /// Null except between a confirmed print dialog and EndPrinting.
  gui::Port* GetPrinterPort() const { return hasJob_ ? &device_->port() : nullptr; }
  bool OpenDocument();
  /// False when the document could not be finished.
  bool CloseDocument() { return device_->endDocument(); }
  void AbortDocument() { device_->abortDocument(); }
  bool OpenPage() { return device_->beginPage(); }
  void EndPrinting();

  // The desktop's printers need none of these steps, so they always succeed.
  bool OpenPrinter() { return true; }
  bool ClosePrinter() { return true; }
  bool HasPrintRecord() const { return true; }
  bool ClosePage() { return true; }

 private:
  void SetPaper(const tPrintViewSet& set);

  std::unique_ptr<gui::Printer> device_;
  gui::Margins storedMargins_;
  gui::Margins margins_;
  gui::PrintChoices choices_{.firstPage = 0, .lastPage = 0, .copies = 0};
  bool hasJob_ = false;
};
