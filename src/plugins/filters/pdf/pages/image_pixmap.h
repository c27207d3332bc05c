// A decoded image of a PDF file. Grey images keep their depth; all others are RGB.
#pragma once

#include "plugins/filters/pdf/document/pdf_doc.h"
#include "plugins/sdk/pixmaps/row_pixmap.h"

class CPDFImagePixmap final : public RowPixmap {
 public:
  /// Null for an image whose samples are of an unusual kind, or fewer than its size needs.
  static CInterfacePtr<IPixmap> create(CPDFImage image);

  explicit CPDFImagePixmap(CPDFImage image);

 private:
  bool isIndexed() const { return !image_.lookup.empty(); }
  bool copyRow(uint32_t y, uint32_t left, uint32_t count, uint8_t* target) override;
  void copyGrey(const uint8_t* row, uint32_t left, uint32_t count, uint8_t* target) const;
  /// The samples of the colour at a position.
  const uint8_t* colorAt(const uint8_t* row, uint32_t x) const;

  const CPDFImage image_;
};
