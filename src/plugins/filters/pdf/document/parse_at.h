// Part of CPDFDoc, for the files that implement it.
#pragma once

#include "plugins/filters/pdf/document/pdf_doc.h"

/// Calls `read` with a parser over as much of the file as it turns out to need.
template <class Read>
auto CPDFDoc::parseAt(uint64_t offset, Read read) {
  constexpr size_t kFirstTry = 4096;
  constexpr size_t kLargestTry = 32 << 20;
  for (size_t count = kFirstTry;; count *= 8) {
    const ByteSpan bytes = bytesAt(offset, count);
    PdfParser parser(bytes);
    auto result = read(parser);
    const bool mayGoOn = spendWork(parser.work());
    if (!mayGoOn || !parser.hasMetEnd() || count >= kLargestTry || offset + bytes.size() >= size_) return result;
  }
}
