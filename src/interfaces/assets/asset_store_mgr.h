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
struct IAssetParser;
struct IConnectionManager;
struct IDataObject;
struct IDataStream;
struct IFilterMgr;
struct IOptions;
struct IPack;
struct IPlugInModule;
struct IUserInfo;

/// Passes queries for other interfaces on to its filter manager. Its modules hold it, so its owner calls Shutdown.
inline constexpr CLSID CLSID_AssetStoreMgr = "E339C8A0-5925-11D2-8F1A-0000C0E166DC"_guid;
inline constexpr CLSID CLSID_AssetStoreMgrClient = "57451D0E-99D8-11D3-8DCD-000502BBDBCD"_guid;
inline constexpr CLSID CLSID_AssetStoreMgrServer = "8F579071-66EF-11D5-A0CF-0080AD783050"_guid;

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
  /// Lets the user choose an asset, and then one inside it where a store can look into it.
  virtual HRESULT GetAssetAccess(uint32_t flags, const CXString& prompt, IAssetAccess** asset) = 0;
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

/// The same operations, under the id by which plug-ins of other makers ask for them.
inline constexpr IID IID_IAssetStoreMgrSDK = "3146F0B8-D474-4454-B5F8-58443C3059C7"_guid;

struct IAssetStoreMgr2 : IUnknown {
  static constexpr IID kIID = "D217E1D0-F40D-11D3-9F9D-0080AD783050"_guid;

  /// Of a folder, or of a file that a store can look into; otherwise E_NOTIMPL.
  virtual HRESULT GetAssetParser(IAssetAccess* asset, IAssetParser** parser) = 0;
};

struct IAssetStoreMgr3 : IUnknown {
  static constexpr IID kIID = "7829E914-7E22-4607-ADDC-EA23A1EA0610"_guid;

  virtual HRESULT Initialize2(IFilterMgr* filters, IOptions* options, IConnectionManager* connections) = 0;
};

struct IAssetStoreMgr4 : IUnknown {
  static constexpr IID kIID = "80F30966-7D0E-4C7D-B6C7-BC88C8111346"_guid;

  /// Makes it the first server to be asked. The two are its number and its name, in either order.
  virtual HRESULT AddRemoteServer(const CXString& address, const CXString& alternate) = 0;
};

struct IAssetStoreMgr5 : IUnknown {
  static constexpr IID kIID = "1EFFE15C-DC6A-490D-BAD5-7C39F156E30E"_guid;

  /// The manager logs on to servers as `user`.
  virtual HRESULT Initialize3(IFilterMgr* filters, IOptions* options, IConnectionManager* connections,
                              IUserInfo* user) = 0;
  virtual HRESULT GetRemoteServerList(IPack** servers) = 0;
  virtual HRESULT SetRemoteServerList(IPack* servers) = 0;
  virtual HRESULT GetUserInfo(IUserInfo** user) = 0;
};

struct IAssetStoreMgr6 : IUnknown {
  static constexpr IID kIID = "F171DC38-03CF-4F88-9DB5-2D05752E6F69"_guid;

  /// `option`, which may be null, receives a choice made in the outermost store's dialog.
  virtual HRESULT GetAssetAccess2(uint32_t flags, const CXString& prompt, int32_t* option, IAssetAccess** asset) = 0;
};

enum class ModuleRole : int32_t { kStore = 1, kProcessor = 2, kBridge = 3 };

/// A role that is on says that the module may play it, not that it can.
struct IAssetStoreMgr7 : IUnknown {
  static constexpr IID kIID = "C1E22ADE-805B-4549-BEBC-AE3984BEF263"_guid;

  virtual HRESULT GetModuleRole(const CLSID& id, ModuleRole role, bool* active) = 0;
  virtual HRESULT SetModuleRole(const CLSID& id, ModuleRole role, bool active) = 0;
};

/// Answered by both managers.
struct IModulesReload : IUnknown {
  static constexpr IID kIID = "B2306374-239A-40B6-85CD-2081C7A1B0CD"_guid;

  /// Never waits: the modules are made anew when they are next needed.
  virtual HRESULT ReloadModules() = 0;
};
