// A printer, or a PDF file in its place, with the desktop's dialogs for it. Paper and margins are in
// thousandths of an inch. Main thread only.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "platform/gui/port.h"
#include "platform/system/atomic_file.h"

class QPainter;
class QPrinter;

namespace gui {

class Widget;

struct Margins {
  int32_t left = 0;
  int32_t top = 0;
  int32_t right = 0;
  int32_t bottom = 0;

  bool operator==(const Margins&) const = default;
};

/// What the user asked for in the print dialog.
struct PrintChoices {
  static constexpr uint16_t kLastPossiblePage = UINT16_MAX;

  uint16_t firstPage = 1;
  uint16_t lastPage = kLastPossiblePage;
  /// The copies that the program has to make; 1 when the printer makes them.
  int16_t copies = 1;
  bool selectionOnly = false;
  /// Like `copies`, these two differ from the usual only where the printer does not see to it.
  bool collate = true;
  bool lastPageFirst = false;
};

class Printer {
 public:
  /// The default printer; without one, documents go to PDF files.
  Printer();
  ~Printer();

  bool isAvailable() const;
  /// As the page is held.
  Size paperSize() const;
  /// Either way round: the orientation decides how it is held.
  void setPaper(Size size, bool landscape);
  /// Where on the paper the port's (0, 0) lies, in points.
  Point printableOrigin() const;
  /// The file appears, or replaces an older one, when its document has ended.
  void setOutputFile(const std::string& path);

  /// Both answer nothing when the user cancels. With no `selectionOnly` that choice is not offered.
  std::optional<Margins> runPageSetup(Widget* owner, const Margins& margins);
  std::optional<PrintChoices> runPrintDialog(Widget* owner, std::optional<bool> selectionOnly);

  /// Draws only between beginDocument and endDocument.
  Port& port() { return port_; }
  bool beginDocument(std::u16string_view name);
  bool beginPage();
  bool endDocument();
  /// Ends it unfinished. An older file stays as it was; a printer may still get the pages that were drawn.
  void abortDocument();

 private:
  bool openFile();
  /// Without a file there is nothing to do, which is true.
  bool closeFile(bool keep);

  std::unique_ptr<QPrinter> printer_;
  std::unique_ptr<QPainter> painter_;
  Port port_;
  bool isFirstPage_ = true;
  /// While a document goes into one.
  std::unique_ptr<platform::AtomicFile> file_;
  std::string filePath_;
};

}  // namespace gui
