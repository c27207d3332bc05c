// Follows the drawing instructions of pages, and of the forms that they show, as far as they place text.
#pragma once

#include "plugins/filters/pdf/text/fonts.h"
#include "plugins/filters/pdf/text/text_collector.h"

/// What all contents of a document share.
struct TextReading {
  CPDFDoc& document;
  TextCollector& text;
  FontRegistry fonts = FontRegistry(document);
};

/// Reads one content, which may come in several streams. What makes no sense is passed over.
class ContentReader {
 public:
  ContentReader(TextReading& reading, const PdfValue& resources, const PageMatrix& toPage = {});

  void RunContent(ByteSpan content);
  /// With its own instructions, at the place where this content has come to.
  void showForm(const PdfObject& form);

 private:
  struct State {
    PageMatrix toPage;
    std::shared_ptr<const CFontEncoding> font;
    double fontSize = 1;
    double letterSpacing = 0;
    double wordSpacing = 0;
    double stretch = 1;
    double leading = 0;
  };
  struct Operator {
    std::string_view name;
    void (*execute)(ContentReader& reader);
  };

  static const Operator kOperators[];
  void skipInlineImage(PdfParser& parser);

  /// Operands are counted from the last one. A missing or odd one is 0.
  double number(size_t index) const;
  const PdfValue& operand(size_t index) const;
  PageMatrix matrix() const { return {number(5), number(4), number(3), number(2), number(1), number(0)}; }

  void saveState();
  void restoreState();
  void setFont();
  void showObject();
  void moveLine(double x, double y) { letters_ = line_ = PageMatrix::shift(x, y) * line_; }
  void moveAlong(double distance) { letters_ = PageMatrix::shift(distance, 0) * letters_; }
  void ShowText();
  void showPart(const PdfValue& part);
  void show(std::string_view codes);

  /// What the resources hold under that name; null when there is no such thing.
  PdfValue resource(std::string_view category, const PdfValue& name);

  TextReading& reading_;
  PdfValue resources_;
  std::map<std::string, std::shared_ptr<const CFontEncoding>> fonts_;
  int32_t depth_ = 0;
  State state_;
  std::vector<State> saved_;
  std::vector<PdfValue> operands_;
  bool inTextObject_ = false;
  /// Where the next letter and the current line begin.
  PageMatrix letters_;
  PageMatrix line_;
};
