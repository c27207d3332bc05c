// Answers what the filter asks of a PDF file: its description, text, pages, stored thumbnails and Illustrator data.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/pixmap/pixmap.h"
#include "plugins/filters/pdf/document/pdf_doc.h"

struct TextReading;

/// What a document says about itself. Numbers that it lacks are -1.
struct CTypeSpecificRec {
  double version = -1;
  uint32_t pageCount = 0;
  bool isEncrypted = false;
  double jobTicketVersion = -1;
  double javaScript = -1;
  CXString creator;
  CXString author;
  CXString producer;
  CXString keywords;
  CXString title;
  CXString subject;
  CXString jobTicketManager;
  CXString auditComment;
  CXString jobName;
  CXString baseURI;
  /// Different ones, in the order in which pages use them.
  std::vector<CXString> fonts;
};

class CPDFReader : public CPDFDoc {
 public:
  CTypeSpecificRec GetDocumentInfo();
  /// As much as can be read, up to `maximumBytes`.
  CXString GetText(bool groupBySize, uint32_t maximumBytes);
  /// The document's XMP packet.
  std::optional<Bytes> GetDocumentMetadata();

  struct PageBox {
    CPDFRect box;
    int32_t quarterTurns = 0;
  };
  /// What is shown of the page, as it lies before its rotation.
  std::optional<PageBox> GetPageBox(uint32_t page);
  /// The same about its centre after its rotation.
  std::optional<CPDFRect> GetRotatedPageBox(uint32_t page);

  /// The picture that the file stores of the page.
  CInterfacePtr<IPixmap> GetPageThumbnail(uint32_t page);

  // ---- What Illustrator adds to its files
  /// Of the first page.
  bool IsIllustratorPDF();
  /// The native document.
  std::optional<Bytes> GetIllustratorPrivateData(uint32_t page);
  CInterfacePtr<IPixmap> GetIllustratorThumbnail(uint32_t page);

 private:
  void readPageText(uint32_t page, TextReading& reading);
  void ReadInfo(CTypeSpecificRec& record);
  void CollectFonts(CTypeSpecificRec& record);
  void ReadCatalogExtras(CTypeSpecificRec& record);
  void ReadJobTicket(const PdfDictionary& ticket, CTypeSpecificRec& record);
  CXString textOf(const PdfValue& value);
  /// Of a dictionary, or of the last one in an array that has the key.
  CXString textInside(const PdfValue& value, const char* key);

  PdfDictionary pageDictionary(uint32_t page);
  PdfDictionary illustratorDictionary(uint32_t page);
};
