// How to get from an asset to a file of the file system.
#pragma once

#include "interfaces/assets/asset_access.h"
#include "interfaces/assets/relations.h"

/// The type of every file, folder and archive member.
inline constexpr GUID kFileAssetType = kContainmentRelation;

/// The asset identifier of a file: the FNV-1a hash of its path. Catalogs store it, so it never changes.
constexpr int32_t fileIdentifier(std::string_view path) {
  uint32_t hash = 0x811C9DC5;
  for (const char byte : path) hash = (hash ^ static_cast<uint8_t>(byte)) * 0x01000193;
  return static_cast<int32_t>(hash);
}

/// Answered by the assets of the file store.
struct IWinFileAssetAccess : IUnknown {
  static constexpr IID kIID = "8371B6E0-494A-11D2-8F06-0000C0E166DC"_guid;

  virtual HRESULT GetPath(CXString* path) = 0;
  virtual HRESULT SetPath(const CXString& path) = 0;
};

/// Answered by the wrapper in which the filter manager hands an asset to the filters.
struct IMultiTypeAsset : IUnknown {
  static constexpr IID kIID = "0E3290B1-C6E7-11D5-B5C4-0050BAEBA6C7"_guid;

  virtual HRESULT GetSourceAccess(IAssetAccess** source) = 0;
  /// The asset as a file, which is a temporary copy where need be.
  virtual HRESULT GetFileAccess(IAssetAccess** file, CXString* path) = 0;
  /// The asset in a form that answers the interface.
  virtual HRESULT QueryAs(const IID& iid, void** object) = 0;
};
