// What the asset-store manager asks of a store: a plug-in that knows where assets lie and how to reach them.
// Stores are called on any thread and show their dialogs on the main one. Questions are answered yes by S_OK only; a
// user's cancel is E_ABORT, with `Error::kUserCancel` recorded.
#pragma once

#include "interfaces/assets/asset_ref.h"

struct IAssetInformation;

inline constexpr CLSID CLSID_WindowsFileStore = "A5298D50-4643-11D2-8F00-0000C0E166DC"_guid;

namespace access_flag {

inline constexpr uint32_t kCreate = 1;
inline constexpr uint32_t kFile = 2;
inline constexpr uint32_t kFolder = 4;

}  // namespace access_flag

struct IAssetStore : IUnknown {
  static constexpr IID kIID = "AA909780-4644-11D2-8F00-0000C0E166DC"_guid;

  virtual HRESULT GetAssetTypeCount(int32_t* count) = 0;
  virtual HRESULT GetAssetTypeID(int32_t index, GUID* type) = 0;
  virtual HRESULT GetAssetTypeName(const GUID& type, CXString* name, CXString* description) = 0;

  /// S_OK, with nothing written, for an asset of another store.
  virtual HRESULT GetAssetInformation(IAssetAccess* asset, IAssetInformation* record) = 0;
  /// E_NOTIMPL counts as success.
  virtual HRESULT WriteAssetInformation(IAssetInformation* record, IAssetAccess* asset) = 0;

  virtual HRESULT CanCreateAssetRef() = 0;
  virtual HRESULT CreateAssetRef(IAssetAccess* asset, IAssetRef** reference) = 0;
  virtual HRESULT NewAssetRef(IDataStream* saved, IAssetRef** reference) = 0;

  /// An access that the caller aims through the store's own interface `iid`; E_NOINTERFACE for any other.
  virtual HRESULT CreateAssetAccess(const IID& iid, uint32_t flags, IAssetAccess** asset) = 0;
  /// An empty asset that answers `iid` and is to receive a copy of `source`, which may be null.
  virtual HRESULT CreateTemporaryAsset(IAssetAccess* source, const IID& iid, IAssetAccess** temporary) = 0;

  /// An empty title stands for the store's name.
  virtual HRESULT CanChooseAsset(uint32_t flags) = 0;
  virtual HRESULT ChooseAsset(uint32_t flags, const CXString& title, IAssetAccess** asset) = 0;
  virtual HRESULT CanBrowse(uint32_t context) = 0;
  virtual HRESULT BrowseAssets(uint32_t context, const CXString& title, IAssetAccessCollection** assets) = 0;

  virtual HRESULT CanAcceptDrop(IUnknown* dataObject, bool* accepted) = 0;
  virtual HRESULT GetDroppedAssets(IUnknown* dataObject, IAssetAccessCollection** assets) = 0;
};

struct IAssetStore2 : IUnknown {
  static constexpr IID kIID = "EDFB5500-03B6-4EAA-AF76-12611A151FC3"_guid;

  /// `option`, which may be null, receives a choice made in the dialog.
  virtual HRESULT ChooseAssetEx(uint32_t flags, const CXString& title, int32_t* option, IAssetAccess** asset) = 0;
};

struct IAssetStore3 : IUnknown {
  static constexpr IID kIID = "25FB7558-CDEC-4E19-93E5-804D19D830DC"_guid;

  /// A null asset gives an empty reference.
  virtual HRESULT CreateAssetRefEx(IAssetAccess* asset, bool mayAskServers, IAssetRef** reference) = 0;
};

/// A store of assets that lie inside another asset.
struct IAssetStoreInAsset : IUnknown {
  static constexpr IID kIID = "DB816200-F348-11D3-9F9C-0080AD783050"_guid;

  /// The reference holds only what lies inside the container.
  virtual HRESULT CreateAssetRefInAsset(IAssetAccess* asset, IAssetRef** reference, IAssetAccess** container) = 0;
  virtual HRESULT GetAssetParserOfAsset(IAssetAccess* container, IAssetParser** parser) = 0;

  virtual HRESULT CanChooseAssetInAsset(uint32_t flags, IAssetAccess* container) = 0;
  virtual HRESULT ChooseAssetInAsset(uint32_t flags, const CXString& title, IAssetAccess* container, int32_t* option,
                                     IAssetAccess** asset) = 0;
  virtual HRESULT CanBrowseInAsset(uint32_t context, IAssetAccess* container) = 0;
  virtual HRESULT BrowseAssetsInAsset(uint32_t context, const CXString& title, IAssetAccess* container, int32_t* option,
                                      IAssetAccessCollection** assets) = 0;
};

/// Answers, on a server, what a client has sent to this module. Each store defines its own requests.
struct IRemoteHandler : IUnknown {
  static constexpr IID kIID = "9C537740-4FFA-11D3-9F0D-0080AD783050"_guid;

  virtual HRESULT HandleRemoteRequest(const CLSID& module, const CXString& client, IDataStream* request,
                                      IDataStream* reply) = 0;
};

/// Opens, on a server, a stream that a client has asked this module for.
struct IRemoteHandler2 : IUnknown {
  static constexpr IID kIID = "51A69C30-F8EC-11D4-8915-0060978E387A"_guid;

  virtual HRESULT OpenRemoteStream(const CLSID& module, const CXString& client, IDataStream* request, StreamMode mode,
                                   IDataStream** stream) = 0;
};

struct IAssetStoreInAsset2 : IUnknown {
  static constexpr IID kIID = "5F9D9441-EFCA-11D5-B5EB-0050BAEBA6C7"_guid;

  /// Whether the store's containers are files, so that the user may not be limited to folders when choosing one.
  virtual HRESULT HasFileContainers(bool* has) = 0;
};

/// Answered by a store that looks into assets only when an option says so, or when another program is there. While it
/// does not, nobody knows what lies in them.
struct IOptionalContents : IUnknown {
  static constexpr IID kIID = "B7A2C45E-08D1-4F63-9B7C-3E1D60A9F582"_guid;

  virtual bool ListsContents() = 0;
};
