// Has a page drawn by pdftoppm, which runs as a process of its own within narrow limits.
#pragma once

#include "plugins/filters/pdf/document/pdf_reader.h"

/// The size in pixels of a page that is to fit into a box. Without a box a point becomes a pixel.
struct PageCanvas {
  PageCanvas(const CPDFReader::PageBox& page, uint32_t boxWidth, uint32_t boxHeight);

  double width;
  double height;
};

/// Whether pdftoppm is installed.
bool canDrawPages();

/// Null when the page cannot be drawn, or not soon enough. `path` is the file's.
CInterfacePtr<IPixmap> drawPage(const CXString& path, uint32_t page, PageCanvas canvas);
