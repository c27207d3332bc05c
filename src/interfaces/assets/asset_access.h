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
