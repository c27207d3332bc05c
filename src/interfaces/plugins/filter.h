// Format filters: the plug-ins that fill a record from an asset and make its previews. The filter manager calls a
// filter once for each of its formats with every asset, so a filter refuses quickly what is not its own.
#pragma once

#include "platform/com/unknown.h"

class CXString;
struct IAssetAccess;
struct IAssetInformation;
struct IPixmap;

/// The format index with which the filter of last resort is called, and that of an entry whose filter is missing.
inline constexpr int32_t kNoFormat = -1;

struct IFilter : IUnknown {
  static constexpr IID kIID = "87B9F5F0-5F4A-11D2-8F20-0000C0E166DC"_guid;

  virtual HRESULT GetFormatCount(int32_t* count) = 0;
  virtual HRESULT GetFormatName(int32_t format, uint8_t language, CXString* name) = 0;
  /// Without the dot.
  virtual HRESULT GetFormatExtension(int32_t format, CXString* extension) = 0;
  virtual HRESULT GetFormatMacType(int32_t format, CXString* type) = 0;
  virtual HRESULT GetFormatMacCreator(int32_t format, CXString* creator) = 0;
  virtual HRESULT GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) = 0;
  /// A preview or another view of the asset, of about the wanted size (0 and 0: its own). E_NOTIMPL for an interface
  /// that the filter does not offer.
  virtual HRESULT GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t width, int32_t height,
                                 void** object) = 0;
  /// S_OK or S_FALSE.
  virtual HRESULT HasFormatSetup(int32_t format) = 0;
  virtual HRESULT FormatSetup(int32_t format, bool* optionsChanged) = 0;
  /// The write-back of filters that lack IFilter3.
  virtual HRESULT PutAssetInformation(IAssetInformation* record, IAssetAccess* asset) = 0;
};

struct IFilter2 : IUnknown {
  static constexpr IID kIID = "A84BD860-1ECA-11D5-A096-0080AD783050"_guid;

  /// A preferred format enters the format table at the front, where its values win.
  virtual HRESULT IsPreferredFormat(int32_t format, bool* preferred) = 0;
};

struct IFilter3 : IUnknown {
  static constexpr IID kIID = "AFD02511-9ABF-11D5-B594-0050BAEBA6C7"_guid;

  /// Writes the record's values into the asset. E_NOTIMPL, with the asset untouched, when the filter cannot.
  virtual HRESULT WriteAssetInformation(IAssetInformation* record, int32_t format, IAssetAccess* asset) = 0;
};

struct ICompoundDocumentFilter : IUnknown {
  static constexpr IID kIID = "A3D6EB30-B7D8-4DDC-8128-55D9C183392C"_guid;

  /// The picture that the file "Thumbs.db" of the asset's folder holds for it.
  virtual HRESULT GetStoredThumbnail(IAssetAccess* asset, IPixmap** thumbnail) = 0;
};
