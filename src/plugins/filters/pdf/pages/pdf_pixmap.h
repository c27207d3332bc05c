// A preview of a document that shows one of its pages at a time. One thread uses it at a time.
#pragma once

#include "plugins/filters/pdf/document/pdf_reader.h"

/// Null when the first page cannot be shown. A page is drawn from the file at `path`, unless that is empty, and else
/// shown as its stored thumbnail. `file` keeps the file in its place.
CInterfacePtr<IPixmap> CreatePDFPixmap(std::shared_ptr<CPDFReader> document, const CXString& path, IUnknown* file);
