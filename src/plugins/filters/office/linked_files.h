// The files that a document refers to. Documents name them as the machine did on which they were written: with a drive,
// a server, a Macintosh volume or as a URL, or as seen from the document's folder.
#pragma once

#include <span>

#include "base/text/cxstring.h"
#include "platform/com/interface_ptr.h"
#include "plugins/sdk/references/searched_folder.h"

struct IAssetStoreMgr;
struct IReferencedAssets;

/// The others are left out, since each may take a look through a whole folder.
inline constexpr size_t kMostLinkedFiles = 1000;

/// The path in the code of a Word field; empty when the field refers to no file.
CXString ExtractFieldPath(std::u16string_view code);

class LinkedFiles {
 public:
  LinkedFiles(IAssetStoreMgr* stores, IAssetAccess* document);

  /// Null unless there is such a file. Nothing is mounted or asked for on the network.
  CInterfacePtr<IAssetAccess> find(const CXString& path);
  /// A path that leads nowhere adds nothing. False when the record does not take a reference.
  bool addTo(IReferencedAssets* references, std::span<const CXString> paths);

 private:
  IAssetStoreMgr* const stores_;
  IAssetAccess* const document_;
  std::optional<SearchedFolder> folder_;  ///< The document's.
};
