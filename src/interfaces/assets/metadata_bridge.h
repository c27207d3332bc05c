// Plug-ins that lead from one asset to another, such as from a file to the side file that describes it.
#pragma once

#include <span>

#include "platform/com/unknown.h"

class CXString;
struct IAssetAccess;
struct IAssetAccessCollection2;
struct IAssetInformation;

inline constexpr CLSID CLSID_XmpFileBridge = "D912C72A-662C-4757-A444-1AF016B971D9"_guid;

namespace conversion_name {

inline constexpr char16_t kGetMetadata[] = u"GetMetadata";  ///< From an asset to its side file.
inline constexpr char16_t kGetAsset[] = u"GetAsset";        ///< From a side file to its asset.

}  // namespace conversion_name

struct IAssetConvert : IUnknown {
  static constexpr IID kIID = "B9AD3260-CCC1-11D2-8FA0-0000C0E166DC"_guid;

  /// The conversion that the asset needs before it is cataloged; E_NOTIMPL when there is none.
  virtual HRESULT GetConversionName(IAssetAccess* asset, CXString* conversion) = 0;
  virtual HRESULT Convert(IAssetAccess* asset, uint32_t flags, const CXString& conversion, IAssetAccess** result) = 0;
};

/// Makes a module a metadata bridge. `catalog` is the catalog's persistence pack in stored byte order.
struct IAssetMetadata : IUnknown {
  static constexpr IID kIID = "CB0A5710-37A6-11D3-9EEB-0080AD783050"_guid;

  virtual HRESULT ReadMetadata(IAssetAccess* asset, std::span<const uint8_t> catalog, int32_t recordID,
                               IAssetInformation* record) = 0;
  virtual HRESULT WriteMetadata(std::span<const uint8_t> catalog, int32_t recordID, IAssetInformation* record,
                                IAssetAccess* asset) = 0;
};

struct IExternalMetadata : IUnknown {
  static constexpr IID kIID = "52A6F0FD-BEA2-44B3-87E4-C3A3C2E2117A"_guid;

  /// Whether the asset is a side file of this module.
  virtual HRESULT IsMetadataAsset(IAssetAccess* asset, bool* isSideFile) = 0;
  virtual HRESULT GetMetadataAsset(IAssetAccess* asset, IAssetAccess** sideFile) = 0;
};

/// A bridge to whose assets several side files may belong.
struct IExternalMetadata2 : IExternalMetadata {
  using Base = IExternalMetadata;
  static constexpr IID kIID = "5C0E7D1B-93A6-4B52-8E47-2F1D60C9A8B4"_guid;

  /// Appends them. The first is the one that GetMetadataAsset() answers.
  virtual HRESULT GetMetadataAssets(IAssetAccess* asset, IAssetAccessCollection2* sideFiles) = 0;
};

struct ICategoryInformation;

/// A bridge that also keeps the metadata of categories, and can take back what it has written.
struct IAssetMetadata2 : IUnknown {
  static constexpr IID kIID = "A7DED4A2-20F2-11D4-BB8B-000502BBDBCD"_guid;
  using CatalogReference = std::span<const uint8_t>;

  virtual HRESULT ReadCategoryMetadata(CatalogReference catalog, int32_t category, ICategoryInformation* values) = 0;
  virtual HRESULT WriteCategoryMetadata(CatalogReference catalog, int32_t category, ICategoryInformation* values) = 0;
  virtual HRESULT WriteCategoryMetadataTo(CatalogReference catalog, int32_t category, ICategoryInformation* values,
                                          IAssetAccess* asset) = 0;
  virtual HRESULT RemoveMetadata(CatalogReference catalog, int32_t recordID, IAssetInformation* record,
                                 IAssetAccess* asset) = 0;
  virtual HRESULT RemoveCategoryMetadata(CatalogReference catalog, int32_t category, ICategoryInformation* values) = 0;
};
