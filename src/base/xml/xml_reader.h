// Reads XML text into DOM documents, and makes empty ones. No state; the component layer must be running.
//
// Out arguments are set only on success, and malformed text reports no error. Line breaks in text become CR, elements
// are named by their local names, and processing instructions become text.
#pragma once

#include <cstddef>

#include "interfaces/dom/dom.h"

struct IDataStream;

/// Reads the stream from its start.
bool xmlStreamToDocument(IDataStream* stream, IDOMDocument** document);
bool xmlBufferToDocument(const void* bytes, size_t size, IDOMDocument** document);

/// Whether the bytes begin with an XML declaration.
bool xmlIsXMLStream(IDataStream* stream);
bool xmlIsXMLBuffer(const void* bytes, size_t size);

bool xmlCreateNewDocument(IDOMDocument** document);
/// Name the type after the root element to have a `documentElement`.
bool xmlCreateNewDocumentOfType(const CXString& name, const CXString& publicId, const CXString& systemId,
                                IDOMDocument** document);
