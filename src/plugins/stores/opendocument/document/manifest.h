// Which kind of document a package holds.
#pragma once

#include "plugins/stores/opendocument/document/document.h"

struct IAssetAccess;
struct IODFAssetStore;

tODFDocumentKind odfKindFromMediaType(std::string_view mediaType);

/// Costs next to nothing for a file that is no ZIP archive.
bool odfIsZipPackage(IAssetAccess* asset);

/// None for what is no document: no package, or one without a known kind or without content. `store` may be null.
/// Nothing is reported.
tODFDocumentKind odfReadManifest(IAssetAccess* package, IODFAssetStore* store);
