// Has a page drawn by pdftoppm, which runs as a process of its own within narrow limits.
#pragma once

#include "plugins/filters/pdf/document/pdf_reader.h"

/// The size in pixels of a page that is to fit into a box. Without a box a point becomes a pixel. A page of unknown
/// size has room in a square: pdftoppm may open files that stay closed to us.
struct PageCanvas {
  PageCanvas(const std::optional<CPDFReader::PageBox>& page, uint32_t boxWidth, uint32_t boxHeight);

  double width;
  double height;
};

/// Whether pdftoppm is installed.
bool canDrawPages();

/// Null when the page cannot be drawn, or not soon enough. `path` is the file's.
CInterfacePtr<IPixmap> drawPage(const CXString& path, uint32_t page, PageCanvas canvas);
