// An asset as a record knows it: the references of every store, level by level. Level 0 is the outermost container.
#pragma once

#include "interfaces/assets/asset_ref.h"

struct IAssetTag;
struct IDOMDocument;
struct IDOMNode;

namespace resolve_flag {
inline constexpr uint32_t kMayAskUser = 1;
/// A server may be asked for an asset that cannot be reached from here.
inline constexpr uint32_t kMayTransfer = 2;
}  // namespace resolve_flag

/// Made by `IAssetStoreMgr::NewAsset`. One thread uses an asset at a time.
struct IAsset : IUnknown {
  static constexpr IID kIID = "0D60B511-592F-11D2-8F1A-0000C0E166DC"_guid;

  virtual HRESULT SaveToStream(IDataStream* stream) = 0;
  virtual HRESULT LoadFromStream(IDataStream* stream) = 0;
  virtual HRESULT IsSameAsset(IAsset* other, int32_t mode, bool* same) = 0;
  /// With flags of `resolve_flag`. The result is kept until the references change.
  virtual HRESULT GetAssetAccess(uint32_t flags, IAssetAccess** access) = 0;
  virtual HRESULT SetFromAssetAccess(IAssetAccess* access) = 0;
  /// To level 0.
  virtual HRESULT AddAssetRef(IAssetRef* reference) = 0;
  virtual HRESULT GetLevelCount(int32_t* count) = 0;
  virtual HRESULT GetRefCount(int32_t level, int32_t* count) = 0;
  virtual HRESULT GetRef(int32_t level, int32_t index, IAssetRef** reference) = 0;
};

/// The references as pack XML. `index` counts the parts of a level.
struct IAsset2 : IUnknown {
  static constexpr IID kIID = "F4ACEC10-0EEC-11D5-A08A-0080AD783050"_guid;

  virtual HRESULT ToXMLNode(IDOMDocument* document, IDOMNode** node) = 0;
  virtual HRESULT RefToXMLNode(int32_t level, int32_t index, IDOMDocument* document, IDOMNode** node) = 0;
  virtual HRESULT FromXMLNode(IDOMNode* node) = 0;
  /// Succeeds without a change when there is no such part.
  virtual HRESULT ReplaceRefFromXMLNode(int32_t level, int32_t index, IDOMNode* node) = 0;
};

struct IAsset3 : IUnknown {
  static constexpr IID kIID = "E251444A-F362-4F7F-8FF1-8D7C4DA7500D"_guid;

  virtual HRESULT SetFromAssetAccess2(IAssetAccess* access, bool mayAskServers) = 0;
};

struct IAsset6 : IUnknown {
  static constexpr IID kIID = "7B1E94D3-2A60-4C7F-9D58-E3F6A1B70C24"_guid;

  /// What a server has under these references, whatever lies here. S_FALSE and null when a server has answered that it
  /// has nothing for this user.
  virtual HRESULT GetAccessOnServer(IAssetAccess** access) = 0;
};

/// Writes the reference of a container, with this asset's innermost level below it.
struct IAsset4 : IUnknown {
  static constexpr IID kIID = "E928952F-C9F1-4F8D-B123-D7BEFD92A2EF"_guid;

  /// `record` answers IAssetInformation.
  virtual HRESULT SaveToStreamUnderRecord(IUnknown* record, IDataStream* stream) = 0;
  /// Without a container, the same as SaveToStream.
  virtual HRESULT SaveToStreamUnder(IAsset* container, IDataStream* stream) = 0;
};

struct IAsset5 : IUnknown {
  static constexpr IID kIID = "98B1F1E1-92AB-4890-8F7A-1F384FC897DD"_guid;

  /// Keeps the record, whose permissions then decide whether the asset may be transferred.
  virtual HRESULT SetFromRecord(IAssetTag* record) = 0;
};
