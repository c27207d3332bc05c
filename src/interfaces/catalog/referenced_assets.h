// How a plug-in tells the record being cataloged which other assets a document refers to. The first call of a plug-in
// replaces the record's references, and further ones add to them. Offered only for catalogs on a server.
#pragma once

#include <span>

#include "platform/com/unknown.h"

class CXString;
struct IAssetAccess;
struct IAssetAccessCollection;
struct IPack;

struct IReferencedAssets : IUnknown {
  static constexpr IID kIID = "F9C5EBFC-0A27-11D4-B02B-000502BBDBCD"_guid;

  virtual HRESULT AddAssets(IAssetAccessCollection* assets) = 0;
  /// A list of records with a 'Name' and a list 'Refs'.
  virtual HRESULT AddFromMetadata(IPack* assets) = 0;
  virtual HRESULT AddAsset(IAssetAccess* asset) = 0;
  /// `location` is empty for a record of the same catalog.
  virtual HRESULT AddReference(const CXString& name, std::span<const uint8_t> location, int32_t recordID) = 0;
};
