// The fonts of a document, as far as they say what text their codes stand for.
#pragma once

#include <unordered_set>

#include "plugins/filters/pdf/document/pdf_doc.h"
#include "plugins/filters/pdf/text/encodings.h"
#include "plugins/filters/pdf/text/unicode_map.h"

class CFontEncoding {
 public:
  /// A font that says nothing: its bytes are text of the usual 8-bit encoding.
  CFontEncoding() = default;
  CFontEncoding(CPDFDoc& document, const PdfDictionary& font);

  const std::string& name() const { return name_; }
  /// Empty when the font's own map cannot be read.
  std::optional<std::u16string> ConvertText(CPDFDoc& document, std::string_view codes);

 private:
  enum class CodeMap { kForeignText, kTable, kUnicodeMap, kJapanese, kUnknown };

  void readEncoding(CPDFDoc& document, const PdfDictionary& font);
  void readNamedEncoding(CPDFDoc& document, const PdfDictionary& font, const std::string& encoding);
  void ParseDifferences(CPDFDoc& document, const PdfDictionary& encoding);

  std::string name_;
  CodeMap codeMap_ = CodeMap::kForeignText;
  const pdf_text::CodeTable* table_ = nullptr;
  pdf_text::Differences differences_;
  bool isComposite_ = false;
  /// Parsed when the first text needs it.
  PdfValue unicodeMapStream_;
  std::optional<CCMapCustom> unicodeMap_;
};

/// The fonts that have been met, each read once.
class FontRegistry {
 public:
  explicit FontRegistry(CPDFDoc& document) : document_(document) {}

  /// Makes the fonts of a page the ones that `FindFont` knows.
  void SetPage(PDFReference page);
  /// By the name that the page's content uses. An unknown one gets the font that says nothing.
  std::shared_ptr<CFontEncoding> FindFont(const std::string& resourceName) const;
  /// Different names in the order in which they were met.
  const std::vector<std::string>& names() const { return names_; }

 private:
  std::shared_ptr<CFontEncoding> RegisterFont(const PdfValue& reference);

  CPDFDoc& document_;
  std::map<PDFReference, std::shared_ptr<CFontEncoding>> fonts_;
  std::map<std::string, std::shared_ptr<CFontEncoding>> ofPage_;
  std::vector<std::string> names_;
  std::unordered_set<std::string> seenNames_;
};
