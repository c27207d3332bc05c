// Follows the drawing instructions of pages as far as they show text. It knows nothing of positions: an instruction
// that moves to another line breaks the line.
#pragma once

#include "plugins/filters/pdf/text/fonts.h"
#include "plugins/filters/pdf/text/text_collector.h"

class ContentReader {
 public:
  ContentReader(CPDFDoc& document, TextCollector& text) : document_(document), text_(text), fonts_(document) {}

  void SetPage(PDFReference page) { fonts_.SetPage(page); }
  /// False when the instructions are damaged.
  bool RunContent(ByteSpan content);

 private:
  struct Matrix {
    double a = 1, b = 0, c = 0, d = 1, f = 0;
  };

  bool ExecuteOperator(std::string_view name, PdfParser& parser);
  bool executeInText(std::string_view name);
  static bool skipInlineImage(PdfParser& parser);

  /// The last numbers before the operator; false when there are fewer.
  bool takeNumbers(std::span<double> numbers) const;
  bool setFont();
  bool setMatrix();
  bool ShowText();
  bool show(const PdfValue& operand);
  void NewLine() { add(u"\r"); }
  void add(std::u16string_view text);

  CPDFDoc& document_;
  TextCollector& text_;
  FontRegistry fonts_;
  std::shared_ptr<CFontEncoding> font_ = std::make_shared<CFontEncoding>();
  double fontSize_ = 1;
  Matrix matrix_;
  bool inTextObject_ = false;
  std::vector<PdfValue> operands_;
};
