// What a document says about itself: title, authors, dates, keywords, statistics.
#pragma once

#include "plugins/stores/opendocument/document/document.h"

struct IAssetAccess;

/// False for a part that is no description of a document.
bool odfReadMeta(IAssetAccess* part, tODFDocumentRec& document);
