// The Macintosh file inside a MacBinary file, as an asset.
#pragma once

#include "plugins/sdk/store/read_only_asset.h"
#include "plugins/stores/mac_binary/mac_binary_header.h"

inline constexpr CLSID CLSID_MacBinStore = "353F0BB1-60C8-11D6-B649-0050BAEBA6C7"_guid;

/// For this store's own use, through whatever wrapper the host has put around the asset.
struct IMacBinaryAssetAccess : IUnknown {
  static constexpr IID kIID = "1E8E3751-60CF-11D6-B649-0050BAEBA6C7"_guid;

  virtual HRESULT GetMacBinaryFile(IAssetAccess** file) = 0;
  virtual HRESULT GetForkLengths(uint32_t* data, uint32_t* resources) = 0;
};

/// Another asset can be copied into it, which replaces the MacBinary file. One caller uses an asset at a time.
class CMacBinaryAssetAccess final : public ComDerived<CMemberAsset, IMacBinaryAssetAccess, IMacFileAssetAccess2> {
 public:
  CMacBinaryAssetAccess(IAssetAccess* file, MacBinaryHeader header);

  HRESULT IsSameAsset(IAssetAccess* other, bool* same) override;
  HRESULT GetContainer(IAssetAccess**) override { return E_NOTIMPL; }
  HRESULT GetFinderFlags(uint16_t* flags) override;

  HRESULT CopyFrom(IAssetAccess* source) override;
  /// Leaves a file that is no MacBinary file any more.
  HRESULT Delete() override;

  HRESULT GetMacBinaryFile(IAssetAccess** file) override { return GetContainerAsset(file); }
  HRESULT GetForkLengths(uint32_t* data, uint32_t* resources) override;

 private:
  CInterfacePtr<IDataStream> openData() override { return openPart(MacBinaryHeader::kSize, header_.dataLength); }
  CInterfacePtr<IDataStream> openFork() override { return openPart(header_.resourceOffset(), header_.resourceLength); }
  CInterfacePtr<IDataStream> openPart(uint64_t offset, uint32_t length);

  MacBinaryHeader header_;
};

/// These answer false and null, with no error, for an asset that is no MacBinary file.
bool IsMacBinaryFile(IAssetAccess* asset);
CInterfacePtr<IAssetAccess> CreateMacBinaryAsset(IAssetAccess* file);
