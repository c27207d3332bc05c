// The members of ZIP archives, and the parts of the documents that are packed as such.
#pragma once

#include "interfaces/assets/asset_access.h"

inline constexpr CLSID CLSID_ZipArchiveStore = "3BAA1935-C9C6-11D4-83E8-0080AD78309D"_guid;

/// Answered by every member of an archive.
struct IZipAssetAccess : IUnknown {
  static constexpr IID kIID = "601E58A1-E7A1-11D4-8400-0080AD78309D"_guid;

  virtual HRESULT IsEncrypted(bool* encrypted) = 0;
  virtual HRESULT GetSizes(uint32_t* compressed, uint32_t* uncompressed) = 0;
  /// With '/' between folders.
  virtual HRESULT GetMemberPath(CXString* path) = 0;
  virtual HRESULT GetMemberComment(CXString* comment) = 0;
  /// The file that holds the archive.
  virtual HRESULT GetArchiveAsset(IAssetAccess** archive) = 0;
  /// The CRC-32 of the data, as the archive states it.
  virtual HRESULT GetChecksum(uint32_t* checksum) = 0;
};

/// Answered by parsers that may ask the user for a password.
struct IAskingAssetParser : IUnknown {
  static constexpr IID kIID = "BFCE34BC-4E73-40B6-A5BE-08EDC55E191C"_guid;

  /// For a caller that does not read the assets. Comes before the first one.
  virtual HRESULT AskNothing() = 0;
};

/// Answered by the ZIP store for the plug-ins that know what the parts of a package mean. It never asks for a password.
struct IODFAssetStore : IUnknown {
  static constexpr IID kIID = "11E21255-3C58-4A3D-B76C-F9DCE709A441"_guid;

  virtual HRESULT GetContentMember(IAssetAccess* package, IAssetAccess** member) = 0;
  virtual HRESULT GetStylesMember(IAssetAccess* package, IAssetAccess** member) = 0;
  virtual HRESULT GetMetaMember(IAssetAccess* package, IAssetAccess** member) = 0;
  virtual HRESULT GetManifestMember(IAssetAccess* package, IAssetAccess** member) = 0;
  virtual HRESULT GetThumbnailMember(IAssetAccess* package, IAssetAccess** member) = 0;
  virtual HRESULT GetPackageMember(IAssetAccess* package, const CXString& name, IAssetAccess** member) = 0;
  /// Fails for a package that is no OpenDocument.
  virtual HRESULT GetPackageParser(IAssetAccess* package, IAssetParser** parser) = 0;
};
