// What the catalog keeps of a document. Plain values.
#pragma once

#include <optional>

#include "base/text/cxstring.h"

/// From the media type of the package. The older format counts from 100.
enum class tODFDocumentKind : int32_t {
  kNone = 0,
  kText = 1,
  kTextTemplate = 2,
  kTextMaster = 3,
  kDrawing = 4,
  kDrawingTemplate = 5,
  kPresentation = 6,
  kPresentationTemplate = 7,
  kSpreadsheet = 8,
  kSpreadsheetTemplate = 9,
  kFormula = 14,
  kDatabase = 15,
  kOldText = 100,
  kOldTextMaster = 101,
  kOldSpreadsheet = 102,
  kOldPresentation = 103,
  kOldDrawing = 104,
  kOldFormula = 105,
};

constexpr bool isOldFormat(tODFDocumentKind kind) { return kind >= tODFDocumentKind::kOldText; }

/// Texts that hold several items have one a line (CR).
struct tODFDocumentRec {
  CXString generator;
  CXString title;
  CXString description;
  CXString subject;
  CXString initialCreator;
  CXString creationDate;  ///< Dates are as the document has them.
  CXString creator;
  CXString modificationDate;
  CXString printDate;
  CXString keywords;
  CXString fonts;
  /// Counts that the document doesn't state are empty.
  std::optional<int32_t> pageCount;
  std::optional<int32_t> paragraphCount;
  std::optional<int32_t> wordCount;
  std::optional<int32_t> characterCount;
  double pageWidth = 0;  ///< In inches, as the height.
  double pageHeight = 0;
  CXString references;
  CXString text;
  bool isWhole = false;  ///< What is empty has not been left out because a part is missing or damaged.
};
