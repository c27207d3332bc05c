// A folder in which the files that a document names may lie. One thread at a time.
#pragma once

#include <map>
#include <optional>

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_access.h"
#include "platform/com/interface_ptr.h"

class SearchedFolder {
 public:
  enum class Kind { kFile, kFolder };

  explicit SearchedFolder(CInterfacePtr<IAssetAccess> folder) : folder_(std::move(folder)) {}

  IAssetAccess* access() const { return folder_; }

  /// Both are null unless there is such an item.
  CInterfacePtr<IAssetAccess> find(const CXString& name, Kind kind = Kind::kFile) const;
  /// Lists the folder when first called.
  CInterfacePtr<IAssetAccess> findIgnoringCase(const CXString& name, Kind kind = Kind::kFile);

 private:
  struct IgnoringCase {
    bool operator()(const CXString& a, const CXString& b) const { return a.compareTo(b, kCompareIgnoreCase) < 0; }
  };
  using Listing = std::multimap<CXString, CInterfacePtr<IAssetAccess>, IgnoringCase>;

  Listing list() const;

  CInterfacePtr<IAssetAccess> folder_;
  std::optional<Listing> listing_;
};

/// Stores also answer for files that are yet to be made, and for devices.
bool isRegularFile(IAssetAccess* asset);
