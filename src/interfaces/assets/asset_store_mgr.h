// The asset-store manager, which finds and drives the stores, processors and metadata bridges of an asset handling
// set. It serves one call at a time; a plug-in may call back into it on the same thread.
#pragma once

#include <optional>
#include <span>

#include "base/text/cxstring.h"
#include "platform/com/unknown.h"

struct IAsset;
struct IAssetAccess;
struct IAssetAccessCollection;
struct IAssetInformation;
struct IConnectionManager;
struct IDataObject;
struct IDataStream;
struct IFilterMgr;
struct IOptions;
struct IPlugInModule;

/// What an asset over streams says about itself. Any member may be left out.
struct StreamAssetDescription {
  CXString name{};
  IDataStream* data = nullptr;  ///< Null for a new, empty stream.
  IDataStream* fork = nullptr;
  CXString macType{};
  CXString macCreator{};
  CXString extension{};
  std::optional<uint32_t> created{};
  std::optional<uint32_t> modified{};
};

struct IAssetStoreMgr : IUnknown {
  static constexpr IID kIID = "597D6D14-5925-11D2-8F1A-0000C0E166DC"_guid;

  virtual HRESULT Initialize(IFilterMgr* filters, IOptions* options, IConnectionManager* connections) = 0;
  virtual HRESULT GetModuleCount(int32_t* count) = 0;
  virtual HRESULT GetModuleClassID(int32_t index, CLSID* id) = 0;
  virtual HRESULT GetModule(const CLSID& id, IPlugInModule** module) = 0;
  virtual HRESULT GetAssetAccess(uint32_t flags, const CXString& path, IAssetAccess** asset) = 0;
  virtual HRESULT BrowseAssets(uint32_t flags, const CXString& prompt, IAssetAccessCollection** assets) = 0;
  virtual HRESULT CreateFileAssetAccess(const CXString& path, IAssetAccess** asset) = 0;
  virtual HRESULT NewAsset(IAsset** asset) = 0;
  virtual HRESULT GetAssetInformation(IAssetAccess* asset, IAssetInformation* record) = 0;
  /// A copy in a store whose assets answer `iid`. The caller deletes it.
  virtual HRESULT CreateTemporaryCopy(IAssetAccess* source, const IID& iid, IAssetAccess** copy) = 0;
  virtual HRESULT CreateStreamAssetAccess(const StreamAssetDescription& description, IAssetAccess** asset) = 0;
  virtual HRESULT Shutdown() = 0;
  virtual HRESULT CanAcceptDrop(IDataObject* data, bool* accepted) = 0;
  virtual HRESULT GetDroppedAssets(IDataObject* data, IAssetAccessCollection** assets) = 0;
  virtual HRESULT IsModuleActive(const CLSID& id, bool* active) = 0;
  virtual HRESULT SetStoreActive(const CLSID& id, bool active) = 0;
  /// `catalog` is the catalog's persistence pack in stored byte order.
  virtual HRESULT ReadMetadata(IAssetAccess* asset, std::span<const uint8_t> catalog, int32_t recordID,
                               IAssetInformation* record) = 0;
  virtual HRESULT WriteMetadata(std::span<const uint8_t> catalog, int32_t recordID, IAssetInformation* record,
                                IAssetAccess* asset) = 0;
  virtual HRESULT PutAssetInformation(IAssetInformation* record, IAssetAccess* asset) = 0;
  virtual HRESULT ConvertAsset(IAssetAccess* asset, uint32_t flags, IAssetAccess** converted) = 0;
  virtual HRESULT RefreshRemoteServers() = 0;
};
