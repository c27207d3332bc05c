// The way to one asset in its store: a file, a folder, a member of an archive.
#pragma once

#include "interfaces/values/file_ref.h"

struct IAssetParser;

struct IAssetAccess : IUnknown {
  static constexpr IID kIID = "536DBB50-4667-11D2-8F00-0000C0E166DC"_guid;

  /// As shown to the user.
  virtual HRESULT GetName(CXString* name) = 0;
  /// Four characters each, or empty.
  virtual HRESULT GetMacTypeCreator(CXString* type, CXString* creator) = 0;
  /// Without the dot.
  virtual HRESULT GetExtension(CXString* extension) = 0;
  virtual HRESULT Delete() = 0;
  /// S_FALSE and null when there is none.
  virtual HRESULT GetContainer(IAssetAccess** container) = 0;
  /// Whether GetAssetParser() lists assets inside this one.
  virtual bool IsContainer() = 0;
  virtual HRESULT OpenDataStream(StreamMode mode, IDataStream** stream) = 0;
  virtual HRESULT GetAssetParser(IAssetParser** parser) = 0;
  /// Makes, inside this container, an empty counterpart of `source` with a free name.
  virtual HRESULT CopyInto(const GUID& type, int32_t reserved, IAssetAccess* source, IAssetAccess** copy) = 0;
  virtual HRESULT IsSameAsset(IAssetAccess* other, bool* same) = 0;
  /// Takes over the source's data, resource fork and dates.
  virtual HRESULT CopyFrom(IAssetAccess* source) = 0;
  virtual HRESULT OpenForkStream(StreamMode mode, IDataStream** stream) = 0;
  /// Seconds since 1970.
  virtual HRESULT GetDates(uint32_t* created, uint32_t* modified) = 0;
  /// Shows the asset in the desktop's file browser.
  virtual HRESULT Reveal() = 0;
  /// E_NOTIMPL for a type that the store cannot create.
  virtual HRESULT CreateChild(const GUID& type, const CXString& name, int32_t reserved, IAssetAccess** child) = 0;
};

struct IAssetAccess2 : IUnknown {
  static constexpr IID kIID = "3B515200-0287-11D5-A07C-0080AD783050"_guid;

  /// The name for copies and progress texts, preferred over GetName().
  virtual HRESULT GetCopyName(CXString* name) = 0;
};

struct IAssetAccess4 : IUnknown {
  static constexpr IID kIID = "C0C9ECA3-1FCD-4FEA-9658-DB4303AB550F"_guid;

  /// Within the same container. With `makeUnique`, a name that is taken is varied.
  virtual HRESULT Rename(const CXString& name, bool makeUnique) = 0;
};

struct IMacFileAssetAccess2 : IUnknown {
  static constexpr IID kIID = "83B2DAD1-60D6-11D6-B649-0050BAEBA6C7"_guid;

  /// In this machine's byte order.
  virtual HRESULT GetFinderFlags(uint16_t* flags) = 0;
};

/// Answered by an asset that lies inside another asset.
struct IAssetAccessInAsset : IUnknown {
  static constexpr IID kIID = "2D1946B1-DB80-11D6-B6BF-0050BAEBA6C7"_guid;

  virtual HRESULT GetContainerAsset(IAssetAccess** container) = 0;
};

/// Lists the assets inside a container, once.
struct IAssetParser : IUnknown {
  static constexpr IID kIID = "E4EF0EB0-547F-11D2-8F14-0000C0E166DC"_guid;

  /// S_FALSE and null at the end.
  virtual HRESULT Next(IAssetAccess** asset, GUID* type) = 0;
};

struct IAssetAccessCollection : IUnknown {
  static constexpr IID kIID = "A11AA5C0-5EAA-11D2-8F1F-0000C0E166DC"_guid;

  virtual HRESULT GetCount(int32_t* count) = 0;
  virtual HRESULT GetItem(int32_t index, IAssetAccess** asset) = 0;
};
