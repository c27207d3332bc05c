// Reads all that the catalog keeps of a document, in one walk over each part of its package.
#pragma once

#include "plugins/stores/opendocument/document/document.h"

struct IAssetAccess;
struct IODFAssetStore;

struct OdfReading {
  tODFDocumentKind kind;   ///< From the package's manifest.
  uint32_t textLimit = 0;  ///< In characters; 0 for no text.
  bool collectsReferences = false;
  CXString path{};  ///< Of the package, for links that start from there.
};

/// None when a part that says something about the whole document is damaged. Nothing is reported.
std::optional<tODFDocumentRec> odfReadDocument(IAssetAccess* package, IODFAssetStore* store, const OdfReading& reading);
