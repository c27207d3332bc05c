// The files that a document refers to. Documents name them as the machine did on which they were written: with a drive,
// a server, a Macintosh volume or as a URL, or as seen from the document's folder.
#pragma once

#include <span>

#include "base/text/cxstring.h"
#include "platform/com/interface_ptr.h"

struct IAssetAccess;
struct IAssetStoreMgr;
struct IReferencedAssets;

/// The others are left out, since each may take a look through a whole folder.
inline constexpr size_t kMostLinkedFiles = 1000;

/// The path in the code of a Word field; empty when the field refers to no file.
CXString ExtractFieldPath(std::u16string_view code);

/// A path that leads nowhere adds nothing. False when the record does not take a reference.
bool AddReferencedFiles(IAssetStoreMgr* stores, IAssetAccess* document, IReferencedAssets* references,
                        std::span<const CXString> paths);

/// Empty unless there is such a file. Nothing is mounted or asked for on the network.
CInterfacePtr<IAssetAccess> ResolveLinkedPath(const CXString& path, IAssetStoreMgr* stores, IAssetAccess* document);
